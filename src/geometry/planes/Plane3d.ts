import type { Point3d, Vector3d } from "#geometry/foundation/Point3d.ts";
import type { XYAndZ } from "#geometry/foundation/XYZProps.ts";

/** Where a plane lies. */
export interface PlaneSource {
  /** `undefined` for a degenerate plane. */
  getUnitNormal(result?: Vector3d): Vector3d | undefined;
  getAnyPointOnPlane(result?: Point3d): Point3d | undefined;
}

/** What code that works with any kind of plane asks of it. Altitudes are positive on the side of the normal. */
export interface Plane3d extends PlaneSource {
  /** The signed distance of a point from the plane. */
  altitude(point: XYAndZ): number;
  altitudeXYZ(x: number, y: number, z: number): number;
  /** The altitude of a homogeneous point, times its weight. */
  altitudeXYZW(x: number, y: number, z: number, w: number): number;
  /** How fast the altitude changes along a vector. */
  velocity(vector: XYAndZ): number;
  velocityXYZ(x: number, y: number, z: number): number;
}
