import { isRecord } from "#core/json/isRecord.ts";
import { AppServices } from "#frontend/AppServices.ts";
import type { MapLayerAccessToken } from "#frontend/maps/imagery/MapLayerFormatRegistry.ts";
import { getTokenServicesUrl } from "./ArcGisUrl.ts";

/** What a server binds a token to. */
export const ArcGisTokenClientType = { ip: "ip", referer: "referer", requestIp: "requestip" } as const;
export type ArcGisTokenClientType = (typeof ArcGisTokenClientType)[keyof typeof ArcGisTokenClientType];

export interface ArcGisToken extends MapLayerAccessToken {
  /** In milliseconds since 1970. */
  readonly expires: number;
}

/** A token that ends so soon is renewed, in milliseconds. */
const renewalMargin = 60_000;

/** Keeps the tokens of ArcGIS servers, for as long as the page lives and they are good. */
export class ArcGisTokenManager {
  /** Keyed by server and user. */
  private readonly tokens = new Map<string, Promise<ArcGisToken | undefined>>();
  /** Tokens of people who have signed in, keyed by the origin of the page where they did. */
  private readonly oauth2Tokens = new Map<string, ArcGisToken>();

  /**
   * Makes a token of a user name and a password. Those go only to the server itself, to an encrypted port of its machine,
   * or to a server that is trusted with the credentials of layers. Resolves to `undefined` when there is no token.
   */
  async getToken(
    url: URL,
    userName: string,
    password: string,
    { client }: { readonly client: ArcGisTokenClientType },
  ): Promise<ArcGisToken | undefined> {
    const key = JSON.stringify([url.origin, userName, password]);
    const known = await this.tokens.get(key);
    if (known && known.expires > Date.now() + renewalMargin) return known;
    const request = requestToken(url, userName, password, client);
    this.tokens.set(key, request);
    const token = await request.catch(() => undefined);
    if (!token) this.tokens.delete(key);
    return token;
  }

  getOAuth2Token(origin: string): ArcGisToken | undefined {
    const token = this.oauth2Tokens.get(origin);
    return token && token.expires > Date.now() ? token : undefined;
  }

  setOAuth2Token(origin: string, token: ArcGisToken): void {
    this.oauth2Tokens.set(origin, token);
  }

  /** Forgets a token that a server has refused. Returns whether it was known. */
  async invalidateToken({ token }: MapLayerAccessToken): Promise<boolean> {
    const before = this.tokens.size + this.oauth2Tokens.size;
    for (const [origin, known] of this.oauth2Tokens) if (known.token === token) this.oauth2Tokens.delete(origin);
    for (const [key, known] of this.tokens) if ((await known)?.token === token) this.tokens.delete(key);
    return this.tokens.size + this.oauth2Tokens.size < before;
  }
}

async function requestToken(
  url: URL,
  username: string,
  password: string,
  client: ArcGisTokenClientType,
): Promise<ArcGisToken | undefined> {
  const registry = AppServices.mapLayerFormatRegistry;
  const tokenUrl = await getTokenServicesUrl(url);
  if (!tokenUrl) return undefined;
  // Servers on plain http: often make their tokens on an encrypted port.
  if (tokenUrl.protocol === "https:" && tokenUrl.hostname === url.hostname) registry.servers.allow(tokenUrl.href);
  else if (!registry.isCredentialsSharingAllowed(tokenUrl.href, url.href)) return undefined;
  const form = new URLSearchParams({
    username,
    password,
    client,
    referer: location.origin,
    // In minutes.
    expiration: "60",
    f: "json",
  });
  const json: unknown = await (await registry.servers.post(tokenUrl.href, form)).json();
  if (!isRecord(json) || typeof json.token !== "string") return undefined;
  return { token: json.token, expires: typeof json.expires === "number" ? json.expires : Date.now() + 3_600_000 };
}
