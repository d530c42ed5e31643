/*
 * Checks the Bezier classes and the coefficient algebra against independent calculations, mainly
 * repeated interpolation at random parameters. The random tests share one generator, so the
 * numbers that a test gets depend on the draws before it. Small fixed tables cover what random
 * input hardly hits: double roots, roots at the ends, output arrays of the wrong length and
 * degenerate linear equations.
 */
import { describe, expect, test } from "vitest";
import { Degree4PowerPolynomial } from "#geometry/numerics/roots/Degree4PowerPolynomial.ts";
import { seededRandom } from "#geometry/testing/seededRandom.ts";
import { BezierPolynomialAlgebra } from "./BezierPolynomialAlgebra.ts";
import { Order2Bezier } from "./Order2Bezier.ts";
import { Order3Bezier } from "./Order3Bezier.ts";
import { Order5Bezier } from "./Order5Bezier.ts";
import { PascalCoefficients } from "./PascalCoefficients.ts";
import { UnivariateBezier } from "./UnivariateBezier.ts";

const random = seededRandom(8);
const randomCoffs = (count: number) => Array.from({ length: count }, () => random.between(-1, 1));

/** The value by repeated interpolation (de Casteljau), which needs no binomial coefficients. */
function valueAt(coffs: ArrayLike<number>, u: number): number {
  let row = Array.from(coffs);
  // In the callback `row` is still the longer row, and `next` is the entry after `row[i]`. At 0.5
  // the row 0, 0, 4 shrinks to 0, 2 and then to 1.
  while (row.length > 1) row = row.slice(1).map((next, i) => row[i] + u * (next - row[i]));
  return row[0];
}

/**
 * Interpolates the differences of neighbours times the degree. It needs at least two coefficients:
 * with one there are no differences, and the result would be undefined.
 */
function derivativeAt(coffs: ArrayLike<number>, u: number): number {
  const degree = coffs.length - 1;
  return valueAt(
    Array.from({ length: degree }, (_, i) => degree * (coffs[i + 1] - coffs[i])),
    u,
  );
}

/**
 * The coefficients are copied, so deflating or adding to the polynomial leaves the source array as
 * it was.
 */
const fromCoffs = (coffs: readonly number[]) => UnivariateBezier.createArraySubset(coffs, 0, coffs.length);

describe("UnivariateBezier", () => {
  test("sums of control points agree with repeated interpolation, for every order and beyond 0 to 1", () => {
    const result = new Float64Array(2);
    for (let order = 1; order <= 12; order++) {
      const bezier = new UnivariateBezier(order);
      // Two numbers per control point, x before y, so the odd places picked out below are the y
      // coordinates.
      const polygon = randomCoffs(2 * order);
      const ys = polygon.filter((_, i) => i % 2 === 1);
      for (const u of [0, 1, 0.3, 0.9, -0.2, 1.1]) {
        // Identity, not equality: a buffer that is long enough has to come back itself.
        expect(bezier.sumBasisFunctions(u, polygon, 2, result)).toBe(result);
        expect(result[1]).toBeCloseTo(valueAt(ys, u), 10);
        // The basis functions sum up to 1 at any u, also outside 0 to 1, where some of them are
        // negative.
        expect(bezier.basisFunctions(u).reduce((sum, b) => sum + b, 0)).toBeCloseTo(1, 10);
        // A single coefficient is a constant, for which `derivativeAt` has no differences to work
        // with.
        if (order === 1) continue;
        expect(bezier.sumBasisFunctionDerivatives(u, polygon, 2)[1]).toBeCloseTo(derivativeAt(ys, u), 8);
      }
    }
  });

  test("products have the product of the values", () => {
    for (let i = 0; i < 200; i++) {
      const [a, b] = [randomCoffs(random.integer(1, 6)), randomCoffs(random.integer(1, 6))];
      const [u, scale] = [random.next(), random.between(-3, 3)];
      const expected = valueAt(a, u) * valueAt(b, u);
      expect(valueAt(UnivariateBezier.createProduct(fromCoffs(a), fromCoffs(b)).coffs, u)).toBeCloseTo(expected, 13);

      // All coefficients 1 make the constant 1. Starting from it shows that the product is added
      // to what is there, hence the 1 in the expected value.
      const sum = new Float64Array(a.length + b.length - 1).fill(1);
      BezierPolynomialAlgebra.accumulateProduct(sum, a, b, scale);
      expect(valueAt(sum, u)).toBeCloseTo(1 + scale * expected, 13);

      // A square of m coefficients has 2 m - 1 of them, the one order that the method accepts.
      const square = fromCoffs(new Array<number>(2 * a.length - 1).fill(1));
      expect(square.addSquaredSquaredBezier(a, scale)).toBe(true);
      expect(valueAt(square.coffs, u)).toBeCloseTo(1 + scale * valueAt(a, u) ** 2, 13);

      if (a.length === 1) continue;
      // The differences of a have one entry less than a, so the product is one shorter than above.
      // The scale a.length - 1 is the degree, which turns plain differences into the derivative.
      const withDerivative = new Float64Array(a.length + b.length - 2);
      BezierPolynomialAlgebra.accumulateProductWithDifferences(withDerivative, a, b, a.length - 1);
      expect(valueAt(withDerivative, u)).toBeCloseTo(derivativeAt(a, u) * valueAt(b, u), 12);
    }
  });

  test("deflating divides out a root at either end, and copies keep or drop the spare room", () => {
    for (let order = 1; order <= 6; order++) {
      const coffs = randomCoffs(order);
      // The coefficients 0, 1 stand for u and 1, 0 for 1 - u. Multiplying by one of them creates
      // the zero end coefficient that the matching deflation requires.
      for (const [factor, side] of [
        [[0, 1], "deflateLeft"],
        [[1, 0], "deflateRight"],
      ] as const) {
        const product = UnivariateBezier.createProduct(fromCoffs(coffs), fromCoffs(factor));
        product[side]();
        expect(product.order).toBe(order);
        // Deflating lowers the order but keeps the array, so one leftover entry lies behind those
        // compared here. A plain clone copies it too, a compressed one doesn't.
        for (const [i, c] of coffs.entries()) expect(product.coffs[i]).toBeCloseTo(c, 14);
        expect([product.clone().coffs.length, product.clone(true).coffs.length]).toEqual([order + 1, order]);
      }
    }
  });

  test("an order that doesn't fit changes nothing", () => {
    // Two coefficients squared need order 3, and this has order 4.
    const bezier = fromCoffs([1, 2, 3, 4]);
    expect(bezier.addSquaredSquaredBezier([1, 1], 1)).toBe(false);
    // Two places fit none of the calls below: both products need three, the difference of two
    // blocks one, and the sum over three blocks three.
    const output = [7, 7];
    BezierPolynomialAlgebra.accumulateProduct(output, [1, 1], [1, 1]);
    BezierPolynomialAlgebra.accumulateProductWithDifferences(output, [1, 1], [1, 1, 1]);
    BezierPolynomialAlgebra.componentDifference(output, [1, 2, 3, 4], 2, 2, 0);
    BezierPolynomialAlgebra.scaledComponentSum(output, [1, 2, 3], 1, 3, 0, 1, 0, 1);
    expect([...bezier.coffs, ...output]).toEqual([1, 2, 3, 4, 7, 7]);
  });

  test("components of packed control points", () => {
    const output = [0, 0];
    // Twice the first component minus the second: 2 · 1 - 2 = 0 and 2 · 3 - 4 = 2.
    BezierPolynomialAlgebra.scaledComponentSum(output, [1, 2, 3, 4], 2, 2, 0, 2, 1, -1);
    expect(output).toEqual([0, 2]);
    // The second components are 10, 20, 40, and three blocks give two differences.
    BezierPolynomialAlgebra.componentDifference(output, [0, 10, 1, 20, 3, 40], 2, 3, 1);
    expect(output).toEqual([10, 20]);
  });
});

describe("fixed orders", () => {
  test("a quartic agrees with the general form, and with the power form that it was made from", () => {
    const general = new UnivariateBezier(5);
    for (let i = 0; i < 200; i++) {
      const [c0, c1, c2, c3, c4] = randomCoffs(5);
      const power = new Degree4PowerPolynomial(c0, c1, c2, c3, c4);
      const quartic = Order5Bezier.createFromDegree4PowerPolynomial(power);
      const u = random.between(-0.5, 1.5);
      expect(quartic.evaluate(u)).toBeCloseTo(power.evaluate(u), 12);
      const polygon = randomCoffs(15);
      for (const [k, b] of quartic.basisFunctions(u).entries()) expect(b).toBeCloseTo(general.basisFunctions(u)[k], 13);
      // Both classes take the same arguments here, so one callback collects three coordinates and
      // three derivatives from either.
      const points = [quartic, general].map((bezier) => [
        ...bezier.sumBasisFunctions(u, polygon, 3),
        ...bezier.sumBasisFunctionDerivatives(u, polygon, 3),
      ]);
      for (const [k, x] of points[0].entries()) expect(x).toBeCloseTo(points[1][k], 11);
    }
  });

  test("a product of quadratics is added to a quartic", () => {
    const [f, g] = [new Order3Bezier(1, -2, 4), new Order3Bezier(3, 5, -1)];
    const sum = new Order5Bezier(1, 1, 1, 1, 1);
    sum.addProductOrder3BezierOrder3Bezier(f, g, 2);
    expect(sum.evaluate(0.3)).toBeCloseTo(1 + 2 * valueAt(f.coffs, 0.3) * valueAt(g.coffs, 0.3), 13);
  });

  // Columns are the coefficients, the target value, whether to stay within 0 to 1, and the roots.
  // In the linear row the discriminant is 4 and sum is -3, so one denominator is -3 + 3 = 0 and
  // drops out, while the other fraction gives -1 / -4 = 0.25.
  test.each([
    ["enters and leaves", [4, -4, 4], 1, false, [0.25, 0.75]],
    ["from inside to outside", [0, 0, 4], 1, false, [-0.5, 0.5]],
    ["the same within 0 to 1", [0, 0, 4], 1, true, [0.5]],
    ["touches", [4, -2, 4], 1, false, [0.5]],
    ["misses", [4, 0, 4], 1, false, undefined],
    ["linear", [-1, 1, 3], 0, false, [0.25]],
    ["at both ends", [0, 1, 0], 0, true, [0, 1]],
    ["double at the start", [0, 0, 1], 0, true, [0]],
    ["double at the end", [1, 0, 0], 0, true, [1]],
    ["constant", [2, 2, 2], 2, false, undefined],
    ["not a number", [1, Number.NaN, 0], 0, false, undefined],
  ])("quadratic roots: %s", (_, [c0, c1, c2], target, isRestricted, expected) => {
    const roots = new Order3Bezier(c0, c1, c2).roots(target, isRestricted);
    // Without roots the optional call leaves undefined, so an empty array would fail.
    expect(roots).toEqual(expected?.map((root) => expect.closeTo(root, 14)));
  });

  test("linear roots", () => {
    // The first is 1 / (1 + 1). In the others the denominator is 0, whether the function is
    // nowhere zero or zero everywhere.
    expect([Order2Bezier.solveCoffs(1, -1), Order2Bezier.solveCoffs(2, 2), Order2Bezier.solveCoffs(0, 0)]).toEqual([
      0.5,
      undefined,
      undefined,
    ]);
  });
});

test("rows of binomial coefficients", () => {
  expect([...PascalCoefficients.getRow(4)]).toEqual([1, 4, 6, 4, 1]);
  // Entries near the middle of this row exceed 2 to the power 53, where doubles skip integers, yet
  // the sum is compared without tolerance.
  expect(PascalCoefficients.getRow(60).reduce((sum, c) => sum + c, 0)).toBe(2 ** 60);
});
