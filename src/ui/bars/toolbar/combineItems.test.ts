/*
 * Checks how toolbar items are merged and marked by comparing short strings. The helpers build
 * minimal items, and write turns a tree of them into text, so that one comparison covers order,
 * nesting and active marks.
 */
import { expect, test } from "vitest";
import { isToolbarGroupItem, type ToolbarItem } from "#ui/stage/items/ToolbarItem.ts";
import { combineItems, updateActiveItems } from "./combineItems.ts";

/**
 * With equal priorities the stable sort keeps the order of insertion, so a case that is about
 * sorting has to override a priority.
 */
const common = { itemPriority: 10, label: "" };
const action = (id: string, properties: object = {}): ToolbarItem => ({
  ...common,
  id,
  execute: () => {},
  ...properties,
});
const group = (id: string, items: readonly ToolbarItem[], properties: object = {}): ToolbarItem =>
  ({ ...common, id, items, ...properties }) as ToolbarItem;

/** As in "a g(b c)"; an active item has a star. */
const write = (items: readonly ToolbarItem[]): string =>
  items
    .map((item) => item.id + (item.isActive ? "*" : "") + (isToolbarGroupItem(item) ? `(${write(item.items)})` : ""))
    .join(" ");

// Groups take their children from the end of the list, hence c before b in "g(a c b)". Inner
// groups are filled before the one around them, so h has its a before g gets b.
test.each([
  ["the screen's own item wins", [action("a")], [action("a", { itemPriority: 1 }), action("b")], "a b"],
  [
    "by group, then by item",
    [action("a", { groupPriority: 2 }), action("b", { itemPriority: 20 }), action("c")],
    [],
    "c b a",
  ],
  [
    "into a group, the last one first",
    [group("g", [action("a")])],
    [action("b", { parentGroupItemId: "g" }), action("c", { parentGroupItemId: "g" })],
    "g(a c b)",
  ],
  [
    "into a group in a group",
    [group("g", [group("h", [])])],
    [action("a", { parentGroupItemId: "h" }), action("b", { parentGroupItemId: "g" })],
    "g(h(a) b)",
  ],
  ["without its group, beside the others", [action("a")], [action("b", { parentGroupItemId: "x" })], "a b"],
])("items of a toolbar: %s", (_, own, provided, expected) => {
  expect(write(combineItems(own, provided))).toBe(expected);
});

test("the groups around an active item are active, too; the items that were given stay", () => {
  const items = [group("g", [group("h", [action("a"), action("b")])]), action("c")];
  expect(write(updateActiveItems(items, ["b"]))).toBe("g*(h*(a b*)) c");
  // Guards against marking in place: stars would show up here if updateActiveItems wrote to the
  // objects that it was given.
  expect(write(items)).toBe("g(h(a b)) c");
});
