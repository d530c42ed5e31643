/*
 * Turns a flat list of rows into a tree on the screen and turns clicks and keys into changes of
 * selection and expansion. Rows are addressed by index in the generic row component, and a row
 * source built from the list and the selection answers its questions about keys, depth, height and
 * state. Clicks and key presses end in the same selection step, which remembers the node where a
 * range begins. Rows that carry a message instead of a node are drawn differently and can't be
 * selected.
 */
import { type KeyboardEvent, type MouseEvent, type ReactNode, type Ref, useMemo, useRef } from "react";
import type { IconSpec } from "#ui/kit/icons/IconSpec.ts";
import { handleTreeKey } from "#ui/tree/rows/handleTreeKey.ts";
import { TreeRowContent } from "#ui/tree/rows/TreeRowContent.tsx";
import { type TreeRowSource, TreeRows, type TreeRowsHandle } from "#ui/tree/rows/TreeRows.tsx";
import { InfoNodeLabel } from "./InfoNodeLabel.tsx";
import { getSelectionAction, type SelectionMode } from "./select/getSelectionAction.ts";
import type { TreeSelection } from "./select/useUnifiedTreeSelection.ts";
import type { TreeRow } from "./state/listTreeRows.ts";
import type { TreeActions } from "./state/TreeActions.ts";
import { isTreeModelHierarchyNode, type TreeModelHierarchyNode } from "./state/TreeModel.ts";
import "./TreeRenderer.css";

export interface TreeRendererProps {
  readonly label: string;
  /**
   * In the order shown, with the depth of each. Every index in the handlers below refers to this
   * list.
   */
  readonly rows: readonly TreeRow[];
  readonly actions: TreeActions;
  readonly selection: TreeSelection;
  /**
   * Decides how Ctrl, Shift and Meta are read, and whether the tree is announced as one with
   * several selectable rows.
   */
  readonly selectionMode?: SelectionMode;
  readonly getIcon?: (node: TreeModelHierarchyNode) => IconSpec;
  /** The label of the node unless this draws something else. */
  readonly renderLabel?: (node: TreeModelHierarchyNode) => ReactNode;
  /** Draws what stands at the end of a row. */
  readonly renderActions?: (node: TreeModelHierarchyNode) => ReactNode;
  /** Returns what asks for a filter of the level below a node; nothing when it can't be filtered. */
  readonly getFilterOpener?: (nodeId: string | undefined) => (() => void) | undefined;
  readonly onNodeDoubleClick?: ((node: TreeModelHierarchyNode) => void) | undefined;
  /** Opens a menu of what can be done with the selected nodes. There is none without it. */
  readonly onMenuWanted?: ((event: MouseEvent) => void) | undefined;
  /** Called when the space bar is pressed on a row, which selects it otherwise. */
  readonly onSpace?: (node: TreeModelHierarchyNode) => void;
  readonly ref?: Ref<TreeRowsHandle>;
  /** Takes the element that scrolls. */
  readonly containerRef?: Ref<HTMLDivElement>;
}

/** In pixels. */
const rowHeight = 26;

/** Draws a tree, and has people open and select its nodes. */
export function TreeRenderer({
  label,
  rows,
  actions,
  selection,
  selectionMode = "extended",
  getIcon,
  renderLabel = ({ label }) => label,
  renderActions,
  getFilterOpener,
  onNodeDoubleClick,
  onMenuWanted,
  onSpace,
  ref,
  containerRef,
}: TreeRendererProps) {
  // Made anew when the rows or the selection change, because the source reads both. Otherwise it
  // is kept, along with the index map that it builds on demand.
  const source = useMemo(() => createRowSource(rows, selection), [rows, selection]);
  /** Where people begin to select several. */
  const anchor = useRef<string>(undefined);

  const select = (index: number, event: MouseEvent | KeyboardEvent) => {
    const { node } = rows[index];
    // Rows with a message have nothing to select, so a click on them changes neither the selection
    // nor the anchor.
    if (!isTreeModelHierarchyNode(node)) return;
    const action = getSelectionAction(selectionMode, selection.isNodeSelected(node), event);
    if (action === undefined) return;
    // A plain choice or a toggle moves the anchor; a range doesn't. Repeated Shift clicks thus all
    // measure from the same node.
    if (action !== "range") {
      anchor.current = node.id;
      selection.selectNodes([node], action);
      return;
    }
    // The anchor is kept as an id, since its index shifts when nodes above it open or close. The
    // result is -1 if there is no anchor yet or its row is no longer listed.
    const start = anchor.current === undefined ? -1 : source.getIndexOfKey(anchor.current);
    // Without an anchor the range is just this row. With the anchor at 5 and a click at 2 it is
    // [2, 5], and the slice up to 6 takes four rows.
    const [first, last] = start < 0 ? [index, index] : [Math.min(start, index), Math.max(start, index)];
    const range = rows.slice(first, last + 1).map((row) => row.node);
    // A range may run across message rows, which are dropped here. The rest replaces what was
    // selected, so a shorter range also takes nodes back.
    selection.selectNodes(range.filter(isTreeModelHierarchyNode), "replace");
  };
  const toggle = (index: number, isExpanded: boolean) => void actions.expandNode(rows[index].node.id, isExpanded);

  return (
    <TreeRows
      ref={ref}
      containerRef={containerRef}
      aria-label={label}
      className="tw-tree"
      isMultiselectable={selectionMode === "multiple" || selectionMode === "extended"}
      rows={source}
      onRowClick={(index, event) => {
        const { node } = rows[index];
        // The first click has selected it.
        if (event.detail === 2 && onNodeDoubleClick && isTreeModelHierarchyNode(node)) onNodeDoubleClick(node);
        else select(index, event);
      }}
      onRowContextMenu={
        onMenuWanted &&
        ((index, event) => {
          const { node } = rows[index];
          // Returns before the default is prevented, so message rows keep the menu of the browser.
          if (!isTreeModelHierarchyNode(node)) return;
          event.preventDefault();
          // The menu acts on the selection. A node outside it becomes the whole selection first,
          // while one inside it leaves the others selected.
          if (!selection.isNodeSelected(node)) selection.selectNodes([node], "replace");
          onMenuWanted(event);
        })
      }
      onKeyDown={(event, focus) =>
        handleTreeKey(event, focus, source, {
          onToggle: toggle,
          // The key event goes to the same step as a click would, so its modifier keys count in
          // the same way.
          onPress(index) {
            const { node } = rows[index];
            if (event.key === " " && onSpace && isTreeModelHierarchyNode(node)) onSpace(node);
            else select(index, event);
          },
        })
      }
      renderRow={(index) => {
        const { node } = rows[index];
        // The parent's id is passed on because the message is about the whole level, and so is the
        // filter it may offer.
        if (!isTreeModelHierarchyNode(node))
          return <InfoNodeLabel node={node} actions={actions} onFilterClick={getFilterOpener?.(node.parentId)} />;
        return (
          <TreeRowContent
            isExpanded={source.getExpanded(index)}
            isLoading={node.isLoading}
            onToggle={(isExpanded) => toggle(index, isExpanded)}
            icon={getIcon?.(node)}
            actions={renderActions?.(node)}
          >
            {renderLabel(node)}
          </TreeRowContent>
        );
      }}
    />
  );
}

function createRowSource(rows: readonly TreeRow[], selection: TreeSelection): TreeRowSource {
  // Found once for the whole list. Without message rows the height can be a plain number, and the
  // function for single rows isn't needed.
  const hasInfo = rows.some(({ node }) => !isTreeModelHierarchyNode(node));
  let indices: ReadonlyMap<string, number> | undefined;
  return {
    count: rows.length,
    getKey: (index) => rows[index].node.id,
    getIndexOfKey(key) {
      // Built at the first lookup and reused after that, so lookups needn't search the list each
      // time. Ids must be unique: with a duplicate the last row would win.
      indices ??= new Map(rows.map(({ node }, index) => [node.id, index]));
      return indices.get(key) ?? -1;
    },
    getDepth: (index) => rows[index].depth,
    getExpanded(index) {
      const { node } = rows[index];
      // `undefined` means that the row can't be opened, as with messages and nodes without
      // children. A node with children whose state isn't set counts as closed, which is `false`.
      return isTreeModelHierarchyNode(node) && node.children ? (node.isExpanded ?? false) : undefined;
    },
    height: hasInfo ? (index) => rowHeight * (isTreeModelHierarchyNode(rows[index].node) ? 1 : 2) : rowHeight,
    isSelected(index) {
      const { node } = rows[index];
      return isTreeModelHierarchyNode(node) && selection.isNodeSelected(node);
    },
  };
}
