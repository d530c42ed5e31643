import type { GenericNodeKey, VarnixInstanceKey } from "#features/panels/hierarchy/HierarchyNodeKey.ts";

/** Names a node of a tree within its level. */
export type HierarchyNodeIdentifier = VarnixInstanceKey | Pick<GenericNodeKey, "id" | "source">;

/** The way from the root to a node. */
export type HierarchyNodeIdentifiersPath = readonly HierarchyNodeIdentifier[];

/**
 * Which nodes on the way show their children from the start: all, or those above a depth. The depth of a root node is 0.
 * Groups count as steps with `depthInHierarchy` and `key`, but not with `depthInPath`.
 */
export type FilterTargetAutoExpand =
  | boolean
  | { readonly depthInHierarchy: number }
  | { readonly key: unknown; readonly depth: number }
  | { readonly depthInPath: number }
  /** Kept for older callers. */
  | { readonly depth: number; readonly includeGroupingNodes?: boolean };

export interface HierarchyFilteringPathOptions {
  readonly autoExpand?: FilterTargetAutoExpand;
}

/** A path, with or without options. */
export type HierarchyFilteringPath =
  | HierarchyNodeIdentifiersPath
  | { readonly path: HierarchyNodeIdentifiersPath; readonly options?: HierarchyFilteringPathOptions };

/** What a node of a filtered tree has to do with the paths. */
export interface HierarchyNodeFiltering {
  /** Whether a path ends here. */
  readonly isFilterTarget?: boolean;
  readonly filterTargetOptions?: HierarchyFilteringPathOptions;
  /** Whether a path ends above. */
  readonly hasFilterTargetAncestor?: boolean;
  /** What is left of the paths that go on below the node. */
  readonly filteredChildrenIdentifierPaths?: readonly HierarchyFilteringPath[];
}

export const HierarchyFilteringPath = {
  normalize: (
    path: HierarchyFilteringPath,
  ): { readonly path: HierarchyNodeIdentifiersPath; readonly options?: HierarchyFilteringPathOptions } =>
    "path" in path ? path : { path },
} as const;

/** Returns the paths of a filter as far as they are in a part of a tree, which has paths of its own. */
export function joinHierarchyFilteringPaths(
  part: readonly HierarchyFilteringPath[],
  filter: readonly HierarchyFilteringPath[],
): HierarchyFilteringPath[] {
  const partPaths = part.map((path) => HierarchyFilteringPath.normalize(path).path);
  const joined = new Map<HierarchyNodeIdentifiersPath, HierarchyFilteringPath>();
  for (const { path, options } of filter.map(HierarchyFilteringPath.normalize))
    for (const partPath of partPaths) {
      const [shorter, longer] = path.length > partPath.length ? [partPath, path] : [path, partPath];
      if (shorter.every((step, index) => isSameNode(step, longer[index])))
        joined.set(longer, { path: longer, options });
    }
  return [...joined.values()];
}

function isSameNode(a: HierarchyNodeIdentifier, b: HierarchyNodeIdentifier): boolean {
  const getClassName = (node: HierarchyNodeIdentifier) => ("className" in node ? node.className : undefined);
  return a.id === b.id && getClassName(a) === getClassName(b);
}

export const HierarchyFilteringPathOptions = {
  /** The wish for two paths that lead to the same node: the one that shows more, where both count the same way. */
  mergeAutoExpandOptions(
    lhs: FilterTargetAutoExpand | undefined,
    rhs: FilterTargetAutoExpand | undefined,
  ): FilterTargetAutoExpand | undefined {
    if (lhs === true || rhs === true) return true;
    if (!lhs || !rhs) return lhs || rhs;
    if (isPathBased(lhs) !== isPathBased(rhs)) return isPathBased(lhs) ? lhs : rhs;
    return getTargetDepth(lhs) > getTargetDepth(rhs) ? lhs : rhs;
  },
} as const;

export interface NodeDepth {
  /** How many nodes stand above it, without groups. */
  readonly inPath: number;
  /** With groups. */
  readonly inHierarchy: number;
}

/** Whether a node on the way to a target shows its children from the start. */
export function shouldExpand(autoExpand: FilterTargetAutoExpand | undefined, depth: NodeDepth): boolean {
  if (typeof autoExpand !== "object") return autoExpand ?? false;
  return (isPathBased(autoExpand) ? depth.inPath : depth.inHierarchy) < getTargetDepth(autoExpand);
}

type ByDepth = Exclude<FilterTargetAutoExpand, boolean>;

function isPathBased(autoExpand: ByDepth): boolean {
  if ("depthInPath" in autoExpand) return true;
  return "depth" in autoExpand && !("key" in autoExpand) && !autoExpand.includeGroupingNodes;
}

function getTargetDepth(autoExpand: ByDepth): number {
  if ("depth" in autoExpand) return autoExpand.depth;
  return "depthInPath" in autoExpand ? autoExpand.depthInPath : autoExpand.depthInHierarchy;
}
