/*
 * Turns the answers of an ArcGIS feature service into pictures of tiles and into descriptions of
 * what lies at a place. `initialize` has to run first: it picks one layer and takes the answer
 * format, symbols, zoom range and extent from what the service says, and the later calls share
 * these through fields. For a tile, `loadTile` makes a canvas and `drawFeatures` fills it, asking
 * for smaller areas while answers are cut off. `getFeatureInfo` builds its query with the same
 * method, but for a small box around the place. The format at the end checks addresses and leaves
 * one layer without children visible.
 */
import type { ImageMapLayerSettings } from "#common/display/MapLayerSettings.ts";
import type { MapSubLayerProps } from "#common/display/MapSubLayerSettings.ts";
import type { Cartographic } from "#common/geo/Cartographic.ts";
import { MapCartoRectangle } from "#common/geo/MapCartoRectangle.ts";
import type { QuadId } from "#common/geo/QuadId.ts";
import { isRecord } from "#core/json/isRecord.ts";
import { Logger } from "#core/logging/Logger.ts";
import {
  ArcGisJsonFeatureReader,
  ArcGisPbfFeatureReader,
  readFeatures,
} from "#features/maps/readers/ArcGisFeatureReader.ts";
import {
  type ArcGisExtent,
  type ArcGisFeatureFormat,
  ArcGisFeatureResponse,
  type ArcGisResponseData,
  arcgisFeatureFormats,
} from "#features/maps/readers/ArcGisFeatureResponse.ts";
import { toMapLayerFeatures } from "#features/maps/readers/toFeatureInfo.ts";
import {
  type ArcGisSimpleSymbologyRenderer,
  ArcGisSymbologyCanvasRenderer,
} from "#features/maps/symbols/ArcGisSymbologyRenderer.ts";
import { type AnyEsriRenderer, EsriRenderer } from "#features/maps/symbols/EsriRenderer.ts";
import { type AnyEsriSymbol, EsriPMS } from "#features/maps/symbols/EsriSymbol.ts";
import { FeatureCanvasRenderer } from "#features/maps/symbols/FeatureCanvasRenderer.ts";
import type { PixelTransform } from "#features/maps/symbols/FeatureGeometryBaseRenderer.ts";
import { ArcGISImageryProvider } from "#frontend/maps/imagery/arcgis/ArcGISImageryProvider.ts";
import { ArcGisUtilities, readCapabilities } from "#frontend/maps/imagery/arcgis/ArcGisUtilities.ts";
import { createMapLayerFormat } from "#frontend/maps/imagery/ImageryMapLayerFormat.ts";
import type { ImageryFeatureInfoOptions } from "#frontend/maps/imagery/ImagerySource.ts";
import { MapLayerImageryProviderStatus } from "#frontend/maps/imagery/MapLayerImageryProvider.ts";
import { MapLayerSourceStatus } from "#frontend/maps/imagery/MapLayerSource.ts";
import { readJsonList } from "#frontend/maps/imagery/readJsonList.ts";
import type { MapLayerFeatureInfo } from "#frontend/view/mapServices.ts";
import { Point3d } from "#geometry/foundation/Point3d.ts";
import { Matrix3d } from "#geometry/matrices/Matrix3d.ts";
import { Transform } from "#geometry/matrices/Transform.ts";
import { createDefaultSymbol } from "./defaultSymbols.ts";
import { findPlacesUnder } from "./findPlacesUnder.ts";

/** What a query is for: the pictures of a tile, or what lies at a place. */
export type FeatureQueryKind = "tile" | "info";

/**
 * Takes the place of the tile's extent as the area that is asked for, in metres of EPSG:3857. The
 * grid to which positions are rounded stays that of the whole tile.
 */
export interface FeatureGeometryOverride {
  readonly geom: ArcGisExtent;
  readonly type: "esriGeometryEnvelope";
}

/** How long the map waits for a service to say where its features lie. */
const extentTimeoutMs = 10_000;
/** How often the area of a tile is halved when it has more features than one answer may hold. */
const maxRefinements = 4;
/** How much finer than pixels positions are asked for. */
const steps = 4;

/** What layers have answered to where they lie, by address. */
const extentCache = new Map<string, unknown>();

/** Draws one layer of an ArcGIS feature service. */
export class ArcGisFeatureProvider extends ArcGISImageryProvider {
  /**
   * Undefined until `initialize` has the layer's metadata. Until then `fetchTile`, `loadTile` and
   * `getFeatureInfo` end without a request.
   */
  format: ArcGisFeatureFormat | undefined;
  private layerId: number | string = 0;
  private layerMetadata: Readonly<Record<string, unknown>> | undefined;
  /**
   * Stays undefined when the layer describes no renderer or an unreadable one. Then `symbols`
   * falls back to `defaultSymbol`.
   */
  private renderer: AnyEsriRenderer | undefined;
  private defaultSymbol: AnyEsriSymbol = createDefaultSymbol("area");
  /** How far symbols reach beyond their features, in pixels. */
  private symbolMargin = 2;

  constructor(settings: ImageMapLayerSettings) {
    super(settings, true);
  }

  /**
   * The order of the steps matters: `layerId` is part of the addresses for the metadata and the
   * extent, and the metadata decides on format, symbols and zoom levels. Missing metadata makes
   * this reject, while a missing extent just leaves `cartoRange` as it is.
   */
  override async initialize(): Promise<void> {
    const service = (await this.getServiceJson())?.content;
    if (!service) return;
    const { subLayers } = this._settings;
    const choices = subLayers.filter(({ isLeaf }) => isLeaf);
    // The first visible leaf wins, then the first leaf, then the first layer that the service
    // lists. With a hidden leaf 3 and a visible leaf 5, `layerId` becomes 5. With no leaves and no
    // numeric id in the service's list it becomes 0.
    const chosen = choices.find((layer) => this._settings.isSubLayerVisible(layer)) ?? choices.at(0);
    const [first] = readJsonList(service.layers);
    this.layerId = chosen?.id ?? (typeof first?.id === "number" ? first.id : 0);
    const metadata = await this.getLayerMetadata(this.layerId);
    if (!metadata) throw new Error(`Layer ${this.layerId} of ${this._settings.url} says nothing of itself`);
    this.layerMetadata = metadata;
    this._querySupported = readCapabilities(metadata).includes("query");
    const formats = String(metadata.supportedQueryFormats ?? service.supportedQueryFormats ?? "");
    // The layer's own list goes before that of the service. A text such as "JSON, PBF" selects PBF
    // whatever its case, and without a list JSON is used.
    this.format = /pbf/i.test(formats) ? arcgisFeatureFormats.pbf : arcgisFeatureFormats.json;
    await this.readSymbols(metadata);
    // A scale that is 0 or missing is passed as `undefined`, which means no limit:
    // `Number(undefined)` is NaN, and `||` replaces both.
    const { minLod, maxLod } = ArcGisUtilities.getZoomLevelsScales(
      this.maximumZoomLevel,
      this.tileSize,
      Number(metadata.minScale) || undefined,
      Number(metadata.maxScale) || undefined,
      0.01,
    );
    this.minimumZoomLevel = minLod ?? 0;
    this.maximumZoomLevel = maxLod ?? this.maximumZoomLevel;
    // The extent merely narrows where the layer is looked for, so a refusal or a timeout here must
    // not keep the layer from being drawn.
    const extent = await this.fetchLayerExtent().catch(() => undefined);
    if (extent) this.setCartoRangeFromExtentJson(extent);
  }

  // Where the layer lies

  /** Resolves to `undefined` when the layer doesn't say. */
  async fetchLayerExtent(): Promise<ArcGisExtent | undefined> {
    const url = this.createLayerUrl("query");
    const parameters = { where: "1=1", outSR: "3857", returnExtentOnly: "true", f: arcgisFeatureFormats.json };
    for (const [name, value] of Object.entries(parameters)) url.searchParams.append(name, value);
    // The cache belongs to the module, so another provider of the same layer gets the extent
    // without a request. The address contains the layer's id, which keeps the layers of one
    // service apart.
    let json = extentCache.get(url.href);
    if (json === undefined) {
      json = await (await this.fetch(url.href, extentTimeoutMs)).json();
      // Only what was found: a refusal may be over the next time.
      if (readExtent(json)) extentCache.set(url.href, json);
    }
    return readExtent(json);
  }

  /**
   * Expects metres of EPSG:3857, which `fetchLayerExtent` asks for with `outSR`, and converts them
   * to degrees. An invalid range clears `cartoRange` instead of keeping the former one.
   */
  setCartoRangeFromExtentJson({ xmin, ymin, xmax, ymax }: ArcGisExtent): void {
    const range = MapCartoRectangle.fromDegrees(
      this.getEPSG4326Lon(xmin),
      this.getEPSG4326Lat(ymin),
      this.getEPSG4326Lon(xmax),
      this.getEPSG4326Lat(ymax),
    );
    this.cartoRange = ArcGisFeatureProvider.isRangeValid(range) ? range : undefined;
  }

  async getLayerMetadata(layerId: number | string): Promise<Readonly<Record<string, unknown>> | undefined> {
    const { formatId, userName, password } = this._settings;
    try {
      const json = await ArcGisUtilities.getServiceJson({
        url: `${this.baseUrl}/${layerId}`,
        formatId,
        userName,
        password,
        queryParams: this._settings.collectQueryParams(),
        requireToken: this._accessTokenRequired,
      });
      return json?.content;
    } catch {
      // `initialize` turns this into an error that names the layer and its address.
      return undefined;
    }
  }

  // Pictures

  override async constructUrl(row: number, column: number, zoomLevel: number): Promise<string> {
    // `loadTile` doesn't use this address: it goes through `fetchTile`, which also asks for the
    // fields of the renderer. The result is an empty text when the extent of the tile isn't
    // finite.
    return this.constructFeatureUrl(row, column, zoomLevel, this.format ?? "json", "tile")?.url ?? "";
  }

  constructFeatureUrl(
    row: number,
    column: number,
    zoomLevel: number,
    format: ArcGisFeatureFormat,
    queryKind: FeatureQueryKind,
    geometryOverride?: FeatureGeometryOverride,
    outFields?: string,
  ): { readonly url: string; readonly envelope: ArcGisExtent } | undefined {
    const { left, right, top, bottom } = this.getEPSG3857Extent(row, column, zoomLevel);
    // A tile of 1024 m and 256 pixels has pixels of 4 m. With a `symbolMargin` of 2 the box that
    // is asked for grows by 8 m on each side, and `tolerance` is 1 m.
    const pixel = (right - left) / this.tileSize;
    const tile = { xmin: left, ymin: bottom, xmax: right, ymax: top };
    const envelope = geometryOverride?.geom ?? tile;
    // Symbols of features beyond the edge reach into the tile.
    const asked = queryKind === "tile" ? grow(envelope, this.symbolMargin * pixel) : envelope;
    // `JSON.stringify` would write NaN and infinite numbers as null, and the service would get a
    // geometry without sides.
    if (!Object.values(asked).every(Number.isFinite)) return undefined;
    const spatialReference = { wkid: 3857 };
    const tolerance = pixel / steps;
    const url = this.createLayerUrl("query");
    // The quantization extent is the whole tile even if a quarter is asked for, so the answers for
    // all parts of a tile count from the same upper left corner.
    const parameters = {
      f: format,
      where: "1=1",
      geometry: JSON.stringify({ ...asked, spatialReference }),
      geometryType: geometryOverride?.type ?? "esriGeometryEnvelope",
      inSR: "3857",
      outSR: "3857",
      spatialRel: "esriSpatialRelIntersects",
      returnGeometry: "true",
      outFields: outFields ?? "",
      maxAllowableOffset: String(tolerance),
      quantizationParameters: JSON.stringify({
        extent: { ...tile, spatialReference },
        mode: "view",
        originPosition: "upperLeft",
        tolerance,
      }),
    };
    // Leaving out empty values drops `outFields` when nobody needs attributes.
    for (const [name, value] of Object.entries(parameters)) if (value !== "") url.searchParams.append(name, value);
    // The envelope is returned without the margin. `drawFeatures` halves it and clips to it, so
    // margins would otherwise add up from quarter to quarter and the clipped areas would overlap.
    return { url: this.appendCustomParams(url.href), envelope };
  }

  /** Begins to ask for the features of a tile, or of a part of it. */
  async fetchTile(
    row: number,
    column: number,
    zoomLevel: number,
    refineEnvelope?: ArcGisExtent,
  ): Promise<ArcGisFeatureResponse | undefined> {
    const { format } = this;
    if (!format) return undefined;
    const geometryOverride = refineEnvelope && ({ geom: refineEnvelope, type: "esriGeometryEnvelope" } as const);
    // Pictures need just the attributes that the renderer names. Without a renderer or fields this
    // is undefined, and the query doesn't mention them.
    const outFields = this.renderer?.fields?.join();
    const query = this.constructFeatureUrl(row, column, zoomLevel, format, "tile", geometryOverride, outFields);
    // The request isn't awaited here: its promise goes into the response, and the caller learns of
    // a failure when it reads the data.
    if (query?.url) return new ArcGisFeatureResponse(format, this.fetch(query.url), query.envelope);
    Logger.logError(logCategory, `Could not construct feature query URL for tile ${zoomLevel}/${row}/${column}`);
    return undefined;
  }

  /** Returns what takes metres of EPSG:3857 to the pixels of a tile. */
  computeTileWorld2CanvasTransform(row: number, column: number, zoomLevel: number): Transform {
    const { scaleX, scaleY, x, y } = this.getPixelTransform(row, column, zoomLevel);
    return Transform.createOriginAndMatrix(Point3d.create(x, y, 0), Matrix3d.createScale(scaleX, scaleY, 1));
  }

  /**
   * Resolves to a bitmap even if no feature lies in the tile: it is transparent then. Nothing is
   * asked while the service still waits for credentials.
   */
  override async loadTile(row: number, column: number, zoomLevel: number): Promise<ImageBitmap | undefined> {
    if (this.status === MapLayerImageryProviderStatus.RequireAuth || !this.format) return undefined;
    const canvas = new OffscreenCanvas(this.tileSize, this.tileSize);
    // Drawn by the processor: for so few pixels that is faster than a graphics card, and far faster than none.
    const context = canvas.getContext("2d", { willReadFrequently: true });
    if (!context) return undefined;
    const symbols = ArcGisSymbologyCanvasRenderer.create(
      this.renderer,
      this.defaultSymbol,
      String(this.layerMetadata?.geometryType ?? ""),
    );
    const toPixels = this.getPixelTransform(row, column, zoomLevel);
    try {
      await this.drawFeatures({ row, column, level: zoomLevel }, context, symbols, toPixels, 0);
    } catch (error) {
      // One failed quarter fails the whole tile. What has been drawn until then is dropped with
      // the canvas, so a picture with holes isn't taken for a complete one.
      return this.onTileFailed(error);
    }
    this._hasSuccessfullyFetchedTile = true;
    // This leaves the canvas blank, so it has to come after the last quarter is drawn.
    return canvas.transferToImageBitmap();
  }

  /** Where there are too many features for one answer, the quarters of the area are asked one by one. */
  private async drawFeatures(
    quad: QuadId,
    context: OffscreenCanvasRenderingContext2D,
    symbols: ArcGisSimpleSymbologyRenderer,
    toPixels: PixelTransform,
    depth: number,
    area?: ArcGisExtent,
  ): Promise<void> {
    const response = await this.fetchTile(quad.row, quad.column, quad.level, area);
    const answer = await response?.getResponseData();
    if (!response?.envelope || !answer) throw await response?.getFailure();
    const { xmin, ymin, xmax, ymax } = response.envelope;
    // An answer that was cut off isn't drawn, since the quarters bring its features again. At
    // depth 4 a piece has a sixteenth of the tile's side and is drawn even if it is incomplete.
    // This limits a tile to 1 + 4 + 16 + 64 + 256 = 341 queries.
    if (answer.exceedTransferLimit && depth < maxRefinements) {
      const [x, y] = [(xmin + xmax) / 2, (ymin + ymax) / 2];
      const quarters = [
        { xmin, ymin, xmax: x, ymax: y },
        { xmin: x, ymin, xmax, ymax: y },
        { xmin, ymin: y, xmax: x, ymax },
        { xmin: x, ymin: y, xmax, ymax },
      ];
      // The quarters share one context. If they ran side by side, the clip and the saved state of
      // one would apply to the drawing of another.
      for (const quarter of quarters) await this.drawFeatures(quad, context, symbols, toPixels, depth + 1, quarter);
      return;
    }
    // Clips can only shrink within a saved state. Without `save` and `restore` the second quarter
    // would be cut to its overlap with the first, which is empty.
    context.save();
    if (area) {
      // Features on the border are in the answers of both sides.
      const left = xmin * toPixels.scaleX + toPixels.x;
      const top = ymax * toPixels.scaleY + toPixels.y;
      // `scaleY` is negative, hence `ymin - ymax`: for 512 m at a scale of -0.25 the height is
      // -512 * -0.25 = 128 pixels.
      const [width, height] = [(xmax - xmin) * toPixels.scaleX, (ymin - ymax) * toPixels.scaleY];
      context.beginPath();
      // Rounding removes errors such as 127.9999. An edge within a pixel would be smoothed on both
      // sides and show as a seam between quarters.
      context.rect(Math.round(left), Math.round(top), Math.round(width), Math.round(height));
      context.clip();
    }
    const renderer = new FeatureCanvasRenderer(context, symbols, toPixels);
    if (answer.format === "pbf") await new ArcGisPbfFeatureReader().render(answer.data, renderer, toPixels);
    else await new ArcGisJsonFeatureReader().render(answer.data, renderer, toPixels);
    context.restore();
  }

  // What lies at a place

  override async getFeatureInfo(
    found: MapLayerFeatureInfo[],
    { row, column, level }: QuadId,
    carto: Cartographic,
    { tolerance = 7, toSpatial }: ImageryFeatureInfoOptions = {},
  ): Promise<void> {
    if (!this.format) return;
    const { left, right } = this.getEPSG3857Extent(row, column, level);
    const place = { x: this.getEPSG3857X(carto.longitudeDegrees), y: this.getEPSG3857Y(carto.latitudeDegrees) };
    // The box is in metres, so the size of a pixel at this level goes along with the tolerance in
    // pixels.
    const geometryOverride = {
      geom: findPlacesUnder(place, this.symbols, tolerance, (right - left) / this.tileSize),
      type: "esriGeometryEnvelope",
    } as const;
    // People read these attributes, so all of them are asked for, unlike those for a tile.
    const query = this.constructFeatureUrl(row, column, level, this.format, "info", geometryOverride, "*");
    if (!query) return;
    const answer = await new ArcGisFeatureResponse(this.format, this.fetch(query.url)).getResponseData();
    const features = answer ? this.readInfo(answer, toSpatial) : [];
    // A layer without a hit adds no entry, so the list has no empty headings.
    if (features.length === 0) return;
    const { name, displayField } = this.layerMetadata ?? {};
    const displayFieldName = typeof displayField === "string" ? displayField : undefined;
    // Spreading `undefined` or an empty text adds nothing, so the key is absent when the layer has
    // no display field.
    const subLayer = { subLayerName: String(name ?? ""), ...(displayFieldName && { displayFieldName }), features };
    found.push({ layerName: this._settings.name, subLayerInfos: [subLayer] });
  }

  private readInfo(answer: ArcGisResponseData, toSpatial: ImageryFeatureInfoOptions["toSpatial"]) {
    return toMapLayerFeatures(readFeatures(answer), toSpatial);
  }

  /** All that features may be drawn with. */
  private get symbols(): readonly AnyEsriSymbol[] {
    const symbols = this.renderer?.symbols ?? [];
    return symbols.length > 0 ? symbols : [this.defaultSymbol];
  }

  /**
   * The default symbol is set first because `symbols` falls back to it, also after a renderer has
   * failed.
   */
  private async readSymbols({ drawingInfo, geometryType }: Readonly<Record<string, unknown>>): Promise<void> {
    const isPoint = geometryType === "esriGeometryPoint" || geometryType === "esriGeometryMultipoint";
    this.defaultSymbol = createDefaultSymbol(
      isPoint ? "point" : geometryType === "esriGeometryPolyline" ? "path" : "area",
    );
    if (this.defaultSymbol instanceof EsriPMS) await this.defaultSymbol.loadImage();
    const json = isRecord(drawingInfo) ? drawingInfo.renderer : undefined;
    try {
      const renderer = isRecord(json) ? EsriRenderer.fromJSON(json) : undefined;
      await renderer?.initialize();
      // Assigned after `initialize` has succeeded, so a renderer that fails halfway is never drawn
      // with.
      this.renderer = renderer;
    } catch (error) {
      Logger.logWarning(logCategory, "The layer's symbols can't be read: it has plain ones", { error: String(error) });
    }
    // Has to come last, as it measures the symbols chosen above. A marker of size 10 without an
    // offset reaches 5 + 0 + 2 = 7 pixels; a line of width 1 leaves the margin at 2.
    this.symbolMargin = Math.max(2, ...this.symbols.map(getReach));
  }

  /**
   * Pixels count downwards and metres upwards, so `scaleY` is negative. For a tile of 1024 m and
   * 256 pixels with its corner at left 1000 and top 3000, the scale is 0.25, `x` is -250 and `y`
   * is 750: the corner lands on pixel 0, 0.
   */
  private getPixelTransform(row: number, column: number, zoomLevel: number): PixelTransform {
    const { left, right, top } = this.getEPSG3857Extent(row, column, zoomLevel);
    const scale = this.tileSize / (right - left);
    return { scaleX: scale, scaleY: -scale, x: -left * scale, y: top * scale };
  }

  private createLayerUrl(operation: string): URL {
    return new URL(`${this.baseUrl}/${this.layerId}/${operation}`);
  }

  /**
   * Cuts slashes and question marks off the end, since `layerId` is appended after a slash. An
   * address ending in "FeatureServer/?" would otherwise carry the layer in its query.
   */
  private get baseUrl(): string {
    return this._settings.url.replace(/[/?]+$/, "");
  }
}

const logCategory = "MapLayersFormats.ArcGISFeature";

export const ArcGisFeatureMapLayerFormat = createMapLayerFormat({
  formatId: "ArcGISFeature",
  createImageryProvider: (settings) => new ArcGisFeatureProvider(settings),
  async validate(args) {
    const status = ArcGisUtilities.validateUrl(args.source.url, "FeatureServer");
    // An address of the wrong form ends here, before `validateSource` is called.
    if (status !== MapLayerSourceStatus.Valid) return { status };
    const validation = await ArcGisUtilities.validateSource({ ...args, capabilitiesFilter: ["query"] });
    const { subLayers } = validation;
    // One is drawn at a time. Groups have no features of their own.
    const first = subLayers?.find(({ visible, children }) => visible && !children?.length);
    // Groups keep their visibility, and of the leaves just the first visible one does. With a
    // visible group and the visible leaves 1 and 2, the group and leaf 1 stay visible and leaf 2
    // is hidden.
    const isShown = (layer: MapSubLayerProps) => layer === first || (layer.visible && !!layer.children?.length);
    return { ...validation, subLayers: subLayers?.map((layer) => ({ ...layer, visible: isShown(layer) })) };
  },
});

function grow({ xmin, ymin, xmax, ymax }: ArcGisExtent, by: number): ArcGisExtent {
  return { xmin: xmin - by, ymin: ymin - by, xmax: xmax + by, ymax: ymax + by };
}

/**
 * An extent counts only if its four sides are numbers. One with texts such as "NaN" gives
 * `undefined`, and `fetchLayerExtent` then doesn't cache the answer.
 */
function readExtent(json: unknown): ArcGisExtent | undefined {
  const extent = isRecord(json) ? json.extent : undefined;
  if (!isRecord(extent)) return undefined;
  const { xmin, ymin, xmax, ymax } = extent;
  const isComplete = [xmin, ymin, xmax, ymax].every((side) => typeof side === "number");
  return isComplete ? { xmin: Number(xmin), ymin: Number(ymin), xmax: Number(xmax), ymax: Number(ymax) } : undefined;
}

/** How far a symbol reaches from its place, in pixels. */
function getReach(symbol: AnyEsriSymbol): number {
  if (symbol.type === "esriSLS") return symbol.width;
  if (symbol.type === "esriSFS") return symbol.outline?.width ?? 1;
  // Half the diagonal covers a symbol however it is turned. A picture of 30 by 40 pixels has a
  // diagonal of 50 and reaches 25, plus the length of its offset and 2 pixels to spare.
  const size = symbol.type === "esriSMS" ? symbol.size : Math.hypot(symbol.width, symbol.height);
  return size / 2 + Math.hypot(symbol.xoffset, symbol.yoffset) + 2;
}
