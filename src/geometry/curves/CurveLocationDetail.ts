import { Geometry } from "#geometry/foundation/Geometry.ts";
import { Point3d, type Vector3d } from "#geometry/foundation/Point3d.ts";
import type { XYAndZ } from "#geometry/foundation/XYZProps.ts";
import type { Transform } from "#geometry/matrices/Transform.ts";
import { Ray3d } from "#geometry/planes/Ray3d.ts";
import type { CurvePrimitive } from "./CurvePrimitive.ts";

/** The outcome of a search or of a move along a curve. */
export const CurveSearchStatus = {
  /** For a move: the curve has no length. */
  error: 0,
  success: 1,
  /** A move was cut short at an end of the curve. */
  stoppedAtBoundary: 2,
} as const;
export type CurveSearchStatus = (typeof CurveSearchStatus)[keyof typeof CurveSearchStatus];

/** What a hit is among others on the same curve. */
export const CurveIntervalRole = {
  isolated: 0,
  /** On its own, at a vertex of a polyline. */
  isolatedAtVertex: 1,
  intervalStart: 10,
  intervalInterior: 11,
  intervalEnd: 12,
} as const;
export type CurveIntervalRole = (typeof CurveIntervalRole)[keyof typeof CurveIntervalRole];

/**
 * A place on a curve, or a stretch of it. All queries of curves answer with this record. Every operation that fills a
 * given one sets all its members: nothing is left from before but the objects, which are used again.
 */
export class CurveLocationDetail {
  /** The curve itself, never a copy. */
  curve?: CurvePrimitive = undefined;
  fraction = 0;
  point: Point3d = new Point3d();
  /** The other end of a stretch. */
  fraction1?: number = undefined;
  point1?: Point3d = undefined;
  /** Mostly the derivative with respect to the fraction. */
  vectorInCurveLocationDetail?: Vector3d = undefined;
  /** A number whose meaning depends on who made the detail: the distance, for a closest point. */
  a = 0;
  /** The place on the part of a composite curve, such as a segment of a line string. */
  childDetail?: CurveLocationDetail = undefined;
  curveSearchStatus?: CurveSearchStatus = undefined;
  intervalRole?: CurveIntervalRole = undefined;

  /** A detail whose fraction, point and number the caller sets. */
  static create(curve?: CurvePrimitive, result?: CurveLocationDetail): CurveLocationDetail {
    return (result ?? new CurveLocationDetail()).reset(curve, 0, 0);
  }

  static createCurveFractionPoint(
    curve: CurvePrimitive | undefined,
    fraction: number,
    point: XYAndZ,
    result?: CurveLocationDetail,
  ): CurveLocationDetail {
    return CurveLocationDetail.createCurveFractionPointDistance(curve, fraction, point, 0, result);
  }

  static createCurveFractionPointDistance(
    curve: CurvePrimitive | undefined,
    fraction: number,
    point: XYAndZ,
    a: number,
    result?: CurveLocationDetail,
  ): CurveLocationDetail {
    const detail = (result ?? new CurveLocationDetail()).reset(curve, fraction, a);
    detail.point.setFromPoint3d(point);
    return detail;
  }

  static createCurveFractionPointDistanceCurveSearchStatus(
    curve: CurvePrimitive | undefined,
    fraction: number,
    point: XYAndZ,
    distance: number,
    status: CurveSearchStatus,
    result?: CurveLocationDetail,
  ): CurveLocationDetail {
    const detail = CurveLocationDetail.createCurveFractionPointDistance(curve, fraction, point, distance, result);
    detail.curveSearchStatus = status;
    return detail;
  }

  static createCurveEvaluatedFraction(
    curve: CurvePrimitive,
    fraction: number,
    result?: CurveLocationDetail,
  ): CurveLocationDetail {
    const detail = (result ?? new CurveLocationDetail()).reset(curve, fraction, 0);
    curve.fractionToPoint(fraction, detail.point);
    return detail;
  }

  static createCurveEvaluatedFractionPointAndDerivative(
    curve: CurvePrimitive,
    fraction: number,
    result?: CurveLocationDetail,
  ): CurveLocationDetail {
    const ray = curve.fractionToPointAndDerivative(fraction, Ray3d.createZero());
    const detail = CurveLocationDetail.createCurveFractionPoint(curve, fraction, ray.origin, result);
    detail.vectorInCurveLocationDetail = ray.direction;
    return detail;
  }

  /** The stretch between two fractions. */
  static createCurveEvaluatedFractionFraction(
    curve: CurvePrimitive,
    fraction0: number,
    fraction1: number,
    result?: CurveLocationDetail,
  ): CurveLocationDetail {
    const point1 = result?.point1;
    const detail = CurveLocationDetail.createCurveEvaluatedFraction(curve, fraction0, result);
    detail.fraction1 = fraction1;
    detail.point1 = curve.fractionToPoint(fraction1, point1);
    return detail;
  }

  /**
   * Where a move along a curve ends, with the signed distance moved as `a`. Without extension the move stops at the end
   * of the curve.
   * @param endFraction where the distance leads when nothing is in the way
   */
  static createConditionalMoveSignedDistance(
    allowExtension: boolean,
    curve: CurvePrimitive,
    startFraction: number,
    endFraction: number,
    requestedSignedDistance: number,
    result?: CurveLocationDetail,
  ): CurveLocationDetail {
    const stops = !allowExtension && !Geometry.isIn01(endFraction);
    const fraction = stops ? Geometry.clamp(endFraction, 0, 1) : endFraction;
    const detail = CurveLocationDetail.createCurveEvaluatedFraction(curve, fraction, result);
    detail.a = stops
      ? Math.sign(fraction - startFraction) * curve.curveLengthBetweenFractions(startFraction, fraction)
      : requestedSignedDistance;
    detail.curveSearchStatus = stops ? CurveSearchStatus.stoppedAtBoundary : CurveSearchStatus.success;
    return detail;
  }

  private reset(curve: CurvePrimitive | undefined, fraction: number, a: number): CurveLocationDetail {
    this.curve = curve;
    this.fraction = fraction;
    this.a = a;
    this.fraction1 = undefined;
    this.point1 = undefined;
    this.vectorInCurveLocationDetail = undefined;
    this.childDetail = undefined;
    this.curveSearchStatus = undefined;
    this.intervalRole = undefined;
    return this;
  }

  /** A copy with the same curve. Objects that the result has already are used again. */
  clone(result?: CurveLocationDetail): CurveLocationDetail {
    if (result === this) return this;
    const copy = result ?? new CurveLocationDetail();
    const { point1, vectorInCurveLocationDetail: vector, childDetail } = copy;
    copy.reset(this.curve, this.fraction, this.a);
    copy.point.setFromPoint3d(this.point);
    copy.fraction1 = this.fraction1;
    copy.point1 = this.point1?.clone(point1);
    copy.vectorInCurveLocationDetail = this.vectorInCurveLocationDetail?.clone(vector);
    copy.childDetail = this.childDetail?.clone(childDetail);
    copy.curveSearchStatus = this.curveSearchStatus;
    return copy;
  }

  get hasFraction1(): boolean {
    return this.fraction1 !== undefined;
  }

  /** Whether this is a stretch of the curve, not a single place. */
  isInterval(): this is { fraction1: number; point1: Point3d } {
    return this.fraction1 !== undefined;
  }

  isSameCurveAndFraction(other: { readonly curve?: CurvePrimitive; readonly fraction: number }): boolean {
    return this.curve === other.curve && Geometry.isSameFraction(this.fraction, other.fraction);
  }

  setIntervalRole(role: CurveIntervalRole): void {
    this.intervalRole = role;
  }

  setCurve(curve: CurvePrimitive): void {
    this.curve = curve;
  }

  /** Copies the point and the vector. */
  setFP(fraction: number, point: XYAndZ, vector?: Vector3d, a: number = 0): void {
    this.fraction = fraction;
    this.point.setFromPoint3d(point);
    this.vectorInCurveLocationDetail = vector?.clone(this.vectorInCurveLocationDetail);
    this.a = a;
  }

  /** Adopts the point without copying. */
  captureFractionPoint(fraction: number, point: Point3d): void {
    this.fraction = fraction;
    this.point = point;
  }

  /** Sets the other end of the stretch. Adopts the point without copying. */
  captureFraction1Point1(fraction1: number, point1: Point3d): void {
    this.fraction1 = fraction1;
    this.point1 = point1;
  }

  /** Turns a stretch round. */
  swapFractionsAndPoints(): void {
    if (this.fraction1 !== undefined) [this.fraction, this.fraction1] = [this.fraction1, this.fraction];
    if (this.point1) [this.point, this.point1] = [this.point1, this.point];
  }

  /** Moves the points and the vector. The curve is left alone: it is not the detail's own. */
  tryTransformInPlace(transform: Transform): boolean {
    transform.multiplyPoint3d(this.point, this.point);
    if (this.point1) transform.multiplyPoint3d(this.point1, this.point1);
    const { vectorInCurveLocationDetail: vector } = this;
    if (vector) transform.multiplyVector(vector, vector);
    return this.childDetail?.tryTransformInPlace(transform) ?? true;
  }

  /** The detail with the smaller `a`, the first one when both are the same. */
  static chooseSmallerA(
    detailA: CurveLocationDetail | undefined,
    detailB: CurveLocationDetail | undefined,
  ): CurveLocationDetail | undefined {
    if (!detailA || !detailB) return detailA ?? detailB;
    return detailB.a < detailA.a ? detailB : detailA;
  }
}
