import type { HierarchyNode, ParentHierarchyNode, ProcessedNode } from "#features/panels/hierarchy/HierarchyNode.ts";
import type { GroupingNodeKey, InstancesNodeKey } from "#features/panels/hierarchy/HierarchyNodeKey.ts";
import type { ValueFormatter } from "#features/presentation/access/ConcatenatedValue.ts";
import type { EntoClassHierarchyInspector } from "#features/presentation/access/EntoClassHierarchyInspector.ts";
import type { EntoSchemaProvider } from "#features/presentation/access/EntoSchemaProvider.ts";
import type { GroupingOptions, GroupingParams } from "./GroupingParams.ts";

export type InstancesNode = ProcessedNode<InstancesNodeKey>;

/** Nodes with something in common. */
export interface NodeGroup {
  readonly key: GroupingNodeKey;
  readonly label: string;
  readonly nodes: InstancesNode[];
  readonly autoExpand?: boolean;
}

export interface GroupingResult {
  readonly grouped: readonly NodeGroup[];
  readonly ungrouped: readonly InstancesNode[];
}

/** One way to group the nodes of a level. */
export interface GroupingHandler {
  readonly groupingType: keyof GroupingParams;
  group(nodes: readonly InstancesNode[]): Promise<GroupingResult>;
}

export interface GroupingContext {
  readonly varnixAccess: EntoSchemaProvider & EntoClassHierarchyInspector;
  /** The node that the level lies below, be it a group; none at the root. */
  readonly parentNode: HierarchyNode | ParentHierarchyNode | undefined;
  readonly valueFormatter: ValueFormatter;
  readonly localizedStrings: GroupingTexts;
}

export interface GroupingTexts {
  /** Names the group for values outside all ranges. */
  readonly other: string;
  /** Names the group for nodes without a value. */
  readonly unspecified: string;
}

/** How a node wants its group of that type to show. */
export function getGroupingOptions(node: InstancesNode, groupingType: keyof GroupingParams): GroupingOptions {
  const params = node.processingParams?.grouping?.[groupingType];
  return typeof params === "object" && !("action" in params && params.action === "merge") ? params : {};
}

/** The class of a node: of its first instance. */
export function getClassName(node: InstancesNode): string {
  return node.key.instanceKeys[0].className;
}
