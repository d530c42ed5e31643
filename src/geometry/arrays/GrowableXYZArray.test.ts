/*
 * Checks the packed point array in two ways: random sequences of operations are replayed on a
 * plain list of points, and small cases with known results cover creation, growth, transforms,
 * measures and the cache. Points are mostly written as text, where a z of zero is left out, so
 * expected values stay readable. Several tests carry one array through a chain of steps, so their
 * statements depend on the order in which they stand.
 */
import { describe, expect, test } from "vitest";
import { Point3d } from "#geometry/foundation/Point3d.ts";
import { Range3d } from "#geometry/foundation/Range3d.ts";
import { Matrix3d } from "#geometry/matrices/Matrix3d.ts";
import { Matrix4d } from "#geometry/matrices/Matrix4d.ts";
import { Transform } from "#geometry/matrices/Transform.ts";
import { Plane3dByOriginAndUnitNormal } from "#geometry/planes/Plane3dByOriginAndUnitNormal.ts";
import { pointsFromText, pointsToText } from "#geometry/testing/pointsFromText.ts";
import { seededRandom } from "#geometry/testing/seededRandom.ts";
import { GrowableXYZArray } from "./GrowableXYZArray.ts";
import { GrowableXYZArrayCache } from "./GrowableXYZArrayCache.ts";

const packed = (text: string) => GrowableXYZArray.create(pointsFromText(text));

describe("GrowableXYZArray", () => {
  test("does the same as a plain array of points, whatever happens to it", () => {
    // A fixed seed makes a failing sequence come back on the next run.
    const random = seededRandom(11);
    for (let round = 0; round < 50; round++) {
      // Starting with room for 0 to 3 points makes the buffer grow early and often; factors below
      // 1 are passed on purpose.
      const xyz = new GrowableXYZArray(random.integer(0, 3), random.between(0.5, 2));
      let points: Point3d[] = [];
      const log: string[] = [];
      const steps: (() => string)[] = [
        () => {
          const point = Point3d.create(random.integer(0, 9), random.integer(0, 9), random.integer(0, 9));
          xyz.push(point);
          points.push(point);
          return "push";
        },
        () => {
          xyz.pop();
          points.pop();
          return "pop";
        },
        () => {
          // The append returns the count from before it grew, so the slice takes just the old
          // points. The limit of 50 stops repeated doubling from getting out of hand: 49 points
          // may still become 98.
          if (xyz.length < 50) points.push(...points.slice(0, xyz.pushFromGrowableXYZArray(xyz)));
          return "append to itself";
        },
        () => {
          // Both ends of the range, -1 and the length itself, are invalid, so appending nothing is
          // covered too.
          const index = random.integer(-1, points.length);
          if (xyz.pushFromGrowableXYZArray(xyz, index) === 1) points.push(points[index]);
          return `append ${index}`;
        },
        () => {
          const count = random.integer(0, 3);
          xyz.pushWrap(count);
          // A wrap by more points than there are does nothing, so the plain list must skip it as
          // well.
          if (count <= points.length) points.push(...points.slice(0, count));
          return `wrap ${count}`;
        },
        () => {
          const count = random.integer(0, 2);
          xyz.shiftForward(count);
          // Doubling the list provides enough points for the front even when one point is shifted
          // by 2, which gives three copies of it.
          points = [...points, ...points].slice(0, count).concat(points);
          // Without any points the list stays empty, while the shift still lengthens the array by
          // its count; this brings the two back to one length.
          xyz.resize(Math.min(xyz.length, points.length));
          // The room at the front holds leftovers after a shift, and filling it is up to the
          // caller.
          for (let i = 0; i < points.length; i++) xyz.setAtCheckedPointIndex(i, points[i]);
          return `shift ${count}`;
        },
        () => {
          xyz.reverseInPlace();
          points.reverse();
          return "reverse";
        },
        () => {
          const length = random.integer(-1, points.length);
          xyz.resize(length);
          // A resize to -1 is ignored by the array, but a plain list would throw on that length.
          if (length >= 0) points.length = length;
          return `resize to ${length}`;
        },
        () => {
          // Padding has to be asked for: the room behind the last point may still hold points that
          // were popped.
          xyz.resize(xyz.length + 1, true);
          points.push(Point3d.createZero());
          return "pad";
        },
        () => {
          const [i, j] = [random.integer(-1, points.length), random.integer(0, points.length)];
          xyz.moveIndexToIndex(i, j);
          // An index outside the list yields undefined, which matches the array's refusal to move
          // from or to an invalid index.
          if (points[i] && points[j]) points[j] = points[i];
          return `move ${i} to ${j}`;
        },
        () => {
          const [start, step, count] = [random.integer(0, 5), random.integer(-2, 2), random.integer(0, 4)];
          const source = xyz.clone();
          xyz.addSteppedPoints(source, start, step, count);
          // The list grows inside the loop below, so it is read from a copy; otherwise a walk
          // forwards could run on into the points just added.
          const before = points.slice();
          // A start of 1 with a step of -1 and a count of 4 appends points 1 and 0 and stops at
          // -1. A step of 0 repeats the same point until the count is reached.
          for (let i = start, n = 0; n < count && before[i]; i += step, n++) points.push(before[i]);
          return `step ${start} ${step} ${count}`;
        },
      ];
      for (let i = 0; i < 60; i++) {
        log.push(steps[random.integer(0, steps.length - 1)]());
        // Comparing after every step stops at the first difference, and the log then tells which
        // steps led to it.
        expect(pointsToText(xyz), log.join(", ")).toBe(pointsToText(points));
      }
    }
  });

  // A list of exactly two numbers is one point with z = 0, while longer lists are read in threes.
  // Of four packed numbers the last is dropped, as it begins a point that has no y and z.
  test.each([
    ["points and records", [Point3d.create(1, 2, 3), { x: 4, y: 5 }], "1,2,3 4,5"],
    [
      "number arrays",
      [
        [1, 2],
        [3, 4, 5],
      ],
      "1,2 3,4,5",
    ],
    ["one pair of numbers", [1, 2], "1,2"],
    ["a flat list", [1, 2, 3, 4, 5, 6], "1,2,3 4,5,6"],
    ["a packed buffer, without an incomplete point", Float64Array.of(1, 2, 3, 4), "1,2,3"],
    ["all kinds nested", [[packed("1,2")], packed("3,4"), [[[5, 6]]]], "1,2 3,4 5,6"],
    ["nothing", [], ""],
  ])("is made of %s", (_, data, expected) => {
    expect(pointsToText(GrowableXYZArray.create(data))).toBe(expected);
  });

  // A new array has room for 8 points, so asking for 9 gives trunc(9 * 1.5) = 13. The factor 0.5
  // in the last row is not used as it stands: 6 points asked for give 9, as with the factor 1.5.
  test.each([
    ["by half as much again", new GrowableXYZArray(), 9, true, 13],
    ["exactly", new GrowableXYZArray(), 9, false, 9],
    ["not for what fits", new GrowableXYZArray(), 8, true, 8],
    ["by a factor of its own", new GrowableXYZArray(4, 2), 5, true, 10],
    ["never by less than asked", new GrowableXYZArray(4, 0.5), 6, true, 9],
  ])("grows %s", (_, xyz, capacity, applyGrowthFactor, expected) => {
    xyz.ensureCapacity(capacity, applyGrowthFactor);
    expect(xyz.float64Data.length / 3).toBe(expected);
  });

  test("works in the caller's buffer until that is full, and keeps sharing it between workers", () => {
    // Six numbers make room for two points. The first counts as in use from the start, so one push
    // fills the buffer and the next one moves the points to a new one.
    const buffer = new Float64Array(new SharedArrayBuffer(8 * 6));
    const xyz = new GrowableXYZArray(1, undefined, buffer);
    xyz.pushXYZ(1, 2, 3);
    xyz.pushXYZ(4, 5, 6);
    expect([...buffer]).toEqual([0, 0, 0, 1, 2, 3]);
    expect(pointsToText(xyz)).toBe("0,0 1,2,3 4,5,6");
    expect(xyz.float64Data.buffer).toBeInstanceOf(SharedArrayBuffer);
  });

  test("copies no more than there is and than fits", () => {
    const xyz = new GrowableXYZArray(3);
    // Seven numbers hold two whole points, which land at points 1 and 2; the seventh number is
    // left over.
    expect(xyz.copyData([1, 2, 3, 4, 5, 6, 7], undefined, 1)).toEqual({ count: 2, offset: 1 });
    // An offset of -1 is raised to 0. The two calls after it show a copy cut short at the end of
    // the buffer, and one that starts behind it and copies nothing.
    expect(xyz.copyData([1, 2, 3, 4, 5, 6, 7], 1, -1)).toEqual({ count: 1, offset: 0 });
    expect(xyz.copyData(Float64Array.of(1, 2, 3, 4, 5, 6), 2, 2)).toEqual({ count: 1, offset: 2 });
    expect(xyz.copyData([1, 2, 3], 1, 3)).toEqual({ count: 0, offset: 0 });
    expect([...xyz.float64Data]).toEqual([1, 2, 3, 1, 2, 3, 1, 2, 3]);
  });

  test("transforms there and back, as the points themselves", () => {
    const random = seededRandom(3);
    const points = Array.from({ length: 20 }, () => Point3d.create(random.next(), random.next(), random.next()));
    // The determinant is 1, so there is an inverse, but the matrix is no rotation: using its
    // transpose instead would be noticed.
    const matrix = Matrix3d.createRowValues(1, 2, 3, 0, 1, 4, 5, 6, 0);
    const transform = Transform.createOriginAndMatrix(Point3d.create(4, 5, 6), matrix);
    const xyz = GrowableXYZArray.create(points);
    // Reads the array as it is at the time of the call and compares within the usual tolerance,
    // since going there and back leaves rounding errors.
    const expectPoints = (expected: Point3d[]) =>
      expect(GrowableXYZArray.isAlmostEqual(xyz, GrowableXYZArray.create(expected))).toBe(true);

    xyz.multiplyTransformInPlace(transform);
    expectPoints(transform.multiplyPoint3dArray(points));
    expect(xyz.tryTransformInverseInPlace(transform)).toBe(true);
    expectPoints(points);
    xyz.multiplyMatrix3dInPlace(transform.matrix);
    expectPoints(points.map((point) => transform.matrix.multiplyPoint(point)));
    // Undoes the multiplication by the bare matrix, so that the homogeneous matrix below starts
    // from the original points again.
    expect(xyz.tryTransformInverseInPlace(Transform.createFixedPointAndMatrix(undefined, transform.matrix))).toBe(true);
    xyz.multiplyMatrix4dAndQuietRenormalizeMatrix4d(Matrix4d.createTransform(transform));
    expectPoints(transform.multiplyPoint3dArray(points));
    expect(
      xyz.tryTransformInverseInPlace(Transform.createOriginAndMatrix(undefined, Matrix3d.createScale(1, 0, 1))),
    ).toBe(false);
    // The scale by 0 in y has no inverse, and the refused call must leave the points as they were.
    expectPoints(transform.multiplyPoint3dArray(points));
  });

  test("keeps normals perpendicular to a surface that is stretched", () => {
    const stretch = Matrix3d.createScale(1, 4, 0.5);
    const normals = packed("1,1 0,0,1");
    expect(normals.multiplyAndRenormalizeMatrix3dInverseTransposeInPlace(stretch)).toBe(true);
    const [normal] = normals.getPoint3dArray();
    // The direction 1, -1, 7 is perpendicular to the normal 1, 1, 0 and is stretched to 1, -4,
    // 3.5. The normal has to become a multiple of 1, 0.25, 0, for which the products 1 and -1
    // cancel.
    const inSurface = stretch.multiplyXYZ(1, -1, 7);
    expect(inSurface.dotProduct(normal)).toBeCloseTo(0, 12);
    expect(normal.magnitude()).toBeCloseTo(1, 12);
    expect(normals.multiplyAndRenormalizeMatrix3dInverseTransposeInPlace(Matrix3d.createScale(1, 0, 1))).toBe(false);
  });

  test("extends ranges, past coordinates that are no numbers", () => {
    const xyz = packed("1,5,3 4,2,6");
    const range = Range3d.create(Point3d.create(0, 3, 9));
    xyz.extendRange(range);
    expect(range).toEqual(Range3d.create(Point3d.create(0, 2, 3), Point3d.create(4, 5, 9)));
    // Only the NaN itself is passed over: the zeros beside it still pull the lows of y and z down
    // to 0.
    xyz.pushXYZ(Number.NaN, 0, 0);
    expect(xyz.getRange()).toEqual(Range3d.create(Point3d.create(1, 0, 0), Point3d.create(4, 5, 6)));
  });

  // The edge back to the start counts for the area but not for the length, so the open square
  // measures 3 and the closed one 4, both with area 1. Going clockwise turns the sign of the area.
  test.each([
    ["0,0 1,0 1,1 0,1", 3, 1],
    ["0,0 1,0 1,1 0,1 0,0", 4, 1],
    ["0,1 1,1 1,0 0,0", 3, -1],
    ["0,0 3,4", 5, 0],
    ["7,7", 0, 0],
    ["", 0, 0],
  ])("measures %s", (text, length, area) => {
    expect([packed(text).sumLengths(), packed(text).areaXY()]).toEqual([length, area]);
  });

  // A gap of 0.05 is within the tolerance of 0.1, so the last point is replaced by the first; a
  // wider gap gets an extra point. Arrays that are empty, hold one point or are closed already
  // stay as they are.
  test.each([
    ["", ""],
    ["1,1", "1,1"],
    ["0,0 1,0 2,2", "0,0 1,0 2,2 0,0"],
    ["0,0 1,0 .05,0", "0,0 1,0 0,0"],
    ["0,0 1,0 0,0", "0,0 1,0 0,0"],
  ])("closes '%s'", (text, expected) => {
    const xyz = packed(text);
    xyz.forceClosure(0.1);
    expect(pointsToText(xyz)).toBe(expected);
  });

  test("drops repeated points, in place or into another array", () => {
    const source = packed("0,0 0,0 1,0 2,0 2,0 2,0");
    // Longer than the result and full of other points, so leftovers would show up in the
    // comparison.
    const used = packed("9,9 9,9 9,9 9,9 9,9");
    expect(pointsToText(GrowableXYZArray.createCompressed(source, undefined, used))).toBe("0,0 1,0 2,0");
    // Must come after the call above, because compressing in place changes the source.
    expect(GrowableXYZArray.createCompressed(source, undefined, source)).toBe(source);
    expect(pointsToText(source)).toBe("0,0 1,0 2,0");
  });

  test("sorts by x, y, z and index", () => {
    // Points 1 and 3 are equal, so their indices decide which comes first.
    expect([...packed("1,0 0,5,2 0,5,1 0,5,2").sortIndicesLexical()]).toEqual([2, 1, 3, 0]);
  });

  test("gives points over a triangle their place in it", () => {
    const xyz = packed("1,1,1 5,1,2 1,4,3 1,1,7");
    const frame = xyz.fillLocalXYTriangleFrame(0, 1, 2);
    // Halfway along both edges, which is the middle of the third one, and 10 above it
    expect(frame?.multiplyInversePoint3d(Point3d.create(3, 2.5, 12.5))).toEqual(Point3d.create(0.5, 0.5, 10));
    // Point 3 lies straight above point 0, so the triangle has no area in xy; index 4 below does
    // not exist.
    expect(xyz.fillLocalXYTriangleFrame(0, 1, 3)).toBeUndefined();
    expect(xyz.fillLocalXYTriangleFrame(0, 1, 4)).toBeUndefined();
  });

  test("tells how far it is from planes and from other arrays", () => {
    const plane = Plane3dByOriginAndUnitNormal.createXYPlane();
    const xyz = packed("1,1,0 5,1,.5");
    // A distance equal to the tolerance still counts as close.
    expect([xyz.isCloseToPlane(plane, 0.5), xyz.isCloseToPlane(plane, 0.4)]).toEqual([true, false]);
    // The third point of the second array has no partner and is left out, leaving the distances 3
    // and 0.5.
    const range = GrowableXYZArray.distanceRangeBetweenCorrespondingPoints(xyz, packed("1,1,3 5,1,0 0,0"));
    expect([range.low, range.high]).toEqual([0.5, 3]);
    expect(GrowableXYZArray.isAlmostEqual(undefined, undefined)).toBe(true);
    expect(GrowableXYZArray.isAlmostEqual(new GrowableXYZArray(), undefined)).toBe(false);
  });

  test("goes back to its cache empty, and comes out again", () => {
    const cache = new GrowableXYZArrayCache();
    const arrays = [cache.grabAndFill(pointsFromText("1,2")), cache.grabFromCache()];
    const [first, second] = arrays;
    cache.dropAllToCache(arrays);
    expect(arrays).toEqual([]);
    // Sets are compared because the order in which the cache hands its arrays out does not matter
    // here.
    expect(new Set([cache.grabFromCache(), cache.grabFromCache()])).toEqual(new Set([first, second]));
    expect([first.length, second.length]).toEqual([0, 0]);
  });
});
