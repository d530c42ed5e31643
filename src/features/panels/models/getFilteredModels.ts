import type { Id64String } from "#core/ids/Id64.ts";
import { HierarchyFilteringPath } from "#features/panels/hierarchy/filtering/HierarchyFilteringPath.ts";
import { modelsTreeClasses } from "./ModelsTreeHierarchyConfig.ts";
import type { ModelsTreeIdsCache } from "./ModelsTreeIdsCache.ts";

/** Returns the models that the paths of a filtered tree lead to or through. A path to a subject means all models below it. */
export function getFilteredModels(
  paths: readonly HierarchyFilteringPath[],
  idsCache: ModelsTreeIdsCache,
): Id64String[] {
  const models = new Set<Id64String>();
  const subjects = new Set<Id64String>();
  for (const { path } of paths.map(HierarchyFilteringPath.normalize))
    for (const [index, step] of path.entries()) {
      if (!("className" in step)) break;
      if (step.className === modelsTreeClasses.model) models.add(step.id);
      if (step.className === modelsTreeClasses.subject && index === path.length - 1) subjects.add(step.id);
    }
  return [...models.union(new Set(idsCache.getSubjectModelIds([...subjects])))];
}
