import { isRecord } from "#core/json/isRecord.ts";
import { AppServices } from "#frontend/AppServices.ts";
import { getHttpOrigin } from "#frontend/maps/imagery/httpOrigin.ts";
import type {
  MapLayerAccessClient,
  MapLayerAccessToken,
  MapLayerAccessTokenParams,
} from "#frontend/maps/imagery/MapLayerFormatRegistry.ts";
import { ArcGisOAuth2Endpoint, ArcGisOAuth2EndpointType } from "./ArcGisOAuth2Endpoint.ts";
import { ArcGisTokenClientType, ArcGisTokenManager } from "./ArcGisTokenManager.ts";
import { ArcGisUrl } from "./ArcGisUrl.ts";

/** With what the app is known to a server. That of an empty `serviceBaseUrl` is for all others. */
export interface ArcGisEnterpriseClientId {
  readonly serviceBaseUrl: string;
  readonly clientId: string;
}

export interface ArcGisAccessClientOptions {
  readonly arcGisOnlineClientId?: string;
  readonly enterpriseClientIds?: readonly ArcGisEnterpriseClientId[];
  /** How long tokens are to live, in minutes. */
  readonly expiration?: number;
  /**
   * Where the sign-in page sends people back to: an address of this page's origin. In the host they come back to an address
   * of this machine, "http://127.0.0.1/signin-callback" with a port.
   */
  readonly redirectUri?: string;
  /** Signs in with the layer's user name and password alone. */
  readonly forceLegacyToken?: boolean;
}

const onlineHost = /(^|\.)arcgis\.com$/;
const onlineRestUrl = "https://www.arcgis.com/sharing/rest/";

/** Gets the tokens that ArcGIS servers want: of people who have signed in there, else of a user name and a password. */
export class ArcGisAccessClient implements MapLayerAccessClient {
  readonly tokens = new ArcGisTokenManager();
  private readonly options: ArcGisAccessClientOptions;
  private enterpriseClientIds: ArcGisEnterpriseClientId[] | undefined;
  /** The servers for which people have signed in, by the origin of the page where they did. */
  private readonly signedInServers = new Map<string, Set<string>>();

  constructor(options: ArcGisAccessClientOptions = {}) {
    this.options = options;
    if (options.enterpriseClientIds) this.enterpriseClientIds = [...options.enterpriseClientIds];
  }

  async getAccessToken(params: MapLayerAccessTokenParams): Promise<MapLayerAccessToken | undefined> {
    const { mapLayerUrl, userName, password } = params;
    const token = this.options.forceLegacyToken ? undefined : await this.getOAuthTokenForMapLayerUrl(mapLayerUrl);
    if (token || !userName || !password) return token;
    return this.tokens.getToken(mapLayerUrl, userName, password, { client: ArcGisTokenClientType.referer });
  }

  invalidateToken(token: MapLayerAccessToken): boolean {
    void this.tokens.invalidateToken(token);
    return true;
  }

  async getOAuthTokenForMapLayerUrl(mapLayerUrl: URL): Promise<MapLayerAccessToken | undefined> {
    try {
      const endpoint = await this.getOAuth2Endpoint(mapLayerUrl, ArcGisOAuth2EndpointType.Authorize);
      const origin = endpoint && new URL(endpoint.getUrl()).origin;
      return origin && this.mayHaveToken(mapLayerUrl, origin) ? this.tokens.getOAuth2Token(origin) : undefined;
    } catch {
      return undefined;
    }
  }

  /**
   * Whether the server of a layer may have the token of those who have signed in at an origin. That it names this origin isn't
   * enough: any server can.
   */
  private mayHaveToken({ origin, hostname }: URL, signInOrigin: string): boolean {
    if (origin === signInOrigin || onlineHost.test(hostname)) return true;
    const isNamedByApp = this.enterpriseClientIds?.some(
      ({ serviceBaseUrl }) => getHttpOrigin(serviceBaseUrl) === origin,
    );
    return isNamedByApp || this.signedInServers.get(signInOrigin)?.has(origin) === true;
  }

  getSignIn(mapLayerUrl: URL): (() => Promise<boolean>) | undefined {
    if (this.options.forceLegacyToken || this.getClientId(mapLayerUrl) === undefined) return undefined;
    return () => this.signIn(mapLayerUrl);
  }

  /** Resolves to `undefined` when nobody can sign in to the layer's server with this app. */
  async getOAuth2Endpoint(mapLayerUrl: URL, type: ArcGisOAuth2EndpointType): Promise<ArcGisOAuth2Endpoint | undefined> {
    const isArcgisOnline = onlineHost.test(mapLayerUrl.hostname);
    const clientId = this.getClientId(mapLayerUrl);
    if (clientId === undefined) return undefined;
    const restUrl = isArcgisOnline ? onlineRestUrl : await ArcGisUrl.getRestUrlFromGenerateTokenUrl(mapLayerUrl);
    if (!restUrl) return undefined;
    const url = new URL(`oauth2/${type}`, restUrl).href;
    return new ArcGisOAuth2Endpoint(url, this.constructLoginUrl(url, isArcgisOnline, clientId), isArcgisOnline);
  }

  // Client ids

  private getClientId({ hostname, href }: URL): string | undefined {
    return onlineHost.test(hostname) ? this.options.arcGisOnlineClientId : this.getMatchingEnterpriseClientId(href);
  }

  /** Returns the id for a URL. If several fit, the last one counts. Letter case doesn't matter. */
  getMatchingEnterpriseClientId(url: string): string | undefined {
    const address = url.toLowerCase();
    const ids = this.enterpriseClientIds ?? [];
    const matching = ids.findLast(
      ({ serviceBaseUrl }) => serviceBaseUrl !== "" && address.startsWith(serviceBaseUrl.toLowerCase()),
    );
    return (matching ?? ids.findLast(({ serviceBaseUrl }) => serviceBaseUrl === ""))?.clientId;
  }

  setEnterpriseClientId(serviceBaseUrl: string, clientId: string): void {
    const others = (this.enterpriseClientIds ?? []).filter((known) => known.serviceBaseUrl !== serviceBaseUrl);
    this.enterpriseClientIds = [...others, { serviceBaseUrl, clientId }];
  }

  constructLoginUrl(url: string, isArcgisOnline: boolean, knownClientId?: string): string {
    const { arcGisOnlineClientId, expiration, redirectUri } = this.options;
    const clientId = knownClientId ?? (isArcgisOnline ? arcGisOnlineClientId : this.getMatchingEnterpriseClientId(url));
    const login = new URL(url);
    if (clientId !== undefined) login.searchParams.set("client_id", clientId);
    login.searchParams.set("response_type", "code");
    if (expiration !== undefined) login.searchParams.set("expiration", String(expiration));
    if (redirectUri !== undefined) login.searchParams.set("redirect_uri", redirectUri);
    return login.href;
  }

  // Signing in

  /**
   * Opens the sign-in page of a layer's server, and keeps the token that comes of it. Call it while a click is handled:
   * else browsers don't open windows. Resolves to whether people have signed in.
   */
  async signIn(mapLayerUrl: URL): Promise<boolean> {
    const { openSignInPage } = AppServices.mapLayerFormatRegistry.servers;
    // Before anything is awaited.
    const popup = openSignInPage ? undefined : open("about:blank", "_blank", "popup,width=600,height=700");
    if (popup === null) return false;
    try {
      const endpoint = await this.getOAuth2Endpoint(mapLayerUrl, ArcGisOAuth2EndpointType.Authorize);
      if (!endpoint) return false;
      const verifier = toBase64Url(crypto.getRandomValues(new Uint8Array(32)));
      const challenge = await crypto.subtle.digest("SHA-256", new TextEncoder().encode(verifier));
      const nonce = crypto.randomUUID();
      const login = new URL(endpoint.getLoginUrl(nonce));
      login.searchParams.set("code_challenge", toBase64Url(new Uint8Array(challenge)));
      login.searchParams.set("code_challenge_method", "S256");
      const answer = popup ? await showPage(popup, login) : URL.parse((await openSignInPage?.(login.href)) ?? "");
      const state = answer?.searchParams.get("state");
      const code = answer?.searchParams.get("code");
      // An answer to another question may come from anybody.
      if (!code || state !== login.searchParams.get("state")) return false;
      if (!popup) login.searchParams.set("redirect_uri", `${answer?.origin}${answer?.pathname}`);
      if (!(await this.exchangeCode(endpoint, login, code, verifier))) return false;
      const { origin } = new URL(endpoint.getUrl());
      this.signedInServers.set(origin, (this.signedInServers.get(origin) ?? new Set()).add(mapLayerUrl.origin));
      return true;
    } finally {
      popup?.close();
    }
  }

  private async exchangeCode(
    endpoint: ArcGisOAuth2Endpoint,
    login: URL,
    code: string,
    verifier: string,
  ): Promise<boolean> {
    const form = new URLSearchParams({ grant_type: "authorization_code", code, code_verifier: verifier, f: "json" });
    for (const name of ["client_id", "redirect_uri"]) form.set(name, login.searchParams.get(name) ?? "");
    const tokenUrl = endpoint.getUrl().replace(/authorize$/, ArcGisOAuth2EndpointType.Token);
    const { servers } = AppServices.mapLayerFormatRegistry;
    // They have just been there.
    servers.allow(tokenUrl);
    const response = await servers.post(tokenUrl, form);
    const json: unknown = await response.json();
    if (!isRecord(json) || typeof json.access_token !== "string") return false;
    // Half an hour, if the server doesn't say how long.
    const expires = Date.now() + (Number(json.expires_in) || 1800) * 1000;
    this.tokens.setOAuth2Token(new URL(endpoint.getUrl()).origin, { token: json.access_token, expires });
    return true;
  }
}

/** Resolves to the address at which a window has come back to this page's origin; `undefined` when it was closed. */
function showPage(popup: Window, page: URL): Promise<URL | undefined> {
  popup.location.href = page.href;
  return new Promise((resolve) => {
    const timer = setInterval(() => {
      let address: URL | undefined;
      try {
        // Throws as long as another page is in the window.
        if (!popup.closed && popup.location.origin === location.origin) address = new URL(popup.location.href);
      } catch {
        return;
      }
      if (!address && !popup.closed) return;
      clearInterval(timer);
      resolve(address);
    }, 200);
  });
}

function toBase64Url(bytes: Uint8Array): string {
  return btoa(String.fromCharCode(...bytes))
    .replaceAll("+", "-")
    .replaceAll("/", "_")
    .replaceAll("=", "");
}
