/*
 * Connects a tree model to what draws it and to what handles its events. Each render turns the
 * model into its list of visible nodes, which goes to the loading of root nodes, to the `Loader`
 * and to the renderer. What people do goes through a `TreeEventDispatcher` to the handler of the
 * owner, and its effect returns as a new `model`.
 */
import { type ReactNode, useMemo } from "react";
import { Loader, type LoaderProps } from "./Loader.tsx";
import type { TreeNodeLoader } from "./load/AbstractTreeNodeLoader.ts";
import type { TreeModel } from "./model/TreeModel.ts";
import { computeVisibleNodes, type VisibleTreeNodes } from "./model/visibleNodes.ts";
import { useRootNodeLoader } from "./nodeLoading.ts";
import { TreeEventDispatcher } from "./select/TreeEventDispatcher.ts";
import type { TreeEvents } from "./select/TreeEvents.ts";
import { SelectionMode } from "./select/TreeSelection.ts";
import { TreeRenderer, type TreeRendererProps } from "./TreeRenderer.tsx";

export interface ControlledTreeProps
  extends Pick<
      TreeRendererProps,
      "nodeHighlightingProps" | "onItemsRendered" | "descriptionsEnabled" | "iconsEnabled" | "aria-label"
    >,
    Pick<LoaderProps, "spinnerRenderer" | "noDataRenderer"> {
  /** Take it from `useTreeModel`. */
  readonly model: TreeModel;
  /**
   * Events read the model from its `modelSource`, so that has to be the source that `model` comes
   * from.
   */
  readonly nodeLoader: TreeNodeLoader;
  /** Mostly a `TreeEventHandler`. */
  readonly eventsHandler: TreeEvents;
  readonly selectionMode?: SelectionMode;
  /** Draws the nodes in place of a `TreeRenderer`. */
  readonly treeRenderer?: (props: TreeRendererProps) => ReactNode;
}

/** A tree whose owner holds its state, and decides what becomes of what people do to it. */
export function ControlledTree({
  model,
  nodeLoader,
  eventsHandler,
  selectionMode = SelectionMode.Single,
  treeRenderer,
  spinnerRenderer,
  noDataRenderer,
  ...rendererProps
}: ControlledTreeProps) {
  const visibleNodes = getVisibleNodes(model);
  const treeActions = useMemo(() => {
    // Reads the model when it is asked, not the one of this render. That is why the dispatcher can
    // outlast changes of the model, which is missing from the dependencies on purpose.
    const getLatest = () => getVisibleNodes(nodeLoader.modelSource.getModel());
    return new TreeEventDispatcher(eventsHandler, nodeLoader, selectionMode, getLatest);
  }, [eventsHandler, nodeLoader, selectionMode]);
  const isLoading = useRootNodeLoader(visibleNodes, nodeLoader);
  const isMultiselectable = selectionMode === SelectionMode.Multiple || selectionMode === SelectionMode.Extended;
  const props = { ...rendererProps, visibleNodes, nodeLoader, treeActions, isMultiselectable };
  return (
    <Loader
      loading={isLoading}
      noData={visibleNodes.getNumRootNodes() === 0}
      spinnerRenderer={spinnerRenderer}
      noDataRenderer={noDataRenderer}
    >
      {treeRenderer ? treeRenderer(props) : <TreeRenderer {...props} />}
    </Loader>
  );
}

/** What each version of a model shows. */
const listed = new WeakMap<TreeModel, VisibleTreeNodes>();

/**
 * Rendering and events share one list for each model object. This relies on a changed model being
 * a new object: one altered in place would keep its old list. The weak keys let go of old
 * versions.
 */
function getVisibleNodes(model: TreeModel): VisibleTreeNodes {
  const known = listed.get(model);
  if (known) return known;
  const nodes = computeVisibleNodes(model);
  listed.set(model, nodes);
  return nodes;
}
