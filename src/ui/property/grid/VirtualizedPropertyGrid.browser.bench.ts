/*
 * Compares the time that the grid takes to scroll with that of a bare list made with
 * `useVirtualizer`. One set of records feeds both: `createGrid` turns it into a grid model, while
 * `lines` flattens it for `PlainList`, which draws its rows with `PlainRow`. The test shows both
 * lists, has `assertSameRows` compare them, and then gives their scroll functions to
 * `benchInTurns`. The elements and classes of the plain rows have to follow those of the grid, or
 * the times no longer measure the same work.
 */
import { useVirtualizer } from "@tanstack/react-virtual";
import { createElement, memo, type ReactNode, useRef } from "react";
import { test } from "vitest";
import { createData, createRecord, TestDataProvider } from "#ui/property/testing/createTestData.ts";
import { assertSameRows, benchInTurns, showList } from "#ui/testing/benchLists.ts";
import { MutableGridItemFactory } from "./model/MutableGridItemFactory.ts";
import { PropertyGridEventHandler, PropertyGridModelSource } from "./model/PropertyGridModelSource.ts";
import { PropertyCategoryBlock } from "./PropertyCategoryBlock.tsx";
import { VirtualizedPropertyGrid } from "./VirtualizedPropertyGrid.tsx";

// Both show 10,200 lines in 200 categories, and are scrolled by almost a page at a time.

const records = Object.fromEntries(
  Array.from({ length: 200 }, (_, c) => [
    `Category ${c}`,
    Array.from({ length: 50 }, (_, p) => createRecord(`Label ${c}.${p}`, `value ${p}`)),
  ]),
);

/**
 * The data has to be set before `getModel`, which can give nothing; the error stops the run there,
 * before a grid is drawn without a model.
 */
function createGrid(): ReactNode {
  const modelSource = new PropertyGridModelSource(new MutableGridItemFactory());
  modelSource.setPropertyData(createData(records));
  const model = modelSource.getModel();
  if (!model) throw new Error("The data gives no model");
  return createElement(VirtualizedPropertyGrid, {
    model,
    eventHandler: new PropertyGridEventHandler(modelSource),
    dataProvider: new TestDataProvider(records),
    width: 320,
  });
}

interface Line {
  readonly label: string;
  /** Absent for a category. */
  readonly value?: string;
}
/**
 * A category comes right before its 50 properties, so category c is at index 51 × c: `Category 1`
 * is at 51, and `Label 1.0` at 52.
 */
const lines = Object.entries(records).flatMap(([category, properties]): readonly Line[] => [
  { label: category },
  ...properties.map(({ property, value }) => ({
    label: property.displayLabel,
    value: "value" in value ? String(value.value) : "",
  })),
]);

/** The same elements, as one writes them for nothing else. */
const PlainRow = memo(({ line: { label, value } }: { readonly line: Line }) => {
  // The test is for `undefined` and not for falsy values, since a property with an empty text must
  // remain a property row.
  if (value === undefined)
    return createElement(PropertyCategoryBlock, {
      category: { name: label, label, expand: true },
      triggerTabIndex: -1,
    });
  const labelClass = "components-property-label-renderer components-property-label-renderer-colon";
  return createElement(
    "div",
    { className: "components-property-record--horizontal components--hoverable" },
    createElement(
      "div",
      { className: "components-property-record-label" },
      createElement(
        "span",
        { className: "components-primitive-property-label-renderer" },
        createElement("span", { className: labelClass, title: label }, label),
      ),
    ),
    createElement(
      "div",
      { className: "components-property-record-value" },
      createElement("span", { title: value }, value),
    ),
  );
});

function PlainList() {
  const list = useRef<HTMLDivElement>(null);
  const virtualizer = useVirtualizer({
    count: lines.length,
    getScrollElement: () => list.current,
    // Rows aren't measured here, so these heights are final: the list is 200 × 36 + 10,000 × 28 =
    // 287,200 pixels high.
    estimateSize: (index) => (lines[index].value === undefined ? 36 : 28),
    overscan: 10,
  });
  const rows = virtualizer.getVirtualItems().map(({ key, index, start, size }) => {
    const line = lines[index];
    const isCategory = line.value === undefined;
    const attributes = {
      role: "treeitem",
      className: isCategory ? "virtualized-grid-node virtualized-grid-node-category" : "virtualized-grid-node",
      tabIndex: -1,
      "data-dxu-index": index,
      "aria-level": isCategory ? 1 : 2,
      "aria-expanded": isCategory || undefined,
      style: { height: size, transform: `translateY(${start}px)` },
    };
    return createElement("div", { key, ...attributes }, createElement(PlainRow, { line }));
  });
  // This element has the height of all lines, so the scrollbar covers the whole list though few
  // rows exist.
  const room = createElement("div", { style: { height: virtualizer.getTotalSize(), position: "relative" } }, rows);
  const look = "components-virtualized-property-grid components-property-grid-wrapper plain";
  return createElement("div", { ref: list, className: look }, room);
}

test("scroll 10,200 lines by a page", async ({ bench }) => {
  // `using` disposes of both lists when the test ends, even if it throws.
  using grid = showList(createGrid(), '[role="tree"]');
  using plain = showList(createElement(PlainList), ".plain");
  assertSameRows(grid, plain);
  await benchInTurns(bench, ["VirtualizedPropertyGrid", grid.scroll], ["peer: react-virtual", plain.scroll]);
});
