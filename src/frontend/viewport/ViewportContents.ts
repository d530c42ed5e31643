/*
 * Applies category and model visibility changes to the viewport's current view and starts the
 * loading they call for. Category changes go to the view's selector first, then through a queue
 * whose callback flags the change and may invalidate the scene. Model changes need a spatial view
 * and edit the selector's set at once, before any missing models are loaded.
 */
import { Id64, type Id64Arg, type Id64String } from "#core/ids/Id64.ts";
import { SubCategoriesQueue } from "#frontend/connection/SubCategoriesCache.ts";
import type { SpatialViewState } from "#frontend/view/SpatialViewState.ts";
import type { MutableChangeFlags } from "./ChangeFlags.ts";
import type { Viewport } from "./Viewport.ts";

/** Shows and hides categories and models of a viewport's view, and loads what it needs to know of them. */
export class ViewportContents {
  private readonly subcategoriesQueue = new SubCategoriesQueue();
  private readonly viewport: Viewport;
  private readonly changes: MutableChangeFlags;

  constructor(viewport: Viewport, changes: MutableChangeFlags) {
    this.viewport = viewport;
    this.changes = changes;
  }

  dispose(): void {
    this.subcategoriesQueue.dispose();
  }

  changeCategoryDisplay(categoryIds: Id64Arg, display: boolean, enableAllSubCategories: boolean): void {
    this.viewport.view.categorySelector.changeCategoryDisplay(categoryIds, display);
    if (display) this.updateSubCategories(categoryIds, enableAllSubCategories);
  }

  /** Loads the sub-categories of categories, and shows them all if asked. */
  updateSubCategories(categoryIds: Id64Arg, enableAllSubCategories?: boolean): void {
    const { viewport, changes } = this;
    const ids = Id64.toIdSet(categoryIds, true);
    this.subcategoriesQueue.push(viewport.varnix.subcategories, ids, (anyLoaded) => {
      if (!viewport.hasView) return;
      if (enableAllSubCategories) viewport.displayStyle.enableAllLoadedSubCategories(ids);
      // With the flag left undefined, a run that loaded nothing stops here. An explicit false
      // enables nothing but still flags the categories, even if nothing was loaded.
      if (enableAllSubCategories === undefined && !anyLoaded) return;
      changes.setViewedCategories();
      viewport.maybeInvalidateScene();
    });
  }

  changeSubCategoryDisplay(subCategoryId: Id64String, display: boolean): void {
    const { viewport } = this;
    if (viewport.displayStyle.setSubCategoryVisible(subCategoryId, display)) viewport.maybeInvalidateScene();
  }

  /** Returns whether that changed anything. */
  changeModelDisplay(modelIds: Id64Arg, display: boolean): boolean {
    const { view } = this.viewport;
    if (!view.isSpatialView()) return false;
    const { models } = view.modelSelector;
    const ids = Id64.iterable(modelIds);
    return (display ? models.addAll(ids) : models.deleteAll(ids)) > 0;
  }

  /** Shows more models, which are loaded if needed. */
  async addViewedModels(modelIds: Id64Arg): Promise<void> {
    const { viewport } = this;
    if (!this.changeModelDisplay(modelIds, true)) return;
    // The cast holds because changeModelDisplay returns true only for a spatial view. Keeping the
    // view in a local lets the code after the await tell whether the viewport has switched views.
    const view = viewport.view as SpatialViewState;
    const missing = viewport.varnix.models.filterLoaded(modelIds);
    if (!missing) return;
    await viewport.varnix.models.load(missing);
    view.markModelSelectorChanged();
    // The load may outlast the viewport or its view. The captured view is marked either way, but
    // the controller is invalidated only if that view is still shown.
    if (!viewport.isDisposed && viewport.view === view) viewport.invalidateController();
  }

  /** Shows these models and no others. */
  async replaceViewedModels(modelIds: Id64Arg): Promise<void> {
    const { view } = this.viewport;
    if (!view.isSpatialView()) return;
    const wanted = Id64.toIdSet(modelIds);
    const { models } = view.modelSelector;
    // The spread takes a copy, so the set isn't changed while being walked. With A and B shown and
    // B and C wanted, A goes here, B stays and C is added below.
    models.deleteAll([...models].filter((id) => !wanted.has(id)));
    await this.addViewedModels(wanted);
  }
}
