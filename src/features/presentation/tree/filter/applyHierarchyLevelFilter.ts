import { useEffect, useMemo } from "react";
import type { Subscription } from "rxjs";
import type { PresentationInstanceFilterInfo } from "#features/presentation/filter/PresentationInstanceFilter.ts";
import {
  isFilterablePresentationTreeNodeItem,
  withActiveFilter,
} from "#features/presentation/tree/PresentationTreeNodeItem.ts";
import type { TreeNodeLoader } from "#ui/tree/load/AbstractTreeNodeLoader.ts";
import type { TreeModelSource } from "#ui/tree/model/TreeModelSource.ts";

export interface HierarchyLevelFilteringActions {
  readonly applyFilter: (nodeId: string, info: PresentationInstanceFilterInfo) => void;
  readonly clearFilter: (nodeId: string) => void;
}

/** Returns what filters the levels of a tree one by one. A newer filter of a level ends the loading for an older one. */
export function useHierarchyLevelFiltering({
  nodeLoader,
  modelSource,
}: {
  readonly nodeLoader: TreeNodeLoader;
  readonly modelSource: TreeModelSource;
}): HierarchyLevelFilteringActions {
  const { actions, cancelAll } = useMemo(() => {
    const loads = new Map<string, Subscription>();
    const change = (nodeId: string, info?: PresentationInstanceFilterInfo) => {
      loads.get(nodeId)?.unsubscribe();
      loads.delete(nodeId);
      const forget = (id: string) => loads.delete(id);
      const load = applyHierarchyLevelFilter(nodeLoader, modelSource, nodeId, forget, info);
      if (load && !load.closed) loads.set(nodeId, load);
    };
    return {
      actions: { applyFilter: change, clearFilter: (nodeId: string) => change(nodeId) },
      cancelAll() {
        for (const load of loads.values()) load.unsubscribe();
      },
    };
  }, [nodeLoader, modelSource]);
  useEffect(() => cancelAll, [cancelAll]);
  return actions;
}

/**
 * Gives the level below a node a filter, or takes it away, and loads the level again if people see it. Returns the loading;
 * nothing when there is none.
 */
export function applyHierarchyLevelFilter(
  nodeLoader: TreeNodeLoader,
  modelSource: TreeModelSource,
  nodeId: string,
  onComplete: (nodeId: string) => void,
  info?: PresentationInstanceFilterInfo,
): Subscription | undefined {
  modelSource.modifyModel((model) => {
    const node = model.getNode(nodeId);
    if (!node || !isFilterablePresentationTreeNodeItem(node.item)) return;
    node.item = withActiveFilter(node.item, info);
    if (info) {
      node.isExpanded = true;
      node.isLoading = true;
    }
    model.clearChildren(nodeId);
  });
  const node = modelSource.getModel().getNode(nodeId);
  if (!node?.isExpanded || node.numChildren !== undefined) return undefined;
  const end = () => onComplete(nodeId);
  return nodeLoader.loadNode(node, 0).subscribe({ complete: end, error: end });
}
