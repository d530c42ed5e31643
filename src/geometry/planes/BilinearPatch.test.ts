/*
 * Evaluates a patch over four corners that do not lie in one plane, then the range it fills after
 * a translation.
 */
import { expect, test } from "vitest";
import { Point3d } from "#geometry/foundation/Point3d.ts";
import { Range3d } from "#geometry/foundation/Range3d.ts";
import { Transform } from "#geometry/matrices/Transform.ts";
import { BilinearPatch } from "./BilinearPatch.ts";

test("a bilinear patch goes through its corners, and its range holds them", () => {
  const corners = [Point3d.create(0, 0, 0), Point3d.create(2, 0, 1), Point3d.create(0, 3, 1), Point3d.create(4, 4, 8)];
  const patch = new BilinearPatch(corners[0], corners[1], corners[2], corners[3]);
  // The low bit of the index is u and the next one v: index 2 asks for (0, 1), the third corner.
  for (const [i, corner] of corners.entries()) expect(patch.uvFractionToPoint(i & 1, i >> 1)).toEqual(corner);
  // Each weight is 0.25 here, so x is (0 + 2 + 0 + 4) / 4 = 1.5.
  expect(patch.uvFractionToPoint(0.5, 0.5).toArray()).toEqual([1.5, 1.75, 2.5]);
  const range = new Range3d();
  patch.extendRange(range, Transform.createTranslationXYZ(0, 0, 10));
  expect(Range3d.toFloat64Array(range)).toEqual(Float64Array.of(0, 0, 10, 4, 4, 18));
});
