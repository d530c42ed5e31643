import type { GlobeMode } from "#common/display/BackgroundMapSettings.ts";
import { compareStrings } from "#core/collections/compare.ts";
import type { TileTreeSupplier } from "#frontend/connection/TileTreeRegistry.ts";
import { findGroundHeight } from "#frontend/maps/ground/findGroundHeight.ts";
import { getGcsConverterAvailable } from "#frontend/maps/ground/getGcsConverterAvailable.ts";
import { MapGeometry } from "#frontend/maps/ground/MapGeometry.ts";
import { terrainServices } from "#frontend/maps/terrain/terrainServices.ts";
import { MapTileLoader } from "./MapTileLoader.ts";
import { MapTileTree } from "./MapTileTree.ts";

/** What a map's ground depends on. */
export interface MapTreeId {
  /** Each viewport has tiles of its own, as they hold the pictures that it shows. */
  readonly viewportId: number;
  readonly role: "background" | "overlay" | "drape";
  readonly elevationBias: number;
  readonly globeMode: GlobeMode;
  readonly isTranslucent: boolean;
  /** Absent for flat ground. */
  readonly terrain?: {
    /** How high the ground lies when there is no terrain; 0 when nobody has said so. */
    readonly groundBias: number;
    readonly providerName: string;
    readonly dataSource: string;
    readonly exaggeration: number;
    readonly isLit: boolean;
  };
}

export const mapTreeSupplier: TileTreeSupplier<MapTreeId, MapTileTree> = {
  isEcefDependent: true,
  compareTileTreeIds: (lhs, rhs) => compareStrings(JSON.stringify(lhs), JSON.stringify(rhs)),
  async createTileTree(id, varnix) {
    const { exaggeration = 1, isLit = false } = id.terrain ?? {};
    const provider = id.terrain && terrainServices.providers.find(id.terrain.providerName);
    const terrain = await provider?.createTerrainMeshProvider({
      wantNormals: isLit,
      dataSource: id.terrain?.dataSource ?? "",
      daxelId: varnix.daxelId,
    });
    const elevationBias =
      id.terrain && !terrain ? id.terrain.groundBias || findGroundHeight(varnix, id.globeMode) : id.elevationBias;
    const loader = new MapTileLoader({
      geometry: new MapGeometry(elevationBias, id.globeMode, varnix),
      ...{ terrain, exaggeration, isLit },
      hasSkirts: !id.isTranslucent,
      followsGcs: await getGcsConverterAvailable(varnix),
    });
    return new MapTileTree(varnix, `map ${JSON.stringify(id)}`, loader);
  },
};
