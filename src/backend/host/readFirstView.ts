import type { VarnixDb } from "#backend/db/VarnixDb.ts";
import type { CategorySelectorProps, ModelSelectorProps } from "#common/element/ViewStateProps.ts";
import type { FirstViewProps } from "#common/ipc/IpcAppFunctions.ts";
import { Id64 } from "#core/ids/Id64.ts";

/** With more models or categories than this, reading them all would hold up the opening: the page asks for them. */
const maxCount = 200;

/** Reads a model's default view for the page that opens it, and begins with the tiles that it will ask for. */
export async function readFirstView(db: VarnixDb): Promise<FirstViewProps | undefined> {
  const { nativeDb, views } = db;
  try {
    const id = views.getDefaultViewId();
    const viewState = Id64.isValid(id) ? views.getSpatialViewStateProps(id) : undefined;
    if (!viewState) return undefined;
    const { models: modelIds = [] } = viewState.modelSelectorProps as Partial<ModelSelectorProps>;
    const { categories: categoryIds = [] } = viewState.categorySelectorProps as Partial<CategorySelectorProps>;
    nativeDb.tiles.prepareModels(modelIds);
    // The page doesn't hear when changes that aren't saved are given up.
    if (nativeDb.hasUnsavedChanges() || Math.max(modelIds.length, categoryIds.length) > maxCount) return undefined;
    const models = modelIds
      .map((modelId) => db.models.tryGetModelProps(modelId))
      .filter((props) => props !== undefined);
    return { id, viewState, models, categoryIds, subCategories: await db.querySubCategories(categoryIds) };
  } catch {
    // The error is reported when the view is loaded.
    return undefined;
  }
}
