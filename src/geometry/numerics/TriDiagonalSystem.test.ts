/*
 * Solves tridiagonal systems and puts the solutions back into the equations. Rows are added to a
 * fresh system, which is then factored, solved, multiplied and unfactored, so that the results
 * depend on the state each call leaves behind. Random systems cover the regular cases; small ones
 * made by hand have pivots that fail, and show what a failure leaves untouched and that a reset
 * makes the system usable again.
 */
import { describe, expect, test } from "vitest";
import { Point3d } from "#geometry/foundation/Point3d.ts";
import { seededRandom } from "#geometry/testing/seededRandom.ts";
import { TriDiagonalSystem } from "./TriDiagonalSystem.ts";

type Row = readonly [left: number, diag: number, right: number, b: number];

function createSystem(rows: readonly Row[]): TriDiagonalSystem {
  const system = new TriDiagonalSystem(rows.length);
  for (const [i, [left, diag, right, b]] of rows.entries()) {
    system.addToRow(i, left, diag, right);
    system.addToB(i, b);
  }
  return system;
}

const solutionOf = (system: TriDiagonalSystem, count: number) =>
  Array.from({ length: count }, (_, i) => system.getX(i));

/** A well-behaved system of any scale. What lies outside the matrix must not matter. */
function randomRows(count: number): Row[] {
  const scale = random.signed();
  return Array.from({ length: count }, () => {
    const [left, right] = [scale * random.between(-1, 1), scale * random.between(-1, 1)];
    // In units of the scale, the neighbours together stay within 2 against 2.5 on the diagonal, so
    // elimination without row exchanges meets no small pivot.
    return [left, 2.5 * scale, right, random.signed()];
  });
}

const random = seededRandom(11);

describe("TriDiagonalSystem", () => {
  test("the solution satisfies the equations, for new right sides too", () => {
    for (const count of [1, 2, 3, 10, 200]) {
      const rows = randomRows(count);
      const system = createSystem(rows);
      for (let round = 0; round < 2; round++) {
        expect(system.factorAndBackSubstitute()).toBe(true);
        // A zero at each end shifts the unknowns by one: x[i] is the left neighbour of row i and
        // x[i + 1] its own unknown.
        const x = [0, ...solutionOf(system, count), 0];
        const largest = Math.max(...rows.map((row) => Math.abs(row[3])));
        for (const [i, [left, diag, right, b]] of rows.entries()) {
          const product = (i > 0 ? left * x[i] : 0) + diag * x[i + 1] + (i + 1 < count ? right * x[i + 2] : 0);
          expect(Math.abs(product - (round + 1) * b), `row ${i} of ${count}`).toBeLessThan(1e-14 * largest);
        }
        // After the first round this doubles the right sides, so the second expects 2 b and solves
        // with the factors already there.
        for (const [i, row] of rows.entries()) system.addToB(i, row[3]);
      }
    }
  });

  test("multiplying gives back the right sides, factored or not, and points are solved coordinate by coordinate", () => {
    const rows = randomRows(20).map(([left, diag, right]) => [left, diag, right, random.between(-1, 1)] as const);
    const system = createSystem(rows);
    const points = rows.map(([, , , b]) => Point3d.create(b, 2 * b, -b));
    // Five points more than rows, none of them zero: the solver has to shorten the array and
    // overwrite what remains.
    const solved: Point3d[] = Array.from({ length: 25 }, () => Point3d.create(7, 7, 7));
    expect(system.factorAndBackSubstitute() && system.factorAndBackSubstitutePointArrays(points, solved)).toBe(true);
    expect(solved.length).toBe(20);
    const expected = solutionOf(system, 20);
    for (const [i, x] of expected.entries()) {
      expect(solved[i].isAlmostEqual(Point3d.create(x, 2 * x, -x), 1e-14 * Math.abs(x) + 1e-300)).toBe(true);
    }

    // The factors from the solution above are still in place, so the factored state comes first.
    for (const isFactored of [true, false]) {
      if (!isFactored) expect(system.defactor()).toBe(true);
      const products: Point3d[] = [];
      expect(system.multiplyAXPoints(solved, products) && system.multiplyAX()).toBe(true);
      for (const [i, point] of points.entries()) expect(products[i].isAlmostEqual(point, 1e-13)).toBe(true);
      // `multiplyAX` has just put A x into b, so the copy must arrive at the same x. It has its
      // own arrays, and solving it leaves the state of the system alone.
      const copy = system.copy();
      expect(copy.factorAndBackSubstitute()).toBe(true);
      for (const [i, x] of expected.entries()) expect(copy.getX(i) / x).toBeCloseTo(1, 12);
    }
    const inPlace = points.map((point) => point.clone());
    expect(system.factorAndBackSubstitutePointArrays(inPlace, inPlace)).toBe(true);
    expect(inPlace.every((point, i) => point.isAlmostEqual(solved[i], 1e-13 * solved[i].magnitude()))).toBe(true);
  });

  // In the second case the last pivot is 1 - 1 · 1 = 0. In the third, 0.3 · 0.1 less about 0.1 ·
  // 0.3 leaves at most rounding noise, which is judged against the product taken away.
  test.each<[string, Row[]]>([
    [
      "no first pivot",
      [
        [0, 0, 1, 1],
        [1, 1, 0, 1],
      ],
    ],
    [
      "no last pivot",
      [
        [0, 1, 1, 1],
        [1, 1, 0, 2],
      ],
    ],
    [
      "a last pivot of rounding noise",
      [
        [0, 0.1, 0.3, 1],
        [0.1 * 0.1, 0.3 * 0.1, 0, 2],
      ],
    ],
    ["a single zero", [[0, 0, 0, 1]]],
    [
      "not a number",
      [
        [0, Number.NaN, 0, 1],
        [1, 1, 0, 1],
      ],
    ],
  ])("no solution: %s", (_, rows) => {
    const system = createSystem(rows);
    const points = rows.map(() => Point3d.create(1, 2, 3));
    expect(system.factorAndBackSubstitute()).toBe(false);
    expect(solutionOf(system, rows.length)).toEqual(rows.map(() => 0));
    expect(system.factorAndBackSubstitutePointArrays(points, points)).toBe(false);
    // The points are input and output at once, so a failure has to show before the first write to
    // them.
    expect(points[0].toJSON()).toEqual([1, 2, 3]);
    system.reset();
    for (const i of rows.keys()) system.addToRow(i, 0, 1, 0);
    expect(system.factorAndBackSubstitute()).toBe(true);
  });

  test("after a failed attempt nothing is computed from what is left of the matrix", () => {
    const system = createSystem([
      [0, 0, 1, 1],
      [1, 1, 0, 1],
    ]);
    // This attempt stops at the quotient 1 / 0; the calls after it answer from the failed state.
    expect(system.factor()).toBe(false);
    expect([system.factor(), system.defactor(), system.multiplyAX()]).toEqual([false, false, false]);
    expect(system.multiplyAXPoints([Point3d.create(), Point3d.create()], [])).toBe(false);
    expect(system.factorAndBackSubstitutePointArrays([Point3d.create()], [])).toBe(false);
  });
});
