import {
  type ReactNode,
  type Ref,
  useCallback,
  useEffect,
  useImperativeHandle,
  useMemo,
  useRef,
  useState,
} from "react";
import type { Id64String } from "#core/ids/Id64.ts";
import type { HierarchyNode } from "#features/panels/hierarchy/HierarchyNode.ts";
import type { HierarchyFilter, HierarchyProvider } from "#features/panels/hierarchy/HierarchyProvider.ts";
import { type LevelFilterSource, useLevelFilter } from "#features/panels/tree/filter/useLevelFilter.tsx";
import { formatNumber } from "#features/panels/tree/formatNumber.ts";
import type { SelectionMode } from "#features/panels/tree/select/getSelectionAction.ts";
import {
  type UnifiedTreeSelectionProps,
  useUnifiedTreeSelection,
} from "#features/panels/tree/select/useUnifiedTreeSelection.ts";
import { isTreeModelHierarchyNode, type TreeModelHierarchyNode } from "#features/panels/tree/state/TreeModel.ts";
import { TreeHeader, type TreeHeaderButton } from "#features/panels/tree/TreeHeader.tsx";
import { TreeRenderer, type TreeRendererProps } from "#features/panels/tree/TreeRenderer.tsx";
import { findLabelMatches, type TreeFiltering } from "#features/panels/tree/useFiltering.ts";
import { type GetFilteredPaths, useHierarchyFilter } from "#features/panels/tree/useHierarchyFilter.ts";
import { useScrollBack } from "#features/panels/tree/useScrollBack.ts";
import { useTree } from "#features/panels/tree/useTree.ts";
import { useTelemetryContext } from "#features/panels/tree/widget/TelemetryContext.tsx";
import type { TreeDensity } from "#features/panels/tree/widget/TreeDefinition.ts";
import { useTreeWidgetTranslation } from "#features/panels/treeWidgetTexts.ts";
import type { SelectionStorage } from "#features/presentation/selection/SelectionStorage.ts";
import type { IconSpec } from "#ui/kit/icons/IconSpec.ts";
import { SvgFilterHollow } from "#ui/kit/icons/icons.tsx";
import { HighlightedText } from "#ui/property/text/HighlightedText.tsx";
import { DelayedSpinner } from "#ui/tree/Loader.tsx";
import type { TreeRowsHandle } from "#ui/tree/rows/TreeRows.tsx";
import { EyeButton } from "./EyeButton.tsx";
import { useHierarchyVisibility } from "./useHierarchyVisibility.ts";
import type { VisibilityHandler } from "./VisibilityHandler.ts";
import "./VisibilityTree.css";

export interface VisibilityTreeHandle {
  /** Opens the way to a node, given by the ids of an instance in each node from the root on, and scrolls there. */
  reveal(path: readonly Id64String[]): Promise<void>;
}

export interface VisibilityTreeProps
  extends Pick<UnifiedTreeSelectionProps, "createSelectableForGenericNode" | "selectionPredicate"> {
  readonly label: string;
  /** Names the tree as the source of what people select in it. */
  readonly sourceName: string;
  /** The model, or whatever else the tree is about. Later trees of the same name begin with what was open in this one. */
  readonly owner: object;
  /** There is no search without it. */
  readonly searchLabel?: string;
  /** `undefined` until it is known what the tree is about. */
  readonly getHierarchyProvider: ((filtering?: HierarchyFilter) => HierarchyProvider) | undefined;
  /** There are no eyes without it. */
  readonly createVisibilityHandler?: (() => VisibilityHandler) | undefined;
  readonly selectionStorage: SelectionStorage;
  readonly selectionMode?: SelectionMode;
  readonly onNodeDoubleClick?: ((node: TreeModelHierarchyNode) => void) | undefined;
  readonly onMenuWanted?: TreeRendererProps["onMenuWanted"];
  readonly search: TreeFiltering;
  /** Leaves only some nodes in the tree: those that people look for, or others. */
  readonly getFilteredPaths?: GetFilteredPaths;
  readonly isSearchDisabled?: boolean;
  /** Returns what stands before a label. Without it, that is the picture whose name is in `extendedData.imageId`. */
  readonly getIcon?: (node: HierarchyNode) => IconSpec;
  readonly getNoDataMessage: (error: unknown) => ReactNode;
  readonly onFilterChanged?: (filtering: HierarchyFilter | undefined) => void;
  readonly buttons?: readonly TreeHeaderButton[];
  /** Further commands in the menu above the tree. */
  readonly menu?: readonly TreeHeaderButton[];
  readonly density?: TreeDensity;
  /** Lets people filter the levels of the tree. Searches take no other filters. */
  readonly levelFilterSource?: LevelFilterSource | undefined;
  readonly ref?: Ref<VisibilityTreeHandle>;
}

/** A tree that can have a search above it, and eyes that say what the view shows, and change that. */
export function VisibilityTree(props: VisibilityTreeProps) {
  const {
    label,
    sourceName,
    searchLabel,
    getHierarchyProvider,
    selectionStorage,
    selectionMode,
    search,
    onFilterChanged,
  } = props;
  const { filtering, error, isOutdated } = useHierarchyFilter(getHierarchyProvider && props.getFilteredPaths);
  useEffect(() => onFilterChanged?.(filtering), [filtering, onFilterChanged]);
  const telemetry = useTelemetryContext();
  const { translate } = useTreeWidgetTranslation();
  const tree = useTree({
    getHierarchyProvider,
    filtering,
    owner: props.owner,
    name: sourceName,
    onLoad: telemetry.onPerformanceMeasured,
  });
  const { rows, actions, isFiltered } = tree;
  const { createSelectableForGenericNode, selectionPredicate } = props;
  const selection = useUnifiedTreeSelection({
    sourceName,
    selectionStorage,
    createSelectableForGenericNode,
    selectionPredicate,
  });
  const { getStatus, changeVisibility } = useHierarchyVisibility(props.createVisibilityHandler);
  const levelFilter = useLevelFilter(isFiltered ? undefined : props.levelFilterSource, actions, () =>
    telemetry.onFeatureUsed({ featureId: "hierarchy-level-filtering" }),
  );
  const scroller = useRef<TreeRowsHandle>(null);
  const container = useRef<HTMLDivElement>(null);

  // Until the hits are there, the whole tree must stay where people have scrolled it.
  const isSearching = search.filter !== "" && !props.isSearchDisabled && isFiltered;
  const matches = useMemo(
    () => (isSearching && rows ? findLabelMatches(rows, search.filter) : []),
    [rows, isSearching, search.filter],
  );
  const active = matches[search.activeMatchIndex];
  const activeRow = active?.rowIndex ?? -1;
  useEffect(() => scroller.current?.scrollToRow(activeRow, "smart"), [activeRow]);

  const latest = useRef(rows);
  latest.current = rows;
  const [revealed, setRevealed] = useState<{ readonly nodeId: string | undefined }>();
  const reveal = useCallback(
    async (path: readonly Id64String[]) => setRevealed({ nodeId: await actions.revealNode(path) }),
    [actions],
  );
  // Runs when the rows that were opened on the way are there, however long they took to draw.
  useEffect(() => {
    const index = revealed ? latest.current?.findIndex(({ node }) => node.id === revealed.nodeId) : undefined;
    scroller.current?.scrollToRow(index ?? -1, "smart");
  }, [revealed]);
  useImperativeHandle(props.ref, () => ({ reveal }), [reveal]);

  /** The eye of a selected node applies to all that are selected. */
  const change = (node: TreeModelHierarchyNode, isShown: boolean) => {
    telemetry.onFeatureUsed({ featureId: "visibility-change" });
    const selected = selection.isNodeSelected(node) ? (rows ?? []).map((row) => row.node) : [node];
    const nodes = selected.filter(isTreeModelHierarchyNode);
    changeVisibility(nodes.length > 1 ? nodes.filter(selection.isNodeSelected) : nodes, isShown);
  };
  const toggle = (node: TreeModelHierarchyNode) => {
    const status = getStatus(node);
    if (status && !status.isDisabled) change(node, status.state !== "visible");
  };
  // What buttons in rows do, the keyboard reaches here. Below an element without parts, it is the level that it is in.
  const chosen = rows?.find(({ node }) => isTreeModelHierarchyNode(node) && selection.isNodeSelected(node))?.node;
  const openFilter = chosen && (levelFilter.getOpener(chosen.id) ?? levelFilter.getOpener(chosen.parentId));
  const filterLevel: TreeHeaderButton = {
    id: "filterLevel",
    label: translate("presentation-hierarchies.filterHierarchyLevel"),
    icon: <SvgFilterHollow />,
    isDisabled: openFilter === undefined,
    onClick: () => openFilter?.(),
  };
  const menu = [...(props.levelFilterSource ? [filterLevel] : []), ...(props.menu ?? [])];
  const isEmpty = error !== undefined || rows?.length === 0 || filtering?.paths.length === 0;
  useScrollBack(container, !isEmpty && rows !== undefined && !isFiltered);
  return (
    <div className="tw-tree-with-header">
      <TreeHeader
        density={props.density}
        buttons={props.buttons}
        menu={menu}
        filteringProps={
          searchLabel === undefined
            ? undefined
            : {
                label: searchLabel,
                text: search.filter,
                onFilterStart: (text) => {
                  telemetry.onFeatureUsed({ featureId: "filtering" });
                  search.applyFilter(text);
                },
                onFilterClear: search.clearFilter,
                onSelectedChanged: (index) => search.setActiveMatchIndex(index - 1),
                resultCount: isSearching ? matches.length : undefined,
                isSearching: isOutdated || tree.isOutdated,
                selectedIndex: search.activeMatchIndex + 1,
                onGoToResult: () => scroller.current?.focusRow(Math.max(activeRow, 0)),
                isDisabled: props.isSearchDisabled,
              }
        }
      />
      {isEmpty ? (
        <p className="tw-no-data" role="status">
          {props.getNoDataMessage(error)}
        </p>
      ) : rows ? (
        <TreeRenderer
          ref={scroller}
          containerRef={container}
          label={label}
          rows={rows}
          actions={actions}
          selection={selection}
          selectionMode={selectionMode}
          onNodeDoubleClick={props.onNodeDoubleClick}
          onMenuWanted={props.onMenuWanted}
          getIcon={({ nodeData }) => (props.getIcon ?? getIcon)(nodeData)}
          renderLabel={(node) => (
            <HighlightedText
              text={node.label}
              searchText={isSearching ? search.filter : ""}
              activeMatchIndex={active?.nodeId === node.id ? active.index : undefined}
            />
          )}
          renderActions={(node) => (
            <>
              {levelFilter.renderButtons(node)}
              <NodeCount node={node} />
              {props.createVisibilityHandler && (
                <EyeButton status={getStatus(node)} onChange={(isShown) => change(node, isShown)} />
              )}
            </>
          )}
          getFilterOpener={levelFilter.getOpener}
          onSpace={toggle}
        />
      ) : (
        <div className="tw-no-data">
          <DelayedSpinner />
        </div>
      )}
      {levelFilter.dialog}
    </div>
  );
}

/** Says how many elements a node represents that people can't count at a glance. */
function NodeCount({ node: { nodeData } }: { readonly node: TreeModelHierarchyNode }) {
  const count =
    "groupedInstanceKeys" in nodeData ? nodeData.groupedInstanceKeys.length : nodeData.extendedData?.elementCount;
  return typeof count === "number" && <span className="tw-count">{formatNumber(count)}</span>;
}

function getIcon(node: HierarchyNode): string {
  if ("groupedInstanceKeys" in node) return "icon-ento-class";
  const { imageId } = node.extendedData ?? {};
  return typeof imageId === "string" ? imageId : "";
}
