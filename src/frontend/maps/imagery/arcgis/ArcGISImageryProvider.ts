import { reportFailure } from "#frontend/maps/imagery/failures.ts";
import type { MapLayerAccessClient, MapLayerAccessToken } from "#frontend/maps/imagery/MapLayerFormatRegistry.ts";
import {
  MapLayerImageryProvider,
  MapLayerImageryProviderStatus,
} from "#frontend/maps/imagery/MapLayerImageryProvider.ts";
import { HttpResponseError } from "#frontend/services/request.ts";
import {
  type ArcGisServiceJson,
  ArcGisUtilities,
  createTokenParams,
  getErrorCode,
  isTokenError,
} from "./ArcGisUtilities.ts";

/** What providers of ArcGIS services share: most of all the token that some of those want. */
export abstract class ArcGISImageryProvider extends MapLayerImageryProvider {
  _accessTokenRequired = false;
  _querySupported = false;
  private lastAccessToken: MapLayerAccessToken | undefined;

  override get supportsMapFeatureInfo(): boolean {
    return this._querySupported;
  }

  /** Asks the service what it has. Resolves to `undefined` when it doesn't say, and the status tells why. */
  async getServiceJson(): Promise<ArcGisServiceJson | undefined> {
    const { url, formatId, userName, password } = this._settings;
    const queryParams = this._settings.collectQueryParams();
    let json: ArcGisServiceJson | undefined;
    try {
      json = await ArcGisUtilities.getServiceJson({ url, formatId, userName, password, queryParams });
    } catch (error) {
      reportFailure(this, error);
    }
    if (json?.accessTokenRequired) {
      this._accessTokenRequired = true;
      this.lastAccessToken = await this.accessClient
        ?.getAccessToken(createTokenParams(url, userName, password))
        .catch(() => undefined);
    }
    const code = getErrorCode(json?.content);
    if (isTokenError(code)) this.setStatus(MapLayerImageryProviderStatus.RequireAuth);
    else if (code !== undefined) throw new HttpResponseError(code, JSON.stringify(json?.content.error));
    return code === undefined ? json : undefined;
  }

  override onStatusUpdated(status: MapLayerImageryProviderStatus): void {
    if (status !== MapLayerImageryProviderStatus.RequireAuth) return;
    if (this.lastAccessToken) this.accessClient?.invalidateToken?.(this.lastAccessToken);
    this.lastAccessToken = undefined;
  }

  /**
   * Asks the service with the layer's user name and password, and with a token if it wants one. A token that has run out
   * is renewed once; after that people have to sign in.
   */
  async fetch(url: string, timeoutMs?: number): Promise<Response> {
    const ask = async () => {
      const address = new URL(url);
      const { url: layerUrl, userName, password } = this._settings;
      if (this._accessTokenRequired && this.accessClient && this.isCredentialsSharingAllowed(url)) {
        const params = createTokenParams(layerUrl, userName, password);
        this.lastAccessToken = await ArcGisUtilities.appendSecurityToken(address, this.accessClient, params);
      }
      return this.makeRequest(address.href, timeoutMs);
    };
    const isRefused = async (response: Response) =>
      isTokenError(await ArcGisUtilities.checkForResponseErrorCode(response));
    let response = await ask();
    if (!(await isRefused(response))) return response;
    this._accessTokenRequired = true;
    if (this.lastAccessToken) this.accessClient?.invalidateToken?.(this.lastAccessToken);
    response = await ask();
    if (await isRefused(response)) throw new HttpResponseError(401, "");
    return response;
  }

  private get accessClient(): MapLayerAccessClient | undefined {
    return this.registry.getAccessClient(this._settings.formatId);
  }
}
