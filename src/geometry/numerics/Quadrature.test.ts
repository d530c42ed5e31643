/*
 * Compares Gauss sums with integrals known in closed form: powers of x, a sine wave, and a cubic
 * for the rules placed directly. Both the accuracy and its limits are checked, so a rule that is
 * swapped for another one fails too.
 */
import { describe, expect, test } from "vitest";
import { seededRandom } from "#geometry/testing/seededRandom.ts";
import { Quadrature } from "./Quadrature.ts";

describe("Quadrature", () => {
  test("each rule is exact up to its degree, on intervals of any place and direction, and no further", () => {
    const random = seededRandom(4);
    for (let numGauss = 1; numGauss <= 5; numGauss++) {
      for (let i = 0; i < 100; i++) {
        const [x0, x1] = [random.between(-3, 3), random.between(-3, 3)];
        const numInterval = random.integer(1, 4);
        // A rule of n points is exact up to degree 2 n - 1, so three points must manage x ** 5
        // but, below, not x ** 6.
        for (let degree = 0; degree < 2 * numGauss; degree++) {
          const integral = Quadrature.doGaussIntegral(x0, x1, (x) => x ** degree, numInterval, numGauss);
          const expected = (x1 ** (degree + 1) - x0 ** (degree + 1)) / (degree + 1);
          expect(Math.abs(integral - expected), `degree ${degree}, ${numGauss} points`).toBeLessThan(
            1e-14 * 3 ** (degree + 1),
          );
        }
      }
      const beyond = Quadrature.doGaussIntegral(0, 1, (x) => x ** (2 * numGauss), 1, numGauss);
      expect(Math.abs(beyond - 1 / (2 * numGauss + 1))).toBeGreaterThan(1e-7);
    }
  });

  test.each([
    [1, 1.1e-7],
    [2, 8e-11],
  ])("the integral of a sine wave with %d intervals", (numInterval, expectedError) => {
    const integral = Quadrature.doGaussIntegral(0, Math.PI, Math.sin, numInterval);
    // Dividing by the expected error checks its size and sign: the ratio has to be within 0.05 of
    // 1.
    expect((integral - 2) / expectedError).toBeCloseTo(1, 1);
  });

  test.each([0, -3, Number.NaN, Number.POSITIVE_INFINITY])("%d intervals count as one", (numInterval) => {
    expect(Quadrature.doGaussIntegral(1, 0, (x) => x, numInterval, 3)).toBeCloseTo(-0.5, 15);
  });

  test("placed rules", () => {
    // The setups share these arrays and run from two points to five. In that order no entries of a
    // longer rule are left over for the sum, which runs over the whole of `x`.
    const [x, w]: [number[], number[]] = [[], []];
    const setups = [Quadrature.setupGauss2, Quadrature.setupGauss3, Quadrature.setupGauss4, Quadrature.setupGauss5];
    for (const [i, setup] of setups.entries()) {
      expect(setup(2, 5, x, w)).toBe(i + 2);
      const integral = x.reduce((sum, xi, k) => sum + w[k] * xi ** 3, 0);
      expect(integral).toBeCloseTo((5 ** 4 - 2 ** 4) / 4, 11);
    }
  });
});
