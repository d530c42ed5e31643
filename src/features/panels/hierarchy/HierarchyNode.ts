import type { ConcatenatedValue } from "#features/presentation/access/ConcatenatedValue.ts";
import type { HierarchyNodeFiltering } from "./filtering/HierarchyFilteringPath.ts";
import type { GroupingParams } from "./grouping/GroupingParams.ts";
import {
  type ClassGroupingNodeKey,
  type GenericNodeKey,
  type GroupingNodeKey,
  HierarchyNodeKey,
  type InstancesNodeKey,
  type LabelGroupingNodeKey,
  type PropertyGroupingNodeKey,
  type VarnixInstanceKey,
} from "./HierarchyNodeKey.ts";

interface NodeMembers {
  /** Whether the node shows its children from the start. */
  readonly autoExpand?: boolean;
  /** Whether the level below the node takes an instance filter. */
  readonly supportsFiltering?: boolean;
  /** Whatever the tree needs to know of the node. */
  readonly extendedData?: Readonly<Record<string, unknown>>;
  /** Set in trees that are filtered. */
  readonly filtering?: HierarchyNodeFiltering;
}

interface FinishedNodeMembers extends NodeMembers {
  readonly label: string;
  readonly children: boolean;
  /** From the root down to the parent, groups and hidden nodes included. */
  readonly parentKeys: readonly HierarchyNodeKey[];
}

/** A node that represents instances, or that the definition of the tree has made. */
export interface NonGroupingHierarchyNode extends FinishedNodeMembers {
  readonly key: InstancesNodeKey | GenericNodeKey;
}

/** A node that holds others which have something in common. */
export interface GroupingHierarchyNode extends FinishedNodeMembers {
  readonly key: GroupingNodeKey;
  /** The keys of all nodes in the group. */
  readonly groupedInstanceKeys: readonly VarnixInstanceKey[];
  /** The nearest node above that is no group; none at the root. */
  readonly nonGroupingAncestor?: ParentHierarchyNode;
}

/** A node of a tree, as a tree shows it. */
export type HierarchyNode = NonGroupingHierarchyNode | GroupingHierarchyNode;

/** A node below which a level lies. Whether it has children may not be known yet. */
export type ParentHierarchyNode = Omit<NonGroupingHierarchyNode, "children">;

type WithKey<K extends HierarchyNodeKey> = { readonly key: K };

export const HierarchyNode = {
  isInstancesNode: <T extends WithKey<HierarchyNodeKey>>(node: T): node is T & WithKey<InstancesNodeKey> =>
    HierarchyNodeKey.isInstances(node.key),
  isGeneric: <T extends WithKey<HierarchyNodeKey>>(node: T): node is T & WithKey<GenericNodeKey> =>
    HierarchyNodeKey.isGeneric(node.key),
  isGroupingNode: (node: HierarchyNode | ParentHierarchyNode): node is GroupingHierarchyNode =>
    HierarchyNodeKey.isGrouping(node.key),
  isClassGroupingNode: (node: HierarchyNode): node is GroupingHierarchyNode & WithKey<ClassGroupingNodeKey> =>
    HierarchyNodeKey.isClassGrouping(node.key),
  isLabelGroupingNode: (node: HierarchyNode): node is GroupingHierarchyNode & WithKey<LabelGroupingNodeKey> =>
    HierarchyNodeKey.isLabelGrouping(node.key),
  isPropertyGroupingNode: (node: HierarchyNode): node is GroupingHierarchyNode & WithKey<PropertyGroupingNodeKey> =>
    HierarchyNodeKey.isPropertyGrouping(node.key),
} as const;

/** What a definition asks to be done with a node. */
export interface NodeProcessingParams {
  /** Leaves the node out when it has no children. */
  readonly hideIfNoChildren?: boolean;
  /** Shows the children of the node in its place. */
  readonly hideInHierarchy?: boolean;
  readonly grouping?: GroupingParams;
}

interface SourceNodeMembers extends NodeMembers {
  /** May hold values that are yet to be formatted. */
  readonly label: ConcatenatedValue;
  /** Left out when it isn't known. */
  readonly children?: boolean;
  readonly processingParams?: NodeProcessingParams;
}

/** A node as it comes from a query. */
export interface SourceInstancesNode extends SourceNodeMembers {
  readonly key: InstancesNodeKey;
}

/** A node as a definition makes it; its key is a text of the definition's choice. */
export interface SourceGenericNode extends SourceNodeMembers {
  readonly key: string;
}

/** A node while it is worked on. */
export interface ProcessedNode<K extends InstancesNodeKey | GenericNodeKey = InstancesNodeKey | GenericNodeKey>
  extends ParentHierarchyNode {
  readonly key: K;
  readonly children?: boolean;
  readonly processingParams?: NodeProcessingParams;
}

/** A group while it is worked on, with its nodes. */
export interface ProcessedGroupingNode extends Omit<GroupingHierarchyNode, "children"> {
  readonly children: readonly ProcessedNode<InstancesNodeKey>[];
}

export type ProcessedHierarchyNode = ProcessedNode | ProcessedGroupingNode;
