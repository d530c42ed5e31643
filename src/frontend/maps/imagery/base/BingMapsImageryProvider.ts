import { BackgroundMapType } from "#common/display/BackgroundMapProvider.ts";
import type { ImageMapLayerSettings } from "#common/display/MapLayerSettings.ts";
import { WebMercatorTilingScheme } from "#common/geo/MapTilingScheme.ts";
import { QuadId } from "#common/geo/QuadId.ts";
import { isRecord } from "#core/json/isRecord.ts";
import { appendQueryParams } from "#frontend/maps/imagery/appendQueryParams.ts";
import { createMapLayerFormat } from "#frontend/maps/imagery/ImageryMapLayerFormat.ts";
import { MapLayerImageryProvider } from "#frontend/maps/imagery/MapLayerImageryProvider.ts";
import { readJsonList } from "#frontend/maps/imagery/readJsonList.ts";
import { makeLogoCard } from "#frontend/services/pageElements.ts";
import { HttpResponseError } from "#frontend/services/request.ts";
import { BingAttribution, Coverage } from "./BingAttribution.ts";

const metadataUrl = "https://dev.virtualearth.net/REST/v1/Imagery/Metadata/";
/**
 * The `Record` type demands an entry for each map type, so a new one doesn't compile until it has
 * an imagery set.
 */
const imagerySets: Readonly<Record<BackgroundMapType, string>> = {
  [BackgroundMapType.Street]: "RoadOnDemand",
  [BackgroundMapType.Aerial]: "Aerial",
  [BackgroundMapType.Hybrid]: "AerialWithLabelsOnDemand",
};
const tilingScheme = new WebMercatorTilingScheme();

/** Gets the tiles of Bing Maps. The layer needs a key. */
export class BingMapsImageryProvider extends MapLayerImageryProvider {
  private urlTemplate = "";
  private subdomains: readonly string[] = [];
  private attributions: readonly BingAttribution[] = [];

  constructor(settings: ImageMapLayerSettings) {
    super(settings, true);
    // This has to precede `initialize`, whose first request goes to this address.
    this.registry.servers.allow(metadataUrl);
  }

  override async initialize(): Promise<void> {
    const { accessKey, properties } = this._settings;
    // The properties may hold anything, so the value is looked up among the known types. One that
    // isn't found gives `undefined`, and the hybrid map is asked for.
    const type = Object.values(BackgroundMapType).find((known) => known === properties?.mapType);
    const parameters = { o: "json", incl: "ImageryProviders", key: accessKey?.value ?? "" };
    const url = appendQueryParams(metadataUrl + imagerySets[type ?? BackgroundMapType.Hybrid], parameters);
    const response = await this.makeRequest(url);
    // The error carries the status, by which `failures.ts` tells a 401 from other failures.
    if (!response.ok) throw new HttpResponseError(response.status, "");
    const json: unknown = await response.json();
    // An empty list leaves `set` or `resource` undefined, and `?.` carries that down to the check
    // of `imageUrl`, which throws.
    const [set] = readJsonList(isRecord(json) ? json.resourceSets : undefined);
    const [resource] = readJsonList(set?.resources);
    if (typeof resource?.imageUrl !== "string") throw new Error("Bing Maps says nothing of its tiles");
    // The placeholders for subdomain and quadkey stay in the template, since they differ from tile
    // to tile.
    this.urlTemplate = resource.imageUrl.replace(/^http:/, "https:").replace("{culture}", "en-US");
    this.subdomains = Array.isArray(resource.imageUrlSubdomains) ? resource.imageUrlSubdomains.map(String) : [];
    // A missing width gives NaN, and `||` then keeps the size that the provider had. The finest
    // level below works alike.
    this.tileSize = Number(resource.imageWidth) || this.tileSize;
    // A `zoomMin` of 1 becomes 0. A missing one gives NaN, which `||` turns into 0, and a
    // `zoomMin` of 0 gives -1, which `Math.max` lifts to 0.
    this.minimumZoomLevel = Math.max(0, Number(resource.zoomMin) - 1 || 0);
    this.maximumZoomLevel = Number(resource.zoomMax) || this.maximumZoomLevel;
    this.attributions = readJsonList(resource.imageryProviders).map(readAttribution);
    // Tiles may come from other hosts than the metadata, so these are allowed before the first
    // tile is requested.
    for (const subdomain of this.subdomains)
      this.registry.servers.allow(this.urlTemplate.replace("{subdomain}", subdomain));
    // This comes last because it builds a tile address from the template, the subdomains and the
    // finest level set above.
    await this.loadMissingTile();
  }

  override async constructUrl(row: number, column: number, zoomLevel: number): Promise<string> {
    // There is no picture of the whole earth.
    if (this.urlTemplate === "" || zoomLevel === 0) return "";
    // Neighbouring tiles are spread over the subdomains: with four of them, row 3 and column 2
    // give index 1. `Math.max` avoids a remainder by zero when there are none; the index is then
    // 0, nothing is found there, and the subdomain is empty.
    const subdomain = this.subdomains.at((row + column) % Math.max(1, this.subdomains.length)) ?? "";
    return this.urlTemplate.replace("{subdomain}", subdomain).replace("{quadkey}", toQuadKey(row, column, zoomLevel));
  }

  override async addAttributions(cards: HTMLTableElement, _viewport: object, tiles: readonly QuadId[] = []) {
    const shown = tiles.map((tile) => ({ contentId: QuadId.getContentId(tile) }));
    // Several notices may have the same text, which the `Set` below reduces to one line. Without
    // tiles the card has its heading but no notice.
    const messages = this.attributions
      .filter((attribution) => shown.some((tile) => attribution.matchesTile(tile, tilingScheme)))
      .map(({ copyrightMessage }) => copyrightMessage);
    cards.append(makeLogoCard({ heading: "Microsoft Bing", notice: [...new Set(messages)].join("\n") }));
  }

  /** The finest tile in the corner of the map, in the sea, has no picture of its own. */
  private async loadMissingTile(): Promise<void> {
    // A request that is rejected or answered with an error leaves `missingTile` as it was, and the
    // layer still opens.
    const response = await this.makeRequest(await this.constructUrl(0, 0, this.maximumZoomLevel)).catch(
      () => undefined,
    );
    if (response?.ok) this.missingTile = new Uint8Array(await response.arrayBuffer());
  }
}

/** Without a key another map stands in for it. */
export const BingMapsMapLayerFormat = createMapLayerFormat({
  formatId: "BingMaps",
  createImageryProvider: (settings) => (settings.accessKey?.value ? new BingMapsImageryProvider(settings) : undefined),
});

/** One digit for each level: which quarter of the tile above. */
function toQuadKey(row: number, column: number, zoomLevel: number): string {
  let key = "";
  // Bits are taken from the highest down, the column's counting 1 and the row's 2. Column 5 (101)
  // and row 3 (011) at level 3 give 1, 2 and 3, so the key is "123".
  for (let bit = zoomLevel - 1; bit >= 0; bit--) key += ((column >> bit) & 1) + 2 * ((row >> bit) & 1);
  return key;
}

function readAttribution({ attribution, coverageAreas }: Readonly<Record<string, unknown>>): BingAttribution {
  const coverages = readJsonList(coverageAreas).map(({ bbox, zoomMin, zoomMax }) => {
    // The box begins with its south, the order that `Coverage` takes too. Without a box the bounds
    // are undefined, every comparison with them fails, and the area overlaps no tile.
    const [south, west, north, east] = Array.isArray(bbox) ? bbox.map(Number) : [];
    return new Coverage(south, west, north, east, Number(zoomMin), Number(zoomMax));
  });
  return new BingAttribution(String(attribution ?? ""), coverages);
}
