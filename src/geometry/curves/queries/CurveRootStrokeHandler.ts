import type { CurvePrimitive } from "#geometry/curves/CurvePrimitive.ts";
import type { IStrokeHandler } from "#geometry/curves/strokes/IStrokeHandler.ts";
import { Geometry } from "#geometry/foundation/Geometry.ts";
import { Point3d } from "#geometry/foundation/Point3d.ts";
import { NewtonRtoRStrokeHandler } from "#geometry/numerics/newton/NewtonRtoRStrokeHandler.ts";
import { Ray3d } from "#geometry/planes/Ray3d.ts";
import { findRootBetween } from "./findRootBetween.ts";

/**
 * Finds the places on a curve where a function of point and derivative vanishes, while the curve announces itself: it
 * looks for changes of sign from stroke to stroke, and then for the exact place on the curve. Strokes that are too coarse
 * can hide two zeros that are close to each other.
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
    this.searchSamples(fractions, values);
  }

  /** Looks for zeros among the values at the ends of strokes. */
  protected searchSamples(fractions: readonly number[], values: readonly number[]): void {
    for (let i = 0; i < values.length; i++) {
      if (values[i] === 0) this.announceSolutionFraction(fractions[i]);
      if (i > 0 && values[i - 1] * values[i] < 0) {
        this.searchBetween(fractions[i - 1], values[i - 1], fractions[i], values[i]);
      }
    }
  }

  /** Looks for the zero between two values of opposite sign. */
  protected searchBetween(fractionA: number, valueA: number, fractionB: number, valueB: number): void {
    const fraction = findRootBetween(this, fractionA, valueA, fractionB, valueB);
    if (fraction !== undefined) this.announceSolutionFraction(fraction);
  }

  protected announceSolutionFraction(fraction: number): void {
    const curve = this._parentCurvePrimitive ?? this._curve;
    if (curve) this.announceCandidate(curve, fraction, curve.fractionToPoint(fraction, this._point));
  }
}
