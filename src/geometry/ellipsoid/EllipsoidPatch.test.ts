/*
 * Compares a patch's box with one around a grid of points sampled from the patch, and checks that
 * a height lifts a point along the normal.
 */
import { expect, test } from "vitest";
import { AngleSweep } from "#geometry/foundation/AngleSweep.ts";
import { Point3d } from "#geometry/foundation/Point3d.ts";
import { Range3d } from "#geometry/foundation/Range3d.ts";
import { Matrix3d } from "#geometry/matrices/Matrix3d.ts";
import { Transform } from "#geometry/matrices/Transform.ts";
import { seededRandom } from "#geometry/testing/seededRandom.ts";
import { Ellipsoid } from "./Ellipsoid.ts";
import { EllipsoidPatch } from "./EllipsoidPatch.ts";

test("the range is the smallest around the patch", () => {
  const random = seededRandom(1);
  for (let i = 0; i < 50; i++) {
    const matrix = Matrix3d.fromJSON(Array.from({ length: 9 }, () => random.between(-1, 1)));
    const ellipsoid = Ellipsoid.create(Transform.createOriginAndMatrix(Point3d.create(3, 4, 5), matrix));
    // The longitudes may run either way and cover more than a full circle, up to 8 radians.
    const longitudes = AngleSweep.createStartEndRadians(random.between(-4, 4), random.between(-4, 4));
    const latitudes = AngleSweep.createStartEndRadians(random.between(-1.57, 0), random.between(-1, 1.57));
    const patch = EllipsoidPatch.createCapture(ellipsoid, longitudes, latitudes);
    const samples = Range3d.createNull();
    for (let u = 0; u <= 60; u++) {
      for (let v = 0; v <= 60; v++) {
        const ray = patch.anglesToUnitNormalRay(patch.uvFractionToAngles(u / 60, v / 60));
        if (ray) samples.extendPoint(ray.origin);
      }
    }
    const range = patch.range();
    // The grid can miss an extreme by half a step, at most 8 / 60 / 2 ≈ 0.067 radians, which costs
    // about 0.067² / 2 ≈ 0.002 of the size.
    expect(range.low.distance(samples.low)).toBeLessThan(0.01);
    expect(range.high.distance(samples.high)).toBeLessThan(0.01);
    // Room for rounding: the box must hold all samples, while the limits above keep it from being
    // larger than needed.
    range.expandInPlace(1e-12);
    expect(range.containsPoint(samples.low) && range.containsPoint(samples.high)).toBe(true);
  }
});

test("a height is measured along the normal", () => {
  const ellipsoid = Ellipsoid.create(Matrix3d.createScale(3, 3, 2));
  const quadrant = AngleSweep.createStartEndRadians(0, Math.PI / 2);
  const patch = EllipsoidPatch.createCapture(ellipsoid, quadrant, quadrant);
  const angles = patch.uvFractionToAngles(0.5, 0.25, 7);
  const ray = patch.anglesToUnitNormalRay(angles);
  const surface = ellipsoid.radiansToPoint(angles.longitudeRadians, angles.latitudeRadians);
  // The ray starts 7 above the surface with a unit direction, so −7 leads back to it.
  expect(ray?.fractionToPoint(-7).distance(surface)).toBeLessThan(1e-14);
});
