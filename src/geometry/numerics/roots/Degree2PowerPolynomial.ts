import { GrowableFloat64Array } from "#geometry/numerics/GrowableFloat64Array.ts";
import { AnalyticRoots } from "./AnalyticRoots.ts";

export const Degree2PowerPolynomial = {
  /**
   * The real roots of a x² + b x + c in increasing order, a double one once; no value when there are none. Without a
   * square term this is the root of the linear equation.
   */
  solveQuadratic(a: number, b: number, c: number): number[] | undefined {
    const roots = new GrowableFloat64Array(2);
    AnalyticRoots.appendQuadraticRoots([c, b, a], roots);
    return roots.length === 0 ? undefined : Array.from({ length: roots.length }, (_, i) => roots.atUncheckedIndex(i));
  },
};
