import { type KeyboardEvent, type ReactNode, useEffect, useLayoutEffect, useRef, useState } from "react";
import "./VirtualList.css";

/** In pixels. */
const rowHeight = 26;
/** Rows beyond the edges, so that slow scrolling finds them drawn. */
const margin = 8;

export interface VirtualListProps {
  readonly label: string;
  readonly count: number;
  /** The index of the chosen row; negative when there is none. */
  readonly selected: number;
  readonly onSelect: (index: number) => void;
  /** Hears which rows are drawn, from `first` up to but not including `end`. */
  readonly onDraw?: (first: number, end: number) => void;
  readonly children: (index: number) => ReactNode;
}

/** A list of any length of which one row is chosen. Only the rows in view are drawn, and the chosen one for the keyboard. */
export function VirtualList({ label, count, selected, onSelect, onDraw, children }: VirtualListProps) {
  const scroller = useRef<HTMLDivElement>(null);
  const selectedRow = useRef<HTMLDivElement>(null);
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

  // biome-ignore lint/correctness/useExhaustiveDependencies: list and focus follow the selection
  useEffect(() => {
    selectedRow.current?.scrollIntoView({ block: "nearest" });
    if (!scroller.current?.contains(document.activeElement)) return;
    selectedRow.current?.focus({ preventScroll: true });
  }, [selected]);

  const onKeyDown = (event: KeyboardEvent) => {
    const page = Math.floor((scroller.current?.clientHeight ?? 0) / rowHeight);
    const targets: Readonly<Record<string, number>> = {
      ArrowDown: selected + 1,
      ArrowUp: selected - 1,
      PageDown: selected + page,
      PageUp: selected - page,
      Home: 0,
      End: count - 1,
    };
    const target = targets[event.key];
    if (target === undefined) return;
    event.preventDefault();
    onSelect(Math.max(0, Math.min(target, count - 1)));
  };

  const drawn = Array.from({ length: Math.max(end - first, 0) }, (_, i) => first + i);
  if (selected >= 0 && selected < count && (selected < first || selected >= end)) drawn.push(selected);
  return (
    <div ref={scroller} className="virtual-list" role="listbox" aria-label={label}>
      <div role="presentation" style={{ height: count * rowHeight }}>
        {drawn.map((index) => (
          <div
            key={index}
            ref={index === selected ? selectedRow : undefined}
            role="option"
            tabIndex={index === Math.max(selected, 0) ? 0 : -1}
            aria-selected={index === selected}
            aria-posinset={index + 1}
            aria-setsize={count}
            style={{ height: rowHeight, top: index * rowHeight }}
            onClick={() => onSelect(index)}
            onKeyDown={onKeyDown}
          >
            {children(index)}
          </div>
        ))}
      </div>
    </div>
  );
}
