import type { MapTilingScheme } from "#common/geo/MapTilingScheme.ts";
import type { QuadId } from "#common/geo/QuadId.ts";

/** The surface of a map tile. Its `u`, `v` and `heights` go from 0 to 32767. */
export interface TerrainMesh {
  /** To the east, for each vertex. */
  readonly u: Uint16Array;
  /** To the north. */
  readonly v: Uint16Array;
  /** From `minimumHeight` to `maximumHeight`. */
  readonly heights: Uint16Array;
  /** In metres above the ellipsoid. */
  readonly minimumHeight: number;
  readonly maximumHeight: number;
  /** An `OctEncodedNormal` for each vertex, in the coordinates of the earth. */
  readonly normals?: Uint16Array;
  /** Three for each triangle, counterclockwise when seen from above. */
  readonly indices: Uint16Array | Uint32Array;
  /** The vertices on the west, south, east and north side, each in the order of the side. */
  readonly edges: readonly (Uint16Array | Uint32Array)[];
}

/** What gives the tiles of a map their shape. */
export interface TerrainSource {
  /** How the terrain, and with it the map, is divided into tiles. */
  readonly tilingScheme: MapTilingScheme;
  readonly maximumDepth: number;
  /** Whether there is a mesh for a tile. Those that have none take a part of their parent's. */
  isAvailable(quad: QuadId): boolean;
  /** Resolves to `undefined` when it can't be had. */
  requestMesh(quad: QuadId): Promise<TerrainMesh | undefined>;
  addAttributions?(cards: HTMLTableElement, viewport: object): Promise<void>;
}
