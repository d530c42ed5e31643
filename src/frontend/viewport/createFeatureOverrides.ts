/*
 * Merges the settings of a view and its viewport into one set of feature overrides. Elements,
 * models and the schedule script come first, then the sub-categories of the selected categories,
 * and last the exceptions for single models. That order matters at the end: the exceptions are
 * stored as differences from the set of visible sub-categories, which must be complete by then.
 */
import { FeatureAppearance } from "#common/render/FeatureAppearance.ts";
import { FeatureOverrides } from "#common/render/FeatureOverrides.ts";
import type { Id64String } from "#core/ids/Id64.ts";
import type { ViewState } from "#frontend/view/ViewState.ts";
import type { PerModelCategoryVisibility } from "./PerModelCategoryVisibility.ts";

/** What a viewport changes of how its view draws elements. */
export interface FeatureOverridesSource {
  readonly view: ViewState;
  readonly alwaysDrawn?: ReadonlySet<Id64String>;
  readonly isAlwaysDrawnExclusive: boolean;
  readonly neverDrawn?: ReadonlySet<Id64String>;
  readonly perModelCategoryVisibility: PerModelCategoryVisibility;
}

/** Works out which features a viewport draws, and how. Its providers may go on from there. */
export function createFeatureOverrides(contents: FeatureOverridesSource): FeatureOverrides {
  const { view, alwaysDrawn, neverDrawn } = contents;
  const { displayStyle, categorySelector } = view;
  const { subcategories } = view.varnix;
  const overrides = new FeatureOverrides();
  overrides.setViewFlags(displayStyle.viewFlags);
  if (neverDrawn) overrides.setNeverDrawn(neverDrawn);
  overrides.setNeverDrawn(new Set(displayStyle.settings.excludedElementIds));
  if (alwaysDrawn) overrides.setAlwaysDrawn(alwaysDrawn);
  overrides.isAlwaysDrawnExclusive = contents.isAlwaysDrawnExclusive;
  for (const [modelId, appearance] of displayStyle.settings.modelAppearanceOverrides)
    overrides.override({ modelId, appearance });
  const { scheduleScript } = displayStyle;
  // Without a time point the script counts from its start: with a duration of 10 to 20, the time
  // is 10. A time point of 0 is kept.
  scheduleScript?.addSymbologyOverrides(overrides, displayStyle.settings.timePoint ?? scheduleScript.duration.low);

  const visibleSubCategories: Id64String[] = [];
  const addSubCategories = (categoryId: Id64String, isCategoryVisible: boolean) => {
    for (const id of subcategories.getSubCategories(categoryId) ?? []) {
      const stored = subcategories.getSubCategoryAppearance(id);
      // A sub-category whose appearance is not known gets no overrides and is not added to the
      // visible ones.
      if (!stored) continue;
      const override = displayStyle.getSubCategoryOverride(id);
      const appearance = override ? override.override(stored) : stored;
      if (appearance.priority !== 0) overrides.setSubCategoryPriority(id, appearance.priority);
      if (override?.anyOverridden)
        overrides.override({ subCategoryId: id, appearance: FeatureAppearance.fromSubCategoryOverride(override) });
      // Asks the stored appearance, not the merged one, so an override of the style can't make it
      // pickable.
      if (stored.dontLocate)
        overrides.override({ subCategoryId: id, appearance: FeatureAppearance.fromJSON({ nonLocatable: true }) });
      if (isCategoryVisible && !appearance.invisible) visibleSubCategories.push(id);
    }
  };
  for (const categoryId of categorySelector.categories) addSubCategories(categoryId, true);
  overrides.setVisibleSubCategories(visibleSubCategories);

  const isVisible = new Set(visibleSubCategories);
  const knownCategories = new Set(categorySelector.categories);
  for (const { modelId, categoryId, visible } of contents.perModelCategoryVisibility) {
    if (!knownCategories.has(categoryId)) {
      knownCategories.add(categoryId);
      // The loop above has not met this category, so its priorities and overrides are still to be
      // set. Passing false keeps it hidden in the other models, and the set of known categories
      // prevents a repeat for the next model.
      addSubCategories(categoryId, false);
    }
    const changed: Id64String[] = [];
    for (const id of subcategories.getSubCategories(categoryId) ?? []) {
      // The style has the last word here: an override with `invisible: false` shows what the
      // stored appearance hides.
      const isHiddenItself =
        displayStyle.getSubCategoryOverride(id)?.invisible ?? subcategories.getSubCategoryAppearance(id)?.invisible;
      // Inverting flips the state, so only sub-categories that differ may be listed. When an
      // unselected category is shown in a model, a normal sub-category has false against true and
      // is listed; one hidden itself has false against false and stays hidden.
      if (isVisible.has(id) !== (visible && !isHiddenItself)) changed.push(id);
    }
    if (changed.length > 0) overrides.invertSubCategoriesInModel(modelId, changed);
  }
  return overrides;
}
