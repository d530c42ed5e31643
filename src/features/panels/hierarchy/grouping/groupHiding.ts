import type { GroupingParams } from "./GroupingParams.ts";
import { type GroupingResult, getGroupingOptions, type InstancesNode, type NodeGroup } from "./NodeGroup.ts";

/** Takes the nodes out of groups that they don't want to be seen. `extraSiblings` counts the other nodes of the level. */
export function applyGroupHidingParams(
  { grouped, ungrouped }: GroupingResult,
  groupingType: keyof GroupingParams,
  extraSiblings: number,
): GroupingResult {
  const wants = (nodes: readonly InstancesNode[], option: "hideIfNoSiblings" | "hideIfOneGroupedNode") =>
    nodes.some((node) => getGroupingOptions(node, groupingType)[option]);
  if (grouped.length === 1 && ungrouped.length + extraSiblings === 0 && wants(grouped[0].nodes, "hideIfNoSiblings"))
    return { grouped: [], ungrouped: grouped[0].nodes };
  const isHidden = ({ nodes }: NodeGroup) => nodes.length === 1 && wants(nodes, "hideIfOneGroupedNode");
  const freed = grouped.filter(isHidden).flatMap(({ nodes }) => nodes);
  if (freed.length === 0) return { grouped, ungrouped };
  return { grouped: grouped.filter((group) => !isHidden(group)), ungrouped: [...ungrouped, ...freed] };
}

/** Marks groups as expanded from the start where their nodes want it. */
export function assignAutoExpand(groups: readonly NodeGroup[], groupingType: keyof GroupingParams): NodeGroup[] {
  return groups.map((group) => {
    const wishes = group.nodes.map((node) => getGroupingOptions(node, groupingType).autoExpand);
    const isExpanded = wishes.includes("always") || (group.nodes.length === 1 && wishes[0] === "single-child");
    return isExpanded ? { ...group, autoExpand: true } : group;
  });
}
