/*
 * Checks getOverflown with a table of bars, comparing the returned keys as one string.
 */
import { expect, test } from "vitest";
import { getOverflown } from "./getOverflown.ts";

/**
 * Keys are the indices, so "2 3" means the third and fourth entry.
 */
const toEntries = (widths: readonly number[]) => widths.map((width, index) => [`${index}`, width] as const);

// Second row: three entries take 90 and the button makes it 130, so one goes back and exactly 100
// fits.
test.each([
  ["all fit, however wide the button is", 100, [50, 50], 500, undefined, 0, ""],
  ["what opens the others takes room from one that would fit", 100, [30, 30, 30, 15], 40, undefined, 0, "2 3"],
  ["only the button is left", 100, [50, 45, 5, 200], 60, undefined, 0, "0 1 2 3"],
  ["the active one stays, even when it doesn't fit", 100, [60, 60, 90], 40, 2, 0, "0 1"],
  ["gaps count between neighbours", 98, [30, 30, 30], 10, undefined, 4, ""],
  ["one pixel less", 97, [30, 30, 30], 10, undefined, 4, "2"],
  ["an active one that isn't there", 100, [60, 60], 40, 7, 0, "1"],
])("entries of a bar: %s", (_, width, widths, overflowWidth, activeIndex, gapSize, expected) => {
  expect(getOverflown(width, toEntries(widths), overflowWidth, activeIndex, gapSize).join(" ")).toBe(expected);
});
