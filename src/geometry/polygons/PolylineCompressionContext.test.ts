/*
 * Checks the two ways of thinning a polyline: the chord error search over the whole of it, and the
 * filters that shorten a collection in place. Small tables fix the exact points that stay,
 * including at limits that are just met. A seeded random test then measures how far the source
 * points end up from the result, using `closestPointOnBoundary` as an independent judge.
 */
import { describe, expect, test } from "vitest";
import { GrowableXYZArray } from "#geometry/arrays/GrowableXYZArray.ts";
import { Point3dArrayCarrier } from "#geometry/arrays/Point3dArrayCarrier.ts";
import { Point3d } from "#geometry/foundation/Point3d.ts";
import { pointsFromText as points, pointsToText } from "#geometry/testing/pointsFromText.ts";
import { type SeededRandom, seededRandom } from "#geometry/testing/seededRandom.ts";
import { closestPointOnBoundary } from "./closestPointOnBoundary.ts";
import { PolylineCompressionContext } from "./PolylineCompressionContext.ts";

const {
  compressPoint3dArrayByChordError,
  compressInPlaceByShortEdgeLength,
  compressInPlaceBySmallTriangleArea,
  compressInPlaceByPerpendicularDistance,
} = PolylineCompressionContext;

test.each([
  ["the last point replaces those near it", 0.6, [0, 0.5, 1], [0, 1]],
  ["all near the last", 0.6, [0, 0.7, 0.1], [0]],
  ["the last near the first", 0.6, [0, 0.5, -0.3], [0]],
  ["exactly as long", 1, [0, 1], [0]],
  ["runs in the middle", 1, [0, 0.1, 3, 3.5, 3.9, 6, 9], [0, 3, 6, 9]],
  ["one point", 1, [5], [5]],
  ["none", 1, [], []],
])("short edges: %s", (_, maxEdgeLength, xs, expected) => {
  const polyline = GrowableXYZArray.create(xs.map((x) => Point3d.create(x)));
  compressInPlaceByShortEdgeLength(polyline, maxEdgeLength);
  expect([...polyline].map(({ x }) => x)).toEqual(expected);
});

// At 0 the point 1,0 goes, as its triangle has no area. The corner 2,0 then makes a triangle of
// area 2 with 0,0 and 2,2, which a limit of 2 drops as well. Below zero even points on a line
// stay.
test.each([
  [0, "0,0 2,0 2,2"],
  [2, "0,0 2,2"],
  [-1, "0,0 1,0 2,0 2,2"],
])("triangles no larger than %d", (maxArea, expected) => {
  const polyline = GrowableXYZArray.create(points("0,0 1,0 2,0 2,2"));
  compressInPlaceBySmallTriangleArea(polyline, maxArea);
  expect(pointsToText(polyline)).toBe(expected);
});

describe("by chord error", () => {
  const closed = "1,0 2,0 2,3 0,3 0,0 1,0";

  // Without its seam, the closed polyline has its largest turn first at 2,0 2,3 0,3, so it starts
  // at 2,3 and 1,0 can go. On the way back, 5,0 stays because it is 2 beyond the end of the edge
  // to 3,0.
  test.each([
    ["a line", "0,0 1,0 2,0 3,0", false, "0,0 3,0"],
    ["a way back", "0,0 5,0 3,0", false, "0,0 5,0 3,0"],
    ["the seam of a closed polyline", closed, false, "2,3 0,3 0,0 2,0 2,3"],
    ["a closed polyline with its seam", closed, true, closed],
    ["one point", "7,8", false, "7,8"],
    ["none", "", false, ""],
  ])("%s", (_, source, keepSeam, expected) => {
    expect(pointsToText(compressPoint3dArrayByChordError(points(source), 0.01, keepSeam))).toBe(expected);
  });

  test("the largest turn is the first of equal ones", () => {
    const contextOf = (source: Point3d[]) =>
      new PolylineCompressionContext(new Point3dArrayCarrier(source), new Point3dArrayCarrier([]), 0);
    expect(contextOf(points("0,0 1,0 1,1 0,1")).indexOfMaxCrossProduct(0, 3)).toBe(0);
    expect(contextOf(points("0,0 1,1 2,2")).indexOfMaxCrossProduct(0, 0)).toBeUndefined();
  });
});

test.each<[string, (source: Point3d[], tolerance: number) => Iterable<Point3d>]>([
  ["chord error", (source, tolerance) => compressPoint3dArrayByChordError(source, tolerance)],
  [
    "perpendicular distance",
    (source, tolerance) => {
      const polyline = GrowableXYZArray.create(source);
      compressInPlaceByPerpendicularDistance(polyline, tolerance);
      return polyline;
    },
  ],
])("%s keeps every point within the tolerance", (_, compress) => {
  const random = seededRandom(51);
  let shortened = 0;
  for (let round = 0; round < 200; round++) {
    const size = Math.abs(random.signed(1e-3, 1e8));
    const source = randomPath(random, size);
    // Odd rounds are closed, so that the chord error search also picks a new start and runs past
    // the end of the source.
    if (round % 2) source.push(source[0].clone());
    const tolerance = size * random.between(0.001, 1);
    const compressed = [...compress(source, tolerance)];
    if (compressed.length < source.length / 2) shortened++;
    // As a polygon that goes back the same way, the path gets no edge from its end to its start.
    const thereAndBack = [...compressed, ...compressed.slice(1, -1).reverse()];
    const farthest = Math.max(...source.map((point) => closestPointOnBoundary(thereAndBack, point).a));
    // The quotient makes paths of all sizes comparable; the small excess leaves room for rounding.
    expect(farthest / tolerance, `round ${round}`).toBeLessThan(1 + 1e-9);
  }
  // Without this, a filter that returned its input unchanged would pass.
  expect(shortened).toBeGreaterThan(50);
});

/** A winding path of 100 points with short steps. */
function randomPath(random: SeededRandom, size: number): Point3d[] {
  const point = Point3d.create(size * random.between(-9, 9), size * random.between(-9, 9));
  let radians = 0;
  return Array.from({ length: 100 }, () => {
    radians += random.between(-0.4, 0.5);
    point.addInPlace({ x: size * Math.cos(radians), y: size * Math.sin(radians), z: size * random.between(-0.1, 0.1) });
    // The same point moves on at each step, so the array needs copies.
    return point.clone();
  });
}
