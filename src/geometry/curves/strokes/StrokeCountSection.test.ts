/*
 * Checks that sections of different size can be given equal stroke counts and equal distance
 * intervals, as joining them by facets needs. Each section is built from a path or region, a
 * visitor then evens out the counts, and only after that are strokes taken and distances aligned.
 * Sections whose structure differs must be refused.
 */
import { expect, test } from "vitest";
import { Arc3d } from "#geometry/curves/Arc3d.ts";
import { BagOfCurves } from "#geometry/curves/chains/BagOfCurves.ts";
import { Loop } from "#geometry/curves/chains/Loop.ts";
import { ParityRegion } from "#geometry/curves/chains/ParityRegion.ts";
import { Path } from "#geometry/curves/chains/Path.ts";
import { LineSegment3d } from "#geometry/curves/LineSegment3d.ts";
import { LineString3d } from "#geometry/curves/LineString3d.ts";
import { Point3d } from "#geometry/foundation/Point3d.ts";
import { pointsFromText } from "#geometry/testing/pointsFromText.ts";
import { StrokeCountMapVisitorApplyMaxCount } from "./StrokeCountMapMultipassVisitor.ts";
import { StrokeCountSection } from "./StrokeCountSection.ts";
import { StrokeOptions } from "./StrokeOptions.ts";

const options = new StrokeOptions();
options.maxEdgeLength = 1;

/** An arc and a line string of two edges. */
function createPath(radius: number): Path {
  // The quarter arc ends at (0, radius), where the line string starts. The edges after it are
  // radius and √2 · radius long.
  const arc = Arc3d.createXY(Point3d.createZero(), radius).clonePartialCurve(0, 0.25);
  const end = Point3d.create(0, radius);
  return Path.create(
    arc,
    LineString3d.createPoints([end, Point3d.create(-radius, radius), Point3d.create(-2 * radius, 0)]),
  );
}

test("sections agree on counts and on distances, curve by curve and edge by edge", () => {
  // The largest radius stands in the middle, so neither the first nor the last section can simply
  // lend its counts to the others.
  const sections = [1, 5, 3].map((radius) => StrokeCountSection.create(createPath(radius), options));
  expect(StrokeCountSection.areSectionsCompatible(sections, true)).toBe(false);
  const visitor = new StrokeCountMapVisitorApplyMaxCount();
  expect(StrokeCountSection.runMultiPassVisitorAtCorrespondingPrimitives(sections, visitor)).toBe(true);
  expect(StrokeCountSection.areSectionsCompatible(sections, true)).toBe(true);
  // The counts add up to 8 + 5 + 8 = 21 strokes, hence 22 points, with the joint between arc and
  // line string counted once.
  const numPoints = sections.map((section) => {
    const strokes = section.getStrokes();
    return strokes instanceof LineString3d && strokes.numPoints();
  });
  // The arc of radius 5 has 8 strokes, its edges have 5 and 8.
  expect(numPoints).toEqual([22, 22, 22]);
  expect(StrokeCountSection.enforceCompatibleDistanceSums(sections)).toBe(true);
  const intervals = sections.map(({ chains }) => chains[0].maps.map(({ a0, a1 }) => [a0, a1]));
  expect(intervals[0]).toEqual(intervals[1]);
  // The longest arc, a quarter turn at radius 5, sets the interval for the arcs of all sections.
  expect(intervals[0][0][1]).toBeCloseTo(2.5 * Math.PI, 10);
  // Exact equality holds because the end of one interval and the start of the next are assigned
  // from the same running sum.
  expect(intervals[0][1][0]).toBe(intervals[0][0][1]);
});

test("sections of another structure don't match, and a bag has none", () => {
  const square = Loop.createPolygon(pointsFromText("0,0 1,0 1,1 0,1"));
  const withHole = StrokeCountSection.create(ParityRegion.createLoops([square, square.clone()]));
  const single = StrokeCountSection.create(Path.create(LineSegment3d.createXYXY(0, 0, 1, 0)));
  // Two chains against one: this fails even when counts are not compared.
  expect(StrokeCountSection.areSectionsCompatible([withHole, single], false)).toBe(false);
  expect(StrokeCountSection.enforceCompatibleDistanceSums([withHole, single])).toBe(false);
  expect((withHole.getStrokes() as ParityRegion).children.length).toBe(2);
  expect(StrokeCountSection.create(BagOfCurves.create(square)).chains).toEqual([]);
});
