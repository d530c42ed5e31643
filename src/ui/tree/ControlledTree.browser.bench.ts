/*
 * Compares `ControlledTree` with a plain list on react-virtual that draws the same rows. Each test
 * shows both, makes sure that their rows are equal, and hands one action of each to
 * `benchInTurns`, which runs them alternately. The model of the tree and the `isClosed` flag of
 * the list live at module level, so they outlast a single test.
 */
import { useVirtualizer } from "@tanstack/react-virtual";
import { type CSSProperties, createElement, memo, useMemo, useRef, useSyncExternalStore } from "react";
import { flushSync } from "react-dom";
import { test } from "vitest";
import { PropertyRecord } from "#frontend/property/PropertyRecord.ts";
import { assertSameRows, benchInTurns, showList } from "#ui/testing/benchLists.ts";
import { ControlledTree } from "./ControlledTree.tsx";
import { PagedTreeNodeLoader } from "./load/PagedTreeNodeLoader.ts";
import { TreeModelSource, useTreeModel } from "./model/TreeModelSource.ts";
import { TreeRowContent } from "./rows/TreeRowContent.tsx";
import { TreeEventHandler } from "./TreeEventHandler.ts";

// Both show 100,000 rows in 1,000 groups that are all open. One of the groups is closed and opened again.

const groups = Array.from({ length: 1000 }, (_, group) => ({
  id: `${group}`,
  items: Array.from({ length: 99 }, (_, item) => `${group}.${item}`),
}));

function createTree() {
  const modelSource = new TreeModelSource();
  const createInput = (id: string) => {
    const label = PropertyRecord.fromString(id);
    // A dot marks an item, as in `0.5`, which has no children. The count of a group is left open
    // here, and its items follow in the second pass below.
    const numChildren = id.includes(".") ? 0 : undefined;
    return { id, label, item: { id, label }, numChildren, isExpanded: true, isLoading: false, isSelected: false };
  };
  modelSource.modifyModel((model) => {
    model.setChildren(
      undefined,
      groups.map(({ id }) => createInput(id)),
      0,
    );
    for (const { id, items } of groups) model.setChildren(id, items.map(createInput), 0);
  });
  // The model is already filled, with 1,000 groups of one row plus 99 items each, so the loader
  // gets an empty list as its data.
  const nodeLoader = new PagedTreeNodeLoader([], modelSource);
  const eventsHandler = new TreeEventHandler({ modelSource, nodeLoader });
  return { modelSource, nodeLoader, eventsHandler };
}

const tree = createTree();
const Tree = () => {
  const { modelSource, nodeLoader, eventsHandler } = tree;
  return createElement(ControlledTree, { model: useTreeModel(modelSource), nodeLoader, eventsHandler });
};

/** What a list without a tree needs for the same: the ids in view, and whether the first group is closed. */
let isClosed = false;
/**
 * A minimal store outside of React: `toggle` flips the flag and tells the listeners, and
 * `flushSync` around it makes the list redraw before the call returns.
 */
const listeners = new Set<() => void>();
const toggle = () => {
  isClosed = !isClosed;
  for (const listener of listeners) listener();
};
const subscribe = (listener: () => void) => {
  listeners.add(listener);
  return () => listeners.delete(listener);
};

/** The same elements with the same styles. */
const PlainRow = memo(({ id }: { readonly id: string }) => {
  const content = { isExpanded: id.includes(".") ? undefined : true, onToggle: toggle };
  return createElement(TreeRowContent, content, createElement("span", { title: id }, id));
});

function PlainList() {
  const closed = useSyncExternalStore(subscribe, () => isClosed);
  // Closing group `0` takes out its 99 items, so 100,000 ids become 99,901.
  const ids = useMemo(
    () => groups.flatMap(({ id, items }) => (closed && id === "0" ? [id] : [id, ...items])),
    [closed],
  );
  const list = useRef<HTMLDivElement>(null);
  const virtualizer = useVirtualizer({
    count: ids.length,
    getScrollElement: () => list.current,
    // Rows are never measured, so this height has to be the real one. With all groups open, the
    // rows take up 2,600,000 pixels.
    estimateSize: () => 26,
    // Keys are ids, not places: when the first group closes, the rows after it move up by 99
    // places and still keep their identity.
    getItemKey: (index) => ids[index],
    overscan: 8,
  });
  const rows = virtualizer.getVirtualItems().map(({ key, index, start, size }) => {
    const id = ids[index];
    const isGroup = !id.includes(".");
    // `assertSameRows` compares the HTML of the rows, so these attributes have to match what the
    // tree draws. A change to the rows of the tree has to be repeated here.
    const attributes = {
      role: "treeitem",
      "data-index": index,
      tabIndex: index === 0 ? 0 : -1,
      "aria-level": isGroup ? 1 : 2,
      "aria-expanded": isGroup ? !(closed && id === "0") : undefined,
      "aria-selected": false,
      "aria-disabled": false,
      className: "dxu-tree-row",
      style: { top: start, height: size, "--depth": isGroup ? 0 : 1 } as CSSProperties,
    };
    return createElement("div", { key, ...attributes }, createElement(PlainRow, { id }));
  });
  // This has to stay the last child of the element that scrolls, since `showList` and
  // `assertSameRows` look for the rows in it.
  const room = createElement("div", { style: { height: virtualizer.getTotalSize(), position: "relative" } }, rows);
  return createElement("div", { ref: list, className: "dxu-tree plain", style: { overflow: "auto", flex: 1 } }, room);
}

test("open a node among 100,000", async ({ bench }) => {
  using shown = showList(createElement(Tree), '[role="tree"]');
  using plain = showList(createElement(PlainList), ".plain");
  assertSameRows(shown, plain);
  let isExpanded = true;
  const toggleNode = () => {
    isExpanded = !isExpanded;
    const change = isExpanded ? "onNodeExpanded" : "onNodeCollapsed";
    // The group starts open, so the first call closes it. `flushSync` puts the drawing inside the
    // measured time, and `layOut` adds the layout of the browser.
    flushSync(() => tree.eventsHandler[change]({ nodeId: "0" }));
    shown.layOut();
  };
  const togglePlain = () => {
    flushSync(toggle);
    plain.layOut();
  };
  await benchInTurns(bench, ["ControlledTree", toggleNode], ["peer: react-virtual", togglePlain]);
});

test("scroll 100,000 nodes by a page", async ({ bench }) => {
  using shown = showList(createElement(Tree), '[role="tree"]');
  using plain = showList(createElement(PlainList), ".plain");
  assertSameRows(shown, plain);
  // One step is 650 pixels, the height of 700 less 50, which makes 25 rows of 26 pixels.
  await benchInTurns(bench, ["ControlledTree", shown.scroll], ["peer: react-virtual", plain.scroll]);
});
