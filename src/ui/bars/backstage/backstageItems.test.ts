/*
 * Checks how entries are ordered and grouped, and which of them remain after merging.
 */
import { expect, test } from "vitest";
import type { BackstageItem } from "#ui/stage/items/BackstageItem.ts";
import { combineItems, groupItems } from "./backstageItems.ts";

const action = (id: string, groupPriority = 10, itemPriority = 10, label = id): BackstageItem => ({
  id,
  groupPriority,
  itemPriority,
  label,
  execute: () => {},
});
const launcher = (id: string): BackstageItem => ({ id, groupPriority: 10, itemPriority: 10, label: id, stageId: id });

test("groups and entries stand by their priorities", () => {
  // Two groups come out, 10 before 20. Within them 10 stands before 30, and 1 before 5.
  const items = [action("d", 20, 5), action("b", 10, 30), action("c", 20, 1), action("a", 10, 10)];
  expect(groupItems(items).map((group) => group.map(({ id }) => id))).toEqual([
    ["a", "b"],
    ["c", "d"],
  ]);
});

test("the app's own entries win, and the only screen needs no entry", () => {
  const own = [action("help", 10, 10, "Our help"), launcher("review")];
  const provided = [action("help"), action("about")];
  // Both lists have `help`; the label shows that the app's own was kept.
  expect(combineItems(own, provided).map(({ label }) => label)).toEqual(["Our help", "review", "about"]);
  expect(combineItems(own, provided, true).map(({ id }) => id)).toEqual(["help", "about"]);
  // Launchers of providers count too: `review` and `draw` make two, so all three entries stay.
  expect(combineItems(own, [launcher("draw")], true)).toHaveLength(3);
});
