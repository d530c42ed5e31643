/*
 * Joins the state of a presentation tree to the general tree controls and draws its levels with
 * filter buttons. PresentationTree waits until the state has an event handler. LoadedTree then
 * shows either the filtered loader or the plain one, and calls a custom renderer only for the
 * plain one. PresentationTreeRenderer fits that slot: it gets the filter callbacks and the dialog
 * from one hook and hands the callbacks down to the rows.
 */
import { type ReactNode, useCallback } from "react";
import { useUnreactiveCallback } from "#ui/kit/foundation/lifecycleHooks.ts";
import { ControlledTree, type ControlledTreeProps } from "#ui/tree/ControlledTree.tsx";
import type { PagedTreeNodeLoader } from "#ui/tree/load/PagedTreeNodeLoader.ts";
import { useTreeModel } from "#ui/tree/model/TreeModelSource.ts";
import type { TreeNodeRendererProps } from "#ui/tree/TreeNodeRenderer.tsx";
import { TreeRenderer, type TreeRendererProps } from "#ui/tree/TreeRenderer.tsx";
import { PresentationTreeNodeRenderer } from "./filter/PresentationTreeNodeRenderer.tsx";
import {
  type UseFilterablePresentationTreeProps,
  useFilterablePresentationTree,
} from "./filter/useFilterablePresentationTree.tsx";
import type { PresentationTreeDataProvider } from "./PresentationTreeDataProvider.ts";
import type { PresentationTreeState } from "./usePresentationTreeState.ts";

type NodeLoader = PagedTreeNodeLoader<PresentationTreeDataProvider>;

export interface PresentationTreeProps
  extends Omit<
    ControlledTreeProps,
    "model" | "nodeLoader" | "eventsHandler" | "onItemsRendered" | "nodeHighlightingProps" | "treeRenderer"
  > {
  /** Comes from `usePresentationTreeState`. */
  readonly state: PresentationTreeState;
  /** Draws the nodes, mostly as a `PresentationTreeRenderer`. */
  readonly treeRenderer?: (props: TreeRendererProps & { readonly nodeLoader: NodeLoader }) => ReactNode;
}

/** Shows the nodes that a ruleset describes. */
export function PresentationTree({ state, ...props }: PresentationTreeProps) {
  const { eventHandler } = state;
  // Without a handler the empty value itself is returned, for which React draws nothing. Putting
  // the narrowed handler back into the state is what meets the stricter type of LoadedTree.
  return eventHandler && <LoadedTree {...props} state={{ ...state, eventHandler }} />;
}

interface LoadedTreeProps extends PresentationTreeProps {
  readonly state: PresentationTreeState & Required<Pick<PresentationTreeState, "eventHandler">>;
}

function LoadedTree({ state, treeRenderer, ...props }: LoadedTreeProps) {
  const { nodeLoader, filteringResult, eventHandler, onItemsRendered } = state;
  // A filtered loader wins as soon as there is one. The model and the loader given to the tree
  // both come from this value, so they can't belong to different trees.
  const shownLoader = filteringResult?.filteredNodeLoader ?? nodeLoader;
  return (
    <ControlledTree
      {...props}
      model={useTreeModel(shownLoader.modelSource)}
      nodeLoader={shownLoader}
      eventsHandler={eventHandler}
      onItemsRendered={onItemsRendered}
      nodeHighlightingProps={filteringResult?.highlightProps}
      // What was found has no levels to filter.
      treeRenderer={
        treeRenderer && shownLoader === nodeLoader
          ? (rendererProps) => treeRenderer({ ...rendererProps, nodeLoader })
          : undefined
      }
    />
  );
}

export interface PresentationTreeRendererProps
  extends Omit<TreeRendererProps, "nodeLoader" | "nodeRenderer">,
    UseFilterablePresentationTreeProps {}

/** Draws a tree whose levels people can filter one by one. */
export function PresentationTreeRenderer({ nodeLoader, onFilterApplied, ...props }: PresentationTreeRendererProps) {
  const { onFilterClick, onClearFilterClick, filterDialog } = useFilterablePresentationTree({
    nodeLoader,
    onFilterApplied,
  });
  // The row renderer below depends on these two callbacks alone, so it stays the same function for
  // as long as they do.
  const filter = useUnreactiveCallback(onFilterClick);
  const clear = useUnreactiveCallback(onClearFilterClick);
  // Another function would draw all rows again.
  const renderNode = useCallback(
    (nodeProps: TreeNodeRendererProps) => (
      <PresentationTreeNodeRenderer {...nodeProps} onFilterClick={filter} onClearFilterClick={clear} />
    ),
    [filter, clear],
  );
  // The dialog stands beside the tree and not inside a row, so it doesn't vanish when the row it
  // was opened from is no longer drawn.
  return (
    <>
      <TreeRenderer {...props} nodeLoader={nodeLoader} nodeRenderer={renderNode} />
      {filterDialog}
    </>
  );
}
