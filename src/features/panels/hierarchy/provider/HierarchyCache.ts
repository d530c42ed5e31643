import { LRUMap } from "#core/collections/LRUCache.ts";

/**
 * Keeps what was read below the nodes that were asked for last: for each node one main value, and a few variations of it,
 * such as filtered ones. The oldest go first.
 */
export class HierarchyCache<T> {
  private readonly entries: LRUMap<string, { main?: T; readonly variations: LRUMap<string, T> }>;
  private readonly variationsCount: number;

  constructor(size: number, variationsCount: number) {
    this.entries = new LRUMap(size);
    this.variationsCount = variationsCount;
  }

  /** Returns the value of a node; without a variation, the main value. */
  get(nodeId: string, variation?: string): T | undefined {
    const entry = this.entries.get(nodeId);
    return variation === undefined ? entry?.main : entry?.variations.get(variation);
  }

  set(nodeId: string, variation: string | undefined, value: T): void {
    const entry = this.entries.get(nodeId) ?? { variations: new LRUMap<string, T>(this.variationsCount) };
    if (variation === undefined) entry.main = value;
    else entry.variations.set(variation, value);
    this.entries.set(nodeId, entry);
  }

  /** Forgets a value, unless another one has taken its place. */
  delete(nodeId: string, variation: string | undefined, value: T): void {
    const entry = this.entries.get(nodeId);
    if (!entry) return;
    if (variation !== undefined) {
      if (entry.variations.get(variation) === value) entry.variations.delete(variation);
    } else if (entry.main === value) entry.main = undefined;
  }
}
