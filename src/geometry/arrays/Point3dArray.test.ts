/*
 * Checks the operations on point lists and packed coordinate runs against small inputs whose
 * results can be worked out by hand. Many cases go through tables, where each row names a
 * situation and gives its expected value. A unit square, as points and as packed numbers, is
 * shared by several tests, so nothing may write to it. Output arguments are often filled
 * beforehand, which shows whether a call overwrites, shortens or leaves alone what they held.
 */
import { describe, expect, test } from "vitest";
import { Point3d, Vector3d } from "#geometry/foundation/Point3d.ts";
import { Point4d } from "#geometry/foundation/Point4d.ts";
import { Range3d } from "#geometry/foundation/Range3d.ts";
import { Transform } from "#geometry/matrices/Transform.ts";
import { Plane3dByOriginAndUnitNormal } from "#geometry/planes/Plane3dByOriginAndUnitNormal.ts";
import { pointsFromText, pointsToText } from "#geometry/testing/pointsFromText.ts";
import { Point3dArray } from "./Point3dArray.ts";
import { Point4dArray } from "./Point4dArray.ts";

const square = pointsFromText("0,0 1,0 1,1 0,1");
const packedSquare = Point3dArray.packToFloat64Array(square);

describe("Point3dArray", () => {
  test("packs into what is long enough", () => {
    const points = pointsFromText("1,2,3 4,5,6");
    // Two points need 6 numbers, so 8 are enough: the same buffer comes back and its last two
    // entries stay untouched. With 5, a new array of 6 is made instead. The plain array is cut
    // from 10 to 6.
    const large = new Float64Array(8);
    expect(Point3dArray.packToFloat64Array(points, large)).toBe(large);
    expect([...large]).toEqual([1, 2, 3, 4, 5, 6, 0, 0]);
    expect(Point3dArray.packToFloat64Array(points, new Float64Array(5))).toHaveLength(6);
    expect(Point3dArray.packToNumberArray(points, Array(10).fill(0))).toEqual([1, 2, 3, 4, 5, 6]);
  });

  test("unpacks into rows of blocks, the last ones short", () => {
    const numbers = [1, 2, 3, 4, 5, 6, 7];
    expect(Point3dArray.unpackNumbersToNestedArrays(numbers, 3)).toEqual([[1, 2, 3], [4, 5, 6], [7]]);
    // A block size of 0 gives no rows; stepping by it would never reach the end.
    expect(Point3dArray.unpackNumbersToNestedArrays(numbers, 0)).toEqual([]);
    // Seven numbers make blocks of 3, 3 and 1; two blocks to a row leave the short one alone in
    // the second row.
    expect(Point3dArray.unpackNumbersToNestedArraysIJK(numbers, 3, 2)).toEqual([
      [
        [1, 2, 3],
        [4, 5, 6],
      ],
      [[7]],
    ]);
  });

  // The seventh packed number starts a point that is never completed, so it is dropped and all
  // three forms give the same two points.
  test.each([
    ["packed numbers", Float64Array.of(1, 2, 3, 4, 5, 6, 7)],
    [
      "number arrays",
      [
        [1, 2, 3],
        [4, 5, 6],
      ],
    ],
    [
      "records",
      [
        { x: 1, y: 2, z: 3 },
        { x: 4, y: 5, z: 6 },
      ],
    ],
  ])("makes points of %s", (_, data) => {
    expect(pointsToText(Point3dArray.clonePoint3dArray(data))).toBe("1,2,3 4,5,6");
  });

  test("reads what is missing in JSON as 0", () => {
    const json = [[1], { x: 2 }, Point3d.create(3, 4, 5)];
    expect(Point3dArray.cloneXYZPropsAsNumberArray(json)).toEqual([
      [1, 0, 0],
      [2, 0, 0],
      [3, 4, 5],
    ]);
    expect([...Point3dArray.cloneXYZPropsAsFloat64Array(json)]).toEqual([1, 0, 0, 2, 0, 0, 3, 4, 5]);
  });

  test.each([
    ["a few pieces", 3, 4],
    ["no more than 101", 0.001, 101],
    ["one for a long limit", 20, 1],
    ["one without a limit", 0, 1],
  ])("splits an edge of 10 into %s", (_, maxEdgeLength, expected) => {
    // The edge is 10 long, since 6 and 8 are the legs of a right triangle. Pieces of at most 3
    // take 4 of them, each 2.5 long.
    const edge = pointsFromText("0,0 6,8");
    const split = Point3dArray.cloneWithMaxEdgeLength(edge, maxEdgeLength);
    expect(split).toHaveLength(expected + 1);
    expect([split[0], split[expected]]).toEqual(edge);
    for (let i = 1; i < split.length; i++) expect(split[i - 1].distance(split[i])).toBeCloseTo(10 / expected, 12);
  });

  test("interpolates between the corners of a box", () => {
    const box = Range3d.create(Point3d.create(1, 2, 3), Point3d.create(5, 8, 4));
    const result = Point3d.create(9, 9, 9);
    // With w at 1 the four corners of low z weigh nothing. The rest average to x = 1 + 0.25 * 4 =
    // 2, y = 2 + 0.5 * 6 = 5 and z = 4, which replace the nines.
    Point3dArray.evaluateTrilinearPoint(box.corners(), 0.25, 0.5, 1, result);
    expect(result).toEqual(box.fractionToPoint(0.25, 0.5, 1));
  });

  test("finds the points farthest off, nearest and on either side", () => {
    const origin = Point3d.createZero();
    const vector = new Vector3d();
    const points = pointsFromText("1,0 -3,0 3,0 2,2");
    // Both -3,0 and 3,0 are 3 away; only a strictly larger distance replaces the earlier find, so
    // the first one wins.
    expect(Point3dArray.indexOfMostDistantPoint(points, origin, vector)).toBe(1);
    expect(vector).toEqual(Vector3d.create(-3, 0, 0));
    const axis = Vector3d.unitX();
    expect(Point3dArray.indexOfPointWithMaxCrossProductMagnitude(points, origin, axis, vector)).toBe(3);
    expect(vector).toEqual(Vector3d.create(2, 2, 0));
    // Without points the vector isn't written and still holds the previous answer.
    expect(Point3dArray.indexOfMostDistantPoint([], origin, vector)).toBeUndefined();
    expect(vector).toEqual(Vector3d.create(2, 2, 0));
    expect([Point3dArray.closestPointIndex(points, origin), Point3dArray.closestPointIndex([], origin)]).toEqual([
      0, -1,
    ]);
    // Three points share the lowest y of 0, and the first of them, 1,0, is kept.
    const sides = Point3dArray.minMaxPoints(points);
    expect(sides && pointsToText(Object.values(sides))).toBe("-3,0 3,0 1,0 2,2");
  });

  // Eight numbers hold two whole points and so one edge. Two points with closure count the edge
  // out and back, hence 2. A single point has no edge, even when closed.
  test.each([
    ["open", square, false, undefined, 3],
    ["closed", square, true, undefined, 4],
    ["packed", packedSquare, true, undefined, 4],
    ["packed, with an incomplete point", packedSquare.subarray(0, 8), false, undefined, 1],
    ["some points only", packedSquare, true, 2, 2],
    ["one point", square.slice(0, 1), true, undefined, 0],
  ])("adds up edges: %s", (_, data, addClosureEdge, maxPointsToUse, expected) => {
    expect(Point3dArray.sumEdgeLengths(data, addClosureEdge, maxPointsToUse)).toBe(expected);
  });

  // Repeats of the first point are trimmed from the end only. In the second row the last point
  // differs from the first, so nothing is trimmed and the equal neighbours give 0.
  test.each([
    ["0,0 1,0 1,1 0,1 0,0", 4],
    ["0,0 0,0 1,0", 0],
    ["0,0 0,0", 1],
    ["", 0],
  ])("counts the points of '%s' once", (text, expected) => {
    expect(Point3dArray.countNonDuplicates(pointsFromText(text))).toBe(expected);
  });

  // B is the middle point. For 7,4 the fraction along the segment is 7/4, limited to 1: the
  // distance to 4,0 is 5, while the unlimited line passes 4 below. When A and C coincide, both
  // measures end at A.
  test.each([
    ["beyond the end", "0,0 7,4 4,0", 5, 4],
    ["before the start", "0,0 -3,4 4,0", 5, 4],
    ["beside it", "0,0 3,4 4,0", 4, 4],
    ["without length", "0,0 3,4 0,0", 5, 5],
  ])("measures to a segment and its line: %s", (_, text, toSegment, toLine) => {
    const points = pointsFromText(text);
    expect(Point3dArray.distanceIndexedPointBToSegmentAC(points, 0, 1, 2, false)).toBeCloseTo(toSegment, 12);
    expect(Point3dArray.distanceIndexedPointBToSegmentAC(points, 0, 1, 2, true)).toBeCloseTo(toLine, 12);
  });

  test("averages, moves and compares with a plane", () => {
    expect(Point3dArray.centroid(square)).toEqual(Point3d.create(0.5, 0.5, 0));
    expect(Point3dArray.centroid([])).toEqual(Point3d.createZero());
    const plane = Plane3dByOriginAndUnitNormal.createXYPlane();
    // The transformation writes into its argument, so it gets a copy and the shared square stays
    // at z = 0.
    const moved = packedSquare.slice();
    Point3dArray.multiplyInPlace(Transform.createTranslationXYZ(0, 0, 2), moved);
    expect([Point3dArray.isCloseToPlane(square, plane), Point3dArray.isCloseToPlane(moved, plane, 1)]).toEqual([
      true,
      false,
    ]);
    expect([Point3dArray.isAlmostEqual(moved, moved.slice()), Point3dArray.isAlmostEqual(moved, packedSquare)]).toEqual(
      [true, false],
    );
  });
});

describe("Point4dArray", () => {
  const points = [Point4d.create(1, 2, 3, 4), Point4d.create(5, 6, 7, 0.5)];

  test("packs and unpacks, whole or without the weights", () => {
    // The ninth number belongs to no whole point and must not show up in the result.
    const packed = Float64Array.of(...Point4dArray.packToFloat64Array(points), 9);
    expect(Point4dArray.unpackToPoint4dArray(packed)).toEqual(points);
    const xyz = [Point3d.createZero()];
    // The old entries, more than there are points, have to disappear rather than be partly
    // overwritten.
    const weights = [7, 8, 9];
    Point4dArray.unpackFloat64ArrayToPointsAndWeights(packed, xyz, weights);
    expect([pointsToText(xyz), weights]).toEqual(["1,2,3 5,6,7", [4, 0.5]]);
  });

  test("moves points by as much as they weigh", () => {
    const packed = Point4dArray.packToFloat64Array(points);
    // The shift is multiplied by the weight: 1 + 10 * 4 = 41 and 3 - 6 * 4 = -21 for the first
    // point, 5 + 10 * 0.5 = 10 and 7 - 6 * 0.5 = 4 for the second.
    Point4dArray.multiplyInPlace(Transform.createTranslationXYZ(10, 0, -6), packed);
    expect([...packed]).toEqual([41, 2, -21, 4, 10, 6, 4, 0.5]);
    const plane = Plane3dByOriginAndUnitNormal.createXYPlane();
    // The tolerance itself still counts as close: the moved z of -21 passes at 21, but the
    // original z of 7 fails at 6. No division by the weight takes place.
    expect([Point4dArray.isCloseToPlane(packed, plane, 21), Point4dArray.isCloseToPlane(points, plane, 6)]).toEqual([
      true,
      false,
    ]);
  });
});
