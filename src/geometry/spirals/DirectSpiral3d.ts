import type { GeometryQuery } from "#geometry/curves/GeometryQuery.ts";
import { Geometry } from "#geometry/foundation/Geometry.ts";
import type { Segment1d } from "#geometry/foundation/Segment1d.ts";
import type { Transform } from "#geometry/matrices/Transform.ts";
import { Quadrature } from "#geometry/numerics/Quadrature.ts";
import {
  ClothoidSeriesRLEvaluator,
  CubicEvaluator,
  type DirectSpiralEvaluator,
  MXCubicAlongArcEvaluator,
} from "./DirectSpiralEvaluator.ts";
import type { TransitionConditionalProperties } from "./TransitionConditionalProperties.ts";
import { type SpiralPlace, TransitionSpiral3d } from "./TransitionSpiral3d.ts";

/** Spirals of national standards, and the clothoid's series when none of these is named. */
export type DirectSpiralType = "Czech" | "Italian" | "MXCubicAlongArc" | "PolishCubic" | "AustralianRailCorp";

/**
 * A spiral by formulas for x and y, as national standards define it: from a straight start to an end of a given radius. Its
 * length is nominal, and its fractions need not be proportional to distance.
 */
export class DirectSpiral3d extends TransitionSpiral3d {
  readonly evaluator: DirectSpiralEvaluator;
  private _nominalL1: number;
  private _nominalR1: number;

  /** Adopts the objects without copying. */
  constructor(
    localToWorld: Transform,
    spiralType: string | undefined,
    originalProperties: TransitionConditionalProperties | undefined,
    nominalL1: number,
    nominalR1: number,
    activeFractionInterval: Segment1d | undefined,
    evaluator: DirectSpiralEvaluator,
  ) {
    super(spiralType, localToWorld, activeFractionInterval, originalProperties);
    this._nominalL1 = nominalL1;
    this._nominalR1 = nominalR1;
    this.evaluator = evaluator;
  }

  get nominalL1(): number {
    return this._nominalL1;
  }
  get nominalR1(): number {
    return this._nominalR1;
  }

  /** A clothoid by this many terms of its series. `undefined` unless length and radius are numbers other than 0. */
  static createTruncatedClothoid(
    spiralType: string,
    localToWorld: Transform,
    numXTerm: number,
    numYTerm: number,
    originalProperties: TransitionConditionalProperties | undefined,
    nominalL1: number,
    nominalR1: number,
    activeInterval?: Segment1d,
  ): DirectSpiral3d | undefined {
    if (!isDesign(nominalL1, nominalR1)) return undefined;
    const evaluator = new ClothoidSeriesRLEvaluator(nominalL1, 1 / (2 * nominalL1 * nominalR1), numXTerm, numYTerm);
    return new DirectSpiral3d(
      localToWorld.clone(),
      spiralType,
      originalProperties,
      nominalL1,
      nominalR1,
      activeInterval?.clone(),
      evaluator,
    );
  }

  /** A spiral of a national standard. `undefined` when it can't turn to such a radius on this length. */
  static createFromLengthAndRadius(
    spiralType: DirectSpiralType,
    localToWorld: Transform,
    nominalL1: number,
    nominalR1: number,
    activeInterval?: Segment1d,
  ): DirectSpiral3d | undefined {
    // Files may name any type, "toString" too.
    const isKnown = Object.hasOwn(evaluators, spiralType) && isDesign(nominalL1, nominalR1);
    const evaluator = isKnown ? evaluators[spiralType](nominalL1, nominalR1) : undefined;
    return (
      evaluator &&
      new DirectSpiral3d(
        localToWorld.clone(),
        spiralType,
        undefined,
        nominalL1,
        nominalR1,
        activeInterval?.clone(),
        evaluator,
      )
    );
  }

  /** A cubic whose length is that along its axis. */
  static createCzechCubic(
    localToWorld: Transform,
    nominalLx: number,
    nominalR1: number,
    activeInterval?: Segment1d,
  ): DirectSpiral3d | undefined {
    return DirectSpiral3d.createFromLengthAndRadius("Czech", localToWorld, nominalLx, nominalR1, activeInterval);
  }

  /** The same cubic with the length along the curve. */
  static createItalian(
    localToWorld: Transform,
    nominalL1: number,
    nominalR1: number,
    activeInterval?: Segment1d,
  ): DirectSpiral3d | undefined {
    return DirectSpiral3d.createFromLengthAndRadius("Italian", localToWorld, nominalL1, nominalR1, activeInterval);
  }

  static createMXCubicAlongArc(
    localToWorld: Transform,
    nominalL1: number,
    nominalR1: number,
    activeInterval?: Segment1d,
  ): DirectSpiral3d | undefined {
    return DirectSpiral3d.createFromLengthAndRadius(
      "MXCubicAlongArc",
      localToWorld,
      nominalL1,
      nominalR1,
      activeInterval,
    );
  }

  /** The cubic y = x³ / 6RL with the length along the curve. */
  static createPolishCubic(
    localToWorld: Transform,
    nominalL1: number,
    nominalR1: number,
    activeInterval?: Segment1d,
  ): DirectSpiral3d | undefined {
    return DirectSpiral3d.createFromLengthAndRadius("PolishCubic", localToWorld, nominalL1, nominalR1, activeInterval);
  }

  /** The cubic that has exactly the radius at its end, with the length along the curve. */
  static createAustralianRail(
    localToWorld: Transform,
    nominalL1: number,
    nominalR1: number,
    activeInterval?: Segment1d,
  ): DirectSpiral3d | undefined {
    return DirectSpiral3d.createFromLengthAndRadius(
      "AustralianRailCorp",
      localToWorld,
      nominalL1,
      nominalR1,
      activeInterval,
    );
  }

  clone(): DirectSpiral3d {
    return new DirectSpiral3d(
      this.localToWorld.clone(),
      this.spiralType,
      this.designProperties?.clone(),
      this._nominalL1,
      this._nominalR1,
      this.activeFractionInterval.clone(),
      this.evaluator.clone(),
    );
  }

  isAlmostEqual(other: GeometryQuery): boolean {
    return (
      other instanceof DirectSpiral3d &&
      Geometry.isSameCoordinate(this._nominalL1, other._nominalL1) &&
      Geometry.isSameCoordinate(this._nominalR1, other._nominalR1) &&
      this.localToWorld.isAlmostEqual(other.localToWorld) &&
      this.activeFractionInterval.isAlmostEqual(other.activeFractionInterval) &&
      this.evaluator.isAlmostEqual(other.evaluator)
    );
  }

  protected evaluatePoint(globalFraction: number, result: SpiralPlace): void {
    this.evaluator.evaluate(globalFraction, result);
  }

  protected evaluateDerivatives(globalFraction: number, result: SpiralPlace): void {
    this.evaluator.evaluate(globalFraction, result);
  }

  protected scaleDesign(scale: number): void {
    this._nominalL1 *= scale;
    this._nominalR1 *= scale;
    this.evaluator.scaleInPlace(scale);
  }
}

function isDesign(length: number, radius: number): boolean {
  return Number.isFinite(length) && Number.isFinite(radius) && length * radius !== 0;
}

const evaluators: Readonly<
  Record<DirectSpiralType, (length: number, radius: number) => DirectSpiralEvaluator | undefined>
> = {
  Czech: createCzechCubic,
  Italian: (length, radius) =>
    solveAxisLength(
      length,
      (axisLength) => createCzechCubic(axisLength, radius) && czechCoefficient(axisLength, radius),
    ),
  MXCubicAlongArc: (length, radius) => new MXCubicAlongArcEvaluator(length, radius),
  PolishCubic: (length, radius) => solveAxisLength(length, () => 1 / (6 * radius * length)),
  AustralianRailCorp: (length, radius) =>
    solveAxisLength(length, (axisLength) => {
      const slope = findEndSlope(axisLength / Math.abs(radius));
      return slope && (Math.sign(axisLength * radius) * slope) / (3 * axisLength * axisLength);
    }),
};

function createCzechCubic(axisLength: number, radius: number): CubicEvaluator | undefined {
  const coefficient = czechCoefficient(axisLength, radius);
  return coefficient === undefined ? undefined : new CubicEvaluator(axisLength, coefficient);
}

/** A little above the 1 / 6RL of the clothoid's first term, to make up for the others. */
function czechCoefficient(axisLength: number, radius: number): number | undefined {
  const square = 4 * radius * radius - axisLength * axisLength;
  if (!(square > 0)) return undefined;
  return (2 * Math.abs(radius)) / Math.sqrt(square) / (6 * radius * axisLength);
}

/** The slope of a cubic at its end, where its radius is that many times smaller than its length along the axis. */
function findEndSlope(ratio: number): number | undefined {
  const size = Math.abs(ratio);
  const ratioAt = (slope: number) => (2 * slope) / (1 + slope * slope) ** 1.5;
  // Steeper cubics get straighter again.
  let low = 0;
  let high = Math.SQRT1_2;
  if (size > ratioAt(high)) return undefined;
  for (let i = 0; i < 60; i++) {
    const middle = 0.5 * (low + high);
    if (ratioAt(middle) < size) low = middle;
    else high = middle;
  }
  return 0.5 * (low + high);
}

/** The cubic that is so long along the curve, from its coefficient for each length along the axis. */
function solveAxisLength(
  length: number,
  findCoefficient: (axisLength: number) => number | undefined,
): CubicEvaluator | undefined {
  const measure = (axisLength: number, coefficient: number) => {
    const slopeAtEnd = 3 * coefficient * axisLength * axisLength;
    const speed = (u: number) => Math.hypot(1, slopeAtEnd * u * u);
    return axisLength * Quadrature.doGaussIntegral(0, 1, speed, 8);
  };
  // The axis is a little shorter than the curve, which is what is missing in each step.
  let axisLength = length;
  for (let i = 0; i < 200; i++) {
    const coefficient = findCoefficient(axisLength);
    if (coefficient === undefined || !Number.isFinite(coefficient)) {
      axisLength *= 0.9;
      if (Math.abs(axisLength) < 1e-3 * Math.abs(length)) return undefined;
      continue;
    }
    const missing = length - measure(axisLength, coefficient);
    if (Math.abs(missing) <= 1e-14 * Math.abs(length)) return new CubicEvaluator(axisLength, coefficient);
    axisLength += 0.7 * missing;
  }
  return undefined;
}
