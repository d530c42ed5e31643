import { retryOnNetworkErrors } from "#clients/request/retryOnNetworkErrors.ts";
import type { SignedInUser } from "#common/host/FrontendToRootMethods.ts";
import { obfuscateStringForLogging } from "#common/host/obfuscateStringForLogging.ts";
import { CorvaneError } from "#core/errors/CorvaneError.ts";
import { QoEvent } from "#core/events/QoEvent.ts";
import { Logger } from "#core/logging/Logger.ts";
import { type AuthorizationConfiguration, DesktopMainAuthorization } from "./DesktopMainAuthorization.ts";
import { signInLogCategory } from "./RefreshTokenStore.ts";

const name = "LumaroDesktopAuthorizationClient";

/** Who uses the product: silently as in the last run, else through the browser. */
export class LumaroDesktopAuthorizationClient {
  /** Raised with the new user; `undefined` after a sign-out. */
  readonly onUserChanged = new QoEvent<(user: SignedInUser | undefined) => void>();
  readonly authorization: DesktopMainAuthorization;
  private user: SignedInUser | undefined;
  /** Whether listeners were last told that nobody is signed in. `getUser` may find somebody before they hear of it. */
  private isNobodyKnown = false;
  /** Counts the changes, so that a late answer about an earlier user is dropped. */
  private userChange = 0;
  /** From the ID token that came last. */
  private tokenUser: IdTokenUser | undefined;
  private readonly flights = new Map<string, Promise<unknown>>();
  private cancellation = new AbortController();

  constructor(configuration: AuthorizationConfiguration) {
    Logger.logTrace(signInLogCategory, `${name}.constructor: Initializing`);
    this.authorization = new DesktopMainAuthorization(configuration);
    this.authorization.onTokenResponse.addListener(({ idToken }) => {
      this.tokenUser = parseAuthIdToken(idToken) ?? this.tokenUser;
    });
    this.authorization.onUserStateChanged.addListener((accessToken) => {
      const message = "onUserStateChanged event received, access token:";
      const token = obfuscateStringForLogging(accessToken);
      Logger.logTrace(signInLogCategory, `${name}.constructor: ${message} ${token}`);
      this.handleUserStateChanged(accessToken).catch((error: unknown) => {
        const details = { error: CorvaneError.getErrorMessage(error) };
        Logger.logWarning(signInLogCategory, "The user's name and address couldn't be had", details);
      });
    });
  }

  /** Signs in with what the last run has kept, else with the browser unless `showSignInPrompt` is false. */
  async trySigningIn(showSignInPrompt = true): Promise<void> {
    if (process.env.LUMARO_E2E_SKIP_LOGIN) return;
    if (await this.getAccessToken()) {
      Logger.logTrace(signInLogCategory, `${name}.trySigningIn: Access token already available`);
      return;
    }
    Logger.logTrace(signInLogCategory, `${name}.trySigningIn: showSignInPrompt=${showSignInPrompt}`);
    if (!showSignInPrompt) return;
    await this.share("signIn", async () => {
      this.cancellation = new AbortController();
      try {
        await this.authorization.signIn(this.cancellation.signal);
      } catch (error) {
        const message = CorvaneError.getErrorMessage(error);
        if (this.cancellation.signal.aborted) Logger.logInfo(signInLogCategory, message);
        else Logger.logError(signInLogCategory, message);
        throw new Error("Failed to sign in. See log for details.");
      }
    });
  }

  cancelSignIn(): void {
    this.cancellation.abort(new Error("The sign-in was cancelled"));
  }

  async signOut(): Promise<void> {
    this.cancelSignIn();
    await this.authorization.signOut();
  }

  /** Whether there is an access token, or one can be had without asking anybody. */
  async signedIn(): Promise<boolean> {
    return (await this.getAccessToken()) !== "";
  }

  /**
   * Returns the token with its type in front; "" when signed out, and when none can be had for now. `refused` is a token that
   * a service doesn't take any more.
   */
  getAccessToken(refused?: string): Promise<string> {
    Logger.logTrace(signInLogCategory, `${name}.getAccessToken called`);
    return this.share(`getAccessToken ${refused ?? ""}`, async () => {
      try {
        return await retryOnNetworkErrors(() => this.authorization.getAccessToken(refused), `${name}.getAccessToken`);
      } catch {
        return "";
      }
    });
  }

  /** Also without the network: then it is the user of the last run. */
  async getUser(): Promise<SignedInUser | undefined> {
    const known = this.user ?? (await this.authorization.loadUser());
    // Somebody may have signed in meanwhile.
    this.user ??= known;
    return this.user;
  }

  /** Callers that come while an operation runs get its result. */
  private share<T>(operation: string, run: () => Promise<T>): Promise<T> {
    const running = this.flights.get(operation);
    if (running) return running as Promise<T>;
    const flight = run().finally(() => this.flights.delete(operation));
    this.flights.set(operation, flight);
    return flight;
  }

  private async handleUserStateChanged(accessToken: string): Promise<void> {
    if (accessToken && this.user && !this.isNobodyKnown && (this.tokenUser ?? this.user).id === this.user.id) {
      Logger.logTrace(signInLogCategory, `${name}.handleUserStateChanged returning early - user context already set`);
      return;
    }
    Logger.logTrace(
      signInLogCategory,
      `${name}.handleUserStateChanged token=${obfuscateStringForLogging(accessToken)}`,
    );
    const change = ++this.userChange;
    if (!accessToken) {
      this.setUser(undefined);
      return;
    }
    // Others learn of the token first: who hears of the user asks the services at once.
    await undefined;
    // The name follows.
    if (this.tokenUser && (this.isNobodyKnown || this.tokenUser.id !== this.user?.id)) this.setUser(this.tokenUser);
    const fetchUser = () => this.authorization.fetchUser();
    const user = { ...this.tokenUser, ...(await retryOnNetworkErrors(fetchUser, `${name}.fetchUser`)) };
    if (change !== this.userChange) return;
    this.setUser(user);
    await this.authorization.saveUser(user);
  }

  private setUser(user: SignedInUser | undefined): void {
    this.user = user;
    this.isNobodyKnown = user === undefined;
    if (!user) this.tokenUser = undefined;
    this.onUserChanged.raiseEvent(user);
  }
}

type IdTokenUser = Pick<SignedInUser, "id" | "ultimateSite">;

/** The user whom an ID token names. It came from the provider itself, so its signature needn't be checked. */
export function parseAuthIdToken(idToken: string | undefined): IdTokenUser | undefined {
  if (!idToken) return undefined;
  try {
    const claims: unknown = JSON.parse(Buffer.from(idToken.split(".")[1], "base64url").toString());
    const { sub, ultimate_site: ultimateSite } = Object(claims);
    if (typeof sub !== "string") return undefined;
    return { id: sub, ...(typeof ultimateSite === "string" && { ultimateSite }) };
  } catch {
    Logger.logWarning(signInLogCategory, "Failed to parse OIDC ID token");
    return undefined;
  }
}
