import { useEffect, useState } from "react";
import type { HierarchyFilteringPath } from "#features/panels/hierarchy/filtering/HierarchyFilteringPath.ts";
import type { HierarchyFilter } from "#features/panels/hierarchy/HierarchyProvider.ts";

/** Finds the ways to the nodes that are wanted. The signal says when nobody wants them any more. */
export type GetFilteredPaths = (signal: AbortSignal) => Promise<readonly HierarchyFilteringPath[]>;

export interface HierarchyFilterState {
  /** Stays the last one until the next is there. */
  readonly filtering?: HierarchyFilter;
  readonly error?: unknown;
  /** Whether something else is looked for by now. */
  readonly isOutdated: boolean;
}

const noFilter: HierarchyFilterState = { isOutdated: false };

/** Looks for the nodes that a tree is to show alone; without a function it shows all. */
export function useHierarchyFilter(getFilteredPaths: GetFilteredPaths | undefined): HierarchyFilterState {
  const [state, setState] = useState<Omit<HierarchyFilterState, "isOutdated"> & { readonly source?: GetFilteredPaths }>(
    {},
  );
  useEffect(() => {
    if (!getFilteredPaths) {
      setState({});
      return;
    }
    const controller = new AbortController();
    const { signal } = controller;
    getFilteredPaths(signal).then(
      (paths) => signal.aborted || setState({ filtering: { paths }, source: getFilteredPaths }),
      (error: unknown) => signal.aborted || setState({ error, source: getFilteredPaths }),
    );
    return () => controller.abort();
  }, [getFilteredPaths]);
  return getFilteredPaths ? { ...state, isOutdated: state.source !== getFilteredPaths } : noFilter;
}
