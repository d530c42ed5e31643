/*
 * Checks the root finders against polynomials whose roots are known, because they were multiplied
 * from them, and against random ones, where a root must give a value near zero. How much error is
 * allowed follows from the rounding of the coefficients rather than from one fixed number. Tables
 * cover multiple roots, vanishing leading coefficients and input that isn't finite. The last group
 * checks the helpers for improving, choosing and dividing, and the arithmetic of
 * `PowerPolynomial`. The random cases draw from one seeded generator in turn, so adding a draw
 * changes the cases after it.
 */
import { describe, expect, test } from "vitest";
import { GrowableFloat64Array } from "#geometry/numerics/GrowableFloat64Array.ts";
import { seededRandom } from "#geometry/testing/seededRandom.ts";
import { AnalyticRoots } from "./AnalyticRoots.ts";
import { Degree2PowerPolynomial } from "./Degree2PowerPolynomial.ts";
import { PowerPolynomial } from "./PowerPolynomial.ts";

/**
 * The functions can be taken out of the object because they refer to `AnalyticRoots` by name and
 * not through `this`.
 */
const { appendQuadraticRoots, appendCubicRoots, appendQuarticRoots } = AnalyticRoots;
const random = seededRandom(5);

const toArray = (values: GrowableFloat64Array) =>
  Array.from({ length: values.length }, (_, i) => values.atUncheckedIndex(i));

function toGrowable(values: readonly number[]): GrowableFloat64Array {
  const result = new GrowableFloat64Array();
  for (const value of values) result.push(value);
  return result;
}

/** All real roots, by the operation for the length of the list. */
function rootsOf(coffs: readonly number[]): number[] {
  const values = new GrowableFloat64Array();
  // Three coefficients pick the quadratic operation, five the quartic. Zeros at the end count too:
  // [4, 2, 0, 0, 0] is a linear equation given to the quartic operation.
  [appendQuadraticRoots, appendCubicRoots, appendQuarticRoots][coffs.length - 3](coffs, values);
  return toArray(values);
}

function multiply(p: readonly number[], q: readonly number[]): number[] {
  const product = new Array<number>(p.length + q.length - 1).fill(0);
  for (const [i, a] of p.entries()) for (const [j, b] of q.entries()) product[i + j] += a * b;
  return product;
}

/**
 * Multiplies one factor x - root after the other: the roots 1 and 2 give [2, -3, 1]. The leading
 * coefficient scales the whole list and leaves the roots in place.
 */
const fromRoots = (roots: readonly number[], lead = 1) =>
  roots.reduce((coffs, root) => multiply(coffs, [-root, 1]), [lead]);

/** How far the rounding of the coefficients can move a single root. */
function uncertainty(coffs: readonly number[], root: number): number {
  // The coefficients of the derivative: [1, 2, 3] becomes [0, 2, 6] and then [2, 6]. An error in
  // the value moves the root by that error divided by the slope, so the limit grows without bound
  // as two roots approach each other.
  const slope = PowerPolynomial.evaluate(coffs.map((c, i) => c * i).slice(1), root);
  return (3e-15 * PowerPolynomial.evaluate(coffs.map(Math.abs), Math.abs(root))) / Math.abs(slope);
}

describe("roots of polynomials", () => {
  test.each([
    ["quadratic", 2, 0],
    ["cubic", 3, 0],
    ["cubic with a complex pair", 1, 1],
    ["quartic", 4, 0],
    ["quartic with a complex pair", 2, 1],
    ["quartic with two complex pairs", 0, 2],
  ])("%s: finds the roots it was multiplied from, from 1e-6 to 1e8", (_, realCount, pairCount) => {
    for (let i = 0; i < 3000; i++) {
      // Sorted because the roots found come in increasing order and are compared by index.
      const expected = Array.from({ length: realCount }, () => random.signed()).sort((a, b) => a - b);
      let coffs = fromRoots(expected, random.signed());
      for (let k = 0; k < pairCount; k++) {
        const h = random.signed();
        // The pair is h ± vi, with v from a hundredth to a hundred times h in size. Its factor (x
        // - h)² + v² stays above zero for real x, so it must not add a root.
        const v = h * 10 ** random.between(-2, 2);
        coffs = multiply(coffs, [h * h + v * v, -2 * h, 1]);
      }
      // Has to wait until the complex pairs are multiplied in, since they change both the
      // coefficients and the slope at each root.
      const limits = expected.map((root) => uncertainty(coffs, root));
      // Roots that are closer than the coefficients can tell may merge or vanish.
      if (expected.some((root, k) => k > 0 && root - expected[k - 1] < 1e4 * (limits[k] + limits[k - 1]))) continue;
      const found = rootsOf(coffs);
      expect(found.length, `roots of ${coffs}, not ${expected}`).toBe(expected.length);
      for (const [k, root] of expected.entries()) {
        expect(Math.abs(found[k] - root), `root ${root} of ${coffs}`).toBeLessThanOrEqual(limits[k]);
      }
    }
  });

  test.each([2, 3, 4])("degree %d, any coefficients: the value at a root is only rounding noise", (degree) => {
    for (let i = 0; i < 20_000; i++) {
      // Nothing is known about the roots of these, so the test notices false roots but not missed
      // ones.
      const coffs = Array.from({ length: degree + 1 }, () => random.signed());
      for (const root of rootsOf(coffs)) {
        const noise = 1e-14 * PowerPolynomial.evaluate(coffs.map(Math.abs), Math.abs(root));
        if (Math.abs(PowerPolynomial.evaluate(coffs, root)) > noise) expect.fail(`${root} is no root of ${coffs}`);
      }
    }
  });

  test.each([
    ["double", [1, 1], [1]],
    ["double at zero", [0, 0], [0]],
    ["double and single", [-1, 4, 4], [-1, 4]],
    ["double of a decimal fraction", [0.1, 0.1, 0.3], [0.1, 0.3]],
    ["triple", [3, 3, 3], [3]],
    ["triple of a decimal fraction", [0.7, 0.7, 0.7], [0.7]],
    ["triple at zero", [0, 0, 0], [0]],
    ["two double ones", [-2, -2, 5, 5], [-2, 5]],
    ["triple and single", [0.1, 0.1, 0.1, 9], [0.1, 9]],
    ["fourfold", [1.1, 1.1, 1.1, 1.1], [1.1]],
    ["fourfold at zero", [0, 0, 0, 0], [0]],
    ["zero and far away", [0, 1e-5, 1e8], [0, 1e-5, 1e8]],
    ["evenly around zero", [-2, -1, 1, 2], [-2, -1, 1, 2]],
  ])("a multiple root counts once: %s", (_, roots, expected) => {
    const found = rootsOf(fromRoots(roots));
    expect(found.length, `${found}`).toBe(expected.length);
    // The tolerance is relative, so a root at zero has to be met exactly.
    for (const [i, root] of expected.entries())
      expect(Math.abs(found[i] - root)).toBeLessThanOrEqual(1e-5 * Math.abs(root));
  });

  // The slope at each root is the product of its distances to the other two, 3 gap² at the first.
  // Rounding therefore moves the roots by an amount that grows with 1 / gap²: the limit is 1e-10
  // for a gap of 1e-2 and 1e-6 for 1e-4.
  test("roots close together are told apart as far as the coefficients allow", () => {
    for (const gap of [1e-2, 1e-3, 1e-4]) {
      const roots = [1, 1 + gap, 1 + 3 * gap];
      for (const [i, root] of rootsOf(fromRoots(roots)).entries()) {
        expect(Math.abs(root - roots[i]), `gap ${gap}`).toBeLessThan(1e-14 / gap ** 2);
      }
    }
  });

  // With 1e-12 in front, the distance of a root decides: 4 + 2x + 1e-12 x² has a second root near
  // -2e12, which is dropped, while the roots ±1e6 of -1 + 1e-12 x² are kept.
  test.each([
    ["no real root", [1, 0, 1], []],
    ["no real root", [1, 0, 3, 0, 1], []],
    ["linear", [4, 2, 0], [-2]],
    ["linear", [4, 2, 0, 0, 0], [-2]],
    ["quadratic", [-4, 0, 1, 0, 0], [-2, 2]],
    ["cubic", [-8, 0, 0, 1, 0], [2]],
    ["a constant", [4, 0, 0, 0, 0], []],
    ["nothing", [0, 0, 0], []],
    ["noise in front", [4, 2, 1e-12], [-2]],
    ["small, but not noise", [-1, 0, 1e-12], [-1e6, 1e6]],
    ["small and large roots", [1, 1e8, 1], [-1e8, -1e-8]],
    ["not a number", [4, 2, 1, 0, Number.NaN], []],
    ["not a number", [Number.NaN, 2, 1, 1], []],
    ["infinite", [4, Number.POSITIVE_INFINITY, 1, 1], []],
    ["beyond what can be squared", [1e200, 1, 1e-200], []],
  ])("%s: %j", (_, coffs, expected) => {
    const found = rootsOf(coffs);
    expect(found.length, `${found}`).toBe(expected.length);
    // A quotient measures the relative error, the same for 1e-8 as for 1e8. It needs expected
    // roots other than zero.
    for (const [i, root] of expected.entries()) expect(found[i] / root).toBeCloseTo(1, 11);
  });

  test("solveQuadratic takes the highest power first", () => {
    // Taken in the opposite order, these coefficients would give 0.5 and 1.
    expect(Degree2PowerPolynomial.solveQuadratic(1, -3, 2)).toEqual([1, 2]);
    expect(Degree2PowerPolynomial.solveQuadratic(1, -2, 1)).toEqual([1]);
    expect(Degree2PowerPolynomial.solveQuadratic(1, 0, 1)).toBeUndefined();
  });
});

describe("improving and choosing roots", () => {
  // In the restricted case the first step from 1 leads to 2.5, past the neighbour at 1.1, so the 1
  // is put back. The 1.1 has no neighbour above it and moves on to 2.
  test.each([
    ["one root", [-2, 0, 1], [1.5], false, [Math.SQRT2]],
    ["two to the same", [-4, 0, 1], [1, 1.1], false, [2, 2]],
    ["none past its neighbour", [-4, 0, 1], [1, 1.1], true, [1, 2]],
    ["a level place stays", [-2, 0, 1], [0], false, [0]],
    ["not a number stays", [Number.NaN, 0, 1], [3], false, [3]],
  ])("Newton's method: %s", (_, coffs, start, isRestricted, expected) => {
    const roots = toGrowable(start);
    AnalyticRoots.improveRoots(coffs, coffs.length - 1, roots, isRestricted);
    for (const [i, root] of toArray(roots).entries()) expect(root).toBeCloseTo(expected[i], 14);
  });

  test("the entry farthest from the mean", () => {
    // The means are 4, 3 and 4. In the second list 1 and 5 are equally far from the mean, and the
    // first of them wins.
    const choose = (...values: number[]) => AnalyticRoots.mostDistantFromMean(toGrowable(values));
    expect([choose(1, 2, 3, 10), choose(3, 1, 5), choose(4, 4), choose()]).toEqual([10, 1, 4, 0]);
  });

  test("a division that would be too large writes the default", () => {
    const values = [0, 0, 0, 0];
    // The last two arguments are the default and the position: 0 / 0 is refused and writes 7 at
    // position 2.
    expect(AnalyticRoots.safeDivide(values, 0, 0, 7, 2)).toBe(false);
    expect(AnalyticRoots.safeDivide(values, 0, 3, 7, 1)).toBe(true);
    expect(AnalyticRoots.safeDivide(values, 1, 4, 7, 3)).toBe(true);
    expect(values).toEqual([0, 0, 7, 0.25]);
  });

  test("adding polynomials tells the degree that is left", () => {
    const coffs = [1, 2, 3];
    // The sum is written into the first list, so the next line starts from [1, 2, 0] and brings it
    // to zero, which has degree -1.
    expect(PowerPolynomial.accumulate(coffs, [0, 0, -3], 1)).toBe(1);
    expect(PowerPolynomial.accumulate(coffs, [1, 2], -1)).toBe(-1);
    expect(coffs).toEqual([0, 0, 0]);
    expect(PowerPolynomial.evaluate([1, 2, 3], 2)).toBe(17);
    expect(PowerPolynomial.degreeKnownEvaluate([1, 2, 3], -1, 2)).toBe(0);
  });
});
