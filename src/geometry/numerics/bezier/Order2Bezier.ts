import { Geometry } from "#geometry/foundation/Geometry.ts";

export const Order2Bezier = {
  /** Where the linear function with value a0 at 0 and a1 at 1 vanishes; no value when there is no single place. */
  solveCoffs(a0: number, a1: number): number | undefined {
    return Geometry.conditionalDivideFraction(a0, a0 - a1);
  },
};
