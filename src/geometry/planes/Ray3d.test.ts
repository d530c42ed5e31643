/*
 * Checks rays in space against boxes, points, planes and transforms. Fractions count multiples of
 * the direction, so its length matters for them but not for distances. Rays without a direction
 * recur among the cases, because each operation needs a defined answer for them. Several tests
 * also pass an object to be filled, or reuse the ray itself as the result.
 */
import { describe, expect, test } from "vitest";
import { Geometry } from "#geometry/foundation/Geometry.ts";
import { Point3d } from "#geometry/foundation/Point3d.ts";
import { Range3d } from "#geometry/foundation/Range3d.ts";
import { Transform } from "#geometry/matrices/Transform.ts";
import { seededRandom } from "#geometry/testing/seededRandom.ts";
import { Plane3dByOriginAndUnitNormal } from "./Plane3dByOriginAndUnitNormal.ts";
import { Ray3d } from "./Ray3d.ts";

const ray = (...numbers: [number, number, number, number, number, number]) => Ray3d.createXYZUVW(...numbers);
const box = Range3d.create(Point3d.create(1, -1, -1), Point3d.create(3, 1, 1));
const limit = Geometry.largeCoordinateResult;

// Fractions may be negative, as the line extends behind its origin too. Doubling the direction
// halves them, and faces belong to the box. A ray that goes nowhere has no bound inside the box,
// so it gets the full limits.
test.each([
  ["through it", ray(0, 0, 0, 1, 0, 0), box, [1, 3]],
  ["in longer steps", ray(0, 0, 0, 2, 0, 0), box, [0.5, 1.5]],
  ["away from it", ray(0, 0, 0, -1, 0, 0), box, [-3, -1]],
  ["along a face", ray(0, 1, 0, 1, 0, 0), box, [1, 3]],
  ["past it", ray(0, 2, 0, 1, 0, 0), box, undefined],
  ["nowhere, inside", ray(2, 0, 0, 0, 0, 0), box, [-limit, limit]],
  ["nowhere, outside", ray(0, 0, 0, 0, 0, 0), box, undefined],
  ["through nothing", ray(0, 0, 0, 1, 0, 0), Range3d.createNull(), undefined],
])("intersection with a box: %s", (_, line, range, expected) => {
  const { low, high, isNull } = line.intersectionWithRange3d(range);
  expect(isNull ? undefined : [low, high]).toEqual(expected);
});

describe("distance", () => {
  test("stays exact far from the origin of the ray", () => {
    const random = seededRandom(1);
    for (let i = 0; i < 200; i++) {
      const line = ray(1, 2, 3, random.signed(1e-3, 1e3), random.signed(1e-3, 1e3), random.signed(1e-3, 1e3));
      const across = line.direction.unitPerpendicularXY();
      // Dividing by the magnitude puts the foot 1e6 away from the origin, however long the
      // direction is.
      const foot = line.fractionToPoint(1e6 / line.direction.magnitude());
      const target = foot.plusScaled(across, 0.25);
      // Subtracting squared lengths would fail here: doubles near 1e12 are about 1.2e-4 apart, far
      // too coarse to recover 0.25 squared to this tolerance.
      expect(line.distance(target)).toBeCloseTo(0.25, 8);
      expect(line.projectPointToRay(target).distance(foot)).toBeLessThan(1e-8);
      expect(line.perpendicularPartOfVectorToTarget(target).distance(across.scale(0.25))).toBeLessThan(1e-8);
    }
  });

  test("without a direction is that to the origin", () => {
    // The offset to the target is (3, 4, 0), hence the distance 5.
    const spot = ray(1, 0, 0, 0, 0, 0);
    expect(spot.distance(Point3d.create(4, 4, 0))).toBe(5);
    expect(spot.pointToFraction(Point3d.create(4, 4, 0))).toBe(0);
  });
});

// Neither the starting point nor the length or sense of the direction counts, only the line
// covered. A ray without direction matches no line, even when its origin lies on it.
test.each([
  [ray(5, 0, 0, -2, 0, 0), true],
  [ray(0, 1, 0, 1, 0, 0), false],
  [ray(0, 0, 0, 1, 1e-3, 0), false],
  [ray(0, 0, 0, 0, 0, 0), false],
])("%j lies on the x axis: %s", (other, expected) => {
  expect(Ray3d.createXAxis().isAlmostEqualPointSet(other)).toBe(expected);
  // The comparison must give the same answer with the two rays swapped.
  expect(other.isAlmostEqualPointSet(Ray3d.createXAxis())).toBe(expected);
});

test("a weighted point with its derivative", () => {
  // The point is (2, 4, 6) / 2. By the quotient rule the x derivative is (0 - 1 * 1) / 2 = -0.5.
  const real = Ray3d.createWeightedDerivative([2, 4, 6, 2], [0, 0, 0, 1]);
  expect(real?.isAlmostEqual(ray(1, 2, 3, -0.5, -1, -1.5))).toBe(true);
  expect(Ray3d.createWeightedDerivative([2, 4, 6, 0], [0, 0, 0, 1])).toBeUndefined();
});

test("interpolation is exact at both ends", () => {
  const start = Point3d.create(0.1, 0.2, 0.3);
  const end = Point3d.create(1e7 / 3, -1, 7);
  expect(Ray3d.interpolatePointAndTangent(start, 0, end, 2).origin.isExactEqual(start)).toBe(true);
  // Computing start + 1 * (end - start) can miss the end by a rounding error, so the comparison is
  // exact.
  expect(Ray3d.interpolatePointAndTangent(start, 1, end, 2).origin.isExactEqual(end)).toBe(true);
});

test("meets a plane unless parallel to it", () => {
  const plane = Plane3dByOriginAndUnitNormal.createXYPlane();
  const spot = Point3d.create(9, 9, 9);
  // Five steps down from z = 5 reach the plane, and `spot` receives that point.
  expect(ray(1, 2, 5, 0, 0, -1).intersectionWithPlane(plane, spot)).toBe(5);
  expect(spot.toArray()).toEqual([1, 2, 0]);
  expect(ray(0, 0, 5, 1, 0, 0).intersectionWithPlane(plane)).toBeUndefined();
});

test("goes through a transform and back", () => {
  const transform = Transform.createRowValues(1, 2, 3, 10, 0, 4, 5, 20, 1, 0, 6, 30);
  const line = ray(1, 2, 3, 4, 5, 6);
  const moved = line.clone();
  moved.transformInPlace(transform);
  // `moved` is both the source and the result, so the inverse must not read coordinates it has
  // already overwritten.
  expect(moved.cloneInverseTransformed(transform, moved)?.isAlmostEqual(line)).toBe(true);
  // Scaling by 0 collapses space to one point, which no inverse can undo.
  const flat = Transform.createScaleAboutPoint(line.origin, 0);
  expect(line.cloneInverseTransformed(flat)).toBeUndefined();
});

test.each([
  ["a direction and a weight", ray(0, 0, 0, 0, 3, 4), 7, true],
  ["no weight", ray(0, 0, 0, 0, 3, 4), 0, false],
  ["no direction", ray(0, 0, 0, 0, 0, 0), 7, false],
])("normal with weight from %s", (_, normal, weight, expected) => {
  expect(normal.tryNormalizeInPlaceWithAreaWeight(weight)).toBe(expected);
  // A refusal clears the weight and the direction, even where (0, 3, 4) could have been
  // normalized.
  expect(normal.a).toBe(expected ? weight : 0);
  expect(normal.direction.magnitude()).toBeCloseTo(expected ? 1 : 0, 15);
});
