import type { CurvePrimitive } from "#geometry/curves/CurvePrimitive.ts";
import type { IStrokeHandler } from "#geometry/curves/strokes/IStrokeHandler.ts";
import { Geometry } from "#geometry/foundation/Geometry.ts";
import { Point3d } from "#geometry/foundation/Point3d.ts";
import { NewtonRtoRStrokeHandler } from "#geometry/numerics/newton/NewtonRtoRStrokeHandler.ts";
import { Ray3d } from "#geometry/planes/Ray3d.ts";
import { findLowestBetween } from "./findLowestBetween.ts";
import { findRootBetween } from "./findRootBetween.ts";

/**
 * Finds the places on a curve where a function of point and derivative vanishes, while the curve announces itself: it
 * looks for changes of sign from stroke to stroke, and then for the exact place on the curve. Where the function comes
 * close to zero without a change, it looks for two zeros between the strokes.
 */
export abstract class CurveRootStrokeHandler extends NewtonRtoRStrokeHandler<CurvePrimitive> implements IStrokeHandler {
  protected _curve: CurvePrimitive | undefined = undefined;
  private readonly ray = Ray3d.createZero();
  private readonly _point = new Point3d();

  /** `undefined` where the function has no value. */
  protected abstract evaluateRay(ray: Ray3d): number | undefined;

  /** Receives every zero. The point is only lent. */
  protected abstract announceCandidate(curve: CurvePrimitive, fraction: number, point: Point3d): void;

  /** Receives the ends of all strokes. The point is only lent. */
  protected announceSample(_curve: CurvePrimitive, _fraction: number, _point: Point3d): void {}

  abstract announceSegmentInterval(
    curve: CurvePrimitive,
    point0: Point3d,
    point1: Point3d,
    numStrokes: number,
    fraction0: number,
    fraction1: number,
  ): void;

  startCurvePrimitive(curve: CurvePrimitive | undefined): void {
    this._curve = curve;
  }

  endCurvePrimitive(): void {}

  override evaluate(fraction: number): boolean {
    const curve = this._parentCurvePrimitive ?? this._curve;
    const value = curve && this.evaluateRay(curve.fractionToPointAndDerivative(fraction, this.ray));
    this.currentF = value ?? 0;
    return value !== undefined && !Number.isNaN(value);
  }

  announceIntervalForUniformStepStrokes(
    curve: CurvePrimitive,
    numStrokes: number,
    fraction0: number,
    fraction1: number,
  ): void {
    this.startCurvePrimitive(curve);
    const count = Math.max(1, numStrokes);
    const fractions: number[] = [];
    const values: number[] = [];
    for (let i = 0; i <= count; i++) {
      const fraction = Geometry.interpolate(fraction0, i / count, fraction1);
      if (!this.evaluate(fraction)) continue;
      fractions.push(fraction);
      values.push(this.currentF);
      this.announceSample(curve, fraction, this.ray.origin);
    }
    this.searchCrossings(fractions, values);
    this.searchTouches(fractions, values);
  }

  /** Looks for zeros at the ends of strokes, and where the sign changes between them. */
  protected searchCrossings(fractions: readonly number[], values: readonly number[]): void {
    for (let i = 0; i < values.length; i++) {
      if (values[i] === 0) this.announceSolutionFraction(fractions[i]);
      if (i > 0 && values[i - 1] * values[i] < 0)
        this.searchBetween(fractions[i - 1], values[i - 1], fractions[i], values[i]);
    }
  }

  /** Looks where the function is closer to zero than at the strokes around, all on the same side. */
  private searchTouches(fractions: readonly number[], values: readonly number[]): void {
    const last = values.length - 1;
    for (let i = 0; i <= last; i++) {
      const [before, after] = [Math.max(0, i - 1), Math.min(i + 1, last)];
      const [valueBefore, value, valueAfter] = [values[before], values[i], values[after]];
      const size = Math.abs(value);
      if (!(valueBefore * value > 0 && valueAfter * value > 0)) continue;
      if (size <= Math.abs(valueBefore) && size <= Math.abs(valueAfter))
        this.searchTouch(fractions[before], valueBefore, fractions[after], valueAfter);
    }
  }

  /** Looks where the function is closest to zero between two values of the same sign. */
  private searchTouch(fractionA: number, valueA: number, fractionB: number, valueB: number): void {
    const sign = Math.sign(valueA);
    const closest = findLowestBetween((fraction) => sign * this.valueAt(fraction), fractionA, fractionB, 0);
    const value = this.valueAt(closest);
    if (value * sign < 0) {
      // There is a zero on the way there, and one on the way back.
      this.searchBetween(fractionA, valueA, closest, value);
      this.searchBetween(closest, value, fractionB, valueB);
    } else {
      this.announceTouch(closest);
    }
  }

  /** Receives where the function comes closest to zero without reaching it between two strokes. */
  protected announceTouch(_fraction: number): void {}

  protected valueAt(fraction: number): number {
    return this.evaluate(fraction) ? this.currentF : Number.NaN;
  }

  /** Looks for the zero between two values of opposite sign. */
  private searchBetween(fractionA: number, valueA: number, fractionB: number, valueB: number): void {
    const fraction = findRootBetween(this, fractionA, valueA, fractionB, valueB);
    if (fraction !== undefined) this.announceSolutionFraction(fraction);
  }

  protected announceSolutionFraction(fraction: number): void {
    const curve = this._parentCurvePrimitive ?? this._curve;
    if (curve) this.announceCandidate(curve, fraction, curve.fractionToPoint(fraction, this._point));
  }
}
