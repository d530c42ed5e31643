/*
 * Shows a Web Map Service by asking it for one picture per map tile. The capabilities read during
 * initialization settle which coordinate system the requests use and which area is covered, and
 * later requests read that shared state. Picture requests and questions about a place take their
 * size, system and box from the same helper, so a pixel in a question refers to the picture on the
 * map. Where the visible layers share only EPSG:4326, pictures are redrawn to web mercator after
 * loading. The format object at the end checks whether a source can be drawn and creates the
 * provider.
 */
import type { ImageMapLayerSettings } from "#common/display/MapLayerSettings.ts";
import type { Cartographic } from "#common/geo/Cartographic.ts";
import type { QuadId } from "#common/geo/QuadId.ts";
import type { ImageSource } from "#common/render/ImageSource.ts";
import { cleanMarkup } from "#frontend/maps/imagery/cleanMarkup.ts";
import { getFailureStatus, reportFailure } from "#frontend/maps/imagery/failures.ts";
import { createMapLayerFormat } from "#frontend/maps/imagery/ImageryMapLayerFormat.ts";
import { MapLayerImageryProvider } from "#frontend/maps/imagery/MapLayerImageryProvider.ts";
import { MapLayerSourceStatus } from "#frontend/maps/imagery/MapLayerSource.ts";
import { readHtml } from "#frontend/maps/imagery/readText.ts";
import type { MapLayerFeatureInfo } from "#frontend/view/mapServices.ts";
import { toMercatorPicture } from "./toMercatorPicture.ts";
import { isInSystem, rangeFromJSON, WmsCapabilities, type WmsLayerProps } from "./WmsCapabilities.ts";
import { WmsUtilities } from "./WmsUtilities.ts";

/**
 * Both can be true, and EPSG:3857 then wins because its pictures need no redrawing. When both are
 * false, no request address is built.
 */
export interface WmsCrsSupport {
  readonly support3857: boolean;
  readonly support4326: boolean;
}

/** Gets pictures of a WMS, which draws any part of the earth. */
export class WmsMapLayerImageryProvider extends MapLayerImageryProvider {
  private readonly baseUrl: string;
  /**
   * Stays undefined until `initialize` succeeds. Until then the version counts as 1.3.0, and no
   * layer counts as queryable.
   */
  private capabilities: WmsCapabilities | undefined;
  private crsSupport: WmsCrsSupport = { support3857: true, support4326: false };

  constructor(settings: ImageMapLayerSettings) {
    super(settings, false);
    this.baseUrl = WmsUtilities.getBaseUrl(settings.url);
  }

  override async initialize(): Promise<void> {
    const { userName: user, password } = this._settings;
    const url = this.appendCustomParams(WmsUtilities.getCapabilitiesUrl(this.baseUrl, "WMS"));
    try {
      this.capabilities = await WmsCapabilities.create(url, { user, password });
    } catch (error) {
      return reportFailure(this, error);
    }
    this.crsSupport = this.getCrsSupport();
    const ranges = this.getVisibleLayers().map(rangeFromJSON);
    // One visible layer without a range leaves `cartoRange` as it was, because the union of the
    // others could cut that layer off.
    if (ranges.length === 0 || ranges.includes(undefined)) return;
    // The filter drops nothing at this point; it only tells the type checker that no range is
    // undefined.
    const [first, ...others] = ranges.filter((range) => range !== undefined);
    for (const range of others) first.extendRange(range);
    if (MapLayerImageryProvider.isRangeValid(first)) this.cartoRange = first;
  }

  override get supportsMapFeatureInfo(): boolean {
    return this.getVisibleQueryableLayersString() !== "";
  }

  /** The names of all layers that answer what is at a place. */
  getQueryableLayers(): string[] {
    // A queryable layer without a name is skipped, since a request can refer to a layer only by
    // its name.
    return (this.capabilities?.layers ?? []).flatMap(({ Name, queryable }) => (queryable && Name ? [Name] : []));
  }

  getVisibleQueryableLayersString(): string {
    const visible = new Set(this.getVisibleNames());
    return joinNames(this.getQueryableLayers().filter((name) => visible.has(name)));
  }

  /** In which systems all visible layers can be had. */
  getCrsSupport(): WmsCrsSupport {
    const layers = this.getVisibleLayers();
    // `every` is true for an empty list, so the length check keeps "no visible layers" from
    // counting as support. If one layer has both systems and another only 4326, the result is 4326
    // alone.
    const supports = (code: "3857" | "4326") => layers.length > 0 && layers.every((layer) => isInSystem(layer, code));
    return { support3857: supports("3857"), support4326: supports("4326") };
  }

  override async constructUrl(row: number, column: number, zoomLevel: number): Promise<string> {
    const layers = joinNames(this.getVisibleNames());
    const place = this.getPlaceParameters(row, column, zoomLevel);
    // With no visible layer or no usable system the address is empty, so no request goes out that
    // lacks one of them.
    if (layers === "" || place === undefined) return "";
    const format = encodeURIComponent(this.capabilities?.pictureFormat ?? "image/png");
    return this.appendCustomParams(
      WmsUtilities.joinQuery(
        this.baseUrl,
        `SERVICE=WMS&VERSION=${this.version}&REQUEST=GetMap&FORMAT=${format}` +
          `&TRANSPARENT=${this._settings.transparentBackground}&LAYERS=${layers}&${place}`,
      ),
    );
  }

  override async loadTile(
    row: number,
    column: number,
    zoomLevel: number,
  ): Promise<ImageSource | ImageBitmap | undefined> {
    const picture = await super.loadTile(row, column, zoomLevel);
    // A picture in EPSG:3857 already has its rows where the tile needs them. A bitmap is passed
    // through too, as `toMercatorPicture` takes only an encoded source.
    if (!picture || this.crsSupport.support3857 || picture instanceof ImageBitmap) return picture;
    return toMercatorPicture(picture, this.getEPSG4326Extent(row, column, zoomLevel));
  }

  override async getToolTip(strings: string[], quadId: QuadId, carto: Cartographic): Promise<void> {
    const url = this.constructInfoUrl(quadId, carto);
    if (url !== undefined) await this.toolTipFromUrl(strings, url);
  }

  override async getFeatureInfo(found: MapLayerFeatureInfo[], quadId: QuadId, carto: Cartographic): Promise<void> {
    const url = this.constructInfoUrl(quadId, carto);
    const response = url === undefined ? undefined : await this.makeRequest(url);
    // The pattern is anchored only at the start, so "text/html; charset=utf-8" passes. A missing
    // header becomes an empty string and is turned down, as are JSON and XML answers.
    if (!response?.ok || !/^text\/(html|plain)/i.test(response.headers.get("content-type") ?? "")) return;
    const subLayerInfos = document.createElement("div");
    subLayerInfos.append(await cleanMarkup(await readHtml(response, true)));
    // An answer without visible text, such as an empty page, adds no entry.
    if (subLayerInfos.textContent?.trim()) found.push({ layerName: this._settings.name, subLayerInfos });
  }

  private constructInfoUrl({ row, column, level }: QuadId, carto: Cartographic): string | undefined {
    const layers = this.getVisibleQueryableLayersString();
    const place = this.getPlaceParameters(row, column, level);
    if (layers === "" || place === undefined) return undefined;
    const { left, right, top, bottom } = this.getEPSG3857Extent(row, column, level);
    // Turns a fraction of the tile into a pixel index. With a tile size of 256, 0.3 gives 76.8 and
    // so 76, while 1 gives 256, which is capped at 255, the last pixel.
    const toPixel = (fraction: number) => Math.min(Math.floor(fraction * this.tileSize), this.tileSize - 1);
    const x = toPixel((this.getEPSG3857X(carto.longitudeDegrees) - left) / (right - left));
    // Rows count downwards from the top edge, so the distance is taken from `top`, unlike x, which
    // starts at `left`.
    let y = toPixel((top - this.getEPSG3857Y(carto.latitudeDegrees)) / (top - bottom));
    // An EPSG:4326 picture is linear in latitude, so the mercator row would miss the place. On a
    // 256 pixel tile from the equator to about 85.05 degrees, latitude 42.5 lies at row 128 of
    // such a picture but at row 189 in mercator. Longitude is linear in both systems, so x stands.
    if (!this.crsSupport.support3857) {
      const extent = this.getEPSG4326Extent(row, column, level);
      y = toPixel((extent.latitudeTop - carto.latitudeDegrees) / (extent.latitudeTop - extent.latitudeBottom));
    }
    const [columnName, rowName] = this.isVersion13 ? ["I", "J"] : ["X", "Y"];
    return this.appendCustomParams(
      WmsUtilities.joinQuery(
        this.baseUrl,
        `SERVICE=WMS&VERSION=${this.version}&REQUEST=GetFeatureInfo&INFO_FORMAT=${encodeURIComponent(this.infoFormat)}` +
          `&LAYERS=${layers}&QUERY_LAYERS=${layers}&${place}&${columnName}=${x}&${rowName}=${y}`,
      ),
    );
  }

  /** `undefined` when the server has no system that maps can show. */
  private getPlaceParameters(row: number, column: number, zoomLevel: number): string | undefined {
    const { support3857, support4326 } = this.crsSupport;
    if (!support3857 && !support4326) return undefined;
    // The flag for 1.3.0 matters only for EPSG:4326, whose boxes put latitude first in that
    // version and longitude first in earlier ones.
    const box = support3857
      ? this.getEPSG3857ExtentString(row, column, zoomLevel)
      : this.getEPSG4326ExtentString(this.getEPSG4326Extent(row, column, zoomLevel), this.isVersion13);
    const system = `${this.isVersion13 ? "CRS" : "SRS"}=EPSG%3A${support3857 ? 3857 : 4326}`;
    // An empty STYLES asks for the default style of each layer.
    return `WIDTH=${this.tileSize}&HEIGHT=${this.tileSize}&${system}&STYLES=&BBOX=${box}`;
  }

  private get isVersion13(): boolean {
    // This default must agree with the one in `version`, because the names of the parameters and
    // the order of the axes follow from the version sent.
    return this.capabilities?.isVersion13 ?? true;
  }

  private get version(): string {
    return this.capabilities?.version ?? "1.3.0";
  }

  /** The format of what the server tells about a place. Some servers have only plain text. */
  private get infoFormat(): string {
    const offered = this.capabilities?.infoFormats ?? [];
    // HTML is asked for even when neither type is offered; `getFeatureInfo` ignores an answer of
    // another type.
    return ["text/html", "text/plain"].find((format) => offered.includes(format)) ?? "text/html";
  }

  private getVisibleNames(): string[] {
    const { subLayers } = this._settings;
    // The order of the settings is kept, and it matters: a WMS draws the first name in LAYERS at
    // the bottom.
    return subLayers
      .filter((layer) => layer.isNamed && this._settings.isSubLayerVisible(layer))
      .map(({ name }) => name);
  }

  private getVisibleLayers(): WmsLayerProps[] {
    const visible = new Set(this.getVisibleNames());
    // Names in the settings that the server doesn't list drop out here, so they have no say in the
    // range or the coordinate system.
    return (this.capabilities?.layers ?? []).filter(({ Name }) => Name !== undefined && visible.has(Name));
  }
}

export const WmsMapLayerFormat = createMapLayerFormat({
  formatId: "WMS",
  createImageryProvider: (settings) => new WmsMapLayerImageryProvider(settings),
  async validate({ source }) {
    const credentials = { user: source.userName, password: source.password };
    try {
      const url = WmsUtilities.getCapabilitiesUrl(WmsUtilities.getBaseUrl(source.url), "WMS");
      const capabilities = await WmsCapabilities.create(url, credentials);
      const named = capabilities.layers.filter(({ Name }) => Name);
      if (named.length === 0) return { status: MapLayerSourceStatus.InvalidFormat };
      // One drawable layer is enough for a source to be valid, whereas `getCrsSupport` needs a
      // system that all visible layers share.
      const isDrawable = named.some((layer) => isInSystem(layer, "3857") || isInSystem(layer, "4326"));
      if (!isDrawable) return { status: MapLayerSourceStatus.InvalidTileTree };
      return { status: MapLayerSourceStatus.Valid, subLayers: capabilities.getSubLayers() };
    } catch (error) {
      return { status: getFailureStatus(error, credentials) };
    }
  },
});

/**
 * Encodes each name and joins them with an encoded comma, so "a b" and "c" become "a%20b%2Cc". An
 * empty list gives an empty string, which callers test to skip the request.
 */
function joinNames(names: readonly string[]): string {
  return names.map(encodeURIComponent).join("%2C");
}
