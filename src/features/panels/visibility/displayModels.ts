import type { Id64String } from "#core/ids/Id64.ts";
import type { Viewport } from "#frontend/viewport/Viewport.ts";
import { enableCategoryDisplay, loadCategoriesFromViewport } from "./displayCategories.ts";

/** Shows models with all that is in them. */
export async function showAllModels(models: readonly Id64String[], viewport: Viewport): Promise<void> {
  await viewport.addViewedModels([...models]);
  viewport.clearNeverDrawn();
  viewport.clearAlwaysDrawn();
  const categories = await loadCategoriesFromViewport(viewport);
  if (categories.length === 0) return;
  await enableCategoryDisplay(
    viewport,
    categories.map(({ categoryId }) => categoryId),
    true,
  );
}

export async function hideAllModels(models: readonly Id64String[], viewport: Viewport): Promise<void> {
  viewport.changeModelDisplay([...models], false);
}

/** Shows the models that are hidden, and hides the others. */
export async function invertAllModels(models: readonly Id64String[], viewport: Viewport): Promise<void> {
  const { shown = [], hidden = [] } = Object.groupBy(models, (id) => (viewport.viewsModel(id) ? "shown" : "hidden"));
  await viewport.addViewedModels(hidden);
  viewport.changeModelDisplay(shown, false);
}

/** Whether a view shows each of some models. Without any there is nothing to show. */
export function areAllModelsVisible(models: readonly Id64String[], viewport: Viewport): boolean {
  return models.length > 0 && models.every((id) => viewport.viewsModel(id));
}

/** Hides models that are all shown (`active`), and shows them otherwise. */
export async function toggleModels(models: readonly Id64String[], active: boolean, viewport: Viewport): Promise<void> {
  if (active) viewport.changeModelDisplay([...models], false);
  else await viewport.addViewedModels([...models]);
}
