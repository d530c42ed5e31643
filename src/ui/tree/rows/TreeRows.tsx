import {
  type CSSProperties,
  type KeyboardEvent,
  type MouseEvent,
  memo,
  type ReactNode,
  type Ref,
  useEffect,
  useImperativeHandle,
  useLayoutEffect,
  useMemo,
  useRef,
  useState,
} from "react";
import { isHtmlElement } from "#ui/kit/foundation/documents.ts";
import { joinClasses } from "#ui/kit/foundation/joinClasses.ts";
import { useRefs } from "#ui/kit/foundation/useRefs.ts";
import type { TreeRowFocus, TreeRowStructure } from "./handleTreeKey.ts";
import { RowPlaces } from "./RowPlaces.ts";
import { type RenderedRowsRange, useRowWindow } from "./useRowWindow.ts";
import "./TreeRows.css";

/** What a tree shows. A changed tree has another one. */
export interface TreeRowSource extends TreeRowStructure {
  /** Stays with what a row shows, wherever that moves. */
  getKey(index: number): string;
  /** Returns -1 for a key that isn't there any more. */
  getIndexOfKey(key: string): number;
  /** In pixels. One number for all rows is quicker. */
  readonly height: number | ((index: number) => number);
  isSelected(index: number): boolean;
  isDisabled?(index: number): boolean;
}

/** Where a row is to be after scrolling: "auto" scrolls no further than needed, "smart" to the middle if it is far away. */
export type RowAlignment = "auto" | "smart" | "start" | "center" | "end";

export interface TreeRowsHandle {
  /** Gives the keyboard to a row. */
  focusRow(index: number): void;
  scrollToRow(index: number, alignment?: RowAlignment): void;
}

export interface TreeRowsProps {
  readonly rows: TreeRowSource;
  /** Draws what is in a row. It is called again only for other rows, or when the function is another one. */
  readonly renderRow: (index: number) => ReactNode;
  readonly isMultiselectable?: boolean;
  readonly onRowClick?: (index: number, event: MouseEvent) => void;
  readonly onRowContextMenu?: (index: number, event: MouseEvent) => void;
  readonly onRowMouseDown?: (index: number, event: MouseEvent) => void;
  readonly onRowMouseMove?: (index: number, event: MouseEvent) => void;
  /** Pass these on to `handleTreeKey`. Keys in the controls of a row don't come here. */
  readonly onKeyDown?: (event: KeyboardEvent, focus: TreeRowFocus) => void;
  readonly onKeyUp?: (event: KeyboardEvent, focus: TreeRowFocus) => void;
  readonly onItemsRendered?: (range: RenderedRowsRange) => void;
  readonly className?: string;
  readonly style?: CSSProperties;
  readonly id?: string;
  readonly "aria-label"?: string;
  readonly "aria-labelledby"?: string;
  readonly ref?: Ref<TreeRowsHandle>;
  /** Takes the element that scrolls. */
  readonly containerRef?: Ref<HTMLDivElement>;
}

/** The rows of a tree of any size. Only those in view are drawn, and the one that the keyboard is at. */
export function TreeRows({
  rows,
  renderRow,
  isMultiselectable,
  onRowClick,
  onRowContextMenu,
  onRowMouseDown,
  onRowMouseMove,
  onKeyDown,
  onKeyUp,
  onItemsRendered,
  className,
  ref,
  containerRef,
  ...attributes
}: TreeRowsProps) {
  const scroller = useRef<HTMLDivElement>(null);
  const places = useMemo(() => new RowPlaces(rows.count, rows.height), [rows]);
  const range = useRowWindow(scroller, places);
  useEffect(() => {
    if (range) onItemsRendered?.(range);
  }, [range, onItemsRendered]);

  const scrollToRow = (index: number, alignment: RowAlignment = "auto") => {
    const element = scroller.current;
    if (element && index >= 0 && index < places.count) scrollTo(element, places, index, alignment);
  };
  const { tabStop, getFocus, keepFocus } = useRowFocus(scroller, rows, places, scrollToRow);
  const focusRow = (index: number) => {
    const active = scroller.current?.ownerDocument.activeElement;
    if (index < 0 || index >= rows.count) return;
    // The row takes the focus only from nobody.
    if (isHtmlElement(active)) active.blur();
    getFocus().moveTo(index);
  };
  useImperativeHandle(ref, () => ({ scrollToRow, focusRow }));

  const withRow = (callback: ((index: number, event: MouseEvent) => void) | undefined) => (event: MouseEvent) => {
    const row = findRow(event.target);
    // The controls of a row do something else.
    const control = (event.target as Element).closest("button, a, input, select, textarea, [role=link]");
    if (row && !row.contains(control)) callback?.(Number(row.dataset.index), event);
  };
  const withFocus = (callback: ((event: KeyboardEvent, focus: TreeRowFocus) => void) | undefined) => {
    return (event: KeyboardEvent) => {
      if (findRow(event.target) === event.target) callback?.(event, getFocus());
    };
  };
  return (
    <div
      {...attributes}
      ref={useRefs(scroller, containerRef)}
      role="tree"
      aria-multiselectable={isMultiselectable}
      className={joinClasses("dxu-tree", className)}
      onClick={withRow(onRowClick)}
      onContextMenu={withRow(onRowContextMenu)}
      onMouseDown={withRow(onRowMouseDown)}
      onMouseMove={withRow(onRowMouseMove)}
      onKeyDown={withFocus(onKeyDown)}
      onKeyUp={withFocus(onKeyUp)}
      onFocus={keepFocus}
      onBlur={keepFocus}
    >
      <div role="presentation" style={{ height: places.height }}>
        {listDrawn(range, tabStop).map((index) => (
          <Row
            key={rows.getKey(index)}
            index={index}
            top={places.getStart(index)}
            height={places.getEnd(index) - places.getStart(index)}
            depth={rows.getDepth(index)}
            isExpanded={rows.getExpanded(index)}
            isSelected={rows.isSelected(index)}
            isDisabled={rows.isDisabled?.(index)}
            isTabStop={index === tabStop}
            renderRow={renderRow}
          />
        ))}
      </div>
    </div>
  );
}

interface RowProps {
  readonly index: number;
  readonly top: number;
  readonly height: number;
  readonly depth: number;
  readonly isExpanded: boolean | undefined;
  readonly isSelected: boolean;
  readonly isDisabled: boolean | undefined;
  readonly isTabStop: boolean;
  readonly renderRow: (index: number) => ReactNode;
}

const Row = memo(
  ({ index, top, height, depth, isExpanded, isSelected, isDisabled, isTabStop, renderRow }: RowProps) => (
    <div
      role="treeitem"
      data-index={index}
      tabIndex={isTabStop ? 0 : -1}
      aria-level={depth + 1}
      aria-expanded={isExpanded}
      aria-selected={isSelected}
      aria-disabled={isDisabled}
      className="dxu-tree-row"
      style={{ top, height, "--depth": depth } as CSSProperties}
    >
      {renderRow(index)}
    </div>
  ),
);

/** Keeps the row that the keyboard is at, and has it take the focus, also after the tree has changed. */
function useRowFocus(
  scroller: React.RefObject<HTMLDivElement | null>,
  rows: TreeRowSource,
  places: RowPlaces,
  scrollToRow: (index: number) => void,
) {
  const [focused, setFocused] = useState<{ readonly index: number; readonly key: string }>();
  const hasFocus = useRef(false);
  const tabStop = useMemo(() => {
    if (!focused) return 0;
    const isThere = focused.index < rows.count && rows.getKey(focused.index) === focused.key;
    const index = isThere ? focused.index : rows.getIndexOfKey(focused.key);
    // Where it was there is the next one now, or the same one has been loaded.
    return index < 0 ? Math.min(focused.index, rows.count - 1) : index;
  }, [focused, rows]);

  useLayoutEffect(() => {
    const element = scroller.current;
    if (!element || !hasFocus.current) return;
    const { activeElement, body } = element.ownerDocument;
    const isWithin = element.contains(activeElement) && findRow(activeElement) !== activeElement;
    // Somebody types in a row, or has gone elsewhere.
    if (isWithin || (activeElement !== body && !element.contains(activeElement))) return;
    const row = element.querySelector<HTMLElement>(`[role="treeitem"][data-index="${tabStop}"]`);
    if (row !== activeElement) row?.focus({ preventScroll: true });
  });

  const moveTo = (index: number) => {
    hasFocus.current = true;
    setFocused({ index, key: rows.getKey(index) });
    scrollToRow(index);
  };
  return {
    tabStop,
    getFocus(): TreeRowFocus {
      const height = scroller.current?.clientHeight ?? 0;
      const pageSize = Math.max(Math.floor(height / (places.height / places.count)) - 1, 1);
      return { index: tabStop, pageSize, moveTo };
    },
    keepFocus({ type, target }: React.FocusEvent) {
      hasFocus.current = type === "focus";
      const row = findRow(target);
      const index = Number(row?.dataset.index);
      if (!row || !hasFocus.current || index >= rows.count) return;
      setFocused({ index, key: rows.getKey(index) });
      // A click there leaves the keyboard to the row.
      if (target.matches(".dxu-tree-toggle")) row.focus({ preventScroll: true });
    },
  };
}

function findRow(target: unknown): HTMLElement | null {
  return (target as Element).closest<HTMLElement>('[role="treeitem"]');
}

function listDrawn(range: RenderedRowsRange | undefined, tabStop: number): number[] {
  if (!range) return [];
  const { overscanStartIndex: first, overscanStopIndex: last } = range;
  const drawn = Array.from({ length: last - first + 1 }, (_, i) => first + i);
  if (tabStop < first) drawn.unshift(tabStop);
  if (tabStop > last) drawn.push(tabStop);
  return drawn;
}

function scrollTo(element: HTMLElement, places: RowPlaces, index: number, alignment: RowAlignment): void {
  const { scrollTop, clientHeight } = element;
  const [start, end] = [places.getStart(index), places.getEnd(index)];
  const middle = (start + end - clientHeight) / 2;
  const nearest = Math.max(Math.min(scrollTop, start), end - clientHeight);
  const isFar = Math.abs(nearest - scrollTop) > clientHeight;
  const tops = { auto: nearest, smart: isFar ? middle : nearest, start, center: middle, end: end - clientHeight };
  element.scrollTop = tops[alignment];
}
