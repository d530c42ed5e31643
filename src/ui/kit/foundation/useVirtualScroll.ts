import {
  defaultRangeExtractor,
  type Range,
  useVirtualizer,
  type Virtualizer,
  type VirtualizerOptions,
} from "@tanstack/react-virtual";
import { useCallback, useMemo } from "react";

type Params<S extends Element, I extends Element> = Pick<
  VirtualizerOptions<S, I>,
  "count" | "getScrollElement" | "estimateSize"
> &
  Partial<VirtualizerOptions<S, I>> & {
    /** A row that is drawn however far it is scrolled away, such as the one with the focus. */
    readonly keptIndex?: number;
  };

/** For the element that holds the rows: they are placed in it by their `start`. */
const css = "position: relative; width: 100%;";

/** Draws only those rows of a long list that are in view. Each carries its index in "data-dxu-index". */
export function useVirtualScroll<S extends Element, I extends Element>({
  keptIndex = -1,
  ...params
}: Params<S, I>): { readonly virtualizer: Virtualizer<S, I>; readonly css: string } {
  const rangeExtractor = useCallback(
    (range: Range) => {
      const indexes = defaultRangeExtractor(range);
      if (keptIndex < 0 || keptIndex >= range.count || indexes.includes(keptIndex)) return indexes;
      return keptIndex < range.startIndex ? [keptIndex, ...indexes] : [...indexes, keptIndex];
    },
    [keptIndex],
  );
  const virtualizer = useVirtualizer<S, I>({
    indexAttribute: "data-dxu-index",
    overscan: 10,
    rangeExtractor,
    ...params,
  });
  return useMemo(() => {
    // The rows of this update must be there before the place is computed.
    const scrollToIndex: Virtualizer<S, I>["scrollToIndex"] = (index, options) => {
      setTimeout(() => virtualizer.scrollToIndex(index, { align: "auto", ...options }));
    };
    const wrapped = new Proxy(virtualizer, {
      get: (target, name) => (name === "scrollToIndex" ? scrollToIndex : Reflect.get(target, name, target)),
    });
    return { virtualizer: wrapped, css };
  }, [virtualizer]);
}
