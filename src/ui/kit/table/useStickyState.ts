/*
 * Measures a scroller on mount and on each scroll, and returns the result as data attributes to
 * spread along with the `onScroll` handler.
 */
import { type RefObject, useCallback, useLayoutEffect, useState } from "react";
import type { ShownColumn } from "./Column.ts";

/** Marks the table while columns are hidden behind the sticky ones. */
export function useStickyState<Data>(
  scroller: RefObject<HTMLDivElement | null>,
  columns: readonly ShownColumn<Data>[],
) {
  const [{ left, right }, setScrolled] = useState({ left: false, right: false });
  const hasSticky = columns.some(({ stickySide }) => stickySide !== undefined);
  const update = useCallback(() => {
    const { current } = scroller;
    if (!current || !hasSticky) return;
    // Rounded up, since `scrollLeft` can be a fraction: at 599.5 with a width of 1000 in a view of
    // 400, 600 < 600 is false and the end counts as reached.
    const next = {
      right: current.scrollLeft !== 0,
      left: Math.ceil(current.scrollLeft) < current.scrollWidth - current.clientWidth,
    };
    // Returning `last` itself spares a redraw on scrolls that change neither flag.
    setScrolled((last) => (last.left === next.left && last.right === next.right ? last : next));
  }, [scroller, hasSticky]);
  useLayoutEffect(update, [update]);
  return {
    onScroll: update,
    "data-dxu-scrolled-left": left || undefined,
    "data-dxu-scrolled-right": right || undefined,
  };
}
