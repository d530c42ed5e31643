/*
 * Exercises the packed xy array from filling to measuring. Small literal arrays are built from
 * flat coordinates, changed in place or copied, and then compared exactly as "x,y" text, or within
 * 1e-12 where a rotation brings rounding. Steps within a test build on each other, since most
 * calls change the same array, so reordering them changes the expected values.
 */
import { describe, expect, test } from "vitest";
import { Angle } from "#geometry/foundation/Angle.ts";
import { Point2d } from "#geometry/foundation/Point2d.ts";
import { Point3d } from "#geometry/foundation/Point3d.ts";
import { Range2d } from "#geometry/foundation/Range2d.ts";
import { Matrix3d } from "#geometry/matrices/Matrix3d.ts";
import { Transform } from "#geometry/matrices/Transform.ts";
import { GrowableXYArray, type XYDataVariant } from "./GrowableXYArray.ts";
import { GrowableXYZArray } from "./GrowableXYZArray.ts";

/**
 * A Float64Array is read as x, y pairs whatever its length, whereas a plain list of three numbers
 * would count as one point with a z.
 */
const packed = (...coordinates: number[]) => GrowableXYArray.create(Float64Array.from(coordinates));
/**
 * Stops at the length in use, so leftovers in the spare room of the buffer don't show.
 */
const toText = (xy: GrowableXYArray) =>
  Array.from(
    { length: xy.length },
    (_, i) => `${xy.getXAtUncheckedPointIndex(i)},${xy.getYAtUncheckedPointIndex(i)}`,
  ).join(" ");

describe("GrowableXYArray", () => {
  test.each<[string, XYDataVariant, string]>([
    ["points", [Point2d.create(1, 2), Point3d.create(3, 4, 5)], "1,2 3,4"],
    [
      "number arrays",
      [
        [1, 2],
        [3, 4, 5],
      ],
      "1,2 3,4",
    ],
    ["packed points, without z", GrowableXYZArray.create([[1, 2, 3]]), "1,2"],
    ["packed numbers, without an incomplete point", Float64Array.of(1, 2, 3), "1,2"],
    ["all kinds nested", [[packed(1, 2)], [[[3, 4]]]], "1,2 3,4"],
  ])("is made of %s", (_, data, expected) => {
    // The array passed as result starts with a point 9,9, which must be gone: create clears it
    // before appending.
    expect(toText(GrowableXYArray.create(data, packed(9, 9)))).toBe(expected);
  });

  test("appends points of its own and of others", () => {
    const xy = packed(0, 0, 4, 8);
    expect(xy.pushFromGrowableXYArray(xy)).toBe(2);
    // The first call makes the length 5, so index 5 is just past the end and appends nothing.
    expect([xy.pushFromGrowableXYArray(xy, 1), xy.pushFromGrowableXYArray(xy, 5)]).toEqual([1, 0]);
    // A quarter of the way from 0,0 to 4,8 gives 1,2.
    xy.pushInterpolatedFromGrowableXYArray(xy, 0, 0.25, 1);
    xy.pushInterpolatedFromGrowableXYArray(xy, 0, 0.25, 6);
    expect([xy.transferFromGrowableXYArray(0, xy, 1), xy.transferFromGrowableXYArray(6, xy, 1)]).toEqual([true, false]);
    expect(toText(xy)).toBe("4,8 4,8 0,0 4,8 4,8 1,2");
    xy.reverseInPlace();
    xy.resize(2);
    // The slot of the third point still holds 4,8 from before the shortening; only the padding
    // turns it into 0,0.
    xy.resize(3, true);
    expect(toText(xy.clone())).toBe("1,2 4,8 0,0");
  });

  test("shows packed points from above, moved first if asked", () => {
    const xyz = GrowableXYZArray.create([[1, 2, 3]]);
    // The third entry of the first row adds z to x, so x = 1 + 3 + 10 = 14 shows that z takes part
    // before it is dropped.
    const tilt = Transform.createRowValues(1, 0, 1, 10, 0, 1, 0, 20, 0, 0, 1, 30);
    expect(toText(GrowableXYArray.createFromGrowableXYZArray(xyz, tilt, packed(9, 9, 9, 9)))).toBe("14,22");
    expect(toText(GrowableXYArray.createFromGrowableXYZArray(xyz))).toBe("1,2");
  });

  test("turns there and back", () => {
    const turn = Matrix3d.createRotationAroundAxisIndex(2, Angle.createDegrees(90));
    const transform = Transform.createOriginAndMatrix(Point3d.create(5, 6, 7), turn);
    const xy = packed(1, 0, 0, 2);
    // The transforms overwrite the coordinates, so a copy is needed to compare with.
    const original = xy.clone();
    xy.multiplyTransformInPlace(transform);
    expect(xy.isAlmostEqual(packed(5, 7, 3, 6), 1e-12)).toBe(true);
    expect(xy.tryTransformInverseInPlace(transform)).toBe(true);
    expect(xy.isAlmostEqual(original, 1e-12)).toBe(true);
    // The matrix alone turns about the origin: 1,0 goes to 0,1 and 0,2 to -2,0.
    xy.multiplyMatrix3dInPlace(turn);
    expect(xy.isAlmostEqual(packed(0, 1, -2, 0), 1e-12)).toBe(true);
    // A scale of 0 in y flattens the points onto a line, which has no inverse.
    expect(
      xy.tryTransformInverseInPlace(Transform.createOriginAndMatrix(undefined, Matrix3d.createScale(1, 0, 1))),
    ).toBe(false);
  });

  test("measures", () => {
    const square = packed(0, 0, 1, 0, 1, 1, 0, 1);
    // Starts as the single point 5,5, which stays the upper corner because extending never shrinks
    // a range.
    const range = Range2d.createXYXY(5, 5, 5, 5);
    square.extendRange(range, Transform.createTranslationXYZ(1, 2, 3));
    expect(range).toEqual(Range2d.createXYXY(1, 2, 5, 5));
    // The path is 3 long, not 4, as the closing side isn't counted, while the area does close the
    // polygon.
    expect([square.areaXY(), square.sumLengths(), square.crossProductIndexIndexIndex(0, 1, 3)]).toEqual([1, 3, 1]);
    expect(square.crossProductXAndYIndexIndex({ x: 0, y: -1 }, 0, 1)).toBe(-1);
    expect(square.crossProductIndexIndexIndex(0, 1, 4)).toBeUndefined();
    expect(square.interpolate(0, 0.5, 2)).toEqual(Point2d.create(0.5, 0.5));
    // Points 1 and 2 are equal and keep their index order; point 3 precedes them by its smaller y.
    expect([...packed(1, 0, 0, 5, 0, 5, 0, 1).sortIndicesLexical()]).toEqual([3, 1, 2, 0]);
  });
});
