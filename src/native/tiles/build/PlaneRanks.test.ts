import { expect, test } from "vitest";
import { Range3d } from "#geometry/foundation/Range3d.ts";
import { PlaneRanks } from "./PlaneRanks.ts";

test.each([
  ["a pane after its frame", [1.5, 1.4], [10, 10], [10, 9]],
  ["a frame after its pane", [1.4, 1.5], [10, 8], [10, 11]],
  ["slabs of one size as wanted", [1.5, 1.5], [10, 8], [10, 8]],
])("ranks %s", (_, sides, wanted, expected) => {
  const ranks = new PlaneRanks();
  // Around a corner where eight cells meet.
  const add = (side: number, rank: number, x: number) =>
    ranks.add(new Range3d(x - side / 2, -0.1, -side / 2, x + side / 2, 0, side / 2), side ** 2, 3, rank);
  expect(sides.map((side, i) => add(side, wanted[i], i % 2 === 0 ? 0.02 : -0.02))).toEqual(expected);
  expect(add(1, 10, 3)).toBe(10);
});

test("ranks what lies so far away that 1 more makes no difference", () => {
  expect(new PlaneRanks().add(new Range3d(0, 0, 0, 1e300, 1, 1), 1, 3, 10)).toBe(10);
});
