/*
 * Compares the closest point on a polygon's boundary with results worked out by hand, then with
 * dense samples of random polygons in space. The last test makes sure that a cloned pair of
 * details shares no state with its source.
 */
import { expect, test } from "vitest";
import { GrowableXYZArray } from "#geometry/arrays/GrowableXYZArray.ts";
import { PolygonLocation } from "#geometry/foundation/Geometry.ts";
import { Point3d } from "#geometry/foundation/Point3d.ts";
import { pointsFromText } from "#geometry/testing/pointsFromText.ts";
import { seededRandom } from "#geometry/testing/seededRandom.ts";
import { closestPointOnBoundary } from "./closestPointOnBoundary.ts";
import { PolygonLocationDetail } from "./PolygonLocationDetail.ts";
import { PolygonLocationDetailPair } from "./PolygonLocationDetailPair.ts";

const { OnPolygonEdgeInterior, OnPolygonVertex, Unknown } = PolygonLocation;
const rectangle = "0,0 4,0 4,3 0,3";

// Expected are the code, the edge index, the fraction along that edge, the distance, and x and y.
// From 1,1.5 the closing edge 3, from 0,3 to 0,0, is nearest: halfway along it, at distance 1.
// Where vertices coincide, the first index counts.
test.each([
  ["inside, near the closing edge", rectangle, [1, 1.5], [OnPolygonEdgeInterior, 3, 0.5, 1, 0, 1.5]],
  ["at an edge", rectangle, [3, 0], [OnPolygonEdgeInterior, 0, 0.75, 0, 3, 0]],
  ["beyond a corner", rectangle, [7, 7], [OnPolygonVertex, 2, 0, 5, 4, 3]],
  ["closed", `${rectangle} 0,0`, [-3, -4], [OnPolygonVertex, 0, 0, 5, 0, 0]],
  ["at a repeated vertex", "0,0 4,0 4,0 4,3", [5, -1], [OnPolygonVertex, 1, 0, Math.SQRT2, 4, 0]],
  ["one point", "1,1", [1, 3], [OnPolygonVertex, 0, 0, 2, 1, 1]],
  ["no points", "", [1, 3], [Unknown, -1, 0, 0, 0, 0]],
])("the closest point: %s", (_, polygon, [x, y], expected) => {
  const detail = closestPointOnBoundary(pointsFromText(polygon), Point3d.create(x, y));
  const { code, closestEdgeIndex, closestEdgeParam, a, point } = detail;
  expect([code, closestEdgeIndex, closestEdgeParam, a, point.x, point.y]).toEqual(expected);
});

test("no other point of the boundary is closer", () => {
  const random = seededRandom(31);
  const result = PolygonLocationDetail.create();
  for (let round = 0; round < 200; round++) {
    const size = Math.abs(random.signed(1e-3, 1e8));
    const randomPoint = () =>
      Point3d.create(size * random.between(-1, 1), size * random.between(-1, 1), size * random.between(-1, 1));
    const polygon = Array.from({ length: random.integer(2, 7) }, randomPoint);
    const point = randomPoint();
    // One result object serves all rounds, so values left over from the round before would show up
    // in the checks below.
    expect(closestPointOnBoundary(GrowableXYZArray.create(polygon), point, undefined, result)).toBe(result);
    expect(result.point.distance(point) / size).toBeCloseTo(result.a / size, 10);
    const start = polygon[result.closestEdgeIndex];
    // The edge after the last vertex leads back to the first, hence the remainder.
    const end = polygon[(result.closestEdgeIndex + 1) % polygon.length];
    expect(start.interpolate(result.closestEdgeParam, end).isAlmostEqual(result.point, 1e-12 * size)).toBe(true);
    let closest = Infinity;
    polygon.forEach((vertex, i) => {
      // The fraction stops short of 1 because the next edge begins at that vertex.
      for (let fraction = 0; fraction < 1; fraction += 0.01) {
        const other = vertex.interpolate(fraction, polygon[(i + 1) % polygon.length]);
        closest = Math.min(closest, other.distance(point));
      }
    });
    // Samples may miss the closest point, so they can only show that nothing is nearer, not that
    // the distance is equal.
    expect(closest, `round ${round}`).toBeGreaterThan(result.a * (1 - 1e-12));
  }
});

test("a copied pair has details of its own", () => {
  const found = closestPointOnBoundary([Point3d.create(1, 2, 3)], Point3d.createZero());
  const pair = PolygonLocationDetailPair.create(found, PolygonLocationDetail.create());
  const copy = pair.clone();
  expect(copy).toEqual(pair);
  copy.swapDetails();
  // After the swap this is the copy's counterpart of `found`. If the clone shared its points, the
  // change would reach `found` and the last check would fail.
  copy.detailB.point.set(7, 8, 9);
  expect(pair.detailA).toBe(found);
  expect(found.point.toJSON()).toEqual([1, 2, 3]);
});
