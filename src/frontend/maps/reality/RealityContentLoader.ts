import { ByteStream } from "#core/bytes/ByteStream.ts";
import type { RenderSystem } from "#frontend/render/RenderSystem.ts";
import type { RealityTile } from "#frontend/tiles/reality/RealityTile.ts";
import type {
  RealityTileContent,
  RealityTileGeometry,
  RealityTileLoader,
} from "#frontend/tiles/reality/RealityTileLoader.ts";
import type { Tile, TileResponse } from "#frontend/tiles/Tile.ts";
import type { TileRequestChannel } from "#frontend/tiles/TileRequestChannel.ts";
import type { TileLoadPriority } from "#frontend/tiles/TileTree.ts";

/** Whether tiles are loaded as triangles to compute with, rather than to be drawn; "reproject" in the model's projection. */
export type ProduceGeometry = "no" | "yes" | "reproject";

/** Makes graphics or geometry of the files of tiles. */
export abstract class RealityContentLoader implements RealityTileLoader {
  abstract readonly priority: TileLoadPriority;
  abstract readonly maxDepth: number;
  protected readonly _produceGeometry: ProduceGeometry | undefined;

  constructor(produceGeometry?: ProduceGeometry) {
    this._produceGeometry = produceGeometry;
  }

  abstract loadChildren(tile: RealityTile): Promise<Tile[] | undefined>;
  abstract getRequestChannel(tile: Tile): TileRequestChannel;
  abstract requestTileContent(tile: Tile, isCanceled: () => boolean): Promise<TileResponse>;

  protected abstract loadGeometryFromStream(
    tile: RealityTile,
    stream: ByteStream,
    system: RenderSystem,
  ): Promise<{ readonly geometry?: RealityTileGeometry }>;

  protected abstract loadGraphicsFromStream(
    tile: RealityTile,
    stream: ByteStream,
    system: RenderSystem,
    isCanceled: () => boolean,
  ): Promise<RealityTileContent>;

  async loadTileContent(
    tile: RealityTile,
    data: NonNullable<TileResponse>,
    system: RenderSystem,
    isCanceled: () => boolean = () => false,
  ): Promise<RealityTileContent> {
    if (!(data instanceof Uint8Array)) throw new Error("The content of a reality tile is no file");
    const stream = ByteStream.fromUint8Array(data);
    if (this._produceGeometry && this._produceGeometry !== "no")
      return this.loadGeometryFromStream(tile, stream, system);
    return this.loadGraphicsFromStream(tile, stream, system, isCanceled);
  }

  /**
   * Returns what addresses in the content of a tile are relative to. They get the query of the tileset's address, in which
   * its signature is, unless the tile has another one or lies with another host.
   */
  protected _getReaderBaseUrl({ contentUrl, tree: { baseUrl } }: RealityTile): string | undefined {
    if (contentUrl === undefined) return baseUrl;
    if (baseUrl === undefined) return contentUrl;
    const url = URL.parse(contentUrl, baseUrl);
    if (!url) return baseUrl;
    const base = new URL(baseUrl);
    if (url.search === "" && url.origin === base.origin) url.search = base.search;
    return url.href;
  }
}
