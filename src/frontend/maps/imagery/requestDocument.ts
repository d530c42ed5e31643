import { AppServices } from "#frontend/AppServices.ts";
import { HttpResponseError } from "#frontend/services/request.ts";
import { type Credentials, headersIncludeAuthMethod, setBasicAuthorization, ssoMethods } from "./basicAuthorization.ts";
import { getHttpOrigin } from "./httpOrigin.ts";

/** A server has sent a request to one that wants credentials and may not get them. */
export class MapLayerUntrustedOriginError extends Error {
  /** The address of the other server. */
  readonly url: string;

  constructor(url: string) {
    super(`${getHttpOrigin(url) ?? url} may not get the credentials of another server`);
    this.name = "MapLayerUntrustedOriginError";
    this.url = url;
  }
}

/** Gets what a service says of itself, with credentials for its own server. Rejects for all but a good answer. */
export async function requestDocument(url: string, credentials: Credentials = {}): Promise<Response> {
  const { servers } = AppServices.mapLayerFormatRegistry;
  const headers = new Headers();
  setBasicAuthorization(headers, credentials);
  let response = await servers.fetch(url, { headers });
  if (response.status === 401) {
    if (response.url !== "" && getHttpOrigin(response.url) !== getHttpOrigin(url))
      throw new MapLayerUntrustedOriginError(response.url);
    if (headersIncludeAuthMethod(response.headers, ssoMethods))
      response = await servers.fetch(url, { headers, credentials: "include" });
  }
  if (!response.ok) throw new HttpResponseError(response.status, "");
  return response;
}
