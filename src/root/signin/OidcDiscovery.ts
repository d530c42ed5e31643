import { setTimeout } from "node:timers/promises";
import type { ServerMetadata } from "openid-client";

/** A provider may tell a longer time. */
const maxAgeSeconds = 86_400;
const maxAttempts = 3;
const pauseMs = 300;
const timeoutMs = 15_000;
/** The services of this machine start with the first request, which takes long while it is busy. */
const localTimeoutMs = 60_000;

/** Finds out how an identity provider is asked, and remembers it as long as the provider allows. */
export class OidcDiscovery {
  private readonly known = new Map<string, { readonly metadata: ServerMetadata; readonly expires: number }>();

  async get(issuer: string): Promise<ServerMetadata> {
    const entry = this.known.get(issuer);
    if (entry && entry.expires > Date.now()) return entry.metadata;
    const { metadata, headers } = await fetchMetadata(issuer);
    if (metadata.issuer !== issuer)
      throw new Error(`The identity provider at ${issuer} calls itself ${JSON.stringify(metadata.issuer)}`);
    const { authorization_endpoint, token_endpoint, revocation_endpoint, userinfo_endpoint } = metadata;
    validateEndpoints(Object.entries({ authorization_endpoint, token_endpoint }), issuer, false);
    validateEndpoints(Object.entries({ revocation_endpoint, userinfo_endpoint }), issuer, true);
    const expires = getExpiration(headers);
    if (expires !== undefined) this.known.set(issuer, { metadata, expires });
    return metadata;
  }
}

/** Asks again when a connection breaks off or somebody else answers, such as a gateway, but not when nobody does. */
async function fetchMetadata(issuer: string): Promise<{ metadata: ServerMetadata; headers: Headers }> {
  for (let attempt = 1; ; attempt++) {
    try {
      const response = await fetch(`${issuer.replace(/\/$/, "")}/.well-known/openid-configuration`, {
        headers: { Accept: "application/json" },
        redirect: "error",
        signal: AbortSignal.timeout(isLocalProvider(issuer) ? localTimeoutMs : timeoutMs),
      });
      if (!response.ok) throw new Error(`The identity provider ${issuer} answered ${response.status}`);
      return { metadata: (await response.json()) as ServerMetadata, headers: response.headers };
    } catch (error) {
      if (attempt === maxAttempts || Object(error).name === "TimeoutError") throw error;
      await setTimeout(pauseMs);
    }
  }
}

/** Until when an answer holds, in milliseconds since 1970; `undefined` when it may not be kept. */
export function getExpiration(headers: Pick<Headers, "get">): number | undefined {
  const cacheControl = headers.get("cache-control");
  if (!cacheControl || /(^|,)\s*no-(store|cache)\s*(,|$)/i.test(cacheControl)) return undefined;
  const [, , maxAge] = /(^|,)\s*max-age\s*=\s*"?(\d+)"?\s*(?=,|$)/i.exec(cacheControl) ?? [];
  if (maxAge === undefined) return undefined;
  const age = headers.get("age")?.trim() ?? "";
  const remaining = Math.min(Number(maxAge), maxAgeSeconds) - (/^\d+$/.test(age) ? Number(age) : 0);
  return remaining > 0 ? Date.now() + remaining * 1000 : undefined;
}

/** Throws for the first address to which no secret should go. */
export function validateEndpoints(
  endpoints: readonly (readonly [name: string, endpoint: unknown])[],
  issuer: string,
  optional: boolean,
): void {
  for (const [name, endpoint] of endpoints) {
    if (optional && (endpoint === undefined || endpoint === null)) continue;
    if (typeof endpoint !== "string" || endpoint === "") throw new Error(`OIDC discovery response is missing ${name}`);
    if (!isValidEndpoint(endpoint, issuer))
      throw new Error(
        `OIDC endpoints must use HTTPS and Corvane endpoints must use the configured issuer origin: issuer=${issuer}, endpoint=${endpoint}`,
      );
  }
}

function isValidEndpoint(endpoint: string, issuer: string): boolean {
  const url = URL.parse(endpoint);
  const { origin } = new URL(issuer);
  if (isLocalProvider(issuer)) return url?.origin === origin;
  if (url?.protocol !== "https:") return false;
  return url.origin === origin || !/(^|\.)corvane\.com$/i.test(url.hostname);
}

/** Whether the provider runs on this machine: what is sent there passes no network. */
export function isLocalProvider(issuer: string): boolean {
  return /^http:\/\/(127\.0\.0\.1|\[::1\])(:\d+)?(\/|$)/.test(issuer);
}
