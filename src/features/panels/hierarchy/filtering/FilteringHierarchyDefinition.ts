/*
 * Wraps another hierarchy definition and narrows its levels to the nodes that a list of paths
 * names. The first identifiers of the paths select the nodes of a level; a selected node carries
 * the rest of its paths in `filtering`, where the next level finds them through its parent.
 * Queries are narrowed before they run, and rows are marked when they are parsed. The steps before
 * and after processing then derive `children` and `autoExpand` from the marks. Below a node at
 * which a path ends, this filter leaves nothing out.
 */
import type {
  DefineHierarchyLevelProps,
  HierarchyDefinition,
  HierarchyLevelDefinition,
  ParseNode,
} from "#features/panels/hierarchy/definition/HierarchyDefinition.ts";
import { HierarchyNodesDefinition } from "#features/panels/hierarchy/definition/HierarchyDefinition.ts";
import type {
  ParentHierarchyNode,
  ProcessedHierarchyNode,
  ProcessedNode,
  SourceGenericNode,
  SourceInstancesNode,
} from "#features/panels/hierarchy/HierarchyNode.ts";
import { HierarchyNodeKey, type VarnixInstanceKey } from "#features/panels/hierarchy/HierarchyNodeKey.ts";
import { filterQueryByInstanceKeys } from "#features/panels/hierarchy/reading/filterQueryByInstanceKeys.ts";
import { defaultNodesParser } from "#features/panels/hierarchy/reading/readNodes.ts";
import type { EntoClassHierarchyInspector } from "#features/presentation/access/EntoClassHierarchyInspector.ts";
import {
  HierarchyFilteringPath,
  HierarchyFilteringPathOptions,
  type HierarchyNodeFiltering,
  type HierarchyNodeIdentifier,
  type NodeDepth,
  shouldExpand,
} from "./HierarchyFilteringPath.ts";

export interface FilteringHierarchyDefinitionProps {
  /**
   * The key is compared with the one that an identifier may carry, so paths into other sources
   * don't match here.
   */
  readonly varnixAccess: EntoClassHierarchyInspector & { readonly varnixKey: string };
  readonly source: HierarchyDefinition;
  readonly nodeIdentifierPaths: readonly HierarchyFilteringPath[];
}

/** The paths of a level, by the ids of their first nodes. */
type PathsById = ReadonlyMap<string, readonly ReturnType<typeof HierarchyFilteringPath.normalize>[]>;

/** What a level has to do with the paths. */
interface FilteringProps {
  readonly paths: PathsById;
  /**
   * True also when the parent itself is a target, not only a node further up.
   */
  readonly hasFilterTargetAncestor: boolean;
}

/**
 * Leaves only those nodes of a tree that lie on some paths, and all below the nodes at which the paths end. Nodes on the
 * way show their children from the start, as far as the paths want it.
 */
export class FilteringHierarchyDefinition implements HierarchyDefinition {
  private readonly access: FilteringHierarchyDefinitionProps["varnixAccess"];
  private readonly source: HierarchyDefinition;
  private readonly rootPaths: readonly HierarchyFilteringPath[];
  /** Lists of paths are looked up again for each row. */
  private readonly pathsById = new WeakMap<readonly HierarchyFilteringPath[], PathsById>();

  constructor({ varnixAccess, source, nodeIdentifierPaths }: FilteringHierarchyDefinitionProps) {
    this.access = varnixAccess;
    this.source = source;
    this.rootPaths = nodeIdentifierPaths;
  }

  async defineHierarchyLevel(props: DefineHierarchyLevelProps): Promise<HierarchyLevelDefinition> {
    const filtering = this.extractFilteringProps(props.parentNode);
    const isAllShown = props.parentNode?.filtering?.isFilterTarget || filtering.hasFilterTargetAncestor;
    // Without paths and without a target above, nothing here can be wanted, so the source isn't
    // even asked.
    if (!isAllShown && filtering.paths.size === 0) return [];
    const definitions = await this.source.defineHierarchyLevel(props);
    // Below a target with no paths left, the level of the source stays as it is.
    if (filtering.paths.size === 0) return definitions;
    // Paths can go on below a target: with A and A/B, all children of A show, but B still has to
    // be marked. So the definitions are gone through even when all is shown.
    const filtered = await Promise.all(
      definitions.map(async (definition) => {
        if (HierarchyNodesDefinition.isGenericNode(definition)) {
          // A generic node is known already and is marked here. Nodes from a query are marked in
          // `parseNode`, once their rows are there.
          const node = this.markGenericNode(definition.node, filtering);
          return node.filtering || isAllShown ? { node } : undefined;
        }
        if (isAllShown) return definition;
        const instanceKeys = await this.findInstanceKeys(definition.fullClassName, filtering.paths);
        // No path begins with an instance that this query could return, so the query is dropped.
        if (instanceKeys.length === 0) return undefined;
        return { ...definition, query: filterQueryByInstanceKeys(definition.query, instanceKeys) };
      }),
    );
    return filtered.filter((definition) => definition !== undefined);
  }

  /**
   * An arrow function keeps `this` when the parser is passed on by itself. The source's parser is
   * called without its object, so it must not depend on `this`.
   */
  readonly parseNode: ParseNode = async (row, parentNode) => {
    const node = await (this.source.parseNode ?? defaultNodesParser)(row, parentNode);
    return this.markInstancesNode(node, this.extractFilteringProps(parentNode));
  };

  async preProcessNode(node: ProcessedNode): Promise<ProcessedNode | undefined> {
    const processed = this.source.preProcessNode ? await this.source.preProcessNode(node) : node;
    if (!processed) return undefined;
    const { filtering, processingParams } = processed;
    const isHiddenTarget = processingParams?.hideInHierarchy && filtering?.isFilterTarget;
    // A hidden node at the end of a path has nothing of its own to show, so it is removed. Below
    // another target it stays in, as everything there is wanted.
    if (isHiddenTarget && !filtering?.hasFilterTargetAncestor) return undefined;
    // The paths say that there are children.
    return filtering?.filteredChildrenIdentifierPaths ? { ...processed, children: true } : processed;
  }

  /**
   * A path opens the nodes above its end, not the end itself: A/B with `autoExpand: true` opens A,
   * and a group right above B, but not B. What the source has set stays when no path wishes for
   * more.
   */
  async postProcessNode(node: ProcessedHierarchyNode): Promise<ProcessedHierarchyNode> {
    const processed = this.source.postProcessNode ? await this.source.postProcessNode(node) : node;
    // A group lies on the way to its own nodes, too.
    const wishes =
      "groupedInstanceKeys" in processed
        ? processed.children.flatMap((child) => [
            ...getTargetWishes(child.filtering),
            ...getPathWishes(child.filtering),
          ])
        : getPathWishes(processed.filtering);
    const depth = getDepth(processed.parentKeys);
    return wishes.some((wish) => shouldExpand(wish, depth)) ? { ...processed, autoExpand: true } : processed;
  }

  private extractFilteringProps(parentNode: ParentHierarchyNode | undefined): FilteringProps {
    // The root level has no parent to carry the paths, so it takes those given to the constructor.
    if (!parentNode) return { paths: this.sortPaths(this.rootPaths), hasFilterTargetAncestor: false };
    const { filteredChildrenIdentifierPaths, hasFilterTargetAncestor, isFilterTarget } = parentNode.filtering ?? {};
    return {
      paths: filteredChildrenIdentifierPaths ? this.sortPaths(filteredChildrenIdentifierPaths) : new Map(),
      hasFilterTargetAncestor: Boolean(hasFilterTargetAncestor || isFilterTarget),
    };
  }

  /**
   * The result is kept for the list object itself, so a list must not change after its first use.
   * The weak map lets it go together with the list.
   */
  private sortPaths(paths: readonly HierarchyFilteringPath[]): PathsById {
    let sorted = this.pathsById.get(paths);
    if (!sorted) {
      // An empty path has no first node to be sorted by.
      const filled = paths.map(HierarchyFilteringPath.normalize).filter(({ path }) => path.length > 0);
      sorted = Map.groupBy(filled, ({ path }) => path[0].id);
      this.pathsById.set(paths, sorted);
    }
    return sorted;
  }

  /** The instances at the beginning of the paths that a query for some class can have. */
  private async findInstanceKeys(fullClassName: string, paths: PathsById): Promise<VarnixInstanceKey[]> {
    const found: VarnixInstanceKey[] = [];
    for (const samePaths of paths.values())
      for (const { path } of samePaths) {
        const [head] = path;
        if (!isInstanceKey(head) || !(await this.canBe(head, fullClassName))) continue;
        found.push(head);
        // At most one key for each id goes into the query, however many paths begin with it.
        break;
      }
    return found;
  }

  /** A model has the same id as the element that it models, so the class counts too. */
  private async canBe(identifier: HierarchyNodeIdentifier, className: string): Promise<boolean> {
    if (!isInstanceKey(identifier)) return false;
    // An identifier without a key of its own fits any source.
    if (identifier.varnixKey !== undefined && identifier.varnixKey !== this.access.varnixKey) return false;
    // Either class may be the more special one: the query can be for a base class of what the path
    // names, or the other way round.
    return (
      (await this.access.classDerivesFrom(className, identifier.className)) ||
      (await this.access.classDerivesFrom(identifier.className, className))
    );
  }

  private async markInstancesNode(node: SourceInstancesNode, props: FilteringProps): Promise<SourceInstancesNode> {
    const found: ReturnType<typeof HierarchyFilteringPath.normalize>[] = [];
    // One node can stand for several instances, and it gets the paths of all of them.
    for (const { id, className } of node.key.instanceKeys)
      for (const path of props.paths.get(id) ?? []) if (await this.canBe(path.path[0], className)) found.push(path);
    return addFiltering(node, found, props);
  }

  private markGenericNode(node: SourceGenericNode, props: FilteringProps): SourceGenericNode {
    // An instance with the same id as a generic node is not meant. Without a `source`, the
    // identifier counts as one of this source.
    const isMeant = (identifier: HierarchyNodeIdentifier) =>
      !isInstanceKey(identifier) && (identifier.source ?? this.access.varnixKey) === this.access.varnixKey;
    const found = (props.paths.get(node.key) ?? []).filter(({ path }) => isMeant(path[0]));
    return addFiltering(node, found, props);
  }
}

/** Says in a node which paths lead to it, and what is left of them. */
function addFiltering<T extends SourceInstancesNode | SourceGenericNode>(
  node: T,
  paths: readonly ReturnType<typeof HierarchyFilteringPath.normalize>[],
  { hasFilterTargetAncestor }: FilteringProps,
): T {
  // At node A, the path A ends and A/B leads on. Both can happen at once, which makes the node a
  // target that still has paths for its children.
  const { ending = [], leading = [] } = Object.groupBy(paths, ({ path }) => (path.length === 1 ? "ending" : "leading"));
  // The node stays without `filtering`, by which `defineHierarchyLevel` tells that a generic node
  // isn't wanted.
  if (paths.length === 0 && !hasFilterTargetAncestor) return node;
  const autoExpand = ending.map(({ options }) => options?.autoExpand).reduce(mergeAutoExpandOptions, undefined);
  const filtering: HierarchyNodeFiltering = {
    ...(hasFilterTargetAncestor && { hasFilterTargetAncestor }),
    ...(ending.length > 0 && { isFilterTarget: true }),
    ...(autoExpand !== undefined && { filterTargetOptions: { autoExpand } }),
    ...(leading.length > 0 && {
      filteredChildrenIdentifierPaths: leading.map(({ path, options }) => ({ path: path.slice(1), options })),
    }),
  };
  return { ...node, filtering };
}

/**
 * The function doesn't use `this`, so it can be taken from its object and passed to `reduce`.
 */
const { mergeAutoExpandOptions } = HierarchyFilteringPathOptions;

function getTargetWishes(filtering: HierarchyNodeFiltering = {}) {
  return filtering.isFilterTarget ? [filtering.filterTargetOptions?.autoExpand] : [];
}

function getPathWishes({ filteredChildrenIdentifierPaths = [] }: HierarchyNodeFiltering = {}) {
  return filteredChildrenIdentifierPaths.map((path) => HierarchyFilteringPath.normalize(path).options?.autoExpand);
}

function isInstanceKey(identifier: HierarchyNodeIdentifier): identifier is VarnixInstanceKey {
  return "className" in identifier;
}

/**
 * A node below an instance and a group has the depths 1 and 2. It is opened by `{ depthInPath: 2
 * }`, but not by `{ depthInHierarchy: 2 }`, as the depth has to be less than the wish.
 */
function getDepth(parentKeys: readonly HierarchyNodeKey[]): NodeDepth {
  return {
    inPath: parentKeys.filter((key) => !HierarchyNodeKey.isGrouping(key)).length,
    inHierarchy: parentKeys.length,
  };
}
