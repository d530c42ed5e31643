/*
 * Checks that loose segments come back as the longest chains once their ends are merged, and that
 * a plane decides which polyline segments enter the graph.
 */
import { expect, test } from "vitest";
import { GrowableXYZArray } from "#geometry/arrays/GrowableXYZArray.ts";
import { Point3d, Vector3d } from "#geometry/foundation/Point3d.ts";
import { Plane3dByOriginAndUnitNormal } from "#geometry/planes/Plane3dByOriginAndUnitNormal.ts";
import { pointsFromText, pointsToText } from "#geometry/testing/pointsFromText.ts";
import { ChainMergeContext } from "./ChainMergeContext.ts";

test.each<[string, string, string[]]>([
  ["two segments in a row", "0,0 1,0 2,0 1,0", ["0,0 1,0 2,0"]],
  ["three that meet", "0,0 1,0 1,0 2,0 1,3,5 1,0", ["0,0 1,0", "1,0 2,0", "1,3,5 1,0"]],
  ["a closed loop", "0,0 1,0 1,1 1,0 1,1 0,1 0,0 0,1", ["0,0 1,0 1,1 0,1 0,0"]],
  ["one without length at a joint", "0,0 1,0 1,0 1,0 1,0 2,0", ["0,0 1,0 2,0"]],
  ["none", "", []],
])("collects chains of %s", (_, text, expected) => {
  const context = ChainMergeContext.create();
  const points = pointsFromText(text);
  // Each pair of points is a segment of its own, so a joint appears in the text once per segment
  // that touches it.
  for (let i = 0; i < points.length; i += 2) context.addSegment(points[i], points[i + 1]);
  context.clusterAndMergeVerticesXYZ();
  expect(context.collectMaximalChains().map((chain) => pointsToText(chain.points))).toEqual(expected);
  // Collecting twice from one graph works because each collection clears the visited marks first.
  expect(context.collectMaximalGrowableXYZArrays().map((chain) => pointsToText(chain))).toEqual(expected);
});

test("takes only segments on the plane", () => {
  const polyline = GrowableXYZArray.create(pointsFromText("0,0,1 1,0,1 1,1,1 0,1,2"));
  const context = ChainMergeContext.create();
  context.addSegmentsOnPlane(polyline);
  expect(context.graph.countNodes()).toBe(0);
  context.plane = Plane3dByOriginAndUnitNormal.create(Point3d.create(0, 0, 1), Vector3d.unitZ());
  context.addSegmentsOnPlane(polyline, true);
  // Of the four segments, closing one included, the two that touch the point at z = 2 drop out;
  // the other two give two half-edges each.
  expect(context.graph.countNodes()).toBe(4);
});
