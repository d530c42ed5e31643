/*
 * Checks how holes and the distance around edges decide whether a click hits an area.
 */
import { expect, test } from "vitest";
import { isNearShape } from "./isNearShape.ts";

test("a click into the hole of an area misses it", () => {
  const ring = (low: number, high: number) => [low, low, high, low, high, high, low, high, low, low];
  const shape = {
    ...({ kind: "area", lengths: [5, 5], stride: 2, isRelative: false } as const),
    coordinates: [...ring(0, 10), ...ring(3, 7)],
  };
  // 5 lies in the hole, but 6.5 is just 0.5 from its edge at 7.
  expect([2, 5, 6.5, 10.4, 11].map((x) => isNearShape(shape, x, 5, 0.5))).toEqual([true, false, true, true, false]);
});
