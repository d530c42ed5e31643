/*
 * Checks chains, regions and bags on small figures whose lengths, gaps and closest points can be
 * worked out by hand. Points are written as text, and strokes and closest points are turned back
 * into text to compare them at a glance. Questions about a collection come first, then operations
 * that change it in place or copy it with other curves. The last test is about a single arc and
 * its ellipse axes.
 */
import { describe, expect, test } from "vitest";
import { Arc3d } from "#geometry/curves/Arc3d.ts";
import { LineSegment3d } from "#geometry/curves/LineSegment3d.ts";
import { LineString3d } from "#geometry/curves/LineString3d.ts";
import { CloneWithExpandedLineStrings } from "#geometry/curves/queries/CloneWithExpandedLineStrings.ts";
import { GapSearchContext } from "#geometry/curves/queries/GapSearchContext.ts";
import { TransferWithSplitArcs } from "#geometry/curves/queries/TransferWithSplitArcs.ts";
import { AngleSweep } from "#geometry/foundation/AngleSweep.ts";
import { Point3d, Vector3d } from "#geometry/foundation/Point3d.ts";
import { Matrix3d } from "#geometry/matrices/Matrix3d.ts";
import { Transform } from "#geometry/matrices/Transform.ts";
import { Plane3dByOriginAndUnitNormal } from "#geometry/planes/Plane3dByOriginAndUnitNormal.ts";
import { pointsFromText, pointsToText } from "#geometry/testing/pointsFromText.ts";
import { BagOfCurves } from "./BagOfCurves.ts";
import { type AnyCurve, CurveCollection } from "./CurveCollection.ts";
import { Loop } from "./Loop.ts";
import { ParityRegion } from "./ParityRegion.ts";
import { Path } from "./Path.ts";
import { UnionRegion } from "./UnionRegion.ts";

const segment = (text: string) => {
  const [start, end] = pointsFromText(text);
  return LineSegment3d.create(start, end);
};
const square = () => Loop.createPolygon(pointsFromText("0,0 1,0 1,1 0,1"));

describe("CurveCollection", () => {
  test("a path is extended at its ends only, a loop nowhere", () => {
    const curves = () => [segment("0,0 1,0"), segment("1,0 1,1"), segment("1,1 0,1")];
    const closest = (target: CurveCollection, x: number, y: number) =>
      pointsToText([target.closestPoint(Point3d.create(x, y), true)?.point ?? Point3d.createZero()]);
    // Extended backwards, the first segment reaches -3,0, only 0.2 away, while the last one
    // reaches -3,1 at a distance of 0.8. With y = 0.9 the distances are 0.9 and 0.1, so the other
    // end wins.
    expect(closest(Path.createArray(curves()), -3, 0.2)).toBe("-3,0");
    expect(closest(Path.createArray(curves()), -3, 0.9)).toBe("-3,1");
    // The middle segment would pass through 1,-3 if it were extended. As it isn't, its joint at
    // 1,0 is closest.
    expect(closest(Path.createArray(curves()), 1, -3)).toBe("1,0");
    expect(closest(Loop.createArray(curves()), -3, 0.2)).toBe("0,0");
    expect(Path.create().closestPoint(Point3d.createZero())).toBeUndefined();
  });

  test("finds curves, parents and structure at any depth", () => {
    const loop = Loop.create(LineString3d.createPoints(pointsFromText("0,0 1,0 1,1")), segment("1,1 0,0"));
    const union = UnionRegion.create();
    union.tryAddChild(ParityRegion.createLoops([square(), loop]));
    const bag = BagOfCurves.create(Path.create(), union);
    expect(bag.findParentOfDescendant(loop.children[1])).toBe(loop);
    expect(bag.findParentOfDescendant(bag)).toBeUndefined();
    // Four edges of the square, two of the line string and the single segment; the empty path adds
    // none.
    expect(bag.collectCurvePrimitives(undefined, true, true).length).toBe(7);
    // The empty path comes first but has no curve to offer, so the search goes on to the square.
    expect(CurveCollection.createCurveLocationDetailOnAnyCurvePrimitive(bag, 0)?.curve).toBe(
      bag.collectCurvePrimitives()[0],
    );
    expect(bag.sumLengths()).toBeCloseTo(6 + Math.SQRT2, 12);
    expect(bag.clone().isAlmostEqual(bag)).toBe(true);
    const plane = Plane3dByOriginAndUnitNormal.createXYPlane();
    // An empty path is passed over inside the bag, but asked by itself it lies in no plane.
    expect([bag.isInPlane(plane), Path.create().isInPlane(plane)]).toEqual([true, false]);
  });

  test.each<[string, CurveCollection, AnyCurve, boolean]>([
    ["a path takes curves", Path.create(), segment("0,0 1,0"), true],
    ["a path takes no loop", Path.create(), square(), false],
    ["a parity region takes loops", ParityRegion.create(), square(), true],
    ["a parity region takes no path", ParityRegion.create(), Path.create(), false],
    ["a union takes parity regions", UnionRegion.create(), ParityRegion.create(), true],
    ["a union takes no bag", UnionRegion.create(), BagOfCurves.create(), false],
  ])("%s", (_, collection, child, isTaken) => {
    // A refusal must show in both ways: the result is false and the new collection stays empty.
    expect(collection.tryAddChild(child)).toBe(isTaken);
    expect(collection.children.length).toBe(isTaken ? 1 : 0);
  });

  test("strokes a chain to one polyline without repeated joints", () => {
    const path = Path.create(segment("0,0 1,0"), LineString3d.createPoints(pointsFromText("1,0 1,1 0,1")));
    expect(pointsToText(path.getPackedStrokes() ?? [])).toBe("0,0 1,0 1,1 0,1");
    // The order of the curves and the direction of each must both turn, or the strokes would jump.
    path.reverseInPlace();
    expect(pointsToText(path.getPackedStrokes() ?? [])).toBe("0,1 1,1 1,0 0,0");
    expect(Path.create().getPackedStrokes()).toBeUndefined();
  });

  test("transforms all curves or none", () => {
    const stretch = Transform.createOriginAndMatrix(undefined, Matrix3d.createScale(2, 1, 1));
    // Some curves don't take a stretch.
    const rigid = Arc3d.createXY(Point3d.create(1, 0), 2);
    // Replaced on this one arc to make it refuse. It comes second, so a transform applied curve by
    // curve would already have stretched the segment.
    rigid.acceptsTransform = () => false;
    const path = Path.create(segment("0,0 1,0"), rigid);
    const copy = path.clone();
    expect(path.tryTransformInPlace(stretch)).toBe(false);
    expect(path.isAlmostEqual(copy)).toBe(true);
    path.children.pop();
    expect(path.tryTransformInPlace(stretch)).toBe(true);
    // Stretched once, the segment grows from 1 to 2; a leftover of the refused attempt would make
    // it 4.
    expect(path.sumLengths()).toBe(2);
  });

  test("gaps count between the curves of a chain, and round a loop", () => {
    const curves = () => [segment("0,0 1,0"), segment("1,0.1 1,1")];
    expect(GapSearchContext.maxGap(Path.createArray(curves()))).toBeCloseTo(0.1, 12);
    // A loop also counts the way from its last end at 1,1 back to 0,0, which is √2 and outweighs
    // the 0.1.
    expect(GapSearchContext.maxGap(BagOfCurves.create(Loop.createArray(curves())))).toBeCloseTo(Math.SQRT2, 12);
    expect(GapSearchContext.maxGap(BagOfCurves.create(...curves()))).toBe(0);
  });

  test("copies with other curves keep the structure", () => {
    const circle = Arc3d.createXY(Point3d.createZero(), 1);
    const line = LineString3d.createPoints(pointsFromText("0,0 1,0 1,1"));
    const bag = BagOfCurves.create(Loop.create(circle), Path.create(line), line);
    const halves = TransferWithSplitArcs.clone(bag) as BagOfCurves;
    expect((halves.children[0] as Loop).children.map((arc) => arc.curveLength() / Math.PI)).toEqual([1, 1]);
    // Without an arc to split, the line string is passed on as the same object, not as a copy.
    expect(halves.children[2]).toBe(line);
    const expanded = CloneWithExpandedLineStrings.clone(bag) as BagOfCurves;
    expect((expanded.children[1] as Path).children.length).toBe(2);
    // The loose line string gives way to its two segments, beside the loop and the path: 1 + 1 +
    // 2.
    expect(expanded.children.length).toBe(4);
  });
});

test("an arc keeps its points when its vectors become the axes of the ellipse", () => {
  const sweep = AngleSweep.createStartEndRadians(0.3, 2.9);
  const skewed = Arc3d.create(Point3d.create(1, 2, 3), Vector3d.create(1, 0, 0), Vector3d.create(1, 1, 0), sweep);
  const { center, axes, r0, r90, sweep: axesSweep } = skewed.toScaledMatrix3d();
  expect(axes.isRigid()).toBe(true);
  // The vectors 1,0 and 1,1 span an area of 1, which equals the product of the half axes of their
  // ellipse.
  expect(r0 * r90).toBeCloseTo(1, 12);
  const rebuilt = Arc3d.createScaledXYColumns(center, axes, r0, r90, axesSweep);
  // The new axes are turned against the old vectors, so points agree at equal fractions only if
  // the sweep is shifted to match.
  for (const fraction of [0, 0.3, 1]) {
    expect(rebuilt.fractionToPoint(fraction).distance(skewed.fractionToPoint(fraction))).toBeLessThan(1e-14);
  }
});
