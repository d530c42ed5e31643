/*
 * Lays models out in columns that fit the measured width, and places each tile by its row and
 * column. The virtualizer picks the rows to draw and asks for more models near the end. The index
 * of the focused tile ties in with this: its row is passed as the one to keep.
 */
import { type ReactNode, useCallback, useLayoutEffect, useRef, useState } from "react";
import type { VarnixRecord } from "#clients/models/hubRecords.ts";
import { useContainerWidth } from "#ui/kit/foundation/elementHooks.ts";
import { useVirtualScroll } from "#ui/kit/foundation/useVirtualScroll.ts";
import { SharedModelTile } from "./SharedModelTile.tsx";
import { isLeftModel } from "./tileFocus.ts";
import "./ModelGrid.css";

export interface ModelGridProps {
  readonly varnixs: readonly VarnixRecord[];
  readonly label: string;
  /** Called when people come near the end. */
  readonly onEndReached: () => void;
  /** Follows the last tile. */
  readonly children?: ReactNode;
}

// In pixels; the last two are as in `ModelTile.css`.
const minTileWidth = 232;
const gap = 16;
const textHeight = 78;
const pictureRatio = 1.9;

/** Models as tiles. Only the rows in sight are drawn, so any number of models scrolls like a few. */
export function ModelGrid({ varnixs, label, onEndReached, children }: ModelGridProps) {
  const scroller = useRef<HTMLDivElement>(null);
  const [observe, width] = useContainerWidth<HTMLUListElement>();
  // Starts at the model that people left, if it's in the list, or else at -1, which stands for no
  // tile.
  const [focused, setFocused] = useState(() => varnixs.findIndex(({ id }) => isLeftModel(id)));
  // At a width of 1000 this gives floor(1016 / 248) = 4 columns, tiles 238 wide and rows of 126 +
  // 78 + 16 = 220. A narrow page still gets one column.
  const columns = Math.max(Math.floor((width + gap) / (minTileWidth + gap)), 1);
  const tileWidth = (width - (columns - 1) * gap) / columns;
  const rowHeight = Math.ceil(tileWidth / pictureRatio) + textHeight + gap;
  const count = Math.ceil(varnixs.length / columns);
  // Before the width is known there are no rows, so none is laid out for a width of 0.
  const { virtualizer } = useVirtualScroll<HTMLDivElement, HTMLDivElement>({
    count: width > 0 ? count : 0,
    getScrollElement: () => scroller.current,
    estimateSize: useCallback(() => rowHeight, [rowHeight]),
    overscan: 2,
    keptIndex: Math.floor(focused / columns),
    onChange: ({ range }) => {
      // With 10 rows this holds from index 7 on. It can hold for several changes in a row, so
      // `onEndReached` has to bear repeated calls.
      if (range && range.endIndex >= count - 3) onEndReached();
    },
  });
  // biome-ignore lint/correctness/useExhaustiveDependencies: the rows keep their places until they are asked for again
  useLayoutEffect(() => virtualizer.measure(), [virtualizer, rowHeight]);
  // `aria-posinset` counts from 1 over the whole list, not just the drawn rows, and the focus
  // handler reads it back: position 5 gives index 4. Focus outside a tile gives -1.
  return (
    <div ref={scroller} className="model-scroller">
      <ul
        ref={observe}
        aria-label={label}
        className="model-rows"
        style={{ height: virtualizer.getTotalSize() }}
        onFocus={({ target }) => setFocused(Number(target.closest("li")?.getAttribute("aria-posinset") ?? 0) - 1)}
      >
        {virtualizer.getVirtualItems().flatMap(({ index: row, start }) =>
          varnixs.slice(row * columns, (row + 1) * columns).map((varnix, column) => (
            <li
              key={varnix.id}
              aria-posinset={row * columns + column + 1}
              aria-setsize={varnixs.length}
              style={{ translate: `${column * (tileWidth + gap)}px ${start}px`, width: tileWidth }}
            >
              <SharedModelTile varnix={varnix} />
            </li>
          )),
        )}
      </ul>
      {children}
    </div>
  );
}
