/*
 * Checks the outlines that `joinLoops` returns by their area, length and number of edges rather
 * than curve by curve. Small helpers build regions from polygons, arcs and a spline, and a table
 * pairs each region with its expected numbers. Every case runs at several sizes and places, and
 * the results are scaled back so that one set of numbers fits all. A last test is about a region
 * that must come back untouched.
 */
import { expect, test } from "vitest";
import { BSplineCurve3d } from "#geometry/bspline/BSplineCurve3d.ts";
import { Arc3d } from "#geometry/curves/Arc3d.ts";
import { Loop } from "#geometry/curves/chains/Loop.ts";
import { ParityRegion } from "#geometry/curves/chains/ParityRegion.ts";
import { UnionRegion } from "#geometry/curves/chains/UnionRegion.ts";
import { LineSegment3d } from "#geometry/curves/LineSegment3d.ts";
import { LineString3d } from "#geometry/curves/LineString3d.ts";
import { Point3d } from "#geometry/foundation/Point3d.ts";
import { Transform } from "#geometry/matrices/Transform.ts";
import { listEdges } from "#geometry/solids/alignLoops.ts";
import { pointsFromText } from "#geometry/testing/pointsFromText.ts";
import { joinLoops } from "./joinLoops.ts";
import { RegionOps } from "./RegionOps.ts";
import type { AnyRegion } from "./uniteRegions.ts";

const at = (x: number, y: number) => Point3d.create(x, y);
const polygon = (text: string) => Loop.createPolygon(pointsFromText(text));
const square = (low: number, high: number) => polygon(`${low},${low} ${high},${low} ${high},${high} ${low},${high}`);
/**
 * With more than one child, `joinLoops` unites at once without looking whether edges meet, so
 * parts that lie apart or inside each other are cut too.
 */
const union = (...loops: Loop[]) => {
  const region = UnionRegion.create();
  for (const loop of loops) region.tryAddChild(loop);
  return region;
};
/** A square between two half circles. */
const slot = (x: number) => {
  // `start` counts in full turns. The right arc goes from 0.75 to 1.25, past the full turn, so
  // that both halves run counterclockwise.
  const arc = (center: number, start: number) => Arc3d.createXY(at(center, 4), 1).clonePartialCurve(start, start + 0.5);
  const [left, right] = [arc(x, 0.25), arc(x + 1, 0.75)];
  const [lower, upper] = [
    LineSegment3d.create(left.endPoint(), right.startPoint()),
    LineSegment3d.create(right.endPoint(), left.startPoint()),
  ];
  return Loop.create(lower, right, upper, left);
};
/** Turns a polygon, and rounds it as files do. */
const turned = (loop: Loop) => {
  const [c, s] = [Math.cos(0.5), Math.sin(0.5)];
  // Moves a coordinate by at most 5e-7, so edges that lay on each other may come apart, but by
  // less than the tolerance of 1e-5 at size 1.
  const round = (value: number) => Math.round(value * 1e6) / 1e6;
  const [{ points }] = loop.children as LineString3d[];
  return Loop.createPolygon(points.map(({ x, y }) => Point3d.create(round(c * x - s * y), round(s * x + c * y))));
};
/** Leads from -2 to 2, as high as 1. */
const hill = BSplineCurve3d.createUniformKnots(pointsFromText("-2,0 0,2 2,0"), 3) as BSplineCurve3d;
/**
 * The hill is y = 1 - x²/4, with 2.6667 under it and 12 in the rectangle below. The square across
 * it shares 0.4792 with this, so parity leaves 14.6667 + 1 - 2 * 0.4792 = 14.7083.
 */
const ground = Loop.create(hill, LineString3d.createPoints(pointsFromText("2,0 2,-3 -2,-3 -2,0")));
/**
 * Cut from the hill itself, between x = 0.2 and 0.48, so that the tower and the ground share this
 * stretch and it must vanish from the outline.
 */
const foot = hill.clonePartialCurve(0.55, 0.62) as BSplineCurve3d;
const [left, right] = [foot.startPoint(), foot.endPoint()];
const tower = Loop.create(foot, LineString3d.createPoints([right, at(right.x, 3), at(left.x, 3), left]));
/**
 * Its sill lies on the lower edge of `square(0, 4)`. The outline loses that 1 and gains two sides
 * and a top: 16 - 1 + 5 = 20.
 */
const door = polygon("1,0 2,0 2,2 1,2");

test.each<[string, AnyRegion, { area: number; length: number; edges: number }]>([
  [
    "a door down to the edge of its wall",
    ParityRegion.createLoops([square(0, 4), door]),
    { area: 14, length: 20, edges: 8 },
  ],
  [
    "the same, turned and rounded",
    ParityRegion.createLoops([turned(square(0, 4)), turned(door)]),
    { area: 14, length: 20, edges: 8 },
  ],
  [
    "a door beside a slit",
    ParityRegion.createLoops([square(0, 4), door, polygon("3,1 3.01,1 3.01,3 3,3")]),
    { area: 13.98, length: 24.02, edges: 12 },
  ],
  [
    "a door that begins a few thousandths of a millimetre above the edge",
    ParityRegion.createLoops([square(0, 4), polygon("1,0.000003 2,0.000003 2,1 1,1")]),
    { area: 15, length: 18, edges: 8 },
  ],
  [
    "a niche that begins a few thousandths of a millimetre beside the edge",
    ParityRegion.createLoops([square(0, 4), polygon("0.000003,2 1,2 1,3 0.000003,3")]),
    { area: 15, length: 18, edges: 8 },
  ],
  [
    "a rectangle with corners where it crosses an edge",
    ParityRegion.createLoops([square(0, 4), polygon("3,1 4,1 5,1 5,3 4,3 3,3")]),
    { area: 16, length: 24, edges: 12 },
  ],
  ["a polygon that crosses itself", polygon("0,0 2,2 2,0 0,1"), { area: 5 / 3, length: 8.0645, edges: 6 }],
  ["a window", ParityRegion.createLoops([square(0, 4), square(1, 2)]), { area: 15, length: 20, edges: 8 }],
  ["an area inside another one", union(square(0, 4), square(1, 2)), { area: 16, length: 16, edges: 4 }],
  [
    "a triangle that nearly touches where a line and an arc join",
    union(polygon("9,2 4,3 5,-1"), slot(4 + 1.5e-5)),
    { area: 14.6416, length: 22.5053, edges: 7 },
  ],
  [
    "a square across a spline",
    ParityRegion.createLoops([ground, polygon("-0.5,0.5 0.5,0.5 0.5,1.5 -0.5,1.5")]),
    { area: 14.7083, length: 18.5912, edges: 12 },
  ],
  ["areas side by side", union(polygon("2,0 5,0 5,2 2,2"), square(0, 2)), { area: 10, length: 14, edges: 4 }],
  [
    "circles that cross",
    union(...[0, 1].map((x) => Loop.create(Arc3d.createXY(at(x, 0), 1)))),
    { area: 5.0548, length: 8.3776, edges: 2 },
  ],
  ["a tower along a spline", ParityRegion.createLoops([ground, tower]), { area: 15.2352, length: 18.6545, edges: 8 }],
])("the outline of %s", (_, region, expected) => {
  // Size, then distance from the origin. The tolerance shrinks with regions whose diagonal is
  // below 1: the wall of 4 by 4 gets 1e-5 at size 1, but about 5.7e-8 at size 0.001.
  const places = [
    [1, 0],
    [1e-3, 0],
    [1, 1e6],
  ];
  for (const [size, distance] of places) {
    const place = Transform.createRowValues(size, 0, 0, distance, 0, size, 0, distance, 0, 0, size, 0);
    const joined = joinLoops(region.cloneTransformed(place) as AnyRegion);
    const measured = {
      area: (RegionOps.computeXYArea(joined) ?? 0) / size ** 2,
      length: joined.sumLengths() / size,
      edges: joined.collectCurvePrimitives().flatMap(listEdges).length,
    };
    // Two digits allow a difference of less than 0.005 after scaling back, but the number of edges
    // must be exact, which shows leftover cuts.
    expect(measured, `size ${size}, at ${distance}`).toEqual({
      area: expect.closeTo(expected.area, 2),
      length: expect.closeTo(expected.length, 2),
      edges: expected.edges,
    });
  }
});

test("a region of impossible size stays as it is", () => {
  const scale = Transform.createScaleAboutPoint(at(0, 0), 1e12);
  // These loops cross, so at a common size they would be cut. Here coordinates reach 3e12, beyond
  // `largestCoordinate`, and the very same object must return.
  const region = ParityRegion.createLoops([ground, square(-1, 2)]).cloneTransformed(scale) as AnyRegion;
  expect(joinLoops(region)).toBe(region);
});
