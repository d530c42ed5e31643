/*
 * Checks the gap codes of a grid of lines in tiles of three sizes, and of a narrow bundle, which
 * counts as single.
 */
import { expect, test } from "vitest";
import { Range3d } from "#geometry/foundation/Range3d.ts";
import { LineDensity } from "./LineDensity.ts";

/** Lines along y, 20 m from each other, and an axis across them. */
function findCodes(range: Range3d) {
  const density = new LineDensity(range, [0, 0, 0]);
  const { low, high } = range;
  const axis = [low.x, 110, high.x, 110] as const;
  density.add(...axis);
  for (let x = low.x + 10; x < high.x; x += 20) density.add(x, low.y, x, high.y);
  // 510 is on a grid line in each range used below. Lines at right angles to the axis cancel out
  // of its sum.
  return { survey: density.findGapCode(510, low.y, 510, high.y), axis: density.findGapCode(...axis) };
}

test("rails beside each other are as good as one line", () => {
  const density = new LineDensity(new Range3d(0, 0, 0, 4000, 2000, 50), [0, 0, 0]);
  for (let rail = 0; rail < 30; rail++) density.add(0, 1000 + rail, 4000, 1000 + rail);
  // All 30 rails share a row of cells about 286 m high; two cells to either side nothing runs, so
  // they aren't summed.
  expect(density.findGapCode(1000, 1010, 1020, 1010)).toBe(0);
});

test("lines know how far they are from others that run beside them, in tiles of any size, and single ones are known", () => {
  const whole = findCodes(new Range3d(0, 0, 0, 4000, 2000, 50));
  expect(whole).toEqual({ survey: 22, axis: 0 });
  expect(0.01 * 2 ** (whole.survey / 2)).toBeCloseTo(20, 0);
  expect(findCodes(new Range3d(0, 0, 0, 2000, 1000, 50))).toEqual(whole);
  // Cells measure about 18 m here, and 20 m is more than 0.6 of that.
  expect(findCodes(new Range3d(500, 0, 0, 700, 200, 50)), "seen from near").toEqual({ survey: 0, axis: 0 });
});
