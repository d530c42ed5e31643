import type { GeometryClass } from "#common/symbology/GeometryClass.ts";
import type { BatchType } from "./BatchType.ts";
import type { FeatureAppearance } from "./FeatureAppearance.ts";
import type { PackedFeature } from "./PackedFeatureTable.ts";

/** The feature that an appearance is asked for: the ids as pairs of 32-bit words, as feature tables have them. */
export type FeatureArguments = readonly [
  elementLower: number,
  elementUpper: number,
  subCategoryLower: number,
  subCategoryUpper: number,
  geometryClass: GeometryClass,
  modelLower: number,
  modelUpper: number,
  type: BatchType,
  /** 0 for a feature that isn't animated. */
  animationNodeId: number,
];

/** @param type of the table that has the feature */
export function toFeatureArguments(feature: PackedFeature, type: BatchType): FeatureArguments {
  const { elementId, subCategoryId, geometryClass, modelId, animationNodeId } = feature;
  return [
    elementId.lower,
    elementId.upper,
    subCategoryId.lower,
    subCategoryId.upper,
    geometryClass,
    modelId.lower,
    modelId.upper,
    type,
    animationNodeId,
  ];
}

/** Anything that knows how features look. */
export interface AppearanceSource {
  /** `undefined` when the feature is not drawn. */
  getAppearance(...feature: FeatureArguments): FeatureAppearance | undefined;
}

/** Reworks the appearances that another source gives to the features of a branch. */
export interface FeatureAppearanceProvider {
  /** `undefined` when the feature is not drawn. */
  getFeatureAppearance(source: AppearanceSource, ...feature: FeatureArguments): FeatureAppearance | undefined;
}

export const FeatureAppearanceProvider = {
  /** A provider that changes the appearance of all features that are drawn. */
  supplement(change: (appearance: FeatureAppearance) => FeatureAppearance): FeatureAppearanceProvider {
    return {
      getFeatureAppearance(source, ...feature) {
        const appearance = source.getAppearance(...feature);
        return appearance && change(appearance);
      },
    };
  },

  /** A provider that applies the second to what the first gives. */
  chain(first: FeatureAppearanceProvider, second: FeatureAppearanceProvider): FeatureAppearanceProvider {
    if (first === second) return first;
    return {
      getFeatureAppearance: (source, ...feature) =>
        second.getFeatureAppearance(
          { getAppearance: (...inner) => first.getFeatureAppearance(source, ...inner) },
          ...feature,
        ),
    };
  },
} as const;
