/*
 * Checks the conversion between three turn angles and a rotation matrix. Fixed quarter turns pin
 * down the direction of each turn, and seeded random angles then go to a matrix and back, and
 * through JSON. The rest covers matrices that are not rotations, and whole turns.
 */
import { expect, test } from "vitest";
import { Point3d } from "#geometry/foundation/Point3d.ts";
import { seededRandom } from "#geometry/testing/seededRandom.ts";
import { Matrix3d } from "./Matrix3d.ts";
import { YawPitchRollAngles } from "./YawPitchRollAngles.ts";

// Roll is tried on y, since x lies on its axis and would not move.
test.each([
  ["yaw", [90, 0, 0], [1, 0, 0], [0, 1, 0]],
  ["pitch", [0, 90, 0], [1, 0, 0], [0, 0, 1]],
  ["roll", [0, 0, 90], [0, 1, 0], [0, 0, 1]],
])("%s of 90 degrees", (_, [yaw, pitch, roll], [x, y, z], expected) => {
  const turned = YawPitchRollAngles.createDegrees(yaw, pitch, roll).toMatrix3d().multiplyXYZ(x, y, z);
  expect(turned.distance(Point3d.create(expected[0], expected[1], expected[2]))).toBeLessThan(1e-15);
});

test("to a matrix and back, also with x straight up or nearly so", () => {
  const random = seededRandom(1);
  for (let i = 0; i < 1000; i++) {
    // Two of three pitches lie within a degree of straight up or down; an exponent near 18 rounds
    // to exactly 90.
    const pitch =
      i % 3 === 0 ? random.between(-90, 90) : Math.sign(random.signed()) * (90 - 10 ** -random.between(0, 18));
    const angles = YawPitchRollAngles.createDegrees(random.between(-180, 180), pitch, random.between(-180, 180));
    const matrix = angles.toMatrix3d();
    const back = YawPitchRollAngles.createFromMatrix3d(matrix);
    // Matrices are compared because near the poles different yaw and roll pairs give the same
    // rotation.
    expect(back?.toMatrix3d().isAlmostEqual(matrix, 1e-11), `pitch ${pitch}`).toBe(true);
    if (i % 3 === 0) expect(back?.yaw.degrees).toBeCloseTo(angles.yaw.degrees, 8);
    const stored = YawPitchRollAngles.fromJSON(JSON.parse(JSON.stringify(angles)));
    expect(stored.toMatrix3d().isExactEqual(matrix)).toBe(true);
  }
});

// Each breaks one condition: unit length, handedness, or perpendicular axes.
test.each([
  ["scaled", Matrix3d.createUniformScale(2)],
  ["mirrored", Matrix3d.createScale(1, 1, -1)],
  ["skewed", Matrix3d.createRowValues(1, 1, 0, 0, 1, 0, 0, 0, 1)],
])("no angles from a %s matrix", (_, matrix) => {
  expect(YawPitchRollAngles.createFromMatrix3d(matrix)).toBeUndefined();
});

test("a whole turn is the identity unless turns count", () => {
  const turn = YawPitchRollAngles.createDegrees(360, 0, 0);
  expect([turn.isIdentity(), turn.isIdentity(false), new YawPitchRollAngles().isIdentity(false)]).toEqual([
    true,
    false,
    true,
  ]);
});
