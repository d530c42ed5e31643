import type { ImageMapLayerSettings } from "#common/display/MapLayerSettings.ts";
import type { Cartographic } from "#common/geo/Cartographic.ts";
import { MapCartoRectangle } from "#common/geo/MapCartoRectangle.ts";
import { meetsOnEarth } from "#common/geo/meetsOnEarth.ts";
import type { QuadId } from "#common/geo/QuadId.ts";
import { WebMercator } from "#common/geo/WebMercator.ts";
import type { ImageSource } from "#common/render/ImageSource.ts";
import { escapeHtml } from "#core/escapeHtml.ts";
import { isRecord } from "#core/json/isRecord.ts";
import { Logger } from "#core/logging/Logger.ts";
import { appendQueryParams } from "#frontend/maps/imagery/appendQueryParams.ts";
import { createMapLayerFormat } from "#frontend/maps/imagery/ImageryMapLayerFormat.ts";
import { MapLayerImageryProviderStatus } from "#frontend/maps/imagery/MapLayerImageryProvider.ts";
import { MapLayerSourceStatus } from "#frontend/maps/imagery/MapLayerSource.ts";
import { readJsonList } from "#frontend/maps/imagery/readJsonList.ts";
import { makeLogoCard } from "#frontend/services/pageElements.ts";
import { HttpResponseError } from "#frontend/services/request.ts";
import { ArcGISImageryProvider } from "./ArcGISImageryProvider.ts";
import { ArcGISTileMap } from "./ArcGISTileMap.ts";
import { ArcGisUtilities, readCapabilities } from "./ArcGisUtilities.ts";

/** One thing that a map service knows of a place. */
export interface ArcGisIdentifyResult {
  readonly layerId: number;
  readonly layerName: string;
  /**
   * Names the entry of `attributes` whose value the tooltip shows.
   */
  readonly displayFieldName?: string;
  readonly attributes: Readonly<Record<string, unknown>>;
  readonly geometryType?: string;
  readonly geometry?: Readonly<Record<string, unknown>>;
}

/** Gets the pictures of an ArcGIS map service: ready tiles where it has them, else each one drawn on demand. */
export class ArcGISMapLayerImageryProvider extends ArcGISImageryProvider {
  /**
   * Set only when the service has fitting tiles and lists the `tilemap` capability; otherwise
   * `_generateChildIds` falls back to the extent or to all children.
   */
  private tileMap: ArcGISTileMap | undefined;
  private copyright = "";

  constructor(settings: ImageMapLayerSettings) {
    super(settings, false);
  }

  override async initialize(): Promise<void> {
    const content = (await this.getServiceJson())?.content;
    // Without content nothing below is set, and the zoom limits and `cartoRange` stay as the base
    // class has them.
    if (!content) return;
    const capabilities = readCapabilities(content);
    this._querySupported = capabilities.includes("query");
    this.copyright = typeof content.copyrightText === "string" ? content.copyrightText : "";
    const { minScale, maxScale, tileInfo } = content;
    this._usesCachedTiles = hasMapTiles(tileInfo);
    // `hasMapTiles` already checks for an object but returns a plain boolean, so `isRecord` is
    // needed again to narrow the type of `tileInfo`.
    if (this._usesCachedTiles && isRecord(tileInfo)) {
      const levels = readJsonList(tileInfo.lods).map((lod) => Number(lod.level));
      if (levels.length > 0)
        [this.minimumZoomLevel, this.maximumZoomLevel] = [Math.min(...levels), Math.max(...levels)];
      // The tile map picks a queue by the child's level plus one, so children of the deepest
      // level, say 19, need index 20 and thus 21 queues.
      if (capabilities.includes("tilemap"))
        this.tileMap = new ArcGISTileMap(this.baseUrl, (url) => this.fetch(url), this.maximumZoomLevel + 2);
    }
    // Scales halve with each level. With 256 pixel tiles a `minScale` of 300,000,000 gives level 1
    // (about 295.8 million), and a `maxScale` of 5,000 gives level 16 (about 9,028), since level
    // 17 (about 4,514) is already finer. A scale that is 0 or missing becomes `undefined` and sets
    // no limit.
    const { minLod, maxLod } = ArcGisUtilities.getZoomLevelsScales(
      this.maximumZoomLevel,
      this.tileSize,
      Number(minScale) || undefined,
      Number(maxScale) || undefined,
      0.01,
    );
    // The scales can only narrow the range that the tile levels gave, never widen it.
    this.minimumZoomLevel = Math.max(this.minimumZoomLevel, minLod ?? 0);
    this.maximumZoomLevel = Math.min(this.maximumZoomLevel, maxLod ?? this.maximumZoomLevel);
    this.cartoRange = readExtent(content.fullExtent);
  }

  override async loadTile(row: number, column: number, zoomLevel: number): Promise<ImageSource | undefined> {
    if (this.status === MapLayerImageryProviderStatus.RequireAuth) return undefined;
    try {
      const response = await this.fetchTile(row, column, zoomLevel);
      if (!response) return undefined;
      this._hasSuccessfullyFetchedTile = true;
      // The `await` matters: without it a failure to read the image would bypass the `catch` below
      // and reject the caller's promise.
      return await this.getImageFromTileResponse(response, zoomLevel);
    } catch (error) {
      Logger.logError(logCategory, `Error occurred when loading tile(${row},${column},${zoomLevel}) : ${error}`);
      return this.onTileFailed(error);
    }
  }

  override async constructUrl(row: number, column: number, zoomLevel: number): Promise<string> {
    // Row comes before column in this path.
    if (this._usesCachedTiles) return this.appendCustomParams(`${this.baseUrl}/tile/${zoomLevel}/${row}/${column}`);
    // Extent and size are both those of one tile, so the drawn picture fills exactly its place in
    // the grid.
    const extent = this.getEPSG3857ExtentString(row, column, zoomLevel);
    return this.appendCustomParams(
      `${this.baseUrl}/export?bbox=${extent}&bboxSR=3857&size=${this.tileSize},${this.tileSize}` +
        `&layers=${this.getLayerString()}&format=png&transparent=${this._settings.transparentBackground}` +
        "&f=image&sr=3857&imagesr=3857",
    );
  }

  override _generateChildIds(quadId: QuadId, resolveChildren: (ids: readonly QuadId[]) => void): void {
    const children = this.getPotentialChildIds(quadId);
    const range = this.cartoRange;
    // Coarse levels must be passed through to reach the first one with tiles, so their children
    // aren't checked. With a minimum of 5, levels 0 to 3 give all children; from level 4 on, whose
    // children are of level 5, they are filtered.
    if (quadId.level < Math.max(1, this.minimumZoomLevel - 1)) resolveChildren(children);
    else if (this.tileMap)
      void this.tileMap
        .getChildrenAvailability(children)
        .then((available) => resolveChildren(children.filter((_, i) => available[i])));
    else if (this._usesCachedTiles && range)
      resolveChildren(
        children.filter(({ row, column, level }) => {
          // Without a tile map the extent is the only hint: a child that meets it may still be
          // missing on the server.
          const extent = this.getEPSG4326Extent(row, column, level);
          const { longitudeLeft, latitudeBottom, longitudeRight, latitudeTop } = extent;
          const tile = MapCartoRectangle.fromDegrees(longitudeLeft, latitudeBottom, longitudeRight, latitudeTop);
          return meetsOnEarth(range, tile, 2 * Math.PI);
        }),
      );
    else resolveChildren(children);
  }

  /** Asks what lies at a place. `tolerance` is in pixels of the tile, `maxAllowableOffset` in metres. */
  async getIdentifyData(
    { row, column, level }: QuadId,
    carto: Cartographic,
    tolerance: number,
    returnGeometry?: boolean,
    maxAllowableOffset?: number,
  ): Promise<{ readonly results: readonly ArcGisIdentifyResult[] } | undefined> {
    // This extent and `imageDisplay` describe the tile as a picture, which gives the pixels of
    // `tolerance` a size on the ground.
    const { left, bottom, right, top } = this.getEPSG3857Extent(row, column, level);
    const toText = (value: number) => Number(value.toFixed(3));
    const x = toText(this.getEPSG3857X(carto.longitudeDegrees));
    const y = toText(this.getEPSG3857Y(carto.latitudeDegrees));
    // With leaves 3 and 5 visible the parameter becomes `top:3,5`; with no visible leaf it is
    // `top` alone.
    const layerIds = this.getVisibleIds();
    const url = appendQueryParams(`${this.baseUrl}/identify`, {
      f: "json",
      geometry: JSON.stringify({ x, y }),
      geometryType: "esriGeometryPoint",
      tolerance: String(tolerance),
      mapExtent: [left, bottom, right, top].map(toText).join(),
      sr: "3857",
      imageDisplay: `${this.tileSize},${this.tileSize},96`,
      layers: `top${layerIds.length > 0 ? `:${layerIds.join()}` : ""}`,
      ...(returnGeometry !== undefined && { returnGeometry: String(returnGeometry) }),
      ...(maxAllowableOffset !== undefined && { maxAllowableOffset: String(maxAllowableOffset) }),
    });
    const json: unknown = await (await this.fetch(this.appendCustomParams(url))).json();
    // An answer without a list of results gives `undefined`, unlike an empty list, which says that
    // nothing was found.
    return isRecord(json) && Array.isArray(json.results)
      ? { results: readJsonList(json.results).map(toResult) }
      : undefined;
  }

  override async getToolTip(strings: string[], quadId: QuadId, carto: Cartographic): Promise<void> {
    await super.getToolTip(strings, quadId, carto);
    if (!this._querySupported) return;
    const found = await this.getIdentifyData(quadId, carto, 1);
    for (const { displayFieldName: name, attributes } of found?.results ?? []) {
      const value = name === undefined ? undefined : attributes?.[name];
      // A result without a display field, or whose attributes lack it, has nothing to show.
      if (name === undefined || value === undefined) continue;
      // Both parts come from the server, so any markup in them must become plain text first.
      const text = `${escapeHtml(name)}: ${escapeHtml(String(value))}`;
      // Several results may give the same line, which is then added once.
      if (!strings.includes(text)) strings.push(text);
    }
  }

  override async addAttributions(cards: HTMLTableElement): Promise<void> {
    if (this.copyright) cards.append(makeLogoCard({ heading: this._settings.name, notice: this.copyright }));
  }

  private async fetchTile(row: number, column: number, zoomLevel: number): Promise<Response | undefined> {
    const url = await this.constructUrl(row, column, zoomLevel);
    if (url === "") return undefined;
    const response = await this.fetch(url);
    // Caught by `loadTile`, which logs it and lets `onTileFailed` decide on the result.
    if (!response.ok) throw new HttpResponseError(response.status, "");
    return response;
  }

  private getLayerString(): string {
    // Only settings that list sub-layers restrict the picture: visible leaves 3 and 5 give
    // `show:3,5`.
    return this._settings.subLayers.length === 0 ? "" : `show:${this.getVisibleIds().join()}`;
  }

  /** The server takes a group for all that it holds, hidden or not. */
  private getVisibleIds(): string[] {
    return this._settings.subLayers
      .filter((layer) => layer.isLeaf && this._settings.isSubLayerVisible(layer))
      .map(({ idString }) => idString);
  }

  private get baseUrl(): string {
    // Paths are appended to this, so an address that ends in `MapServer/?` is cut to `MapServer`.
    // A query with content stays.
    return this._settings.url.replace(/[/?]+$/, "");
  }
}

/**
 * Optional fields of the wrong type are left out, as spreading `false` adds nothing. `attributes`
 * becomes an empty object when the answer has none.
 */
function toResult(json: Readonly<Record<string, unknown>>): ArcGisIdentifyResult {
  const { layerId, layerName, displayFieldName, attributes, geometryType, geometry } = json;
  return {
    layerId: Number(layerId),
    layerName: String(layerName ?? ""),
    attributes: isRecord(attributes) ? attributes : {},
    ...(typeof displayFieldName === "string" && { displayFieldName }),
    ...(typeof geometryType === "string" && { geometryType }),
    ...(isRecord(geometry) && { geometry }),
  };
}

const logCategory = "daxeljs-frontend.ArcGISMapLayerImageryProvider";

export const ArcGISMapLayerFormat = createMapLayerFormat({
  formatId: "ArcGIS",
  createImageryProvider: (settings) => new ArcGISMapLayerImageryProvider(settings),
  async validate(args) {
    // This check needs no request. An address that can't be parsed makes `validateUrl` throw,
    // which rejects the promise.
    const status = ArcGisUtilities.validateUrl(args.source.url, "MapServer");
    return status === MapLayerSourceStatus.Valid
      ? ArcGisUtilities.validateSource({ ...args, capabilitiesFilter: [] })
      : { status };
  },
});

/** Whether ready tiles are those of the web-mercator map. */
function hasMapTiles(tileInfo: unknown): boolean {
  // Tiles of another size or grid wouldn't match the rows and columns asked for, so such a service
  // is drawn through `export` instead.
  if (!isRecord(tileInfo) || tileInfo.rows !== 256 || tileInfo.cols !== 256) return false;
  const { spatialReference: system, origin } = tileInfo;
  const isMercator =
    isRecord(system) && [system.wkid, system.latestWkid].some((id) => mercatorIds.includes(Number(id)));
  // The grid must start at the western edge, to within a metre: an origin of -20037508.342787
  // leaves about -0.003 and passes.
  return isMercator && isRecord(origin) && Math.abs(Number(origin.x) + mercatorEdge) < 1;
}

const mercatorIds = [3857, 102_100, 900_913];
/**
 * Half the equator in metres: pi times the radius of 6,378,137.
 */
const mercatorEdge = 20_037_508.34;

/**
 * An extent in another system, or one that `isRangeValid` refuses, gives `undefined`, and
 * `_generateChildIds` then doesn't filter by it.
 */
function readExtent(extent: unknown): MapCartoRectangle | undefined {
  if (!isRecord(extent) || !isRecord(extent.spatialReference)) return undefined;
  const { xmin, ymin, xmax, ymax, spatialReference: system } = extent;
  const [west, south, east, north] = [xmin, ymin, xmax, ymax].map(Number);
  const ids = [system.wkid, system.latestWkid].map(Number);
  // Degrees are taken as they are, while web-mercator metres are converted first.
  const range = ids.includes(4326)
    ? MapCartoRectangle.fromDegrees(west, south, east, north)
    : ids.some((id) => mercatorIds.includes(id))
      ? MapCartoRectangle.fromDegrees(
          WebMercator.getEPSG4326Lon(west),
          WebMercator.getEPSG4326Lat(south),
          WebMercator.getEPSG4326Lon(east),
          WebMercator.getEPSG4326Lat(north),
        )
      : undefined;
  return ArcGISMapLayerImageryProvider.isRangeValid(range) ? range : undefined;
}
