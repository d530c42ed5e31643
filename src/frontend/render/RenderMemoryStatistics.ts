/** Counts the memory of all things of one kind. */
export class Consumers {
  totalBytes = 0;
  /** The largest single consumer. */
  maxBytes = 0;
  count = 0;

  /**
   * Updates all three numbers together. After 100 and then 40 bytes, `totalBytes` is 140,
   * `maxBytes` 100 and `count` 2.
   */
  addConsumer(numBytes: number): void {
    this.totalBytes += numBytes;
    this.maxBytes = Math.max(this.maxBytes, numBytes);
    this.count++;
  }

  clear(): void {
    this.totalBytes = this.maxBytes = this.count = 0;
  }
}

/** What buffers hold, in the order that panels show. */
export const bufferTypes = [
  "surfaces",
  "visibleEdges",
  "indexedEdges",
  "silhouetteEdges",
  "polylineEdges",
  "polylines",
  "pointStrings",
  "pointClouds",
  "instances",
  "terrain",
  "reality",
] as const;
/**
 * Derived from the list, so a name added there extends this type and gets a counter in
 * `Buffers.byType`.
 */
export type BufferType = (typeof bufferTypes)[number];

/** The memory of all buffers, and of each kind of buffer. */
export class Buffers extends Consumers {
  readonly byType: Readonly<Record<BufferType, Consumers>> = newConsumersOf(bufferTypes);

  /**
   * Counts the buffer in the overall numbers and in those of its kind. Use this rather than
   * `addConsumer`, which would raise the overall numbers only and leave the kinds short of them.
   */
  addBuffer(type: BufferType, numBytes: number): void {
    this.addConsumer(numBytes);
    this.byType[type].addConsumer(numBytes);
  }

  override clear(): void {
    // Resets the overall numbers only; the loop is needed for the kinds. The counters are emptied,
    // not replaced, so references to them stay usable.
    super.clear();
    for (const type of bufferTypes) this.byType[type].clear();
  }
}

export const consumerTypes = [
  "textures",
  "vertexTables",
  "featureTables",
  "featureOverrides",
  "clipVolumes",
  "planarClassifiers",
  "shadowMaps",
  "textureAttachments",
  "thematicTextures",
] as const;
export type ConsumerType = (typeof consumerTypes)[number];

/** The GPU memory that graphics, tiles and targets hold. Each adds its own to the record that it is given. */
export class RenderMemoryStatistics {
  readonly consumers: Readonly<Record<ConsumerType, Consumers>> = newConsumersOf(consumerTypes);
  readonly buffers = new Buffers();

  get totalBytes(): number {
    // Starts from the sum of the buffers and adds each other kind: 300 bytes of buffers, 100 of
    // textures and 50 of vertex tables make 450. The counters in `buffers.byType` are left out, as
    // their bytes are already in the buffers' own total.
    return consumerTypes.reduce((sum, type) => sum + this.consumers[type].totalBytes, this.buffers.totalBytes);
  }

  add(type: ConsumerType, numBytes: number): void {
    this.consumers[type].addConsumer(numBytes);
  }

  addBuffer(type: BufferType, numBytes: number): void {
    this.buffers.addBuffer(type, numBytes);
  }

  addTexture(numBytes: number): void {
    this.add("textures", numBytes);
  }

  addVertexTable(numBytes: number): void {
    this.add("vertexTables", numBytes);
  }

  addFeatureTable(numBytes: number): void {
    this.add("featureTables", numBytes);
  }

  addFeatureOverrides(numBytes: number): void {
    this.add("featureOverrides", numBytes);
  }

  addClipVolume(numBytes: number): void {
    this.add("clipVolumes", numBytes);
  }

  addPlanarClassifier(numBytes: number): void {
    this.add("planarClassifiers", numBytes);
  }

  addShadowMap(numBytes: number): void {
    this.add("shadowMaps", numBytes);
  }

  addTextureAttachment(numBytes: number): void {
    this.add("textureAttachments", numBytes);
  }

  addThematicTexture(numBytes: number): void {
    this.add("thematicTextures", numBytes);
  }

  addTerrain(numBytes: number): void {
    this.addBuffer("terrain", numBytes);
  }

  addRealityMesh(numBytes: number): void {
    this.addBuffer("reality", numBytes);
  }

  clear(): void {
    for (const type of consumerTypes) this.consumers[type].clear();
    this.buffers.clear();
  }
}

function newConsumersOf<T extends string>(types: readonly T[]): Record<T, Consumers> {
  // Each name gets its own `Consumers`, so that counting one kind leaves the others alone. The
  // cast is needed because `Object.fromEntries` loses the exact names.
  return Object.fromEntries(types.map((type) => [type, new Consumers()])) as Record<T, Consumers>;
}
