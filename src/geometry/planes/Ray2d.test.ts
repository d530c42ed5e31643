/*
 * Checks a ray in the plane against lines and rectangles, then its sideways shift and its
 * fractions. Results along the ray are in multiples of its direction, not in units of length.
 */
import { expect, test } from "vitest";
import { Point2d, Vector2d } from "#geometry/foundation/Point2d.ts";
import { Range2d } from "#geometry/foundation/Range2d.ts";
import { Ray2d } from "./Ray2d.ts";

const ray = (x: number, y: number, u: number, v: number) => new Ray2d(Point2d.create(x, y), Vector2d.create(u, v));

// In the first case `height` is -4 and `cross` is 2, so the fraction is 4 / 2 = 2. The other two
// have a cross product of 0.
test.each([
  ["across", [2, -1], [2, 1], { hasIntersection: true, fraction: 2, cross: 2 }],
  ["parallel", [0, 1], [5, 1], { hasIntersection: false, fraction: 0, cross: 0 }],
  ["without length", [3, 3], [3, 3], { hasIntersection: false, fraction: 0, cross: 0 }],
])("meets a line %s", (_, [ax, ay], [bx, by], expected) => {
  const crossing = ray(0, 0, 1, 0).intersectUnboundedLine(Point2d.create(ax, ay), Point2d.create(bx, by));
  expect(crossing).toEqual(expected);
});

// The first ray is within x at 1 to 3 and within y at 2 to 5, which leaves 2 to 3. Touching a
// corner leaves the single fraction 1, not a null range.
test.each([
  ["through", ray(0, 0, 1, 1), [1, 2, 3, 5], [2, 3]],
  ["through a corner", ray(0, 0, 1, 1), [1, 0, 2, 1], [1, 1]],
  ["past", ray(0, 10, 1, 0), [0, 0, 5, 5], undefined],
])("runs %s a rectangle", (_, line, [x0, y0, x1, y1], expected) => {
  const { low, high, isNull } = line.intersectionWithRange2d(Range2d.createXYXY(x0, y0, x1, y1));
  expect(isNull ? undefined : [low, high]).toEqual(expected);
});

test("moves to its left, in place too", () => {
  const line = ray(0, 0, 2, 0);
  // Left of (2, 0) is (0, 2), and half of that is the shift. The ray is its own result, which
  // works because the origin is moved before the direction is written.
  expect(line.parallelRay(0.5, line).origin).toMatchObject({ x: 0, y: 1 });
  expect(line.direction).toMatchObject({ x: 2, y: 0 });
});

test("measures points along itself", () => {
  const line = Ray2d.createOriginAndTarget(Point2d.create(1, 1), Point2d.create(4, 5));
  expect(line.projectionFraction(Point2d.create(4, 5))).toBe(1);
  expect(line.fractionToPoint(0.5)).toMatchObject({ x: 2.5, y: 3 });
});
