/*
 * Runs both Newton iterators on functions with known zeros and on some where the search has to
 * give up. Small evaluators supply the values through `currentF`, and the tests look at the result
 * of the run, the final parameters and, for one parameter, the number of evaluations.
 */
import { describe, expect, test } from "vitest";
import { seededRandom } from "#geometry/testing/seededRandom.ts";
import { Newton1dUnboundedApproximateDerivative } from "./Newton1dUnboundedApproximateDerivative.ts";
import { Newton2dUnboundedWithDerivative } from "./Newton2dUnboundedWithDerivative.ts";
import { NewtonEvaluatorRRtoRRD } from "./NewtonEvaluatorRRtoRRD.ts";
import { NewtonEvaluatorRtoR } from "./NewtonEvaluatorRtoR.ts";

class FunctionOfX extends NewtonEvaluatorRtoR {
  calls = 0;
  private readonly f: (x: number) => number | undefined;

  constructor(f: (x: number) => number | undefined) {
    super();
    this.f = f;
  }

  override evaluate(x: number): boolean {
    this.calls++;
    const value = this.f(x);
    // Without a value this holds 0, which would pass for a zero, so the iterator has to go by the
    // returned false.
    this.currentF = value ?? 0;
    return value !== undefined;
  }
}

describe("one parameter", () => {
  // Columns are the name, the function, the start and the zero, with undefined where the run has
  // to fail.
  test.each<[string, (x: number) => number | undefined, number, number | undefined]>([
    ["square root of 2", (x) => x * x - 2, 1, Math.SQRT2],
    ["already there", (x) => x, 0, 0],
    ["far beyond 0 to 1", (x) => Math.cbrt(x) - 100, 0.5, 1e6],
    ["a double root", (x) => (x - 0.3) ** 2, 1, 0.3],
    ["a level place", (x) => x * x + 1, 0, undefined],
    ["no root", () => 1, 0.5, undefined],
    ["no root, but slopes", (x) => Math.exp(x), 0, undefined],
    ["no value", (x) => (x < 2 ? undefined : x - 3), 0, undefined],
    ["not a number", () => Number.NaN, 0, undefined],
  ])("%s", (_, f, seed, expected) => {
    const evaluator = new FunctionOfX(f);
    const newton = new Newton1dUnboundedApproximateDerivative(evaluator);
    newton.setX(seed);
    expect(newton.runIterations()).toBe(expected !== undefined);
    // The tolerance grows with the zero: about 0.01 at 1e6, but 1.3e-8 at 0.3.
    if (expected !== undefined) expect(Math.abs(newton.getX() - expected)).toBeLessThan(1e-8 * (1 + expected));
    // Up to 50 steps by default, with at most two evaluations in a step.
    expect(evaluator.calls).toBeLessThanOrEqual(100);
  });
});

/** Where the curves y = sin(x) + offset and x = cos(y) meet. */
class TwoWaves extends NewtonEvaluatorRRtoRRD {
  offset = 0;

  override evaluate(u: number, v: number): boolean {
    // The z of 5, here and in the vectors, must have no effect, since the step is made from x and
    // y alone.
    this.currentF.origin.set(v - Math.sin(u) - this.offset, u - Math.cos(v), 5);
    this.currentF.vectorU.set(-Math.cos(u), 1, 5);
    this.currentF.vectorV.set(1, Math.sin(v), 5);
    return Number.isFinite(u + v);
  }
}

/**
 * Leaves the vectors as they are: at first the x and y axes, which are the exact derivatives of
 * this map.
 */
class Affine extends NewtonEvaluatorRRtoRRD {
  override evaluate(u: number, v: number): boolean {
    this.currentF.origin.set(u - 0.3, v - 0.7, 0);
    return true;
  }
}

describe("two parameters", () => {
  test("one iterator finds the zeros of many runs", () => {
    const random = seededRandom(2);
    const waves = new TwoWaves();
    const newton = new Newton2dUnboundedWithDerivative(waves, 100);
    let found = 0;
    for (let i = 0; i < 500; i++) {
      waves.offset = random.between(-0.5, 0.5);
      newton.setUV(random.between(0, 1), random.between(0, 1));
      // Some starts may fail to converge. They are skipped here, and the count at the end limits
      // how many there can be.
      if (!newton.runIterations()) continue;
      found++;
      expect(newton.getU()).toBeCloseTo(Math.cos(newton.getV()), 12);
      expect(newton.getV()).toBeCloseTo(Math.sin(newton.getU()) + waves.offset, 12);
    }
    expect(found).toBeGreaterThan(450);
  });

  test("a linear map takes one step, and a singular one none", () => {
    const affine = new Affine();
    // The first step lands on the zero up to rounding, and the next one is small enough to end the
    // run.
    const newton = new Newton2dUnboundedWithDerivative(affine, 3);
    newton.setUV(1e6, -55);
    expect(newton.runIterations()).toBe(true);
    expect([newton.getU(), newton.getV()]).toEqual([0.3, 0.7].map((x) => expect.closeTo(x, 9)));
    // Equal vectors make the system singular. The value at (1, 1) is not zero, so the solver is
    // reached and fails before the parameters move.
    affine.currentF.vectorV.setFrom(affine.currentF.vectorU);
    newton.setUV(1, 1);
    expect(newton.runIterations()).toBe(false);
    expect([newton.getU(), newton.getV()]).toEqual([1, 1]);
  });
});
