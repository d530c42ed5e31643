/*
 * Turns the ids that the cache knows into queries for the nodes of the tree, and search texts into
 * paths through it. The cache decides which nodes exist and where; the queries here fetch labels
 * and node data for those ids. Both the levels and the paths follow the same cache, so a path
 * leads through nodes that the levels really give. The flags put into `extendedData` are a
 * contract: the parser below and the visibility handler tell the kinds of node apart by them.
 */
import type { Id64String } from "#core/ids/Id64.ts";
import {
  createPredicateBasedHierarchyDefinition,
  type InstancesNodeChildHierarchyLevelDefinition,
} from "#features/panels/hierarchy/definition/createPredicateBasedHierarchyDefinition.ts";
import type {
  HierarchyDefinition,
  HierarchyLevelDefinition,
  HierarchyNodesDefinition,
  ParseNode,
} from "#features/panels/hierarchy/definition/HierarchyDefinition.ts";
import {
  createNodesQueryClauseFactory,
  type NodeSelectClauseProps,
} from "#features/panels/hierarchy/definition/NodesQueryClauseFactory.ts";
import type { HierarchyFilteringPath } from "#features/panels/hierarchy/filtering/HierarchyFilteringPath.ts";
import type { VarnixInstanceKey } from "#features/panels/hierarchy/HierarchyNodeKey.ts";
import { defaultNodesParser } from "#features/panels/hierarchy/reading/readNodes.ts";
import type { VarnixAccess } from "#features/panels/hierarchy/VarnixAccess.ts";
import {
  FilterLimitExceededError,
  findInstancesByLabel,
  maxFilteringPaths,
} from "#features/panels/tree/findInstancesByLabel.ts";
import type { EntoSqlBinding } from "#features/presentation/access/EntoSqlQueryExecutor.ts";
import { formIdBindings } from "#features/presentation/access/formIdBindings.ts";
import type { CategoriesTreeIdsCache } from "./CategoriesTreeIdsCache.ts";
import { definitionContainerClass, getCategoryClasses, subCategoryClass } from "./categoryClasses.ts";

export interface CategoriesTreeDefinitionProps {
  readonly varnixAccess: VarnixAccess;
  readonly idsCache: CategoriesTreeIdsCache;
}

/** The tree of categories, in the containers that hold them, with the sub-categories of each. */
export function createCategoriesTreeDefinition({
  varnixAccess,
  idsCache,
}: CategoriesTreeDefinitionProps): HierarchyDefinition {
  const { createSelectClause } = createNodesQueryClauseFactory({ varnixAccess });
  const { category: categoryClass } = getCategoryClasses(idsCache.viewType);

  // Builds the query for nodes of one class with the given ids. `columns` is spread last, so it
  // can add to the three basic columns or replace them.
  const defineNodes = async (
    fullClassName: string,
    ids: readonly Id64String[],
    columns: Partial<NodeSelectClauseProps>,
  ): Promise<HierarchyNodesDefinition> => {
    const bindings: EntoSqlBinding[] = [];
    const select = await createSelectClause({
      entoClassId: { selector: "this.EntoClassId" },
      entoInstanceId: { selector: "this.EntoInstanceId" },
      nodeLabel: { classAlias: "this", className: fullClassName },
      ...columns,
    });
    // Has to run before the return: it gives the text of the condition and puts the matching
    // values into `bindings`.
    const isWanted = formIdBindings("this.EntoInstanceId", [...ids], bindings);
    return {
      fullClassName,
      query: { entosql: `SELECT ${select} FROM ${fullClassName} this WHERE ${isWanted}`, bindings },
    };
  };
  // One level: the categories and containers that lie directly in `container`, or at the root for
  // `undefined`. An empty list gets no query at all.
  const defineContent = async (container: Id64String | undefined): Promise<HierarchyLevelDefinition> => {
    const { categories, definitionContainers } = idsCache.getContent(container);
    // The cache gives no sub-categories for a category with a single one, so such a category
    // counts as undivided and gets no expander.
    const divided = categories.filter((id) => idsCache.getSubCategories(id).length > 0);
    // A selector is evaluated for each row: with categories A, B and C, of which B and C are
    // divided, it is true for B and C. With none divided, plain `false` avoids an `IN ()` without
    // values.
    const hasChildren = divided.length > 0 ? { selector: `this.EntoInstanceId IN (${divided.join()})` } : false;
    const levels: Promise<HierarchyNodesDefinition>[] = [];
    if (categories.length > 0)
      levels.push(
        defineNodes(categoryClass, categories, {
          hasChildren,
          extendedData: { imageId: "icon-layers", isCategory: true },
        }),
      );
    // `hasChildren` can be constant here, because the cache leaves out containers that hold no
    // category at any depth.
    if (definitionContainers.length > 0)
      levels.push(
        defineNodes(definitionContainerClass, definitionContainers, {
          hasChildren: true,
          extendedData: { imageId: "icon-definition-container", isDefinitionContainer: true },
        }),
      );
    return Promise.all(levels);
  };
  const containerChildren: InstancesNodeChildHierarchyLevelDefinition = {
    parentInstancesNodePredicate: definitionContainerClass,
    // A node can stand for several instances, so the levels of all its containers are put together
    // into one.
    definitions: async ({ parentNodeInstanceIds }) =>
      (await Promise.all(parentNodeInstanceIds.map(defineContent))).flat(),
  };
  return createPredicateBasedHierarchyDefinition({
    classHierarchyInspector: varnixAccess,
    parseNode: createParser(idsCache),
    hierarchy: {
      rootNodes: () => defineContent(undefined),
      childNodes: [
        ...(idsCache.isDefinitionContainerSupported ? [containerChildren] : []),
        {
          parentInstancesNodePredicate: categoryClass,
          // `categoryId` is stored on each sub-category node, because its own key doesn't say
          // which category it belongs to, and changing its visibility needs both.
          definitions: ({ parentNodeInstanceIds }) =>
            Promise.all(
              parentNodeInstanceIds.map((categoryId) =>
                defineNodes(subCategoryClass, idsCache.getSubCategories(categoryId), {
                  hasChildren: false,
                  extendedData: { imageId: "icon-layers-isolate", categoryId },
                }),
              ),
            ),
        },
      ],
    },
  });
}

/** Says how many elements are in categories. */
function createParser({ counts }: CategoriesTreeIdsCache): ParseNode {
  // Runs for each row of the tree. Nodes other than categories go through unchanged; a category
  // gets the sum over the models that have it, so 12 elements in one model and 3 in another give
  // 15. An empty category, listed when the config asks for it, gets 0.
  return (row) => {
    const node = defaultNodesParser(row);
    const { extendedData, key } = node;
    if (!extendedData?.isCategory) return node;
    const [{ id }] = key.instanceKeys;
    let elementCount = 0;
    for (const model of counts.modelsWith(id)) elementCount += counts.countsByCategory(model).get(id) ?? 0;
    return { ...node, extendedData: { ...extendedData, elementCount } };
  };
}

/** Finds the ways to all nodes of the tree that have a text in their labels. */
export async function findCategoriesTreePaths(
  { varnixAccess, idsCache }: CategoriesTreeDefinitionProps,
  label: string,
): Promise<HierarchyFilteringPath[]> {
  const { category } = getCategoryClasses(idsCache.viewType);
  const classes = [category, subCategoryClass];
  // Added only when the schema has the class, as a query on an unknown class would fail and take
  // the whole search with it.
  if (idsCache.isDefinitionContainerSupported) classes.push(definitionContainerClass);
  const found = await Promise.all(classes.map((name) => findInstancesByLabel(varnixAccess, name, label)));
  return createCategoriesTreePaths(idsCache, found.flat());
}

/** Returns the ways to some instances, as far as they are in the tree. */
function createCategoriesTreePaths(
  idsCache: CategoriesTreeIdsCache,
  keys: readonly VarnixInstanceKey[],
): HierarchyFilteringPath[] {
  // The limit holds for the matches of all classes together, before those outside the tree are
  // dropped. So a search can fail here although fewer paths would remain. The tree shows a message
  // of its own for this error.
  if (keys.length > maxFilteringPaths) throw new FilterLimitExceededError();
  return keys.flatMap((key) => {
    // Labels are searched in the whole model, so matches can be instances that the tree doesn't
    // list, such as a category without elements or the only sub-category of a category. They have
    // no path and are left out.
    const path = idsCache.getInstanceKeyPath(key);
    return path ? [{ path, options: { autoExpand: true } }] : [];
  });
}
