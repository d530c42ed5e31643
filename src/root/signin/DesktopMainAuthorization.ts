import { randomUUID } from "node:crypto";
import type { Configuration, TokenEndpointResponse } from "openid-client";
import type { SignedInUser } from "#common/host/FrontendToRootMethods.ts";
import { CorvaneError } from "#core/errors/CorvaneError.ts";
import { QoEvent } from "#core/events/QoEvent.ts";
import { Logger } from "#core/logging/Logger.ts";
import { DesktopAuthorizationEvents } from "./AuthorizationState.ts";
import { LoopbackWebServer } from "./LoopbackWebServer.ts";
import { isLocalProvider, OidcDiscovery } from "./OidcDiscovery.ts";
import {
  RefreshTokenStore,
  type RefreshTokenStoreProps,
  type StoredSignIn,
  signInLogCategory,
} from "./RefreshTokenStore.ts";
import { waitForResponse } from "./waitForResponse.ts";

/** How long before its end an access token is renewed. */
export const defaultExpiryBufferInSeconds = 600;
/** A token that is younger isn't renewed, even when a service refuses it. */
const newInSeconds = 10;
/**
 * ID tokens come from the provider itself, a moment old. Computers with a wrong clock may take them for expired ones: the
 * connection is trusted as long as the provider's certificate is good.
 */
const clockToleranceInSeconds = 365 * 86_400;

export interface AuthorizationConfiguration {
  readonly clientId: string;
  /** Separated by blanks. */
  readonly scopes: string;
  readonly issuerUrl: string;
  readonly redirectUris: readonly string[];
  /** A folder. */
  readonly tokenStorePath: string;
  readonly safeStorage: RefreshTokenStoreProps["safeStorage"];
  /** An access token is renewed so long before its end. */
  readonly expiryBufferInSeconds?: number;
  /** Further parameters of the request that opens the browser, for the challenge in it. */
  getExtraParameters?(codeChallenge: string): Readonly<Record<string, string>>;
  /** Shows an address in the person's browser. */
  openBrowser(address: string): Promise<void>;
}

/** What the provider has given out. */
export interface TokenResponse {
  readonly accessToken: string;
  readonly tokenType: string;
  readonly refreshToken?: string;
  readonly idToken?: string;
  /** In seconds since 1970. */
  readonly issuedAt: number;
  /** In seconds; 0 unless given. */
  readonly expiresIn?: number;
}

const discovery = new OidcDiscovery();

/** Loaded when it is first needed: many starts never ask a provider. */
const loadClient = () => import("openid-client");

/**
 * Signs a person in at an OpenID Connect provider, through the system's browser, and keeps the access token fresh. The
 * refresh token leaves this process only for the provider and its encrypted file.
 */
export class DesktopMainAuthorization {
  /** Raised with each new access token, by any client. */
  static readonly onUserStateChanged = new QoEvent<(accessToken: string) => void>();

  readonly onUserStateChanged = new QoEvent<(accessToken: string) => void>();
  /** `undefined` when there is no access token any more. */
  readonly onAccessTokenExpirationChanged = new QoEvent<(expiry: Date | undefined) => void>();
  /** Raised with each answer of the provider, before its tokens are in force. */
  readonly onTokenResponse = new QoEvent<(response: TokenResponse) => void>();

  private readonly configuration: AuthorizationConfiguration;
  private readonly store: RefreshTokenStore;
  private accessToken = "";
  private expiry: Date | undefined;
  /** In seconds, of the present access token. */
  private lifetime = 0;
  private address: string | undefined;
  /** Which sign-in of all profiles this one has taken part in. */
  private signInId: string | undefined;

  constructor(configuration: AuthorizationConfiguration) {
    const { clientId, scopes, issuerUrl: issuer, tokenStorePath: path, safeStorage } = configuration;
    if (!clientId) throw new TypeError("A client id is due to sign in");
    this.configuration = configuration;
    this.store = new RefreshTokenStore({ path, issuer, clientId, scopes, safeStorage });
  }

  get accessTokenExpiry(): Date | undefined {
    return this.expiry;
  }

  /** The address that was opened in the browser, as long as the person signs in there. */
  get signInAddress(): string | undefined {
    return this.address;
  }

  /** Asks the provider who is signed in. */
  async fetchUser(): Promise<SignedInUser> {
    const [client, configuration] = await Promise.all([loadClient(), this.initializeConfiguration()]);
    const [, token] = this.accessToken.split(" ");
    // The token came from this provider a moment ago, over the same connection.
    const claims = await client.fetchUserInfo(configuration, token, client.skipSubjectCheck);
    const text = (name: string) => (typeof claims[name] === "string" ? claims[name] : undefined);
    return {
      id: claims.sub,
      displayName: text("name"),
      email: text("email"),
      givenName: text("given_name"),
      surname: text("family_name"),
      organizationName: text("organization_name"),
    };
  }

  /** The user of the last run or of another profile; `undefined` when nobody has signed in. */
  async loadUser(): Promise<SignedInUser | undefined> {
    const signIn = await this.store.load();
    // Else the same person would be forgotten when another profile renews the token before this one has got its first.
    if (signIn?.user) this.signInId ??= idOf(signIn);
    return signIn?.user;
  }

  /** Keeps the user for the next start without the network. */
  async saveUser(user: SignedInUser): Promise<void> {
    await this.store.run(async () => {
      const signIn = await this.store.load();
      if (signIn) await this.store.save({ ...signIn, user });
    });
  }

  /** How the provider is asked. */
  private async initializeConfiguration(): Promise<Configuration> {
    const { clientId, issuerUrl } = this.configuration;
    const [client, metadata] = await Promise.all([loadClient(), discovery.get(issuerUrl)]);
    const configuration = new client.Configuration(
      metadata,
      clientId,
      { [client.clockTolerance]: clockToleranceInSeconds },
      client.None(),
    );
    if (isLocalProvider(issuerUrl)) client.allowInsecureRequests(configuration);
    Logger.logTrace(signInLogCategory, "Initialized service configuration");
    return configuration;
  }

  /** Signs the user in with the browser. `signal` ends the wait for that. */
  async signIn(signal?: AbortSignal): Promise<void> {
    const [client, configuration] = await Promise.all([loadClient(), this.initializeConfiguration()]);
    const { authorizationState } = LoopbackWebServer;
    const redirectUri = await LoopbackWebServer.start(this.configuration.redirectUris);
    const state = client.randomState();
    const codeVerifier = client.randomPKCECodeVerifier();
    const codeChallenge = await client.calculatePKCECodeChallenge(codeVerifier);
    const events = new DesktopAuthorizationEvents();
    authorizationState.addState(state, events);
    let isSignedIn = false;
    try {
      const { href } = client.buildAuthorizationUrl(configuration, {
        redirect_uri: redirectUri,
        scope: this.configuration.scopes,
        state,
        code_challenge: codeChallenge,
        code_challenge_method: "S256",
        // Without it there is no refresh token.
        prompt: "consent",
        ...this.configuration.getExtraParameters?.(codeChallenge),
      });
      this.address = href;
      const response = waitForResponse(events, signal);
      this.configuration.openBrowser(href).catch((error: unknown) => {
        const details = { error: CorvaneError.getErrorMessage(error) };
        Logger.logWarning(signInLogCategory, "No browser could be opened for the sign-in", details);
      });
      const tokens = await this.swapAuthorizationCodeForTokens(await response, codeVerifier, state);
      await this.store.run(() => this.processTokenResponse(tokens));
      isSignedIn = true;
    } finally {
      this.address = undefined;
      authorizationState.removeState(state);
      events.onAuthorizationResponseCompleted.raiseEvent(isSignedIn);
      LoopbackWebServer.release();
    }
  }

  /** Signs in and out with the other profiles, as soon as they do. Returns a function that ends that. */
  followOtherProfiles(): () => void {
    const follow = async () => {
      const signIn = await this.store.load();
      if (idOf(signIn) === this.signInId) return;
      // The user who was signed in is signed out, even if somebody else has signed in since.
      this.forgetUser();
      if (signIn) await this.signInSilent();
    };
    let following = Promise.resolve();
    return this.store.watch(() => {
      following = following.then(follow);
    });
  }

  /** Signs in with the token of the last run. When that fails, nobody is signed in. */
  async signInSilent(): Promise<void> {
    try {
      await this.loadAccessToken();
    } catch (error) {
      Logger.logError(signInLogCategory, CorvaneError.getErrorMessage(error));
    }
  }

  /** Forgets the person here, and at the provider if it can be reached. */
  async signOut(): Promise<void> {
    await this.store.run(async () => {
      const signIn = await this.store.load();
      this.signInId = undefined;
      await this.store.delete();
      if (signIn) await this.makeRevokeTokenRequest(signIn.refreshToken);
    });
    this.forgetUser();
  }

  /**
   * The present access token with its type in front; "" when signed out. It is renewed when it is about to end, and when it
   * is `refused` by a service: the provider may have revoked it.
   */
  async getAccessToken(refused?: string): Promise<string> {
    const { expiryBufferInSeconds = defaultExpiryBufferInSeconds } = this.configuration;
    // Half its life is enough for a token that lives shorter than that.
    const buffer = Math.min(expiryBufferInSeconds, this.lifetime / 2);
    const isRevoked = refused === this.accessToken && this.isValid(0) && !this.isNew;
    return this.isValid(buffer) && !isRevoked ? this.accessToken : this.loadAccessToken();
  }

  /** Gets an access token for the refresh token that is kept. Rejects when the provider can't be asked. */
  private async loadAccessToken(): Promise<string> {
    // Mostly nobody has signed in: then there is no need to wait for others.
    if (!this.accessToken && !(await this.store.load())) return "";
    return this.store.run(async () => {
      const signIn = await this.store.load();
      if (!signIn) {
        // Another profile has signed out.
        this.forgetUser();
        return "";
      }
      try {
        return await this.refreshAccessToken(signIn);
      } catch (error) {
        Logger.logError(signInLogCategory, "Error refreshing access token", describe(error));
        if (isRefused(error)) {
          await this.store.delete();
          this.forgetUser();
          return "";
        }
        // Offline, nobody is signed out.
        if (this.isValid(0)) return this.accessToken;
        throw error;
      }
    });
  }

  private async refreshAccessToken(signIn: StoredSignIn): Promise<string> {
    const response = await this.makeRefreshAccessTokenRequest(signIn.refreshToken);
    Logger.logTrace(signInLogCategory, "Refresh token completed, and issued access token");
    return this.processTokenResponse(response, signIn);
  }

  /** Puts new tokens in force, and tells everybody. `known` is what was kept of the same sign-in. */
  private async processTokenResponse(response: TokenResponse, known?: StoredSignIn): Promise<string> {
    this.onTokenResponse.raiseEvent(response);
    const { refreshToken, accessToken, tokenType, issuedAt, expiresIn = 0 } = response;
    // An answer without one leaves the old one good.
    const kept = refreshToken ? { signInId: randomUUID(), ...known, refreshToken } : known;
    this.signInId = idOf(kept);
    if (kept && refreshToken && refreshToken !== known?.refreshToken) await this.store.save(kept);
    this.lifetime = expiresIn;
    const type = tokenType.toLowerCase() === "bearer" ? "Bearer" : tokenType;
    this.setAccessToken(`${type} ${accessToken}`, new Date((issuedAt + expiresIn) * 1000));
    return this.accessToken;
  }

  /** `response` is the address to which the provider has sent the browser back. */
  private async swapAuthorizationCodeForTokens(
    response: URL,
    codeVerifier: string,
    state: string,
  ): Promise<TokenResponse> {
    const [client, configuration] = await Promise.all([loadClient(), this.initializeConfiguration()]);
    try {
      const checks = { pkceCodeVerifier: codeVerifier, expectedState: state };
      return toTokenResponse(await client.authorizationCodeGrant(configuration, response, checks));
    } catch (error) {
      const message = "Error performing token request from token handler";
      Logger.logError(signInLogCategory, message, describe(error));
      throw error;
    }
  }

  private async makeRefreshAccessTokenRequest(refreshToken: string): Promise<TokenResponse> {
    const [client, configuration] = await Promise.all([loadClient(), this.initializeConfiguration()]);
    return toTokenResponse(await client.refreshTokenGrant(configuration, refreshToken, { redirect_uri: "" }));
  }

  /** A provider that can't be reached, or that revokes nothing, keeps nobody signed in here. */
  private async makeRevokeTokenRequest(refreshToken: string): Promise<void> {
    try {
      const [client, configuration] = await Promise.all([loadClient(), this.initializeConfiguration()]);
      if (!configuration.serverMetadata().revocation_endpoint) return;
      await client.tokenRevocation(configuration, refreshToken, { token_type_hint: "refresh_token" });
      Logger.logTrace(signInLogCategory, "Authorization revoked, and removed access token");
    } catch (error) {
      Logger.logWarning(signInLogCategory, "The sign-in could not be revoked at the provider", describe(error));
    }
  }

  /** A service that refuses even such a token would refuse the next one too. */
  private get isNew(): boolean {
    const age = this.lifetime * 1000 - (Number(this.expiry) - Date.now());
    // Below zero the clock was set back since: nobody knows how old the token is.
    return age >= 0 && age < newInSeconds * 1000;
  }

  private isValid(bufferInSeconds: number): boolean {
    return this.accessToken !== "" && Number(this.expiry) - Date.now() > bufferInSeconds * 1000;
  }

  /** Tells everybody that nobody is signed in any more. */
  private forgetUser(): void {
    this.signInId = undefined;
    if (this.accessToken) this.setAccessToken("", undefined);
    // The user of the last run is known, but may have had no token in this run.
    else this.onUserStateChanged.raiseEvent("");
  }

  private setAccessToken(accessToken: string, expiry: Date | undefined): void {
    if (this.expiry?.getTime() !== expiry?.getTime()) {
      this.expiry = expiry;
      this.onAccessTokenExpirationChanged.raiseEvent(expiry);
    }
    if (this.accessToken === accessToken) return;
    this.accessToken = accessToken;
    DesktopMainAuthorization.onUserStateChanged.raiseEvent(accessToken);
    this.onUserStateChanged.raiseEvent(accessToken);
  }
}

/** `undefined` when nobody is signed in. Sign-ins of earlier versions have no id. */
function idOf(signIn: StoredSignIn | undefined): string | undefined {
  return signIn && (signIn.signInId ?? "");
}

function toTokenResponse(response: TokenEndpointResponse): TokenResponse {
  return {
    accessToken: response.access_token,
    tokenType: response.token_type,
    refreshToken: response.refresh_token,
    idToken: response.id_token,
    issuedAt: Math.floor(Date.now() / 1000),
    expiresIn: response.expires_in,
  };
}

/** Whether the provider won't ever take the refresh token again. */
function isRefused(error: unknown): boolean {
  return Object(error).error === "invalid_grant";
}

/** What may stand in the log. An error of the library can hold the whole request. */
function describe(error: unknown): object {
  const { error: code, error_description: description, status, cause } = Object(error);
  const causeCode = Object(cause).code;
  return { message: CorvaneError.getErrorMessage(error), code, description, status, causeCode };
}
