/*
 * Checks the convex hull, distance, containment and offsets with cases worked out by hand, and the
 * hull also with random point clouds. The random test passes the corners it gets on to the
 * constructor, so that hull and distance check each other. The other tests start from fixed
 * corners, mostly the unit square.
 */
import { describe, expect, test } from "vitest";
import { Point2d } from "#geometry/foundation/Point2d.ts";
import { pointsFromText } from "#geometry/testing/pointsFromText.ts";
import { seededRandom } from "#geometry/testing/seededRandom.ts";
import { ConvexPolygon2d } from "./ConvexPolygon2d.ts";

const points = (text: string) => pointsFromText(text).map((point) => Point2d.createFrom(point));
/**
 * Counterclockwise from the leftmost corner, the order in which the hull comes back. Several cases
 * share this list, so those that reverse or offset it work on a copy.
 */
const unitSquare = points("0,0 1,0 1,1 0,1");

describe("the convex hull", () => {
  test.each([
    ["inner points and points on edges", "0.5,0.5 1,1 0,1 0.5,0 0,0 1,0 1,0", unitSquare],
    ["a line", "1,0 0,0 2,0", points("0,0 2,0")],
    ["one point", "3,4 3,4 3,4", points("3,4 3,4")],
    ["too few", "3,4 5,6", undefined],
  ])("of %s", (_, text, expected) => {
    expect(ConvexPolygon2d.computeConvexHull(points(text))).toEqual(expected);
  });

  test("contains all points, and its corners are some of them", () => {
    const random = seededRandom(41);
    for (let round = 0; round < 200; round++) {
      const size = Math.abs(random.signed());
      const cloud = Array.from({ length: random.integer(3, 60) }, () =>
        Point2d.create(size * random.between(-1, 1), size * random.between(-1, 1)),
      );
      const corners = ConvexPolygon2d.computeConvexHull(cloud) ?? [];
      expect(ConvexPolygon2d.isValidConvexHull(corners)).toBe(true);
      // `includes` compares by identity: the corners must be the given objects, not equal copies.
      expect(corners.every((corner) => cloud.includes(corner))).toBe(true);
      const hull = new ConvexPolygon2d(corners);
      for (const point of cloud) expect(hull.distanceOutside(point) / size, `round ${round}`).toBeLessThan(1e-12);
    }
  });

  test.each([
    ["counterclockwise", unitSquare, true],
    ["with a straight corner", points("0,0 0.5,0 1,0 1,1"), true],
    ["clockwise", [...unitSquare].reverse(), false],
    ["too few", unitSquare.slice(0, 2), false],
  ])("is recognized: %s", (_, corners, isValid) => {
    expect(ConvexPolygon2d.isValidConvexHull(corners)).toBe(isValid);
  });
});

// (2, 2) is beyond two edges, and both have the corner (1, 1) as their closest point, hence the
// root of 2.
test.each([
  [0.5, 0.5, 0],
  [0.5, 0, 0],
  [2, 0.5, 1],
  [2, 2, Math.SQRT2],
  [-3, -4, 5],
])("(%d, %d) is %d outside the unit square", (x, y, distance) => {
  const square = new ConvexPolygon2d(unitSquare);
  expect(square.distanceOutside(Point2d.create(x, y))).toBe(distance);
  expect(square.containsPoint(Point2d.create(x, y))).toBe(distance === 0);
});

describe("offsets", () => {
  test.each([
    ["outward", unitSquare, 1, points("-1,-1 2,-1 2,2 -1,2")],
    ["inward", unitSquare, -0.25, points("0.25,0.25 0.75,0.25 0.75,0.75 0.25,0.75")],
    ["further inward than there is room", unitSquare, -0.75, undefined],
    ["of an edge without length", points("0,0 1,0 1,0 1,1"), 1, undefined],
  ])("%s", (_, corners, distance, expected) => {
    const polygon = new ConvexPolygon2d([...corners]);
    expect(polygon.offsetInPlace(distance)).toBe(expected !== undefined);
    // After a refusal the old corners must still be there. Moving in by 0.75, for example, would
    // take the bottom edge from 0..1 to 0.75..0.25, which reverses it.
    polygon.points.forEach((point, i) => {
      expect(point.isAlmostEqual((expected ?? corners)[i], 1e-15), `corner ${i}`).toBe(true);
    });
  });
});
