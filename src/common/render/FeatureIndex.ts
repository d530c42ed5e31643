/** How many features a primitive draws: none, one, or one for each vertex. */
export const FeatureIndexType = { Empty: 0, Uniform: 1, NonUniform: 2 } as const;
export type FeatureIndexType = (typeof FeatureIndexType)[keyof typeof FeatureIndexType];

/** Which features of its batch's feature table a primitive draws. */
export class FeatureIndex {
  type: FeatureIndexType = FeatureIndexType.Empty;
  /** The index of the one feature, when `type` is `Uniform`. */
  featureID = 0;
  /** The index of each vertex's feature, when `type` is `NonUniform`. */
  featureIDs?: Uint32Array | undefined;

  get isUniform(): boolean {
    return this.type === FeatureIndexType.Uniform;
  }

  get isEmpty(): boolean {
    return this.type === FeatureIndexType.Empty;
  }

  reset(): void {
    this.type = FeatureIndexType.Empty;
    this.featureID = 0;
    this.featureIDs = undefined;
  }
}
