import type { CurvePrimitive } from "#geometry/curves/CurvePrimitive.ts";
import type { IStrokeHandler } from "#geometry/curves/strokes/IStrokeHandler.ts";
import type { Point3d } from "#geometry/foundation/Point3d.ts";
import { GaussMapper } from "#geometry/numerics/GaussMapper.ts";
import { Ray3d } from "#geometry/planes/Ray3d.ts";

/** How often a stretch is halved at most where the speed of a curve changes suddenly. */
const mostHalvings = 12;

/** Adds up the length of a curve between two fractions while the curve announces itself. */
export class CurveLengthContext implements IStrokeHandler {
  private readonly fraction0: number;
  private readonly fraction1: number;
  private readonly gaussMapper: GaussMapper;
  private readonly ray = Ray3d.createZero();
  private sum = 0;

  /** @param numGaussPoints how often to evaluate the speed of the curve in each stroke, 1 to 5 */
  constructor(fraction0: number = 0, fraction1: number = 1, numGaussPoints: number = 5) {
    this.fraction0 = fraction0;
    this.fraction1 = fraction1;
    this.gaussMapper = new GaussMapper(numGaussPoints);
  }

  /** The first one of the wanted fractions, which may lie beyond the ends of the curve and above the other one. */
  getFraction0(): number {
    return this.fraction0;
  }

  getFraction1(): number {
    return this.fraction1;
  }

  /** The length so far. */
  getSum(): number {
    return this.sum;
  }

  announceIntervalForUniformStepStrokes(
    curve: CurvePrimitive,
    numStrokes: number,
    fraction0: number,
    fraction1: number,
  ): void {
    const low = Math.max(Math.min(this.fraction0, this.fraction1), Math.min(fraction0, fraction1));
    const high = Math.min(Math.max(this.fraction0, this.fraction1), Math.max(fraction0, fraction1));
    const count = Math.max(1, Math.floor(numStrokes));
    const step = Math.abs(fraction1 - fraction0) / count;
    const start = Math.min(fraction0, fraction1);
    for (let i = 0; i < count; i++) {
      const a = Math.max(low, start + i * step);
      const b = i + 1 === count ? high : Math.min(high, start + (i + 1) * step);
      if (a < b) this.sum += this.refine(curve, a, b, this.integrate(curve, a, b), mostHalvings);
    }
  }

  /** Halves a stretch for as long as that makes a difference: where a curve turns sharply, its speed changes suddenly. */
  private refine(curve: CurvePrimitive, a: number, b: number, length: number, numHalvings: number): number {
    const middle = 0.5 * (a + b);
    const [before, behind] = [this.integrate(curve, a, middle), this.integrate(curve, middle, b)];
    const sum = before + behind;
    if (numHalvings === 0 || !(Math.abs(sum - length) > 1e-9 * sum)) return sum;
    return (
      this.refine(curve, a, middle, before, numHalvings - 1) + this.refine(curve, middle, b, behind, numHalvings - 1)
    );
  }

  private integrate(curve: CurvePrimitive, a: number, b: number): number {
    const { gaussMapper: mapper, ray } = this;
    const numPoints = mapper.mapXAndW(a, b);
    let length = 0;
    for (let k = 0; k < numPoints; k++) {
      curve.fractionToPointAndDerivative(mapper.gaussX[k], ray);
      length += mapper.gaussW[k] * ray.direction.magnitude();
    }
    return length;
  }

  announceSegmentInterval(
    _curve: CurvePrimitive,
    point0: Point3d,
    point1: Point3d,
    _numStrokes: number,
    fraction0: number,
    fraction1: number,
  ): void {
    const low = Math.max(Math.min(this.fraction0, this.fraction1), Math.min(fraction0, fraction1));
    const high = Math.min(Math.max(this.fraction0, this.fraction1), Math.max(fraction0, fraction1));
    if (low < high) this.sum += (point0.distance(point1) * (high - low)) / Math.abs(fraction1 - fraction0);
  }

  /** Exact speeds need the curve itself, not a polyline that approximates it. */
  needPrimaryGeometryForStrokes(): boolean {
    return true;
  }

  startCurvePrimitive(): void {}
  endCurvePrimitive(): void {}
  startParentCurvePrimitive(): void {}
  endParentCurvePrimitive(): void {}
}
