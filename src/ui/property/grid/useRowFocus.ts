import { type FocusEvent, type KeyboardEvent, type RefObject, useLayoutEffect, useRef, useState } from "react";
import { getTabStops } from "#ui/kit/overlay/tabStops.ts";
import { FlatGridItemType, keySeparator, type MutableGridItem } from "./model/GridItem.ts";

export interface RowFocusOptions {
  readonly tree: RefObject<HTMLElement | null>;
  readonly items: readonly MutableGridItem[];
  /** How many rows are in view. */
  readonly getPageSize: () => number;
  readonly scrollToIndex: (index: number) => void;
  readonly onExpansionToggled: (item: MutableGridItem) => void;
  /** Enter or F2 was pressed on a property without members or items. */
  readonly onOpened: (item: MutableGridItem, row: HTMLElement) => void;
  /** Escape was pressed on a row. Returns whether that has ended something. If not, the key is left to what is around. */
  readonly onLeft: (item: MutableGridItem) => boolean;
}

const rowSelector = '[role="treeitem"]';

/**
 * Makes all rows one tab stop: arrow keys go from row to row, and open and close those that hold others. Only the row
 * with the focus lets the Tab key into its own controls.
 */
export function useRowFocus({
  tree,
  items,
  getPageSize,
  scrollToIndex,
  onExpansionToggled,
  onOpened,
  onLeft,
}: RowFocusOptions) {
  const [activeKey, setActiveKey] = useState<string>();
  const wantsFocus = useRef(false);
  const isLeaving = useRef(false);
  const before = useRef<HTMLDivElement>(null);
  const after = useRef<HTMLDivElement>(null);
  const found = activeKey === undefined ? -1 : items.findIndex(({ key }) => key === activeKey);
  const activeIndex = Math.max(found, 0);
  const findRow = (index: number) =>
    tree.current?.querySelector<HTMLElement>(`${rowSelector}[data-dxu-index="${index}"]`);

  const goTo = (index: number) => {
    const next = Math.min(Math.max(index, 0), items.length - 1);
    if (next < 0) return;
    wantsFocus.current = true;
    setActiveKey(items[next].key);
    scrollToIndex(next);
    findRow(next)?.focus({ preventScroll: true });
  };
  useLayoutEffect(() => {
    if (!wantsFocus.current) return;
    wantsFocus.current = false;
    findRow(activeIndex)?.focus({ preventScroll: true });
  });

  const pressRowKey = (event: KeyboardEvent, row: HTMLElement) => {
    const item = items[activeIndex];
    const canOpen = item.type !== FlatGridItemType.Primitive;
    const open = () => (canOpen ? onExpansionToggled(item) : onOpened(item, row));
    const findParent = () => items.findLastIndex(({ key }) => item.key.startsWith(`${key}${keySeparator}`));
    const steps: Readonly<Record<string, () => void>> = {
      ArrowDown: () => goTo(activeIndex + 1),
      ArrowUp: () => goTo(activeIndex - 1),
      PageDown: () => goTo(activeIndex + getPageSize()),
      PageUp: () => goTo(activeIndex - getPageSize()),
      Home: () => goTo(0),
      End: () => goTo(items.length - 1),
      ArrowRight: () => canOpen && !item.isExpanded && onExpansionToggled(item),
      ArrowLeft: () => (canOpen && item.isExpanded ? onExpansionToggled(item) : goTo(findParent())),
      Enter: open,
      F2: open,
      " ": open,
    };
    if (event.key === "Escape" && onLeft(item)) {
      event.preventDefault();
      event.stopPropagation();
      return;
    }
    const step = steps[event.key];
    if (!step) return;
    event.preventDefault();
    step();
  };
  /** Moves the focus out of the tree, past the controls of all other rows. */
  const leave = (event: KeyboardEvent, row: HTMLElement) => {
    const { activeElement } = row.ownerDocument;
    const stops = getTabStops(row);
    const isLast = event.shiftKey ? activeElement === row : stops.length === 0 || activeElement === stops.at(-1);
    if (!isLast) return;
    isLeaving.current = true;
    (event.shiftKey ? before : after).current?.focus({ preventScroll: true });
    isLeaving.current = false;
  };

  const edge = {
    tabIndex: items.length > 0 ? 0 : -1,
    onFocus: () => {
      if (!isLeaving.current) goTo(activeIndex);
    },
  };
  return {
    activeIndex,
    /** Brings the focus back to the row that had it last. */
    focusActiveRow: () => goTo(activeIndex),
    treeProps: {
      onFocus: ({ target }: FocusEvent<HTMLElement>) => {
        const row = target.closest<HTMLElement>(rowSelector);
        if (!row) return;
        setActiveKey(items[Number(row.dataset.dxuIndex)]?.key);
        // What the keys don't go to was pressed by the pointer.
        if (target !== row && target.tabIndex < 0) row.focus({ preventScroll: true });
      },
      onKeyDown: (event: KeyboardEvent<HTMLElement>) => {
        const target = event.target as HTMLElement;
        const row = target.closest<HTMLElement>(rowSelector);
        if (!row || event.defaultPrevented || event.ctrlKey || event.altKey || event.metaKey) return;
        if (event.key === "Tab") leave(event, row);
        else if (target === row) pressRowKey(event, row);
      },
    },
    /** For an empty element before the tree and one behind it: what comes from outside goes to the active row. */
    beforeProps: { ref: before, ...edge },
    afterProps: { ref: after, ...edge },
  };
}
