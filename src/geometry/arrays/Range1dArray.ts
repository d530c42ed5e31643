import { Range1d } from "#geometry/foundation/Range1d.ts";
import { GrowableFloat64Array } from "#geometry/numerics/GrowableFloat64Array.ts";

/** Sorts by the low end, and intervals that start together by the high end. */
export function compareRange1dLexicalLowHigh(a: Range1d, b: Range1d): number {
  return a.low - b.low || a.high - b.high;
}

/**
 * Set operations on lists of intervals. Each list represents the union of its intervals; "sorted" means ascending without
 * overlap, though two may touch. Ends are compared exactly.
 */
export const Range1dArray = {
  /** What either list covers. Both are sorted. */
  unionSorted(dataA: readonly Range1d[], dataB: readonly Range1d[]): Range1d[] {
    const result: Range1d[] = [];
    let iA = 0;
    let iB = 0;
    while (iA < dataA.length && iB < dataB.length) {
      const range = (dataA[iA].low <= dataB[iB].low ? dataA[iA++] : dataB[iB++]).clone();
      for (let isGrowing = true; isGrowing; ) {
        isGrowing = false;
        if (Range1dArray.advanceIntervalUnion(range, dataA, iA)) {
          iA++;
          isGrowing = true;
        }
        if (Range1dArray.advanceIntervalUnion(range, dataB, iB)) {
          iB++;
          isGrowing = true;
        }
      }
      result.push(range);
    }
    for (; iA < dataA.length; iA++) result.push(dataA[iA].clone());
    for (; iB < dataB.length; iB++) result.push(dataB[iB].clone());
    return result;
  },

  /** What both lists cover. Both are sorted. Where two intervals only touch, an interval without length remains. */
  intersectSorted(dataA: readonly Range1d[], dataB: readonly Range1d[]): Range1d[] {
    const result: Range1d[] = [];
    let iA = 0;
    let iB = 0;
    while (iA < dataA.length && iB < dataB.length) {
      const isALower = dataA[iA].low <= dataB[iB].low;
      const isLowerDone = isALower
        ? Range1dArray.advanceIntervalIntersection(dataA[iA], dataB[iB], result)
        : Range1dArray.advanceIntervalIntersection(dataB[iB], dataA[iA], result);
      if (isLowerDone === isALower) iA++;
      else iB++;
    }
    return result;
  },

  /** What the first list covers and the second doesn't. Both are sorted. */
  differenceSorted(dataA: readonly Range1d[], dataB: readonly Range1d[]): Range1d[] {
    const result: Range1d[] = [];
    let iB = 0;
    for (const range of dataA) {
      while (iB < dataB.length && dataB[iB].high < range.low) iB++;
      Range1dArray.advanceIntervalDifference(range, dataB, iB, result);
    }
    return result;
  },

  /** What exactly one of the lists covers. */
  paritySorted(dataA: readonly Range1d[], dataB: readonly Range1d[]): Range1d[] {
    const result = [...dataA, ...dataB].map((range) => range.clone());
    Range1dArray.simplifySortParity(result, true);
    return result;
  },

  /** Sorts the intervals and merges those that overlap or touch. A single interval always stays. */
  simplifySortUnion(data: Range1d[], removeZeroLengthRanges: boolean = false): void {
    if (data.length < 2) return;
    Range1dArray.sort(data);
    let last = 0;
    for (let i = 1; i < data.length; i++) {
      if (data[i].low <= data[last].high) data[last].extendHigh(data[i].high);
      else data[++last].setFrom(data[i]);
    }
    data.length = last + 1;
    if (!removeZeroLengthRanges) return;
    let kept = 0;
    for (const range of data) if (range.low < range.high) data[kept++] = range;
    data.length = kept;
  },

  /**
   * Leaves what an odd number of the intervals cover, sorted.
   * @param removeZeroLengthRanges also merges intervals that touch
   */
  simplifySortParity(data: Range1d[], removeZeroLengthRanges: boolean = false): void {
    // Sorted ends alternate between going in and going out.
    const ends = new GrowableFloat64Array(2 * data.length);
    for (const { low, high } of data) {
      if (low === high) continue;
      ends.push(low);
      ends.push(high);
    }
    ends.sort();
    let count = 0;
    for (let i = 0; i < ends.length; i += 2) {
      const low = ends.atUncheckedIndex(i);
      if (removeZeroLengthRanges) {
        while (i + 2 < ends.length && ends.atUncheckedIndex(i + 2) === ends.atUncheckedIndex(i + 1)) i += 2;
        if (ends.atUncheckedIndex(i + 1) === low) continue;
      }
      data[count].low = low;
      data[count].high = ends.atUncheckedIndex(i + 1);
      count++;
    }
    data.length = count;
  },

  sort(data: Range1d[]): void {
    data.sort(compareRange1dLexicalLowHigh);
  },

  /**
   * The ends of all intervals, in their order.
   * @param sort sort the ends
   * @param compress drop ends that repeat the one before
   * @param clear drop what the result held before
   */
  getBreaks(
    data: readonly Range1d[],
    result: GrowableFloat64Array = new GrowableFloat64Array(2 * data.length),
    sort: boolean = false,
    compress: boolean = false,
    clear: boolean = true,
  ): GrowableFloat64Array {
    if (clear) result.clear();
    for (const { low, high } of data) {
      result.push(low);
      result.push(high);
    }
    if (sort) result.sort();
    if (compress) result.compressAdjacentDuplicates();
    return result;
  },

  /** @param strict intervals may not touch either */
  isSorted(data: readonly Range1d[], strict: boolean = true): boolean {
    for (let i = 1; i < data.length; i++) {
      const { high } = data[i - 1];
      if (high > data[i].low || (strict && high === data[i].low)) return false;
    }
    return true;
  },

  // The steps of the operations on sorted lists

  /** Extends the range by the interval at the index, if the two overlap or touch, and says whether they do. */
  advanceIntervalUnion(workRange: Range1d, source: readonly Range1d[], readIndex: number): boolean {
    if (readIndex >= source.length || source[readIndex].low > workRange.high) return false;
    workRange.extendHigh(source[readIndex].high);
    return true;
  },

  /**
   * Appends what two intervals share.
   * @param rangeA the one that starts first
   * @returns whether A ends first
   */
  advanceIntervalIntersection(rangeA: Range1d, rangeB: Range1d, retVal: Range1d[]): boolean {
    if (rangeB.low > rangeA.high) return true;
    const isADone = rangeB.high >= rangeA.high;
    retVal.push(new Range1d(rangeB.low, isADone ? rangeA.high : rangeB.high));
    return isADone;
  },

  /** Appends what remains of one interval without those of B from a start index on. */
  advanceIntervalDifference(rangeA: Range1d, dataB: readonly Range1d[], iB: number, retVal: Range1d[]): Range1d[] {
    let { low, high } = rangeA;
    for (let i = iB; i < dataB.length; i++) {
      const range = dataB[i];
      if (range.high < low) continue;
      if (range.high > high) {
        high = Math.min(high, range.low);
        break;
      }
      if (range.low > low) retVal.push(new Range1d(low, range.low));
      low = range.high;
    }
    if (low < high) retVal.push(new Range1d(low, high));
    return retVal;
  },
};
