/*
 * Checks row arithmetic in flat arrays by hand-worked numbers, and the banded product against a
 * plain one.
 */
import { expect, test } from "vitest";
import { BandedSystem } from "./BandedSystem.ts";

test("rows of flat arrays", () => {
  const dest = [0, 0, 0, 0];
  // Rows are two long here, so row 2 of the source is [1, 2]: 1 * 2 + 3 = 5 and 2 * 2 + 3 = 7 go
  // to row 1.
  BandedSystem.blockSumOfScaledBlockScaledArray(dest, 1, [9, 9, 9, 9, 1, 2], 2, 2, [1, 1], 3);
  BandedSystem.blockAssignBlockMinusArray(dest, 0, dest, 1, [1, 10]);
  expect(dest).toEqual([4, -3, 5, 7]);
});

test("a banded matrix multiplies like the full one", () => {
  const unread = Number.NaN;
  const banded = [unread, unread, 1, 2, 3, unread, 4, 5, 6, 7, 8, 9, 10, 11, unread, 12, 13, 14, unread, unread];
  const full = [
    [1, 2, 3, 0],
    [4, 5, 6, 7],
    [8, 9, 10, 11],
    [0, 12, 13, 14],
  ];
  const rhs = [1, 5, 2, 6, 3, 7, 4, 8];
  const expected = full.flatMap((row) => [0, 1].map((m) => row.reduce((sum, a, k) => sum + a * rhs[2 * k + m], 0)));
  expect(Array.from(BandedSystem.multiplyBandedTimesFull(4, 5, banded, 2, rhs))).toEqual(expected);
});
