/*
 * Checks Angle on fixed tables of cases and on seeded random values, so that a failure can be
 * repeated. The tests cover reading and writing JSON, bringing angles into one turn, comparing and
 * snapping with tolerances, and the half angle and vector functions. Where a value must come back
 * bit for bit they use toBe, and elsewhere a number of decimals.
 */
import { describe, expect, test } from "vitest";
import { seededRandom } from "#geometry/testing/seededRandom.ts";
import { Angle } from "./Angle.ts";

describe("Angle", () => {
  test.each([
    ["a number is in degrees", 90, undefined, Math.PI / 2],
    ["degrees", { degrees: 90 }, undefined, Math.PI / 2],
    ["radians", { radians: 1 }, undefined, 1],
    ["degrees win over radians", { degrees: 30, radians: 1 }, undefined, Math.PI / 6],
    ["radians under their old name", { _radians: 2 }, undefined, 2],
    ["nothing takes the default", undefined, 0.5, 0.5],
    ["a bare 0 takes the default", 0, 0.5, 0.5],
    ["0 in a record is 0", { degrees: 0 }, 0.5, 0],
    ["text", "90", undefined, 0],
    ["an empty record", {}, undefined, 0],
  ])("from JSON: %s", (_, json, defaultRadians, expected) => {
    // The cast lets values through that the type forbids, such as text. Without a default these
    // give 0.
    expect(Angle.fromJSON(json as never, defaultRadians).radians).toBeCloseTo(expected, 15);
  });

  test("comes back from JSON unchanged, in degrees and in radians", () => {
    const random = seededRandom(1);
    for (let i = 0; i < 1000; i++) {
      const degrees = random.signed(1e-6, 1e4);
      // The default of 7 radians would show up if the JSON were not recognized.
      const read = Angle.fromJSON(JSON.parse(JSON.stringify(Angle.createDegrees(degrees))), 7);
      expect(read.degrees).toBe(degrees);
      // An Angle is copied field by field, so its radians don't take the way through degrees.
      expect(Angle.fromJSON(Angle.createRadians(degrees)).radians).toBe(degrees);
    }
  });

  test("quarter turns are exact in degrees", () => {
    for (const degrees of [-360, -270, -90, 0, 90, 180, 270, 360]) {
      // For 270 the radians are 1.5π, which is measured from that quarter turn as 270 + 180 · 0.
      // Negative angles mirror the positive ones.
      expect(Angle.radiansToDegrees(Angle.degreesToRadians(degrees)) + 0).toBe(degrees);
    }
  });

  // Both ends of a range can occur: 540 less two turns is -180, and -540 mirrors it to 180.
  // Likewise -360 becomes 360 - 0 = 360, while 360 becomes 0. NaN fails every comparison and ends
  // as 0.
  test.each([
    [360, 0, 0],
    [-360, 360, 0],
    [-90, 270, -90],
    [725, 5, 5],
    [190, 190, -170],
    [180, 180, 180],
    [540, 180, -180],
    [-540, 180, 180],
    [Number.NaN, 0, 0],
  ])("%d degrees is %d from 0 to 360 and %d from -180 to 180", (degrees, positive, signed) => {
    expect(Angle.adjustDegrees0To360(degrees)).toBeCloseTo(positive, 12);
    expect(Angle.adjustDegreesSigned180(degrees)).toBeCloseTo(signed, 12);
    const radians = Angle.degreesToRadians(degrees);
    expect(Angle.adjustRadians0To2Pi(radians)).toBeCloseTo(Angle.degreesToRadians(positive), 12);
    expect(Angle.adjustRadiansMinusPiPlusPi(radians)).toBeCloseTo(Angle.degreesToRadians(signed), 12);
  });

  test("equality may allow whole turns", () => {
    expect(Angle.isAlmostEqualRadiansAllowPeriodShift(0, 4 * Math.PI)).toBe(true);
    expect(Angle.isAlmostEqualRadiansAllowPeriodShift(0.1 + 2 * Math.PI, 0.1)).toBe(true);
    // Half a turn rounds to one whole turn, which still leaves a difference of π.
    expect(Angle.isAlmostEqualRadiansAllowPeriodShift(0, Math.PI)).toBe(false);
    expect(Angle.isAlmostEqualRadiansNoPeriodShift(0, 2 * Math.PI)).toBe(false);
  });

  test("snaps sines and cosines that are off by rounding", () => {
    expect([-0.5 - 1e-16, 1e-20, 0.7, Math.sin(Math.PI / 6), -1 + 2e-16].map((v) => Angle.cleanupTrigValue(v))).toEqual(
      [-0.5, 0, 0.7, 0.5, -1],
    );
  });

  test("halves an angle given by its cosine and sine", () => {
    const random = seededRandom(2);
    for (let i = 0; i < 1000; i++) {
      const angle = random.between(-Math.PI / 2, Math.PI / 2);
      // The common factor has to drop out of the result.
      const size = Math.abs(random.signed(1e-5));
      const half = Angle.trigValuesToHalfAngleTrigValues(size * Math.cos(2 * angle), size * Math.sin(2 * angle));
      expect(half.radians).toBeCloseTo(angle, 12);
      expect(half.c).toBeCloseTo(Math.cos(angle), 12);
      expect(half.s).toBeCloseTo(Math.sin(angle), 12);
    }
    // Here both π/2 and -π/2 would be half angles; a sine of 0 takes the negative one.
    expect(Angle.trigValuesToHalfAngleTrigValues(-1, 0).radians).toBe(-Math.PI / 2);
    expect(Angle.trigValuesToHalfAngleTrigValues(0, 0)).toEqual({ c: 1, s: 0, radians: 0 });
  });

  test("turns conjugate vectors of an ellipse into its axes, however small it is", () => {
    const random = seededRandom(3);
    for (let i = 0; i < 1000; i++) {
      const size = Math.abs(random.signed());
      const [ux, uy, vx, vy] = Array.from({ length: 4 }, () => size * random.between(-1, 1));
      const { c, s } = Angle.dotProductsToHalfAngleTrigValues(ux * ux + uy * uy, vx * vx + vy * vy, ux * vx + uy * vy);
      const dot = (c * ux + s * vx) * (c * vx - s * ux) + (c * uy + s * vy) * (c * vy - s * uy);
      // Dividing by the squared size makes the check relative, or tiny ellipses would pass with
      // any angle.
      expect(dot / (size * size)).toBeCloseTo(0, 13);
    }
  });

  test("measures from one vector to another as seen from the tip of a third", () => {
    const quarter = Angle.orientedRadiansBetweenVectorsXYZ;
    expect(quarter(1, 0, 0, 0, 1, 0, 0, 0, 1)).toBeCloseTo(Math.PI / 2, 15);
    expect(quarter(1, 0, 0, 0, 1, 0, 0, 0, -1)).toBeCloseTo(-Math.PI / 2, 15);
    expect(quarter(1, 0, 0, 0, 1, 0, 0, 0, -1, true)).toBeCloseTo(1.5 * Math.PI, 15);
    // The full turn less 1e-18 rounds to 2π, which is outside the half-open range, so the result
    // is 0.
    expect(quarter(1, 0, 0, 1, 1e-18, 0, 0, 0, -1, true)).toBe(0);
  });
});
