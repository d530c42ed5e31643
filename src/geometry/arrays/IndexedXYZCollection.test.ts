/*
 * Runs one set of checks against two ways of storing points, so that code written for the shared
 * base class gets the same answers from either. Expected values mostly come from the points' own
 * vector methods, applied to the same points that fill the collection. The points and the
 * collection are made once per storage and read by several tests, so a test that appends or
 * reverses must build its own.
 */
import { describe, expect, test } from "vitest";
import { Point3d, Vector3d } from "#geometry/foundation/Point3d.ts";
import { Range3d } from "#geometry/foundation/Range3d.ts";
import { Transform } from "#geometry/matrices/Transform.ts";
import { pointsFromText, pointsToText } from "#geometry/testing/pointsFromText.ts";
import { seededRandom } from "#geometry/testing/seededRandom.ts";
import { GrowableXYZArray } from "./GrowableXYZArray.ts";
import type { IndexedReadWriteXYZCollection } from "./IndexedReadWriteXYZCollection.ts";
import { Point3dArrayCarrier } from "./Point3dArrayCarrier.ts";

describe.each<[string, (points: Point3d[]) => IndexedReadWriteXYZCollection]>([
  ["packed points", (points) => GrowableXYZArray.create(points)],
  ["plain array", (points) => new Point3dArrayCarrier(points)],
])("%s as an indexed collection", (_, create) => {
  // The body of a describe block runs before its tests, so these values already exist when the
  // table below is built; a beforeEach hook would set them too late. Seeding here gives both
  // storages the same six points.
  const random = seededRandom(5);
  const points = Array.from({ length: 6 }, () => Point3d.create(random.signed(), random.signed(), random.signed()));
  const xyz = create(points);
  // These are the points at indices 0, 1 and 2, which the rows below pass as numbers on one side
  // and as objects on the other.
  const [o, a, b] = points;
  const free = Point3d.create(1, 2, 3);

  test.each<[string, unknown, unknown]>([
    ["vector", xyz.vectorIndexIndex(1, 2), a.vectorTo(b)],
    ["vector from a point", xyz.vectorXYAndZIndex(free, 1), free.vectorTo(a)],
    ["dot product", xyz.dotProductIndexIndexIndex(0, 1, 2), o.dotVectorsToTargets(a, b)],
    ["dot product to a point", xyz.dotProductIndexIndexXYAndZ(0, 1, free), o.dotVectorsToTargets(a, free)],
    ["cross product", xyz.crossProductIndexIndexIndex(0, 1, 2), o.crossProductToPoints(a, b)],
    ["cross product to a point", xyz.crossProductIndexIndexXYAndZ(0, 1, free), o.crossProductToPoints(a, free)],
    ["cross product from a point", xyz.crossProductXYAndZIndexIndex(free, 1, 2), free.crossProductToPoints(a, b)],
    ["distance", xyz.distanceIndexIndex(1, 2), a.distance(b)],
    ["squared distance", xyz.distanceSquaredIndexIndex(1, 2), a.distanceSquared(b)],
    ["distance to a point", xyz.distanceIndexToPoint(1, free), a.distance(free)],
    ["interpolation", xyz.interpolateIndexIndex(1, 0.3, 2), a.interpolate(0.3, b)],
    ["point", xyz.getPoint3dAtCheckedPointIndex(1), a],
    ["vector to a point", xyz.getVector3dAtCheckedVectorIndex(1), Vector3d.createFrom(a)],
  ])("%s agrees with the points' own", (_name, actual, expected) => {
    // Numbers are compared without a tolerance, so doing the same sum in another order can fail
    // here by a last bit. The class of a result is not compared.
    expect(actual).toEqual(expected);
  });

  // The 6 is the length, the first index past the end. NaN fails both comparisons of the index
  // check; a check turned round to look for too small or too large would let it through.
  test.each([-1, 6, Number.NaN])("an index of %s gives no value", (bad) => {
    // Starts away from zero, so that clearing the sum shows up as well as adding to it.
    const sum = Vector3d.create(1, 2, 3);
    xyz.accumulateCrossProductIndexIndexIndex(0, bad, 1, sum);
    expect(sum).toEqual(Vector3d.create(1, 2, 3));
    expect(xyz.almostEqualIndexIndex(bad, bad)).toBe(false);
    // The bad index moves between origin, first and second target from call to call, because each
    // position has a check of its own.
    expect([
      xyz.getPoint3dAtCheckedPointIndex(bad),
      xyz.getVector3dAtCheckedVectorIndex(bad),
      xyz.vectorIndexIndex(0, bad),
      xyz.vectorXYAndZIndex(free, bad),
      xyz.dotProductIndexIndexIndex(bad, 0, 1),
      xyz.dotProductIndexIndexXYAndZ(0, bad, free),
      xyz.crossProductIndexIndexIndex(0, 1, bad),
      xyz.crossProductIndexIndexXYAndZ(bad, 1, free),
      xyz.crossProductXYAndZIndexIndex(free, bad, 1),
      xyz.distanceIndexIndex(bad, 0),
      xyz.distanceIndexToPoint(bad, free),
      xyz.interpolateIndexIndex(0, 0.5, bad),
    ]).toEqual(Array(12).fill(undefined));
  });

  test("cross products add up to the area of a polygon", () => {
    const square = create(pointsFromText("1,1,5 3,1,5 3,3,5 1,3,5"));
    const sum = new Vector3d();
    // A fan of triangles from corner 0: (2,0) × (2,2) and (2,2) × (0,2) each give 4 along z. The
    // sum of 8 is twice the area of the square, and the common height of 5 cancels out.
    for (let i = 2; i < 4; i++) square.accumulateCrossProductIndexIndexIndex(0, i - 1, i, sum);
    expect(sum).toEqual(Vector3d.create(0, 0, 8));
  });

  test("combines as many points as there are scales, into either kind of result", () => {
    const vector = Vector3d.create(9, 9, 9);
    // Two scales against six points use only the first two points. The old nines must be
    // overwritten, not added to, and the object passed in is the one returned.
    expect(xyz.linearCombination([2, -1], vector)).toBe(vector);
    expect(vector).toEqual(Vector3d.createAdd2Scaled(o, 2, a, -1));
    expect(xyz.linearCombination([])).toEqual(Point3d.createZero());
  });

  test("has the range of its points, moved or not", () => {
    const move = Transform.createTranslationXYZ(1, 2, 3);
    // A range that already reaches far out must be emptied before it is reused, or its old corner
    // would stay in the result.
    const used = Range3d.create(Point3d.create(1e9, 1e9, 1e9));
    expect(xyz.getRange(undefined, used)).toEqual(Range3d.createArray(points));
    expect(xyz.getRange(move)).toEqual(Range3d.createArray(move.multiplyPoint3dArray(points)));
    expect(create([]).getRange().isNull).toBe(true);
  });

  // The tolerance is 1 throughout, and a difference of exactly 1 still counts as a repeat. With
  // steps of .6, 1.2 is compared with 0 and stays, whereas comparing neighbours would drop
  // everything after the first. In the row ending 7, 6, the points 5 and 7 don't repeat each
  // other, but both lie within 1 of the last point and go.
  test.each([
    ["none", "0,0 2,0 0,0", false, []],
    ["runs", "0,0 0,0 2,0 2,0 2,0 0,0", false, [1, 3, 4]],
    ["the last point stays, and drops what it repeats", "0,0 2,0 2,0 2,0", true, [1, 2]],
    ["both ends stay", "0,0 0,0 0,0", true, [1]],
    ["small steps don't add up to nothing", "0,0 .6,0 1.2,0 1.8,0 2.4,0", false, [1, 3]],
    ["the last point drops all that it repeats", "0,0 5,0 7,0 6,0", true, [1, 2]],
    ["one point", "0,0", true, []],
    ["no points", "", true, []],
  ])("finds repeated points: %s", (_name, text, preserveLast, expected) => {
    expect(create(pointsFromText(text)).findOrderedDuplicates(1, preserveLast)).toEqual(expected);
  });

  test("can be walked, appended to itself and reversed", () => {
    const path = create(pointsFromText("0,0 1,0 2,0"));
    // The number of points is read before the first push; otherwise the loop would chase its own
    // growing end.
    expect(path.pushIndexedXYZCollection(path)).toBe(3);
    path.reverseInPlace();
    expect(pointsToText(path)).toBe("2,0 1,0 0,0 2,0 1,0 0,0");
    expect([path.cyclicIndex(7), path.cyclicIndex(-1)]).toEqual([1, 5]);
  });
});
