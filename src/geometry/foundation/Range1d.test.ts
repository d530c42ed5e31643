/*
 * Checks reading, extending, scaling and clipping of an interval, including input that should
 * leave it null. Clipping is compared with a direct evaluation of the linear map at sampled
 * parameters.
 */
import { describe, expect, test } from "vitest";
import { seededRandom } from "#geometry/testing/seededRandom.ts";
import { Range1d } from "./Range1d.ts";

const fromJSON = (json: unknown) => {
  // Starting from a filled interval shows that reading clears the old ends even when the input is
  // unusable.
  const range = Range1d.createXX(100, 200);
  range.setFromJSON(json as never);
  return range;
};

describe("Range1d", () => {
  test.each([
    ["the numbers among other things", [3, "a", 1, null, 7], [1, 7]],
    ["ends in the wrong order", { low: 5, high: 3 }, [3, 5]],
    ["half a record", { low: 1 }, undefined],
    ["nothing", undefined, undefined],
    ["text", "1,2", undefined],
    ["a null interval", JSON.parse(JSON.stringify(Range1d.createNull())), undefined],
  ])("from JSON: %s", (_, json, expected) => {
    const range = fromJSON(json);
    expect(range.isNull ? undefined : [range.low, range.high]).toEqual(expected);
  });

  test("extends one end at a time and says whether it moved", () => {
    // The ends are sorted to 1 and 7. Extending to 7 reports false because an equal value moves
    // nothing.
    const range = Range1d.createXX(7, 1);
    expect([range.extendLow(4), range.extendLow(0), range.extendHigh(7), range.extendHigh(8)]).toEqual([
      false,
      true,
      false,
      true,
    ]);
    range.extendRange(Range1d.createNull());
    // Comparisons with NaN are false, so neither end changes.
    range.extendX(Number.NaN);
    expect([range.low, range.high]).toEqual([0, 8]);
    // About the center 4, half the size turns 0 to 8 into 2 to 6; the sign drops out.
    range.scaleAboutCenterInPlace(-0.5);
    expect([range.low, range.high]).toEqual([2, 6]);
    expect(Range1d.createNull().length()).toBe(0);
  });

  test("a clip keeps exactly the parameters whose value is within the limits", () => {
    const random = seededRandom(1);
    for (let i = 0; i < 2000; i++) {
      const range = Range1d.createXX(-10, 10);
      const a = random.between(-20, 20);
      // About a tenth of the slopes are 0, where the clip keeps everything or nothing.
      const b = random.next() < 0.1 ? 0 : random.between(-5, 5);
      const low = random.between(-20, 20);
      const high = low + random.between(0, 20);
      range.clipLinearMapToInterval(a, b, low, high);
      // Samples run past ±10 to show that clipping doesn't widen the interval.
      for (let t = -12; t <= 12; t += 0.37) {
        const isWithin = Math.abs(t) <= 10 && a + t * b >= low && a + t * b <= high;
        expect(range.containsX(t), `${a} + ${t} * ${b} in ${low} to ${high}`).toBe(isWithin);
      }
    }
  });
});
