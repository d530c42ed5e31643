/*
 * Fetches terrain meshes from the Orrery service and keeps track of which tiles exist.
 * `createOrreryTerrain` first gets an endpoint and a token, then the layer description, from which
 * the provider derives its tiling, tile addresses and accept header. Each mesh request goes
 * through `load`, which renews the token when needed. The availability table is shared state: the
 * constructor fills it from the description, and loaded meshes add what they tell of deeper
 * levels, so answers of `isAvailable` can turn from false to true.
 */
import { GeographicTilingScheme, type MapTilingScheme, WebMercatorTilingScheme } from "#common/geo/MapTilingScheme.ts";
import type { QuadId } from "#common/geo/QuadId.ts";
import { Logger } from "#core/logging/Logger.ts";
import { QoDuration } from "#core/time/QoDuration.ts";
import { QoTimePoint } from "#core/time/QoTimePoint.ts";
import { AppServices } from "#frontend/AppServices.ts";
import { getOrreryAccessTokenAndEndpointUrl } from "#frontend/maps/reality/OrreryIonAssetProvider.ts";
import { makeLogoCard } from "#frontend/services/pageElements.ts";
import { HttpResponseError, request } from "#frontend/services/request.ts";
import { readQuantizedMesh, type TileRange } from "./readQuantizedMesh.ts";
import type { TerrainMeshProviderOptions } from "./TerrainProviderRegistry.ts";
import type { TerrainMesh, TerrainSource } from "./TerrainSource.ts";
import { TileAvailability } from "./TileAvailability.ts";

export const OrreryTerrainAssetId = {
  Default: "1",
  /** With the ground of the sea. */
  Bathymetry: "2426648",
} as const;

/** How long a token is used if it doesn't say when it ends, and how long any token is used at least. */
const defaultTimeoutInterval = QoDuration.fromSeconds(60 * 30);
const minimumTimeoutInterval = QoDuration.fromSeconds(10);
const logCategory = "frontend.maps";

/** What a terrain service says of its tiles. */
interface LayerDescription {
  readonly tiles?: readonly string[];
  readonly version?: string;
  readonly projection?: string;
  readonly scheme?: string;
  readonly maxzoom?: number;
  /** For each level the ranges of tiles that there are; when absent, tiles tell it of those below them. */
  readonly available?: readonly (readonly TileRange[])[];
  readonly metadataAvailability?: number;
}

/** Returns how long a token can be used that ends at a time. */
export function computeOrreryTokenTimeoutInterval(expiresAt?: Date): QoDuration {
  // A missing date and an invalid one both end up as `NaN`, which selects the default of 30
  // minutes.
  const remaining = expiresAt ? expiresAt.getTime() - Date.now() : Number.NaN;
  if (!Number.isFinite(remaining)) return defaultTimeoutInterval;
  // A token that ends in 4 s, or has already ended, counts as usable for 10 s. Without this floor,
  // each request would renew it first.
  return QoDuration.fromMilliseconds(Math.max(remaining, minimumTimeoutInterval.milliseconds));
}

/** Resolves to terrain of the Orrery service; to `undefined` without a key, and when the service can't be reached. */
export async function createOrreryTerrain(options: TerrainMeshProviderOptions): Promise<TerrainSource | undefined> {
  // `||` rather than `??`, because an empty data source also means the default terrain.
  const assetId = options.dataSource || OrreryTerrainAssetId.Default;
  try {
    const { url, token } = await getOrreryAccessTokenAndEndpointUrl(assetId);
    if (!url || !token) return undefined;
    const headers = { authorization: `Bearer ${token}` };
    const description = await request(new URL("layer.json", withSlash(url)).href, "json", { headers });
    return new OrreryTerrainProvider(
      assetId,
      options.wantNormals,
      token,
      withSlash(url),
      description as LayerDescription,
    );
  } catch (error) {
    // Whatever fails above, even building the provider from a malformed description, ends here, so
    // callers get `undefined` instead of a rejection.
    Logger.logWarning(logCategory, `There is no terrain now: ${error}`, { assetId });
    return undefined;
  }
}

/** Terrain in tiles of quantized mesh. */
class OrreryTerrainProvider implements TerrainSource {
  readonly tilingScheme: MapTilingScheme;
  readonly maximumDepth: number;
  private readonly assetId: string;
  private readonly accept: string;
  private readonly tileUrlTemplate: string;
  private readonly availability: TileAvailability;
  /** Tiles of these levels tell which ones there are below; 0 when all is known. */
  private readonly metadataLevels: number;
  private accessToken: string;
  private tokenTimeout = QoTimePoint.fromNow(computeOrreryTokenTimeoutInterval());

  constructor(assetId: string, wantNormals: boolean, accessToken: string, url: string, layer: LayerDescription) {
    this.assetId = assetId;
    this.accessToken = accessToken;
    // Decides whether row 0 is the northernmost or the southernmost. A wrong choice would mirror
    // the tiles from north to south.
    const isFromNorth = layer.scheme === "xyz" || layer.scheme === "slippyMap";
    this.tilingScheme =
      layer.projection === "EPSG:3857"
        ? new WebMercatorTilingScheme(1, 1, isFromNorth)
        : new GeographicTilingScheme(2, 1, isFromNorth);
    // Without `maxzoom` the number of listed levels counts: 15 lists give 15.
    this.maximumDepth = layer.maxzoom ?? layer.available?.length ?? 19;
    // `new URL` escapes the braces in a path, so they are restored for the placeholders to be
    // found. The version is filled in once here; `requestMesh` fills in level, column and row for
    // each tile.
    this.tileUrlTemplate = new URL(layer.tiles?.[0] ?? "{z}/{x}/{y}.terrain", url).href
      .replaceAll("%7B", "{")
      .replaceAll("%7D", "}")
      .replace("{version}", layer.version ?? "");
    this.metadataLevels = layer.metadataAvailability ?? 0;
    this.availability = new TileAvailability(this.tilingScheme, this.maximumDepth);
    for (const [level, ranges] of (layer.available ?? []).entries())
      for (const range of ranges) this.availability.add(level, range);
    // Metadata is asked for only if the layer offers it. With normals as well, the header starts
    // with `application/vnd.quantized-mesh;extensions=octvertexnormals-metadata`.
    const extensions = [...(wantNormals ? ["octvertexnormals"] : []), ...(this.metadataLevels > 0 ? ["metadata"] : [])];
    const mesh = [
      "application/vnd.quantized-mesh",
      ...(extensions.length > 0 ? [`extensions=${extensions.join("-")}`] : []),
    ];
    this.accept = `${mesh.join(";")},application/octet-stream;q=0.9,*/*;q=0.01`;
  }

  isAvailable(quad: QuadId): boolean {
    // Level 0 counts as available without a look at the table. A layer that lists no ranges would
    // otherwise have no tile to start from, and so no metadata about those below.
    return quad.level === 0 || this.availability.isTileAvailable(quad);
  }

  async requestMesh({ level, column, row }: QuadId): Promise<TerrainMesh | undefined> {
    const url = this.tileUrlTemplate
      .replace("{z}", String(level))
      .replace("{x}", String(column))
      .replace("{y}", String(row));
    try {
      const mesh = readQuantizedMesh(await this.load(url));
      // The first list describes the level just below this tile: for a tile of level 10, list 0 is
      // about level 11 and list 1 about level 12. They are added before the mesh is returned, so
      // that the caller can ask about the children at once.
      for (const [below, ranges] of (mesh.metadata?.available ?? []).entries())
        for (const range of ranges) this.availability.add(level + 1 + below, range);
      return mesh;
    } catch (error) {
      // A failed request and an unreadable mesh are treated alike: the tile is reported as
      // missing, and nothing is added to the table unless the mesh could be read.
      Logger.logWarning(logCategory, `A piece of terrain is missing: ${error}`, { level, column, row });
      return undefined;
    }
  }

  private async load(url: string): Promise<ArrayBuffer> {
    if (this.tokenTimeout.before(QoTimePoint.now())) await this.renewToken();
    // The headers are built at each call, so the second attempt below carries the renewed token.
    const load = () =>
      request(url, "arraybuffer", { headers: { authorization: `Bearer ${this.accessToken}`, accept: this.accept } });
    try {
      return await load();
    } catch (error) {
      // Only a refused token is worth another try, and just one: if the second attempt fails too,
      // its error goes to `requestMesh`.
      if (!(error instanceof HttpResponseError && error.status === 401)) throw error;
      await this.renewToken();
      return load();
    }
  }

  private async renewToken(): Promise<void> {
    // Set before the first `await`, so that requests that start during the renewal go on with the
    // old token instead of finding it expired and renewing it too.
    this.tokenTimeout = QoTimePoint.fromNow(computeOrreryTokenTimeoutInterval());
    const { token } = await getOrreryAccessTokenAndEndpointUrl(this.assetId);
    // When no token comes back, the old one stays in use.
    if (token) this.accessToken = token;
  }

  async addAttributions(cards: HTMLTableElement): Promise<void> {
    // The mark is kept on the table itself, so providers that share a table add one card between
    // them.
    if (cards.dataset.orreryIonLogoCard) return;
    cards.dataset.orreryIonLogoCard = "true";
    const translate = (key: string) => AppServices.localization.getLocalizedString(`VarnixJs:BackgroundMap.${key}`);
    const notice = document.createElement("span");
    notice.append(translate("OrreryWorldTerrainAttribution"));
    if (this.assetId === OrreryTerrainAssetId.Bathymetry)
      notice.append(document.createElement("br"), translate("OrreryBathymetryAttribution"));
    const iconSrc = `${AppServices.publicPath}images/orrery-ion.svg`;
    cards.append(makeLogoCard({ iconSrc, heading: "Orrery Ion", notice }));
  }
}

/**
 * Without the slash, `new URL` would replace the last part of the path: `layer.json` against
 * `/assets/1` gives `/assets/layer.json`, but against `/assets/1/` it gives
 * `/assets/1/layer.json`.
 */
function withSlash(url: string): string {
  return url.endsWith("/") ? url : `${url}/`;
}
