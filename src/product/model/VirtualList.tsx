import { type KeyboardEvent, type ReactNode, useEffect, useLayoutEffect, useRef, useState } from "react";
import { scrollToRow } from "./scrollToRow.ts";
import "./VirtualList.css";

/** In pixels. */
const rowHeight = 26;
/** Rows beyond the edges, so that slow scrolling finds them drawn. */
const margin = 8;

/** What a click or a key does with a row: selects it alone, changes whether it is selected, or selects all rows up to it. */
export type RowSelection = "alone" | "toggle" | "range";

export interface VirtualListProps {
  readonly label: string;
  readonly count: number;
  /** The index of the row that the keyboard is at; negative when there is none. */
  readonly active: number;
  readonly isSelected: (index: number) => boolean;
  readonly onSelect: (index: number, how: RowSelection) => void;
  /** Hears which rows are drawn, from `first` up to but not including `end`. */
  readonly onDraw?: (first: number, end: number) => void;
  readonly children: (index: number) => ReactNode;
}

/** A list of any length whose rows are selected. Only those in view are drawn, and the active one for the keyboard. */
export function VirtualList(props: VirtualListProps) {
  const { label, count, active, isSelected, onSelect, onDraw, children } = props;
  const scroller = useRef<HTMLDivElement>(null);
  const activeRow = useRef<HTMLDivElement>(null);
  const [[first, end], setDrawn] = useState<readonly [first: number, end: number]>([0, 0]);

  useLayoutEffect(() => {
    const element = scroller.current;
    if (!element) return;
    const update = () => {
      const top = Math.floor(element.scrollTop / rowHeight) - margin;
      const bottom = Math.ceil((element.scrollTop + element.clientHeight) / rowHeight) + margin;
      const next = [Math.max(top, 0), Math.min(bottom, count)] as const;
      setDrawn((last) => (last[0] === next[0] && last[1] === next[1] ? last : next));
    };
    const observer = new ResizeObserver(update);
    observer.observe(element);
    element.addEventListener("scroll", update, { passive: true });
    update();
    return () => {
      observer.disconnect();
      element.removeEventListener("scroll", update);
    };
  }, [count]);

  useEffect(() => onDraw?.(first, end), [onDraw, first, end]);

  // biome-ignore lint/correctness/useExhaustiveDependencies: list and focus follow the active row
  useEffect(() => {
    if (scroller.current && activeRow.current) scrollToRow(scroller.current, activeRow.current);
    if (!scroller.current?.contains(document.activeElement)) return;
    activeRow.current?.focus({ preventScroll: true });
  }, [active]);

  const onKeyDown = (event: KeyboardEvent) => {
    const page = Math.floor((scroller.current?.clientHeight ?? 0) / rowHeight);
    const targets: Readonly<Record<string, number>> = {
      ArrowDown: active + 1,
      ArrowUp: active - 1,
      PageDown: active + page,
      PageUp: active - page,
      Home: 0,
      End: count - 1,
      " ": active,
    };
    const target = targets[event.key];
    if (target === undefined) return;
    event.preventDefault();
    const how = event.shiftKey ? "range" : event.key === " " ? "toggle" : "alone";
    onSelect(Math.max(0, Math.min(target, count - 1)), how);
  };

  const drawn = Array.from({ length: Math.max(end - first, 0) }, (_, i) => first + i);
  if (active >= 0 && active < count && (active < first || active >= end)) drawn.push(active);
  return (
    <div ref={scroller} className="virtual-list" role="listbox" aria-label={label} aria-multiselectable>
      <div role="presentation" style={{ height: count * rowHeight }}>
        {drawn.map((index) => (
          <div
            key={index}
            ref={index === active ? activeRow : undefined}
            role="option"
            tabIndex={index === Math.max(active, 0) ? 0 : -1}
            aria-selected={isSelected(index)}
            aria-posinset={index + 1}
            aria-setsize={count}
            style={{ height: rowHeight, top: index * rowHeight }}
            onClick={({ shiftKey, ctrlKey, metaKey }) =>
              onSelect(index, shiftKey ? "range" : ctrlKey || metaKey ? "toggle" : "alone")
            }
            onKeyDown={onKeyDown}
          >
            {children(index)}
          </div>
        ))}
      </div>
    </div>
  );
}
