import { useVirtualizer } from "@tanstack/react-virtual";
import { createElement, memo, type ReactNode, useRef, useSyncExternalStore } from "react";
import { flushSync } from "react-dom";
import { createRoot } from "react-dom/client";
import { test } from "vitest";
import { PropertyRecord } from "#frontend/property/PropertyRecord.ts";
import { ControlledTree } from "./ControlledTree.tsx";
import { PagedTreeNodeLoader } from "./load/PagedTreeNodeLoader.ts";
import { TreeModelSource, useTreeModel } from "./model/TreeModelSource.ts";
import { TreeRowContent } from "./rows/TreeRowContent.tsx";
import { TreeEventHandler } from "./TreeEventHandler.ts";

// Both show 100,000 rows in 1,000 groups that are all open. One of the groups is closed and opened again.

const height = 700;
const groups = Array.from({ length: 1000 }, (_, group) => ({
  id: `${group}`,
  items: Array.from({ length: 99 }, (_, item) => `${group}.${item}`),
}));

/** Draws something, and returns its element that scrolls. */
function show(content: ReactNode, selector: string) {
  const host = document.body.appendChild(document.createElement("div"));
  host.style.cssText = `display: flex; height: ${height}px; width: 320px`;
  const root = createRoot(host);
  flushSync(() => root.render(content));
  const list = host.querySelector<HTMLElement>(selector);
  if (!list) throw new Error(`Nothing is drawn as ${selector}`);
  return {
    /** Forces the browser to lay out the new rows. */
    layOut: () => list.lastElementChild?.lastElementChild?.getBoundingClientRect(),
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

function createTree() {
  const modelSource = new TreeModelSource();
  const createInput = (id: string) => {
    const label = PropertyRecord.fromString(id);
    return { id, label, item: { id, label }, isExpanded: true, isLoading: false, isSelected: false };
  };
  modelSource.modifyModel((model) => {
    model.setChildren(
      undefined,
      groups.map(({ id }) => createInput(id)),
      0,
    );
    for (const { id, items } of groups) model.setChildren(id, items.map(createInput), 0);
  });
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
  const content = { isExpanded: !id.includes("."), onToggle: toggle };
  return createElement(TreeRowContent, content, createElement("span", { title: id }, id));
});

function PlainList() {
  const closed = useSyncExternalStore(subscribe, () => isClosed);
  const ids = groups.flatMap(({ id, items }) => (closed && id === "0" ? [id] : [id, ...items]));
  const list = useRef<HTMLDivElement>(null);
  const virtualizer = useVirtualizer({
    count: ids.length,
    getScrollElement: () => list.current,
    estimateSize: () => 26,
    getItemKey: (index) => ids[index],
    overscan: 8,
  });
  const rows = virtualizer.getVirtualItems().map(({ key, index, start, size }) => {
    const style = { height: size, position: "absolute", transform: `translateY(${start}px)` } as const;
    return createElement("div", { key, style, className: "dxu-tree-row" }, createElement(PlainRow, { id: ids[index] }));
  });
  const room = createElement("div", { style: { height: virtualizer.getTotalSize(), position: "relative" } }, rows);
  return createElement("div", { ref: list, className: "plain", style: { height, overflow: "auto", flex: 1 } }, room);
}

test("open a node among 100,000", async ({ bench }) => {
  {
    using shown = show(createElement(Tree), '[role="tree"]');
    let isExpanded = true;
    await bench("ControlledTree", () => {
      isExpanded = !isExpanded;
      const change = isExpanded ? "onNodeExpanded" : "onNodeCollapsed";
      flushSync(() => tree.eventsHandler[change]({ nodeId: "0" }));
      shown.layOut();
    }).run();
  }
  {
    using shown = show(createElement(PlainList), ".plain");
    await bench("react-virtual", () => {
      flushSync(toggle);
      shown.layOut();
    }).run();
  }
});

test("scroll 100,000 nodes by a page", async ({ bench }) => {
  {
    using shown = show(createElement(Tree), '[role="tree"]');
    await bench("ControlledTree", () => void shown.scroll()).run();
  }
  {
    using shown = show(createElement(PlainList), ".plain");
    await bench("react-virtual", () => void shown.scroll()).run();
  }
});
