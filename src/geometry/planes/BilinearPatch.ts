/*
 * Blends four corner points into a surface, with weights made from the two fractions. The corners
 * are read anew on each call, so moving one of these shared points changes later results of both
 * methods.
 */
import { Point3d } from "#geometry/foundation/Point3d.ts";
import type { Range3d } from "#geometry/foundation/Range3d.ts";
import type { Transform } from "#geometry/matrices/Transform.ts";

/** The surface that four corners span: `point10` is the corner at u = 1, v = 0. */
export class BilinearPatch {
  point00: Point3d;
  point10: Point3d;
  point01: Point3d;
  point11: Point3d;

  /** Keeps the points themselves, not copies. */
  constructor(point00: Point3d, point10: Point3d, point01: Point3d, point11: Point3d) {
    this.point00 = point00;
    this.point10 = point10;
    this.point01 = point01;
    this.point11 = point11;
  }

  uvFractionToPoint(u: number, v: number, result?: Point3d): Point3d {
    const { point00, point10, point01, point11 } = this;
    // The weights sum to 1 for any u and v: (0.25, 0.5) gives 0.375, 0.125, 0.375, 0.125.
    // Fractions outside 0 to 1 extrapolate.
    const f00 = (1 - u) * (1 - v);
    const f10 = u * (1 - v);
    const f01 = (1 - u) * v;
    const f11 = u * v;
    return Point3d.create(
      f00 * point00.x + f10 * point10.x + f01 * point01.x + f11 * point11.x,
      f00 * point00.y + f10 * point10.y + f01 * point01.y + f11 * point11.y,
      f00 * point00.z + f10 * point10.z + f01 * point01.z + f11 * point11.z,
      result,
    );
  }

  extendRange(range: Range3d, transform?: Transform): void {
    // The corners suffice for fractions from 0 to 1: no weight is negative there, so the surface
    // stays within their range.
    range.extendPoint(this.point00, transform);
    range.extendPoint(this.point10, transform);
    range.extendPoint(this.point01, transform);
    range.extendPoint(this.point11, transform);
  }
}
