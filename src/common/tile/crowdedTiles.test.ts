/*
 * Grows a crowd by 5 % at a time and checks that its estimated tile size keeps over 0.9.
 */
import { expect, test } from "vitest";
import { Range3d } from "#geometry/foundation/Range3d.ts";
import { estimateMaximumSize } from "./crowdedTiles.ts";

test.each([
  ["software", true],
  ["a graphics card", false],
])("some more elements never make a tile much coarser that %s draws", (_, isDrawnBySoftware) => {
  const range = new Range3d(0, 0, 0, 100, 80, 50);
  const sizeOf = (count: number) => estimateMaximumSize(range, count, count, isDrawnBySoftware);
  // With both counts equal, clarity beyond 20,000 elements changes per step by 1.05 ** -1.25,
  // about 0.94.
  for (let count = 1000; count < 1e6; count *= 1.05) expect(sizeOf(1.05 * count) / sizeOf(count)).toBeGreaterThan(0.9);
});
