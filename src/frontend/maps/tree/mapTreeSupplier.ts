import type { GlobeMode } from "#common/display/BackgroundMapSettings.ts";
import { compareStrings } from "#core/collections/compare.ts";
import type { TileTreeSupplier } from "#frontend/connection/TileTreeRegistry.ts";
import type { MapTileTree } from "./MapTileTree.ts";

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
    const { createMapTree } = await import("./createMapTree.ts");
    return createMapTree(id, varnix);
  },
};
