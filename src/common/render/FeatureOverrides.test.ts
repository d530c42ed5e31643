/*
 * Checks which features `FeatureOverrides` draws and how appearances from several places merge
 * into one. Most tests start from `createOverrides`, change the overrides, and then ask for the
 * appearance of one feature; `undefined` means that it is hidden. Tables of cases cover conflicts,
 * visibility and the shortcut for whole feature tables. The last test runs chained providers with
 * the overrides as their source.
 */
import { describe, expect, test } from "vitest";
import { GeometryClass } from "#common/symbology/GeometryClass.ts";
import { BatchType } from "./BatchType.ts";
import { Feature } from "./Feature.ts";
import { FeatureAppearance, type FeatureAppearanceProps } from "./FeatureAppearance.ts";
import { FeatureAppearanceProvider } from "./FeatureAppearanceProvider.ts";
import { FeatureOverrides, type OverrideConflict } from "./FeatureOverrides.ts";
import { FeatureTable, PackedFeatureTable } from "./PackedFeatureTable.ts";

const red = { r: 255, g: 0, b: 0 };
const green = { r: 0, g: 255, b: 0 };
const blue = { r: 0, g: 0, b: 255 };
const { fromJSON } = FeatureAppearance;
/**
 * All three ids have the upper word 0x120, and the lower words 1, 2 and 3. Tests below that work
 * with words rely on this.
 */
const model = "0x12000000001";
const element = "0x12000000002";
const subCategory = "0x12000000003";

function createOverrides(fill?: (overrides: FeatureOverrides) => void): FeatureOverrides {
  const overrides = new FeatureOverrides();
  // Sub-categories are hidden until they are made visible, so without this line features in
  // `subCategory` wouldn't be drawn.
  overrides.setVisibleSubCategories(subCategory);
  fill?.(overrides);
  return overrides;
}

describe("FeatureOverrides", () => {
  // The second column is what the model has before it gets blue and weight 2. With "extend", red
  // stays and only the weight is added; without a choice, blue and the weight win and only
  // `emphasized` is left from before.
  test.each<[OverrideConflict | undefined, FeatureAppearanceProps, FeatureAppearanceProps]>([
    ["replace", { rgb: red, emphasized: true }, { rgb: blue, weight: 2 }],
    ["skip", { rgb: red }, { rgb: red }],
    ["extend", { rgb: red }, { rgb: red, weight: 2 }],
    [undefined, { rgb: red, emphasized: true }, { rgb: blue, weight: 2, emphasized: true }],
  ])("on conflict %s", (onConflict, existing, expected) => {
    const overrides = createOverrides();
    overrides.override({ modelId: model, appearance: fromJSON(existing) });
    overrides.override({
      modelId: model,
      appearance: fromJSON({ rgb: blue, weight: 2 }),
      ...(onConflict && { onConflict }),
    });
    expect(overrides.getFeatureAppearance(new Feature(element), model)?.toJSON()).toEqual(expected);
  });

  test("model, element, animation, sub-category: each fills what is open; the default only when the first are missing", () => {
    const overrides = createOverrides();
    const feature = new Feature(element, subCategory);
    const get = (node = 0, type: BatchType = BatchType.Primary): FeatureAppearanceProps | undefined =>
      overrides.getFeatureAppearance(feature, model, type, node)?.toJSON();

    overrides.setDefaultOverrides(fromJSON({ rgb: green, weight: 9, emphasized: true }));
    overrides.override({ subCategoryId: subCategory, appearance: fromJSON({ rgb: blue, weight: 3 }) });
    // Weight 3 of the sub-category wins over the default's 9, which leaves only `emphasized` for
    // the default to fill.
    expect(get()).toEqual({ rgb: blue, weight: 3, emphasized: true });
    overrides.animationNodeOverrides.set(7, fromJSON({ transparency: 0.5, weight: 5 }));
    // An animation counts as an appearance of the element's own, so the default no longer applies
    // and `emphasized` is gone.
    expect(get(7)).toEqual({ rgb: blue, weight: 5, transparency: 0.5 });
    // With both ids given, only the element gets the appearance; model 0x99 is passed over.
    overrides.override({ elementId: element, modelId: "0x99", appearance: fromJSON({ rgb: red }) });
    expect(get(7)).toEqual({ rgb: red, weight: 5, transparency: 0.5 });
    overrides.override({ modelId: model, appearance: fromJSON({ rgb: green }) });
    // The model's green beats the element's red, and the weight is still open for the
    // sub-category's 3.
    expect(get()).toEqual({ rgb: green, weight: 3 });
    expect(get(7, BatchType.VolumeClassifier)).toEqual({ rgb: green, weight: 5, transparency: 0.5 });
    // 2 is the lower word of `element`, so node 7 no longer counts for it and weight 5 falls back
    // to 3.
    overrides.ignoreAnimationOverrides(({ elementId }) => elementId.lower === 2);
    expect(get(7)).toEqual({ rgb: green, weight: 3 });
    // What isn't animated has no animation to be ignored.
    overrides.animationNodeOverrides.set(0, fromJSON({ emphasized: true }));
    expect(get()).toEqual({ rgb: green, weight: 3, emphasized: true });
    overrides.animationNodeOverrides.delete(0);
    // The setter also drops the cached contexts; otherwise weight 3 would still come from the one
    // made before.
    overrides.ignoreSubCategory = true;
    expect(get()).toEqual({ rgb: green });
  });

  test.each<[string, Feature, boolean, (overrides: FeatureOverrides) => void]>([
    ["in a visible sub-category", new Feature(element, subCategory), true, () => {}],
    ["in a hidden sub-category", new Feature(element, "0x5"), false, () => {}],
    ["without a sub-category", new Feature(element), true, () => {}],
    ["always drawn in a hidden sub-category", new Feature(element, "0x5"), true, (o) => o.setAlwaysDrawn(element)],
    [
      "always and never drawn",
      new Feature(element),
      false,
      (o) => {
        o.setAlwaysDrawn(element);
        // The order of the two calls doesn't matter: `getAppearance` looks at the never drawn
        // elements first.
        o.setNeverDrawn([element]);
      },
    ],
    [
      "while others are isolated",
      new Feature(element),
      false,
      (o) => {
        o.setAlwaysDrawn("0x7");
        o.isAlwaysDrawnExclusive = true;
      },
    ],
    ["of a hidden class", new Feature(element, subCategory, GeometryClass.Dimension), false, () => {}],
    [
      "of a class that is shown",
      new Feature(element, subCategory, GeometryClass.Dimension),
      true,
      (o) => o.setViewFlags({ constructions: false, dimensions: true, patterns: false }),
    ],
  ])("a feature %s", (_, feature, isVisible, fill) => {
    const overrides = createOverrides(fill);
    expect(overrides.isFeatureVisible(feature)).toBe(isVisible);
    expect(overrides.getFeatureAppearance(feature, model) !== undefined).toBe(isVisible);
    // Only primary batches are tested for visibility, so as a classifier even a hidden feature
    // gets an appearance.
    expect(overrides.getFeatureAppearance(feature, model, BatchType.PlanarClassifier)).toBeDefined();
  });

  test("a model can show what the view hides, and hide what it shows", () => {
    const overrides = createOverrides((o) => o.invertSubCategoriesInModel(model, [subCategory, "0x5"]));
    const isDrawn = (id: string, inModel: string): boolean =>
      overrides.getFeatureAppearance(new Feature(element, id), inModel) !== undefined;
    expect([isDrawn(subCategory, model), isDrawn("0x5", model)]).toEqual([false, true]);
    // Contexts are cached by sub-category alone, so moving on to another model has to drop them,
    // or the answers for `model` would come back here.
    expect([isDrawn(subCategory, "0x1"), isDrawn("0x5", "0x1")]).toEqual([true, false]);
  });

  test.each<[string, boolean, (overrides: FeatureOverrides) => void]>([
    ["drawn as its geometry says", true, () => {}],
    ["of a hidden class", false, (o) => o.setViewFlags({ constructions: true, dimensions: true, patterns: false })],
    [
      "in a coloured sub-category",
      false,
      (o) => o.override({ subCategoryId: "0x5", appearance: fromJSON({ rgb: red }) }),
    ],
    ["never drawn", false, (o) => o.setNeverDrawn("0x9")],
    [
      "hidden with its sub-category, of which another is always drawn",
      false,
      (o) => {
        o.invertSubCategoriesInModel(model, "0x5");
        // 0x8 and 0x9 share class and sub-category, so `areUnchanged` would ask only for 0x8,
        // which is drawn, and miss that 0x9 is hidden. It returns false beforehand because an
        // element is always drawn.
        o.setAlwaysDrawn("0x8");
      },
    ],
  ])("notices that the last feature of a table is %s", (_, expected, change) => {
    const overrides = createOverrides((o) => o.setVisibleSubCategories("0x5"));
    // Patterns have to be on for the first case, as two of the three features are of that class.
    overrides.setViewFlags({ constructions: false, dimensions: false, patterns: true });
    change(overrides);
    const table = new FeatureTable(3, model);
    table.insert(new Feature(element, subCategory));
    for (const id of ["0x8", "0x9"]) table.insert(new Feature(id, "0x5", GeometryClass.Pattern));
    expect(overrides.areUnchanged(PackedFeatureTable.pack(table))).toBe(expected);
  });

  test("a never drawn element takes no appearance", () => {
    const overrides = createOverrides((o) => o.setNeverDrawn(element));
    // Even "replace" stores nothing, because the element was already never drawn when the
    // appearance came.
    overrides.override({ elementId: element, appearance: fromJSON({ rgb: red }), onConflict: "replace" });
    expect(overrides.getElementOverrides(2, 0x120, 0)).toBeUndefined();
  });
});

test("providers work one after the other, and never on what is hidden", () => {
  const addWeight = FeatureAppearanceProvider.supplement((a) => a.clone({ weight: (a.weight ?? 1) + 1 }));
  const double = FeatureAppearanceProvider.supplement((a) => a.clone({ weight: (a.weight ?? 1) * 2 }));
  const provider = FeatureAppearanceProvider.chain(addWeight, double);
  const overrides = createOverrides();
  // A missing weight counts as 1, so this is (1 + 1) * 2 = 4; the other order would give 3.
  expect(provider.getFeatureAppearance(overrides, 2, 0, 0, 0, 0, 1, 0, 0, 0)?.weight).toBe(4);
  // Sub-category 5 isn't visible, so the source gives `undefined` and neither change is called.
  expect(provider.getFeatureAppearance(overrides, 2, 0, 5, 0, 0, 1, 0, 0, 0)).toBeUndefined();
  // A provider chained with itself is returned as it is, and so works once.
  expect(FeatureAppearanceProvider.chain(double, double)).toBe(double);
});
