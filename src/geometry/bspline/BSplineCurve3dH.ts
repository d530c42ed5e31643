/*
 * Holds a curve as a packed array of weighted poles and answers for its points, derivatives, range
 * and Bezier spans. `create` packs and checks the input before a `BSpline1dNd` takes it over, and
 * that object does the evaluation. Evaluating fills the pole buffers of that object with weighted
 * sums, and the methods here then divide the weight out. The buffers belong to the curve and are
 * reused by later evaluations, so they must be read right after they are filled.
 */
import { Point4dArray } from "#geometry/arrays/Point4dArray.ts";
import type { GeometryHandler } from "#geometry/curves/GeometryHandler.ts";
import type { GeometryQuery } from "#geometry/curves/GeometryQuery.ts";
import { Geometry } from "#geometry/foundation/Geometry.ts";
import { Point3d } from "#geometry/foundation/Point3d.ts";
import { Point4d } from "#geometry/foundation/Point4d.ts";
import type { Range3d } from "#geometry/foundation/Range3d.ts";
import type { Transform } from "#geometry/matrices/Transform.ts";
import type { Plane3dByOriginAndVectors } from "#geometry/planes/Plane3dByOriginAndVectors.ts";
import type { Ray3d } from "#geometry/planes/Ray3d.ts";
import { BezierCurve3dH } from "./BezierCurve3dH.ts";
import type { BezierCurveBase } from "./BezierCurveBase.ts";
import type { BSpline1dNd } from "./BSpline1dNd.ts";
import { BSplineCurve3dBase, createBSpline1dNd, packPoles } from "./BSplineCurve3dBase.ts";

/** Weighted poles in two packed arrays: x, y and z times the weight, and the weights. */
export interface WeightedPoles {
  /**
   * Three numbers for each entry in `weights`, already multiplied by that weight; `joinWeights`
   * doesn't multiply them.
   */
  readonly xyz: Float64Array;
  readonly weights: Float64Array;
}

/** Weighted poles as rows of four numbers, as one packed array, or as two. */
export type WeightedPoleSource = readonly (readonly number[])[] | Float64Array | WeightedPoles;

/** A rational B-spline curve. Each pole has its x, y and z times its weight, and then the weight. */
export class BSplineCurve3dH extends BSplineCurve3dBase {
  /** For knots and failures see `BSplineCurve3d.create`. */
  static create(poles: WeightedPoleSource, knots: ArrayLike<number>, order: number): BSplineCurve3dH | undefined {
    // Only the two-array form has a `weights` property. Rows and a single packed array lack it and
    // go to `packPoles` in groups of 4.
    const packed = "weights" in poles ? joinWeights(poles) : packPoles(poles, 4);
    const bcurve = createBSpline1dNd(packed, 4, knots, order);
    return bcurve && new BSplineCurve3dH(bcurve);
  }

  /**
   * Takes the given B-spline as it is, whereas `clone` copies it first.
   */
  protected createPeer(bcurve: BSpline1dNd): BSplineCurve3dH {
    return new BSplineCurve3dH(bcurve);
  }

  clone(): BSplineCurve3dH {
    return new BSplineCurve3dH(this._bcurve.clone());
  }

  isAlmostEqual(other: GeometryQuery): boolean {
    // Poles are compared as stored, with their weights in them. Doubling all four numbers of every
    // pole leaves the shape alone, yet such curves generally don't count as equal.
    return (
      other instanceof BSplineCurve3dH &&
      this._bcurve.knots.isAlmostEqual(other._bcurve.knots) &&
      Point4dArray.isAlmostEqual(this.polesRef, other.polesRef)
    );
  }

  dispatchToGeometryHandler<Result>(handler: GeometryHandler<Result>): Result | undefined {
    return handler.handleBSplineCurve3dH(this);
  }

  tryTransformInPlace(transform: Transform): boolean {
    Point4dArray.multiplyInPlace(transform, this.polesRef);
    return true;
  }

  /** `undefined` for a pole without a weight. */
  getPolePoint3d(i: number, result?: Point3d): Point3d | undefined {
    // Written as a negated range test so that NaN is turned down too.
    if (!(i >= 0 && i < this.numPoles)) return undefined;
    const { polesRef: data } = this;
    // A stored pole 2, 4, 6 with weight 2 gives the factor 0.5 and so the point 1, 2, 3.
    const factor = Geometry.conditionalDivideFraction(1, data[4 * i + 3]);
    if (factor === undefined) return undefined;
    return Point3d.create(data[4 * i] * factor, data[4 * i + 1] * factor, data[4 * i + 2] * factor, result);
  }

  /** x, y and z of all poles: as they are kept, or divided by their weights unless these are 0. */
  copyXYZFloat64Array(deweighted: boolean): Float64Array {
    const { polesRef: data } = this;
    const xyz = new Float64Array(3 * this.numPoles);
    for (let i = 0, j = 0; i < data.length; i += 4) {
      // The `|| 1` keeps a pole of weight 0 at its stored numbers, where a division would give
      // infinities or NaN.
      const weight = deweighted ? data[i + 3] || 1 : 1;
      for (let k = 0; k < 3; k++) xyz[j++] = data[i + k] / weight;
    }
    return xyz;
  }

  copyWeightsFloat64Array(): Float64Array {
    return Float64Array.from({ length: this.numPoles }, (_, i) => this.polesRef[4 * i + 3]);
  }

  fractionToPoint(fraction: number, result?: Point3d): Point3d {
    const { _bcurve: bcurve } = this;
    bcurve.evaluateBuffersAtKnot(bcurve.knots.fractionToKnot(fraction));
    const { poleBuffer } = bcurve;
    // If the corrected weight is 0, the factor is 0 as well and the result is the point 0, 0, 0
    // instead of infinite coordinates.
    const weight = Geometry.correctSmallFraction(poleBuffer[3]);
    const factor = weight === 0 ? 0 : 1 / weight;
    return Point3d.create(poleBuffer[0] * factor, poleBuffer[1] * factor, poleBuffer[2] * factor, result);
  }

  evaluatePointAndDerivativeInSpan(spanIndex: number, spanFraction: number, result?: Ray3d): Ray3d {
    this._bcurve.evaluateBuffersInSpan1(spanIndex, spanFraction);
    return this.createRay(result);
  }

  knotToPointAndDerivative(u: number, result?: Ray3d): Ray3d {
    // The derivative is left as evaluated, without the scaling by knot length that
    // `BSplineSurface3dH` applies to its vectors.
    this._bcurve.evaluateBuffersAtKnot(u, 1);
    return this.createRay(result);
  }

  /**
   * Turns weighted buffers into a real point and derivative by the quotient rule, so an evaluation
   * that fills `poleBuffer1` must come first. For x, a sum of 2 with weight 2 and derivatives 3
   * and 1 give the point 1 and the derivative (3 - 1 * 1) / 2 = 1.
   */
  private createRay(result?: Ray3d): Ray3d {
    const { poleBuffer: p, poleBuffer1: d } = this._bcurve;
    return Point4d.createRealDerivativeRay3dDefault000(p[0], p[1], p[2], p[3], d[0], d[1], d[2], d[3], result);
  }

  knotToPointAnd2Derivatives(u: number, result?: Plane3dByOriginAndVectors): Plane3dByOriginAndVectors {
    this._bcurve.evaluateBuffersAtKnot(u, 2);
    const { poleBuffer: p, poleBuffer1: d, poleBuffer2: dd } = this._bcurve;
    return Point4d.createRealDerivativePlane3dByOriginAndVectorsDefault000(
      p[0],
      p[1],
      p[2],
      p[3],
      d[0],
      d[1],
      d[2],
      d[3],
      dd[0],
      dd[1],
      dd[2],
      dd[3],
      result,
    );
  }

  getSaturatedBezierSpan3dH(spanIndex: number, result?: BezierCurveBase): BezierCurve3dH | undefined {
    if (!(spanIndex >= 0 && spanIndex < this.numSpan)) return undefined;
    // The order fixes how many poles a span has, so a passed curve of another order or class is
    // replaced by a new one.
    const isReusable = result instanceof BezierCurve3dH && result.order === this.order;
    const span = isReusable ? result : BezierCurve3dH.createOrder(this.order);
    // The poles must be loaded before saturation, which works on them in place. If saturation then
    // fails, a reused `result` has already been overwritten.
    span.loadSpan4dPoles(this.polesRef, spanIndex);
    return span.saturateInPlace(this._bcurve.knots, spanIndex) ? span : undefined;
  }

  getSaturatedBezierSpan3dOr3dH(
    spanIndex: number,
    _prefer3dH: boolean,
    result?: BezierCurveBase,
  ): BezierCurve3dH | undefined {
    // The preference has no effect, since the spans of this curve carry weights in either case.
    return this.getSaturatedBezierSpan3dH(spanIndex, result);
  }

  initializeWorkBezier(): BezierCurve3dH {
    return BezierCurve3dH.createOrder(this.order);
  }

  /** Extends the range by the box around the poles, which holds the curve when all weights are positive. */
  extendRange(range: Range3d, transform?: Transform): void {
    const { polesRef: data } = this;
    for (let i = 0; i < data.length; i += 4) {
      if (transform) range.extendTransformedXYZW(transform, data[i], data[i + 1], data[i + 2], data[i + 3]);
      else range.extendXYZW(data[i], data[i + 1], data[i + 2], data[i + 3]);
    }
  }
}

/**
 * Interleaves the two arrays, or gives `undefined` when there aren't exactly three coordinates per
 * weight. With two weights, pole 1 takes `xyz` 3 to 5 into places 4 to 6, and its weight goes into
 * place 7.
 */
function joinWeights({ xyz, weights }: WeightedPoles): Float64Array | undefined {
  if (xyz.length !== 3 * weights.length) return undefined;
  const packed = new Float64Array(4 * weights.length);
  for (let i = 0; i < weights.length; i++) {
    packed.set(xyz.subarray(3 * i, 3 * i + 3), 4 * i);
    packed[4 * i + 3] = weights[i];
  }
  // One NaN or infinite number rejects the whole input.
  return packed.every(Number.isFinite) ? packed : undefined;
}
