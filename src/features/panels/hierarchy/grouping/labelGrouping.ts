/*
 * Splits nodes by what they want done with equal labels: nothing, a group, or a merge into a
 * single node. Nodes meet only if both label and group id agree, and those to be grouped never
 * meet those to be merged. Merging folds the state of several nodes into one, with a rule of its
 * own for each property.
 */
import type { HierarchyNodeFiltering } from "#features/panels/hierarchy/filtering/HierarchyFilteringPath.ts";
import type { NodeProcessingParams } from "#features/panels/hierarchy/HierarchyNode.ts";
import type { GroupingHandler, InstancesNode, NodeGroup } from "./NodeGroup.ts";

/** Brings nodes with equal labels together, in groups or as one node. */
export function createLabelGroupingHandler(): GroupingHandler {
  return {
    groupingType: "byLabel",
    async group(nodes) {
      const { none = [], group = [], merge = [] } = Object.groupBy(nodes, getAction);
      const grouped = Array.from(Map.groupBy(group, identify).values(), createLabelGroup);
      const merged = Array.from(Map.groupBy(merge, identify).values(), mergeInstanceNodes);
      // Merged nodes are returned as ungrouped, since they are ordinary instances nodes and add no
      // level to the tree.
      return { grouped, ungrouped: [...none, ...merged] };
    },
  };
}

function getAction(node: InstancesNode): "none" | "group" | "merge" {
  const byLabel = node.processingParams?.grouping?.byLabel;
  if (!byLabel) return "none";
  // A plain true means a group, as does an object with no merge action.
  return byLabel !== true && byLabel.action === "merge" ? "merge" : "group";
}

function getGroupId(node: InstancesNode): string | undefined {
  const byLabel = node.processingParams?.grouping?.byLabel;
  return typeof byLabel === "object" ? byLabel.groupId : undefined;
}

function identify(node: InstancesNode): string {
  // As JSON, label and id can't run into each other. A missing id is written as null, so the label
  // "A" without one gives ["A",null].
  return JSON.stringify([node.label, getGroupId(node)]);
}

function createLabelGroup(nodes: InstancesNode[]): NodeGroup {
  const { label } = nodes[0];
  const groupId = getGroupId(nodes[0]);
  return { key: { type: "label-grouping", label, ...(groupId !== undefined && { groupId }) }, label, nodes };
}

/** Makes one node of all instances. Of extended data with the same name, the last counts. */
export function mergeInstanceNodes(nodes: readonly InstancesNode[]): InstancesNode {
  const [first] = nodes;
  if (nodes.length === 1) return first;
  // Children true and unknown give true, all false give false, and false beside unknown leaves the
  // property out.
  const hasChildren = nodes.some(({ children }) => children);
  // One that isn't known yet may still have some.
  const isKnown = hasChildren || nodes.every(({ children }) => children === false);
  const extendedData = Object.assign({}, ...nodes.map((node) => node.extendedData));
  const filtering = mergeFiltering(nodes.flatMap((node) => node.filtering ?? []));
  const processingParams = mergeNodeHandlingParams(nodes);
  // One node is enough to expand the result, but filtering is supported only if all nodes support
  // it.
  return {
    key: { type: "instances", instanceKeys: nodes.flatMap(({ key }) => key.instanceKeys) },
    label: first.label,
    parentKeys: first.parentKeys,
    ...(isKnown && { children: hasChildren }),
    ...(nodes.some(({ autoExpand }) => autoExpand) && { autoExpand: true }),
    ...(nodes.every(({ supportsFiltering }) => supportsFiltering) && { supportsFiltering: true }),
    ...(Object.keys(extendedData).length > 0 && { extendedData }),
    ...(filtering && { filtering }),
    ...(processingParams && { processingParams }),
  };
}

function mergeNodeHandlingParams(nodes: readonly InstancesNode[]): NodeProcessingParams | undefined {
  const params = nodes.flatMap((node) => node.processingParams ?? []);
  // The first node that has label parameters provides them for all. Other kinds of grouping aren't
  // carried over, while a single wish to hide is enough.
  const byLabel = params.find(({ grouping }) => grouping?.byLabel)?.grouping?.byLabel;
  const merged: NodeProcessingParams = {
    ...(params.some(({ hideIfNoChildren }) => hideIfNoChildren) && { hideIfNoChildren: true }),
    ...(params.some(({ hideInHierarchy }) => hideInHierarchy) && { hideInHierarchy: true }),
    ...(byLabel && { grouping: { byLabel } }),
  };
  return Object.keys(merged).length > 0 ? merged : undefined;
}

/** All paths go on below the node, whichever instance they lead through. */
function mergeFiltering(filterings: readonly HierarchyNodeFiltering[]): HierarchyNodeFiltering | undefined {
  if (filterings.length === 0) return undefined;
  const paths = filterings.flatMap(({ filteredChildrenIdentifierPaths }) => filteredChildrenIdentifierPaths ?? []);
  // Of the other properties a later filtering overrides an earlier one. The paths are joined
  // instead: one path and two more give three, where a plain assignment would keep just the last
  // list.
  return {
    ...Object.assign({}, ...filterings),
    ...(paths.length > 0 && { filteredChildrenIdentifierPaths: paths }),
  };
}
