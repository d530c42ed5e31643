/*
 * Checks knot vectors against small cases worked out by hand, and basis functions against
 * numerical differences. The knots here have no extra one at each end: a clamped vector repeats
 * its end value as often as the degree.
 */
import { describe, expect, test } from "vitest";
import { BSplineWrapMode, KnotVector } from "./KnotVector.ts";

/**
 * Five poles and two spans, 0 to 0.5 and 0.5 to 1, which start at indices 2 and 3.
 */
const cubic = new KnotVector([0, 0, 0, 0.5, 1, 1, 1], 3);

describe("uniform knots", () => {
  test.each([
    ["one span", KnotVector.createUniformClamped(4, 3, 0, 1), [0, 0, 0, 1, 1, 1]],
    ["clamped", KnotVector.createUniformClamped(5, 2, 0, 10), [0, 0, 10 / 3, 20 / 3, 10, 10]],
    ["wrapped", KnotVector.createUniformWrapped(4, 3, 0, 1), [-0.5, -0.25, 0, 0.25, 0.5, 0.75, 1, 1.25, 1.5]],
  ])("%s", (_, vector, expected) => {
    expect(Array.from(vector.knots)).toEqual(expected.map((knot) => expect.closeTo(knot, 12)));
  });
});

test("finds spans: beyond the ends too, and never one without length at the end", () => {
  // A knot belongs to the span on its right, so 0.5 gives 3. At 1 that span would have no length,
  // so the answer stays 3.
  expect([-1, 0, 0.5, 0.7, 1, 2].map((u) => cubic.knotToLeftKnotIndex(u))).toEqual([2, 2, 3, 3, 3, 3]);
  expect([0, 1, 2, 3, 5, 9].map((i) => cubic.getKnotMultiplicityAtIndex(i))).toEqual([3, 3, 3, 1, 3, 0]);
  expect(cubic.grevilleKnot(1)).toBeCloseTo(0.5 / 3);
});

test("normalizes, unless there is nothing to divide by", () => {
  // Has its own vector because normalize changes the knots in place: 4 becomes (4 - 2) / (6 - 2) =
  // 0.5.
  const vector = new KnotVector([2, 2, 2, 4, 6, 6, 6], 3);
  expect(vector.normalize()).toBe(true);
  expect(Array.from(vector.knots)).toEqual([0, 0, 0, 0.5, 1, 1, 1]);
  expect(new KnotVector([3, 3], 1).normalize()).toBe(false);
});

test("stored knots have one more at each end, which goes on with the period of wrapped ones", () => {
  const { OpenByAddingControlPoints: wrapped } = BSplineWrapMode;
  expect(KnotVector.copyKnots(cubic.knots, 3, true)).toEqual([0, 0, 0, 0, 0.5, 1, 1, 1, 1]);
  // The period is 1, so the added knots are 0.25 - 1 and 0.75 + 1.
  const knots = KnotVector.copyKnots(KnotVector.createUniformWrapped(4, 3, 0, 1).knots, 3, true, wrapped);
  expect([knots[0], knots.at(-1)]).toEqual([-0.75, 1.75]);
});

test("basis functions of all degrees add up to 1, and their derivatives agree with differences", () => {
  const h = 1e-5;
  for (let degree = 1; degree <= 6; degree++) {
    const vector = new KnotVector([...Array(degree).fill(0), 1, 1, 2.5, 4, ...Array(degree).fill(4.5)], degree);
    const evaluate = (u: number) => {
      const values = [0, 1, 2].map(() => new Float64Array(degree + 1));
      // The span is fixed by 3, not by u, so all three evaluations use the same polynomials, those
      // between 2.5 and 4.
      vector.evaluateBasisFunctions1(vector.knotToLeftKnotIndex(3), u, values[0], values[1], values[2]);
      return values;
    };
    const [f, df, ddf] = evaluate(3);
    const [before, dBefore] = evaluate(3 - h);
    const [after, dAfter] = evaluate(3 + h);
    expect(f.reduce((sum, value) => sum + value)).toBeCloseTo(1, 14);
    for (let i = 0; i <= degree; i++) {
      expect(df[i]).toBeCloseTo((after[i] - before[i]) / (2 * h), 7);
      // Differences of first derivatives divide rounding errors by h; second differences of the
      // values would divide them by h squared, too coarse for 7 digits.
      expect(ddf[i]).toBeCloseTo((dAfter[i] - dBefore[i]) / (2 * h), 7);
    }
  }
});
