/*
 * Checks homogeneous points, planes and quaternions, which share one class of four numbers, so
 * each group of tests reads x, y, z and w in its own way. Expected values come from small
 * hand-worked cases or from a second route to the same result, such as finite differences or the
 * same plane with a unit normal. Tolerances differ with the rounding that each route brings in.
 */
import { describe, expect, test } from "vitest";
import { Plane3dByOriginAndUnitNormal } from "#geometry/planes/Plane3dByOriginAndUnitNormal.ts";
import { Ray3d } from "#geometry/planes/Ray3d.ts";
import { seededRandom } from "#geometry/testing/seededRandom.ts";
import { Point2d } from "./Point2d.ts";
import { Point3d, Vector3d } from "./Point3d.ts";
import { Point4d } from "./Point4d.ts";

const weighted = (...xyzw: [number, number, number, number]) => new Point4d(...xyzw);

test.each([
  [[], [0, 0, 0, 1]],
  [
    [1, 2],
    [1, 2, 0, 1],
  ],
  [{ x: 1, y: 2, w: 0 }, [1, 2, 0, 0]],
  [Point2d.create(1, 2), [1, 2, 0, 1]],
  [weighted(1, 2, 3, 4), [1, 2, 3, 4]],
])("from %j", (source, expected) => {
  expect(Point4d.createFromPoint(source).toJSON()).toEqual(expected);
});

describe("as a homogeneous point", () => {
  test("stands for a point, or without a weight for a direction", () => {
    // The weight divides the coordinates: (2, 4, 6) / 2 = (1, 2, 3).
    expect(weighted(2, 4, 6, 2).realPoint()?.toArray()).toEqual([1, 2, 3]);
    expect(weighted(2, 4, 6, 0).realPoint()).toBeUndefined();
    expect(weighted(2, 4, 6, 0).realPointDefault000().toArray()).toEqual([0, 0, 0]);
    expect(weighted(2, 4, 6, 0).realPointOrVector()).toEqual(Vector3d.create(2, 4, 6));
    // (6, 8, 0, 2) stands for (3, 4, 0), so the distance from the origin is 5 and not 10.
    expect(weighted(0, 0, 0, 1).realDistanceXY(weighted(6, 8, 0, 2))).toBe(5);
    // A weight this close to 0 counts as none, so there is no distance instead of a huge one.
    expect(weighted(0, 0, 0, 1).realDistanceXY(weighted(6, 8, 0, 1e-12))).toBeUndefined();
  });

  test("has the derivatives of the point that it stands for", () => {
    // X(t) = (1 + t², 2 t, 3) over w(t) = 2 + t, at t = 1.
    const at = (t: number) => weighted(1 + t * t, 2 * t, 3, 2 + t).realPointDefault000();
    const step = 1e-4;
    const slope = at(1 + step)
      .minus(at(1 - step))
      .toArray()
      .map((d) => d / (2 * step));
    // Dividing by step² = 1e-8 magnifies rounding errors far more than the slope's division by
    // 2e-4, so the second derivative is compared to one digit fewer.
    const bend = [0, 1, 2].map((k) => (at(1 + step).at(k) - 2 * at(1).at(k) + at(1 - step).at(k)) / (step * step));
    // Value, then derivative, of (1 + t², 2 t, 3, 2 + t) at t = 1. The quotient rule gives (2 · 3
    // - 1 · 2) / 9 = 4/9 for the x direction.
    const ray = Point4d.createRealDerivativeRay3dDefault000(2, 2, 3, 3, 2, 2, 0, 1);
    const plane = Point4d.createRealDerivativePlane3dByOriginAndVectorsDefault000(2, 2, 3, 3, 2, 2, 0, 1, 2, 0, 0, 0);
    expect(ray.origin.distance(at(1))).toBeLessThan(1e-15);
    for (let k = 0; k < 3; k++) {
      expect(ray.direction.at(k)).toBeCloseTo(slope[k], 7);
      expect(plane.vectorU.at(k)).toBeCloseTo(slope[k], 7);
      expect(plane.vectorV.at(k)).toBeCloseTo(bend[k], 6);
    }
  });
});

describe("as a plane", () => {
  test("passes through the three points that it is made from", () => {
    const random = seededRandom(1);
    for (let i = 0; i < 100; i++) {
      const number = () => random.between(-10, 10);
      const points = [0, 1, 2].map(() => weighted(number(), number(), number(), random.between(1, 2)));
      const plane = Point4d.perpendicularPoint4dPlane(points[0], points[1], points[2]);
      // The plane's coefficients are determinants that grow with the coordinates, so the product
      // is divided by their length to make the tolerance relative.
      for (const point of points) expect(plane.dotProduct(point) / plane.magnitudeXYZW()).toBeCloseTo(0, 11);
      const upright = Point4d.createPlanePointPointZ(points[0], points[1]);
      // (0, 0, 1, 0) is the z direction; a zero product with it means that the plane is vertical.
      for (const point of [points[0], points[1], weighted(0, 0, 1, 0)]) {
        expect(upright.dotProduct(point)).toBeCloseTo(0, 11);
      }
    }
  });

  test("takes points to their feet", () => {
    // The plane is z = 5. The altitude of (1, 2, 3) is 2 · 3 - 10 = -4, divided by the squared
    // normal 4 that makes a step of 1 along (0, 0, 2).
    expect(weighted(0, 0, 2, -10).projectXYZToPlane(1, 2, 3).toArray()).toEqual([1, 2, 5]);
    expect(weighted(0, 0, 0, 1).projectXYZToPlane(1, 2, 3).toArray()).toEqual([1, 2, 3]);
    const plane = weighted(0, 0, 2, -4).toPlane3dByOriginAndUnitNormal();
    expect(plane?.getOriginRef().isAlmostEqual(Point3d.create(0, 0, 2))).toBe(true);
    expect(weighted(0, 0, 0, 1).toPlane3dByOriginAndUnitNormal()).toBeUndefined();
  });

  test("meets rays where the same plane with a unit normal does", () => {
    const plane = weighted(1, 2, 2, -9);
    const ray = Ray3d.createXYZUVW(1, -1, 2, 3, 0, 1);
    // The XY plane satisfies the type but can't hide a failed conversion: the ray meets it at -2,
    // not at 1.2.
    const unitPlane = Plane3dByOriginAndUnitNormal.createFrom(plane) ?? Plane3dByOriginAndUnitNormal.createXYPlane();
    expect(ray.intersectionWithPlane(plane)).toBeCloseTo(ray.intersectionWithPlane(unitPlane) ?? Number.NaN, 14);
  });
});

test("quaternions turn evenly and the shorter way", () => {
  const start = weighted(0, 0, 0, 1);
  // The first end is a right angle away and takes the trigonometric path except at 0.5; the
  // second, with a cosine above 0.9995, takes the normalized blend.
  const ends = [weighted(0, 0, 1, 0), weighted(0, 0, Math.sin(0.01), Math.cos(0.01))];
  for (const end of ends) {
    const whole = start.radiansToPoint4dXYZW(end) ?? 0;
    for (const fraction of [0.25, 0.5, 0.9]) {
      const between = Point4d.interpolateQuaternions(start, fraction, end.negate());
      const part = start.radiansToPoint4dXYZW(between) ?? 0;
      // A quaternion and its negative are the same rotation, so an angle near π counts as its
      // supplement.
      expect(Math.min(part, Math.PI - part)).toBeCloseTo(fraction * whole, 6);
      expect(between.magnitudeXYZW()).toBeCloseTo(1, 14);
    }
  }
  // Opposite quaternions would cancel to zero at the middle if the negative dot product didn't
  // flip one of them.
  expect(Point4d.interpolateQuaternions(start, 0.5, start.negate()).toJSON()).toEqual([0, 0, 0, 1]);
});
