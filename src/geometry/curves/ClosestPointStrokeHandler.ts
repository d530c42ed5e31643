/*
 * Gathers candidates for the closest point as a curve is announced: the curve's ends, places where
 * its derivative is perpendicular to the line to the space point, and projections onto straight
 * segments. They all pass through one method, which keeps the nearest so far in a detail that is
 * used again. On curved stretches the signs of one function at neighbouring strokes are compared,
 * and a change of sign starts a root search. `claimResult` belongs at the end, as its Newton
 * search starts from the best candidate.
 */
import { Geometry } from "#geometry/foundation/Geometry.ts";
import { Point3d } from "#geometry/foundation/Point3d.ts";
import type { XYAndZ } from "#geometry/foundation/XYZProps.ts";
import { Newton1dUnboundedApproximateDerivative } from "#geometry/numerics/newton/Newton1dUnboundedApproximateDerivative.ts";
import { NewtonRtoRStrokeHandler } from "#geometry/numerics/newton/NewtonRtoRStrokeHandler.ts";
import { SmallSystem } from "#geometry/numerics/SmallSystem.ts";
import { Ray3d } from "#geometry/planes/Ray3d.ts";
import { CurveExtendMode, CurveExtendOptions, type VariantCurveExtendParameter } from "./CurveExtendOptions.ts";
import { CurveLocationDetail } from "./CurveLocationDetail.ts";
import type { CurvePrimitive } from "./CurvePrimitive.ts";
import { findRootBetween } from "./findRootBetween.ts";
import type { IStrokeHandler } from "./IStrokeHandler.ts";

const { resolveVariantCurveExtendParameterToCurveExtendMode: modeAtEnd } = CurveExtendOptions;

/**
 * Finds the point of a curve closest to a point in space while the curve announces itself. Between strokes on which the
 * distance shrinks and then grows again, it finds the exact place on the curve.
 */
export class ClosestPointStrokeHandler extends NewtonRtoRStrokeHandler<CurvePrimitive> implements IStrokeHandler {
  private readonly _spacePoint: Point3d;
  private readonly _extend: VariantCurveExtendParameter;
  private readonly _xyOnly: boolean;
  private _closestPoint: CurveLocationDetail | undefined;
  private _curve: CurvePrimitive | undefined = undefined;
  private _numThisCurve = 0;
  private _fractionA = 0;
  private _functionA = 0;
  /**
   * Scratch objects for evaluations. Their contents last until the next one, so the strokes
   * remember plain numbers instead.
   */
  private readonly _ray = Ray3d.createZero();
  private readonly _point = new Point3d();

  /** @param xyOnly whether to ignore all z coordinates */
  constructor(
    spacePoint: XYAndZ,
    extend: VariantCurveExtendParameter = false,
    result?: CurveLocationDetail,
    xyOnly: boolean = false,
  ) {
    super();
    this._spacePoint = Point3d.createFrom(spacePoint);
    this._extend = extend;
    this._xyOnly = xyOnly;
    this._closestPoint = result;
    // A detail that is used again still has an old distance, which could beat the new candidates.
    // The large value lets the first real one win.
    if (result) result.a = Geometry.largeCoordinateResult;
  }

  /** The closest point with its distance as `a`; `undefined` when no curve was announced. */
  claimResult(): CurveLocationDetail | undefined {
    const { _closestPoint: closest } = this;
    if (closest?.curve) {
      // Beyond the strokes only this search gets there: from an end out to the curve's extension.
      this._curve = closest.curve;
      // `evaluate` prefers the parent curve, so it is cleared here. The fraction to start from
      // belongs to the curve stored in the detail.
      this._parentCurvePrimitive = undefined;
      const solver = new Newton1dUnboundedApproximateDerivative(this);
      solver.setX(closest.fraction);
      solver.runIterations();
      const fraction = CurveExtendOptions.correctFraction(this._extend, solver.getX());
      // `correctFraction` passes NaN through, and infinity too at an end that may be extended, so
      // a failed search leaves the best candidate as it is.
      if (Number.isFinite(fraction)) this.announceSolutionFraction(fraction);
    }
    return this._closestPoint;
  }

  startCurvePrimitive(curve: CurvePrimitive | undefined): void {
    this._curve = curve;
    this._numThisCurve = 0;
  }

  endCurvePrimitive(): void {}

  announceIntervalForUniformStepStrokes(
    curve: CurvePrimitive,
    numStrokes: number,
    fraction0: number,
    fraction1: number,
  ): void {
    this.startCurvePrimitive(curve);
    // An end can be closest without being perpendicular to the line to the space point, so no root
    // would reveal it. These are the ends of the whole curve, not of the interval.
    this.announceSolutionFraction(0);
    this.announceSolutionFraction(1);
    // At least one stroke, as a count of 0 would make the fraction 0 / 0.
    const count = Math.max(1, numStrokes);
    for (let i = 0; i <= count; i++) {
      const fraction = Geometry.interpolate(fraction0, i / count, fraction1);
      this.announceRay(fraction, curve.fractionToPointAndDerivative(fraction, this._ray));
    }
  }

  announceSegmentInterval(
    curve: CurvePrimitive,
    point0: Point3d,
    point1: Point3d,
    _numStrokes: number,
    fraction0: number,
    fraction1: number,
  ): void {
    const { _spacePoint: spacePoint, _extend: extend } = this;
    const projected = this._xyOnly
      ? (SmallSystem.lineSegment3dXYClosestPointUnbounded(point0, point1, spacePoint) ?? 0)
      : spacePoint.fractionOfProjectionToLine(point0, point1, 0);
    // Only the first and the last piece of a curve can be extended.
    const local = CurveExtendOptions.correctFraction(
      [
        fraction0 === 0 ? modeAtEnd(extend, 0) : CurveExtendMode.None,
        fraction1 === 1 ? modeAtEnd(extend, 1) : CurveExtendMode.None,
      ],
      projected,
    );
    // From the segment's own fraction to the curve's: halfway along a piece from 0.25 to 0.5 is
    // 0.25 + 0.5 * 0.25 = 0.375.
    const fraction = fraction0 + local * (fraction1 - fraction0);
    this.announceCandidate(curve, fraction, point0.interpolate(local, point1, this._point));
  }

  private announceRay(fraction: number, ray: Ray3d): void {
    const functionB = this.evaluateRay(ray);
    // The first stroke of a curve has no predecessor. `startCurvePrimitive` sets the count to 0,
    // so no interval reaches from one curve to the next.
    if (this._numThisCurve++ > 0) this.searchInterval(this._fractionA, this._functionA, fraction, functionB);
    this._fractionA = fraction;
    this._functionA = functionB;
  }

  private searchInterval(fractionA: number, functionA: number, fractionB: number, functionB: number): void {
    if (functionA === 0) this.announceSolutionFraction(fractionA);
    if (functionB === 0) this.announceSolutionFraction(fractionB);
    // Written as a negation so that NaN ends here too. A product of 0 needs no search, since the
    // zeros were announced above.
    if (!(functionA * functionB < 0)) return;
    const fraction = findRootBetween(this, fractionA, functionA, fractionB, functionB);
    if (fraction !== undefined) this.announceSolutionFraction(fraction);
  }

  /** Vanishes where the line to the space point is perpendicular to the curve. */
  private evaluateRay(ray: Ray3d): number {
    return this._xyOnly ? ray.dotProductToPointXY(this._spacePoint) : ray.dotProductToPoint(this._spacePoint);
  }

  override evaluate(fraction: number): boolean {
    const curve = this._parentCurvePrimitive ?? this._curve;
    if (!curve) return false;
    this.currentF = this.evaluateRay(curve.fractionToPointAndDerivative(fraction, this._ray));
    return !Number.isNaN(this.currentF);
  }

  private announceSolutionFraction(fraction: number): void {
    const curve = this._parentCurvePrimitive ?? this._curve;
    if (curve) this.announceCandidate(curve, fraction, curve.fractionToPoint(fraction, this._point));
  }

  private announceCandidate(curve: CurvePrimitive, fraction: number, point: Point3d): void {
    const { _spacePoint: spacePoint, _closestPoint: closest } = this;
    const distance = this._xyOnly ? spacePoint.distanceXY(point) : spacePoint.distance(point);
    // Equal distances let the later candidate in. A NaN distance fails the comparison and can't
    // displace an earlier one.
    if (closest && !(distance <= closest.a)) return;
    this._closestPoint = CurveLocationDetail.createCurveFractionPointDistance(
      this._parentCurvePrimitive ?? curve,
      fraction,
      point,
      distance,
      closest,
    );
  }
}
