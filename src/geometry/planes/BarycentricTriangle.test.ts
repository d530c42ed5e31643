/*
 * Checks the barycentric arithmetic in two ways: on random triangles against distances measured
 * between the points themselves, and on a small right triangle against values worked out by hand.
 * Errors are divided by the triangle's size, or taken as ratios of lengths, so that one tolerance
 * fits tiny and huge triangles. The random tests draw from one shared generator, so an added or
 * removed draw changes the triangles of those that run after it.
 */
import { describe, expect, test } from "vitest";
import { PolygonLocation } from "#geometry/foundation/Geometry.ts";
import { Point3d } from "#geometry/foundation/Point3d.ts";
import { seededRandom } from "#geometry/testing/seededRandom.ts";
import { BarycentricTriangle } from "./BarycentricTriangle.ts";

const random = seededRandom(1);
/**
 * With these vertices b1 is x and b2 is y, so expected coordinates can be read off a point
 * directly.
 */
const corner = BarycentricTriangle.createXYZXYZXYZ(0, 0, 0, 1, 0, 0, 0, 1, 0);
/**
 * The cross product of its edges is exactly zero, so it takes the branch for triangles without a
 * plane.
 */
const onLine = BarycentricTriangle.createXYZXYZXYZ(1e6, 1e6, 0, 2e6, 2e6, 0, 3e6, 3e6, 0);

/** A triangle of any size, not too thin, which may be far from the origin. */
function randomTriangle(): { triangle: BarycentricTriangle; size: number } {
  const size = Math.abs(random.signed(1e-3, 1e6));
  const place = [random.between(-10, 10), random.between(-10, 10), random.between(-10, 10)];
  const at = (x: number, y: number, z: number) =>
    Point3d.create(size * (place[0] + x), size * (place[1] + y), size * (place[2] + z));
  // Each vertex keeps at least 0.7 on its own axis, while its other two coordinates add up to at
  // most 0.6 in size. Such vectors are linearly independent, so the vertices can't fall on a line.
  const side = () => random.between(-0.3, 0.3);
  const points = [at(1 + side(), side(), side()), at(side(), 1 + side(), side()), at(side(), side(), 1 + side())];
  return { triangle: new BarycentricTriangle(points[0], points[1], points[2]), size };
}

describe("BarycentricTriangle", () => {
  test("measures distances as the points themselves do", () => {
    for (let i = 0; i < 1000; i++) {
      const { triangle, size } = randomTriangle();
      const [a1, a2, b1, b2] = [0, 1, 2, 3].map(() => random.between(-2, 2));
      const a = triangle.fractionToPoint(1 - a1 - a2, a1, a2);
      const b = triangle.fractionToPoint(1 - b1 - b2, b1, b2);
      const distance = Math.sqrt(triangle.distanceSquared(1 - a1 - a2, a1, a2, 1 - b1 - b2, b1, b2));
      expect((distance - a.distance(b)) / size).toBeCloseTo(0, 10);
      const distances = triangle.points.map((vertex) => vertex.distance(b));
      // Compares distances, not indices: when two vertices are almost equally near, rounding may
      // pick either.
      expect(distances[triangle.closestVertexIndex(1 - b1 - b2, b1, b2)] / Math.min(...distances)).toBeCloseTo(1, 10);
    }
  });

  test("the circumcenter is as far from all vertices", () => {
    for (let i = 0; i < 1000; i++) {
      const { triangle } = randomTriangle();
      const centre = triangle.circumcenter();
      const [d0, d1, d2] = triangle.points.map((vertex) => vertex.distance(centre));
      expect(d1 / d0).toBeCloseTo(1, 10);
      expect(d2 / d0).toBeCloseTo(1, 10);
    }
    expect(onLine.circumcenter().isZero).toBe(true);
  });

  test("projects points onto its plane", () => {
    for (let i = 0; i < 1000; i++) {
      const { triangle, size } = randomTriangle();
      const [b1, b2] = [random.between(-2, 2), random.between(-2, 2)];
      const foot = triangle.fractionToPoint(1 - b1 - b2, b1, b2);
      const normal = triangle.points[0].crossProductToPoints(triangle.points[1], triangle.points[2]);
      normal.normalizeInPlace();
      const height = size * random.between(-3, 3);
      const detail = triangle.pointToFraction(foot.plusScaled(normal, height));
      expect(detail.isValid).toBe(true);
      expect(detail.world.distance(foot) / size).toBeLessThan(1e-10);
      // The distance runs from the point back to the plane, against the offset: a height of 2
      // gives -2, and the sum vanishes.
      expect((detail.a + height) / size).toBeCloseTo(0, 10);
      expect(detail.local.isAlmostEqualXYZ(1 - b1 - b2, b1, b2)).toBe(true);
    }
    expect(onLine.pointToFraction(Point3d.create(1, 2, 3)).isValid).toBe(false);
  });

  // The pair is (b1, b2), and b0 is the rest: [0.75, 0.75] leaves b0 = -0.5, beyond edge 0. In the
  // last row b2 = 0 puts the point on the line of edge 2, but b0 = -1 keeps it from lying between
  // the ends.
  test.each([
    ["inside", [0.2, 0.3], PolygonLocation.InsidePolygon, -1, -1],
    ["on an edge", [0.5, 0.5], PolygonLocation.OnPolygonEdgeInterior, -1, -1],
    ["on a vertex", [0, 1], PolygonLocation.OnPolygonVertex, -1, -1],
    ["beyond the edge opposite vertex 0", [0.75, 0.75], PolygonLocation.OutsidePolygon, 0, -1],
    ["beyond vertex 2", [-0.5, 2], PolygonLocation.OutsidePolygon, -1, 2],
    ["on the line of an edge, but outside", [2, 0], PolygonLocation.OutsidePolygon, 0, -1],
  ])("says where a point is: %s", (_, [x, y], location, edge, vertex) => {
    expect(corner.pointToFraction({ x, y, z: 5 }).classify).toBe(location);
    expect(BarycentricTriangle.isInRegionBeyondEdge(1 - x - y, x, y)).toBe(edge);
    expect(BarycentricTriangle.isInRegionBeyondVertex(1 - x - y, x, y)).toBe(vertex);
  });

  test("edge products take the vertex cyclically, and follow the triangle when it moves", () => {
    const triangle = BarycentricTriangle.createXYZXYZXYZ(5, 5, 5, 6, 6, 6, 7, 7, 9);
    BarycentricTriangle.createXYZXYZXYZ(0, 0, 0, 1, 0, 0, 0, 1, 0, triangle);
    // Indices 4 and -2 both wrap to vertex 1, where (-1, 1) · (-1, 0) = 1.
    expect([0, 1, 4, -2].map((index) => triangle.dotProductOfEdgeVectorsAtVertex(index))).toEqual([0, 1, 1, 1]);
    expect(triangle.edgeLength2).toEqual([2, 1, 1]);
    triangle.set(undefined, { x: 0, y: 2, z: 0 }, { x: 2, y: 0, z: 0 });
    expect(triangle.edgeLength2).toEqual([8, 4, 4]);
    // The missing vertex became the origin, and the new order turns the normal to (0, 0, -4),
    // against the (0, 0, 1) of the other triangle.
    expect(triangle.dotProductOfCrossProductsFromOrigin(corner)).toBe(-4);
  });
});
