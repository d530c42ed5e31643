import type { Id64String } from "#core/ids/Id64.ts";
import type { HierarchyFilteringPath } from "#features/panels/hierarchy/filtering/HierarchyFilteringPath.ts";
import type { VarnixInstanceKey } from "#features/panels/hierarchy/HierarchyNodeKey.ts";
import type { VarnixAccess } from "#features/panels/hierarchy/VarnixAccess.ts";
import { collect } from "#features/presentation/access/collect.ts";
import { genericExecuteQuery } from "#features/presentation/access/genericExecuteQuery.ts";
import { createFundoInstanceLabelSelectClauseFactory } from "#features/presentation/access/InstanceLabelSelectClauseFactory.ts";
import { type ModelsTreeHierarchyConfig, modelsTreeClasses } from "./ModelsTreeHierarchyConfig.ts";
import type { ModelsTreeIdsCache } from "./ModelsTreeIdsCache.ts";

/** A tree that is filtered shows at most so many nodes that were wanted. */
export const maxFilteringPaths = 1000;

export class FilterLimitExceededError extends Error {
  override readonly name = "FilterLimitExceededError";

  constructor(limit: number) {
    super(`There are more than ${limit} matches`);
  }
}

export interface ModelsTreePathsProps {
  readonly varnixAccess: VarnixAccess;
  readonly idsCache: ModelsTreeIdsCache;
  readonly hierarchyConfig: ModelsTreeHierarchyConfig;
}

/** Finds the ways to all nodes of the tree that have a text in their labels. */
export async function findModelsTreePaths(
  props: ModelsTreePathsProps,
  label: string,
): Promise<HierarchyFilteringPath[]> {
  const { varnixAccess, hierarchyConfig } = props;
  const labels = createFundoInstanceLabelSelectClauseFactory({ classHierarchyInspector: varnixAccess });
  const { subject, model, category } = modelsTreeClasses;
  const find = async (className: string, queriedClass = className): Promise<VarnixInstanceKey[]> => {
    const selector = await labels.createSelectClause({ classAlias: "this", className: queriedClass });
    const pattern = `%${label.replaceAll(/[\\%_]/g, "\\$&")}%`;
    return collect(
      genericExecuteQuery({
        queryExecutor: varnixAccess,
        query: {
          entosql: `SELECT this.EntoInstanceId FROM ${queriedClass} this WHERE ${selector} LIKE ? ESCAPE '\\' LIMIT ?`,
          bindings: [
            { type: "string", value: pattern },
            { type: "int", value: maxFilteringPaths + 1 },
          ],
        },
        config: { rowFormat: "Indexes", limit: "unbounded" },
        parseQueryRow: (row) => ({ className, id: String(row[0]) }),
      }),
    );
  };
  const elementClass = hierarchyConfig.elementClassSpecification.replace(":", ".");
  const keys = await Promise.all([
    find(subject),
    find(model),
    find(category),
    find(modelsTreeClasses.element, elementClass),
  ]);
  return createModelsTreePaths(props, keys.flat());
}

/** Returns the ways to some instances. Those that aren't in the tree have none. */
export async function createModelsTreePaths(
  { idsCache }: Pick<ModelsTreePathsProps, "idsCache">,
  keys: readonly VarnixInstanceKey[],
): Promise<HierarchyFilteringPath[]> {
  if (keys.length > maxFilteringPaths) throw new FilterLimitExceededError(maxFilteringPaths);
  const { subject, model, category, element } = modelsTreeClasses;
  await idsCache.counts.loadPlaces(keys.filter(({ className }) => className === element).map(({ id }) => id));
  const hasCategories = keys.some(({ className }) => className === category);
  const topCategories = hasCategories
    ? await idsCache.counts.loadTopCategories()
    : new Map<Id64String, Set<Id64String>>();
  const getModels = (id: Id64String) => [...topCategories].filter(([, used]) => used.has(id)).map(([found]) => found);
  const create = (className: string, id: Id64String) => {
    if (className === subject) return [idsCache.createSubjectInstanceKeysPath(id)];
    if (className === model) return idsCache.createModelInstanceKeyPaths(id);
    return className === category
      ? idsCache.createCategoryInstanceKeyPaths(id, getModels(id))
      : idsCache.createElementInstanceKeyPaths(id);
  };
  const paths = keys.flatMap(({ className, id }) => create(className, id));
  return paths.map((path) => ({ path, options: { autoExpand: true } }));
}
