/*
 * Checks that a transformed sphere still contains the images of points on the first sphere, and
 * that its radius is exact when the matrix columns are perpendicular.
 */
import { expect, test } from "vitest";
import { Angle } from "#geometry/foundation/Angle.ts";
import { Matrix3d } from "#geometry/matrices/Matrix3d.ts";
import { Transform } from "#geometry/matrices/Transform.ts";
import { seededRandom } from "#geometry/testing/seededRandom.ts";
import { BoundingSphere } from "./BoundingSphere.ts";
import { Point3d, Vector3d } from "./Point3d.ts";

test("still bounds its points after any transform, and tightly after turns and scales", () => {
  const random = seededRandom(1);
  const direction = () => Vector3d.create(random.signed(1, 9), random.signed(1, 9), random.signed(1, 9));
  const sphere = new BoundingSphere(Point3d.create(1, 2, 3), 5);
  for (let i = 0; i < 100; i++) {
    const transform = Transform.createOriginAndMatrixColumns(direction(), direction(), direction(), direction());
    const image = sphere.transformBy(transform);
    const onSphere = sphere.center.plus(direction().scaleToLength(5) ?? Vector3d.unitX());
    expect(transform.multiplyPoint3d(onSphere).distance(image.center)).toBeLessThanOrEqual(image.radius);
  }
  const turn = Matrix3d.createRotationAroundVector(direction(), Angle.createDegrees(50)) ?? Matrix3d.identity;
  // Columns of lengths 1, 3 and 2 stay perpendicular after the turn, so the largest stretch is √9
  // = 3 and the radius 5 · 3 = 15. The sphere is also its own result, so its old radius has to be
  // read before the new one is stored.
  const image = sphere.transformBy(Transform.createOriginAndMatrix(undefined, turn.scaleColumns(1, -3, 2)), sphere);
  expect(image).toBe(sphere);
  expect(image.radius).toBeCloseTo(15, 12);
});
