/*
 * Checks the triangles laid between two polylines by building a mesh from them and measuring it.
 * Small strips have known counts and areas, a pair of rings must close into a band, and random
 * flat strips are compared with an exhaustive search. The random cases come from a fixed seed, so
 * each run sees the same lines.
 */
import { expect, test } from "vitest";
import { Point3d, Vector3d } from "#geometry/foundation/Point3d.ts";
import { pointsFromText, pointsToText } from "#geometry/testing/pointsFromText.ts";
import { seededRandom } from "#geometry/testing/seededRandom.ts";
import { PolyfaceBuilderBase } from "./PolyfaceBuilderBase.ts";
import { PolyfaceQuery } from "./PolyfaceQuery.ts";

function createStrip(pointsA: Point3d[], pointsB: Point3d[]) {
  const builder = PolyfaceBuilderBase.create();
  builder.addGreedyTriangulationBetweenLineStrings(pointsA, pointsB);
  return builder.claimPolyface();
}

// Each triangle uses up one segment of either line, so the count is the sum of both lines'
// segments once repeated points are gone: 5 + 1 = 6 for the third row.
test.each<[string, string, string, number, number]>([
  ["two segments", "0,0 4,0", "0,1 4,1", 2, 4],
  ["repeated points", "0,0 0,0 4,0 4,0", "0,1 4,1 4,1", 2, 4],
  ["different numbers of points", "0,0 1,0 2,0 3,0 4,0 8,0", "0,1 8,1", 6, 8],
  ["a flat strip that narrows and widens", "0,0 2,1 4,0 6,1 8,0", "0,3 1,2 2,3 3,2 4,3 5,2 6,3 7,2 8,3", 12, 16],
  ["a point", "0,0", "0,1 4,1", 1, 2],
  ["nothing", "", "0,1 4,1", 0, 0],
])("fills the strip between %s", (_, textA, textB, count, area) => {
  const strip = createStrip(pointsFromText(textA), pointsFromText(textB));
  expect(strip.facetCount).toBe(count);
  // Triangles that overlap would cover more, or some would be seen from behind.
  expect(PolyfaceQuery.sumFacetAreas(strip)).toBeCloseTo(area);
  expect(PolyfaceQuery.sumFacetAreas(strip, Vector3d.unitZ())).toBeCloseTo(area);
});

test("fills the strip between two rings, and closes it", () => {
  const createRing = (count: number, z: number) =>
    Array.from({ length: count + 1 }, (_, i) => {
      const angle = (2 * Math.PI * i) / count;
      return Point3d.create(5 * Math.cos(angle), 5 * Math.sin(angle), z);
    });
  const strip = createStrip(createRing(40, 0), createRing(25, 2));
  // 40 segments of one ring and 25 of the other give 65 triangles. The same 65 segments are the
  // whole boundary; a seam left open would add two edges.
  expect(strip.facetCount).toBe(65);
  expect(PolyfaceQuery.isPolyfaceManifold(strip, true)).toBe(true);
  expect(PolyfaceQuery.boundaryEdges(strip)?.children.length).toBe(65);
  expect(PolyfaceQuery.sumFacetAreas(strip) / (2 * Math.PI * 5 * 2)).toBeCloseTo(1, 1);
});

test("fills flat strips without folds wherever that is possible", () => {
  const random = seededRandom(1);
  // With y at most 0.9 off 0 or 2, the lines stay at least 0.2 apart and can't cross.
  const createLine = (y: number) => {
    const inner = Array.from({ length: random.integer(0, 4) }, () => random.between(0, 10));
    return [0, ...inner.sort((a, b) => a - b), 10].map((x) => Point3d.create(x, y + random.between(-0.9, 0.9)));
  };
  /** The least area of all triangles of a strip between what is left of the lines. */
  const findArea = ([a, ...restA]: Point3d[], [b, ...restB]: Point3d[]): number => {
    if (restA.length + restB.length === 0) return 0;
    // A line with no points left yields `false`, which becomes Infinity below, so the other line
    // has to advance.
    const byA =
      restA.length > 0 && a.crossProductToPoints(restA[0], b).magnitude() / 2 + findArea(restA, [b, ...restB]);
    const byB =
      restB.length > 0 && a.crossProductToPoints(restB[0], b).magnitude() / 2 + findArea([a, ...restA], restB);
    return Math.min(byA || Infinity, byB || Infinity);
  };
  for (let i = 0; i < 300; i++) {
    const lines = [createLine(0), createLine(2)] as const;
    const area = PolyfaceQuery.sumFacetAreas(createStrip(...lines));
    // Folded triangles cover some area twice, so a fold shows as a sum above the least one.
    expect(area, lines.map(pointsToText).join(" and ")).toBeCloseTo(findArea(...lines), 8);
  }
});
