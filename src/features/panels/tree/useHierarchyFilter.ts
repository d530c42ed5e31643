import { useEffect, useState } from "react";
import type { HierarchyFilteringPath } from "#features/panels/hierarchy/filtering/HierarchyFilteringPath.ts";
import type { HierarchyFilter } from "#features/panels/hierarchy/HierarchyProvider.ts";

/** Finds the ways to the nodes that are wanted. The signal says when nobody wants them any more. */
export type GetFilteredPaths = (signal: AbortSignal) => Promise<readonly HierarchyFilteringPath[]>;

export interface HierarchyFilterState {
  /** Stays the last one until the next is there. */
  readonly filtering?: HierarchyFilter;
  readonly error?: unknown;
}

const noFilter: HierarchyFilterState = {};

/** Looks for the nodes that a tree is to show alone; without a function it shows all. */
export function useHierarchyFilter(getFilteredPaths: GetFilteredPaths | undefined): HierarchyFilterState {
  const [state, setState] = useState(noFilter);
  useEffect(() => {
    if (!getFilteredPaths) {
      setState(noFilter);
      return;
    }
    const controller = new AbortController();
    const { signal } = controller;
    getFilteredPaths(signal).then(
      (paths) => signal.aborted || setState({ filtering: { paths } }),
      (error: unknown) => signal.aborted || setState({ error }),
    );
    return () => controller.abort();
  }, [getFilteredPaths]);
  return getFilteredPaths ? state : noFilter;
}
