/*
 * Checks the static helpers for lists of numbers, mostly with tables of inputs and expected
 * results that concentrate on empty, absent and extreme input. The search is instead compared with
 * a simple linear scan over seeded random lists.
 */
import { describe, expect, test } from "vitest";
import { seededRandom } from "#geometry/testing/seededRandom.ts";
import { NumberArray } from "./NumberArray.ts";

describe("NumberArray", () => {
  test("sums to the last bits", () => {
    // Adding 1e-16 to 1 in doubles gives 1 again, so a plain running sum would end at 1 and miss
    // by 1e-12, far more than the 5e-16 allowed here.
    expect(NumberArray.preciseSum([1, ...Array(10_000).fill(1e-16)])).toBeCloseTo(1 + 1e-12, 15);
    expect(NumberArray.preciseSum([])).toBe(0);
  });

  // A difference equal to the tolerance still counts as close. NaN equals nothing, so a list
  // holding it doesn't even match its like.
  test.each([
    ["both absent", undefined, undefined, true, true],
    ["one absent", [], undefined, false, false],
    ["other lengths", [1, 2], [1, 2, 3], false, false],
    ["the same", [1, 2], [1, 2], true, true],
    ["close", [1], [1.5], false, true],
    ["no numbers", [Number.NaN], [Number.NaN], false, false],
  ])("compares: %s", (_, a, b, isExact, isAlmost) => {
    expect([NumberArray.isExactEqual(a, b), NumberArray.isAlmostEqual(a, b, 0.5)]).toEqual([isExact, isAlmost]);
  });

  // The step is stretched to fit a whole number of times: 9 / 2.5 = 3.6 leaves three steps of 3. A
  // step that is too long, zero or NaN leaves just the two ends.
  test.each([
    [0, 9, 2.5, [0, 3, 6, 9]],
    [0, 1, 5, [0, 1]],
    [2, 2, 1, [2]],
    [10, 0, 5, [10, 5, 0]],
    [0, 1, 0, [0, 1]],
    [0, 1, Number.NaN, [0, 1]],
  ])("steps from %d to %d by at least %d", (low, high, step, expected) => {
    expect(NumberArray.createArrayWithMaxStepSize(low, high, step)).toEqual(expected);
  });

  test.each([
    ["a list", [7, 8], [7, 8]],
    [
      "rows",
      [
        [1, 2, 3],
        [4, 5, 6],
      ],
      [1, 2, 3, 4, 5, 6],
    ],
    [
      "rows of blocks",
      [
        [
          [1, 2],
          [3, 4],
        ],
        [
          [5, 6],
          [7, 8],
        ],
      ],
      [1, 2, 3, 4, 5, 6, 7, 8],
    ],
    [
      "rows as long as the first",
      [
        [1, 2],
        [3, 4, 5],
      ],
      [1, 2, 3, 4],
    ],
    ["nothing", [], []],
    ["rows of nothing", [[], []], []],
  ])("packs %s", (_, source, expected) => {
    // Spreading turns the packed result into a plain array, which can be compared with the
    // expected list.
    expect([...NumberArray.pack(source)]).toEqual(expected);
  });

  test("unpacks and copies rows", () => {
    expect(NumberArray.unpack2d(Float64Array.of(1, 2, 3, 4), 2)).toEqual([
      [1, 2],
      [3, 4],
    ]);
    expect(NumberArray.unpack2d(Float64Array.of(1), 0)).toBeUndefined();
    const source = [[[1, 2], [3]], [[4]]];
    const copy = NumberArray.copy3d(source);
    // Writes at the deepest level, where a copy that shared its inner rows would change the source
    // too.
    copy[0][1][0] = 9;
    expect(source).toEqual([[[1, 2], [3]], [[4]]]);
  });

  // The two numbers say how often the first and last knot occur in the result: 4 and 1 turn three
  // zeros into four and two threes into one, while 0 removes that end value altogether.
  test.each([
    [[0, 0, 0, 1, 2, 3, 3], 4, 1, [0, 0, 0, 0, 1, 2, 3]],
    [[0, 0, 0, 1, 2, 3, 3], 0, 0, [1, 2]],
    [[5, 5], 1, 1, [5, 5]],
    [[1, 2], 2, 2, [1, 1, 2, 2]],
    [undefined, 3, 3, []],
  ])("knots %j with %d and %d at the ends", (knots, target0, target1, expected) => {
    expect(NumberArray.cloneWithStartAndEndMultiplicity(knots, target0, target1)).toEqual(expected);
  });

  // Bytes are mixed separately and fractions dropped: 1.5, 3, 4.5 and 6 become 01, 03, 04 and 06.
  // A sum of 400 wraps to 400 - 256 = 144. The `| 0` makes the last expected value a negative
  // signed 32-bit number, as the result is.
  test.each([
    ["averages each byte", [0x01020304, 0x02040608], [0.5, 0.5], 0x01030406],
    ["limits the scales", [0x10, 0x20], [2, -1], 0x10],
    ["starts again above 255", [200, 200], [1, 1], 144],
    ["keeps the highest byte", [0xff000000], [1], 0xff000000 | 0],
  ])("mixes colours: %s", (_, colors, scales, expected) => {
    expect(NumberArray.linearCombinationOfColors(colors, scales)).toBe(expected);
  });

  test("searches like a walk from the start", () => {
    const random = seededRandom(2);
    for (let round = 0; round < 200; round++) {
      const data = [random.integer(0, 3)];
      while (data.length < random.integer(2, 12)) data.push(data[data.length - 1] + random.integer(1, 20));
      const value = random.integer(-1, data[data.length - 1] + 1);
      // The last entry itself is already outside: in 0, 5, 9 the value 5 gives index 1, but 9
      // gives undefined.
      const isOutside = data.length < 2 || value < 0 || value >= data[data.length - 1];
      const expected = isOutside ? undefined : data.findLastIndex((entry) => entry <= value);
      expect(NumberArray.searchStrictlyIncreasingNumbers(data, value), `${value} in ${data}`).toBe(expected);
    }
  });
});
