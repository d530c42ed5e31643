/*
 * Checks that a wide field of tiny posts gets a least size, which a small house leaves as it is
 * and a ground below everything removes.
 */
import { expect, test } from "vitest";
import { findLeastSizes } from "./leastSizes.ts";

test("small things are shown larger than they are only where nothing else is seen", () => {
  // Every 20 m, 10 cm high.
  const posts = Array.from({ length: 2500 }, (_, i) => [20 * (i % 50), 20 * Math.floor(i / 50), 0]);
  const boxes = posts.flatMap(([x, y, z]) => [x, y, z, x + 0.1, y + 0.1, z + 0.1]);
  const ground = [0, 0, -1, 1000, 1000, 0];
  const house = [0, 0, 0, 20, 10, 8];
  const findLeast = (added: number[], hasSurfaces = true) =>
    findLeastSizes(Float64Array.of(...boxes, ...added), 5, () => hasSurfaces).others;
  // 5 * sqrt(500 / (0.3 * 2500)) is about 4.1, and the nearest power of two is 4.
  expect([findLeast([]), findLeast(house), findLeast(ground)]).toEqual([4, 4, 0]);
  // A line around the site.
  expect(findLeast(ground, false)).toBe(4);
});
