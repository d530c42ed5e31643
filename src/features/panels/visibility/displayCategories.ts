import type { Id64String } from "#core/ids/Id64.ts";
import { PerModelCategoryVisibility } from "#frontend/viewport/PerModelCategoryVisibility.ts";
import type { Viewport } from "#frontend/viewport/Viewport.ts";
import { getContentCounts } from "./sharedCounts.ts";

export interface CategoryInfo {
  readonly categoryId: Id64String;
  /** Absent for a category without any. */
  readonly subCategoryIds?: readonly Id64String[];
}

/**
 * Shows or hides categories in all models of a view. With `enableAllSubCategories`, none of the sub-categories that were
 * hidden stays so.
 */
export async function enableCategoryDisplay(
  viewport: Viewport,
  categoryIds: Iterable<Id64String>,
  enabled: boolean,
  enableAllSubCategories = true,
): Promise<void> {
  const ids = new Set(categoryIds);
  viewport.changeCategoryDisplay(ids, enabled, enableAllSubCategories);
  const { perModelCategoryVisibility } = viewport;
  const overridden = [...perModelCategoryVisibility].filter(({ categoryId }) => ids.has(categoryId));
  const { None } = PerModelCategoryVisibility.Override;
  for (const { modelId, categoryId } of overridden) perModelCategoryVisibility.setOverride(modelId, categoryId, None);
  if (enabled) return;
  const { subcategories } = viewport.varnix;
  const loading = subcategories.load(ids);
  // Mostly they are loaded, and go at once: somebody may show one of them again the next moment.
  if (loading) await loading.promise;
  for (const category of ids)
    for (const id of subcategories.getSubCategories(category) ?? []) viewport.changeSubCategoryDisplay(id, false);
}

/** Returns the categories of all elements that the kind of view can show. */
export async function loadCategoriesFromViewport({ view, varnix }: Viewport): Promise<CategoryInfo[]> {
  const counts = await getContentCounts(
    varnix,
    view.is2d() ? "FundoCore.GeometricElement2d" : "FundoCore.GeometricElement3d",
  );
  const ids = new Set<Id64String>();
  for (const [model, categories] of counts.counts)
    if (!view.is2d() || view.viewsModel(model)) for (const id of categories.keys()) ids.add(id);
  const infos = await varnix.subcategories.getCategoryInfo(ids);
  return Array.from(ids, (categoryId) => {
    const subCategoryIds = [...(infos.get(categoryId)?.subCategories.keys() ?? [])];
    return { categoryId, ...(subCategoryIds.length > 0 && { subCategoryIds }) };
  });
}

/** Shows the categories that are hidden, or are so in part, and hides the others. */
export async function invertAllCategories(categories: readonly CategoryInfo[], viewport: Viewport): Promise<void> {
  const hiddenSomewhere = new Set(
    [...viewport.perModelCategoryVisibility].filter(({ visible }) => !visible).map(({ categoryId }) => categoryId),
  );
  const isShown = ({ categoryId, subCategoryIds = [] }: CategoryInfo) =>
    viewport.view.viewsCategory(categoryId) &&
    !hiddenSomewhere.has(categoryId) &&
    subCategoryIds.every((id) => viewport.isSubCategoryVisible(id));
  const { shown = [], hidden = [] } = Object.groupBy(categories, (category) =>
    isShown(category) ? "shown" : "hidden",
  );
  const idsOf = (list: readonly CategoryInfo[]) => list.map(({ categoryId }) => categoryId);
  await enableCategoryDisplay(viewport, idsOf(shown), false);
  await enableCategoryDisplay(viewport, idsOf(hidden), true);
}
