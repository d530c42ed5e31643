/*
 * Turns the flat nodes of a level into grouping nodes and what remains beside them. The handlers
 * run one after another, and each sees only the nodes that those before it left ungrouped, so a
 * node ends up in one group at most. Deeper groups come about when the children of a group pass
 * through here again, with that group as the parent node of the context.
 */
import {
  HierarchyNode,
  type ParentHierarchyNode,
  type ProcessedGroupingNode,
  type ProcessedHierarchyNode,
} from "#features/panels/hierarchy/HierarchyNode.ts";
import { HierarchyNodeKey } from "#features/panels/hierarchy/HierarchyNodeKey.ts";
import { createBaseClassGroupingHandlers, createClassGroupingHandler } from "./classGrouping.ts";
import { applyGroupHidingParams, assignAutoExpand } from "./groupHiding.ts";
import { createLabelGroupingHandler } from "./labelGrouping.ts";
import type { GroupingContext, GroupingHandler, InstancesNode, NodeGroup } from "./NodeGroup.ts";
import { createPropertyGroupingHandlers } from "./propertyGrouping.ts";

/**
 * Puts the nodes of a level into groups as they want it: by base classes, by class, by properties, and by label. Inside a
 * group of one kind only the later ones follow.
 */
export async function groupNodes(
  nodes: readonly ProcessedHierarchyNode[],
  context: GroupingContext,
): Promise<ProcessedHierarchyNode[]> {
  let ungrouped = nodes.filter(isUngrouped);
  const others = nodes.filter((node) => !isUngrouped(node));
  const groups: NodeGroup[] = [];
  for (const { groupingType, group } of await createGroupingHandlers(context, ungrouped)) {
    // Groups made by earlier handlers count as siblings, as do nodes that can't be grouped. With
    // one such node and two groups so far, three siblings are passed on, and hideIfNoSiblings has
    // no effect.
    const result = applyGroupHidingParams(await group(ungrouped), groupingType, others.length + groups.length);
    groups.push(...assignAutoExpand(result.grouped, groupingType));
    ungrouped = [...result.ungrouped];
  }
  return [...groups.map((group) => createGroupingNode(group, context.parentNode)), ...ungrouped, ...others];
}

function isUngrouped(node: ProcessedHierarchyNode): node is InstancesNode {
  return HierarchyNode.isInstancesNode(node);
}

/** The handlers for a level, in their order. */
async function createGroupingHandlers(
  context: GroupingContext,
  nodes: readonly InstancesNode[],
): Promise<GroupingHandler[]> {
  const parentKey = context.parentNode?.key;
  // Grouping by label is the last kind, so nothing follows inside a label group. Inside a property
  // group the class handlers are left out, but further properties and labels still apply.
  if (parentKey && HierarchyNodeKey.isLabelGrouping(parentKey)) return [];
  const isInProperty = parentKey !== undefined && HierarchyNodeKey.isPropertyGrouping(parentKey);
  return [
    ...(isInProperty
      ? []
      : [...(await createBaseClassGroupingHandlers(context, nodes)), createClassGroupingHandler(context)]),
    ...createPropertyGroupingHandlers(context, nodes),
    createLabelGroupingHandler(),
  ];
}

function createGroupingNode(
  { key, label, nodes, autoExpand }: NodeGroup,
  parentNode: GroupingContext["parentNode"],
): ProcessedGroupingNode {
  // Groups hold at least one node, and the first one speaks for the place of all. The children are
  // copies whose path is longer by the key of the group.
  const { parentKeys } = nodes[0];
  const nonGroupingAncestor = findNonGroupingAncestor(parentNode);
  return {
    key,
    label,
    parentKeys,
    groupedInstanceKeys: nodes.flatMap((node) => node.key.instanceKeys),
    children: nodes.map((node) => ({ ...node, parentKeys: [...parentKeys, key] })),
    ...(nonGroupingAncestor && { nonGroupingAncestor }),
    ...(autoExpand && { autoExpand }),
  };
}

function findNonGroupingAncestor(parentNode: GroupingContext["parentNode"]): ParentHierarchyNode | undefined {
  if (!parentNode) return undefined;
  // A group inside a group passes on the ancestor that its parent has already found, so no walk up
  // the tree is needed.
  return HierarchyNode.isGroupingNode(parentNode) ? parentNode.nonGroupingAncestor : parentNode;
}
