/*
 * Checks each standard view's rotation for rigidity, for its third row pointing at the eye and for
 * an upright screen.
 */
import { expect, test } from "vitest";
import { Vector3d } from "#geometry/foundation/Point3d.ts";
import { StandardViewIndex, standardViewRotation } from "./StandardViewIndex.ts";

test.each([
  ["Top", [0, 0, 1]],
  ["Bottom", [0, 0, -1]],
  ["Left", [-1, 0, 0]],
  ["Right", [1, 0, 0]],
  ["Front", [0, -1, 0]],
  ["Back", [0, 1, 0]],
  ["Iso", [-1, -1, 1]],
  ["RightIso", [1, -1, 1]],
] as const)("%s has the eye on that side, and up on top of the screen", (name, [x, y, z]) => {
  const rotation = standardViewRotation(StandardViewIndex[name]);
  expect(rotation.isRigid()).toBe(true);
  expect(rotation.rowZ().isParallelTo(Vector3d.create(x, y, z))).toBe(true);
  // The image's y is the rotation's yz entry: 0 for Top, about 0.816 for Iso.
  expect(rotation.multiplyVector(Vector3d.unitZ()).y).toBeGreaterThanOrEqual(0);
});
