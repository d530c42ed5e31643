/** How to choose the places on an ellipse where it is met by circular arcs. */
export const EllipticalArcSampleMethod = {
  /** At equal steps of the angle. */
  UniformParameter: 0,
  /** At equal steps of the curvature. */
  UniformCurvature: 1,
  /** At steps of the curvature that a callback chooses. */
  NonUniformCurvature: 2,
  /** As many as it takes to stay within a distance of the ellipse. */
  AdaptiveSubdivision: 3,
} as const;
export type EllipticalArcSampleMethod = (typeof EllipticalArcSampleMethod)[keyof typeof EllipticalArcSampleMethod];

/** Maps fractions from 0 to 1 to fractions from 0 to 1, growing. */
export type FractionMapper = (fraction: number) => number;

/** How to approximate an ellipse by circular arcs. */
export class EllipticalArcApproximationOptions {
  samplingMethod: EllipticalArcSampleMethod = EllipticalArcSampleMethod.AdaptiveSubdivision;
  /** For all methods but the adaptive one: the places in a full quadrant, both of its ends included. */
  numSamplesInQuadrant = 4;
  /** For the method that asks for it: more places at flat parts unless set. */
  curvatureFractionMapper: FractionMapper = (fraction) => fraction * fraction;
  /** For the adaptive method: the largest distance. 1/10000 of the larger radius unless set. */
  maxApproximationDistance?: number = undefined;
  /** Whether a full ellipse gives a path too, not a loop. */
  forcePath = false;

  static create(): EllipticalArcApproximationOptions {
    return new EllipticalArcApproximationOptions();
  }
}
