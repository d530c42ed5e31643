/*
 * Covers repeated compression, the test for a way that runs back over itself, closing and opening
 * of nested polylines, and points on a line. The cases sit at the limits where a comparison
 * changes its answer.
 */
import { expect, test } from "vitest";
import { Point3d } from "#geometry/foundation/Point3d.ts";
import { pointsFromText as points } from "#geometry/testing/pointsFromText.ts";
import { PolylineOps } from "./PolylineOps.ts";

// In the first pass 0.4 drops point 1; point 2 would add about 0.26, which is more than 0.5 in
// all, so it stays. That leaves 9 points on a line, and the second pass leaves the 2 ends.
test("compresses until nothing changes, or as often as asked", () => {
  // Each point is 0.4 off the edge between its neighbours, so that a pass can drop only every other one.
  const zigzag = Array.from({ length: 17 }, (_, i) => Point3d.create(i, i % 2 ? 0.4 : 0));
  const countAfter = (numPass: number) => PolylineOps.compressByPerpendicularDistance(zigzag, 0.5, numPass).length;
  expect([0, 1, 2, 99].map(countAfter)).toEqual([17, 9, 2, 2]);
  expect(zigzag.length).toBe(17);
});

// For Q at 5,0 the nearest place to B on the edge from A is at 15 / 25 = 0.6, which is B itself.
// The distance 0 still fails a tolerance of 0, since that comparison is strict.
test.each([
  ["Q is at A", 9, [0, 0], 1e-6, true],
  ["no point B", 9, [5, 0], 1e-6, false],
  ["no point A", 1, [5, 0], 1e-6, false, 7],
  ["back beyond B", 1, [5, 0], 1e-6, true],
  ["back before B", 1, [2, 0], 1e-6, true],
  ["back beside the way", 1, [5, 1], 1e-6, false],
  ["straight on", 1, [-5, 0], 1e-6, false],
  ["without tolerance", 1, [5, 0], 0, false],
])("a dangler: %s", (_, indexB, [x, y], tolerance, expected, indexA = 0) => {
  const polyline = points("0,0 3,0");
  expect(PolylineOps.isDanglerConfiguration(polyline, indexA, indexB, Point3d.create(x, y), tolerance)).toBe(expected);
});

test("closes and opens nested polylines", () => {
  const [a, b, c, d] = points("0,0 1,0 1,1 0,1");
  // The second polyline ends in a copy of its first point, so closing must compare positions, not
  // objects.
  const polylines = [[a, b], [c, d, c.clone()], []];
  PolylineOps.addClosurePoint(polylines);
  expect(polylines).toEqual([[a, b, a], [c, d, c], []]);
  PolylineOps.removeClosurePoint(polylines);
  expect(polylines).toEqual([[a, b], [c, d], []]);
});

test.each([
  ["in any order", "1,1,1 5,5,5 -2,-2,-2 3,3,3", false, true],
  ["far from the origin", "100000000,100000000 100000001,100000001 100000003,100000003", false, true],
  ["the same", "1,1,1 1,1,1 1,1,1", false, true],
  ["at other heights", "0,0,0 1,1,7 2,2,0", false, false],
  ["seen from above", "0,0,0 1,1,7 2,2,0", true, true],
  ["a corner", "0,0,0 1,1,0 2,1,0", true, false],
])("points on a line: %s", (_, text, xyOnly, expected) => {
  expect(PolylineOps.isColinear(points(text), undefined, xyOnly)).toBe(expected);
});
