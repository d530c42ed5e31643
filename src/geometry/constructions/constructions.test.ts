/*
 * Checks the constructions of tangent and perpendicular circles and lines, the feet of
 * perpendiculars on conics, and the unbounded lines and circles beneath them. Most constructions
 * are judged by geometry instead of stored results: a shared helper measures each contact and
 * returns how many solutions there were, which the tests compare with a known number or a lower
 * bound. Random cases come from seeded generators. Another test goes the opposite way, building
 * curves round a known circle and looking for that circle among the solutions.
 */
import { describe, expect, test } from "vitest";
import { Arc3d } from "#geometry/curves/Arc3d.ts";
import { LineSegment3d } from "#geometry/curves/LineSegment3d.ts";
import { Point2d, Vector2d } from "#geometry/foundation/Point2d.ts";
import { Point3d, Vector3d } from "#geometry/foundation/Point3d.ts";
import { seededRandom } from "#geometry/testing/seededRandom.ts";
import { type CircleOrLineMarkup, ConstrainedCurve2d } from "./ConstrainedCurve2d.ts";
import { ConstrainedImplicitCurve2d } from "./ConstrainedImplicitCurve2d.ts";
import { ImplicitCurve2dConverter } from "./ImplicitCurve2dConverter.ts";
import { UnboundedLine2dByPointAndNormal } from "./UnboundedLine2dByPointAndNormal.ts";
import { UnboundedEllipse2d, UnboundedHyperbola2d, UnboundedParabola2d } from "./unboundedConics.ts";

const line = LineSegment3d.createXYXY;
const circle = (x: number, y: number, radius: number) => Arc3d.createXY(Point3d.create(x, y), radius);

/** Every contact lies on both curves, which run along each other there, or across. */
function checkContacts(markups: CircleOrLineMarkup[] | undefined, isTangent: readonly boolean[]): number {
  // A construction that returns undefined counts as one with no solutions, so the table can expect
  // 0 for both.
  for (const { curve, details } of markups ?? []) {
    expect(details.length).toBe(isTangent.length);
    details.forEach(({ detailA, detailB }, i) => {
      expect(detailA.point.distanceXY(detailB.point)).toBeLessThan(1e-6);
      expect(detailB.curve).toBe(curve);
      // Leaving the callback early skips only the direction check of this contact; its position
      // has been checked by then, and the next contacts still follow.
      const given = detailA.curve?.fractionToPointAndDerivative(detailA.fraction).direction;
      // A point has no direction.
      if (!given || given.magnitude() < 1e-9) return;
      const { direction } = curve.fractionToPointAndDerivative(detailB.fraction);
      // The cross product vanishes for parallel directions, the dot product for perpendicular
      // ones. Divided by both lengths below, it is the sine or cosine of the angle between them,
      // so the tolerance doesn't depend on how long the derivatives are.
      const product = isTangent[i] ? given.crossProductXY(direction) : given.dotProduct(direction);
      expect(Math.abs(product) / given.magnitude() / direction.magnitude()).toBeLessThan(1e-5);
    });
  }
  return markups?.length ?? 0;
}

/**
 * The length matters too: it is the number of contacts that each solution must report, one for
 * each given curve.
 */
const all = [true, true, true];
const both = [true, true];

// Each row has a name, the solutions, the kind of each contact and the number of solutions. The
// numbers follow from geometry: a triangle has an inscribed circle and three outside its sides,
// which makes 4. Circles of radius 2 along both axes have their centers at (±2, ±2), again 4.
// Between parallels at distance 1 only radius 0.5 fits, so radius 2 gives 0.
test.each<[string, CircleOrLineMarkup[] | undefined, readonly boolean[], number]>([
  [
    "three sides of a triangle",
    ConstrainedCurve2d.circlesTangentLineLineLine(line(0, 0, 4, 0), line(4, 0, 0, 3), line(0, 3, 0, 0)),
    all,
    4,
  ],
  [
    "three circles apart",
    ConstrainedCurve2d.circlesTangentCircleCircleCircle(circle(0, 0, 1), circle(5, 0, 1.5), circle(1, 6, 0.5)),
    all,
    8,
  ],
  [
    "three points",
    ConstrainedCurve2d.circlesTangentCircleCircleCircle(circle(0, 0, 0), circle(4, 0, 0), circle(0, 3, 0)),
    all,
    1,
  ],
  [
    "a circle between two lines",
    ConstrainedCurve2d.circlesTangentLineLineCircle(line(0, 0, 9, 0), line(0, 0, 5, 7), circle(5, 2, 0.5)),
    all,
    4,
  ],
  [
    "two circles on one side of a line",
    ConstrainedCurve2d.circlesTangentCircleCircleLine(circle(0, 2, 1), circle(5, 3, 1), line(0, 0, 1, 0)),
    all,
    8,
  ],
  [
    "two lines and a radius",
    ConstrainedCurve2d.circlesTangentLineLineRadius(line(0, 0, 1, 0), line(0, 0, 0, 1), 2),
    both,
    4,
  ],
  [
    "parallel lines and a radius",
    ConstrainedCurve2d.circlesTangentLineLineRadius(line(0, 0, 1, 0), line(0, 1, 1, 1), 2),
    both,
    0,
  ],
  [
    "a circle that crosses a line, and a radius",
    ConstrainedCurve2d.circlesTangentCircleLineRadius(circle(0, 0, 3), line(0, 1, 1, 1), 0.5),
    both,
    8,
  ],
  [
    "two crossing circles and a radius",
    ConstrainedCurve2d.circlesTangentCircleCircleRadius(circle(0, 0, 3), circle(3, 0, 3), 0.5),
    both,
    8,
  ],
  [
    "across a line, along a circle",
    ConstrainedCurve2d.linesPerpLineTangentCircle(line(0, 0, 10, 0), circle(5, 3, 2)),
    [false, true],
    2,
  ],
  [
    "across a line and a circle",
    ConstrainedCurve2d.linesPerpLinePerpCircle(line(0, 0, 10, 0), circle(5, 3, 2)),
    [false, false],
    2,
  ],
  [
    "across two circles",
    ConstrainedCurve2d.linesPerpCirclePerpCircle(circle(0, 0, 1), circle(4, 0, 2)),
    [false, false],
    4,
  ],
  [
    "across two circles with one center",
    ConstrainedCurve2d.linesPerpCirclePerpCircle(circle(0, 0, 1), circle(0, 0, 2)),
    [false, false],
    0,
  ],
  [
    "across one circle, along another",
    ConstrainedCurve2d.linesPerpCircleTangentCircle(circle(0, 0, 1), circle(6, 1, 2)),
    [false, true],
    4,
  ],
  ["along two circles apart", ConstrainedCurve2d.linesTangentCircleCircle(circle(0, 0, 1), circle(6, 1, 2)), both, 4],
  [
    "along two crossing circles",
    ConstrainedCurve2d.linesTangentCircleCircle(circle(0, 0, 1), circle(2, 1, 2)),
    both,
    2,
  ],
  [
    "along a circle in another",
    ConstrainedCurve2d.linesTangentCircleCircle(circle(0, 0, 1), circle(0.5, 0, 2)),
    both,
    0,
  ],
  [
    "an ellipse",
    ConstrainedCurve2d.linesTangentCircleCircle(
      Arc3d.create(undefined, Vector3d.create(2), Vector3d.create(0, 1)),
      circle(9, 0, 1),
    ),
    both,
    0,
  ],
])("%s", (_, markups, isTangent, count) => {
  expect(checkContacts(markups, isTangent)).toBe(count);
});

test("solutions touch what they should, near the origin and far away", () => {
  const random = seededRandom(4);
  let count = 0;
  for (let i = 0; i < 200; i++) {
    // Odd rounds lie round (1e6, 1e6), where doubles are about 1e-10 apart, so the contact
    // tolerance of 1e-6 leaves little room for lost digits. Every call draws a new number, so the
    // order of the calls decides the cases.
    const at = () => (i % 2 ? 1e6 : 0) + random.between(-10, 10);
    const randomCircle = () => circle(at(), at(), random.between(0.1, 5));
    count += checkContacts(
      ConstrainedCurve2d.circlesTangentCircleCircleCircle(randomCircle(), randomCircle(), randomCircle()),
      all,
    );
    count += checkContacts(
      ConstrainedCurve2d.circlesTangentLineLineCircle(
        line(at(), at(), at(), at()),
        line(at(), at(), at(), at()),
        randomCircle(),
      ),
      all,
    );
  }
  // The helper accepts an empty result, so without this bound the test would pass if nothing were
  // ever found.
  expect(count).toBeGreaterThan(1500);
});

test("a circle is found again from curves that touch it, also where these touch each other", () => {
  const random = seededRandom(6);
  for (let i = 0; i < 300; i++) {
    const [x, y, radius] = [random.between(-5, 5), random.between(-5, 5), random.between(1, 6)];
    // Polar coordinates round the center of the circle to be found; distance 0 gives the center
    // itself.
    const at = (radians: number, distance: number) =>
      Point3d.create(x + distance * Math.cos(radians), y + distance * Math.sin(radians));
    // A segment of length 1 that starts on the circle and runs at right angles to the radius
    // there.
    const tangent = (radians: number) => {
      const start = at(radians, radius);
      return line(start.x, start.y, start.x - Math.sin(radians), start.y + Math.cos(radians));
    };
    // A circle that touches the wanted one at this angle, from outside in odd rounds and from
    // inside in even ones. Its size stays below 0.9 of the radius, so an inner circle can't
    // coincide with the wanted one.
    const touching = (radians: number) => {
      const size = random.between(0.1, 0.9) * radius;
      return Arc3d.createXY(at(radians, radius + (i % 2 ? size : -size)), size);
    };
    const first = random.between(0, 6);
    // In two rounds of three both curves touch the wanted circle at the same point, and so touch
    // each other. Otherwise the angles are 1 to 2 apart, which also keeps the second one clear of
    // the third at first + 2.5.
    const second = i % 3 ? first : first + random.between(1, 2);
    for (const [name, markups] of Object.entries({
      radius: ConstrainedCurve2d.circlesTangentCircleLineRadius(touching(first), tangent(second), radius),
      line: ConstrainedCurve2d.circlesTangentLineLineCircle(tangent(first), tangent(first + 2.5), touching(second)),
      circle: ConstrainedCurve2d.circlesTangentCircleCircleCircle(
        touching(first),
        touching(second),
        touching(first + 2.5),
      ),
    })) {
      // Other solutions are expected beside the wanted one, so one match is enough. Only the
      // center is compared, not the radius.
      const again = markups?.some(({ curve }) => curve instanceof Arc3d && curve.centerRef.distance(at(0, 0)) < 1e-5);
      expect(again, `${name} ${i}`).toBe(true);
    }
  }
});

describe("feet of perpendiculars", () => {
  const at = Point2d.create;
  const [x, y] = [Vector2d.create(1, 0), Vector2d.create(0, 1)];
  // The last number is how many feet there are. For the parabola y = x² and the point (0, p), they
  // are at x = 0 and where 2x² = 2p - 1: p = 2 gives three feet, p = 0.25 only the vertex. From
  // its center, the hyperbola has just its two vertices.
  test.each<[string, UnboundedEllipse2d | UnboundedHyperbola2d | UnboundedParabola2d, Point2d, number]>([
    ["ellipse", new UnboundedEllipse2d(at(0, 0), Vector2d.create(2, 0), y), at(0.3, 0.2), 4],
    ["skewed ellipse", new UnboundedEllipse2d(at(1, 2), Vector2d.create(2, 1), Vector2d.create(-1, 1)), at(9, 5), 2],
    ["hyperbola", new UnboundedHyperbola2d(at(0, 0), x, y), at(0, 0), 2],
    [
      "skewed hyperbola",
      new UnboundedHyperbola2d(at(1, 0), Vector2d.create(2, 1), Vector2d.create(0.3, 1)),
      at(7, 1),
      4,
    ],
    ["parabola", new UnboundedParabola2d(at(0, 0), x, y), at(0, 2), 3],
    ["parabola, one foot", new UnboundedParabola2d(at(0, 0), x, y), at(0, 0.25), 1],
  ])("%s", (_, conic, point, count) => {
    let found = 0;
    conic.emitPerpendiculars(point, (foot, radians = 0) => {
      found++;
      const tangent = conic.radiansToTangentVector2d(radians);
      // The line to the foot must be perpendicular to the tangent, and so must the gradient, which
      // ties the three separate formulas of a conic together.
      expect(tangent?.dotProduct(point.vectorTo(foot))).toBeCloseTo(0, 6);
      expect(tangent?.dotProduct(conic.gradient(foot))).toBeCloseTo(0, 6);
    });
    expect(found).toBe(count);
  });
});

test("lines", () => {
  // The normal has length 2 on purpose, since this factory keeps it as it is.
  const given = UnboundedLine2dByPointAndNormal.createPointNormal(Point2d.create(3, 4), Vector2d.create(0, 2));
  const origin = Point2d.create(1, 1);
  // The first clone subtracts the origin, (3, 4) - (1, 1) = (2, 3); the second moves the line to
  // the origin itself.
  expect(given.cloneNormalizedFromOrigin(origin)?.point.toJSON()).toEqual([2, 3]);
  expect(given.cloneNormalizedWithOrigin(origin)?.point.toJSON()).toEqual([1, 1]);
  const upright = UnboundedLine2dByPointAndNormal.createPointNormal(Point2d.create(0, 0), Vector2d.create(1, 0));
  const level = UnboundedLine2dByPointAndNormal.createPointNormal(Point2d.create(0, 0), Vector2d.create(0, 1));
  // The line x = 0 moves by 1 and y = 0 by 2, so they meet at (1, 2). A line and itself stay
  // parallel and have no such point.
  expect(upright.intersectUnboundedLine2dByPointAndNormalWithOffsets(level, 1, 2)?.toJSON()).toEqual([1, 2]);
  expect(upright.intersectUnboundedLine2dByPointAndNormalWithOffsets(upright, 1, 2)).toBeUndefined();
  const bisector = ConstrainedImplicitCurve2d.bisector(Point2d.create(0, 0), Point2d.create(2, 0));
  expect([bisector?.point.toJSON(), bisector?.normal.toJSON()]).toEqual([
    [1, 0],
    [1, 0],
  ]);
  expect(ConstrainedImplicitCurve2d.bisector(origin, origin)).toBeUndefined();
});

test("segments and circles stay on their unbounded curves there and back", () => {
  // The methods can be taken off the object because neither uses this.
  const { createImplicitCurve2dFromCurvePrimitiveXY: toImplicit, createCurvePrimitiveFromImplicitCurve: toCurve } =
    ImplicitCurve2dConverter;
  for (const curve of [line(1, 2, 5, -3), circle(3, 4, 2)]) {
    const unbounded = toImplicit(curve);
    const back = unbounded && toCurve(unbounded);
    for (const fraction of [0, 0.3, 1]) {
      const point = back?.fractionToPoint(fraction);
      // The line comes back as a piece of length 1, so the distance is measured to the extended
      // original. A failed conversion leaves the point undefined, which fails here as well.
      expect(point && curve.closestPointXY(point, true)?.a).toBeCloseTo(0, 12);
    }
  }
  expect(toImplicit(Arc3d.create(Point3d.create(), Vector3d.create(3), Vector3d.create(0, 1)))).toBeUndefined();
});
