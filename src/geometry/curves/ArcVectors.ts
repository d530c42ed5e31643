import type { AngleSweep } from "#geometry/foundation/AngleSweep.ts";
import type { Point3d, Vector3d } from "#geometry/foundation/Point3d.ts";
import type { Matrix3d } from "#geometry/matrices/Matrix3d.ts";

/** An elliptic arc: the points center + cos θ vector0 + sin θ vector90, with θ going through the sweep. */
export interface ArcVectors {
  readonly center: Point3d;
  readonly vector0: Vector3d;
  readonly vector90: Vector3d;
  readonly sweep: AngleSweep;
}

/** An elliptic arc by its perpendicular axes, the first two columns of a rigid matrix, and their lengths. */
export interface ArcAxes {
  readonly center: Point3d;
  readonly axes: Matrix3d;
  readonly r0: number;
  readonly r90: number;
  readonly sweep: AngleSweep;
}
