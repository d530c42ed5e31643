/** What of a colour replaces that of elements. */
export const FeatureOverrideType = { ColorOnly: 0, AlphaOnly: 1, ColorAndAlpha: 2 } as const;
export type FeatureOverrideType = (typeof FeatureOverrideType)[keyof typeof FeatureOverrideType];
