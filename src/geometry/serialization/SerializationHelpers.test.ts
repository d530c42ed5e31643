/*
 * Checks the conversions that storage formats share. The first group covers index arrays: where
 * their blocks start, and how positions shift when separators are taken out and put back. The last
 * test covers the arrays of B-splines, whose form and extra knots change by option.
 */
import { describe, expect, test } from "vitest";
import { SerializationHelpers } from "./SerializationHelpers.ts";

describe("blocks of an index array", () => {
  test.each<[number[], number, [number[], number[]] | undefined]>([
    [
      [5, 6, 7, -1, 8, 9, 10],
      0,
      [
        [0, 4, 7],
        [0, 3, 6],
      ],
    ],
    [
      [5, 6, 7, -1, -1, 8, 9],
      0,
      [
        [0, 5, 7],
        [0, 3, 5],
      ],
    ],
    [[-1, 5], 0, undefined],
    [
      [0, 1, 2, 3, 4, 5],
      3,
      [
        [0, 3, 6],
        [0, 3, 6],
      ],
    ],
    [
      [5, -1, 6],
      0,
      [
        [0, 2, 3],
        [0, 1, 2],
      ],
    ],
  ])("%j by %i", (indices, perBlock, expected) => {
    // In the first row the separator at 3 belongs to the source only, so the second block starts
    // at 4 there and at 3 without separators.
    const starts = SerializationHelpers.buildBlockStartIndices(indices, perBlock, -1);
    expect(starts && [starts.sourceStarts, starts.compressedStarts]).toEqual(expected);
  });

  // The entries are positions in this very array, and -2 means none. The 4 points just behind the
  // first separator and becomes 3; the 6 becomes 5.
  const stored = [4, -2, 1, -1, 0, 6, 5, -1];
  const inMemory = [3, undefined, 1, 0, 5, 4];

  test("positions are adjusted when separators go and come", () => {
    const compressed: (number | undefined)[] = [];
    const { announceCompressedZeroBasedReflexiveIndices: compress } = SerializationHelpers;
    const { announceUncompressedZeroBasedReflexiveIndices: expand } = SerializationHelpers;
    expect(compress(stored, 0, -1, -2, (index) => compressed.push(index))).toBe(true);
    expect(compressed).toEqual(inMemory);
    const expanded: number[] = [];
    expect(expand(inMemory, [0, 3, 6], -1, -2, (index) => expanded.push(index))).toBe(true);
    expect(expanded).toEqual(stored);
    // Position 6 lies beyond the end of the only block, which is 3.
    expect(expand([6, 1, 2], [0, 3], -1, -2, () => {})).toBe(false);
    expect(compress(stored, 0, -1, -1, () => {})).toBe(false);
  });
});

test("B-spline arrays change their form only where they are asked to", () => {
  const packed = Float64Array.of(1, 2, 3, 4, 5, 6);
  const data = SerializationHelpers.createBSplineCurveData(packed, 3, Float64Array.of(0, 1), 2, 2);
  SerializationHelpers.convertBSplineCurveDataArrays(data, {});
  // `toBe` asks for the same array, not an equal one.
  expect(data.poles).toBe(packed);
  SerializationHelpers.convertBSplineCurveDataArrays(data, { jsonPoles: true, jsonKnots: true });
  expect([data.poles, data.params.knots]).toEqual([
    [
      [1, 2, 3],
      [4, 5, 6],
    ],
    [0, 1],
  ]);
  const { copyKnots } = SerializationHelpers.Import;
  expect(copyKnots([0, 0, 0, 1, 1, 1], { removeExtraKnots: true, jsonKnots: true })).toEqual([0, 0, 1, 1]);
  expect(copyKnots([0, 1], { removeExtraKnots: true })).toHaveLength(0);
});
