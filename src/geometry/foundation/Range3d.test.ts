/*
 * Checks the 3D box against literals and against results worked out independently from seeded
 * random points. Tables run the same assertions over ordinary, touching, flat and null boxes,
 * while the larger point test sends one set of points through the different extend methods and
 * expects the same box from them. Further tests cover local coordinates, the winding of faces and
 * freezing. The unit box is shared throughout, so tests that change a range work on a clone or a
 * new box.
 */
import { describe, expect, test } from "vitest";
import { Matrix3d } from "#geometry/matrices/Matrix3d.ts";
import { Transform } from "#geometry/matrices/Transform.ts";
import { seededRandom } from "#geometry/testing/seededRandom.ts";
import { Angle } from "./Angle.ts";
import { AxisIndex } from "./Geometry.ts";
import { Point3d, Vector3d } from "./Point3d.ts";
import { Range3d } from "./Range3d.ts";
import { RangeBase } from "./RangeBase.ts";

const ends = (range: Range3d) => (range.isNull ? undefined : [...range.low.toArray(), ...range.high.toArray()]);
/**
 * The corners are taken as given, without sorting, so a low above its high makes a null box.
 */
const box = (xA: number, yA: number, zA: number, xB: number, yB: number, zB: number) =>
  new Range3d(xA, yA, zA, xB, yB, zB);
const unitBox = box(0, 0, 0, 1, 1, 1);

describe("Range3d", () => {
  // A record without corners reads both as the origin and gives a single point, whereas an empty
  // list or no value gives a null range.
  test.each([
    ["corners in the wrong order", { low: [4, 5, 6], high: [1, 2, 3] }, [1, 2, 3, 4, 5, 6]],
    ["points", [[1, 5, 0], { x: 3, y: 2, z: -1 }], [1, 2, -1, 3, 5, 0]],
    ["no points", [], undefined],
    ["a record without corners", {}, [0, 0, 0, 0, 0, 0]],
    ["nothing", undefined, undefined],
    ["a null range", JSON.parse(JSON.stringify(Range3d.createNull())), undefined],
  ])("from JSON: %s", (_, json, expected) => {
    const range = Range3d.fromJSON(json as never);
    expect(ends(range)).toEqual(expected);
    expect(ends(Range3d.fromJSON(JSON.parse(JSON.stringify(range))))).toEqual(expected);
  });

  // The last column is the distance. For the boxes apart, x touches and the gaps are 4 − 1 = 3 on
  // y and 5 − 1 = 4 on z, hence 5.
  test.each([
    ["overlap", [0.5, 0, 0, 5, 5, 5], [0.5, 0, 0, 1, 1, 1], [0, 0, 0, 5, 5, 5], 0],
    ["share a face", [1, 0, 0, 2, 1, 1], [1, 0, 0, 1, 1, 1], [0, 0, 0, 2, 1, 1], 0],
    ["apart", [1, 4, 5, 2, 5, 6], undefined, [0, 0, 0, 2, 5, 6], 5],
    ["null", undefined, undefined, [0, 0, 0, 1, 1, 1], RangeBase._EXTREME_POSITIVE],
  ])("common part, union and distance: %s", (_, other, common, union, distance) => {
    // Six numbers hold two corners: the first point is read from the front, the second from index
    // 3 on.
    const range = other ? Range3d.create(Point3d.fromJSON(other), Point3d.fromJSON(other.slice(3))) : new Range3d();
    expect(ends(unitBox.intersect(range))).toEqual(common);
    expect(ends(range.intersect(unitBox))).toEqual(common);
    expect(unitBox.distanceToRange(range)).toBe(distance);
    expect(ends(range.union(unitBox))).toEqual(union);
    expect(ends(unitBox.union(range, range))).toEqual(union);
  });

  test("a margin widens the intersection test", () => {
    // The unit box ends at x = 1, so a margin of 0.5 reaches 1.5: 1.4 is within, 1.6 is not. A
    // margin of −0.5 pulls the limit back to 0.5, which leaves out even the overlapping 0.9.
    expect(unitBox.intersectsRange(box(1.4, 0, 0, 2, 1, 1), 0.5)).toBe(true);
    expect(unitBox.intersectsRange(box(1.6, 0, 0, 2, 1, 1), 0.5)).toBe(false);
    expect(unitBox.intersectsRange(box(0.9, 0, 0, 2, 1, 1), -0.5)).toBe(false);
  });

  test("contains its points however they are given, and nothing more", () => {
    const random = seededRandom(1);
    const points = Array.from({ length: 100 }, () => new Point3d(random.signed(), random.signed(), random.signed()));
    const transform = Transform.createFixedPointAndMatrix(
      points[0],
      Matrix3d.createRotationAroundAxisIndex(AxisIndex.Y, Angle.createDegrees(25)),
    );
    // The accessor methods make extendArray take its indexed branch instead of reading array
    // elements.
    const packed = {
      length: points.length,
      getXAtUncheckedPointIndex: (i: number) => points[i].x,
      getYAtUncheckedPointIndex: (i: number) => points[i].y,
      getZAtUncheckedPointIndex: (i: number) => points[i].z,
    };
    const moved = points.map((point) => transform.multiplyPoint3d(point));
    // The explicit comparison is needed because the default sort compares numbers as text. Index 0
    // is then the least and index 99 the greatest of the 100 values.
    const sorted = (axis: number) => moved.map((point) => point.at(axis)).sort((a, b) => a - b);
    const low = [0, 1, 2].map((axis) => sorted(axis)[0]);
    const high = [0, 1, 2].map((axis) => sorted(axis)[99]);
    const numbers = points.slice(0, 30).flatMap((point) => point.toArray());
    // The three parts hold 30, 30 and 40 points as packed numbers, point objects and nested
    // coordinate arrays, so reading them takes different branches and recursion.
    const nested = [
      Float64Array.from(numbers),
      points.slice(30, 60),
      [points.slice(60).map((point) => point.toArray())],
    ];

    const ranges = {
      array: new Range3d(),
      packed: new Range3d(),
      twice: new Range3d(),
      back: new Range3d(),
      weighted: new Range3d(),
    };
    ranges.array.extendArray(points, transform);
    ranges.packed.extendArray(packed, transform);
    // Applying the inverse of the inverse is the original map, so the expected box stays the same.
    ranges.back.extendInverseTransformedArray(packed, transform.inverse() ?? Transform.createIdentity());
    for (const { x, y, z } of points) {
      ranges.twice.extendTransformTransformedXYZ(transform, Transform.createIdentity(), x, y, z);
      // The weight 2 cancels: the transform also multiplies its origin by the weight before the
      // division by it.
      ranges.weighted.extendTransformedXYZW(transform, 2 * x, 2 * y, 2 * z, 2);
    }
    for (const [name, range] of Object.entries({
      ...ranges,
      nested: Range3d.createFromVariantData(nested, transform),
    })) {
      // The routes round differently, so the corners are compared within a tolerance.
      expect(range.isAlmostEqual(box(low[0], low[1], low[2], high[0], high[1], high[2])), name).toBe(true);
    }
  });

  test("a map without an inverse adds nothing", () => {
    const range = unitBox.clone();
    // Scaling by zero on the axes collapses space to one point, so the matrix cannot be inverted.
    const flat = Transform.createOriginAndMatrix(undefined, Matrix3d.createScale(0, 0, 0));
    expect(range.extendInverseTransformedXYZ(flat, 9, 9, 9)).toBe(false);
    range.extendInverseTransformedArray([Point3d.create(9, 9, 9)], flat);
    // NaN fails both comparisons on x, and the zeros on y and z already lie in the box. The next
    // call has weight 0, a point at infinity, and is skipped.
    range.extendXYZ(Number.NaN, 0, 0);
    range.extendXYZW(1, 1, 1, 0);
    expect(range).toEqual(unitBox);
  });

  // In the overhang case the other box spans 1 to 5 on x and 0 to 1 on y. This one sticks out by 1
  // at low x and at high y, so with factor 0.5 those sides move to −0.5 and 2.5.
  test.each([
    ["scaled by a negative factor", (r: Range3d) => r.scaleAboutCenterInPlace(-2), [-1, -1, 0, 3, 3, 0]],
    ["with a least length", (r: Range3d) => r.ensureMinLengths(1), [0, 0, -0.5, 2, 2, 0.5]],
    ["expanded", (r: Range3d) => r.expandInPlace(1), [-1, -1, -1, 3, 3, 1]],
    [
      "more where it overhangs",
      (r: Range3d) => r.extendWhenLarger(box(1, 0, 0, 5, 1, 0), 0.5),
      [-0.5, 0, 0, 2, 2.5, 0],
    ],
  ])("a flat box %s; a null one stays null", (_, change, expected) => {
    const range = box(0, 0, 0, 2, 2, 0);
    change(range);
    expect(ends(range)).toEqual(expected);
    const none = Range3d.createNull();
    change(none);
    // Just nullness is compared, since a change may move the corners of a null range and still
    // leave them crossed.
    expect(none.isNull).toBe(true);
  });

  test("maps the unit cube onto itself and back", () => {
    // The sides are 1, 2 and 4 long. Their reciprocals are exact in floating point, which lets the
    // round trip be compared without a tolerance.
    const range = box(1, 2, 3, 2, 4, 7);
    const toWorld = range.getLocalToWorldTransform();
    for (const corner of unitBox.corners()) {
      const point = toWorld.multiplyPoint3d(corner);
      expect(range.worldToLocal(point)).toEqual(corner);
      expect(range.localXYZToWorld(corner.x, corner.y, corner.z)).toEqual(point);
    }
    const flat = box(1, 2, 3, 2, 4, 3);
    const point = Point3d.create(1, 2, 3);
    expect(flat.worldToLocal(point)).toBeUndefined();
    expect(flat.worldToLocalArrayInPlace([point])).toBe(false);
    expect(point.toArray()).toEqual([1, 2, 3]);
    // The flat z side counts as 1 long here, so the inverse exists and takes the low corner to the
    // origin.
    expect(flat.getNpcToWorldRangeTransform().inverse()?.multiplyPoint3d(point).toArray()).toEqual([0, 0, 0]);
  });

  test("the corners of a face go counterclockwise as seen from outside", () => {
    // Ten points are passed in to show that a longer result is reused and cut to eight.
    const corners = unitBox.corners(Array.from({ length: 10 }, () => Point3d.createZero()));
    expect(corners).toHaveLength(8);
    for (const [index, outward] of [
      [-1, 0, 0],
      [1, 0, 0],
      [0, -1, 0],
      [0, 1, 0],
      [0, 0, -1],
      [0, 0, 1],
    ].entries()) {
      const [a, b, c, d] = Range3d.faceCornerIndices(index).map((i) => corners[i]);
      // On a unit cube the cross product of two edges is exactly the outward unit normal. Testing
      // the triangle a, c, d as well places the fourth corner on the correct side.
      expect(a.crossProductToPoints(b, c).isExactEqual(Vector3d.createFrom(outward)), `face ${index}`).toBe(true);
      expect(a.crossProductToPoints(c, d).isExactEqual(Vector3d.createFrom(outward)), `face ${index}`).toBe(true);
    }
    // Without an upward normal the list is reversed after closing, so it still starts and ends at
    // the same corner but runs clockwise.
    const section = unitBox.rectangleXY(0.5, false)?.map((point) => point.toArray().join());
    expect(section).toEqual(["0,0,0.5", "0,1,0.5", "1,1,0.5", "1,0,0.5", "0,0,0.5"]);
  });

  test("a frozen range refuses changes, its clone takes them", () => {
    // Freezing cannot be undone, so it is done to a clone and not to the shared box.
    const range = unitBox.clone();
    range.freeze();
    // The point has to lie outside: extendXYZ writes just when a side moves, and it is the write
    // to a frozen corner that throws in module code.
    expect(() => range.extendXYZ(5, 5, 5)).toThrow(TypeError);
    expect(() => range.setNull()).toThrow(TypeError);
    expect(range).toEqual(unitBox);
    const copy = range.clone();
    copy.extendXYZ(5, 5, 5);
    expect(copy.high.x).toBe(5);
  });
});
