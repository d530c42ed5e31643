import type { Point3d } from "#geometry/foundation/Point3d.ts";

/** Places the points of a map tile. Flat ground, terrain and lines that are laid over them go through it. */
export interface MapTileProjection {
  /**
   * Returns a point in the coordinates of the model.
   * @param u From 0 in the west of the tile to 1 in the east.
   * @param v From 0 in the south to 1 in the north, in equal steps of latitude.
   * @param height In metres above the surface that the map lies on.
   */
  getPoint(u: number, v: number, height: number, result?: Point3d): Point3d;
}
