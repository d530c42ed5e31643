import type { ImageMapLayerSettings } from "#common/display/MapLayerSettings.ts";
import type { Cartographic } from "#common/geo/Cartographic.ts";
import type { MapCartoRectangle } from "#common/geo/MapCartoRectangle.ts";
import type { QuadId } from "#common/geo/QuadId.ts";
import { WebMercator } from "#common/geo/WebMercator.ts";
import { ImageSource } from "#common/render/ImageSource.ts";
import { ImageSourceFormat } from "#common/render/ImageSourceFormat.ts";
import { QoEvent } from "#core/events/QoEvent.ts";
import { Logger } from "#core/logging/Logger.ts";
import { AppServices } from "#frontend/AppServices.ts";
import { AnswerTooLargeError } from "#frontend/services/limitAnswer.ts";
import { NotifyMessageDetails, OutputMessagePriority } from "#frontend/services/NotificationManager.ts";
import { HttpResponseError } from "#frontend/services/request.ts";
import type { MapLayerFeatureInfo } from "#frontend/view/mapServices.ts";
import { appendQueryParams } from "./appendQueryParams.ts";
import { headersIncludeAuthMethod, setBasicAuthorization, ssoMethods } from "./basicAuthorization.ts";
import { cleanMarkup } from "./cleanMarkup.ts";
import { getHttpOrigin } from "./httpOrigin.ts";
import type { ImageryFeatureInfoOptions, ImagerySource } from "./ImagerySource.ts";
import type { MapLayerFormatRegistry } from "./MapLayerFormatRegistry.ts";
import type { MapRequestOptions } from "./MapServerAccess.ts";
import { readHtml } from "./readText.ts";
import { getTileExtent3857, getTileExtent4326, type TileExtent3857, type TileExtent4326 } from "./tileExtents.ts";

export const MapLayerImageryProviderStatus = {
  Valid: 0,
  /** The server wants a user name and a password, or others. */
  RequireAuth: 1,
  /** The server sent a request to one that may not get the credentials: see `blockedOrigins`. */
  UntrustedOrigin: 2,
} as const;
export type MapLayerImageryProviderStatus =
  (typeof MapLayerImageryProviderStatus)[keyof typeof MapLayerImageryProviderStatus];

/** Up to this level a server's picture for missing tiles is shown: a map full of it is better than an empty one. */
const maxMissingTileLevel = 8;

/** Many answers come at once. */
const maxAnswerBytes = 2 ** 25;

/**
 * Gets the pictures of a map layer from its server. Subclasses say at which address a tile is; those whose server has to
 * be asked first do that in `initialize`.
 */
export abstract class MapLayerImageryProvider implements ImagerySource {
  tileSize = 256;
  minimumZoomLevel = 0;
  maximumZoomLevel = 22;
  cartoRange: MapCartoRectangle | undefined;
  /** Raised with another status, and with each further blocked origin. */
  readonly onStatusChanged = new QoEvent<(provider: MapLayerImageryProvider) => void>();
  /** Raised when a request has ended. The second one waits for the first. */
  readonly onFirstRequestCompleted = new QoEvent();
  readonly blockedOrigins: ReadonlySet<string> = new Set();

  readonly _settings: ImageMapLayerSettings;
  /** Whether the server has stored tiles, instead of drawing a picture for each request. */
  _usesCachedTiles: boolean;
  _hasSuccessfullyFetchedTile = false;
  /** The picture that the server has for tiles that it hasn't. */
  protected missingTile: Uint8Array | undefined;
  private currentStatus: MapLayerImageryProviderStatus = MapLayerImageryProviderStatus.Valid;
  private firstRequest: Promise<void> | undefined;
  /** Servers that have taken the user's account on the computer. */
  private readonly ssoOrigins = new Set<string>();

  constructor(settings: ImageMapLayerSettings, usesCachedTiles: boolean) {
    this._settings = settings;
    this._usesCachedTiles = usesCachedTiles;
  }

  /** Resolves to an empty text when there is no such tile. */
  abstract constructUrl(row: number, column: number, zoomLevel: number): Promise<string>;

  async initialize(): Promise<void> {}

  get status(): MapLayerImageryProviderStatus {
    return this.currentStatus;
  }

  get supportsMapFeatureInfo(): boolean {
    return false;
  }

  async getToolTip(_strings: string[], _quadId: QuadId, _carto: Cartographic): Promise<void> {}

  /** Adds cards that say whose pictures are shown. */
  async addAttributions(_cards: HTMLTableElement, _viewport: object, _tiles?: readonly QuadId[]): Promise<void> {}

  async getFeatureInfo(
    _found: MapLayerFeatureInfo[],
    _quadId: QuadId,
    _carto: Cartographic,
    _options?: ImageryFeatureInfoOptions,
  ): Promise<void> {}

  // Pictures

  async loadTile(row: number, column: number, zoomLevel: number): Promise<ImageSource | ImageBitmap | undefined> {
    try {
      const url = await this.constructUrl(row, column, zoomLevel);
      if (url === "") return undefined;
      const response = await this.makeTileRequest(url);
      this._hasSuccessfullyFetchedTile = true;
      return await this.getImageFromTileResponse(response, zoomLevel);
    } catch (error) {
      return this.onTileFailed(error);
    }
  }

  /** Rejects for all but a good answer. The first request goes alone, so that people are asked for a password once. */
  async makeTileRequest(url: string, timeoutMs?: number, authorization?: string): Promise<Response> {
    if (this.firstRequest) await this.firstRequest;
    else
      this.firstRequest = new Promise((resolve) => {
        this.onFirstRequestCompleted.addOnce(resolve);
      });
    try {
      const response = await this.makeRequest(url, timeoutMs, authorization);
      if (!response.ok) throw new HttpResponseError(response.status, "");
      return response;
    } finally {
      this.onFirstRequestCompleted.raiseEvent();
    }
  }

  async getImageFromTileResponse(response: Response, zoomLevel: number): Promise<ImageSource | undefined> {
    const bytes = new Uint8Array(await response.arrayBuffer());
    if (bytes.length === 0) return undefined;
    if (zoomLevel > maxMissingTileLevel && this.matchesMissingTile(bytes)) return undefined;
    const type = response.headers.get("content-type")?.toLowerCase() ?? "";
    const format = findPictureFormat(bytes, type);
    if (format !== undefined) return new ImageSource(bytes, format);
    Logger.logTrace(logCategory, "Not a picture that tiles can have", { type, url: response.url });
    return undefined;
  }

  /** Compares every tenth byte. */
  matchesMissingTile(bytes: Uint8Array): boolean {
    const { missingTile } = this;
    if (!missingTile || missingTile.length !== bytes.length) return false;
    for (let i = 0; i < bytes.length; i += 10) if (bytes[i] !== missingTile[i]) return false;
    return true;
  }

  /** Returns that there is no picture, or throws what may be over when one asks again. */
  protected onTileFailed(error: unknown): undefined {
    if (error instanceof AnswerTooLargeError) {
      Logger.logWarning(logCategory, error.message);
      return undefined;
    }
    if (!(error instanceof HttpResponseError)) throw error;
    if (error.status === 401) this.onUnauthorized();
    else if (isTemporary(error.status)) throw error;
    return undefined;
  }

  protected onUnauthorized(): void {
    if (this._hasSuccessfullyFetchedTile && this.status !== MapLayerImageryProviderStatus.RequireAuth) {
      const key = "VarnixJs:MapLayers.Messages.LoadTileTokenError";
      const text = AppServices.localization.getLocalizedString(key, { layerName: this._settings.name });
      AppServices.notifications.outputMessage(new NotifyMessageDetails(OutputMessagePriority.Warning, text));
    }
    this.setStatus(MapLayerImageryProviderStatus.RequireAuth);
  }

  // Which tiles there are

  getChildIds(parent: QuadId): Promise<readonly QuadId[]> {
    return new Promise((resolve) => this._generateChildIds(parent, resolve));
  }

  /** Calls `resolveChildren` with those of the four tiles below that exist. */
  _generateChildIds(quadId: QuadId, resolveChildren: (ids: readonly QuadId[]) => void): void {
    resolveChildren(this.getPotentialChildIds(quadId));
  }

  protected getPotentialChildIds({ level, column, row }: QuadId): QuadId[] {
    return [0, 1, 2, 3].map((i) => ({ level: level + 1, column: 2 * column + (i & 1), row: 2 * row + (i >> 1) }));
  }

  // Requests

  /**
   * Asks for an address, with the layer's user name and password if its server may have them, or with an "Authorization"
   * of its own. A server that wants the user's account on the computer gets it under the same condition.
   */
  async makeRequest(url: string, timeoutMs?: number, authorization?: string): Promise<Response> {
    const headers = new Headers();
    if (authorization !== undefined) headers.set("Authorization", authorization);
    else if (this.isCredentialsSharingAllowed(url)) this.setRequestAuthorization(headers);
    const options = { headers, maxBytes: maxAnswerBytes, ...(timeoutMs !== undefined && { timeoutMs }) };
    if (this.includeUserCredentials(url)) return this.fetchWithUserCredentials(url, options);
    const response = await this.registry.servers.fetch(url, options);
    if (headers.has("Authorization")) this.logUntrustedOriginUse(url);
    if (response.status !== 401 || !headersIncludeAuthMethod(response.headers, ssoMethods)) return response;
    if (!this.isSsoAllowed(url)) {
      this.reportBlockedOrigin(url);
      return response;
    }
    const second = await this.fetchWithUserCredentials(url, options);
    const origin = getHttpOrigin(url);
    // Not the one that it may have sent the request to: that isn't the layer's.
    if (second.ok && origin && (second.url === "" || getHttpOrigin(second.url) === origin)) this.ssoOrigins.add(origin);
    return second;
  }

  /** Adds the text at an address to those of a tooltip. That of trusted servers keeps its lists, tables and links. */
  async toolTipFromUrl(strings: string[], url: string): Promise<void> {
    try {
      const response = await this.makeRequest(url);
      const isTrusted = this.isCredentialsSharingAllowed(response.url || url);
      const html = await readHtml(response, isTrusted);
      if (html !== "") strings.push(isTrusted ? await cleanToText(html) : html);
    } catch (error) {
      Logger.logTrace(logCategory, "No tooltip", { error: String(error) });
    }
  }

  protected get registry(): MapLayerFormatRegistry {
    return AppServices.mapLayerFormatRegistry;
  }

  protected get credentialedRedirect(): RequestRedirect {
    return "follow";
  }

  protected includeUserCredentials(url: string): boolean {
    return this.ssoOrigins.has(getHttpOrigin(url) ?? "");
  }

  protected isSsoAllowed(url: string): boolean {
    return this.isCredentialsSharingAllowed(url);
  }

  protected isCredentialsSharingAllowed(url: string): boolean {
    return this.registry.isCredentialsSharingAllowed(url, this._settings.url);
  }

  protected logUntrustedOriginUse(url: string): void {
    this.registry.logUntrustedOriginUse(url, this._settings.url);
  }

  protected setRequestAuthorization(headers: Headers): void {
    const { userName, password } = this._settings;
    setBasicAuthorization(headers, userName, password);
  }

  appendCustomParams(url: string): string {
    return appendQueryParams(url, this._settings.collectQueryParams());
  }

  private async fetchWithUserCredentials(url: string, options: MapRequestOptions): Promise<Response> {
    const redirect = this.credentialedRedirect;
    const response = await this.registry.servers.fetch(url, { ...options, credentials: "include", redirect });
    this.checkCredentialedRedirect(url, response);
    return response;
  }

  // Servers that may not have the credentials

  /** Reports where a request with the user's account has ended, if it may not have gone there. */
  checkCredentialedRedirect(requestedUrl: string, response: Response): void {
    const origin = getHttpOrigin(response.url);
    if (!origin || origin === getHttpOrigin(requestedUrl)) return;
    if (this.isSsoAllowed(response.url)) this.logUntrustedOriginUse(response.url);
    else this.reportBlockedOrigin(response.url);
  }

  reportBlockedOrigin(url: string): void {
    const blocked = this.blockedOrigins as Set<string>;
    const origin = getHttpOrigin(url) ?? url;
    const isNew = !blocked.has(origin);
    blocked.add(origin);
    if (this.status !== MapLayerImageryProviderStatus.UntrustedOrigin)
      this.setStatus(MapLayerImageryProviderStatus.UntrustedOrigin);
    else if (isNew) this.onStatusChanged.raiseEvent(this);
  }

  setStatus(status: MapLayerImageryProviderStatus): void {
    if (status === this.currentStatus) return;
    this.currentStatus = status;
    this.onStatusUpdated(status);
    this.onStatusChanged.raiseEvent(this);
  }

  /** For subclasses. */
  onStatusUpdated(_status: MapLayerImageryProviderStatus): void {}

  // Where a tile lies

  /** Whether a range has four numbers. */
  static isRangeValid(range: MapCartoRectangle | undefined): range is MapCartoRectangle {
    return range !== undefined && [range.low.x, range.low.y, range.high.x, range.high.y].every(Number.isFinite);
  }

  getEPSG4326Extent(row: number, column: number, zoomLevel: number): TileExtent4326 {
    return getTileExtent4326(row, column, zoomLevel);
  }

  getEPSG3857Extent(row: number, column: number, zoomLevel: number): TileExtent3857 {
    return getTileExtent3857(row, column, zoomLevel);
  }

  /** Returns the four sides as servers want them: latitude first, or longitude first. */
  getEPSG4326ExtentString(
    { latitudeBottom, latitudeTop, longitudeLeft, longitudeRight }: TileExtent4326,
    latLongAxisOrdering: boolean,
  ): string {
    const sides = latLongAxisOrdering
      ? [latitudeBottom, longitudeLeft, latitudeTop, longitudeRight]
      : [longitudeLeft, latitudeBottom, longitudeRight, latitudeTop];
    return sides.map((side) => side.toFixed(8)).join();
  }

  getEPSG3857ExtentString(row: number, column: number, zoomLevel: number): string {
    const { left, bottom, right, top } = this.getEPSG3857Extent(row, column, zoomLevel);
    return [left, bottom, right, top].map((side) => side.toFixed(2)).join();
  }

  getEPSG3857X(longitudeDegrees: number): number {
    return WebMercator.getEPSG3857X(longitudeDegrees);
  }

  getEPSG3857Y(latitudeDegrees: number): number {
    return WebMercator.getEPSG3857Y(latitudeDegrees);
  }

  getEPSG4326Lon(x: number): number {
    return WebMercator.getEPSG4326Lon(x);
  }

  getEPSG4326Lat(y: number): number {
    return WebMercator.getEPSG4326Lat(y);
  }
}

const logCategory = "daxeljs-frontend.MapLayerImageryProvider";

async function cleanToText(html: string): Promise<string> {
  const element = document.createElement("div");
  element.append(await cleanMarkup(html));
  return element.innerHTML;
}

/** Goes by how the picture begins: servers that only store files often name no type of them, or a wrong one. */
function findPictureFormat([first, second]: Uint8Array, type: string): ImageSourceFormat | undefined {
  const start = (first << 8) | second;
  if (start === 0x8950 || (start !== 0xffd8 && type.includes("image/png"))) return ImageSourceFormat.Png;
  return start === 0xffd8 || /image\/jpe?g/.test(type) ? ImageSourceFormat.Jpeg : undefined;
}

/** Whether the same request may succeed later. */
function isTemporary(status: number): boolean {
  return status === 408 || status === 429 || status >= 500;
}
