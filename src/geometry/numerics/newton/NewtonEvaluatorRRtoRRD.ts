import { Plane3dByOriginAndVectors } from "#geometry/planes/Plane3dByOriginAndVectors.ts";

/** A map from the plane to the plane whose zeros are wanted, with its derivatives. Only x and y take part. */
export abstract class NewtonEvaluatorRRtoRRD {
  /** The value as the origin, and its derivatives by u and v as the vectors. Evaluations refill it. */
  readonly currentF: Plane3dByOriginAndVectors = Plane3dByOriginAndVectors.createXYPlane();

  /** Fills `currentF` at (u, v); false where there is no value. */
  abstract evaluate(u: number, v: number): boolean;
}
