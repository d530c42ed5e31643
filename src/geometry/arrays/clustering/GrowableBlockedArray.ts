import { compareRuns, noNumbers, sortIndices, validGrowthFactor } from "#geometry/numerics/packedNumbers.ts";

/**
 * Many short runs of numbers, all of the same length, in one packed buffer. Sorting gives an order of their indices and
 * moves no numbers. Indices are trusted.
 */
export class GrowableBlockedArray {
  protected _data = noNumbers;
  protected readonly _blockSize: number;
  private inUse = 0;
  private readonly growthFactor: number;

  /** @param growthFactor at least 1 */
  constructor(blockSize: number, initialBlockCapacity: number = 8, growthFactor?: number) {
    this._blockSize = blockSize;
    this.growthFactor = validGrowthFactor(growthFactor);
    this.ensureBlockCapacity(initialBlockCapacity, false);
  }

  get numBlocks(): number {
    return this.inUse;
  }

  /** The number of blocks that fit in the buffer. */
  get blockCapacity(): number {
    return Math.floor(this._data.length / this._blockSize);
  }

  /** Appends a block of zeros and returns where in the buffer it begins. */
  newBlockIndex(): number {
    this.ensureBlockCapacity(this.inUse + 1);
    return this.blockIndexToDoubleIndex(this.inUse++);
  }

  /** Where in the buffer a block begins. */
  blockIndexToDoubleIndex(blockIndex: number): number {
    return this._blockSize * blockIndex;
  }

  getWithinBlock(blockIndex: number, positionWithinBlock: number): number {
    return this._data[this._blockSize * blockIndex + positionWithinBlock];
  }

  ensureBlockCapacity(blockCapacity: number, applyGrowthFactor: boolean = true): void {
    if (blockCapacity <= this.blockCapacity) return;
    const newCapacity = applyGrowthFactor ? blockCapacity * this.growthFactor : blockCapacity;
    const data = new Float64Array(Math.floor(newCapacity * this._blockSize));
    data.set(this._data.subarray(0, this.inUse * this._blockSize));
    this._data = data;
  }

  /** Compares number by number two runs that begin at ia and ib. Of equal ones, the first in the buffer is the smaller. */
  static compareLexicalBlock(data: Float64Array, count: number, ia: number, ib: number): number {
    return compareRuns(data, count, ia, ib) || ia - ib;
  }

  /** The indices of the blocks in rising order. */
  sortIndicesLexical(compareBlocks: BlockComparison = GrowableBlockedArray.compareLexicalBlock): Uint32Array {
    const size = this._blockSize;
    const data = this._data;
    return sortIndices(this.inUse, (i, j) => compareBlocks(data, size, i * size, j * size));
  }

  distanceBetweenBlocks(blockIndexA: number, blockIndexB: number): number {
    return this.distanceBetweenSubBlocks(blockIndexA, blockIndexB, 0, this._blockSize);
  }

  /** The distance by the numbers from position `iBegin` up to but not including `iEnd`. */
  distanceBetweenSubBlocks(blockIndexA: number, blockIndexB: number, iBegin: number, iEnd: number): number {
    const data = this._data;
    const a = this._blockSize * blockIndexA;
    const b = this._blockSize * blockIndexB;
    let sum = 0;
    for (let i = iBegin; i < iEnd; i++) {
      const difference = data[a + i] - data[b + i];
      sum += difference * difference;
    }
    return Math.sqrt(sum);
  }
}

/** Compares two blocks of a packed buffer by where they begin: below zero when the first is the smaller. */
export type BlockComparison = (data: Float64Array, blockSize: number, ia: number, ib: number) => number;
