import {
  type KeyboardEvent,
  type MouseEvent,
  type ReactNode,
  type RefCallback,
  type RefObject,
  useCallback,
  useEffect,
  useLayoutEffect,
  useMemo,
  useRef,
  useState,
} from "react";
import { useVirtualScroll } from "#ui/kit/foundation/useVirtualScroll.ts";

/** Where a row of a long table is drawn. */
export interface RowPlace {
  /** Pixels below the header. */
  readonly offset: number;
  /** A reference for the row's element, which tells how high it is. */
  readonly measure: RefCallback<HTMLDivElement>;
}

export interface VirtualRowsProps {
  readonly count: number;
  /** In pixels: that of the header, and of rows that aren't measured yet. */
  readonly rowHeight: number;
  /** A new object scrolls again. */
  readonly scrollTo?: { readonly index: number };
  /** Moves the focus by keys among the rows that are drawn. */
  readonly onKeyDown: (event: KeyboardEvent<HTMLElement>) => void;
  readonly onMouseDown: (event: MouseEvent) => void;
  readonly ref: RefObject<HTMLDivElement | null>;
  readonly children: (index: number, place: RowPlace) => ReactNode;
}

/** The rows of a long table that are in view. Scrolling draws only this again. */
export function VirtualRows({ count, rowHeight, scrollTo, onKeyDown, onMouseDown, ref, children }: VirtualRowsProps) {
  // The row with the focus stays, however far it is scrolled away.
  const [focusedIndex, setFocusedIndex] = useState<number>();
  // Not a reference to it: what stands around the rows has its own later than they do.
  const getScrollElement = () => ref.current?.closest<HTMLElement>(".dxu-table-scroller") ?? null;
  const { virtualizer } = useVirtualScroll<HTMLElement, HTMLDivElement>({
    count,
    getScrollElement,
    estimateSize: useCallback(() => rowHeight, [rowHeight]),
    // The header stands above the rows, and covers those that scroll below it.
    scrollMargin: rowHeight,
    scrollPaddingStart: rowHeight,
    keptIndex: focusedIndex,
  });
  const measure = useMemo(() => (element: HTMLDivElement | null) => virtualizer.measureElement(element), [virtualizer]);
  useEffect(() => {
    if (scrollTo) virtualizer.scrollToIndex(scrollTo.index);
  }, [scrollTo, virtualizer]);

  // A row that keys lead to has the focus as soon as it is drawn.
  const wantedIndex = useRef<number>(undefined);
  const focusWanted = () => {
    const row = ref.current?.querySelector<HTMLElement>(`:scope > [data-dxu-index="${wantedIndex.current}"]`);
    if (!row) return;
    wantedIndex.current = undefined;
    row.focus({ preventScroll: true });
  };
  useLayoutEffect(focusWanted);
  const moveFocus = (event: KeyboardEvent<HTMLElement>) => {
    const { key, target } = event;
    const page = Math.max(Math.floor((getScrollElement()?.clientHeight ?? 0) / rowHeight) - 2, 1);
    const steps: Readonly<Record<string, number>> = {
      ArrowDown: 1,
      ArrowUp: -1,
      PageDown: page,
      PageUp: -page,
      Home: -count,
      End: count,
    };
    const step = steps[key];
    const row = target as HTMLElement;
    // Without roving focus the rows have none of their own.
    if (!step || event.defaultPrevented || row.parentElement !== ref.current) return onKeyDown(event);
    event.preventDefault();
    const index = wantedIndex.current ?? Number(row.dataset.dxuIndex);
    wantedIndex.current = Math.min(Math.max(index + step, 0), count - 1);
    virtualizer.scrollToIndex(wantedIndex.current);
    focusWanted();
  };
  return (
    // biome-ignore lint/a11y/useSemanticElements: the parts of the table are flexible boxes with the roles of a table
    <div
      ref={ref}
      role="rowgroup"
      className="dxu-table-body"
      style={{ height: virtualizer.getTotalSize(), position: "relative" }}
      onKeyDown={moveFocus}
      onMouseDown={onMouseDown}
      onFocus={({ target }) => {
        const row = target.closest<HTMLElement>("[data-dxu-index]");
        setFocusedIndex(row ? Number(row.dataset.dxuIndex) : undefined);
      }}
      onBlur={() => setFocusedIndex(undefined)}
    >
      {virtualizer.getVirtualItems().map(({ index, start }) => children(index, { offset: start - rowHeight, measure }))}
    </div>
  );
}
