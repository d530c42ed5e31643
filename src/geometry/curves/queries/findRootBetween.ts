import { Geometry } from "#geometry/foundation/Geometry.ts";
import type { NewtonEvaluatorRtoR } from "#geometry/numerics/newton/NewtonEvaluatorRtoR.ts";

/**
 * Where a function vanishes between two places at which it has values of opposite sign: by false position, whose steps
 * can't leave the interval. `undefined` when the function has no value on the way.
 */
export function findRootBetween(
  evaluator: NewtonEvaluatorRtoR,
  a: number,
  functionA: number,
  b: number,
  functionB: number,
): number | undefined {
  let [xA, fA, xB, fB] = [a, functionA, b, functionB];
  const tolerance = 1e-15 * Math.max(1, Math.abs(a), Math.abs(b));
  let lastSide = 0;
  let x = a;
  for (let i = 0; i < 100 && Math.abs(xB - xA) > tolerance; i++) {
    // Every fourth step halves the interval: false position alone crawls at multiple zeros.
    x =
      i % 4 === 3
        ? 0.5 * (xA + xB)
        : Geometry.clamp((xA * fB - xB * fA) / (fB - fA), Math.min(xA, xB), Math.max(xA, xB));
    if (!evaluator.evaluate(x)) return undefined;
    const value = evaluator.currentF;
    if (value === 0) return x;
    const side = value * fB > 0 ? 1 : -1;
    const previous = side > 0 ? xB : xA;
    if (side > 0) {
      xB = x;
      fB = value;
      // An end that stays twice counts half, or it would stay for ever.
      if (lastSide === side) fA *= 0.5;
    } else {
      xA = x;
      fA = value;
      if (lastSide === side) fB *= 0.5;
    }
    if (Math.abs(x - previous) <= tolerance) return x;
    lastSide = side;
  }
  return x;
}
