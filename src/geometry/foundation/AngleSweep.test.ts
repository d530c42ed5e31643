/*
 * Checks angle intervals from reading JSON to asking whether an angle lies inside. Sweeps are
 * built in degrees through the JSON reader or in radians through the factory, and both routes cut
 * more than a turn down to one turn. The larger random test starts from an angle whose place in
 * the sweep is known beforehand, then compares membership, both kinds of fraction and the way back
 * to an angle.
 */
import { describe, expect, test } from "vitest";
import { seededRandom } from "#geometry/testing/seededRandom.ts";
import { Angle } from "./Angle.ts";
import { AngleSweep } from "./AngleSweep.ts";

const pi = Math.PI;
const degrees = (start: number, end: number) => AngleSweep.fromJSON([start, end]);
const ends = (sweep: AngleSweep) => [sweep.startDegrees, sweep.endDegrees].map((value) => Number(value.toFixed(9)));

describe("AngleSweep", () => {
  test.each([
    ["nothing", undefined, [0, 360]],
    ["text", "10,20", [0, 360]],
    ["an empty record", {}, [0, 360]],
    ["a pair", [10, 20], [10, 20]],
    ["a pair that is no pair of numbers", [10, Number.NaN], [0, 360]],
    ["radians", { radians: [0, pi] }, [0, 180]],
    ["degrees before radians", { degrees: [0, 90], radians: [0, 1] }, [0, 90]],
    ["another sweep", AngleSweep.createStartEndRadians(pi, 0), [180, 0]],
  ])("from JSON: %s", (_, json, expected) => {
    const sweep = AngleSweep.fromJSON(json as never);
    expect(ends(sweep)).toEqual(expected);
    expect(ends(AngleSweep.fromJSON(JSON.parse(JSON.stringify(sweep))))).toEqual(expected);
  });

  // A span of 3π is cut to 2π, and from 1 down to −6 the span of −7 is cut to −2π. A span 1e-14
  // short of a turn already counts as full, so its end moves to exactly 2π.
  test.each([
    [0, 3 * pi, 2 * pi],
    [1, 1 - 7, 1 - 2 * pi],
    [0, 2 * pi - 1e-14, 2 * pi],
    [1, 3, 3],
  ])("from %d to %d radians ends at %d", (start, end, expected) => {
    expect(AngleSweep.createStartEndRadians(start, end).endRadians).toBe(expected);
  });

  test("the complement is the rest of the circle", () => {
    expect(ends(degrees(0, 90).cloneComplement())).toEqual([90, 360]);
    expect(ends(degrees(0, 90).cloneComplement(true))).toEqual([0, -270]);
    // From 90 to 0 the sweep is clockwise and its turn is −360, so the rest runs from 0 to 90 −
    // 360 = −270.
    expect(ends(degrees(90, 0).cloneComplement())).toEqual([0, -270]);
  });

  test("an angle is in the sweep when its fraction, after whole turns, is from 0 to 1", () => {
    const random = seededRandom(1);
    for (let i = 0; i < 5000; i++) {
      const start = random.between(-10, 10);
      // Staying 0.01 away from zero and from a full turn keeps out the default for empty sweeps
      // and the cut to one turn, which would change what the fraction measures.
      const size = random.between(0.01, 2 * pi - 0.01) * (random.next() < 0.5 ? -1 : 1);
      const sweep = AngleSweep.createStartEndRadians(start, start + size);
      const within = random.between(-1, 2);
      const turns = random.integer(-3, 3);
      const angle = start + within * size + turns * 2 * pi;
      // One full turn measured in sweeps, so 4 for a quarter circle.
      const round = (2 * pi) / Math.abs(size);
      // The slow way: try every number of turns.
      const isInside = [-3, -2, -1, 0, 1, 2, 3].some((n) => within + n * round >= 0 && within + n * round <= 1);
      const label = `${angle} in ${start} to ${start + size}`;
      expect(sweep.isRadiansInSweep(angle), label).toBe(isInside);

      // For 300° in a sweep from 0° to 90° this gives −60/90 = −0.67, and the positive form adds a
      // turn of 4 sweeps to reach 3.33.
      const signed = sweep.radiansToSignedPeriodicFraction(angle);
      const positive = sweep.radiansToSignedFraction(angle);
      expect(signed >= 0 && signed <= 1, label).toBe(isInside);
      expect(positive >= 0 && positive <= 1, label).toBe(isInside);
      expect(positive, label).toBeGreaterThanOrEqual(0);
      for (const fraction of [signed, positive]) {
        const back = sweep.fractionToRadians(fraction);
        expect(Angle.isAlmostEqualRadiansAllowPeriodShift(back, angle, 1e-11), label).toBe(true);
      }
    }
  });

  test("the ends belong to the sweep, also after whole turns", () => {
    const random = seededRandom(2);
    for (let i = 0; i < 1000; i++) {
      const sweep = AngleSweep.createStartEndRadians(random.between(-6, 6), random.between(-6, 6));
      const turn = 2 * pi * random.integer(-2, 2);
      expect(sweep.isRadiansInSweep(sweep.startRadians + turn)).toBe(true);
      expect(sweep.isRadiansInSweep(sweep.endRadians + turn)).toBe(true);
      // In a clockwise sweep the start gives 0 divided by a negative number, which is −0, and
      // toBe(0) would refuse that.
      expect(sweep.radiansToSignedFraction(sweep.startRadians)).toBeCloseTo(0, 15);
      expect(sweep.radiansToSignedFraction(sweep.endRadians)).toBe(1);
    }
  });

  test("only angles as they are, when turns are not allowed", () => {
    expect(AngleSweep.isRadiansInStartEnd(2.5 * pi, 0, pi, false)).toBe(false);
    expect(AngleSweep.isRadiansInStartEnd(2.5 * pi, 0, pi)).toBe(true);
    expect(AngleSweep.isRadiansInStartEnd(1 + 2 * pi, 1, 1)).toBe(true);
    expect(AngleSweep.isRadiansInStartEnd(1 + 2 * pi, 1, 1, false)).toBe(false);
    expect(AngleSweep.radiansToPositivePeriodicFractionStartEnd(2, 1, 1, 5)).toBe(5);
  });

  test("equal sweeps may differ by turns, not by direction", () => {
    expect(degrees(0, 10).isAlmostEqualAllowPeriodShift(degrees(360, 370))).toBe(true);
    // The ends −100° and 260° are the same direction and the sweeps differ by one whole turn, so
    // only the comparison of directions tells them apart.
    expect(degrees(0, -100).isAlmostEqualAllowPeriodShift(degrees(0, 260))).toBe(false);
  });
});
