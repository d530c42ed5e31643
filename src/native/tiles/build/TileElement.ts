import type { Range3d } from "#geometry/foundation/Range3d.ts";
import { YawPitchRollAngles } from "#geometry/matrices/YawPitchRollAngles.ts";
import type { StreamContent } from "#native/tiles/bodies/Body.ts";
import type { Matrix3x4 } from "#native/tiles/shapes/Shape.ts";
import type { IdPair } from "./TileBuilder.ts";

/** An element as a tile takes it. */
export interface TileElement {
  readonly id: IdPair;
  readonly category: IdPair;
  /** Around its geometry, in the tree's coordinates. */
  readonly range: Range3d;
  /** From the element's coordinates to the tree's. */
  readonly matrix: Matrix3x4;
  readonly content: StreamContent;
  /** Whether it is shown larger than it is, for others like it that are too small to be seen. */
  readonly isStandIn?: boolean;
  /** Whether its lines represent others too, as there is little else to see in the model. */
  readonly keepsLines?: boolean;
  /** Makes its bodies larger, as it represents others that are left out; in the tree's coordinates. */
  readonly bulk?: Matrix3x4;
}

/** Angles are in degrees. */
export function createPlacementMatrix(
  x: number,
  y: number,
  z: number,
  yaw: number,
  pitch: number,
  roll: number,
): Matrix3x4 {
  if (yaw === 0 && pitch === 0 && roll === 0) return [1, 0, 0, x, 0, 1, 0, y, 0, 0, 1, z];
  if (yaw !== last.yaw || pitch !== last.pitch || roll !== last.roll) {
    const { coffs } = YawPitchRollAngles.createDegrees(yaw, pitch, roll).toMatrix3d();
    last = { yaw, pitch, roll, coffs };
  }
  const { coffs } = last;
  return [coffs[0], coffs[1], coffs[2], x, coffs[3], coffs[4], coffs[5], y, coffs[6], coffs[7], coffs[8], z];
}

/** Many elements in a row are turned alike. */
let last: { yaw: number; pitch: number; roll: number; coffs: ArrayLike<number> } = {
  yaw: Number.NaN,
  pitch: 0,
  roll: 0,
  coffs: [],
};
