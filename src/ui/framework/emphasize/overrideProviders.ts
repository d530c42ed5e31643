import { FeatureAppearance } from "#common/render/FeatureAppearance.ts";
import type { FeatureOverrides } from "#common/render/FeatureOverrides.ts";
import type { Id64String } from "#core/ids/Id64.ts";
import type { FeatureOverrideProvider } from "#frontend/viewport/ViewportFeatures.ts";

const asItIs = FeatureAppearance.fromJSON({});

/** Draws some models as they are, and all else in another way. */
export class ModelOverrideProvider implements FeatureOverrideProvider {
  readonly modelIds: readonly Id64String[];
  readonly defaultAppearance: FeatureAppearance;

  constructor(modelIds: readonly Id64String[], defaultAppearance: FeatureAppearance) {
    this.modelIds = modelIds;
    this.defaultAppearance = defaultAppearance;
  }

  addFeatureOverrides(overrides: FeatureOverrides): void {
    overrides.setDefaultOverrides(this.defaultAppearance, true);
    for (const modelId of this.modelIds) overrides.override({ modelId, appearance: asItIs, onConflict: "replace" });
  }
}

/** Draws some sub-categories as they are, and all else in another way. */
export class SubCategoryOverrideProvider implements FeatureOverrideProvider {
  readonly subCategoryIds: readonly Id64String[];
  readonly defaultAppearance: FeatureAppearance;

  constructor(subCategoryIds: readonly Id64String[], defaultAppearance: FeatureAppearance) {
    this.subCategoryIds = subCategoryIds;
    this.defaultAppearance = defaultAppearance;
  }

  addFeatureOverrides(overrides: FeatureOverrides): void {
    overrides.setDefaultOverrides(this.defaultAppearance, true);
    for (const subCategoryId of this.subCategoryIds)
      overrides.override({ subCategoryId, appearance: asItIs, onConflict: "replace" });
  }
}
