import { type ComponentType, memo, type ReactNode, useEffect } from "react";
import { TreeNodePlaceholder } from "#ui/kit/frame/TreeNodeParts.tsx";
import { Checkbox } from "#ui/kit/input/Checkbox.tsx";
import { getLabel, getLabelText } from "./getLabel.tsx";
import type { HighlightableTreeNodeProps } from "./HighlightingEngine.tsx";
import type { TreeNodeLoader } from "./load/AbstractTreeNodeLoader.ts";
import type { TreeModelNode, TreeModelNodePlaceholder } from "./model/TreeModel.ts";
import { CheckBoxState } from "./model/TreeNodeItem.ts";
import type { VisibleTreeNodes } from "./model/visibleNodes.ts";
import { useNodeLoading } from "./nodeLoading.ts";
import { TreeRowContent } from "./rows/TreeRowContent.tsx";
import type { TreeEventDispatcher } from "./select/TreeEventDispatcher.ts";
import { TreeNodeEditor } from "./TreeNodeEditor.tsx";

/** What rows tell when people do something to them. */
export type TreeActions = Pick<
  TreeEventDispatcher,
  | "onNodeClicked"
  | "onNodeCheckboxClicked"
  | "onNodeExpanded"
  | "onNodeCollapsed"
  | "onNodeMouseDown"
  | "onNodeMouseMove"
  | "onTreeKeyDown"
  | "onTreeKeyUp"
>;

export interface TreeNodeRendererProps {
  readonly node: TreeModelNode;
  readonly treeActions: TreeActions;
  readonly descriptionEnabled?: boolean;
  readonly iconsEnabled?: boolean;
  readonly nodeHighlightProps?: HighlightableTreeNodeProps;
  /** Called after the label has been drawn. */
  readonly onLabelRendered?: (node: TreeModelNode) => void;
  /** What stands at the end of the row, such as buttons. */
  readonly children?: ReactNode;
}

/** Draws a node: whether it is open, its checkbox, its icon, its label. */
export const TreeNodeRenderer: ComponentType<TreeNodeRendererProps> = memo(
  ({
    node,
    treeActions,
    descriptionEnabled = false,
    iconsEnabled = true,
    nodeHighlightProps,
    onLabelRendered,
    children,
  }: TreeNodeRendererProps) => {
    const { id, item, checkbox, editingInfo } = node;
    useEffect(() => onLabelRendered?.(node));
    return (
      <TreeRowContent
        isExpanded={getExpanded(node)}
        isLoading={node.isLoading}
        onToggle={(isExpanded) => (isExpanded ? treeActions.onNodeExpanded(id) : treeActions.onNodeCollapsed(id))}
        checkbox={checkbox.isVisible && <NodeCheckbox node={node} treeActions={treeActions} />}
        icon={iconsEnabled ? item.icon : undefined}
        description={descriptionEnabled && node.description}
        actions={children}
      >
        {editingInfo ? <TreeNodeEditor node={node} {...editingInfo} /> : getLabel(node, nodeHighlightProps)}
      </TreeRowContent>
    );
  },
);

/** Returns whether a node is open; `undefined` for a leaf. */
export function getExpanded({ numChildren, isExpanded }: TreeModelNode): boolean | undefined {
  return numChildren === 0 ? undefined : isExpanded;
}

function NodeCheckbox({ node, treeActions }: Pick<TreeNodeRendererProps, "node" | "treeActions">) {
  const { state, isDisabled } = node.checkbox;
  return (
    <Checkbox
      // The row is the stop for the Tab key.
      tabIndex={-1}
      aria-label={getLabelText(node)}
      checked={state === CheckBoxState.On}
      indeterminate={state === CheckBoxState.Partial}
      disabled={isDisabled}
      onChange={({ target }) =>
        treeActions.onNodeCheckboxClicked(node.id, target.checked ? CheckBoxState.On : CheckBoxState.Off)
      }
    />
  );
}

export interface PlaceholderNodeProps {
  readonly node: TreeModelNodePlaceholder;
  readonly visibleNodes: VisibleTreeNodes;
  readonly nodeLoader: TreeNodeLoader;
}

/** Stands for a node that is loaded as soon as people look at it. */
export function PlaceholderNode({ node, visibleNodes, nodeLoader }: PlaceholderNodeProps) {
  useNodeLoading(node, visibleNodes, nodeLoader);
  return <TreeNodePlaceholder level={0} />;
}
