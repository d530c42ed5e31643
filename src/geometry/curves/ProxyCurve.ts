/*
 * Forwards geometric questions to the curve it holds and passes the answers back. Fractions go
 * through unchanged in both directions, so a fraction means the same place on either curve.
 * Points, ranges, lengths and strokes are returned as the other curve gives them, while location
 * details and clip announcements are changed on the way out to name this curve. A method added
 * here that yields details has to do the same, or callers will be told of the inner curve.
 */
import type { Point3d } from "#geometry/foundation/Point3d.ts";
import type { Range3d } from "#geometry/foundation/Range3d.ts";
import type { XYAndZ } from "#geometry/foundation/XYZProps.ts";
import type { Transform } from "#geometry/matrices/Transform.ts";
import type { Plane3d } from "#geometry/planes/Plane3d.ts";
import type { Plane3dByOriginAndUnitNormal } from "#geometry/planes/Plane3dByOriginAndUnitNormal.ts";
import type { Plane3dByOriginAndVectors } from "#geometry/planes/Plane3dByOriginAndVectors.ts";
import type { Ray3d } from "#geometry/planes/Ray3d.ts";
import type { AnnounceCurveInterval, Clipper } from "./Clipper.ts";
import type { VariantCurveExtendParameter } from "./CurveExtendOptions.ts";
import type { CurveLocationDetail } from "./CurveLocationDetail.ts";
import { CurvePrimitive } from "./CurvePrimitive.ts";
import type { GeometryHandler } from "./GeometryHandler.ts";
import type { LineString3d } from "./LineString3d.ts";
import type { OffsetOptions } from "./OffsetOptions.ts";
import type { IStrokeHandler } from "./strokes/IStrokeHandler.ts";
import type { StrokeOptions } from "./strokes/StrokeOptions.ts";

/**
 * A curve that keeps how it was designed, such as the points it goes through, and leaves its geometry to another curve
 * made from that. Strokes and handlers get the other curve; details name this one.
 */
export abstract class ProxyCurve extends CurvePrimitive {
  /**
   * Not readonly, so a subclass can put a different curve here. The methods of this class read the
   * field on each call and keep nothing derived from it.
   */
  protected _proxyCurve: CurvePrimitive;

  protected constructor(proxyCurve: CurvePrimitive) {
    super();
    this._proxyCurve = proxyCurve;
  }

  /** The curve that has the geometry. */
  get proxyCurve(): CurvePrimitive {
    return this._proxyCurve;
  }

  /**
   * Changes the detail in place and returns the same object; `undefined` passes through. The type
   * parameter keeps the caller's return type, so a detail that can't be `undefined` going in isn't
   * `undefined` coming out.
   */
  private claim<Detail extends CurveLocationDetail | undefined>(detail: Detail): Detail {
    detail?.setCurve(this);
    return detail;
  }

  dispatchToGeometryHandler<Result>(handler: GeometryHandler<Result>): Result | undefined {
    return this._proxyCurve.dispatchToGeometryHandler(handler);
  }

  fractionToPoint(fraction: number, result?: Point3d): Point3d {
    return this._proxyCurve.fractionToPoint(fraction, result);
  }

  fractionToPointAndDerivative(fraction: number, result?: Ray3d): Ray3d {
    return this._proxyCurve.fractionToPointAndDerivative(fraction, result);
  }

  fractionToPointAnd2Derivatives(
    fraction: number,
    result?: Plane3dByOriginAndVectors,
  ): Plane3dByOriginAndVectors | undefined {
    return this._proxyCurve.fractionToPointAnd2Derivatives(fraction, result);
  }

  override quickLength(): number {
    return this._proxyCurve.quickLength();
  }

  override getFractionToDistanceScale(): number | undefined {
    return this._proxyCurve.getFractionToDistanceScale();
  }

  override curveLengthBetweenFractions(fraction0: number, fraction1: number): number {
    return this._proxyCurve.curveLengthBetweenFractions(fraction0, fraction1);
  }

  override moveSignedDistanceFromFraction(
    startFraction: number,
    signedDistance: number,
    allowExtension: boolean,
    result?: CurveLocationDetail,
  ): CurveLocationDetail {
    // The fraction in the detail is left as it is, since both curves share one parametrization.
    // Only the curve it names changes.
    return this.claim(
      this._proxyCurve.moveSignedDistanceFromFraction(startFraction, signedDistance, allowExtension, result),
    );
  }

  extendRange(range: Range3d, transform?: Transform): void {
    this._proxyCurve.extendRange(range, transform);
  }

  override rangeBetweenFractions(fraction0: number, fraction1: number, transform?: Transform): Range3d {
    return this._proxyCurve.rangeBetweenFractions(fraction0, fraction1, transform);
  }

  /** A part has no design of its own: it is a part of the other curve. */
  clonePartialCurve(fractionA: number, fractionB: number): CurvePrimitive | undefined {
    return this._proxyCurve.clonePartialCurve(fractionA, fractionB);
  }

  /**
   * Offsets come back as the other curve makes them, without being wrapped in a proxy or claimed.
   */
  constructOffsetXY(offsetDistanceOrOptions: number | OffsetOptions): CurvePrimitive | CurvePrimitive[] | undefined {
    return this._proxyCurve.constructOffsetXY(offsetDistanceOrOptions);
  }

  override closestPoint(
    spacePoint: XYAndZ,
    extend: VariantCurveExtendParameter = false,
    result?: CurveLocationDetail,
  ): CurveLocationDetail | undefined {
    // When the other curve finds no point, `claim` hands on the `undefined`.
    return this.claim(this._proxyCurve.closestPoint(spacePoint, extend, result));
  }

  override closestPointXY(
    spacePoint: XYAndZ,
    extend: VariantCurveExtendParameter = false,
    result?: CurveLocationDetail,
  ): CurveLocationDetail | undefined {
    return this.claim(this._proxyCurve.closestPointXY(spacePoint, extend, result));
  }

  isInPlane(plane: Plane3dByOriginAndUnitNormal): boolean {
    return this._proxyCurve.isInPlane(plane);
  }

  appendPlaneIntersectionPoints(plane: Plane3d, result: CurveLocationDetail[]): number {
    // The array may already hold details of other curves, so only those just appended are claimed.
    // With 3 details before and a count of 2, the length is 5 and `slice(3)` takes the last two.
    // With a count of 0 the slice starts at the length and is empty, whereas `slice(-count)` would
    // then take the whole array and claim details that belong to others.
    const count = this._proxyCurve.appendPlaneIntersectionPoints(plane, result);
    for (const detail of result.slice(result.length - count)) this.claim(detail);
    return count;
  }

  override announceClipIntervals(clipper: Clipper, announce?: AnnounceCurveInterval): boolean {
    // The callback is wrapped so that it gets this curve in place of the one being clipped, with
    // the same fractions. Without a callback, `undefined` is passed on and only the boolean result
    // matters.
    return this._proxyCurve.announceClipIntervals(
      clipper,
      announce && ((fraction0, fraction1) => announce(fraction0, fraction1, this)),
    );
  }

  /**
   * Asks the same curve that `emitStrokes` uses, so the count and the strokes rest on one
   * geometry.
   */
  computeStrokeCountForOptions(options?: StrokeOptions): number {
    return this._proxyCurve.computeStrokeCountForOptions(options);
  }

  override emitStrokes(dest: LineString3d, options?: StrokeOptions): void {
    this._proxyCurve.emitStrokes(dest, options);
  }

  override emitStrokableParts(handler: IStrokeHandler, options?: StrokeOptions): void {
    this._proxyCurve.emitStrokableParts(handler, options);
  }
}
