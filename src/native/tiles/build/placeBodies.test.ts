/*
 * Checks the places that bodies of one element get from their covers alone.
 */
import { expect, test } from "vitest";
import type { Body } from "#native/tiles/bodies/Body.ts";
import { openPlace, placeBodies } from "./placeBodies.ts";

// Sorted, 2.2, 2.2, 2.4, 2.4 get 0, 1, 2, 3; equal covers keep the lower one, hence 0 and 2.
test.each([
  ["a frame behind its pane", [2.4, 2.2], [2, 0]],
  ["bars that are as large as each other", [2, 2, 2], [openPlace, openPlace, openPlace]],
  ["frames, their panes, and a sign", [2.4, 2.2, 0.1, 2.4, 2.2], [2, 0, openPlace, 2, 0]],
])("ranks %s", (_, covers, expected) => {
  expect(placeBodies(covers.map((cover) => ({ cover }) as Body))).toEqual(expected);
});
