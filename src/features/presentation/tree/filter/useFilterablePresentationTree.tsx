/*
 * Holds the item whose filter dialog is open and turns the dialog's answer into a filter change in
 * the tree. A click looks the node up in the loader's model and stores its item, which makes the
 * dialog appear. The answer then goes to the level filtering, which changes that same model and
 * loads through that same loader.
 */
import { type ReactNode, useState } from "react";
import type { PresentationInstanceFilterInfo } from "#features/presentation/filter/PresentationInstanceFilter.ts";
import type { PresentationTreeDataProvider } from "#features/presentation/tree/PresentationTreeDataProvider.ts";
import {
  isFilterablePresentationTreeNodeItem,
  isPresentationTreeNodeItem,
  type PresentationTreeNodeItem,
} from "#features/presentation/tree/PresentationTreeNodeItem.ts";
import type { PagedTreeNodeLoader } from "#ui/tree/load/PagedTreeNodeLoader.ts";
import { useHierarchyLevelFiltering } from "./applyHierarchyLevelFilter.ts";
import { TreeNodeFilterBuilderDialog } from "./TreeNodeFilterBuilderDialog.tsx";

export interface UseFilterablePresentationTreeProps {
  readonly nodeLoader: PagedTreeNodeLoader<PresentationTreeDataProvider>;
  /**
   * Called only when a filter is set; taking one away through the dialog or the clear button does
   * not reach it.
   */
  readonly onFilterApplied?: (info: PresentationInstanceFilterInfo) => void;
}

export interface UseFilterablePresentationTreeResult {
  readonly onFilterClick: (nodeId: string) => void;
  readonly onClearFilterClick: (nodeId: string) => void;
  /** The dialog to show beside the tree; nothing while there is none. */
  readonly filterDialog: ReactNode;
}

/** Lets people filter what lies below a node. */
export function useFilterablePresentationTree({
  nodeLoader,
  onFilterApplied,
}: UseFilterablePresentationTreeProps): UseFilterablePresentationTreeResult {
  const { modelSource, dataProvider } = nodeLoader;
  const { applyFilter, clearFilter } = useHierarchyLevelFiltering({ nodeLoader, modelSource });
  // The item itself is kept, not its id, so an open dialog goes on with the item as it was at the
  // click.
  const [filterNode, setFilterNode] = useState<PresentationTreeNodeItem>();
  const close = () => setFilterNode(undefined);
  // A missing `info` means that the dialog was applied without any condition, so the level loses
  // its filter.
  const apply = (nodeId: string, info: PresentationInstanceFilterInfo | undefined) => {
    if (info) {
      applyFilter(nodeId, info);
      onFilterApplied?.(info);
    } else clearFilter(nodeId);
    close();
  };
  return {
    onFilterClick(nodeId) {
      const item = modelSource.getModel().getNode(nodeId)?.item;
      // An id that is not in the model, or an item of another kind, leaves the dialog state as it
      // was.
      if (item && isPresentationTreeNodeItem(item)) setFilterNode(item);
    },
    onClearFilterClick: clearFilter,
    filterDialog: filterNode && isFilterablePresentationTreeNodeItem(filterNode) && (
      <TreeNodeFilterBuilderDialog
        filterNode={filterNode}
        dataProvider={dataProvider}
        onApply={(info) => apply(filterNode.id, info)}
        onClose={close}
      />
    ),
  };
}
