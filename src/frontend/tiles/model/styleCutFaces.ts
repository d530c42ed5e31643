import type { FeatureAppearance } from "#common/render/FeatureAppearance.ts";
import type { FeatureAppearanceProvider } from "#common/render/FeatureAppearanceProvider.ts";
import { cutFaceFlag, withoutCutFaceFlag } from "#common/symbology/GeometryClass.ts";

/** Gives the faces that close bodies where a clip cuts them a look of their own. They are seen where their bodies are. */
export function styleCutFaces(style: FeatureAppearance): FeatureAppearanceProvider {
  return {
    getFeatureAppearance(source, ...feature) {
      const geometryClass = feature[4];
      if ((geometryClass & cutFaceFlag) === 0) return source.getAppearance(...feature);
      const [elementLower, elementUpper, subCategoryLower, subCategoryUpper, , ...rest] = feature;
      const bodyClass = withoutCutFaceFlag(geometryClass);
      return source
        .getAppearance(elementLower, elementUpper, subCategoryLower, subCategoryUpper, bodyClass, ...rest)
        ?.extendAppearance(style);
    },
  };
}
