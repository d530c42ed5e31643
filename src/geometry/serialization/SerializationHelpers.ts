import { NumberArray } from "#geometry/arrays/NumberArray.ts";
import * as bspline from "./bsplineData.ts";

/** Where the blocks of an index array start, with its separators and without. Each list ends with the end of the last one. */
export interface BlockStarts {
  readonly sourceStarts: number[];
  readonly compressedStarts: number[];
}

/**
 * What the formats of geometry share: records of B-splines, and conversions between stored index arrays, which separate
 * facets, and those in memory, which don't.
 */
export const SerializationHelpers = {
  createBSplineCurveData: bspline.createBSplineCurveData,
  createBSplineSurfaceData: bspline.createBSplineSurfaceData,
  cloneBSplineCurveData: bspline.cloneBSplineCurveData,
  cloneBSplineSurfaceData: bspline.cloneBSplineSurfaceData,
  convertBSplineCurveDataArrays: bspline.convertBSplineCurveDataArrays,
  convertBSplineSurfaceDataArrays: bspline.convertBSplineSurfaceDataArrays,
  Import: bspline.Import,
  Export: bspline.Export,

  /**
   * Announces the index behind each entry that isn't 0. Stored indices count from 1, and their sign may have a meaning of
   * its own.
   * @param _numPerFace the size of facets that no 0 separates; it makes no difference to the indices
   */
  announceZeroBasedIndicesFromSignedOneBasedIndices(
    sourceIndices: ArrayLike<number>,
    _numPerFace: number,
    announceZeroBasedIndex: (index: number) => void,
  ): void {
    for (let i = 0; i < sourceIndices.length; i++) {
      const entry = sourceIndices[i];
      if (entry !== 0) announceZeroBasedIndex(Math.abs(entry) - 1);
    }
  },

  /**
   * Finds the blocks of an array in which separators end them, or, with more than 2 entries a block, their position. Several
   * separators count as one. `undefined` for an array without entries at its start.
   */
  buildBlockStartIndices(
    sourceIndices: ArrayLike<number>,
    numPerBlock: number,
    blockSeparator: number,
  ): BlockStarts | undefined {
    const count = sourceIndices.length;
    if (count === 0 || sourceIndices[0] === blockSeparator) return undefined;
    const sourceStarts = [0];
    const compressedStarts = [0];
    let start = 0;
    while (start < count) {
      let end = start + 1;
      while (end < count && sourceIndices[end] !== blockSeparator && !(numPerBlock > 2 && end % numPerBlock === 0))
        end++;
      compressedStarts.push(compressedStarts[compressedStarts.length - 1] + end - start);
      while (end < count && sourceIndices[end] === blockSeparator) end++;
      sourceStarts.push(end);
      start = end;
    }
    return { sourceStarts, compressedStarts };
  },

  /**
   * Goes over entries that are positions in their own array, and announces them as positions without the separators.
   * @param nullValue means no position, and is announced as `undefined`
   * @returns false for bad input; what was announced until then is worth nothing
   */
  announceCompressedZeroBasedReflexiveIndices(
    sourceIndices: ArrayLike<number>,
    numPerBlock: number,
    blockSeparator: number,
    nullValue: number,
    announceZeroBasedIndex: (index: number | undefined) => void,
  ): boolean {
    if (!areSeparators(blockSeparator, nullValue)) return false;
    const starts = SerializationHelpers.buildBlockStartIndices(sourceIndices, numPerBlock, blockSeparator);
    if (!starts) return false;
    const { sourceStarts, compressedStarts } = starts;
    for (let i = 0; i < sourceIndices.length; i++) {
      const entry = sourceIndices[i];
      if (entry === nullValue) {
        announceZeroBasedIndex(undefined);
      } else if (entry >= 0) {
        const block = NumberArray.searchStrictlyIncreasingNumbers(sourceStarts, entry);
        if (block === undefined) return false;
        announceZeroBasedIndex(compressedStarts[block] + entry - sourceStarts[block]);
      }
    }
    return true;
  },

  /** The inverse. @param blockStarts where the blocks start in the array without separators, and its end */
  announceUncompressedZeroBasedReflexiveIndices(
    compressedIndices: ArrayLike<number | undefined>,
    blockStarts: readonly number[],
    blockSeparator: number,
    nullValue: number,
    announceIndex: (index: number) => void,
  ): boolean {
    if (compressedIndices.length === 0 || blockStarts.length < 2) return false;
    if (!areSeparators(blockSeparator, nullValue)) return false;
    for (let block = 0; block + 1 < blockStarts.length; block++) {
      for (let i = blockStarts[block]; i < blockStarts[block + 1]; i++) {
        const entry = compressedIndices[i];
        if (entry === undefined) {
          announceIndex(nullValue);
        } else if (entry >= 0) {
          const target = NumberArray.searchStrictlyIncreasingNumbers(blockStarts, entry);
          if (target === undefined) return false;
          announceIndex(entry + target);
        }
      }
      announceIndex(blockSeparator);
    }
    return true;
  },
};

function areSeparators(blockSeparator: number, nullValue: number): boolean {
  return blockSeparator < 0 && nullValue < 0 && blockSeparator !== nullValue;
}
