/*
 * Checks the mass sums and the principal axes derived from them, against brute-force sums and
 * against boxes and rectangles whose values are known in closed form. The tests of sums feed
 * points, segments or polygons into a MomentData and read its 4 x 4 matrix, where entries 0, 5 and
 * 10 are the second moments, 3, 7 and 11 the first moments, and 15 the total. The tests of axes
 * use the static methods, which shift the sums to the centroid before they solve for axes. Random
 * placements come from a fixed seed.
 */
import { describe, expect, test } from "vitest";
import { GrowableXYZArray } from "#geometry/arrays/GrowableXYZArray.ts";
import { Angle } from "#geometry/foundation/Angle.ts";
import { Point3d, Vector3d } from "#geometry/foundation/Point3d.ts";
import { Matrix3d } from "#geometry/matrices/Matrix3d.ts";
import { Matrix4d } from "#geometry/matrices/Matrix4d.ts";
import { Transform } from "#geometry/matrices/Transform.ts";
import { seededRandom } from "#geometry/testing/seededRandom.ts";
import { MomentData } from "./MomentData.ts";

const point = (x: number, y: number, z: number) => Point3d.create(x, y, z);

/**
 * Each point gets z = 7. The polygon sums ignore z, so the 7 can show up only in an origin taken
 * from the first point.
 */
function lineString(...xy: [number, number][]): GrowableXYZArray {
  const points = new GrowableXYZArray();
  for (const [x, y] of xy) points.pushXYZ(x, y, 7);
  return points;
}

/** Sums about the origin of the coordinates. */
function sumsOf(accumulate: (moments: MomentData) => void): number[] {
  // A new object has its origin at zero and does not ask for another, so the sums are about the
  // world origin and can be compared between calls.
  const moments = new MomentData();
  accumulate(moments);
  return [...moments.sums._coffs];
}

/**
 * The length is checked first, so the empty array that stands in for an undefined result fails
 * here instead of passing without a comparison.
 */
function expectClose(actual: ArrayLike<number>, expected: ArrayLike<number>, digits: number = 10): void {
  expect(actual.length).toBe(expected.length);
  for (let i = 0; i < expected.length; i++) expect(actual[i], `entry ${i}`).toBeCloseTo(expected[i], digits);
}

describe("sums", () => {
  test("of a segment are those of its many small pieces", () => {
    const [a, b] = [point(1, 2, 3), point(4, 6, 3)];
    // The segment has length 5, so each piece counts 0.0025 at its middle. The midpoint rule then
    // misses the y second moment by 5 * 16 / 12 / 2000², about 1.7e-6, which is within the
    // tolerance for 5 digits.
    const pieces = 2000;
    const expected = sumsOf((moments) => {
      for (let i = 0; i < pieces; i++) {
        moments.accumulateScaledOuterProduct(a.interpolate((i + 0.5) / pieces, b), 5 / pieces);
      }
    });
    const actual = sumsOf((moments) => moments.accumulateLineMomentsXYZ(a, b));
    expectClose(actual, expected, 5);
  });

  test("of a polygon are those of its many small cells, from any apex", () => {
    // A square of size 2 without its upper right quarter
    const outline = lineString([0, 0], [2, 0], [2, 1], [1, 1], [1, 2], [0, 2], [0, 0]);
    const size = 0.01;
    const expected = sumsOf((moments) => {
      // Starting half a cell in keeps the centers away from the limits 1 and 2, so rounding in the
      // running sum cannot add or drop a row. The 30000 cells of 0.0001 give the area 3.
      for (let x = size / 2; x < 2; x += size) {
        for (let y = size / 2; y < (x < 1 ? 2 : 1); y += size) {
          moments.accumulateScaledOuterProduct(point(x, y, 0), size * size);
        }
      }
    });
    // The three cases are the origin, the inner corner of the outline, where two triangles have no
    // area, and a point far outside, where signed areas must cancel. The z of 9 has no effect.
    for (const apex of [undefined, point(1, 1, 0), point(-50, 80, 9)]) {
      const add = (points: GrowableXYZArray) =>
        sumsOf((moments) => moments.accumulateTriangleToLineStringMomentsXY(apex, points));
      expectClose(add(outline), expected, 3);
      // A single point has no edge, so no triangle is added and the sums stay exactly zero.
      expect(add(lineString([5, 5])).every((sum) => sum === 0)).toBe(true);
    }
  });

  test.each<[string, (moments: MomentData) => void, number[]]>([
    ["points", (moments) => moments.accumulatePointMomentsFromOrigin([point(5, 6, 7)]), [5, 6, 7]],
    ["weighted points, at z = 0", (moments) => moments.accumulateScaledOuterProduct(point(5, 6, 7), 2), [5, 6, 0]],
    ["segments", (moments) => moments.accumulateLineMomentsXYZ(point(5, 6, 7), point(6, 7, 8)), [5, 6, 7]],
    [
      "polygons",
      (moments) => moments.accumulateTriangleToLineStringMomentsXY(undefined, lineString([5, 6], [7, 8])),
      [5, 6, 7],
    ],
  ])("begin about the first of the %s", (_, accumulate, origin) => {
    const moments = new MomentData();
    accumulate(moments);
    expect(moments.origin.toArray()).toEqual([0, 0, 0]);
    // Without an argument this asks for a new origin, which the next accumulation takes from its
    // first point. With a point, as further down, that request is withdrawn and the given origin
    // stays.
    moments.clearSums();
    accumulate(moments);
    accumulate(moments);
    expect(moments.origin.toArray()).toEqual(origin);
    moments.clearSums(point(1, 1, 1));
    accumulate(moments);
    expect(moments.origin.toArray()).toEqual([1, 1, 1]);
  });

  test("about the centroid are the same from every origin", () => {
    const square = lineString([0, 0], [2, 0], [2, 2], [0, 2], [0, 0]);
    // From (30, -40) the first moments are 4 * (1 - 30) = -116 and 4 * (1 + 40) = 164. Divided by
    // the area 4 they move the origin by -29 and 41, to (1, 1).
    for (const origin of [point(0, 0, 7), point(30, -40, 7)]) {
      const moments = new MomentData();
      moments.clearSums(origin);
      moments.accumulateTriangleToLineStringMomentsXY(undefined, square);
      moments.shiftOriginAndSumsToCentroidOfSums();
      expectClose(moments.origin.toArray(), [1, 1, 7]);
      // The area is 4 and each second moment 4 * 2² / 12 = 4 / 3. The first moments are set to
      // zero in the shift, not just nearly cancelled.
      expectClose(moments.sums._coffs, [4 / 3, 0, 0, 0, 0, 4 / 3, 0, 0, 0, 0, 0, 0, 0, 0, 0, 4]);
    }
  });
});

describe("principal axes", () => {
  test("of a box's corners are those of the box, wherever it lies", () => {
    const random = seededRandom(1);
    for (let i = 0; i < 200; i++) {
      // The z of at least 0.1 keeps the axis from having no length.
      const axis = Vector3d.create(random.between(-1, 1), random.between(-1, 1), random.between(0.1, 1));
      const rotation = Matrix3d.createRotationAroundVector(axis, Angle.createRadians(random.between(-3, 3)));
      const center = point(random.signed(1, 1e4), random.signed(1, 1e4), random.signed(1, 1e4));
      const frame = Transform.createOriginAndMatrix(center, rotation);
      const corners = Array.from({ length: 8 }, (_, k) =>
        frame.multiplyXYZ(k & 1 ? 3 : -3, k & 2 ? 1 : -1, k & 4 ? 2 : -2),
      );
      // The sums are taken about the first corner, so their size depends on the box and not on how
      // far away it lies.
      const moments = MomentData.pointsToPrincipalAxes(corners);
      const map = moments?.localToWorldMap ?? Transform.createIdentity();
      expect(map.origin.distance(center)).toBeLessThan(1e-9);
      expect(moments?.origin.distance(center)).toBeLessThan(1e-9);
      expect(map.matrix.isRigid()).toBe(true);
      // The corners spread by 9, 1 and 4 along x, y and z, so the squared radii are 1 + 4 = 5, 4 +
      // 9 = 13 and 9 + 1 = 10. Sorted, they belong to the box axes x, z and y.
      for (const [column, boxAxis] of [
        [0, 0],
        [1, 2],
        [2, 1],
      ]) {
        // An axis may point either way, hence the absolute value.
        const direction = frame.matrix.getColumn(boxAxis);
        expect(Math.abs(map.matrix.getColumn(column).dotProduct(direction))).toBeCloseTo(1, 12);
      }
      expectClose(moments?.radiusOfGyration.toArray() ?? [], [Math.sqrt(5), Math.sqrt(10), Math.sqrt(13)]);
      expect(moments?.absoluteQuantity).toBe(8);
    }
  });

  test("of a clockwise region are those of the same region counterclockwise", () => {
    const moments = new MomentData();
    moments.accumulateTriangleToLineStringMomentsXY(undefined, lineString([0, 0], [0, 6], [2, 6], [2, 0], [0, 0]));
    // The signed area is -12, and dividing the sums by it makes the spreads positive: 2² / 12 =
    // 1/3 along x and 6² / 12 = 3 along y. The smallest radius is therefore about y, which becomes
    // the first column.
    const principal = MomentData.inertiaProductsToPrincipalAxes(moments.origin, moments.sums);
    expect(principal?.absoluteQuantity).toBeCloseTo(12);
    expectClose(principal?.radiusOfGyration.toArray() ?? [], [Math.sqrt(1 / 3), Math.sqrt(3), Math.sqrt(10 / 3)]);
    expectClose(principal?.localToWorldMap.matrix.columnX().toArray().map(Math.abs) ?? [], [0, 1, 0]);
  });

  test("need something that has them", () => {
    expect(MomentData.inertiaProductsToPrincipalAxes(point(1, 2, 3), Matrix4d.createZero())).toBeUndefined();
    expect(MomentData.pointsToPrincipalAxes([point(1, Number.NaN, 3)])).toBeUndefined();
    const empty = MomentData.pointsToPrincipalAxes([]);
    expect(empty?.localToWorldMap.isIdentity && empty.absoluteQuantity === undefined).toBe(true);
    // The point is its own origin, so the differences are exactly zero even at 1e6.
    const single = MomentData.pointsToPrincipalAxes([point(1e6, 2, 3)]);
    expect(single?.radiusOfGyration.toArray()).toEqual([0, 0, 0]);
  });

  test.each([
    ["in any order", [3, 1, 2], Matrix3d.createRowValues(0, 0, 1, 1, 0, 0, 0, 1, 0)],
    ["that make a mirror", [2, 1, 3], Matrix3d.createRowValues(0, 1, 0, -1, 0, 0, 0, 0, 1)],
    ["that are equal", [1, 1, 1], Matrix3d.createIdentity()],
  ])("are sorted by moment and right-handed: moments %s", (_, given, expected) => {
    const axes = Matrix3d.createIdentity();
    const moments = Vector3d.create(...given);
    // For moments 2, 1, 3 the sorted columns y, x, z have determinant -1, so all are negated. The
    // last then points to negative z, and negating the second and third gives the expected matrix.
    // Equal moments keep their order because the sort is stable.
    MomentData.sortColumnsForIncreasingMoments(axes, moments);
    expect(moments.toArray()).toEqual(given.toSorted());
    expect(axes.isAlmostEqual(expected)).toBe(true);
  });
});
