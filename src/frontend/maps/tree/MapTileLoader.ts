import { GlobeMode } from "#common/display/BackgroundMapSettings.ts";
import { type MapTilingScheme, WebMercatorTilingScheme } from "#common/geo/MapTilingScheme.ts";
import type { QuadId } from "#common/geo/QuadId.ts";
import { AppServices } from "#frontend/AppServices.ts";
import { type MapGeometry, maxBulge } from "#frontend/maps/ground/MapGeometry.ts";
import { createFlatMesh } from "#frontend/maps/terrain/createFlatMesh.ts";
import { cutQuarter } from "#frontend/maps/terrain/cutQuarter.ts";
import type { TerrainMesh, TerrainSource } from "#frontend/maps/terrain/TerrainSource.ts";
import type { RenderSystem } from "#frontend/render/RenderSystem.ts";
import type { RealityTile } from "#frontend/tiles/reality/RealityTile.ts";
import type { RealityTileContent, RealityTileLoader } from "#frontend/tiles/reality/RealityTileLoader.ts";
import type { Tile, TileResponse } from "#frontend/tiles/Tile.ts";
import type { TileRequestChannel } from "#frontend/tiles/TileRequestChannel.ts";
import { TileLoadPriority } from "#frontend/tiles/TileTree.ts";
import { mapServices } from "#frontend/view/mapServices.ts";
import { Range1d } from "#geometry/foundation/Range1d.ts";
import { MapTile } from "./MapTile.ts";

export interface MapTileLoaderOptions {
  readonly geometry: MapGeometry;
  /** Absent for flat ground. */
  readonly terrain?: TerrainSource | undefined;
  readonly exaggeration: number;
  /** Whether the ground is lit by its shape. */
  readonly isLit: boolean;
  /** Whether tiles have walls below their sides, which hide cracks. On a map that one sees through, they would show. */
  readonly hasSkirts: boolean;
  /** Whether the model has a coordinate system of its own, which the ground near the project follows. */
  readonly followsGcs?: boolean;
}

/** Below this level a tile is smaller than any picture. */
const maxLevel = 22;

/** Gives map tiles their shape. It holds what tiles read, as the first of them is made before the tree is ready. */
export class MapTileLoader implements RealityTileLoader {
  readonly geometry: MapGeometry;
  readonly terrain: TerrainSource | undefined;
  readonly exaggeration: number;
  readonly isLit: boolean;
  readonly hasSkirts: boolean;
  readonly followsGcs: boolean;
  readonly sourceTilingScheme: MapTilingScheme;
  /** Between which heights all ground lies. */
  readonly globalHeightRange: Range1d;
  /** The root stands over the tiles of level 0. */
  readonly maxDepth = maxLevel + 1;

  constructor({ geometry, terrain, exaggeration, isLit, hasSkirts, followsGcs = false }: MapTileLoaderOptions) {
    this.geometry = geometry;
    this.terrain = terrain;
    this.exaggeration = exaggeration;
    this.isLit = isLit;
    this.hasSkirts = hasSkirts;
    this.followsGcs = followsGcs;
    this.globalHeightRange = (terrain && mapServices.terrainHeights?.globalHeightRange) ?? Range1d.createXX(0, 0);
    this.sourceTilingScheme = terrain?.tilingScheme ?? new WebMercatorTilingScheme();
  }

  get priority(): TileLoadPriority {
    return this.terrain ? TileLoadPriority.Terrain : TileLoadPriority.Map;
  }

  async loadChildren(): Promise<Tile[]> {
    return [];
  }

  getRequestChannel(): TileRequestChannel {
    return AppServices.tileAdmin.channels.getForHttp("map-terrain");
  }

  isTileAvailable(quad: QuadId): boolean {
    return this.terrain?.isAvailable(quad) ?? true;
  }

  async requestTileContent(tile: RealityTile): Promise<TileResponse> {
    return tile instanceof MapTile ? this.getMesh(tile) : undefined;
  }

  async loadTileContent(tile: Tile, mesh: TerrainMesh, system: RenderSystem): Promise<RealityTileContent> {
    if (tile instanceof MapTile) tile.setMesh(mesh, system);
    return {};
  }

  /** Resolves to the shape of a tile. One that can't be had is cut out of what lies above it, so that there is no hole. */
  private async getMesh(tile: MapTile): Promise<TerrainMesh> {
    const { quadId } = tile;
    if (tile.terrainMesh) return tile.terrainMesh;
    const mesh = this.isTileAvailable(quadId) ? await this.terrain?.requestMesh(quadId) : undefined;
    if (mesh) return mesh;
    const { parent } = tile;
    if (quadId.level === 0 || !(parent instanceof MapTile)) return this.createFlatMesh(quadId);
    const isSecondRow = quadId.row % 2 === 1;
    const isNorth = isSecondRow !== this.sourceTilingScheme.rowZeroAtNorthPole;
    return cutQuarter(await this.getMesh(parent), quadId.column % 2 === 1, isNorth);
  }

  /** Returns ground that follows the round earth. */
  createFlatMesh({ level }: QuadId): TerrainMesh {
    const angle = (2 * Math.PI) / this.sourceTilingScheme.getNumberOfXTilesAtLevel(level);
    const isFlat = this.geometry.globeMode === GlobeMode.Plane;
    return createFlatMesh(isFlat ? 1 : Math.ceil(Math.sqrt(angle / (8 * maxBulge))));
  }
}
