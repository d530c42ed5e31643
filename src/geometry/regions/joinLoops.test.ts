import { expect, test } from "vitest";
import { BSplineCurve3d } from "#geometry/bspline/BSplineCurve3d.ts";
import { Arc3d } from "#geometry/curves/Arc3d.ts";
import { Loop } from "#geometry/curves/chains/Loop.ts";
import { ParityRegion } from "#geometry/curves/chains/ParityRegion.ts";
import { UnionRegion } from "#geometry/curves/chains/UnionRegion.ts";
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
const union = (...loops: Loop[]) => {
  const region = UnionRegion.create();
  for (const loop of loops) region.tryAddChild(loop);
  return region;
};
/** Turns a polygon, and rounds it as files do. */
const turned = (loop: Loop) => {
  const [c, s] = [Math.cos(0.5), Math.sin(0.5)];
  const round = (value: number) => Math.round(value * 1e6) / 1e6;
  const [{ points }] = loop.children as LineString3d[];
  return Loop.createPolygon(points.map(({ x, y }) => Point3d.create(round(c * x - s * y), round(s * x + c * y))));
};
/** Leads from -2 to 2, as high as 1. */
const hill = BSplineCurve3d.createUniformKnots(pointsFromText("-2,0 0,2 2,0"), 3) as BSplineCurve3d;
const ground = Loop.create(hill, LineString3d.createPoints(pointsFromText("2,0 2,-3 -2,-3 -2,0")));
const foot = hill.clonePartialCurve(0.55, 0.62) as BSplineCurve3d;
const [left, right] = [foot.startPoint(), foot.endPoint()];
const tower = Loop.create(foot, LineString3d.createPoints([right, at(right.x, 3), at(left.x, 3), left]));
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
  ["a window", ParityRegion.createLoops([square(0, 4), square(1, 2)]), { area: 15, length: 20, edges: 8 }],
  ["an area inside another one", union(square(0, 4), square(1, 2)), { area: 16, length: 16, edges: 4 }],
  ["areas side by side", union(polygon("2,0 5,0 5,2 2,2"), square(0, 2)), { area: 10, length: 14, edges: 4 }],
  [
    "circles that cross",
    union(...[0, 1].map((x) => Loop.create(Arc3d.createXY(at(x, 0), 1)))),
    { area: 5.0548, length: 8.3776, edges: 2 },
  ],
  ["a tower along a spline", ParityRegion.createLoops([ground, tower]), { area: 15.2352, length: 18.6545, edges: 8 }],
])("the outline of %s", (_, region, expected) => {
  for (const distance of [0, 1e6]) {
    const joined = joinLoops(
      region.cloneTransformed(Transform.createTranslationXYZ(distance, distance, 0)) as AnyRegion,
    );
    const measured = {
      area: RegionOps.computeXYArea(joined),
      length: joined.sumLengths(),
      edges: joined.collectCurvePrimitives().flatMap(listEdges).length,
    };
    expect(measured).toEqual({
      area: expect.closeTo(expected.area, 3),
      length: expect.closeTo(expected.length, 3),
      edges: expected.edges,
    });
  }
});
