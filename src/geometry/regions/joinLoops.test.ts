import { expect, test } from "vitest";
import { BSplineCurve3d } from "#geometry/bspline/BSplineCurve3d.ts";
import { Arc3d } from "#geometry/curves/Arc3d.ts";
import { Loop } from "#geometry/curves/chains/Loop.ts";
import { ParityRegion } from "#geometry/curves/chains/ParityRegion.ts";
import { UnionRegion } from "#geometry/curves/chains/UnionRegion.ts";
import { LineString3d } from "#geometry/curves/LineString3d.ts";
import { Point3d } from "#geometry/foundation/Point3d.ts";
import { Transform } from "#geometry/matrices/Transform.ts";
import { pointsFromText } from "#geometry/testing/pointsFromText.ts";
import { joinLoops } from "./joinLoops.ts";
import { RegionOps } from "./RegionOps.ts";
import type { AnyRegion } from "./uniteRegions.ts";

const polygon = (text: string) => Loop.createPolygon(pointsFromText(text));
const square = (low: number, high: number) => polygon(`${low},${low} ${high},${low} ${high},${high} ${low},${high}`);
const union = (...loops: Loop[]) => {
  const region = UnionRegion.create();
  for (const loop of loops) region.tryAddChild(loop);
  return region;
};
/** Leads from -2 to 2, as high as 1. */
const hill = BSplineCurve3d.createUniformKnots(pointsFromText("-2,0 0,2 2,0"), 3) as BSplineCurve3d;
const ground = Loop.create(hill, LineString3d.createPoints(pointsFromText("2,0 2,-3 -2,-3 -2,0")));
const part = hill.clonePartialCurve(0.45, 0.55) as BSplineCurve3d;
const roof = [part.endPoint(), Point3d.create(0.2, 4), Point3d.create(-0.2, 4), part.startPoint()];
/** Stands on the hill. */
const tower = Loop.create(part, LineString3d.createPoints(roof));

test.each<[string, AnyRegion, number, number]>([
  ["a door down to the edge of its wall", ParityRegion.createLoops([square(0, 4), polygon("1,0 2,0 2,2 1,2")]), 14, 20],
  ["a window stays as it is", ParityRegion.createLoops([square(0, 4), square(1, 2)]), 15, 20],
  ["an area inside another one", union(square(0, 4), square(1, 2)), 16, 16],
  [
    "circles that cross",
    union(...[0, 1].map((x) => Loop.create(Arc3d.createXY({ x, y: 0, z: 0 }, 1)))),
    5.0548,
    8.3776,
  ],
  ["splines that run along each other", ParityRegion.createLoops([ground, tower]), 15.868, 20.6105],
])("%s", (_, region, area, length) => {
  for (const [size, x] of [
    [1, 0],
    [1e-4, 0],
    [1, 1e6],
  ]) {
    const place = Transform.createScaleAboutPoint({ x: 0, y: 0, z: 0 }, size);
    place.origin.set(x, x, 0);
    const joined = joinLoops(region.cloneTransformed(place) as AnyRegion);
    expect((RegionOps.computeXYArea(joined) ?? 0) / size ** 2).toBeCloseTo(area, 3);
    expect(joined.sumLengths() / size).toBeCloseTo(length, 3);
  }
});
