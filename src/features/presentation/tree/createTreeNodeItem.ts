/*
 * Maps a node of the rules engine to a tree item. createTreeNodeItem fills in the id, the label,
 * the key and those optional members that have a value, then lets one function finish the item in
 * place: the caller's own, or customizeTreeNodeItem, which adds the icon, check box and style.
 * Members without a value are left out, not stored as undefined or false.
 */
import type { LabelDefinition } from "#common/presentation/LabelDefinition.ts";
import type { NodeProps } from "#common/presentation/NodeProps.ts";
import { createLabelRecord } from "#features/presentation/content/records/createLabelRecord.ts";
import { NodeKey } from "#features/presentation/keys/Key.ts";
import { CheckBoxState, type ItemStyle } from "#ui/tree/model/TreeNodeItem.ts";
import type { PresentationTreeNodeItem } from "./PresentationTreeNodeItem.ts";

/** An item that isn't in a tree yet. */
export type WritableTreeNodeItem = {
  /**
   * Takes readonly off the members, so that customizing functions can assign to the item before it
   * is returned.
   */
  -readonly [Member in keyof PresentationTreeNodeItem]: PresentationTreeNodeItem[Member];
};

export interface CreateTreeNodeItemProps {
  /** Says behind the labels of groups how much is in them. */
  readonly appendChildrenCountForGroupingNodes?: boolean;
  /** Takes the place of the function of that name, which it may call first. */
  readonly customizeTreeNodeItem?: (item: WritableTreeNodeItem, node: Partial<NodeProps>) => void;
}

export function createTreeNodeItem(
  node: NodeProps,
  parentId?: string,
  props: CreateTreeNodeItemProps = {},
): PresentationTreeNodeItem {
  const { key, description, hasChildren, isExpanded, extendedData } = node;
  const item: WritableTreeNodeItem = {
    id: createTreeNodeId(key),
    label: createLabelRecord(createNodeLabel(node, props), "node_label"),
    key,
    ...(parentId && { parentId }),
    ...(description && { description }),
    ...(hasChildren && { hasChildren }),
    ...(isExpanded && { autoExpand: true }),
    ...(extendedData && { extendedData }),
  };
  // Just one of the two runs. A function from the props that doesn't call the exported one leaves
  // the item without the node's icon, check box and style. What it returns is ignored, so it has
  // to change the item itself.
  (props.customizeTreeNodeItem ?? customizeTreeNodeItem)(item, node);
  return item;
}

/** Stays the same when the node has got other children. */
export function createTreeNodeId(key: NodeKey): string {
  return NodeKey.getIdentifier(key);
}

/** Gives an item what the ruleset says of its looks. */
export function customizeTreeNodeItem(item: WritableTreeNodeItem, node: Partial<NodeProps>): void {
  if (node.imageId) item.icon = node.imageId;
  // The other check box members count only when the box is visible. It is disabled only by an
  // explicit false; an undefined isCheckboxEnabled leaves it usable.
  if (node.isCheckboxVisible) {
    item.isCheckboxVisible = true;
    if (node.isChecked) item.checkBoxState = CheckBoxState.On;
    if (node.isCheckboxEnabled === false) item.isCheckboxDisabled = true;
  }
  const { isBold, isItalic, color, backgroundColor } = node.style ?? {};
  const colorOverrides = { ...(color && { color }), ...(backgroundColor && { backgroundColor }) };
  // colorOverrides goes in only with at least one colour, or a plain node would end up with a
  // style that holds nothing but an empty object.
  const style: ItemStyle = {
    ...(isBold && { isBold }),
    ...(isItalic && { isItalic }),
    ...((color || backgroundColor) && { colorOverrides }),
  };
  if (Object.keys(style).length > 0) item.style = style;
}

function createNodeLabel(
  { key, label }: NodeProps,
  { appendChildrenCountForGroupingNodes }: CreateTreeNodeItemProps,
): LabelDefinition {
  if (!appendChildrenCountForGroupingNodes || !NodeKey.isGroupingNodeKey(key)) return label;
  // With the label "Walls" and 12 grouped instances, the text is "(12)" and the display value
  // "Walls (12)". The raw value keeps the original label and the count as separate parts, so the
  // label doesn't lose its own type.
  const text = `(${key.groupedInstancesCount})`;
  const count = { displayValue: text, rawValue: text, typeName: "string" };
  return {
    displayValue: `${label.displayValue} ${text}`,
    rawValue: { separator: " ", values: [label, count] },
    typeName: "composite",
  };
}
