import { type RefCallback, useCallback, useEffect, useMemo, useRef } from "react";
import { useLatestRef } from "#ui/kit/foundation/lifecycleHooks.ts";
import type { TableRow } from "./rows.ts";

export interface ScrollToRowOptions<Data> {
  readonly data: readonly Data[];
  readonly enableVirtualization: boolean;
  /** The rows that are listed now. */
  readonly page: readonly TableRow<Data>[];
  /** With pages nothing is scrolled to. */
  readonly paginatorRenderer?: unknown;
  /** Returns an index in `page`; negative for none. */
  readonly scrollToRow?: (page: readonly TableRow<Data>[], data: readonly Data[]) => number;
}

/**
 * Finds the row that the owner of a table wants to see: again for each new `scrollToRow`, not when the data change. Without
 * virtualization the row is scrolled to by itself, with it `scrollToIndex` is for the virtualizer.
 */
export function useScrollToRow<Data>({
  data,
  enableVirtualization,
  page,
  paginatorRenderer,
  scrollToRow,
}: ScrollToRowOptions<Data>): {
  readonly scrollToIndex: number | undefined;
  readonly tableRowRef: (row: TableRow<Data>) => RefCallback<HTMLElement>;
} {
  const elements = useRef(new Map<string, HTMLElement>());
  const latest = useLatestRef({ data, page });
  const hasPages = Boolean(paginatorRenderer);
  const scrollToIndex = useMemo(() => {
    if (!scrollToRow || hasPages) return undefined;
    const index = scrollToRow(latest.current.page, latest.current.data);
    return index < 0 ? undefined : index;
  }, [scrollToRow, hasPages, latest]);

  // biome-ignore lint/correctness/useExhaustiveDependencies: another function may want the same row once more
  useEffect(() => {
    if (enableVirtualization || scrollToIndex === undefined) return;
    const id = latest.current.page[scrollToIndex]?.id;
    if (id !== undefined) elements.current.get(id)?.scrollIntoView({ block: "nearest" });
  }, [scrollToRow, scrollToIndex, enableVirtualization, latest]);

  const refs = useRef(new Map<string, RefCallback<HTMLElement>>());
  const tableRowRef = useCallback(({ id }: TableRow<Data>) => {
    // The same each time, so that rows aren't drawn again.
    let ref = refs.current.get(id);
    if (!ref) {
      ref = (element) => {
        if (element) elements.current.set(id, element);
        else {
          elements.current.delete(id);
          refs.current.delete(id);
        }
      };
      refs.current.set(id, ref);
    }
    return ref;
  }, []);
  return { scrollToIndex, tableRowRef };
}
