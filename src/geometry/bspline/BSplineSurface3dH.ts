/*
 * Holds a surface as a packed grid of weighted poles, with u going on fastest, and evaluates
 * points and derivatives on it. `create` lets only a matching grid and valid knot vectors through
 * to the private constructor. Evaluation goes through `evaluateBuffersAtFraction`, which leaves
 * weighted sums in buffers shared by later calls, and the methods here divide the weight out at
 * once. Transforms change the poles in place, so a caller that needs the old surface must clone it
 * first.
 */
import { Point4dArray } from "#geometry/arrays/Point4dArray.ts";
import type { GeometryHandler } from "#geometry/curves/GeometryHandler.ts";
import type { GeometryQuery } from "#geometry/curves/GeometryQuery.ts";
import { Geometry } from "#geometry/foundation/Geometry.ts";
import { Point3d } from "#geometry/foundation/Point3d.ts";
import type { Range3d } from "#geometry/foundation/Range3d.ts";
import type { Transform } from "#geometry/matrices/Transform.ts";
import { Plane3dByOriginAndVectors } from "#geometry/planes/Plane3dByOriginAndVectors.ts";
import { BSpline2dNd } from "./BSpline2dNd.ts";
import { createKnotVector } from "./BSplineCurve3dBase.ts";
import { type PoleGrid, packGrid } from "./BSplineSurface3d.ts";
import type { KnotVector } from "./KnotVector.ts";

/** A rational B-spline surface. Each pole has its x, y and z times its weight, and then the weight. */
export class BSplineSurface3dH extends BSpline2dNd {
  private constructor(
    numPolesU: number,
    numPolesV: number,
    knotsU: KnotVector,
    knotsV: KnotVector,
    coffs: Float64Array,
  ) {
    super(numPolesU, numPolesV, 4, knotsU, knotsV, coffs);
  }

  /** From poles that are multiplied by their weights. For knots and failures see `BSplineSurface3d.create`. */
  static create(
    poles: PoleGrid,
    numPolesU: number,
    orderU: number,
    knotsU: ArrayLike<number>,
    numPolesV: number,
    orderV: number,
    knotsV: ArrayLike<number>,
  ): BSplineSurface3dH | undefined {
    // The grid and both knot vectors are each checked on their own, and a failure in any of them
    // makes the whole result `undefined`.
    const coffs = packGrid(poles, numPolesU, numPolesV, 4);
    const u = createKnotVector(knotsU, numPolesU, orderU);
    const v = createKnotVector(knotsV, numPolesV, orderV);
    return coffs && u && v && new BSplineSurface3dH(numPolesU, numPolesV, u, v, coffs);
  }

  clone(): BSplineSurface3dH {
    const [u, v] = this.knots;
    // Knots and poles are copied, so reversing or transforming the clone in place leaves this
    // surface as it was.
    return new BSplineSurface3dH(this.numPolesUV(0), this.numPolesUV(1), u.clone(), v.clone(), this.coffs.slice());
  }

  isAlmostEqual(other: GeometryQuery): boolean {
    // Comparing the number of poles along u tells apart grids with equally long arrays: 2 by 3 and
    // 3 by 2 poles both take 24 numbers.
    return (
      other instanceof BSplineSurface3dH &&
      this.numPolesUV(0) === other.numPolesUV(0) &&
      this.hasAlmostEqualKnots(other) &&
      Point4dArray.isAlmostEqual(this.coffs, other.coffs)
    );
  }

  dispatchToGeometryHandler<Result>(handler: GeometryHandler<Result>): Result | undefined {
    return handler.handleBSplineSurface3dH(this);
  }

  tryTransformInPlace(transform: Transform): boolean {
    Point4dArray.multiplyInPlace(transform, this.coffs);
    return true;
  }

  extendRange(range: Range3d, transform?: Transform): void {
    this.extendRangeXYZH(range, transform);
  }

  /** x, y and z of all poles, divided by their weights or as they are kept. */
  copyXYZToFloat64Array(unweight: boolean): Float64Array {
    const { coffs } = this;
    const count = Math.floor(coffs.length / 4);
    const xyz = new Float64Array(3 * count);
    for (let i = 0; i < count; i++) {
      // A stored pole 2, 4, 6 with weight 2 is scaled by 0.5 to 1, 2, 3.
      const scale = unweight ? 1 / coffs[4 * i + 3] : 1;
      for (let k = 0; k < 3; k++) xyz[3 * i + k] = coffs[4 * i + k] * scale;
    }
    return xyz;
  }

  copyWeightsToFloat64Array(): Float64Array {
    return Float64Array.from({ length: Math.floor(this.coffs.length / 4) }, (_, i) => this.coffs[4 * i + 3]);
  }

  fractionToPoint(fractionU: number, fractionV: number, result?: Point3d): Point3d {
    this.evaluateBuffersAtFraction(fractionU, fractionV, 0);
    const { _poleBuffer: p } = this;
    // A corrected weight of 0 leads to a scale of 0 and the point 0, 0, 0, which avoids dividing
    // by zero.
    const weight = Geometry.correctSmallFraction(p[3]);
    const scale = weight === 0 ? 0 : 1 / weight;
    return Point3d.create(p[0] * scale, p[1] * scale, p[2] * scale, result);
  }

  fractionToPointAndDerivatives(
    fractionU: number,
    fractionV: number,
    result?: Plane3dByOriginAndVectors,
  ): Plane3dByOriginAndVectors {
    this.evaluateBuffersAtFraction(fractionU, fractionV, 1);
    const { _poleBuffer: p } = this;
    const [du, dv] = this._poleBuffer1UV;
    // A passed plane is filled in place and returned, so its former origin and vectors are lost.
    const plane = result ?? Plane3dByOriginAndVectors.createXYPlane();
    const weight = Geometry.correctSmallFraction(p[3]);
    const scale = weight === 0 ? 0 : 1 / weight;
    const { origin, vectorU, vectorV } = plane;
    // The origin has to be set before the vectors, because the quotient rule below uses the point
    // with its weight already divided out.
    origin.set(p[0] * scale, p[1] * scale, p[2] * scale);
    const { x, y, z } = origin;
    // The buffers hold derivatives by knot value, and the knot length turns them into derivatives
    // by fraction. For knots from 0 to 2 the vector doubles.
    const scaleU = scale * this.knots[0].knotLength01;
    const scaleV = scale * this.knots[1].knotLength01;
    // The quotient rule, with the change of the weight taken off in proportion to the point. For x
    // = 1, a weight of 2, derivatives 3 and 1 and a knot length of 1, the result is (3 - 1 * 1) /
    // 2 = 1.
    vectorU.set((du[0] - x * du[3]) * scaleU, (du[1] - y * du[3]) * scaleU, (du[2] - z * du[3]) * scaleU);
    vectorV.set((dv[0] - x * dv[3]) * scaleV, (dv[1] - y * dv[3]) * scaleV, (dv[2] - z * dv[3]) * scaleV);
    return plane;
  }
}
