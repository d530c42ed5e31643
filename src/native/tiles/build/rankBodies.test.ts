/*
 * Checks the places and size classes that bodies of one element get from their covers alone.
 */
import { expect, test } from "vitest";
import type { Body } from "#native/tiles/bodies/Body.ts";
import { rankBodies } from "./rankBodies.ts";

test.each([
  ["a frame behind its pane", [2.4, 2.2], [2, 0]],
  ["bars that are as large as each other", [2, 2, 2], [undefined, undefined, undefined]],
  ["frames, their panes, and a sign", [2.4, 2.2, 0.1, 2.4, 2.2], [2, 0, undefined, 2, 0]],
])("ranks %s", (_, covers, expected) => {
  const ranks = rankBodies(covers.map((cover) => ({ cover }) as Body));
  expect(ranks.map(({ place }) => place)).toEqual(expected);
  // Half the log2 of 2 to 2.4 rounds to 1, plus 2 makes 3; 0.1 comes to 0.
  for (const [i, { sizeClass }] of ranks.entries()) expect(sizeClass).toBe(covers[i] < 1 ? 0 : 3);
});
