/*
 * Checks the flight between two view frusta by comparing its corners with frusta built directly at
 * the expected place and angle. Both ends of a flight are made by the same helper, so position,
 * turn and shape can be varied separately. Invalid input has to give undefined.
 */
import { describe, expect, test } from "vitest";
import { Angle } from "#geometry/foundation/Angle.ts";
import { Point3d, Vector3d } from "#geometry/foundation/Point3d.ts";
import { Matrix3d } from "#geometry/matrices/Matrix3d.ts";
import { Transform } from "#geometry/matrices/Transform.ts";
import { SmoothTransformBetweenFrusta } from "./SmoothTransformBetweenFrusta.ts";

/** A view of 2 x 1 x 3, narrower at the front, turned about an axis and moved. */
function frustum(center: Point3d, degrees: number, axis: Vector3d = Vector3d.create(1, 2, 3)): Point3d[] {
  const turn = Matrix3d.createRotationAroundVector(axis, Angle.createDegrees(degrees));
  const placement = Transform.createOriginAndMatrix(center, turn);
  // Bits 0, 1 and 2 of the index choose x, y and z, so the first four corners are the larger face
  // at z = -1.5. Both faces are centered on the local z axis, which makes the mean of the corners
  // equal to the given center.
  return Array.from({ length: 8 }, (_, i) => {
    const size = i < 4 ? 1 : 0.4;
    return placement.multiplyXYZ(i & 1 ? size : -size, i & 2 ? size / 2 : -size / 2, i & 4 ? 1.5 : -1.5);
  });
}

function expectSame(actual: readonly Point3d[] | undefined, expected: readonly Point3d[]): void {
  expect(actual?.length).toBe(8);
  for (const [i, corner] of expected.entries()) expect(actual?.[i].distance(corner), `corner ${i}`).toBeLessThan(1e-8);
}

describe("SmoothTransformBetweenFrusta", () => {
  test.each([
    ["a quarter turn", 90],
    ["almost a half turn", 179],
    ["hardly a turn", 1e-7],
    ["no turn", 0],
  ])("moves on a line and turns steadily: %s", (_, degrees) => {
    const [start, end] = [Point3d.create(1e3, 2, 3), Point3d.create(-4e3, 5, 6)];
    // Both ends turn about the same axis, so the turn between them is just the difference in
    // degrees.
    const flight = SmoothTransformBetweenFrusta.create(frustum(start, 20), frustum(end, 20 + degrees));
    const corners: Point3d[] = [];
    for (const fraction of [0, 0.25, 0.5, 1]) {
      // The passed array is filled and returned, and later rounds overwrite the same points.
      expect(flight?.fractionToWorldCorners(fraction, corners)).toBe(corners);
      expectSame(corners, frustum(start.interpolate(fraction, end), 20 + fraction * degrees));
    }
  });

  test("blends the shapes in between", () => {
    const small = frustum(Point3d.createZero(), 0);
    // Scaling about the center leaves the frame as it is, so only the local corners change.
    // Halfway between factors 1 and 3 is 2, the corner plus itself.
    const large = small.map((corner) => Point3d.create(3 * corner.x, 3 * corner.y, 3 * corner.z));
    const flight = SmoothTransformBetweenFrusta.create(small, large);
    expectSame(
      flight?.fractionToWorldCorners(0.5),
      small.map((corner) => corner.plusScaled(corner, 1)),
    );
  });

  test("needs two frusta with an area", () => {
    const good = frustum(Point3d.createZero(), 0);
    // With y gone, corners 0 and 2 coincide and the rear face has no up direction.
    const flat = good.map(({ x, z }) => Point3d.create(x, 0, z));
    expect(SmoothTransformBetweenFrusta.create(good, flat)).toBeUndefined();
    expect(SmoothTransformBetweenFrusta.create(good.slice(1), good)).toBeUndefined();
  });
});
