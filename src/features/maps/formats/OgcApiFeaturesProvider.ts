/*
 * Draws the features of one collection as tiles and finds those at a place. `initialize` reads the
 * description of the collection, which gives the address of the items, and then tries to load all
 * items into `staticData`. When that works, tiles and places are served from memory; otherwise
 * each of them asks the service for the features in a box. Both ways load through `fetchPages` and
 * share the code that draws and filters. `validate` offers the collections as sub-layers, and
 * `getCollectionUrl` later finds the chosen one by its name.
 */
import type { ImageMapLayerSettings } from "#common/display/MapLayerSettings.ts";
import type { Cartographic } from "#common/geo/Cartographic.ts";
import { MapCartoRectangle } from "#common/geo/MapCartoRectangle.ts";
import type { QuadId } from "#common/geo/QuadId.ts";
import { fromBase64 } from "#common/ipc/binaryJson.ts";
import { ImageSource } from "#common/render/ImageSource.ts";
import type { ImageSourceFormat } from "#common/render/ImageSourceFormat.ts";
import { isRecord } from "#core/json/isRecord.ts";
import { Logger } from "#core/logging/Logger.ts";
import { type FeatureShape, renderShape } from "#features/maps/readers/ArcGisFeatureReader.ts";
import type { ArcGisExtent } from "#features/maps/readers/ArcGisFeatureResponse.ts";
import { isNearShape } from "#features/maps/readers/isNearShape.ts";
import { type GeoJsonFeature, readGeoJson } from "#features/maps/readers/readGeoJson.ts";
import { toMapLayerFeatures } from "#features/maps/readers/toFeatureInfo.ts";
import { ArcGisSimpleSymbologyRenderer } from "#features/maps/symbols/ArcGisSymbologyRenderer.ts";
import { EsriPMS } from "#features/maps/symbols/EsriSymbol.ts";
import { FeatureCanvasRenderer } from "#features/maps/symbols/FeatureCanvasRenderer.ts";
import { appendQueryParams } from "#frontend/maps/imagery/appendQueryParams.ts";
import { getFailureStatus, reportFailure } from "#frontend/maps/imagery/failures.ts";
import { createMapLayerFormat } from "#frontend/maps/imagery/ImageryMapLayerFormat.ts";
import type { ImageryFeatureInfoOptions } from "#frontend/maps/imagery/ImagerySource.ts";
import { MapLayerImageryProvider } from "#frontend/maps/imagery/MapLayerImageryProvider.ts";
import { MapLayerSourceStatus } from "#frontend/maps/imagery/MapLayerSource.ts";
import { readJsonList } from "#frontend/maps/imagery/readJsonList.ts";
import { requestDocument } from "#frontend/maps/imagery/requestDocument.ts";
import { createRecordOfJson } from "#frontend/property/createRecordOfJson.ts";
import type { PropertyRecord } from "#frontend/property/PropertyRecord.ts";
import { isPrimitiveValue } from "#frontend/property/PropertyValue.ts";
import { HttpResponseError } from "#frontend/services/request.ts";
import type { MapLayerFeatureInfo } from "#frontend/view/mapServices.ts";
import { createDefaultSymbol } from "./defaultSymbols.ts";
import { findPlacesUnder } from "./findPlacesUnder.ts";

const base64Marker = "base64,";
/** How many pages all items may have. Collections with more are asked for each tile. */
const maxStaticPages = 20;
/**
 * Shapes are in metres of EPSG:3857 already, so reading them for people needs no conversion from
 * pixels.
 */
const asIs = { scaleX: 1, scaleY: 1, x: 0, y: 0 };
/** How far a pin reaches beyond its place, in pixels. */
const symbolMargin = 26;

/** Draws one collection of an OGC API Features service: all of it is loaded once, unless it is too large. */
export class OgcApiFeaturesProvider extends MapLayerImageryProvider {
  /** How many features are asked for at once, at most. */
  limitParamMaxValue = 10_000;
  /** How long the service may take to answer each of these requests, in milliseconds. */
  staticModeFetchTimeout = 10_000;
  /** The address of the items. */
  private itemsUrl = "";
  private title = "";
  /**
   * Undefined when the collection has no such link. Then properties keep their own names.
   */
  private queryablesUrl: string | undefined;
  /** Describes the properties of the features by their names. It is asked for when people first want to read them. */
  private fields: Promise<Readonly<Record<string, unknown>>> | undefined;
  /**
   * Undefined until all items are loaded, and also after that has failed. An empty list is
   * something else: the collection has no features, and no tile needs a request.
   */
  private staticData: readonly GeoJsonFeature[] | undefined;
  private readonly symbols = {
    point: createDefaultSymbol("point"),
    path: createDefaultSymbol("path"),
    area: createDefaultSymbol("area"),
  };

  constructor(settings: ImageMapLayerSettings) {
    super(settings, true);
  }

  /**
   * The address of the items is the last thing that `initialize` reads, so it stands for a
   * collection that was understood.
   */
  override get supportsMapFeatureInfo(): boolean {
    return this.itemsUrl !== "";
  }

  override async initialize(): Promise<void> {
    const { url, subLayers, userName: user, password } = this._settings;
    const collectionUrl = getCollectionUrl(url, subLayers.find(({ visible }) => visible)?.name);
    try {
      // The query can be appended as it is, since `getCollectionUrl` returns an address without
      // one.
      const response = await requestDocument(this.appendCustomParams(`${collectionUrl}?f=json`), { user, password });
      const collection: unknown = await response.json();
      if (!isRecord(collection)) throw new Error(`${collectionUrl} is no collection of features`);
      this.title = String(collection.title ?? collection.id ?? "");
      this.cartoRange = readExtent(collection.extent);
      this.queryablesUrl = findLink(collection, "http://www.opengis.net/def/rel/ogc/1.0/queryables", collectionUrl);
      // Without a usable link the path that the standard lays down for items is taken.
      this.itemsUrl = findLink(collection, "items", collectionUrl) ?? `${collectionUrl}/items`;
    } catch (error) {
      // `itemsUrl` is still empty here, so `loadTile` returns nothing and no features are looked
      // for.
      return reportFailure(this, error);
    }
    if (this.symbols.point instanceof EsriPMS) await this.symbols.point.loadImage();
    // The result isn't needed: if not all items could be loaded, `staticData` is undefined and
    // tiles ask for their own.
    await this.fetchAllItems();
  }

  /** Resolves to whether all items could be loaded. */
  async fetchAllItems(): Promise<boolean> {
    const url = appendQueryParams(this.itemsUrl, { limit: String(this.limitParamMaxValue), f: "json" });
    // With 20 pages of at most 10,000 features, up to 200,000 are kept. A timeout, a refusal and a
    // 21st page have the same result: `undefined`, and with it a request for each tile.
    this.staticData = await this.fetchPages(this.appendCustomParams(url), maxStaticPages).catch(() => undefined);
    return this.staticData !== undefined;
  }

  /** Resolves to `undefined` when the response is something else. */
  async fetchItems(url: string, timeout: number): Promise<Readonly<Record<string, unknown>> | undefined> {
    const response = await this.makeRequest(url, timeout);
    if (!response.ok) throw new HttpResponseError(response.status, "");
    const json: unknown = await response.json();
    return isRecord(json) ? json : undefined;
  }

  createImageSourceFromDataURL(dataUrl: string | undefined, format: ImageSourceFormat): ImageSource | undefined {
    // A missing address and one without the marker both give -1. Data that is percent-encoded
    // instead of Base64 thus ends as `undefined`.
    const start = dataUrl?.indexOf(base64Marker) ?? -1;
    if (dataUrl === undefined || start < 0) return undefined;
    return new ImageSource(fromBase64(dataUrl.slice(start + base64Marker.length)), format);
  }

  override async constructUrl(row: number, column: number, zoomLevel: number): Promise<string> {
    const { left, bottom, right, top } = this.getEPSG3857Extent(row, column, zoomLevel);
    // Pins of features beyond the edge reach into the tile. For 1024 m and 256 pixels the margin
    // is 1024 * 26 / 256 = 104 m.
    const margin = ((right - left) * symbolMargin) / this.tileSize;
    return this.createBoxUrl(left - margin, bottom - margin, right + margin, top + margin);
  }

  override async loadTile(row: number, column: number, zoomLevel: number): Promise<ImageBitmap | undefined> {
    if (this.itemsUrl === "") return undefined;
    const { left, bottom, right, top } = this.getEPSG3857Extent(row, column, zoomLevel);
    // The same margin as in `constructUrl`, here for features from memory, which no service has
    // filtered by place.
    const margin = ((right - left) * symbolMargin) / this.tileSize;
    let features: readonly GeoJsonFeature[];
    try {
      // A single tile may take 10 pages. Beyond that `fetchPages` rejects, and the tile fails
      // instead of showing a part of its features.
      features = this.staticData ?? (await this.fetchPages(await this.constructUrl(row, column, zoomLevel)));
    } catch (error) {
      return this.onTileFailed(error);
    }
    const canvas = new OffscreenCanvas(this.tileSize, this.tileSize);
    // Drawn by the processor: for so few pixels that is faster than a graphics card, and far faster than none.
    const context = canvas.getContext("2d", { willReadFrequently: true });
    if (!context) return undefined;
    const scale = this.tileSize / (right - left);
    // Made anew for each tile because its `symbol` changes from feature to feature. Tiles that are
    // drawn at the same time would otherwise change each other's symbols while they wait.
    const symbols = new ArcGisSimpleSymbologyRenderer(undefined);
    const toPixels = { scaleX: scale, scaleY: -scale, x: -left * scale, y: top * scale };
    const renderer = new FeatureCanvasRenderer(context, symbols, toPixels);
    for (const { shape, bounds } of features) {
      // `bounds` holds the least x, the least y, the greatest x and the greatest y. Features that
      // merely touch the widened tile are drawn.
      const isBeside = bounds[0] > right + margin || bounds[2] < left - margin;
      if (isBeside || bounds[1] > top + margin || bounds[3] < bottom - margin) continue;
      // Has to be set before `renderShape`, which draws with the symbol that the renderer holds at
      // that time.
      symbols.symbol = this.symbols[shape.kind];
      await renderShape(renderer, shape);
    }
    return canvas.transferToImageBitmap();
  }

  override async getFeatureInfo(
    found: MapLayerFeatureInfo[],
    { row, column, level }: QuadId,
    carto: Cartographic,
    { tolerance = 7, toSpatial }: ImageryFeatureInfoOptions = {},
  ): Promise<void> {
    const { left, right } = this.getEPSG3857Extent(row, column, level);
    const pixelSize = (right - left) / this.tileSize;
    const [x, y] = [this.getEPSG3857X(carto.longitudeDegrees), this.getEPSG3857Y(carto.latitudeDegrees)];
    // The box covers the places whose pins could lie under the pointer, so it is made from the
    // pin's symbol alone.
    const places = findPlacesUnder({ x, y }, [this.symbols.point], tolerance, pixelSize);
    const url = this.createBoxUrl(places.xmin, places.ymin, places.xmax, places.ymax);
    const candidates = this.staticData ?? (await this.fetchPages(url));
    // Features from memory may lie anywhere, and a service's box is coarser than the shapes.
    // Points count when they are in the box of the pin, lines and areas when they are near enough:
    // 7 pixels of 4 m are 28 m.
    const features = candidates.filter(({ shape }) =>
      shape.kind === "point" ? hasPointIn(shape, places) : isNearShape(shape, x, y, tolerance * pixelSize),
    );
    if (features.length === 0) return;
    // The promise is kept, not its result, so two questions at the same time share one request.
    // `fetchFields` turns a failed request into an empty record, so it isn't repeated.
    this.fields ??= this.fetchFields();
    const fields = await this.fields;
    // Makes new objects, since the features may be those of `staticData` and will be drawn and
    // described again.
    const described = features.map(({ attributes, ...feature }) => ({
      ...feature,
      attributes: attributes.map((record) => describeRecord(record, fields[record.property.name])),
    }));
    const subLayer = {
      subLayerName: this.title,
      features: toMapLayerFeatures({ features: described, toWorld: asIs }, toSpatial),
    };
    found.push({ layerName: this._settings.name, subLayerInfos: [subLayer] });
  }

  /** Without an answer, properties are shown as they come. */
  private async fetchFields(): Promise<Readonly<Record<string, unknown>>> {
    if (this.queryablesUrl === undefined) return {};
    const url = this.appendCustomParams(appendQueryParams(this.queryablesUrl, { f: "json" }));
    const schema = await this.fetchItems(url, this.staticModeFetchTimeout).catch(() => undefined);
    return isRecord(schema?.properties) ? schema.properties : {};
  }

  /** Loads a page and those after it. Rejects when there are too many. */
  private async fetchPages(url: string, maxPages = 10): Promise<GeoJsonFeature[]> {
    const features: GeoJsonFeature[] = [];
    let next: string | undefined = url;
    for (let page = 0; next !== undefined; page++) {
      // Ten pages pass with the default, and a link to an eleventh rejects. This also ends a chain
      // in which a page names itself as the next.
      if (page === maxPages) throw new Error(`${this.itemsUrl} has more than ${maxPages} pages`);
      const json = await this.fetchItems(next, this.staticModeFetchTimeout);
      if (!json) throw new Error(`${this.itemsUrl} answers with something else than features`);
      features.push(...readGeoJson(json));
      // A relative link is resolved against the page that contains it. Without a link this is
      // `undefined`, which ends the loop.
      next = findLink(json, "next", next);
    }
    Logger.logTrace(logCategory, "Loaded features", { url, count: features.length });
    return features;
  }

  /**
   * Takes metres of EPSG:3857, but writes degrees in the order west, south, east, north, which
   * services expect if no other system is named.
   */
  private createBoxUrl(left: number, bottom: number, right: number, top: number): string {
    const bbox = [
      this.getEPSG4326Lon(left),
      this.getEPSG4326Lat(bottom),
      this.getEPSG4326Lon(right),
      this.getEPSG4326Lat(top),
    ].join();
    const parameters = { bbox, limit: String(this.limitParamMaxValue), f: "json" };
    return this.appendCustomParams(appendQueryParams(this.itemsUrl, parameters));
  }
}

const logCategory = "MapLayersFormats.OgcApiFeatures";

export const OgcApiFeaturesMapLayerFormat = createMapLayerFormat({
  formatId: "OgcApiFeatures",
  createImageryProvider: (settings) => new OgcApiFeaturesProvider(settings),
  async validate({ source }) {
    const credentials = { user: source.userName, password: source.password };
    try {
      const base = withoutItems(source.url);
      const url = base.includes("/collections") ? base : `${base}/collections`;
      const json: unknown = await (await requestDocument(`${url}?f=json`, credentials)).json();
      // A document without `collections` is taken for a single collection, as when the address
      // names one. Anything but a record gives an empty list and so an invalid format.
      const collections = isRecord(json) ? (json.collections ? readJsonList(json.collections) : [json]) : [];
      const named = collections.filter(({ id }) => typeof id === "string");
      if (named.length === 0) return { status: MapLayerSourceStatus.InvalidFormat };
      // `name` holds the service's own id, which `getCollectionUrl` puts into the address, while
      // `id` is just the position in the list. The first collection starts visible, the others
      // hidden.
      const subLayers = named.map(({ id, title }, index) => ({
        name: String(id),
        title: String(title ?? id),
        visible: index === 0,
        id: index,
      }));
      return { status: MapLayerSourceStatus.Valid, subLayers };
    } catch (error) {
      return { status: getFailureStatus(error, credentials) };
    }
  },
});

/**
 * Coordinates lie in one flat list. With a `stride` of 3, points start at 0, 3 and 6, and their
 * third number is skipped. One point inside is enough for a multipoint, and the border counts as
 * inside.
 */
function hasPointIn({ coordinates, stride }: FeatureShape, { xmin, ymin, xmax, ymax }: ArcGisExtent): boolean {
  for (let i = 0; i < coordinates.length; i += stride) {
    const [x, y] = [coordinates[i], coordinates[i + 1]];
    if (x >= xmin && x <= xmax && y >= ymin && y <= ymax) return true;
  }
  return false;
}

/** The address may be that of the service, of its collections, of one of them or of its items, as a browser shows it. */
const withoutItems = (url: string) => url.replace(/[?#].*/, "").replace(/\/(items)?\/*$/, "");

function getCollectionUrl(url: string, name: string | undefined): string {
  const base = withoutItems(url);
  // An address that names a collection wins over `name`: "/collections/roads/items?f=json" gives
  // "/collections/roads". From "/collections" and the name "a b" comes "/collections/a%20b".
  if (/\/collections\/[^/]+$/.test(base) || name === undefined) return base;
  return `${base.replace(/\/collections$/, "")}/collections/${encodeURIComponent(name)}`;
}

/** Returns the address of a link, that in JSON first. */
function findLink(json: Readonly<Record<string, unknown>>, rel: string, base: string): string | undefined {
  const links = readJsonList(json.links).filter((link) => link.rel === rel && typeof link.href === "string");
  const link = links.find(({ type }) => String(type).includes("json")) ?? links.at(0);
  // `URL.parse` returns null for an unreadable address, so this gives `undefined` as if there were
  // no link, and callers use their fallback or stop.
  return link && URL.parse(String(link.href), base)?.href;
}

/** Gives a property the title that its service has for it. Some services write dates as milliseconds. */
function describeRecord(record: PropertyRecord, field: unknown): PropertyRecord {
  if (!isRecord(field)) return record;
  const { property, value } = record;
  // NaN stands for a value that isn't a number. It makes the date below invalid, so a single test
  // covers both a field of another format and a value that is a text already.
  const number = isPrimitiveValue(value) && typeof value.value === "number" ? value.value : Number.NaN;
  const date = new Date(field.format === "date-time" ? number : Number.NaN);
  // In a field of the format "date-time" the number 86400000 becomes "1970-01-02T00:00:00.000Z".
  const shown = Number.isNaN(date.getTime()) ? record : createRecordOfJson(property.name, date.toISOString());
  const displayLabel = typeof field.title === "string" && field.title ? field.title : property.displayLabel;
  // The record made from a date got nothing but the property's name, so the label is set here for
  // both kinds. A missing or empty title keeps the former label.
  return shown.copyWithNewValue(shown.value, { ...shown.property, displayLabel });
}

function readExtent(extent: unknown): MapCartoRectangle | undefined {
  const spatial = isRecord(extent) ? extent.spatial : undefined;
  const boxes = isRecord(spatial) && Array.isArray(spatial.bbox) ? spatial.bbox : [];
  // The first box encloses the whole collection. Others, if there are some, describe parts of it
  // and aren't needed.
  const [box] = boxes as unknown[];
  if (!Array.isArray(box)) return undefined;
  // With heights there are six numbers.
  const [west, south, east, north] = (box.length === 6 ? [box[0], box[1], box[3], box[4]] : box).map(Number);
  // Six numbers such as 5, 50, 0, 6, 51, 300 have become 5, 50, 6, 51 by now. An invalid range
  // gives `undefined`, like a missing one.
  const range = MapCartoRectangle.fromDegrees(west, south, east, north);
  return OgcApiFeaturesProvider.isRangeValid(range) ? range : undefined;
}
