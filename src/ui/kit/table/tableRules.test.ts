/*
 * Checks the rules of a table as plain functions, with nothing drawn: which rows end up selected,
 * marked, filtered, grouped or sorted, and how columns stick, indent and keep their limits. Most
 * tests on rows share one small tree of bridge parts, built once when the module loads, and
 * `createInstance` wraps it in what the selection handlers need. Because the tree is shared, the
 * functions under test must return new rows and leave those they get unchanged.
 */
import { describe, expect, test, vi } from "vitest";
import { type Column, getStickyStyle, getSubRowStyle, isNewColumnWidthsValid, resolveSticky } from "./Column.ts";
import { applyFilters, between, betweenDate, onFilterHandler } from "./filtering.ts";
import { buildRows, groupRows, listAllRows, sortRows } from "./rows.ts";
import { markSelection, onShiftSelectHandler, onToggleSelectHandler } from "./selection.ts";
import { type FilterValue, initialTableState, type TableInstance, toRowIds } from "./TableState.ts";

interface Part {
  readonly name: string;
  readonly parts?: readonly Part[];
}
/**
 * The order matters: "pier 10" stands before "pier 9", so a sort that did nothing, or one that
 * compared plain text, would fail the test on names.
 */
const bridge: readonly Part[] = [
  {
    name: "deck",
    parts: [{ name: "north", parts: [{ name: "beam" }, { name: "rail" }] }, { name: "south" }],
  },
  { name: "pier 10" },
  { name: "pier 9" },
];
/**
 * Names serve as ids, so the expectations below can list names where the state holds row ids. They
 * must stay unique across all levels, since selections are sets of ids.
 */
const rows = buildRows(bridge, { getRowId: ({ name }) => name, getSubRows: ({ parts }) => parts });
const nameColumn: Column<Part> = { id: "name", header: "Name" };

/**
 * `rows` equals `filteredRows` here, as nothing is sorted or grouped. With a filter, handlers look
 * for the clicked row among the kept ones, while the selection is still settled over the whole
 * tree in `initialRows`.
 */
const createInstance = (filters: readonly FilterValue[] = [], selectSubRows = true): TableInstance<Part> => {
  const filteredRows = applyFilters(rows, [nameColumn], filters);
  return { columns: [nameColumn], initialRows: rows, filteredRows, rows: filteredRows, selectSubRows };
};
const isRail = ({ name }: Part) => name === "rail";

describe("selecting", () => {
  test.each([
    ["a parent takes its sub-rows along", ["north"], createInstance(), ["north", "beam", "rail"]],
    [
      "all sub-rows make the parent selected",
      ["beam", "rail", "south"],
      createInstance(),
      ["deck", "north", "beam", "rail", "south"],
    ],
    ["a disabled sub-row keeps its parent out", ["north"], createInstance(), ["beam"], isRail],
    ["and doesn't keep the rest selected", ["north", "north"], createInstance(), [], isRail],
    ["without sub-rows a parent stands alone", ["north"], createInstance([], false), ["north"]],
    ["a parent whose sub-rows are hidden too", ["deck"], createInstance([{ id: "name", value: "deck" }]), ["deck"]],
  ])("%s", (_, names, instance, expected, isRowDisabled: ((part: Part) => boolean) | undefined = undefined) => {
    let state = initialTableState;
    const onSelect = vi.fn();
    // Each toggle starts from the state that the last one returned, so naming a row twice selects
    // and then deselects it. With "rail" disabled, the first click on "north" leaves just "beam"
    // selected; the second counts "beam" as everything selectable there and clears it.
    for (const id of names) state = onToggleSelectHandler(state, { id }, instance, onSelect, isRowDisabled);
    expect(Object.keys(state.selectedRowIds).sort()).toEqual(expected.toSorted());
    // The callback must report the same rows as the returned state, as records rather than ids.
    // Both sides are sorted because the order of selection isn't what is tested.
    expect(onSelect.mock.lastCall?.[0].map(({ name }: Part) => name).sort()).toEqual(expected.toSorted());
  });

  test.each([
    ["takes along what is below its last row", "deck", "north", ["deck"], ["beam", "north", "rail"]],
    ["runs upwards too", "pier 9", "south", ["pier 9"], ["pier 10", "pier 9", "south"]],
    ["clears when its anchor isn't selected", "beam", "rail", ["rail", "south"], ["south"]],
  ])("a range %s", (_, anchor, id, selected, expected) => {
    const state = { ...initialTableState, selectedRowIds: toRowIds(new Set(selected)), lastSelectedRowId: anchor };
    // Ranges run over the flat list deck, north, beam, rail, south, pier 10, pier 9. From "deck"
    // to "north" is places 0 to 1, plus "beam" and "rail" below "north"; "deck" then drops out
    // because "south" isn't selected. `ctrlPressed` keeps what lies outside the range, without
    // which "south" would be lost in the last case.
    const next = onShiftSelectHandler(state, { id, ctrlPressed: true }, createInstance());
    expect(Object.keys(next.selectedRowIds).sort()).toEqual(expected);
  });
});

test("a group is marked by the rows in it, which keep what is below them", () => {
  // The first four letters give the keys "deck", "pier" and "pier", hence two groups with one and
  // two rows.
  const [first, second] = groupRows(rows, [{ id: "kind", accessor: ({ name }) => name.slice(0, 4) }]);
  expect([first, second].map(({ group, subRows }) => [group?.value, subRows.length])).toEqual([
    ["deck", 1],
    ["pier", 2],
  ]);
  // Grouping by one column moves each row down a level: the group is at 0, "deck" at 1, "north" at
  // 2, "beam" and "rail" at 3, and "south" at 2.
  expect(listAllRows([first]).map(({ depth }) => depth)).toEqual([0, 1, 2, 3, 3, 2]);
  const { selected, partly } = markSelection([first, second], new Set(["beam", "pier 9", "pier 10"]));
  // Both piers are selected, so their group is too, though its own id isn't in the set. "beam"
  // makes "north", then "deck", then the first group partly selected, one level at a time.
  expect([selected.has(second.id), partly.has(first.id)]).toEqual([true, true]);
});

test("a filter that stays the same isn't reported again", () => {
  const columns: readonly Column<Part>[] = [{ id: "name", fieldType: "number", filter: "between" }];
  const before = { ...initialTableState, filters: [{ id: "name", value: 5 }] };
  const after = { ...before, filters: [{ id: "name", value: "6" }] };
  const report = (filterValue: unknown) =>
    onFilterHandler(after, { columnId: "name", filterValue }, before, [], { columns });
  // The state before holds the number 5 and the input gives the text "5"; for a number column
  // these count as the same value.
  expect(report("5")).toEqual([]);
  expect(report("6")).toEqual([{ id: "name", value: "6", fieldType: "number", filterType: "between" }]);
});

test("a filter keeps the way to what it finds, and nothing beside it", () => {
  const [deck, ...others] = applyFilters(rows, [nameColumn], [{ id: "name", value: "BEAM" }]);
  expect(others).toEqual([]);
  // Only "beam" matches, whatever the case of its letters. "deck" and "north" stay as its parents,
  // while "rail" and "south" go.
  expect(listAllRows([deck]).map(({ id }) => id)).toEqual(["deck", "north", "beam"]);
});

test("names sort by the numbers in them, and what has none comes last either way", () => {
  expect(sortRows(rows, nameColumn, false).map(({ id }) => id)).toEqual(["deck", "pier 9", "pier 10"]);
  const lengths = buildRows([{ length: 2 }, {}, { length: 10 }], {});
  const lengthColumn: Column<{ readonly length?: number }> = { id: "length", header: "Length" };
  const sort = (isDescending: boolean) => sortRows(lengths, lengthColumn, isDescending).map(({ id }) => id);
  // Without `getRowId` the ids are the places "0", "1" and "2". The lengths 2 and 10 swap with the
  // direction, but row "1" has none and stays last, as the sign isn't applied to empty values.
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
  ["no number isn't 0", between, null, [-1, 1], false],
  ["no date isn't the first day of 1970", betweenDate, null, [undefined, new Date(2021, 1, 1)], false],
  ["an unreadable first day", betweenDate, new Date(2020, 1, 1), ["soon", new Date(2021, 1, 1)], true],
  ["the last day is included", betweenDate, new Date(2021, 1, 1), [undefined, new Date(2021, 1, 1)], true],
  ["after the last day", betweenDate, new Date(2022, 1, 1), [undefined, new Date(2021, 1, 1)], false],
  ["times in milliseconds", betweenDate, 30, [10, 20], false],
])("a range: %s", (_, filter, value, range, expected) => {
  // A `null` converted to a number would be 0 and so lie between -1 and 1, and as a date it would
  // lie before 2021; both must be refused before any comparison.
  expect(filter(value, range)).toBe(expected);
});

test("columns before a left one and behind a right one stay in sight too", () => {
  const columns = ["a", "b", "c", "d", "e"].map((id, index) => {
    const sticky = ({ b: "left", d: "right" } as const)[id];
    return { id, header: id, width: 100 + index, sticky };
  });
  const shown = resolveSticky(columns);
  expect(shown.map(({ stickySide }) => stickySide)).toEqual(["left", "left", undefined, "right", "right"]);
  // Widths run from 100 for "a" to 104 for "e". "b" sticks behind "a", 100 pixels from the left,
  // and "d" before "e", 104 pixels from the right.
  expect(getStickyStyle(shown[1], shown)).toEqual({ "--dxu-table-sticky-left": "100px" });
  expect(getStickyStyle(shown[3], shown)).toEqual({ "--dxu-table-sticky-right": "104px" });
});

test("measures: sub-rows stand in by their depth, and columns keep their limits", () => {
  expect(getSubRowStyle({ density: "condensed", depth: 2 }).paddingInlineStart).toBe(72);
  expect(getSubRowStyle({}).paddingInlineStart).toBe(50);
  const columns = [{ id: "a", header: "a", minWidth: 50 }];
  // The limit itself is allowed: 49 fails against a `minWidth` of 50, and 50 passes.
  expect([1, 49, 50].map((a) => isNewColumnWidthsValid({ a }, columns))).toEqual([false, false, true]);
});
