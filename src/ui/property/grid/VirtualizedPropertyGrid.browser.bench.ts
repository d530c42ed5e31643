import { useVirtualizer } from "@tanstack/react-virtual";
import { createElement, memo, type ReactNode, useRef } from "react";
import { flushSync } from "react-dom";
import { createRoot } from "react-dom/client";
import { test } from "vitest";
import { createData, createRecord, TestDataProvider } from "#ui/property/testing/createTestData.ts";
import { MutableGridItemFactory } from "./model/MutableGridItemFactory.ts";
import { PropertyGridEventHandler, PropertyGridModelSource } from "./model/PropertyGridModelSource.ts";
import { VirtualizedPropertyGrid } from "./VirtualizedPropertyGrid.tsx";

// Both show 10,200 lines in 200 categories, and are scrolled by almost a page at a time.

const height = 700;
const records = Object.fromEntries(
  Array.from({ length: 200 }, (_, c) => [
    `Category ${c}`,
    Array.from({ length: 50 }, (_, p) => createRecord(`Label ${c}.${p}`, `value ${p}`)),
  ]),
);

/** Draws something, and returns what scrolls it on. It is done once the new lines have a place. */
function show(content: ReactNode, selector: string) {
  const host = document.body.appendChild(document.createElement("div"));
  host.style.cssText = `height: ${height}px; width: 320px`;
  const root = createRoot(host);
  flushSync(() => root.render(content));
  const list = host.querySelector<HTMLElement>(selector);
  if (!list) throw new Error(`Nothing is drawn as ${selector}`);
  return {
    scroll: () => {
      const isAtEnd = list.scrollTop + height >= list.scrollHeight;
      list.scrollTop = isAtEnd ? 0 : list.scrollTop + height - 50;
      flushSync(() => list.dispatchEvent(new Event("scroll")));
      return list.lastElementChild?.lastElementChild?.getBoundingClientRect();
    },
    [Symbol.dispose]: () => {
      root.unmount();
      host.remove();
    },
  };
}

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

const lines = Object.entries(records).flatMap(([category, properties]) => [
  { label: category, value: "" },
  ...properties.map(({ property, value }) => ({
    label: property.displayLabel,
    value: "value" in value ? String(value.value) : "",
  })),
]);

/** The same elements with the same styles, in one component. */
const PlainRow = memo(({ index }: { readonly index: number }) =>
  createElement(
    "div",
    { className: "components-property-record--horizontal components--hoverable" },
    createElement(
      "div",
      { className: "components-property-record-label" },
      createElement(
        "span",
        { className: "components-primitive-property-label-renderer" },
        createElement("span", { className: "components-property-label-renderer" }, lines[index].label),
      ),
    ),
    createElement(
      "div",
      { className: "components-property-record-value" },
      createElement("span", { title: lines[index].value }, lines[index].value),
    ),
  ),
);

function PlainList() {
  const list = useRef<HTMLDivElement>(null);
  const virtualizer = useVirtualizer({
    count: lines.length,
    getScrollElement: () => list.current,
    estimateSize: () => 28,
    overscan: 10,
  });
  const rows = virtualizer
    .getVirtualItems()
    .map(({ key, index, start, size }) =>
      createElement(
        "div",
        { key, className: "virtualized-grid-node", style: { height: size, transform: `translateY(${start}px)` } },
        createElement(PlainRow, { index }),
      ),
    );
  const room = createElement("div", { style: { height: virtualizer.getTotalSize(), position: "relative" } }, rows);
  return createElement("div", { ref: list, className: "plain", style: { height, overflow: "auto" } }, room);
}

test("scroll 10,200 lines by a page", async ({ bench }) => {
  {
    using grid = show(createGrid(), '[role="tree"]');
    await bench("VirtualizedPropertyGrid", () => void grid.scroll()).run();
  }
  {
    using plain = show(createElement(PlainList), ".plain");
    await bench("react-virtual", () => void plain.scroll()).run();
  }
});
