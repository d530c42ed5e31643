import { describe, expect, test } from "vitest";
import { GrowableXYZArray } from "#geometry/arrays/GrowableXYZArray.ts";
import { Point3d, Vector3d } from "#geometry/foundation/Point3d.ts";
import { pointsFromText, pointsToText } from "#geometry/testing/pointsFromText.ts";
import { Arc3d } from "./Arc3d.ts";
import { accumulateGoodUnitPerpendicular } from "./accumulateGoodUnitPerpendicular.ts";
import type { Clipper } from "./Clipper.ts";
import { LineString3d } from "./LineString3d.ts";
import { StrokeOptions } from "./strokes/StrokeOptions.ts";

const create = (text: string) => LineString3d.createPoints(pointsFromText(text));
const edgesOf = (maxEdgeLength: number) => Object.assign(new StrokeOptions(), { maxEdgeLength });

describe("LineString3d", () => {
  test.each([
    ["segments share fractions whatever their length", "0,0 1,0 4,0", 0.5, "1,0"],
    ["the last segment goes on", "0,0 1,0 4,0", 1.25, "5.5,0"],
    ["the first segment goes on backwards", "0,0 1,0 4,0", -0.5, "-1,0"],
    ["a single point is everywhere", "2,3", 0.7, "2,3"],
    ["no points are at the origin", "", 0.7, "0,0"],
  ])("%s", (_, text, fraction, expected) => {
    expect(pointsToText([create(text).fractionToPoint(fraction)])).toBe(expected);
  });

  test("every fraction below 1 is on a segment, whatever their number", () => {
    const justBelow1 = 1 - 2 ** -53;
    for (let count = 1; count < 200; count++) {
      expect(LineString3d.mapGlobalToLocalFraction(justBelow1, count).index).toBe(count - 1);
    }
  });

  test("drops repeated points with all that belongs to them", () => {
    const lineString = create("0,0 0,0.6 0,1.2 0,1.8 0,3");
    const normals = lineString.ensureEmptySurfaceNormals();
    const params = lineString.ensureEmptyUVParams();
    const indices = lineString.ensureEmptyPointIndices();
    for (let i = 0; i < 5; i++) {
      normals.pushXYZ(0, 0, i);
      params.pushXY(i, i);
      indices.push(i);
    }
    lineString.removeDuplicatePoints(1);
    expect(pointsToText(lineString.points)).toBe("0,0 0,1.2 0,3");
    expect(Array.from(normals, ({ z }) => z)).toEqual([0, 2, 4]);
    expect([0, 1, 2].map((i) => params.getXAtUncheckedPointIndex(i))).toEqual([0, 2, 4]);
    expect([indices.length, indices.back()]).toEqual([3, 4]);
  });

  test.each([
    ["repeated points once", "0,0 10,0 10,0 10,5", undefined, "0,0 10,0 10,5"],
    ["segments divided", "0,0 10,0 10,1", 3, "0,0 2.5,0 5,0 7.5,0 10,0 10,1"],
  ])("strokes itself: %s", (_, text, maxEdgeLength, expected) => {
    const strokes = create("0,0");
    const options = maxEdgeLength === undefined ? undefined : edgesOf(maxEdgeLength);
    create(text).emitStrokes(strokes, options);
    expect(pointsToText(strokes.points)).toBe(expected);
  });

  test("receives fractions and derivatives when it was made for them", () => {
    const options = Object.assign(new StrokeOptions(), { needNormals: true, needParams: true });
    const strokes = LineString3d.createForStrokes(5, options);
    const arc = Arc3d.createXY(Point3d.createZero(), 1).clonePartialCurve(0, 0.5);
    strokes.appendFractionalStrokePoints(arc, 2);
    strokes.appendFractionalStrokePoints(arc, 2, 1, 0.5);
    expect([0, 1, 2, 3].map((i) => strokes.fractions?.atUncheckedIndex(i))).toEqual([0, 0.5, 1, 0.75]);
    const derivative = arc.fractionToPointAndDerivative(0.75).direction;
    expect(strokes.packedDerivatives?.getPoint3dAtUncheckedPointIndex(3).isAlmostEqual(derivative)).toBe(true);
    expect(strokes.numPoints()).toBe(5);
    const again = strokes.clone();
    again.reverseInPlace();
    again.reverseInPlace();
    expect(Array.from(again.packedDerivatives ?? [])).toEqual(Array.from(strokes.packedDerivatives ?? []));
  });

  test("announces the stretches inside a clipper segment by segment", () => {
    // Everything with x below 15
    const clipper: Clipper = {
      isPointOnOrInside: ({ x }) => x <= 15,
      announceClippedSegmentIntervals(fraction0, fraction1, pointA, pointB, announce) {
        const end = pointA.x === pointB.x ? 1 : Math.min(fraction1, (15 - pointA.x) / (pointB.x - pointA.x));
        if (!(end > fraction0)) return false;
        announce?.(fraction0, end);
        return true;
      },
      announceClippedArcIntervals: () => false,
    };
    const lineString = create("0,0 10,0 20,0 30,0 40,0");
    const intervals: number[][] = [];
    expect(
      lineString.announceClipIntervals(clipper, (...interval) => intervals.push(interval.slice(0, 2) as number[])),
    ).toBe(true);
    expect(intervals).toEqual([
      [0, 0.25],
      [0.25, 0.375],
    ]);
    expect(create("0,0").announceClipIntervals(clipper)).toBe(false);
  });

  test.each([
    ["vertices", LineString3d.createRegularPolygonXY(Point3d.create(1, 2), 4, 2), "3,2 1,4 -1,2 1,0 3,2"],
    ["a rectangle", LineString3d.createRectangleXY(Point3d.create(1, 2, 3), 4, -1), "1,2,3 5,2,3 5,1,3 1,1,3 1,2,3"],
  ])("makes polygons: %s", (_, polygon, expected) => {
    expect(pointsToText(polygon.points)).toBe(expected);
  });

  test("a polygon made by its edges has them at the radius", () => {
    const hexagon = LineString3d.createRegularPolygonXY(Point3d.createZero(), 6, 3, false);
    expect(hexagon.getIndexedSegment(0)?.fractionToPoint(0.5).isAlmostEqual(Point3d.create(3, 0))).toBe(true);
    expect(hexagon.closestPoint(Point3d.createZero())?.a).toBeCloseTo(3, 12);
  });
});

test("perpendiculars of a polyline skip segments that have none, and never cancel out", () => {
  const { packedPoints } = create("0,0,0 0,0,1 1,0,1 2,0,1");
  const normal = new Vector3d();
  const add = (direction: number) =>
    accumulateGoodUnitPerpendicular(
      packedPoints,
      Vector3d.unitZ(),
      direction > 0 ? 0 : 3,
      direction,
      1,
      normal,
      new Vector3d(),
    );
  expect(add(1)).toBe(true);
  expect(pointsToText([normal])).toBe("0,1");
  expect(add(-1)).toBe(true);
  expect(normal.isAlmostEqual(Vector3d.create(0, 1))).toBe(true);
  expect(accumulateGoodUnitPerpendicular(packedPoints, Vector3d.unitX(), 2, 1, 1, normal, new Vector3d())).toBe(false);
});

test.each([
  ["45 degrees without tolerances", {}, 8],
  ["a largest edge", { maxEdgeLength: 0.1 }, 63],
  ["a chord", { chordTol: 0.001 }, 71],
  ["no more than 101 from a tolerance", { chordTol: 1e-9 }, 101],
  ["any number as the least", { chordTol: 1e-9, minStrokesPerPrimitive: 500 }, 500],
  ["a chord tolerance above the radius counts nothing", { chordTol: 5 }, 8],
])("a unit circle has strokes by %s", (_, tolerances, expected) => {
  expect(Object.assign(new StrokeOptions(), tolerances).applyTolerancesToArc(1)).toBe(expected);
});

test("points beyond the last one lie on the extension of the last segment", () => {
  const points = new GrowableXYZArray();
  const line = LineString3d.createPoints([0, 1, 3].map((x) => Point3d.create(x)));
  for (const [index, fraction] of [
    [0, 0.5],
    [1, 0.5],
    [2, 0.5],
  ])
    line.addResolvedPoint(index, fraction, points);
  expect(points.getPoint3dArray().map(({ x }) => x)).toEqual([0.5, 2, 4]);
});
