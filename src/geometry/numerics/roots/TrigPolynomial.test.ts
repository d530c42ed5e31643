/*
 * Checks where conics, ellipses and lines meet the unit circle, and the range of a sine wave over
 * a sweep. Most expectations come from a second, simpler way to the answer: sign changes between
 * closely spaced angles, an ellipse built through a chosen point of the circle, or the extremes of
 * many samples. Tables add the cases that random input hardly ever meets, such as touching,
 * coinciding and undefined curves. The random tests share one seeded generator, so their order
 * decides which cases each one gets.
 */
import { describe, expect, test } from "vitest";
import { Angle } from "#geometry/foundation/Angle.ts";
import { AngleSweep } from "#geometry/foundation/AngleSweep.ts";
import { Range1d } from "#geometry/foundation/Range1d.ts";
import { GrowableFloat64Array } from "#geometry/numerics/GrowableFloat64Array.ts";
import { seededRandom } from "#geometry/testing/seededRandom.ts";
import { AnalyticRoots } from "./AnalyticRoots.ts";
import { SineCosinePolynomial } from "./SineCosinePolynomial.ts";
import { TrigPolynomial } from "./TrigPolynomial.ts";

/**
 * The order is that of the solver's parameters, into which `solve` spreads the tuple.
 */
type Conic = [xx: number, xy: number, yy: number, x: number, y: number, a: number];
const random = seededRandom(3);

const valueAt = ([xx, xy, yy, x, y, a]: Conic, radians: number) => {
  const [c, s] = [Math.cos(radians), Math.sin(radians)];
  return xx * c * c + xy * c * s + yy * s * s + x * c + y * s + a;
};

function solve(conic: Conic): number[] {
  const radians: number[] = [];
  TrigPolynomial.solveUnitCircleImplicitQuadricIntersection(...conic, radians);
  return radians;
}

describe("conics and the unit circle", () => {
  test("meet at zeros of the equation, one wherever it changes its sign around the circle", () => {
    const steps = 720;
    for (let i = 0; i < 2000; i++) {
      // One factor for all six coefficients leaves the solutions in place and scales the values,
      // hence the limit below that scales with it.
      const scale = Math.abs(random.signed());
      const conic = Array.from({ length: 6 }, () => scale * random.between(-1, 1)) as Conic;
      const found = solve(conic);
      for (const radians of found) expect(Math.abs(valueAt(conic, radians))).toBeLessThan(1e-11 * scale);
      const changes: number[] = [];
      for (let k = 0; k < steps; k++) {
        // Steps of half a degree that begin at -π, to match the range in which the angles are
        // expected.
        const [start, end] = [k, k + 1].map((step) => (2 * Math.PI * step) / steps - Math.PI);
        if (valueAt(conic, start) * valueAt(conic, end) < 0) changes.push(start);
      }
      const missed = changes.filter((start) => !found.some((x) => x >= start && x <= start + (2 * Math.PI) / steps));
      expect(missed, `sign changes of ${conic} without a solution`).toEqual([]);
      // A conic that isn't the circle itself meets it in at most four points. Two solutions within
      // one step leave the sign as it was, so the count may exceed the sign changes, but only by
      // an even number.
      expect(found.length <= 4 && (found.length - changes.length) % 2 === 0, `${conic} gives ${found}`).toBe(true);
    }
  });

  // The first function is (cos - 1)², which reaches zero only at angle 0. Adding 1e-9 lifts it off
  // zero, while 1e-14 has to pass as rounding. On the circle itself every angle is a solution, so
  // none is reported.
  test.each<[string, Conic, number[]]>([
    ["touches", [1, 0, 0, -2, 0, 1], [0]],
    ["touches but for rounding", [1, 0, 0, -2, 0, 1 + 1e-14], [0]],
    ["just misses", [1, 0, 0, -2, 0, 1 + 1e-9], []],
    ["crosses where three points meet", [0, 0, 1, 2, 0, -2], [0]],
    ["a line", [0, 0, 0, 0, 1, 0], [0, 180]],
    ["the circle itself", [1, 0, 1, 0, 0, -1], []],
    ["nothing", [0, 0, 0, 0, 0, 0], []],
    ["not a number", [1, 0, Number.NaN, 0, 0, -1], []],
  ])("%s", (_, conic, degrees) => {
    // Sorting also fixes the sign of the half turn: -π would come before 0 and fail against [0,
    // 180].
    const found = solve(conic).sort((a, b) => a - b);
    expect(found.length, `${found}`).toBe(degrees.length);
    for (const [i, expected] of degrees.entries()) {
      expect(Math.abs(found[i] - Angle.degreesToRadians(expected))).toBeLessThan(1e-7);
    }
  });

  test("both angles of an ellipse that meets the circle lead to the same point, however large it is", () => {
    for (let i = 0; i < 3000; i++) {
      // Through a point of the circle
      const size = Math.abs(random.signed(1e-6, 1e6));
      const [turn, phi, theta] = [0, 1, 2].map(() => random.between(-3, 3));
      const [ux, uy] = [size * Math.cos(turn), size * Math.sin(turn)];
      const flatness = random.between(-1, 1);
      // The second axis is perpendicular to the first and `flatness` times as long; a negative
      // value reverses the direction around the ellipse.
      const [vx, vy] = [-uy * flatness, ux * flatness];
      // Chooses the centre so that the ellipse at angle phi coincides with the circle at angle
      // theta. One meeting point is thus known in advance.
      const cx = Math.cos(theta) - ux * Math.cos(phi) - vx * Math.sin(phi);
      const cy = Math.sin(theta) - uy * Math.cos(phi) - vy * Math.sin(phi);
      // Homogeneous coordinates are divided by their weight, so a common factor, even a negative
      // one, must not change the ellipse.
      const weight = random.signed(0.1, 10);
      const ellipse: number[] = [];
      const circle: number[] = [];
      TrigPolynomial.solveUnitCircleHomogeneousEllipseIntersection(
        ...([cx * weight, cy * weight, weight, ux * weight, uy * weight, 0] as const),
        ...([vx * weight, vy * weight, 0] as const),
        ellipse,
        circle,
      );
      // Entries with the same index in both lists describe the same meeting point.
      expect(circle.length).toBe(ellipse.length);
      let closest = Number.POSITIVE_INFINITY;
      for (const [k, radians] of ellipse.entries()) {
        const x = cx + ux * Math.cos(radians) + vx * Math.sin(radians);
        const y = cy + uy * Math.cos(radians) + vy * Math.sin(radians);
        const apart = Math.hypot(x - Math.cos(circle[k]), y - Math.sin(circle[k]));
        expect(apart, `size ${size}, flatness ${flatness}`).toBeLessThan(1e-13 * (10 + size));
        // Without any solution this stays infinite and the check after the loop fails. That check
        // is looser than the one above: where the curves nearly touch, the position along them is
        // far less certain than the distance between them.
        closest = Math.min(closest, Math.hypot(x - Math.cos(theta), y - Math.sin(theta)));
      }
      expect(closest, `size ${size}, flatness ${flatness}`).toBeLessThan(1e-5);
    }
  });
});

describe("lines and the unit circle", () => {
  // The first row is 0.5 - sin(angle) = 0, hence 30° and 150°. With 2.1 the sine would have to be
  // 1.05.
  test.each([
    ["crosses", 0.5, 0, -1, [30, 150]],
    ["of any scale", 0.5e-9, 0, -1e-9, [30, 150]],
    ["touches", 2, 0, -2, [90]],
    ["touches but for rounding", 2 + 1e-13, 0, -2, [90]],
    ["misses", 2.1, 0, -2, []],
    ["is no line", 0, 0, 0, []],
    ["not a number", Number.NaN, 1, 0, []],
  ])("%s", (_, alpha, beta, gamma, degrees) => {
    const [cosines, sines, radians] = [0, 1, 2].map(() => new GrowableFloat64Array());
    AnalyticRoots.appendImplicitLineUnitCircleIntersections(alpha, beta, gamma, cosines, sines, radians);
    // Sorts the angles alone, so from here on they no longer correspond by index to the cosines
    // and sines.
    radians.sort();
    expect([radians.length, cosines.length, sines.length]).toEqual(Array(3).fill(degrees.length));
    for (const [i, expected] of degrees.entries()) {
      expect(Angle.radiansToDegrees(radians.atUncheckedIndex(i))).toBeCloseTo(expected, 10);
    }
  });
});

test("the range of a sine wave over a sweep holds its extremes only where they are in the sweep", () => {
  const wave = new SineCosinePolynomial(0, 0, 0);
  const range = Range1d.createNull();
  for (let i = 0; i < 500; i++) {
    wave.set(random.between(-5, 5), random.between(-5, 5), random.between(-5, 5));
    const start = random.between(-7, 7);
    // The end may lie before the start, and a sweep can slightly exceed a full turn, as 2π is
    // about 6.283.
    const sweep = AngleSweep.createStartEndRadians(start, start + random.between(-6.3, 6.3));
    wave.rangeInSweep(sweep, range);
    const expected = Range1d.createNull();
    // Samples are at most 0.0063 apart and the amplitude is at most 7.1, so an extreme is missed
    // by no more than 7.1 * 0.00315² / 2, about 3.5e-5.
    for (let k = 0; k <= 1000; k++) {
      const radians = sweep.fractionToRadians(k / 1000);
      expected.extendX(wave.a + wave.u * Math.cos(radians) + wave.v * Math.sin(radians));
    }
    // The samples miss an extreme by no more than this.
    expect(Math.abs(range.low - expected.low)).toBeLessThan(1e-4);
    expect(Math.abs(range.high - expected.high)).toBeLessThan(1e-4);
    // The range may reach beyond the samples but must not leave one out, except by rounding.
    expect(range.low <= expected.low + 1e-14 && range.high >= expected.high - 1e-14).toBe(true);
  }
});
