import type { Id64String, Uint32Pair } from "#core/ids/Id64.ts";
import type { BatchType } from "./BatchType.ts";
import { PackedFeatureTable } from "./PackedFeatureTable.ts";

const wordsPerModel = 3;

/**
 * A packed table whose features belong to several models. Those of a model stand together. The models follow the
 * sub-categories, three words each: the low and the high word of the id, and the index behind the model's last feature.
 */
export class MultiModelPackedFeatureTable extends PackedFeatureTable {
  private readonly models: readonly { readonly id: Uint32Pair; readonly end: number }[];

  private constructor(
    data: Uint32Array,
    modelId: Id64String,
    numFeatures: number,
    type: BatchType,
    models: MultiModelPackedFeatureTable["models"],
  ) {
    super(data, modelId, numFeatures, type);
    this.models = models;
  }

  /**
   * Keeps the words themselves.
   * @param batchModelId what the batch as a whole counts to
   */
  static create(
    data: Uint32Array,
    batchModelId: Id64String,
    numFeatures: number,
    type: BatchType,
    numSubCategories: number,
  ): MultiModelPackedFeatureTable {
    const models: { id: Uint32Pair; end: number }[] = [];
    for (let at = 3 * numFeatures + 2 * numSubCategories; at + wordsPerModel <= data.length; at += wordsPerModel)
      models.push({ id: { lower: data[at], upper: data[at + 1] }, end: data[at + 2] });
    const isComplete = numFeatures === 0 || models.at(-1)?.end === numFeatures;
    if (!isComplete) throw new RangeError(`The table doesn't say which models its ${numFeatures} features belong to`);
    return new MultiModelPackedFeatureTable(data, batchModelId, numFeatures, type, models);
  }

  override getModelIdPair(featureIndex: number): Uint32Pair {
    const { models } = this;
    let [low, high] = [0, models.length - 1];
    while (low < high) {
      const middle = (low + high) >> 1;
      if (featureIndex < models[middle].end) high = middle;
      else low = middle + 1;
    }
    return models[low].id;
  }
}
