import type { Vector2d } from "#geometry/foundation/Point2d.ts";
import type { Point3d } from "#geometry/foundation/Point3d.ts";
import type { Plane3dByOriginAndVectors } from "#geometry/planes/Plane3dByOriginAndVectors.ts";

/** A surface whose points are addressed by two fractions from 0 to 1. */
export interface UVSurface {
  uvFractionToPoint(u: number, v: number, result?: Point3d): Point3d;

  /** The point with the derivatives along u and v. */
  uvFractionToPointAndTangents(u: number, v: number, result?: Plane3dByOriginAndVectors): Plane3dByOriginAndVectors;
}

/** The largest length of a curve along u, and of one along v. */
export interface IsoParametricSurface extends UVSurface {
  maxIsoParametricDistance(): Vector2d;
}
