/*
 * Compares `findRepeated` with a plain search for the first equal key, on both of its paths: 30
 * points are compared in pairs, 3000 go through the table.
 */
import { expect, test } from "vitest";
import { seededRandom } from "#geometry/testing/seededRandom.ts";
import { findRepeated } from "./findRepeated.ts";

test.each([
  [30, 3],
  [3000, 12],
])("finds the same of %i points as comparing all of them", (count, side) => {
  const random = seededRandom(count);
  const origin = [500_000, -4_000_000, 0];
  // Few places, some of them off by rounding.
  const points = Float64Array.from(
    { length: 3 * count },
    (_, i) => origin[i % 3] + Math.floor(random.between(0, side)) - 6 + random.between(-1e-9, 1e-9),
  );
  // Rounding to whole metres removes the noise, so points at one place get equal keys.
  const keys = Array.from({ length: count }, (_, i) =>
    String(Array.from(points.subarray(3 * i, 3 * i + 3), Math.round)),
  );
  expect(Array.from(findRepeated(points) ?? [])).toEqual(keys.map((key) => keys.indexOf(key)));
  expect(findRepeated(Float64Array.from({ length: 3 * count }, (_, i) => i))).toBeUndefined();
});
