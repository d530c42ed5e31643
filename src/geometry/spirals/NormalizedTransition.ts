/**
 * How the curvature of a spiral changes on the way from its start at 0 to its end at 1. All laws reach half of the area, so
 * that a spiral turns by its length times the mean of its end curvatures, whatever its law. They go on beyond the ends.
 */
export interface NormalizedTransition {
  /** The name under which spirals with this law are stored. */
  readonly typeName: IntegratedSpiralType;
  /** The part of the change that is done at u. */
  fractionToCurvatureFraction(u: number): number;
  fractionToCurvatureFractionDerivative(u: number): number;
  /** The integral of the part from 0 to u. */
  fractionToArea(u: number): number;
}

export type IntegratedSpiralType = "clothoid" | "bloss" | "biquadratic" | "sine" | "cosine";

const { PI } = Math;

/** The curvature grows evenly. */
const clothoid: NormalizedTransition = {
  typeName: "clothoid",
  fractionToCurvatureFraction: (u) => u,
  fractionToCurvatureFractionDerivative: () => 1,
  fractionToArea: (u) => 0.5 * u * u,
};

// The others begin and end without a jerk.

const bloss: NormalizedTransition = {
  typeName: "bloss",
  fractionToCurvatureFraction: (u) => u * u * (3 - 2 * u),
  fractionToCurvatureFractionDerivative: (u) => 6 * u * (1 - u),
  fractionToArea: (u) => u * u * u * (1 - 0.5 * u),
};

const biquadratic: NormalizedTransition = {
  typeName: "biquadratic",
  fractionToCurvatureFraction: (u) => (u <= 0.5 ? 2 * u * u : 1 - 2 * (1 - u) * (1 - u)),
  fractionToCurvatureFractionDerivative: (u) => (u <= 0.5 ? 4 * u : 4 * (1 - u)),
  fractionToArea: (u) => {
    const v = 1 - u;
    return u <= 0.5 ? (2 * u * u * u) / 3 : 0.5 - v + (2 * v * v * v) / 3;
  },
};

const sine: NormalizedTransition = {
  typeName: "sine",
  fractionToCurvatureFraction: (u) => u - Math.sin(2 * PI * u) / (2 * PI),
  fractionToCurvatureFractionDerivative: (u) => 1 - Math.cos(2 * PI * u),
  fractionToArea: (u) => 0.5 * u * u + (Math.cos(2 * PI * u) - 1) / (4 * PI * PI),
};

const cosine: NormalizedTransition = {
  typeName: "cosine",
  fractionToCurvatureFraction: (u) => 0.5 * (1 - Math.cos(PI * u)),
  fractionToCurvatureFractionDerivative: (u) => 0.5 * PI * Math.sin(PI * u),
  fractionToArea: (u) => 0.5 * u - Math.sin(PI * u) / (2 * PI),
};

const transitions = new Map<string, NormalizedTransition>(
  [clothoid, bloss, biquadratic, sine, cosine].map((transition) => [transition.typeName, transition]),
);

/** The law with a name; `undefined` for any other. */
export function findEvaluator(typeName: string): NormalizedTransition | undefined {
  return transitions.get(typeName);
}
