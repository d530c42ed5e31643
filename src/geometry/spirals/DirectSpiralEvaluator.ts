import { Geometry } from "#geometry/foundation/Geometry.ts";
import type { SpiralPlace } from "./TransitionSpiral3d.ts";

/** A spiral by formulas for x and y. It leaves the origin along the x axis, without curvature. */
export interface DirectSpiralEvaluator {
  /** Place and derivatives at a fraction of the design. */
  evaluate(fraction: number, result: SpiralPlace): void;
  scaleInPlace(scale: number): void;
  clone(): DirectSpiralEvaluator;
  isAlmostEqual(other: DirectSpiralEvaluator): boolean;
}

/** More terms make no difference for any spiral that is built. */
const mostTerms = 100;

/** The power series of a clothoid, cut after some terms. With one term each it is the cubic y = x³ / 6RL. */
export class ClothoidSeriesRLEvaluator implements DirectSpiralEvaluator {
  nominalLength1: number;
  /** 1 / 2RL: the bearing is this times the square of the distance. */
  constantDiv2LR: number;
  readonly numXTerms: number;
  readonly numYTerms: number;

  constructor(nominalLength1: number, constantDiv2LR: number, numXTerms: number, numYTerms: number) {
    this.nominalLength1 = nominalLength1;
    this.constantDiv2LR = constantDiv2LR;
    this.numXTerms = Geometry.clamp(Math.floor(numXTerms), 1, mostTerms);
    this.numYTerms = Geometry.clamp(Math.floor(numYTerms), 1, mostTerms);
  }

  clone(): ClothoidSeriesRLEvaluator {
    return new ClothoidSeriesRLEvaluator(this.nominalLength1, this.constantDiv2LR, this.numXTerms, this.numYTerms);
  }

  scaleInPlace(scale: number): void {
    this.nominalLength1 *= scale;
    this.constantDiv2LR /= scale * scale;
  }

  isAlmostEqual(other: DirectSpiralEvaluator): boolean {
    return (
      other instanceof ClothoidSeriesRLEvaluator &&
      this.numXTerms === other.numXTerms &&
      this.numYTerms === other.numYTerms &&
      Geometry.isAlmostEqualNumber(this.constantDiv2LR, other.constantDiv2LR) &&
      Geometry.isSameCoordinate(this.nominalLength1, other.nominalLength1)
    );
  }

  evaluate(fraction: number, result: SpiralPlace): void {
    const { numXTerms, numYTerms } = this;
    result.x = this.fractionToXGo(fraction, numXTerms);
    result.y = this.fractionToYGo(fraction, numYTerms);
    result.dx = this.fractionToDXGo(fraction, numXTerms);
    result.dy = this.fractionToDYGo(fraction, numYTerms);
    result.ddx = this.fractionToDDXGo(fraction, numXTerms);
    result.ddy = this.fractionToDDYGo(fraction, numYTerms);
  }

  // The series by this many terms, and their derivatives by the fraction

  fractionToXGo(fraction: number, numTerms: number): number {
    return fraction * this.nominalLength1 * sumSeries(this.bearingAt(fraction), 0, Math.max(1, numTerms), 1);
  }
  fractionToYGo(fraction: number, numTerms: number): number {
    return fraction * this.nominalLength1 * sumSeries(this.bearingAt(fraction), 1, Math.max(1, numTerms), 3);
  }

  fractionToDXGo(fraction: number, numTerms: number): number {
    return this.nominalLength1 * sumSeries(this.bearingAt(fraction), 0, numTerms, 0);
  }
  fractionToDYGo(fraction: number, numTerms: number): number {
    return this.nominalLength1 * sumSeries(this.bearingAt(fraction), 1, numTerms, 0);
  }

  fractionToDDXGo(fraction: number, numTerms: number): number {
    return -this.turnAt(fraction) * this.fractionToDYGo(fraction, numTerms - 1);
  }
  fractionToDDYGo(fraction: number, numTerms: number): number {
    return this.turnAt(fraction) * this.fractionToDXGo(fraction, numTerms);
  }

  /** The third derivative, by the evaluator's own number of terms. */
  fractionToD3X(fraction: number): number {
    const numTerms = this.numXTerms - 1;
    const turn = this.turnAt(fraction);
    const turnChange = this.turnAt(1);
    return (
      -turnChange * this.fractionToDYGo(fraction, numTerms) - turn * turn * this.fractionToDXGo(fraction, numTerms)
    );
  }
  fractionToD3Y(fraction: number): number {
    const { numYTerms } = this;
    const turn = this.turnAt(fraction);
    const turnChange = this.turnAt(1);
    return (
      turnChange * this.fractionToDXGo(fraction, numYTerms) - turn * turn * this.fractionToDYGo(fraction, numYTerms - 1)
    );
  }

  private bearingAt(fraction: number): number {
    const distance = fraction * this.nominalLength1;
    return this.constantDiv2LR * distance * distance;
  }

  /** How fast the bearing changes with the fraction. */
  private turnAt(fraction: number): number {
    return 2 * this.constantDiv2LR * fraction * this.nominalLength1 * this.nominalLength1;
  }
}

/**
 * The first terms of the cosine series for power 0, of the sine series for power 1.
 * @param divisor of the first term when the series is to be integrated along the clothoid, else 0
 */
function sumSeries(angle: number, power: 0 | 1, numTerms: number, divisor: number): number {
  let term = power === 0 ? 1 : angle;
  let sum = 0;
  for (let i = 0; i < numTerms; i++) {
    sum += divisor === 0 ? term : term / (divisor + 4 * i);
    const factor = 2 * i + power;
    term *= -(angle * angle) / ((factor + 1) * (factor + 2));
  }
  return sum;
}

/** The cubic y = m x³, from x = 0 to some length along the axis. */
export class CubicEvaluator implements DirectSpiralEvaluator {
  private axisLength: number;
  private coefficient: number;

  constructor(axisLength: number, coefficient: number) {
    this.axisLength = axisLength;
    this.coefficient = coefficient;
  }

  clone(): CubicEvaluator {
    return new CubicEvaluator(this.axisLength, this.coefficient);
  }

  scaleInPlace(scale: number): void {
    this.axisLength *= scale;
    this.coefficient /= scale * scale;
  }

  isAlmostEqual(other: DirectSpiralEvaluator): boolean {
    return (
      other instanceof CubicEvaluator &&
      Geometry.isSameCoordinate(this.axisLength, other.axisLength) &&
      Geometry.isAlmostEqualNumber(this.coefficient, other.coefficient)
    );
  }

  evaluate(fraction: number, result: SpiralPlace): void {
    const { axisLength, coefficient } = this;
    const x = fraction * axisLength;
    result.x = x;
    result.y = coefficient * x * x * x;
    result.dx = axisLength;
    result.dy = 3 * coefficient * x * x * axisLength;
    result.ddx = 0;
    result.ddy = 6 * coefficient * x * axisLength * axisLength;
  }
}

/** The cubic y = x³ / 6RL, with x from the first two terms of the clothoid's series for the distance along it. */
export class MXCubicAlongArcEvaluator implements DirectSpiralEvaluator {
  private length: number;
  private radius: number;

  constructor(length: number, radius: number) {
    this.length = length;
    this.radius = radius;
  }

  clone(): MXCubicAlongArcEvaluator {
    return new MXCubicAlongArcEvaluator(this.length, this.radius);
  }

  scaleInPlace(scale: number): void {
    this.length *= scale;
    this.radius *= scale;
  }

  isAlmostEqual(other: DirectSpiralEvaluator): boolean {
    return (
      other instanceof MXCubicAlongArcEvaluator &&
      Geometry.isSameCoordinate(this.length, other.length) &&
      Geometry.isSameCoordinate(this.radius, other.radius)
    );
  }

  evaluate(fraction: number, result: SpiralPlace): void {
    const { length, radius } = this;
    const s = fraction * length;
    const a = 1 / (40 * radius * radius * length * length);
    const m = 1 / (6 * radius * length);
    const x = s * (1 - a * s ** 4);
    const dx = length * (1 - 5 * a * s ** 4);
    const ddx = -20 * a * s ** 3 * length * length;
    result.x = x;
    result.y = m * x * x * x;
    result.dx = dx;
    result.dy = 3 * m * x * x * dx;
    result.ddx = ddx;
    result.ddy = 3 * m * (2 * x * dx * dx + x * x * ddx);
  }
}
