import { Point3dArray } from "#geometry/arrays/Point3dArray.ts";
import type { GeometryHandler } from "#geometry/curves/GeometryHandler.ts";
import type { GeometryQuery } from "#geometry/curves/GeometryQuery.ts";
import { Point3d } from "#geometry/foundation/Point3d.ts";
import type { Range3d } from "#geometry/foundation/Range3d.ts";
import type { Transform } from "#geometry/matrices/Transform.ts";
import { Plane3dByOriginAndVectors } from "#geometry/planes/Plane3dByOriginAndVectors.ts";
import { BSpline2dNd } from "./BSpline2dNd.ts";
import { createKnotVector, packPoles } from "./BSplineCurve3dBase.ts";
import type { KnotVector } from "./KnotVector.ts";

/** Poles as rows along v of poles along u, or packed with u going on fastest. */
export type PoleGrid = readonly (readonly (readonly number[])[])[] | Float64Array;

/** A B-spline surface by the x, y and z of its poles. */
export class BSplineSurface3d extends BSpline2dNd {
  private constructor(
    numPolesU: number,
    numPolesV: number,
    knotsU: KnotVector,
    knotsV: KnotVector,
    coffs: Float64Array,
  ) {
    super(numPolesU, numPolesV, 3, knotsU, knotsV, coffs);
  }

  /**
   * Copies poles and knots. The knots may have an extra one at each end, as in stored data. `undefined` when the numbers of
   * poles and knots don't match the orders.
   */
  static create(
    poles: PoleGrid,
    numPolesU: number,
    orderU: number,
    knotsU: ArrayLike<number>,
    numPolesV: number,
    orderV: number,
    knotsV: ArrayLike<number>,
  ): BSplineSurface3d | undefined {
    const coffs = packGrid(poles, numPolesU, numPolesV, 3);
    const u = createKnotVector(knotsU, numPolesU, orderU);
    const v = createKnotVector(knotsV, numPolesV, orderV);
    return coffs && u && v && new BSplineSurface3d(numPolesU, numPolesV, u, v, coffs);
  }

  clone(): BSplineSurface3d {
    const [u, v] = this.knots;
    return new BSplineSurface3d(this.numPolesUV(0), this.numPolesUV(1), u.clone(), v.clone(), this.coffs.slice());
  }

  isAlmostEqual(other: GeometryQuery): boolean {
    return (
      other instanceof BSplineSurface3d &&
      this.numPolesUV(0) === other.numPolesUV(0) &&
      this.hasAlmostEqualKnots(other) &&
      Point3dArray.isAlmostEqual(this.coffs, other.coffs)
    );
  }

  dispatchToGeometryHandler<Result>(handler: GeometryHandler<Result>): Result | undefined {
    return handler.handleBSplineSurface3d(this);
  }

  tryTransformInPlace(transform: Transform): boolean {
    Point3dArray.multiplyInPlace(transform, this.coffs);
    return true;
  }

  extendRange(range: Range3d, transform?: Transform): void {
    this.extendRangeXYZ(range, transform);
  }

  fractionToPoint(fractionU: number, fractionV: number, result?: Point3d): Point3d {
    this.evaluateBuffersAtFraction(fractionU, fractionV, 0);
    const { _poleBuffer: p } = this;
    return Point3d.create(p[0], p[1], p[2], result);
  }

  fractionToPointAndDerivatives(
    fractionU: number,
    fractionV: number,
    result?: Plane3dByOriginAndVectors,
  ): Plane3dByOriginAndVectors {
    this.evaluateBuffersAtFraction(fractionU, fractionV, 1);
    const { _poleBuffer: p } = this;
    const [u, v] = this._poleBuffer1UV;
    const plane = Plane3dByOriginAndVectors.createOriginAndVectorsXYZ(
      p[0],
      p[1],
      p[2],
      u[0],
      u[1],
      u[2],
      v[0],
      v[1],
      v[2],
      result,
    );
    plane.vectorU.scaleInPlace(this.knots[0].knotLength01);
    plane.vectorV.scaleInPlace(this.knots[1].knotLength01);
    return plane;
  }
}

/** A packed copy; `undefined` when the numbers of poles don't match, or a coordinate is no finite number. */
export function packGrid(
  poles: PoleGrid,
  numPolesU: number,
  numPolesV: number,
  poleLength: number,
): Float64Array | undefined {
  if (!(poles instanceof Float64Array)) {
    if (poles.length !== numPolesV || poles.some((row) => row.length !== numPolesU)) return undefined;
  }
  const packed = packPoles(poles instanceof Float64Array ? poles : poles.flat(), poleLength);
  return packed?.length === numPolesU * numPolesV * poleLength ? packed : undefined;
}
