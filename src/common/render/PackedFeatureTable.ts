import { GeometryClass } from "#common/symbology/GeometryClass.ts";
import { Id64, type Id64String, type Uint32Pair } from "#core/ids/Id64.ts";
import { BatchType } from "./BatchType.ts";
import { Feature } from "./Feature.ts";

/** The two words of an id, for callers to have filled. */
export type WritablePair = { -readonly [word in keyof Uint32Pair]: Uint32Pair[word] };

/** A feature of a packed table. The ids are pairs of words, which costs no texts. */
export interface PackedFeature {
  readonly elementId: WritablePair;
  readonly subCategoryId: WritablePair;
  /** Shared by all features of a table. */
  modelId: Uint32Pair;
  geometryClass: GeometryClass;
  /** The element timeline that animates the feature; 0 for none. */
  animationNodeId: number;
}

/** A feature with its place in the table. */
export interface PackedFeatureWithIndex extends PackedFeature {
  index: number;
}

export const PackedFeature = {
  create: (): PackedFeature => PackedFeature.createWithIndex(),
  createWithIndex: (): PackedFeatureWithIndex => ({
    elementId: { lower: 0, upper: 0 },
    subCategoryId: { lower: 0, upper: 0 },
    modelId: { lower: 0, upper: 0 },
    geometryClass: GeometryClass.Primary,
    animationNodeId: 0,
    index: 0,
  }),
} as const;

/** A feature with the texts of its ids. */
export interface ModelFeature {
  elementId: Id64String;
  subCategoryId: Id64String;
  modelId: Id64String;
  geometryClass: GeometryClass;
}

export const ModelFeature = {
  create: (): ModelFeature => ({
    elementId: Id64.invalid,
    subCategoryId: Id64.invalid,
    modelId: Id64.invalid,
    geometryClass: GeometryClass.Primary,
  }),
  /** Whether it says more than the model that it is in. */
  isDefined: (feature: ModelFeature): boolean =>
    new Feature(feature.elementId, feature.subCategoryId, feature.geometryClass).isDefined,
} as const;

/** The features of a batch while they are collected. */
export class FeatureTable {
  readonly maxFeatures: number;
  readonly batchModelId: Id64String;
  readonly type: BatchType;
  private readonly features: Feature[] = [];
  private readonly indices = new Map<string, number>();

  constructor(maxFeatures: number, batchModelId: Id64String = Id64.invalid, type: BatchType = BatchType.Primary) {
    this.maxFeatures = maxFeatures;
    this.batchModelId = batchModelId;
    this.type = type;
  }

  get numFeatures(): number {
    return this.features.length;
  }

  get isFull(): boolean {
    return this.features.length >= this.maxFeatures;
  }

  /** Returns the index of the feature, which is new unless an equal one is there. Throws when the table is full. */
  insert(feature: Feature): number {
    const index = this.indices.get(keyOf(feature));
    if (index !== undefined) return index;
    if (this.isFull) throw new RangeError(`The feature table is full: it has room for ${this.maxFeatures} features`);
    this.insertWithIndex(feature, this.features.length);
    return this.features.length - 1;
  }

  /** Puts a feature at an index: the next free one, or that of a feature that it replaces. */
  insertWithIndex(feature: Feature, index: number): void {
    if (!(index >= 0 && index <= this.features.length)) throw new RangeError(`There is no place ${index} in the table`);
    this.features[index] = feature;
    const key = keyOf(feature);
    if (!this.indices.has(key)) this.indices.set(key, index);
  }

  /** The feature at an index, if there is one. */
  getFeature(index: number): Feature | undefined {
    return this.features[index];
  }

  [Symbol.iterator](): Iterator<Feature> {
    return this.features[Symbol.iterator]();
  }
}

function keyOf(feature: Feature): string {
  return `${feature.geometryClass} ${feature.elementId} ${feature.subCategoryId}`;
}

/** Sub-categories are referred to by 24 bits. */
const maxSubCategories = 2 ** 24;

export type AnimationNodeIds = Uint8Array | Uint16Array | Uint32Array;

/**
 * The features of a batch in one array of 32-bit words, as tiles bring them. Each feature has three: the low and the high
 * word of its element's id, and its geometry class in the top byte over the number of its sub-category. The ids of the
 * sub-categories follow all features, two words each.
 */
export class PackedFeatureTable {
  readonly data: Uint32Array;
  /** The model of all features, unless the table has features of several models. */
  readonly batchModelId: Id64String;
  readonly batchModelIdPair: Uint32Pair;
  readonly numFeatures: number;
  readonly type: BatchType;
  /** The element timeline that animates each feature, 0 for none. `undefined` when nothing is animated. */
  animationNodeIds: AnimationNodeIds | undefined;
  private readonly subCategoriesOffset: number;

  /** Keeps the words themselves. */
  constructor(
    data: Uint32Array,
    modelId: Id64String,
    numFeatures: number,
    type: BatchType = BatchType.Primary,
    animationNodeIds?: AnimationNodeIds,
  ) {
    if (data.length < numFeatures * 3) {
      throw new RangeError(
        `A table of ${numFeatures} features has ${numFeatures * 3} words or more, not ${data.length}`,
      );
    }
    this.data = data;
    this.batchModelId = modelId;
    this.batchModelIdPair = Id64.getUint32Pair(modelId);
    this.numFeatures = numFeatures;
    this.type = type;
    this.animationNodeIds = animationNodeIds;
    this.subCategoriesOffset = numFeatures * 3;
  }

  /** Whether any feature says more than the model that it is in. */
  get anyDefined(): boolean {
    return this.numFeatures > 1 || (this.numFeatures === 1 && ModelFeature.isDefined(this.getFeature(0)));
  }

  /** Packs the features in their order. */
  static pack(table: FeatureTable): PackedFeatureTable {
    const subCategories = new Map<Id64String, number>();
    for (const { subCategoryId } of table) {
      if (!subCategories.has(subCategoryId)) subCategories.set(subCategoryId, subCategories.size);
    }
    if (subCategories.size > maxSubCategories) {
      throw new RangeError(`A feature table can't have ${subCategories.size} sub-categories`);
    }

    const data = new Uint32Array(table.numFeatures * 3 + subCategories.size * 2);
    let at = 0;
    for (const { elementId, subCategoryId, geometryClass } of table) {
      data[at++] = Id64.getLowerUint32(elementId);
      data[at++] = Id64.getUpperUint32(elementId);
      data[at++] = (geometryClass << 24) | (subCategories.get(subCategoryId) ?? 0);
    }
    for (const subCategoryId of subCategories.keys()) {
      data[at++] = Id64.getLowerUint32(subCategoryId);
      data[at++] = Id64.getUpperUint32(subCategoryId);
    }
    return new PackedFeatureTable(data, table.batchModelId, table.numFeatures, table.type);
  }

  /** The features as objects, each at its index. Animation node ids are left out. */
  unpack(): FeatureTable {
    const table = new FeatureTable(this.numFeatures, this.batchModelId, this.type);
    const feature = ModelFeature.create();
    for (let i = 0; i < this.numFeatures; i++) {
      this.getFeature(i, feature);
      table.insertWithIndex(new Feature(feature.elementId, feature.subCategoryId, feature.geometryClass), i);
    }
    return table;
  }

  /** Fills `result` with the feature at an index below `numFeatures`. */
  getPackedFeature(featureIndex: number, result: PackedFeature): PackedFeature {
    const { data } = this;
    const at = featureIndex * 3;
    const classAndSubCategory = data[at + 2];
    const subCategoryAt = this.subCategoriesOffset + (classAndSubCategory & 0xffffff) * 2;
    result.elementId.lower = data[at];
    result.elementId.upper = data[at + 1];
    result.subCategoryId.lower = data[subCategoryAt];
    result.subCategoryId.upper = data[subCategoryAt + 1];
    result.geometryClass = (classAndSubCategory >>> 24) as GeometryClass;
    result.animationNodeId = this.getAnimationNodeId(featureIndex);
    result.modelId = this.getModelIdPair(featureIndex);
    return result;
  }

  /** The feature at an index below `numFeatures`, with the texts of its ids. */
  getFeature(featureIndex: number, result: ModelFeature = ModelFeature.create()): ModelFeature {
    const subCategory = this.getSubCategoryIdPair(featureIndex);
    result.elementId = this.findElementId(featureIndex);
    result.subCategoryId = Id64.fromUint32PairObject(subCategory);
    const model = this.getModelIdPair(featureIndex);
    result.modelId = model === this.batchModelIdPair ? this.batchModelId : Id64.fromUint32PairObject(model);
    result.geometryClass = (this.data[featureIndex * 3 + 2] >>> 24) as GeometryClass;
    return result;
  }

  /** The model of a feature. The same object for all features of a model. */
  getModelIdPair(_featureIndex: number): Uint32Pair {
    return this.batchModelIdPair;
  }

  getElementIdPair(featureIndex: number, result: WritablePair = { lower: 0, upper: 0 }): WritablePair {
    result.lower = this.data[featureIndex * 3];
    result.upper = this.data[featureIndex * 3 + 1];
    return result;
  }

  getSubCategoryIdPair(featureIndex: number): Uint32Pair {
    const at = this.subCategoriesOffset + (this.data[featureIndex * 3 + 2] & 0xffffff) * 2;
    return { lower: this.data[at], upper: this.data[at + 1] };
  }

  findElementId(featureIndex: number): Id64String {
    return Id64.fromUint32Pair(this.data[featureIndex * 3], this.data[featureIndex * 3 + 1]);
  }

  /** The element timeline that animates the feature; 0 for none. */
  getAnimationNodeId(featureIndex: number): number {
    return this.animationNodeIds === undefined ? 0 : this.animationNodeIds[featureIndex];
  }

  /** All features in their order. Each step fills `output` again. */
  iterable(output: PackedFeatureWithIndex): Iterable<PackedFeatureWithIndex> {
    return { [Symbol.iterator]: () => new PackedFeatureIterator(this, output) };
  }
}

/** A generator would take twice as long. */
class PackedFeatureIterator implements Iterator<PackedFeatureWithIndex> {
  private readonly table: PackedFeatureTable;
  private readonly output: PackedFeatureWithIndex;
  private nextIndex = 0;

  constructor(table: PackedFeatureTable, output: PackedFeatureWithIndex) {
    this.table = table;
    this.output = output;
  }

  next(): IteratorResult<PackedFeatureWithIndex, undefined> {
    if (this.nextIndex >= this.table.numFeatures) return { done: true, value: undefined };
    this.table.getPackedFeature(this.nextIndex, this.output);
    this.output.index = this.nextIndex++;
    return { done: false, value: this.output };
  }
}

/**
 * Asks for the animation node id of each feature. Returns an array of the narrowest type that `maxNodeId` fits in, or
 * `undefined` when all ids are 0.
 */
export function populateAnimationNodeIds(
  table: PackedFeatureTable,
  computeNodeId: (feature: PackedFeatureWithIndex) => number,
  maxNodeId: number,
): AnimationNodeIds | undefined {
  let nodeIds: AnimationNodeIds | undefined;
  for (const feature of table.iterable(PackedFeature.createWithIndex())) {
    const nodeId = computeNodeId(feature);
    if (nodeId === 0) continue;
    nodeIds ??= createNodeIds(table.numFeatures, maxNodeId);
    nodeIds[feature.index] = nodeId;
  }
  return nodeIds;
}

function createNodeIds(length: number, maxNodeId: number): AnimationNodeIds {
  if (maxNodeId < 0x100) return new Uint8Array(length);
  return maxNodeId < 0x10000 ? new Uint16Array(length) : new Uint32Array(length);
}
