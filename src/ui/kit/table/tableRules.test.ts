import { describe, expect, test } from "vitest";
import { type Column, getStickyStyle, getSubRowStyle, isNewColumnWidthsValid, resolveSticky } from "./Column.ts";
import { applyFilters, between, betweenDate } from "./filtering.ts";
import { buildRows, listAllRows, sortRows } from "./rows.ts";
import { normalizeSelection, selectRange, selectRow } from "./selection.ts";

interface Part {
  readonly name: string;
  readonly parts?: readonly Part[];
}
const bridge: readonly Part[] = [
  {
    name: "deck",
    parts: [{ name: "north", parts: [{ name: "beam" }, { name: "rail" }] }, { name: "south" }],
  },
  { name: "pier 10" },
  { name: "pier 9" },
];
const rows = buildRows(bridge, { getRowId: ({ name }) => name, getSubRows: ({ parts }) => parts });
const getRow = (name: string) => {
  const found = listAllRows(rows).find(({ id }) => id === name);
  if (!found) throw new Error(`No row ${name}`);
  return found;
};
const nameColumn: Column<Part> = { id: "name", header: "Name" };

describe("selecting", () => {
  const withSubRows = { selectSubRows: true };
  test.each([
    ["a parent takes its sub-rows along", ["north"], withSubRows, ["north", "beam", "rail"]],
    [
      "all sub-rows make the parent selected",
      ["beam", "rail", "south"],
      withSubRows,
      ["deck", "north", "beam", "rail", "south"],
    ],
    [
      "a disabled sub-row keeps its parent out",
      ["north"],
      { selectSubRows: true, isRowDisabled: ({ name }: Part) => name === "rail" },
      ["beam"],
    ],
    ["without sub-rows a parent stands alone", ["north"], { selectSubRows: false }, ["north"]],
  ])("%s", (_, names, options, expected) => {
    let selection = { ids: new Set<string>() as ReadonlySet<string> };
    for (const name of names) selection = selectRow(selection, getRow(name), true, options);
    expect([...normalizeSelection(rows, selection.ids, options)].sort()).toEqual(expected.toSorted());
  });

  test("a range has the state of its anchor, and takes along what is below its last row", () => {
    const all = listAllRows(rows).map(({ id }) => id);
    const toNorth = selectRange({ ids: new Set(["pier 9"]), anchorId: "pier 9" }, rows, getRow("north"), false);
    expect([...toNorth.ids].sort()).toEqual(all.slice(1).sort());
    const without = selectRange({ ids: new Set(all), anchorId: undefined }, rows, getRow("deck"), true);
    expect(without.ids.size).toBe(all.length);
    const cleared = selectRange({ ids: new Set(["beam", "south"]), anchorId: "rail" }, rows, getRow("beam"), true);
    expect([...cleared.ids], "the anchor isn't selected").toEqual(["south"]);
  });
});

test("a filter keeps the way to what it finds, and nothing beside it", () => {
  const [deck, ...others] = applyFilters(rows, [nameColumn], new Map([["name", "BEAM"]]));
  expect(others).toEqual([]);
  expect(listAllRows([deck]).map(({ id }) => id)).toEqual(["deck", "north", "beam"]);
});

test("names sort by the numbers in them, and what has none comes last either way", () => {
  expect(sortRows(rows, nameColumn, false).map(({ id }) => id)).toEqual(["deck", "pier 9", "pier 10"]);
  const lengths = buildRows([{ length: 2 }, {}, { length: 10 }], {});
  const lengthColumn: Column<{ readonly length?: number }> = { id: "length", header: "Length" };
  const sort = (isDescending: boolean) => sortRows(lengths, lengthColumn, isDescending).map(({ id }) => id);
  expect([sort(false), sort(true)]).toEqual([
    ["0", "2", "1"],
    ["2", "0", "1"],
  ]);
});

test.each([
  ["ends in the wrong order", between, 7, [10, 5], true],
  ["an end is included", between, 5, [5, 10], true],
  ["an open end", between, -1e9, [undefined, 5], true],
  ["outside", between, 11, [5, 10], false],
  ["0 is an end, not an open one", between, -1, [0, undefined], false],
  ["an unreadable first day", betweenDate, new Date(2020, 1, 1), ["soon", new Date(2021, 1, 1)], true],
  ["after the last day", betweenDate, new Date(2022, 1, 1), [undefined, new Date(2021, 1, 1)], false],
])("a range: %s", (_, filter, value, range, expected) => {
  expect(filter(value, range)).toBe(expected);
});

test("columns before a left one and behind a right one stay in sight too", () => {
  const columns = ["a", "b", "c", "d", "e"].map((id, index) => {
    const sticky = ({ b: "left", d: "right" } as const)[id];
    return { id, header: id, width: 100 + index, sticky };
  });
  const shown = resolveSticky(columns);
  expect(shown.map(({ stickySide }) => stickySide)).toEqual(["left", "left", undefined, "right", "right"]);
  expect(getStickyStyle(shown[1], shown)).toEqual({ "--dxu-table-sticky-left": "100px" });
  expect(getStickyStyle(shown[3], shown)).toEqual({ "--dxu-table-sticky-right": "104px" });
});

test("measures: sub-rows stand in by their depth, and columns keep their limits", () => {
  expect(getSubRowStyle({ density: "condensed", depth: 2 }).paddingInlineStart).toBe(72);
  expect(getSubRowStyle({}).paddingInlineStart).toBe(50);
  const columns = [{ id: "a", header: "a", minWidth: 50 }];
  expect([1, 49, 50].map((a) => isNewColumnWidthsValid({ a }, columns))).toEqual([false, false, true]);
});
