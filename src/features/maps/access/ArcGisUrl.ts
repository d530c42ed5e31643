import { isRecord } from "#core/json/isRecord.ts";
import { AppServices } from "#frontend/AppServices.ts";

const restPath = "/rest/";

/** Finds the addresses of an ArcGIS server by that of one of its services. */
export const ArcGisUrl = {
  /** Returns all up to "/rest/"; `undefined` when the address has none. */
  extractRestBaseUrl({ origin, pathname }: URL): URL | undefined {
    const end = pathname.indexOf(restPath);
    return end < 0 ? undefined : new URL(pathname.slice(0, end + restPath.length), origin);
  },

  /** Asks a server which one gives tokens for it, and returns the begin of that one's address. */
  async getRestUrlFromGenerateTokenUrl(url: URL): Promise<URL | undefined> {
    const tokenServicesUrl = await getTokenServicesUrl(url);
    return tokenServicesUrl && ArcGisUrl.extractRestBaseUrl(tokenServicesUrl);
  },

  /** Resolves to `undefined` when the server doesn't answer, or with something else. */
  async fetchJson(url: URL): Promise<unknown> {
    try {
      const response = await AppServices.mapLayerFormatRegistry.servers.fetch(url.href);
      return response.ok ? await response.json() : undefined;
    } catch {
      return undefined;
    }
  },
};

/** Returns the address that makes tokens of a user name and a password for a server. */
export async function getTokenServicesUrl(url: URL): Promise<URL | undefined> {
  const restUrl = ArcGisUrl.extractRestBaseUrl(url);
  if (!restUrl) return undefined;
  const json = await ArcGisUrl.fetchJson(new URL("info?f=json", restUrl));
  const authInfo = isRecord(json) ? json.authInfo : undefined;
  const found = isRecord(authInfo) ? authInfo.tokenServicesUrl : undefined;
  return typeof found === "string" ? (URL.parse(found) ?? undefined) : undefined;
}
