import type { QoEvent } from "#core/events/QoEvent.ts";
import type { GenericInstanceFilter } from "#features/presentation/filter/GenericInstanceFilter.ts";
import type { HierarchyFilteringPath } from "./filtering/HierarchyFilteringPath.ts";
import type { HierarchyNode } from "./HierarchyNode.ts";
import type { VarnixInstanceKey } from "./HierarchyNodeKey.ts";

export interface GetHierarchyNodesProps {
  /** The node whose children are wanted; none for the root nodes. */
  readonly parentNode?: HierarchyNode;
  /** For the children of a group, the filter that its level was asked for with. */
  readonly instanceFilter?: GenericInstanceFilter;
  /** How many nodes the level may have; as many as the model access allows unless this says otherwise. */
  readonly hierarchyLevelSizeLimit?: number | "unbounded";
  /** Reads the level again. */
  readonly ignoreCache?: boolean;
}

export interface HierarchyFilter {
  /** Only nodes on these paths are shown, and all below their ends. */
  readonly paths: readonly HierarchyFilteringPath[];
}

export interface HierarchyChangedEventArgs {
  /** Set when the hierarchy is filtered now, or no longer. */
  readonly filterChange?: { readonly newFilter?: HierarchyFilter };
}

/** Reads a tree level by level. */
export interface HierarchyProvider extends Disposable {
  /** Raised when nodes that were read may be out of date. */
  readonly hierarchyChanged: QoEvent<(args?: HierarchyChangedEventArgs) => void>;
  /**
   * The nodes of a level, sorted by their labels. It fails with a `RowsLimitExceededError` when there are too many, and
   * ends without any when the hierarchy changes meanwhile.
   */
  getNodes(props: GetHierarchyNodesProps): AsyncIterableIterator<HierarchyNode>;
  /** The keys of all instances that the nodes of a level represent. */
  getNodeInstanceKeys(props: Omit<GetHierarchyNodesProps, "ignoreCache">): AsyncIterableIterator<VarnixInstanceKey>;
  /** Filters the hierarchy; without a filter, it shows all nodes again. */
  setHierarchyFilter(filter?: HierarchyFilter): void;
}
