import { type RefObject, useLayoutEffect, useState } from "react";
import { flushSync } from "react-dom";
import { getWindow } from "#ui/kit/foundation/documents.ts";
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
  useLayoutEffect(() => {
    const element = scroller.current;
    if (!element) return;
    const update = () => setRange((last) => keepEqual(last, findRange(element, places)));
    // In the same frame: it would show blank areas otherwise.
    const updateNow = () => flushSync(update);
    const observer = new (getWindow(element).ResizeObserver)(updateNow);
    observer.observe(element);
    element.addEventListener("scroll", updateNow, { passive: true });
    update();
    return () => {
      observer.disconnect();
      element.removeEventListener("scroll", updateNow);
    };
  }, [scroller, places]);
  // Until the effect has run, the range may be one of a longer list.
  return range && range.overscanStopIndex < places.count ? range : undefined;
}

function findRange({ scrollTop, clientHeight }: HTMLElement, places: RowPlaces): RenderedRowsRange | undefined {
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
