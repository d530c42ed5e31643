/*
 * Checks ellipsoids against properties that define the right answer, mostly on seeded random
 * shapes, instead of stored results. Shared helpers make shapes and angles, and measure how far a
 * point is off the surface by taking it back to the unit sphere. Fixed shapes cover exact values,
 * planetary sizes and a matrix without inverse. The projection and outline cases rely on the
 * normals that the first group checks. Clipping runs on the unit sphere alone, where the fractions
 * can be worked out by hand.
 */
import { describe, expect, test } from "vitest";
import { Angle } from "#geometry/foundation/Angle.ts";
import { AngleSweep } from "#geometry/foundation/AngleSweep.ts";
import { Point3d, Vector3d } from "#geometry/foundation/Point3d.ts";
import { Point4d } from "#geometry/foundation/Point4d.ts";
import { Matrix3d } from "#geometry/matrices/Matrix3d.ts";
import { Transform } from "#geometry/matrices/Transform.ts";
import { Plane3dByOriginAndUnitNormal } from "#geometry/planes/Plane3dByOriginAndUnitNormal.ts";
import { type SeededRandom, seededRandom } from "#geometry/testing/seededRandom.ts";
import { Ellipsoid } from "./Ellipsoid.ts";

const point = (x: number, y: number, z: number) => Point3d.create(x, y, z);
const sphere = Ellipsoid.create();
const earth = Ellipsoid.createCenterMatrixRadii(point(1e5, -2e6, 3e6), undefined, 6378137, 6378137, 6356752.314);
const flat = Ellipsoid.create(Matrix3d.createScale(1, 1, 0));

/** Skewed, mirrored at times, somewhere near the origin. */
function randomEllipsoid(random: SeededRandom): Ellipsoid {
  const entry = () => random.between(-1, 1);
  // Never singular: with a last entry s of size 1 or more, one part of the determinant has at
  // least the size 1 · (3|s| − 1) ≥ 2|s|, and the other at most |s|. So its sign is that of s, and
  // a negative s mirrors.
  const matrix = Matrix3d.createRowValues(
    2 + entry(),
    entry(),
    0,
    entry(),
    3,
    entry(),
    0,
    entry(),
    random.signed(1, 5),
  );
  return Ellipsoid.create(Transform.createOriginAndMatrix(point(entry(), entry(), entry()), matrix));
}

function randomAngles(random: SeededRandom) {
  // Both ranges stop short of ±π and ±π/2, so that angles found again by arctangent can be
  // compared directly: no jump by 2π, and no pole where the longitude is lost.
  return { longitudeRadians: random.between(-3.1, 3.1), latitudeRadians: random.between(-1.5, 1.5) };
}

function pointAt(ellipsoid: Ellipsoid, angles: { longitudeRadians: number; latitudeRadians: number }): Point3d {
  return ellipsoid.radiansToPoint(angles.longitudeRadians, angles.latitudeRadians);
}

/** 0 on the surface, negative inside; about the distance in sizes of the ellipsoid. */
function depth(ellipsoid: Ellipsoid, target: Point3d): number {
  // Without an inverse the result is NaN, which fails the comparisons instead of passing for 0. On
  // the unit sphere (0, 0, 3) gives 2 and the center gives −1.
  return (ellipsoid.transformRef.multiplyInversePoint3d(target)?.magnitude() ?? Number.NaN) - 1;
}

describe("surface normals", () => {
  test("are perpendicular to the surface, point outwards, and lead back to their angles", () => {
    const random = seededRandom(1);
    for (let i = 0; i < 300; i++) {
      const ellipsoid = i % 10 === 0 ? earth : randomEllipsoid(random);
      const angles = randomAngles(random);
      const { longitudeRadians: theta, latitudeRadians: phi } = angles;
      const ray = ellipsoid.radiansToUnitNormalRay(theta, phi);
      if (!ray) throw new Error("no normal");
      const size = ellipsoid.transformRef.matrix.maxAbs();
      expect(ray.direction.magnitude()).toBeCloseTo(1, 12);
      expect(depth(ellipsoid, ray.origin)).toBeCloseTo(0, 12);
      expect(depth(ellipsoid, ray.fractionToPoint(0.01 * size))).toBeGreaterThan(0);
      const step = 1e-5;
      for (const near of [ellipsoid.radiansToPoint(theta + step, phi), ellipsoid.radiansToPoint(theta, phi + step)]) {
        // A step along the surface leaves the tangent plane only by about its square, so after
        // division by the step something near 1e-5 remains, while a tilted normal would leave its
        // tilt.
        expect(ray.dotProductToPoint(near) / size / step).toBeCloseTo(0, 3);
      }
      // The square makes the factor positive, since a negative one would lead to the opposite
      // position; the length itself must not matter.
      const back = ellipsoid.surfaceNormalToAngles(ray.direction.scale(random.signed(1e-3, 1e3) ** 2));
      expect(back.longitudeRadians).toBeCloseTo(theta, 10);
      expect(back.latitudeRadians).toBeCloseTo(phi, 10);
    }
  });

  test("carry angles from one ellipsoid to another", () => {
    // Geographic latitude 45° of the earth
    const angles = earth.otherEllipsoidAnglesToThisEllipsoidAngles(undefined, {
      longitudeRadians: 1,
      latitudeRadians: Math.PI / 4,
    });
    expect(angles?.longitudeRadians).toBeCloseTo(1, 12);
    // The transposed matrix takes the normal (cos φ, sin φ) to (6378137 cos φ, 6356752.314 sin φ),
    // so at 45° the tangent is the ratio of the radii.
    expect(Math.tan(angles?.latitudeRadians ?? 0)).toBeCloseTo(6356752.314 / 6378137, 12);
    const back = angles && sphere.otherEllipsoidAnglesToThisEllipsoidAngles(earth, angles);
    expect(back?.latitudeRadians).toBeCloseTo(Math.PI / 4, 12);
    expect(
      sphere.otherEllipsoidAnglesToThisEllipsoidAngles(flat, { longitudeRadians: 0, latitudeRadians: 0 }),
    ).toBeUndefined();
  });
});

describe("the closest position to a point", () => {
  test("is below it, along the normal, however high or deep that is", () => {
    const random = seededRandom(2);
    for (let i = 0; i < 500; i++) {
      const isEarth = i % 2 === 0;
      const ellipsoid = isEarth ? earth : randomEllipsoid(random);
      const angles = randomAngles(random);
      const ray = ellipsoid.radiansToUnitNormalRay(angles.longitudeRadians, angles.latitudeRadians);
      // Not deeper than the surface is curved: there another position is closer.
      const height = isEarth ? random.between(-1e6, 1e8) : random.between(-0.05, 100);
      const found = ray && ellipsoid.projectPointToSurface(ray.fractionToPoint(height));
      const distance = found && pointAt(ellipsoid, found).distance(ray.origin);
      // Coordinates up to 1e8 leave a double only about 1e-8 of resolution, hence the wider limit
      // for the large shape.
      expect(distance).toBeLessThan(isEarth ? 1e-6 : 1e-11);
    }
  });

  test("is closer than all others also deep inside", () => {
    const random = seededRandom(7);
    for (let i = 0; i < 100; i++) {
      const ellipsoid = randomEllipsoid(random);
      // In a plane of symmetry, at times on an axis, two positions can be equally close.
      const [x, y, z] = [0, 1, 2].map((axis) => (axis <= i % 3 ? random.between(-1, 1) : 0));
      const target = ellipsoid.transformRef.multiplyXYZ(x, y, z);
      const found = ellipsoid.projectPointToSurface(target);
      const others = Array.from({ length: 300 }, () => pointAt(ellipsoid, randomAngles(random)).distance(target));
      expect(found && pointAt(ellipsoid, found).distance(target)).toBeLessThan(Math.min(...others));
    }
  });

  test.each([
    ["the middle of a sphere", sphere, point(0, 0, 0), 1],
    ["the middle of the earth", earth, point(1e5, -2e6, 3e6), 6356752.314],
    ["the pole", sphere, point(0, 0, 1), 0],
  ])("exists for %s", (_, ellipsoid, target, distance) => {
    const angles = ellipsoid.projectPointToSurface(target);
    // Only the distance is compared, because from the middle of a sphere all positions are equally
    // right. From the middle of the earth it is the shortest half axis.
    expect(angles && pointAt(ellipsoid, angles).distance(target)).toBeCloseTo(distance, 3);
  });

  test("does not exist for no point", () => {
    expect(sphere.projectPointToSurface(point(Number.NaN, 0, 0))).toBeUndefined();
  });
});

describe("arcs on the surface", () => {
  const fractions = [0, 0.3, 0.7, 1];

  test("by a plane are in both", () => {
    const random = seededRandom(3);
    for (let i = 0; i < 200; i++) {
      const ellipsoid = randomEllipsoid(random);
      // At most √(0.5² + 0.5²) ≈ 0.71 from the center of the unit sphere, so whatever its
      // direction the plane cuts the ellipsoid.
      const inside = ellipsoid.transformRef.multiplyXYZ(random.between(-0.5, 0.5), random.between(-0.5, 0.5), 0);
      const normal = Vector3d.create(random.next(), random.next(), random.next());
      const plane = Plane3dByOriginAndUnitNormal.create(inside, normal);
      const arc = plane && ellipsoid.createPlaneSection(plane);
      expect(arc?.sweep.isFullCircle).toBe(true);
      for (const fraction of fractions) {
        // Without an arc, (9, 9, 9) makes the check fail: x on a random ellipsoid stays within
        // √(3² + 1²) + 1, about 4.2.
        const target = arc ? arc.fractionToPoint(fraction) : point(9, 9, 9);
        expect(depth(ellipsoid, target)).toBeCloseTo(0, 12);
        expect(plane?.altitude(target)).toBeCloseTo(0, 12);
      }
    }
  });

  // Radius 0.8 is √(1 − 0.6²). At height 1 the root would be of 0 and at −2 of −3, and neither
  // counts as a section.
  test.each([
    ["0.6 above the center", sphere, 0.6, 0.8],
    ["that touches", sphere, 1, undefined],
    ["that misses", sphere, -2, undefined],
    ["of something flat", flat, 0, undefined],
  ])("by a plane %s", (_, ellipsoid, z, radius) => {
    const plane = Plane3dByOriginAndUnitNormal.create(point(5, 6, z), Vector3d.unitZ());
    const arc = plane && ellipsoid.createPlaneSection(plane);
    expect(arc?.vector0.magnitude()).toBe(radius);
    expect(arc?.center.toArray()).toEqual(radius && [0, 0, z]);
  });

  test("in outline are where the eye's rays touch", () => {
    const random = seededRandom(4);
    for (let i = 0; i < 200; i++) {
      const ellipsoid = randomEllipsoid(random);
      const weight = i % 2;
      // With weight 1 this is a point, at least 20 away on each axis and so outside; with weight 0
      // it is a direction of view.
      const eye = Point4d.create(random.signed(20, 100), random.signed(20, 100), random.signed(20, 100), weight);
      const arc = ellipsoid.silhouetteArc(eye);
      for (const fraction of fractions) {
        const target = arc ? arc.fractionToPoint(fraction) : point(9, 9, 9);
        expect(depth(ellipsoid, target)).toBeCloseTo(0, 12);
        const angles = ellipsoid.projectPointToSurface(target) ?? { longitudeRadians: 0, latitudeRadians: 0 };
        const normal = ellipsoid.radiansToUnitNormalRay(angles.longitudeRadians, angles.latitudeRadians);
        // From the surface to the eye, or with weight 0 the direction itself, as the target then
        // drops out.
        const view = Vector3d.create(eye.x - weight * target.x, eye.y - weight * target.y, eye.z - weight * target.z);
        expect(normal?.direction.dotProduct(view)).toBeCloseTo(0, 9);
      }
    }
  });

  // On the unit sphere the outline lies in the plane of points p with eye · p = 1. An eye at
  // height 0.5 gives a plane at height 2, which misses; one at height 1 only touches; the center
  // gives no plane at all.
  test.each([
    ["inside", sphere, Point4d.create(0, 0, 0.5, 1)],
    ["on the surface", sphere, Point4d.create(0, 0, 1, 1)],
    ["in the center", sphere, Point4d.create(0, 0, 0, 1)],
    ["before something flat", flat, Point4d.create(0, 0, 5, 1)],
  ])("in outline need an eye outside: %s", (_, ellipsoid, eye) => {
    expect(ellipsoid.silhouetteArc(eye)).toBeUndefined();
  });

  test("of constant longitude and latitude go through the angles of their sweep", () => {
    const random = seededRandom(5);
    const ellipsoid = randomEllipsoid(random);
    // Runs backwards, so the fractions must follow its direction: 0.3 is at 0.5 − 0.3 · 1.2 =
    // 0.14.
    const sweep = AngleSweep.createStartEndRadians(0.5, -0.7);
    const fixed = Angle.createRadians(0.4);
    const meridian = ellipsoid.constantLongitudeArc(fixed, sweep);
    const parallel = ellipsoid.constantLatitudeArc(sweep, fixed);
    for (const fraction of fractions) {
      const radians = sweep.fractionToRadians(fraction);
      expect(meridian?.fractionToPoint(fraction).distance(ellipsoid.radiansToPoint(0.4, radians))).toBeLessThan(1e-14);
      expect(parallel?.fractionToPoint(fraction).distance(ellipsoid.radiansToPoint(radians, 0.4))).toBeLessThan(1e-14);
    }
    const empty = AngleSweep.createStartEndRadians(1, 1);
    expect(ellipsoid.constantLongitudeArc(fixed, empty)).toBeUndefined();
    expect(ellipsoid.constantLatitudeArc(empty, fixed)).toBeUndefined();
    expect(ellipsoid.constantLatitudeArc(sweep, Angle.createDegrees(-90))).toBeUndefined();
  });

  test("from one position to another take the short way in the plane of a normal", () => {
    const random = seededRandom(6);
    for (let i = 0; i < 300; i++) {
      const ellipsoid = i % 2 ? earth : randomEllipsoid(random);
      const a = randomAngles(random);
      const distance = random.signed(1e-7, 1);
      // May go past π or over a pole, as from 1.5 to 1.83. That still names one point, because the
      // angles are only used through sines and cosines.
      const b = { longitudeRadians: a.longitudeRadians + distance, latitudeRadians: a.latitudeRadians - distance / 3 };
      const arc = ellipsoid.sectionArcInPlaneOfInterpolatedNormal(a, 0, b);
      if (!arc) throw new Error("no arc");
      const size = ellipsoid.transformRef.matrix.maxAbs();
      expect(arc.fractionToPoint(0).distance(pointAt(ellipsoid, a)) / size).toBeLessThan(1e-14);
      expect(arc.fractionToPoint(1).distance(pointAt(ellipsoid, b)) / size).toBeLessThan(1e-14);
      expect(depth(ellipsoid, arc.fractionToPoint(0.5))).toBeCloseTo(0, 12);
      expect(arc.sweep.sweepDegrees).toBeLessThanOrEqual(180);
      const normal = ellipsoid.radiansToUnitNormalRay(a.longitudeRadians, a.latitudeRadians)?.direction;
      // The two vectors need not be perpendicular, but their cross product is still across the
      // plane of the arc. Fraction 0 above put the normal at `a` into that plane.
      const acrossArc = arc.vector0.unitCrossProduct(arc.vector90);
      expect(normal && acrossArc?.dotProduct(normal)).toBeCloseTo(0, 6);
    }
    const here = { longitudeRadians: 1, latitudeRadians: 1 };
    expect(earth.sectionArcInPlaneOfInterpolatedNormal(here, 0.5, here)).toBeUndefined();
    expect(flat.sectionArcInPlaneOfInterpolatedNormal(here, 0.5, randomAngles(random))).toBeUndefined();
  });
});

describe("clipping a segment", () => {
  // Four long, with the sphere from x = −1 to 1, so the surface is crossed at fractions 0.25 and
  // 0.75.
  const [left, right] = [point(-2, 0, 0), point(2, 0, 0)];
  // Limits outside 0 to 1 extend the segment: with x = 0.5 at fraction 1 the surface is at −2 and
  // 2. A limit of 0.2 ends at x = −1.2, before the surface. Without length the division 0 / 0
  // gives NaN, which fails the comparison and counts as a miss.
  test.each([
    ["through the middle", 0, 1, left, right, [0.25, 0.75]],
    ["that ends inside", 0.5, 1, left, right, [0.5, 0.75]],
    ["backwards", 1, 0, left, right, [0.75, 0.25]],
    ["beyond its ends", -9, 9, point(0, 0, 0), point(0.5, 0, 0), [-2, 2]],
    ["before the surface", 0, 0.2, left, right, undefined],
    ["that misses", 0, 1, point(2, 2, 0), point(3, 2, 0), undefined],
    ["that touches", 0, 1, point(-1, 0, 1), point(1, 0, 1), undefined],
    ["without length", 0, 1, point(0, 0, 0), point(0, 0, 0), undefined],
  ])("%s", (_, f0, f1, a, b, expected) => {
    const announced: number[] = [];
    // Collects into one flat list, so a second call would show as extra numbers.
    const isInside = sphere.announceClippedSegmentIntervals(f0, f1, a, b, (...fractions) =>
      announced.push(...fractions),
    );
    expect(isInside).toBe(expected !== undefined);
    expect(announced).toEqual(expected ?? []);
    expect(sphere.announceClippedSegmentIntervals(f0, f1, a, b)).toBe(isInside);
  });
});
