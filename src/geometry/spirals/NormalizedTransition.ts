const { PI } = Math;

/**
 * How the curvature of a spiral changes on the way from its start at 0 to its end at 1. All laws reach half of the area, so
 * that a spiral turns by its length times the mean of its end curvatures, whatever its law. They go on beyond the ends.
 */
export abstract class NormalizedTransition {
  /** The part of the change that is done at u. */
  abstract fractionToCurvatureFraction(u: number): number;
  abstract fractionToCurvatureFractionDerivative(u: number): number;
  /** The integral of the part from 0 to u. */
  abstract fractionToArea(u: number): number;

  /** The law with a name: "clothoid", "bloss", "biquadratic", "sine" or "cosine". `undefined` for any other. */
  static findEvaluator(typeName: string): NormalizedTransition | undefined {
    return transitions.get(typeName);
  }
}

/** The curvature grows evenly. */
export class NormalizedClothoidTransition extends NormalizedTransition {
  fractionToCurvatureFraction(u: number): number {
    return u;
  }
  fractionToCurvatureFractionDerivative(_u: number): number {
    return 1;
  }
  fractionToArea(u: number): number {
    return 0.5 * u * u;
  }
}

// The others begin and end without a jerk.

export class NormalizedBlossTransition extends NormalizedTransition {
  fractionToCurvatureFraction(u: number): number {
    return u * u * (3 - 2 * u);
  }
  fractionToCurvatureFractionDerivative(u: number): number {
    return 6 * u * (1 - u);
  }
  fractionToArea(u: number): number {
    return u * u * u * (1 - 0.5 * u);
  }
}

export class NormalizedBiQuadraticTransition extends NormalizedTransition {
  fractionToCurvatureFraction(u: number): number {
    return u <= 0.5 ? 2 * u * u : 1 - 2 * (1 - u) * (1 - u);
  }
  fractionToCurvatureFractionDerivative(u: number): number {
    return u <= 0.5 ? 4 * u : 4 * (1 - u);
  }
  fractionToArea(u: number): number {
    const v = 1 - u;
    return u <= 0.5 ? (2 * u * u * u) / 3 : 0.5 - v + (2 * v * v * v) / 3;
  }
}

export class NormalizedSineTransition extends NormalizedTransition {
  fractionToCurvatureFraction(u: number): number {
    return u - Math.sin(2 * PI * u) / (2 * PI);
  }
  fractionToCurvatureFractionDerivative(u: number): number {
    return 1 - Math.cos(2 * PI * u);
  }
  fractionToArea(u: number): number {
    return 0.5 * u * u + (Math.cos(2 * PI * u) - 1) / (4 * PI * PI);
  }
}

export class NormalizedCosineTransition extends NormalizedTransition {
  fractionToCurvatureFraction(u: number): number {
    return 0.5 * (1 - Math.cos(PI * u));
  }
  fractionToCurvatureFractionDerivative(u: number): number {
    return 0.5 * PI * Math.sin(PI * u);
  }
  fractionToArea(u: number): number {
    return 0.5 * u - Math.sin(PI * u) / (2 * PI);
  }
}

const transitions: ReadonlyMap<string, NormalizedTransition> = new Map([
  ["clothoid", new NormalizedClothoidTransition()],
  ["bloss", new NormalizedBlossTransition()],
  ["biquadratic", new NormalizedBiQuadraticTransition()],
  ["sine", new NormalizedSineTransition()],
  ["cosine", new NormalizedCosineTransition()],
]);
