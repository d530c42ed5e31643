/*
 * Checks the set operations on interval lists against tables of fixed results, and against 300
 * rounds of random lists in which the interval code must agree with plain boolean logic at sampled
 * numbers. Cases are written as pairs of numbers, turned into ranges for the call and back into
 * pairs for the comparison. The simplifiers that work in place and the list of ends have cases of
 * their own.
 */
import { describe, expect, test } from "vitest";
import { Range1d } from "#geometry/foundation/Range1d.ts";
import { seededRandom } from "#geometry/testing/seededRandom.ts";
import { Range1dArray } from "./Range1dArray.ts";

type Pairs = [number, number][];
const toRanges = (pairs: Pairs) => pairs.map(([low, high]) => new Range1d(low, high));
const toPairs = (ranges: Range1d[]) => ranges.map(({ low, high }) => [low, high]);

/**
 * Pairs each operation with the rule it must follow at a single number, given whether the first
 * and the second list cover it.
 */
const operations = {
  union: [Range1dArray.unionSorted, (a: boolean, b: boolean) => a || b],
  intersection: [Range1dArray.intersectSorted, (a: boolean, b: boolean) => a && b],
  difference: [Range1dArray.differenceSorted, (a: boolean, b: boolean) => a && !b],
  parity: [Range1dArray.paritySorted, (a: boolean, b: boolean) => a !== b],
} as const;

describe("Range1dArray", () => {
  // Taking [1, 1] from [0, 2] appends [0, 1], moves the low end to 1, then appends [1, 2]; the
  // pieces touch but aren't merged. Parity does merge, so [0, 1] and [1, 2] give [0, 2].
  test.each<[keyof typeof operations, Pairs, Pairs, Pairs]>([
    ["union", [[0, 1]], [[1, 2]], [[0, 2]]],
    [
      "union",
      [[0, 5]],
      [
        [1, 2],
        [3, 4],
      ],
      [[0, 5]],
    ],
    ["union", [], [[1, 2]], [[1, 2]]],
    ["intersection", [[0, 1]], [[1, 2]], [[1, 1]]],
    [
      "intersection",
      [[0, 3]],
      [
        [1, 2],
        [2.5, 4],
      ],
      [
        [1, 2],
        [2.5, 3],
      ],
    ],
    ["difference", [[0, 2]], [[2, 3]], [[0, 2]]],
    [
      "difference",
      [[0, 2]],
      [[1, 1]],
      [
        [0, 1],
        [1, 2],
      ],
    ],
    ["difference", [[1, 1]], [], []],
    ["parity", [[0, 1]], [[1, 2]], [[0, 2]]],
    ["parity", [[0, 2]], [[0, 2]], []],
  ])("%s of %j and %j", (name, a, b, expected) => {
    expect(toPairs(operations[name][0](toRanges(a), toRanges(b)))).toEqual(expected);
  });

  test("covers what the operations on single numbers say, and leaves its input alone", () => {
    const random = seededRandom(8);
    const createSorted = () => {
      // An even count of sorted ends, taken two by two, gives the sorted lists that the operations
      // require, with some intervals touching or without length.
      const ends = Array.from({ length: 2 * random.integer(0, 5) }, () => random.integer(0, 20)).sort((a, b) => a - b);
      return toRanges(Array.from({ length: ends.length / 2 }, (_, i) => [ends[2 * i], ends[2 * i + 1]]));
    };
    const covers = (ranges: Range1d[], x: number) => ranges.some((range) => range.containsX(x));
    for (let round = 0; round < 300; round++) {
      const [a, b] = [createSorted(), createSorted()];
      const before = JSON.stringify([a, b]);
      for (const [name, [operation, rule]] of Object.entries(operations)) {
        const result = operation(a, b);
        const message = `${name} of ${before}: ${JSON.stringify(result)}`;
        expect(Range1dArray.isSorted(result, false), message).toBe(true);
        // Ends are integers, so a half number never hits one, and it can't matter whether
        // intervals include their ends.
        for (let x = 0.5; x < 20; x++) expect(covers(result, x), message).toBe(rule(covers(a, x), covers(b, x)));
        // What is done to the result must not reach the input.
        Range1dArray.simplifySortUnion(result);
      }
      expect(JSON.stringify([a, b])).toBe(before);
    }
  });

  // With the flag off, the sorted ends 0, 1, 2, 2 of the third row pair up to [0, 1] and [2, 2].
  // In the last row, union returns early and keeps its single interval, while parity skips it.
  test.each<[string, Pairs, boolean, Pairs, Pairs]>([
    [
      "apart and over each other",
      [
        [2, 3],
        [0, 1],
        [1, 1.5],
      ],
      false,
      [
        [0, 1.5],
        [2, 3],
      ],
      [
        [0, 1],
        [1, 1.5],
        [2, 3],
      ],
    ],
    [
      "without length",
      [
        [3, 4],
        [2, 2],
        [0, 1],
      ],
      true,
      [
        [0, 1],
        [3, 4],
      ],
      [
        [0, 1],
        [3, 4],
      ],
    ],
    [
      "twice the same end",
      [
        [0, 2],
        [1, 2],
      ],
      false,
      [[0, 2]],
      [
        [0, 1],
        [2, 2],
      ],
    ],
    ["a single one", [[5, 5]], true, [[5, 5]], []],
  ])("simplifies in place: %s", (_, pairs, removeZeroLengthRanges, union, parity) => {
    const data = toRanges(pairs);
    Range1dArray.simplifySortUnion(data, removeZeroLengthRanges);
    expect(toPairs(data)).toEqual(union);
    // The union has rewritten its ranges in place, so parity needs new ones.
    const others = toRanges(pairs);
    Range1dArray.simplifySortParity(others, removeZeroLengthRanges);
    expect(toPairs(others)).toEqual(parity);
  });

  test("lists the ends", () => {
    const data = toRanges([
      [1, 2],
      [0, 1],
    ]);
    const breaks = Range1dArray.getBreaks(data, undefined, true, true);
    expect(Array.from({ length: breaks.length }, (_, i) => breaks.atUncheckedIndex(i))).toEqual([0, 1, 2]);
    // Nothing is cleared or compressed, so four ends join the three already there.
    expect(Range1dArray.getBreaks(data, breaks, false, false, false)).toHaveLength(7);
    expect([
      Range1dArray.isSorted(
        toRanges([
          [0, 1],
          [1, 2],
        ]),
      ),
      Range1dArray.isSorted(data, false),
    ]).toEqual([false, false]);
  });
});
