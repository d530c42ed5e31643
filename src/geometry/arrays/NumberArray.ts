import { Geometry } from "#geometry/foundation/Geometry.ts";
import { areAlmostEqual } from "#geometry/numerics/packedNumbers.ts";

/** Numbers in rows, in rows of blocks, and so on. */
export type NestedNumbers = readonly number[] | readonly NestedNumbers[];

/**
 * Operations on lists of numbers: plain arrays, packed buffers, and the nested arrays of JSON geometry. None changes
 * its input.
 */
export const NumberArray = {
  /** The sum with the rounding errors carried along (Kahan), good to the last bits even for long lists. */
  preciseSum(data: ArrayLike<number>): number {
    if (data.length === 0) return 0;
    let sum = data[0];
    let compensation = 0;
    for (let i = 1; i < data.length; i++) {
      const y = data[i] - compensation;
      const t = sum + y;
      compensation = t - sum - y;
      sum = t;
    }
    return sum;
  },

  /** Whether both have the same entries, or both are absent. Compares anything by identity, so NaN equals nothing. */
  isExactEqual<T>(dataA?: ArrayLike<T>, dataB?: ArrayLike<T>): boolean {
    if (!dataA || !dataB) return !dataA && !dataB;
    if (dataA.length !== dataB.length) return false;
    for (let i = 0; i < dataA.length; i++) if (dataA[i] !== dataB[i]) return false;
    return true;
  },

  /** Whether both have the same entries within the tolerance, or both are absent. */
  isAlmostEqual(dataA?: ArrayLike<number>, dataB?: ArrayLike<number>, tolerance?: number): boolean {
    if (!dataA || !dataB) return !dataA && !dataB;
    return dataA.length === dataB.length && areAlmostEqual(dataA, dataB, dataA.length, tolerance);
  },

  /** The largest entry by size; 0 for an empty list. */
  maxAbsArray(values: ArrayLike<number>): number {
    let max = 0;
    for (let i = 0; i < values.length; i++) max = Math.max(max, Math.abs(values[i]));
    return max;
  },

  /**
   * Evenly spaced numbers from `low` to `high`, both exactly. The distance is at least the step, and less than two
   * steps, unless the whole is shorter than one. A step that isn't a positive or negative number counts as no limit.
   */
  createArrayWithMaxStepSize(low: number, high: number, step: number): number[] {
    if (low === high) return [low];
    const delta = high - low;
    const steps = Math.floor(Math.abs(delta / step));
    const count = Number.isFinite(steps) ? Math.max(1, steps) : 1;
    const values = [low];
    for (let i = 1; i < count; i++) values.push(low + (i / count) * delta);
    values.push(high);
    return values;
  },

  copy2d(source: readonly (readonly number[])[]): number[][] {
    return source.map((row) => row.slice());
  },

  copy3d(source: readonly (readonly (readonly number[])[])[]): number[][][] {
    return source.map(NumberArray.copy2d);
  },

  /** All numbers in one run, row by row. Every row is read as far as the first one is long, and so is every block. */
  pack(source: NestedNumbers): Float64Array {
    const sizes: number[] = [];
    for (let level: NestedNumbers | number = source; Array.isArray(level); level = level[0]) sizes.push(level.length);
    const packed = new Float64Array(sizes.reduce((product, size) => product * size, 1));
    packInto(packed, 0, source, sizes, 0);
    return packed;
  },

  /** Rows of this many numbers; the last one holds what remains. No value for a block size that isn't positive. */
  unpack2d(data: ArrayLike<number>, numPerBlock: number): number[][] | undefined {
    return numPerBlock > 0 ? splitIntoBlocks(data, numPerBlock) : undefined;
  },

  /** The entries in a plain array. */
  create(source: ArrayLike<number>): number[] {
    return Array.from(source);
  },

  /** The knots with their first and last value repeated exactly so often. */
  cloneWithStartAndEndMultiplicity(knots: readonly number[] | undefined, target0: number, target1: number): number[] {
    if (!knots || knots.length === 0) return [];
    const last = knots.length - 1;
    let start = 1;
    while (start <= last && knots[start] === knots[0]) start++;
    let end = last;
    while (end > start && knots[end - 1] === knots[last]) end--;
    const result: number[] = [];
    for (let i = 0; i < target0; i++) result.push(knots[0]);
    for (let i = start; i < end; i++) result.push(knots[i]);
    for (let i = 0; i < target1; i++) result.push(knots[last]);
    return result;
  },

  /**
   * The colour whose four bytes are the scaled sums of the colours' bytes, rounded down. Each scale is limited to 0..1.
   * A sum above 255 starts again at 0, so the scales should add up to at most 1.
   */
  linearCombinationOfColors(colors: readonly number[], scales: readonly number[]): number {
    const count = Math.min(colors.length, scales.length);
    let result = 0;
    for (let shift = 0; shift < 32; shift += 8) {
      let sum = 0;
      for (let i = 0; i < count; i++) sum += Geometry.clamp(scales[i], 0, 1) * ((colors[i] >>> shift) & 0xff);
      result |= (Math.floor(sum) & 0xff) << shift;
    }
    return result;
  },

  /**
   * The index of the last entry that isn't above the value: -1 when even the first one is. No value for a negative
   * value, one at or beyond the last entry, and fewer than two entries.
   * Entries that start at 0 and are evenly spaced are found without a search.
   */
  searchStrictlyIncreasingNumbers(data: ArrayLike<number>, value: number): number | undefined {
    const last = data.length - 1;
    if (last <= 0 || !(value >= 0 && value < data[last])) return undefined;
    let index = Math.floor((value * last) / data[last]);
    while (index >= 0 && data[index] > value) index--;
    while (data[index + 1] <= value) index++;
    return index;
  },
};

/** Writes the numbers from an index on and returns the index behind them. */
function packInto(
  packed: Float64Array,
  start: number,
  source: NestedNumbers,
  sizes: readonly number[],
  level: number,
): number {
  let index = start;
  for (let i = 0; i < sizes[level]; i++) {
    const entry = source[i];
    if (Array.isArray(entry)) index = packInto(packed, index, entry, sizes, level + 1);
    // Files may hold something else.
    else packed[index++] = typeof entry === "number" ? entry : Number.NaN;
  }
  return index;
}

/** Splits a list into runs of a size. The last one holds what remains. A size that isn't positive gives none. */
export function splitIntoBlocks<T>(items: ArrayLike<T>, size: number): T[][] {
  const blocks: T[][] = [];
  if (!(size > 0)) return blocks;
  for (let start = 0; start < items.length; start += size) {
    blocks.push(Array.prototype.slice.call(items, start, start + size));
  }
  return blocks;
}
