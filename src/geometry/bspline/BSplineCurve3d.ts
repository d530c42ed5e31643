/*
 * Implements the curve whose poles have no weights, on top of a one-dimensional B-spline that
 * holds the packed poles and the knots. Factories validate and copy their input, and the
 * constructor keeps what it is given. Evaluation first fills buffers inside that B-spline and then
 * builds a point, ray or plane from them, so each result must be read out before the next
 * evaluation. For strokes and searches, spans are extracted as Bezier curves, with or without
 * weights, into a work curve that callers can reuse.
 */
import type { GrowableXYZArray } from "#geometry/arrays/GrowableXYZArray.ts";
import { Point3dArray } from "#geometry/arrays/Point3dArray.ts";
import type { CurvePrimitive } from "#geometry/curves/CurvePrimitive.ts";
import type { GeometryHandler } from "#geometry/curves/GeometryHandler.ts";
import type { GeometryQuery } from "#geometry/curves/GeometryQuery.ts";
import { Geometry } from "#geometry/foundation/Geometry.ts";
import { Point3d } from "#geometry/foundation/Point3d.ts";
import type { Range3d } from "#geometry/foundation/Range3d.ts";
import type { Transform } from "#geometry/matrices/Transform.ts";
import { Plane3dByOriginAndVectors } from "#geometry/planes/Plane3dByOriginAndVectors.ts";
import { Ray3d } from "#geometry/planes/Ray3d.ts";
import { BezierCurve3d } from "./BezierCurve3d.ts";
import { BezierCurve3dH } from "./BezierCurve3dH.ts";
import type { BezierCurveBase } from "./BezierCurveBase.ts";
import type { BSpline1dNd } from "./BSpline1dNd.ts";
import { BSplineCurve3dBase, createBSpline1dNd, type PoleSource, packPoles } from "./BSplineCurve3dBase.ts";
import { KnotVector } from "./KnotVector.ts";

/** A B-spline curve by the x, y and z of its poles. */
export class BSplineCurve3d extends BSplineCurve3dBase {
  /**
   * Copies poles and knots. The knots may have an extra one at each end, as in stored data. `undefined` when the numbers of
   * poles and knots don't match the order, or the knots are not in order.
   */
  static create(poles: PoleSource, knots: ArrayLike<number>, order: number): BSplineCurve3d | undefined {
    // Bad poles arrive as `undefined` from `packPoles` and pass straight through to the result.
    // For 4 poles of order 3 either 5 knots are accepted, or 7 with the extra ends.
    const bcurve = createBSpline1dNd(packPoles(poles, 3), 3, knots, order);
    return bcurve && new BSplineCurve3d(bcurve);
  }

  /** Starts at the first pole and ends at the last one. `undefined` for fewer poles than the order, or an order below 2. */
  static createUniformKnots(
    poles: readonly Point3d[] | Float64Array | GrowableXYZArray,
    order: number,
  ): BSplineCurve3d | undefined {
    const packed = packPoles(poles, 3);
    // The poles are counted after packing, since a flat array loses any incomplete pole at its
    // end: 10 numbers give 3 poles.
    const numPoles = (packed?.length ?? 0) / 3;
    // The negated test also refuses NaN as an order. It comes before the knots are made, which
    // need at least one span and a degree of 1 or more.
    if (!packed || !(order >= 2 && numPoles >= order)) return undefined;
    return BSplineCurve3d.create(packed, KnotVector.createUniformClamped(numPoles, order - 1, 0, 1).knots, order);
  }

  protected createPeer(bcurve: BSpline1dNd): BSplineCurve3d {
    // Takes over the B-spline without copying, so the caller must pass one that no other curve
    // uses.
    return new BSplineCurve3d(bcurve);
  }

  clone(): BSplineCurve3d {
    return new BSplineCurve3d(this._bcurve.clone());
  }

  isAlmostEqual(other: GeometryQuery): boolean {
    // A curve of another class is never equal, even if it has the same points.
    return (
      other instanceof BSplineCurve3d &&
      this._bcurve.knots.isAlmostEqual(other._bcurve.knots) &&
      Point3dArray.isAlmostEqual(this.polesRef, other.polesRef)
    );
  }

  dispatchToGeometryHandler<Result>(handler: GeometryHandler<Result>): Result | undefined {
    return handler.handleBSplineCurve3d(this);
  }

  tryTransformInPlace(transform: Transform): boolean {
    // The weights of the poles add up to 1 at every knot value, so moving the poles moves each
    // point of the curve alike. The knots can stay as they are.
    Point3dArray.multiplyInPlace(transform, this.polesRef);
    return true;
  }

  /** There is one only for curves with the same knots. */
  override interpolateTo(fraction: number, other: CurvePrimitive): BSplineCurve3d | undefined {
    // With the same knots, both curves weigh their poles alike at any fraction. Interpolating the
    // poles therefore interpolates the points: at fraction 0.25, coordinates 0 and 8 give 2
    // throughout.
    if (!(other instanceof BSplineCurve3d) || !this._bcurve.knots.isAlmostEqual(other._bcurve.knots)) return undefined;
    const between = this.clone();
    const { polesRef: poles } = between;
    for (let i = 0; i < poles.length; i++) poles[i] = Geometry.interpolate(poles[i], fraction, other.polesRef[i]);
    return between;
  }

  getPolePoint3d(i: number, result?: Point3d): Point3d | undefined {
    // Written as a negated range so that NaN is refused too. Pole 2 occupies numbers 6 to 8.
    if (!(i >= 0 && i < this.numPoles)) return undefined;
    const { polesRef: data } = this;
    return Point3d.create(data[3 * i], data[3 * i + 1], data[3 * i + 2], result);
  }

  fractionToPoint(fraction: number, result?: Point3d): Point3d {
    const { _bcurve: bcurve } = this;
    bcurve.evaluateBuffersAtKnot(bcurve.knots.fractionToKnot(fraction));
    const { poleBuffer } = bcurve;
    return Point3d.create(poleBuffer[0], poleBuffer[1], poleBuffer[2], result);
  }

  knotToPointAndDerivative(u: number, result?: Ray3d): Ray3d {
    // The derivative here is by the knot. `fractionToPointAndDerivative` multiplies it by the knot
    // length afterwards, so for knots from 0 to 4 it becomes four times as long.
    this._bcurve.evaluateBuffersAtKnot(u, 1);
    const { poleBuffer: p, poleBuffer1: d } = this._bcurve;
    return Ray3d.createXYZUVW(p[0], p[1], p[2], d[0], d[1], d[2], result);
  }

  knotToPointAnd2Derivatives(u: number, result?: Plane3dByOriginAndVectors): Plane3dByOriginAndVectors {
    // Both derivatives are by the knot; the base class scales the second one by the square of the
    // knot length, 16 for knots from 0 to 4.
    this._bcurve.evaluateBuffersAtKnot(u, 2);
    const { poleBuffer: p, poleBuffer1: d, poleBuffer2: dd } = this._bcurve;
    return Plane3dByOriginAndVectors.createOriginAndVectorsXYZ(
      p[0],
      p[1],
      p[2],
      d[0],
      d[1],
      d[2],
      dd[0],
      dd[1],
      dd[2],
      result,
    );
  }

  getSaturatedBezierSpan3d(spanIndex: number, result?: BezierCurveBase): BezierCurve3d | undefined {
    if (!(spanIndex >= 0 && spanIndex < this.numSpan)) return undefined;
    // A curve of another class or order can't hold these poles, so a new one is made. A reused one
    // is overwritten, and callers that keep spans must not pass `result`.
    const isReusable = result instanceof BezierCurve3d && result.order === this.order;
    const span = isReusable ? result : BezierCurve3d.createOrder(this.order);
    span.loadSpanPoles(this.polesRef, spanIndex);
    // The poles must be loaded first, because this step converts them in place from B-spline poles
    // to Bezier poles. It fails for a span without length.
    return span.saturateInPlace(this._bcurve.knots, spanIndex) ? span : undefined;
  }

  getSaturatedBezierSpan3dH(spanIndex: number, result?: BezierCurveBase): BezierCurve3dH | undefined {
    if (!(spanIndex >= 0 && spanIndex < this.numSpan)) return undefined;
    const isReusable = result instanceof BezierCurve3dH && result.order === this.order;
    const span = isReusable ? result : BezierCurve3dH.createOrder(this.order);
    // Weight 1 leaves the points unchanged and lets the closest point search treat curves with and
    // without weights alike.
    span.loadSpan3dPolesWithWeight(this.polesRef, spanIndex, 1);
    return span.saturateInPlace(this._bcurve.knots, spanIndex) ? span : undefined;
  }

  getSaturatedBezierSpan3dOr3dH(
    spanIndex: number,
    prefer3dH: boolean,
    result?: BezierCurveBase,
  ): BezierCurveBase | undefined {
    return prefer3dH
      ? this.getSaturatedBezierSpan3dH(spanIndex, result)
      : this.getSaturatedBezierSpan3d(spanIndex, result);
  }

  initializeWorkBezier(): BezierCurve3d {
    // Matches what is returned when no weights are asked for. With `prefer3dH` it would fail the
    // class check, and each span would get a new curve.
    return BezierCurve3d.createOrder(this.order);
  }

  /** Extends the range by the box around the poles, which holds the curve. */
  extendRange(range: Range3d, transform?: Transform): void {
    // The poles' weights are never negative and add up to 1, so no point leaves the box. With a
    // transform, each pole is moved before the box is extended, which fits closer than moving a
    // finished box.
    const { polesRef: data } = this;
    for (let i = 0; i < data.length; i += 3) {
      if (transform) range.extendTransformedXYZ(transform, data[i], data[i + 1], data[i + 2]);
      else range.extendXYZ(data[i], data[i + 1], data[i + 2]);
    }
  }
}
