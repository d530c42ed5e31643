import { type RefObject, useCallback, useLayoutEffect, useRef, useState } from "react";
import { flushSync } from "react-dom";
import { useLatestRef } from "#ui/kit/foundation/lifecycleHooks.ts";
import { useOwnWindow } from "#ui/kit/theme/useOwnWindow.ts";
import type { RowPlaces } from "./RowPlaces.ts";

/** Rows in and around what is seen of a list, all included. `undefined` while there is nothing to see. */
export interface RenderedRowsRange {
  readonly overscanStartIndex: number;
  readonly visibleStartIndex: number;
  readonly visibleStopIndex: number;
  readonly overscanStopIndex: number;
}

/** Rows beyond the edges, so that slow scrolling finds them drawn. */
const overscan = 8;

/** Returns which rows are to be drawn in an element that scrolls. */
export function useRowWindow(
  scroller: RefObject<HTMLElement | null>,
  places: RowPlaces,
): RenderedRowsRange | undefined {
  const [range, setRange] = useState<RenderedRowsRange>();
  const latest = useLatestRef(places);
  const window = useOwnWindow();
  /** What the element had last. Asking it after a change would force the browser to lay out the page at once. */
  const view = useRef({ scrollTop: 0, clientHeight: 0 });
  const update = useCallback(() => {
    setRange((last) => keepEqual(last, findRange(view.current, latest.current)));
  }, [latest]);
  useLayoutEffect(() => {
    const element = scroller.current;
    if (!element) return;
    const measure = () => {
      view.current = { scrollTop: element.scrollTop, clientHeight: element.clientHeight };
      update();
    };
    // In the same frame: it would show blank areas otherwise.
    const measureNow = () => flushSync(measure);
    const observer = new window.ResizeObserver(measureNow);
    observer.observe(element);
    element.addEventListener("scroll", measureNow, { passive: true });
    measure();
    return () => {
      observer.disconnect();
      element.removeEventListener("scroll", measureNow);
    };
  }, [scroller, update, window]);
  // biome-ignore lint/correctness/useExhaustiveDependencies: other rows are in view
  useLayoutEffect(update, [places, update]);
  return range && cutRange(range, places.count - 1);
}

/** Until it is found again, a range may be one of a longer list. */
function cutRange(range: RenderedRowsRange, last: number): RenderedRowsRange | undefined {
  if (range.overscanStopIndex <= last) return range;
  if (last < 0) return undefined;
  const cut = (index: number) => Math.min(index, last);
  return {
    overscanStartIndex: cut(range.overscanStartIndex),
    visibleStartIndex: cut(range.visibleStartIndex),
    visibleStopIndex: cut(range.visibleStopIndex),
    overscanStopIndex: last,
  };
}

function findRange(
  { scrollTop, clientHeight }: Pick<HTMLElement, "scrollTop" | "clientHeight">,
  places: RowPlaces,
): RenderedRowsRange | undefined {
  if (clientHeight === 0 || places.count === 0) return undefined;
  const visibleStartIndex = places.getIndexAt(scrollTop);
  const visibleStopIndex = places.getIndexAt(scrollTop + clientHeight - 1);
  return {
    overscanStartIndex: Math.max(visibleStartIndex - overscan, 0),
    visibleStartIndex,
    visibleStopIndex,
    overscanStopIndex: Math.min(visibleStopIndex + overscan, places.count - 1),
  };
}

function keepEqual(last: RenderedRowsRange | undefined, next: RenderedRowsRange | undefined) {
  const isEqual =
    last?.visibleStartIndex === next?.visibleStartIndex &&
    last?.visibleStopIndex === next?.visibleStopIndex &&
    last?.overscanStopIndex === next?.overscanStopIndex;
  return isEqual ? last : next;
}
