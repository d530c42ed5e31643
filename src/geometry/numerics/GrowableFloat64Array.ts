import { copyBlocks, createBuffer, noNumbers, validGrowthFactor } from "./packedNumbers.ts";

/**
 * Numbers in one packed buffer that grows as needed. Shortening keeps the buffer, so an array that is refilled soon
 * stops allocating.
 */
export class GrowableFloat64Array {
  /** Spare room behind the entries in use holds anything. */
  private data = noNumbers;
  private inUse = 0;
  private growthFactor = 1.5;

  /** @param growthFactor at least 1 */
  constructor(initialCapacity: number = 8, growthFactor?: number) {
    this.data = createBuffer(initialCapacity);
    this.growthFactor = validGrowthFactor(growthFactor);
  }

  /** Orders numbers by increasing value. */
  static compare(a: number, b: number): number {
    return a > b ? 1 : a < b ? -1 : 0;
  }

  /** The number of entries in use. */
  get length(): number {
    return this.inUse;
  }

  capacity(): number {
    return this.data.length;
  }

  /** Makes room for so many entries in all, and for half as many more unless told not to apply the growth factor. */
  ensureCapacity(newCapacity: number, applyGrowthFactor: boolean = true): void {
    if (newCapacity <= this.data.length) return;
    this.reallocate(Math.trunc(applyGrowthFactor ? newCapacity * this.growthFactor : newCapacity));
  }

  private reallocate(capacity: number): void {
    const data = createBuffer(capacity);
    data.set(this.data.subarray(0, this.inUse));
    this.data = data;
  }

  /** Drops entries at the end, or adds some of the given value. */
  resize(newLength: number, padValue: number = 0): void {
    if (newLength > this.inUse) {
      this.ensureCapacity(newLength, false);
      this.data.fill(padValue, this.inUse, newLength);
    }
    if (newLength >= 0) this.inUse = newLength;
  }

  clear(): void {
    this.inUse = 0;
  }

  /** Overwrites entries in the buffer, in use or not, as far as there is room. */
  copyData(source: ArrayLike<number>, sourceCount?: number, destOffset?: number): { count: number; offset: number } {
    return copyBlocks(1, source, sourceCount, this.data, destOffset);
  }

  /** @param keepCapacity copy the spare room too */
  clone(keepCapacity: boolean = false): GrowableFloat64Array {
    const copy = new GrowableFloat64Array(keepCapacity ? this.data.length : this.inUse, this.growthFactor);
    copy.copyData(this.data, this.inUse);
    copy.inUse = this.inUse;
    return copy;
  }

  push(value: number): void {
    const index = this.inUse;
    // A fifth more room than needed, times the growth factor: appending stays cheap even with a factor of 1.
    if (index >= this.data.length) this.reallocate(Math.trunc((1.2 * index + 1) * this.growthFactor));
    this.data[index] = value;
    this.inUse = index + 1;
  }

  /** Appends a copy of some entries; when they aren't all in use, nothing. */
  pushBlockCopy(copyFromIndex: number, numToCopy: number): void {
    const end = copyFromIndex + numToCopy;
    if (!(copyFromIndex >= 0 && numToCopy > 0 && end <= this.inUse)) return;
    this.ensureCapacity(this.inUse + numToCopy);
    this.data.copyWithin(this.inUse, copyFromIndex, end);
    this.inUse += numToCopy;
  }

  /** The last entry, NaN when there is none: it equals no number. */
  back(): number {
    return this.inUse > 0 ? this.data[this.inUse - 1] : Number.NaN;
  }

  atUncheckedIndex(index: number): number {
    return this.data[index];
  }

  setAtUncheckedIndex(index: number, value: number): void {
    this.data[index] = value;
  }

  /** Overwrites an entry; with an index that isn't in use, nothing. */
  reassign(index: number, value: number): void {
    if (index >= 0 && index < this.inUse) this.data[index] = value;
  }

  reverseInPlace(): void {
    this.data.subarray(0, this.inUse).reverse();
  }

  /** Sorts in place, by increasing value unless told otherwise. */
  sort(compareMethod: (a: number, b: number) => number = GrowableFloat64Array.compare): void {
    const entries = this.data.subarray(0, this.inUse);
    // The engine's own order for numbers is the default order, only faster.
    if (compareMethod === GrowableFloat64Array.compare) entries.sort();
    else entries.sort(compareMethod);
  }

  /** Keeps the entries from a to b, both included, in their order. */
  restrictToInterval(a: number, b: number): void {
    const data = this.data;
    let kept = 0;
    for (let i = 0; i < this.inUse; i++) {
      const value = data[i];
      if (value >= a && value <= b) data[kept++] = value;
    }
    this.inUse = kept;
  }

  /** Drops entries that lie within the tolerance of the last one kept. */
  compressAdjacentDuplicates(tolerance: number = 0): void {
    const data = this.data;
    let kept = 0;
    for (let i = 0; i < this.inUse; i++) {
      const value = data[i];
      if (kept === 0 || Math.abs(value - data[kept - 1]) > tolerance) data[kept++] = value;
    }
    this.inUse = kept;
  }
}
