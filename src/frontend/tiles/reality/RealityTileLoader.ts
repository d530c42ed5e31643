import type { RenderSystem } from "#frontend/render/RenderSystem.ts";
import type { BatchedTileIdMap } from "#frontend/tiles/gltf/BatchedTileIdMap.ts";
import type { Tile, TileContent, TileResponse } from "#frontend/tiles/Tile.ts";
import type { TileRequestChannel } from "#frontend/tiles/TileRequestChannel.ts";
import type { TileLoadPriority } from "#frontend/tiles/TileTree.ts";
import type { IndexedPolyface } from "#geometry/mesh/IndexedPolyface.ts";
import type { RealityTile } from "./RealityTile.ts";

/** The triangles of a tile, for those who compute with them. */
export interface RealityTileGeometry {
  readonly polyfaces: readonly IndexedPolyface[];
}

/** What reading a reality tile yields. */
export interface RealityTileContent extends TileContent {
  readonly geometry?: RealityTileGeometry;
}

/** Fetches the tiles of one kind of reality data, such as a tileset or a map. */
export interface RealityTileLoader {
  readonly priority: TileLoadPriority;
  /** From which depth on tiles have no children. */
  readonly maxDepth: number;
  /** A depth whose tiles are all loaded ahead of need, so that there is always something to show; absent for none. */
  readonly minDepth?: number;
  /** The ids of features in the tiles, if they have any. */
  readonly batchTableProperties?: BatchedTileIdMap;
  /** Returns the children of a tile, an empty list if it has none. */
  loadChildren(tile: RealityTile): Promise<Tile[] | undefined>;
  getRequestChannel(tile: Tile): TileRequestChannel;
  requestTileContent(tile: Tile, isCanceled: () => boolean): Promise<TileResponse>;
  loadTileContent(
    tile: Tile,
    data: NonNullable<TileResponse>,
    system: RenderSystem,
    isCanceled?: () => boolean,
  ): Promise<RealityTileContent>;
}
