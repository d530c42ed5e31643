/*
 * Maps the flat list of visible nodes to rows that are addressed by index, and maps what happens
 * to a row back to the id of its node. `TreeRows` asks `rows` for measures and states and
 * `renderRow` for content; an entry that isn't loaded becomes a `PlaceholderNode`, which starts
 * its loading. An active match is reached in two steps: a layout effect scrolls to the row of its
 * node, then the drawn label reports back and the match itself is scrolled into view.
 */
import {
  type ComponentType,
  type ReactNode,
  type Ref,
  type RefObject,
  useCallback,
  useImperativeHandle,
  useLayoutEffect,
  useMemo,
  useRef,
} from "react";
import { getWindow } from "#ui/kit/foundation/documents.ts";
import { useUnreactiveCallback } from "#ui/kit/foundation/lifecycleHooks.ts";
import { type HighlightableTreeProps, HighlightingEngine } from "./HighlightingEngine.tsx";
import type { TreeNodeLoader } from "./load/AbstractTreeNodeLoader.ts";
import { isTreeModelNode, type TreeModelNode } from "./model/TreeModel.ts";
import type { VisibleTreeNodes } from "./model/visibleNodes.ts";
import { type RowAlignment, type TreeRowSource, TreeRows, type TreeRowsHandle } from "./rows/TreeRows.tsx";
import type { RenderedRowsRange } from "./rows/useRowWindow.ts";
import {
  getExpanded,
  PlaceholderNode,
  type TreeActions,
  TreeNodeRenderer,
  type TreeNodeRendererProps,
} from "./TreeNodeRenderer.tsx";

export interface TreeRendererProps {
  readonly visibleNodes: VisibleTreeNodes;
  readonly nodeLoader: TreeNodeLoader;
  readonly treeActions: TreeActions;
  /**
   * A renderer of one's own has to call `onLabelRendered` after drawing. Otherwise the row of an
   * active match is scrolled to, but not the match within its label.
   */
  readonly nodeRenderer?: ComponentType<TreeNodeRendererProps> | ((props: TreeNodeRendererProps) => ReactNode);
  /** In pixels. */
  readonly nodeHeight?: (node: TreeModelNode | undefined) => number;
  /**
   * Changes the heights as well: without descriptions and `nodeHeight`, all rows share one fixed
   * height.
   */
  readonly descriptionsEnabled?: boolean;
  readonly iconsEnabled?: boolean;
  readonly nodeHighlightingProps?: HighlightableTreeProps;
  readonly isMultiselectable?: boolean;
  readonly onItemsRendered?: (range: RenderedRowsRange) => void;
  readonly "aria-label"?: string;
  readonly ref?: Ref<TreeRendererHandle>;
}

export interface TreeRendererHandle {
  /** Scrolls to a node that is visible. */
  scrollToNode(nodeId: string, alignment?: RowAlignment): void;
}

/** A row is a little higher than what is in it. */
const rowHeight = 24 + 2;
/**
 * 45 pixels instead of 26, for nodes that have a description while descriptions are enabled and no
 * `nodeHeight` is given.
 */
const rowHeightWithDescription = 43 + 2;

/** Draws the nodes that are in view, and loads those that aren't there yet. */
export function TreeRenderer({
  visibleNodes,
  nodeLoader,
  treeActions,
  nodeRenderer: NodeRenderer = TreeNodeRenderer,
  nodeHeight,
  descriptionsEnabled = false,
  iconsEnabled = true,
  nodeHighlightingProps,
  isMultiselectable,
  onItemsRendered,
  ref,
  ...attributes
}: TreeRendererProps) {
  const container = useRef<HTMLDivElement>(null);
  const treeRows = useRef<TreeRowsHandle>(null);
  // Made anew with `visibleNodes`, since the index of a node changes when nodes open, close or
  // load.
  useImperativeHandle(
    ref,
    () => ({
      scrollToNode: (nodeId, alignment) =>
        treeRows.current?.scrollToRow(visibleNodes.getIndexOfNode(nodeId), alignment),
    }),
    [visibleNodes],
  );
  const activeNode = nodeHighlightingProps?.activeMatch?.nodeId;
  const scrollToActiveNode = useUnreactiveCallback((nodeId: string) =>
    treeRows.current?.scrollToRow(visibleNodes.getIndexOfNode(nodeId)),
  );
  // A row out of view may not be drawn, and then there is no label to find the match in, so the
  // row comes first. The effect depends on the id alone: going from one match to another in the
  // same label is left to `onLabelRendered`.
  useLayoutEffect(() => {
    if (activeNode !== undefined) scrollToActiveNode(activeNode);
  }, [activeNode, scrollToActiveNode]);
  const onLabelRendered = useScrollToActiveMatch(container, nodeHighlightingProps);
  // A new engine also makes a new `renderRow`, which is how a changed search reaches the labels.
  const engine = useMemo(
    () => nodeHighlightingProps && new HighlightingEngine(nodeHighlightingProps),
    [nodeHighlightingProps],
  );

  const rows = useMemo((): TreeRowSource => {
    // Gives `undefined` for placeholders too, so they count as not selected, not disabled and
    // without an open state.
    const getNode = (index: number) => {
      const node = visibleNodes.getAtIndex(index);
      return isTreeModelNode(node) ? node : undefined;
    };
    // Placeholders have no description to measure and get 26 pixels, unless `nodeHeight` decides;
    // it is called with `undefined` for them.
    const getHeight = (index: number) => {
      const node = getNode(index);
      return nodeHeight?.(node) ?? (node?.description ? rowHeightWithDescription : rowHeight);
    };
    return {
      count: visibleNodes.getNumNodes(),
      getKey: (index) => {
        const node = visibleNodes.getAtIndex(index);
        // A placeholder has no id yet, so its place serves as the key: child 2 of n1 is "n1 2".
        // Once loaded, the row goes by the id of its node.
        return isTreeModelNode(node) ? node.id : `${node?.parentId ?? ""} ${node?.childIndex}`;
      },
      getIndexOfKey: (key) => visibleNodes.getIndexOfNode(key),
      // Reads the entry itself and not `getNode`, so that placeholders are indented like their
      // siblings.
      getDepth: (index) => visibleNodes.getAtIndex(index)?.depth ?? 0,
      getExpanded: (index) => {
        const node = getNode(index);
        return node && getExpanded(node);
      },
      height: nodeHeight || descriptionsEnabled ? getHeight : rowHeight,
      isSelected: (index) => getNode(index)?.isSelected === true,
      isDisabled: (index) => getNode(index)?.isSelectionDisabled === true,
    };
  }, [visibleNodes, nodeHeight, descriptionsEnabled]);

  const renderRow = useCallback(
    (index: number): ReactNode => {
      const node = visibleNodes.getAtIndex(index);
      if (!isTreeModelNode(node))
        return node && <PlaceholderNode node={node} visibleNodes={visibleNodes} nodeLoader={nodeLoader} />;
      // This is a new object on each call, so the memoised `TreeNodeRenderer` draws again even if
      // its node is the same, and then reports its label. Moving the active match relies on that.
      const highlightProps = engine?.createRenderProps(node);
      return (
        <NodeRenderer
          node={node}
          treeActions={treeActions}
          descriptionEnabled={descriptionsEnabled}
          iconsEnabled={iconsEnabled}
          nodeHighlightProps={highlightProps}
          onLabelRendered={onLabelRendered}
        />
      );
    },
    [visibleNodes, nodeLoader, NodeRenderer, treeActions, descriptionsEnabled, iconsEnabled, engine, onLabelRendered],
  );

  // Makes a handler for row indexes out of an action on node ids. Rows of placeholders do nothing.
  const withNode = (action: (nodeId: string) => void) => (index: number) => {
    const node = visibleNodes.getAtIndex(index);
    if (isTreeModelNode(node)) action(node.id);
  };
  return (
    <TreeRows
      {...attributes}
      ref={treeRows}
      containerRef={container}
      rows={rows}
      renderRow={renderRow}
      isMultiselectable={isMultiselectable}
      onItemsRendered={onItemsRendered}
      onRowClick={(index, event) => withNode((id) => treeActions.onNodeClicked(id, event))(index)}
      onRowMouseDown={(index) => withNode((id) => treeActions.onNodeMouseDown(id, getWindow(container.current)))(index)}
      onRowMouseMove={withNode((id) => treeActions.onNodeMouseMove(id))}
      onKeyDown={(event, focus) => treeActions.onTreeKeyDown(event, focus)}
      onKeyUp={(event, focus) => treeActions.onTreeKeyUp(event, focus)}
    />
  );
}

/** Returns a function to call with each drawn label. It scrolls to the match that people have reached. */
export function useScrollToActiveMatch(
  treeRef: RefObject<HTMLElement | null>,
  highlightableTreeProps: HighlightableTreeProps | undefined,
): (node: TreeModelNode) => void {
  // True from when a match is set until it has been scrolled to. Without it, each later drawing of
  // the label would pull people back who have scrolled away.
  const isWanted = useRef(false);
  // Labels report in `useEffect`, which React runs after the layout effects of the same commit, so
  // the flag is up to date by then.
  useLayoutEffect(() => {
    isWanted.current = highlightableTreeProps?.activeMatch !== undefined;
  }, [highlightableTreeProps]);
  return useUnreactiveCallback((node) => {
    if (!isWanted.current || node.id !== highlightableTreeProps?.activeMatch?.nodeId) return;
    const [match] = treeRef.current?.getElementsByClassName(HighlightingEngine.ACTIVE_CLASS_NAME) ?? [];
    // If the match isn't drawn yet, the flag stays set and the next drawing of this label tries
    // again.
    if (!match) return;
    isWanted.current = false;
    // "nearest" leaves the vertical position alone if the match is in view already.
    match.scrollIntoView({ behavior: "auto", block: "nearest", inline: "end" });
  });
}
