/*
 * Pins down the numeric helpers that other geometry code builds on: periodic reduction, guarded
 * division, interpolation, tolerant ordering, small equation solving and checks of number arrays.
 * Tables hold the edge cases with their expected values, while random tests check properties that
 * should hold for arbitrary input, such as staying in the period or being exact at both ends.
 */
import { describe, expect, test } from "vitest";
import { seededRandom } from "#geometry/testing/seededRandom.ts";
import { AxisOrder, Geometry } from "./Geometry.ts";
import { Point3d } from "./Point3d.ts";

describe("Geometry", () => {
  // The result takes the sign of the period, so 1 modulo −3 is −2, and a period of 0 leaves the
  // number as it is. Adding 360 to −1e-20 rounds to 360 itself, which is outside the period, so 0
  // is expected there.
  test.each([
    [-1, 360, 359],
    [720, 360, 0],
    [-360, 360, 0],
    [-725, 360, 355],
    [5, 0, 5],
    [1, -3, -2],
    [-1e-20, 360, 0],
  ])("modulo(%d, %d) is %d", (a, period, expected) => {
    expect(Geometry.modulo(a, period)).toBeCloseTo(expected, 12);
  });

  test("modulo stays in the period and moves by whole periods", () => {
    const random = seededRandom(1);
    for (let i = 0; i < 10000; i++) {
      const a = random.signed();
      const period = Math.abs(random.signed());
      const reduced = Geometry.modulo(a, period);
      const turns = (a - reduced) / period;
      expect(reduced >= 0 && reduced < period, `${a} modulo ${period} gives ${reduced}`).toBe(true);
      // The quotient is rounded in proportion to its size, so the allowance grows with the number
      // of turns.
      const rounding = 1e-15 * (1 + Math.abs(turns)) + 1e-15;
      expect(Math.abs(turns - Math.round(turns)), `turns of ${a} modulo ${period}`).toBeLessThanOrEqual(rounding);
    }
  });

  // A total of 8.5 in steps of 2 is 4.25 steps, rounded up to 5, and the sign of the total does
  // not matter. A zero step gives 1, and a million tiny steps are cut off at 101.
  test.each([
    [2, 10, 5],
    [2, 8.5, 5],
    [2, -10, 5],
    [0, 10, 1],
    [20, 10, 1],
    [0.001, 1000, 101],
  ])("steps of %d cover %d in %d", (stepSize, total, expected) => {
    expect(Geometry.stepCount(stepSize, total)).toBe(expected);
  });

  test("guarded divisions give no value instead of infinity or NaN", () => {
    expect(Geometry.conditionalDivideFraction(0, 0)).toBeUndefined();
    // The quotient 1e300 is finite but still refused, while the same tiny divisor is accepted on
    // the next line because the quotient there is 1.
    expect(Geometry.conditionalDivideFraction(1, 1e-300)).toBeUndefined();
    expect(Geometry.conditionalDivideFraction(1e-300, 1e-300)).toBe(1);
    expect(Geometry.conditionalDivideCoordinate(10, 1, 5)).toBeUndefined();
    expect(Geometry.safeDivideFraction(1, 0, 7)).toBe(7);
    expect(Geometry.inverseInterpolate(2, 5, 3, 5)).toBeUndefined();
    expect(Geometry.inverseInterpolate(2, -1, 4, 1)).toBe(3);
  });

  test("interpolation is exact at both ends", () => {
    const random = seededRandom(2);
    for (let i = 0; i < 1000; i++) {
      const a = random.signed();
      const b = random.signed();
      expect(Geometry.interpolate(a, 0, b)).toBe(a);
      // Computing a + 1 · (b − a) can miss b by a rounding error, so exact equality here needs
      // more than the plain formula.
      expect(Geometry.interpolate(a, 1, b)).toBe(b);
    }
  });

  test.each([
    ["farther than the tolerance", [0, 0, 0], [1, 0, 0], -1],
    ["x within the tolerance, decided by y", [1e-7, 5, 0], [0, 4, 9], 1],
    ["all within the tolerance", [0, 0, 0], [1e-7, -1e-7, 1e-7], 0],
  ])("tolerant order: %s", (_, a, b, expected) => {
    expect(Geometry.compareXYZ()(Point3d.fromJSON(a), Point3d.fromJSON(b))).toBe(expected);
    // Subtracting from 0 keeps an expected 0 positive, whereas negating it would give −0, which
    // toBe tells apart from 0.
    expect(Geometry.compareXYZ()(Point3d.fromJSON(b), Point3d.fromJSON(a))).toBe(0 - expected);
  });

  test("solves trigonometric equations for points on the unit circle", () => {
    const random = seededRandom(3);
    for (let i = 0; i < 1000; i++) {
      const a = random.signed();
      const b = a * random.between(-3, 3);
      // The line c + ax + by = 0 lies |c| / hypot(a, b) from the origin. Keeping that below 0.99
      // means it crosses the circle at two distinct points and never just touches it.
      const c = Math.hypot(a, b) * random.between(-0.99, 0.99);
      const solutions = Geometry.solveTrigForm(c, a, b) ?? [];
      expect(solutions).toHaveLength(2);
      for (const { x, y } of solutions) {
        expect(x * x + y * y).toBeCloseTo(1, 12);
        expect((c + a * x + b * y) / Math.hypot(a, b)).toBeCloseTo(0, 12);
      }
    }
    expect(Geometry.solveTrigForm(2, 1, 0)).toBeUndefined();
    // With all coefficients 0 every point of the circle is a solution, so there is no list to
    // give. The next line is the touching case, solved by x = −1 alone.
    expect(Geometry.solveTrigForm(0, 0, 0)).toBeUndefined();
    expect(Geometry.solveTrigForm(1, 1, 0)).toHaveLength(1);
  });

  test("the determinant of a product of triangular matrices is the product of their diagonals", () => {
    // [1 0 0 0; 2 1 0 0; 3 4 1 0; 5 6 7 1] times [2 1 4 3; 0 3 5 1; 0 0 -1 2; 0 0 0 5]
    expect(Geometry.determinant4x4(2, 1, 4, 3, 4, 5, 13, 7, 6, 15, 31, 15, 10, 23, 43, 40)).toBeCloseTo(-30, 10);
  });

  test("curvature is 1/radius on a circle and 0 where the curve stands still", () => {
    // Velocity (0, 4, 0) and acceleration (−4, 0, 0) belong to a circle of radius 4: their cross
    // product has length 16, and 16 / 4³ = 1/4.
    expect(Geometry.curvatureMagnitude(0, 4, 0, -4, 0, 0)).toBeCloseTo(1 / 4, 14);
    expect(Geometry.curvatureMagnitude(0, 0, 0, 1, 2, 3)).toBe(0);
  });

  test("axes go round in both directions, and orders name each axis once", () => {
    expect([-4, -3, -1, 0, 2, 3, 7].map(Geometry.cyclic3dAxis)).toEqual([2, 0, 2, 0, 2, 0, 1]);
    for (const [name, order] of Object.entries(AxisOrder)) {
      const letters = [0, 1, 2].map((i) => "XYZ"[Geometry.axisOrderToAxis(order, i)]);
      expect(letters.join("")).toBe(name);
    }
    expect([0, 1, 2].map(Geometry.axisIndexToRightHandedAxisOrder)).toEqual([
      AxisOrder.XYZ,
      AxisOrder.YZX,
      AxisOrder.ZXY,
    ]);
  });

  test("colours are interpolated byte by byte, within their ends", () => {
    // Halfway between the bytes ff and 01 is 80, between 20 and 40 is 30, and between 10 and 30 is
    // 20. The unsigned shift matters for colours with a high top byte, which would otherwise
    // compare as negative numbers.
    expect(Geometry.interpolateColor(0x00ff2010, 0.5, 0x00014030) >>> 0).toBe(0x00803020);
    expect(Geometry.interpolateColor(0xff000000, 2, 0xfe010203) >>> 0).toBe(0xfe010203);
    expect(Geometry.interpolateColor(0xff000000, -1, 0x00010203) >>> 0).toBe(0xff000000);
  });

  test.each([
    ["an empty list and none", [], undefined, true],
    ["one and none", [1], undefined, false],
    ["the same", [1, 2], [1, 2], true],
    ["one more", [1, 2], [1, 2, 3], false],
  ])("equality of optional arrays: %s", (_, a, b, expected) => {
    expect(Geometry.exactEqualNumberArrays(a, b)).toBe(expected);
    expect(Geometry.exactEqualNumberArrays(b, a)).toBe(expected);
  });

  test("number arrays hold finite numbers only, also beyond those asked for", () => {
    expect(Geometry.isNumberArray([1, 2, Number.NaN], 2)).toBe(false);
    expect(Geometry.isNumberArray([1, "2"])).toBe(false);
    expect(Geometry.isNumberArray([1], 2)).toBe(false);
    expect(Geometry.isNumberArray("12")).toBe(false);
    // The two numbers are least lengths, for the outer list and for its rows, so the row [3]
    // passes with 1 and fails with 2.
    expect(Geometry.isArrayOfNumberArray([[1, 2], [3]], 2, 1)).toBe(true);
    expect(Geometry.isArrayOfNumberArray([[1, 2], [3]], 2, 2)).toBe(false);
  });
});
