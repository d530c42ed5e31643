/*
 * Checks the running count, mean and extremes against lists with known results.
 */
import { expect, test } from "vitest";
import { UsageSums } from "./UsageSums.ts";

// The last list sums to 12, so its mean is 3.
test.each([
  ["none", [], [0, undefined, undefined, undefined]],
  ["one below zero", [-3], [1, -3, -3, -3]],
  ["several", [4, -1, 9, 0], [4, 3, -1, 9]],
])("count, mean and extremes of numbers: %s", (_, numbers, expected) => {
  const sums = new UsageSums();
  for (const number of numbers) sums.accumulate(number);
  expect([sums.count, sums.mean, sums.min, sums.max]).toEqual(expected);
});
