/*
 * Checks the rules by which the settings of sub-categories, display style and single models
 * combine. The tests fill the sub-categories of a blank connection by hand, build the overrides
 * from a view, and ask for the appearance of single features in a model.
 */
import { expect, test } from "vitest";
import { Feature } from "#common/render/Feature.ts";
import { SubCategoryAppearance } from "#common/symbology/SubCategoryAppearance.ts";
import { SubCategoryOverride } from "#common/symbology/SubCategoryOverride.ts";
import { BlankConnection } from "#frontend/connection/BlankConnection.ts";
import { SpatialViewState } from "#frontend/view/SpatialViewState.ts";
import { createFeatureOverrides } from "./createFeatureOverrides.ts";
import { PerModelCategoryVisibility } from "./PerModelCategoryVisibility.ts";

test("nobody picks what a sub-category keeps from tools, however its style changes it", () => {
  const model = BlankConnection.create({ name: "test" });
  const view = SpatialViewState.createBlank(model, { x: 0, y: 0, z: 0 }, { x: 1, y: 1, z: 1 });
  const ids = ["0x11", "0x12"];
  for (const id of ids) {
    // Only 0x12 is kept from tools, and that is in its stored appearance. The style's override
    // below sets nothing but the weight, for both.
    model.subcategories.add("0x10", id, new SubCategoryAppearance({ dontLocate: id === "0x12" }), true);
    view.displayStyle.overrideSubCategory(id, SubCategoryOverride.fromJSON({ weight: 3 }));
  }
  view.categorySelector.addCategories("0x10");
  const perModelCategoryVisibility = new PerModelCategoryVisibility(() => {});
  const overrides = createFeatureOverrides({ view, isAlwaysDrawnExclusive: false, perModelCategoryVisibility });
  const looks = ids.map((id) => overrides.getFeatureAppearance(new Feature("0x8", id), "0x1"));
  // Two overrides reach 0x12, one for the weight and one for picking. The second must add to the
  // first: the weight stays 3 while the feature becomes non-locatable.
  expect(looks.map((look) => [look?.weight, look?.nonLocatable])).toEqual([
    [3, undefined],
    [3, true],
  ]);
});

test("a category shown in one model leaves hidden what its style hides", () => {
  const model = BlankConnection.create({ name: "test" });
  const [category, shown, hidden] = ["0x10", "0x11", "0x12"];
  model.subcategories.add(category, shown, new SubCategoryAppearance(), true);
  // Here the stored appearance hides the sub-category. The display style has no override for it.
  model.subcategories.add(category, hidden, new SubCategoryAppearance({ invisible: true }), true);
  const view = SpatialViewState.createBlank(model, { x: 0, y: 0, z: 0 }, { x: 1, y: 1, z: 1 });
  view.displayStyle.settings.addExcludedElements("0x9");
  const perModelCategoryVisibility = new PerModelCategoryVisibility(() => {});
  // The category is not in the selector of the view, so this is all that can make it visible, and
  // in model 0x1 alone.
  perModelCategoryVisibility.setOverride("0x1", category, PerModelCategoryVisibility.Override.Show);
  const overrides = createFeatureOverrides({ view, isAlwaysDrawnExclusive: false, perModelCategoryVisibility });
  // An undefined appearance means that the feature is not drawn.
  const isDrawn = (elementId: string, subCategory: string, modelId: string) =>
    overrides.getFeatureAppearance(new Feature(elementId, subCategory), modelId) !== undefined;
  expect(isDrawn("0x8", shown, "0x1")).toBe(true);
  expect(isDrawn("0x8", shown, "0x2")).toBe(false);
  expect(isDrawn("0x8", hidden, "0x1")).toBe(false);
  // Element 0x9 is excluded by the display style, which outweighs the visible sub-category and
  // model.
  expect(isDrawn("0x9", shown, "0x1")).toBe(false);
});
