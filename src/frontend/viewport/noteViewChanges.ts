/*
 * Compares two views part by part and sets a flag for each part that differs. It also lists draped
 * models as one string.
 */
import { ModelMapLayerDrapeTarget, ModelMapLayerSettings } from "#common/display/MapLayerSettings.ts";
import type { ViewState } from "#frontend/view/ViewState.ts";
import type { MutableChangeFlags } from "./ChangeFlags.ts";

/** Notes in what a view differs from the one before it. */
export function noteViewChanges(changes: MutableChangeFlags, oldView: ViewState, newView: ViewState): void {
  if (oldView === newView) return;
  // A flag that is already set spares the comparison, here and below.
  if (!changes.displayStyle && !oldView.displayStyle.equalState(newView.displayStyle)) changes.setDisplayStyle();
  if (!changes.viewedCategories && !oldView.categorySelector.equalState(newView.categorySelector))
    changes.setViewedCategories();
  // Compares the compressed ids as they are, without unpacking them.
  const excluded = (view: ViewState) => view.displayStyle.settings.compressedExcludedElementIds;
  if (!changes.neverDrawn && excluded(oldView) !== excluded(newView)) changes.setNeverDrawn();
  if (!changes.viewedModels && !showSameModels(oldView, newView)) changes.setViewedModels();
}

function showSameModels(oldView: ViewState, newView: ViewState): boolean {
  if (oldView.isSpatialView() && newView.isSpatialView())
    return oldView.modelSelector.equalState(newView.modelSelector);
  // Only two 2D views get past this line; a 3D view beside one of another kind counts as showing
  // other models.
  if (oldView.is3d() || newView.is3d()) return false;
  return oldView.hasSameCoordinates(newView);
}

/** Returns the models that a view lays over others like maps, in their order. */
export function findDrapedModels({ displayStyle }: ViewState): string {
  // Gives ids such as "0x1,0x2", or an empty string without any; a changed order gives another
  // string.
  return displayStyle
    .getMapLayers(false)
    .filter((layer) => layer instanceof ModelMapLayerSettings && layer.drapeTarget !== ModelMapLayerDrapeTarget.Globe)
    .map((layer) => (layer as ModelMapLayerSettings).modelId)
    .join();
}
