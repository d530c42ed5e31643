/*
 * Holds all kinds of curves to the same geometric laws, mostly by comparing an exact answer with
 * one sampled from `fractionToPoint`. A shared list of factories feeds the parameterized tests,
 * and a block of them runs again for several sizes and distances from the origin, with tolerances
 * that follow the rounding of coordinates there. Single tests after that block cover ellipse
 * lengths, reused details, curvature, arcs through points, plane cuts and degenerate input.
 */
import { describe, expect, test } from "vitest";
import { Angle } from "#geometry/foundation/Angle.ts";
import { AngleSweep } from "#geometry/foundation/AngleSweep.ts";
import { Point3d, Vector3d } from "#geometry/foundation/Point3d.ts";
import { Range3d } from "#geometry/foundation/Range3d.ts";
import { Matrix3d } from "#geometry/matrices/Matrix3d.ts";
import { Transform } from "#geometry/matrices/Transform.ts";
import { Plane3dByOriginAndUnitNormal } from "#geometry/planes/Plane3dByOriginAndUnitNormal.ts";
import { pointsFromText } from "#geometry/testing/pointsFromText.ts";
import { seededRandom } from "#geometry/testing/seededRandom.ts";
import { Arc3d } from "./Arc3d.ts";
import { CurveLocationDetail, CurveSearchStatus } from "./CurveLocationDetail.ts";
import type { CurvePrimitive } from "./CurvePrimitive.ts";
import { CurveChainWithDistanceIndex } from "./chains/CurveChainWithDistanceIndex.ts";
import { Path } from "./chains/Path.ts";
import { LineSegment3d } from "./LineSegment3d.ts";
import { LineString3d } from "./LineString3d.ts";

const quarter = AngleSweep.createStartEndRadians(0, Math.PI / 2);
const sweep = AngleSweep.createStartEndRadians(0.4, -3.1);
/**
 * Factories rather than curves, because the tests transform their curve in place and would spoil
 * it for one another.
 */
const curves: [string, () => CurvePrimitive][] = [
  ["segment", () => LineSegment3d.createXYZXYZ(0.2, -0.1, 0.3, 0.9, 0.7, -0.4)],
  ["line string", () => LineString3d.createPoints(pointsFromText("0,0 0.5,0.1,0.2 0.6,0.7 0.1,0.9,-0.3 0,0.2"))],
  ["circle", () => Arc3d.createCenterNormalRadius(Point3d.create(0.1, 0, 0), Vector3d.create(1, 2, 3), 0.8)],
  [
    "clockwise skewed arc",
    () => Arc3d.create(Point3d.create(0, 0.3, 0), Vector3d.create(0.7, 0.1, 0.1), Vector3d.create(0.6, 0.5), sweep),
  ],
];
/**
 * The parts must meet end to end. The arc starts at its center plus vector0, (0.4, 0.1, 0.1),
 * where the segment ends, and after a quarter turn reaches (0.9, 0.4, 0.1), where the line string
 * begins.
 */
const chain = () =>
  CurveChainWithDistanceIndex.createCapture(
    Path.create(
      LineSegment3d.createXYZXYZ(0, 0, 0, 0.4, 0.1, 0.1),
      Arc3d.create(Point3d.create(0.4, 0.4, 0.1), Vector3d.create(0, -0.3), Vector3d.create(0.5, 0), quarter),
      LineString3d.createPoints(pointsFromText("0.9,0.4,0.1 0.6,0.9 0.1,0.5")),
    ),
  );
// `test.each` reads the list when it is called, so the chain has to be in it before the tests
// below are declared.
curves.push(["chain", chain]);
/** The size of the curve, and how far away from the origin it is. */
const places: [number, number][] = [
  [1e-3, 0],
  [1, 0],
  [1e-3, 1e6],
  [100, 1e6],
];

const turn = Transform.createOriginAndMatrix(
  Point3d.create(1, 2, 3),
  Matrix3d.createRotationAroundVector(Vector3d.create(3, 1, 2), Angle.createDegrees(50)),
);

describe.each(places)("curves of %s m at %s m from the origin", (size, distance) => {
  const toPlace = Transform.createOriginAndMatrix(
    Point3d.create(distance, -distance, 0.1 * distance),
    Matrix3d.createUniformScale(size),
  );
  // What coordinates can tell apart there
  const noise = 1e-15 * Math.max(distance, size) + 1e-13 * size;
  // An undefined point fails the check, as the matcher needs a number. For size 1 at 1e6 m the
  // noise is about 1e-9, which allows a distance of 2e-8.
  const near = (actual: Point3d | undefined, expected: Point3d | undefined) => {
    expect(actual && expected && actual.distance(expected), `${actual?.toJSON()}`).toBeLessThan(20 * noise);
  };

  test.each(curves)("%s: parts, reversed curves and transformed copies have the same points", (_, create) => {
    const curve = create();
    expect(curve.tryTransformInPlace(toPlace)).toBe(true);
    // Falling fractions give a part that runs backwards: it has to start at 0.8 and end at 0.3.
    const part = curve.clonePartialCurve(0.8, 0.3);
    const reversed = curve.clone();
    reversed.reverseInPlace();
    const moved = curve.cloneTransformed(turn);
    // At fraction 0 the curve between must be the first curve. A class that can't interpolate
    // falls back to the curve itself, which passes trivially.
    const between = moved && (curve.interpolateTo(0, moved) ?? curve);
    for (const fraction of [0, 0.21, 0.5, 0.77, 1]) {
      near(reversed.fractionToPoint(1 - fraction), curve.fractionToPoint(fraction));
      near(between?.fractionToPoint(fraction), curve.fractionToPoint(fraction));
      near(moved?.fractionToPoint(fraction), turn.multiplyPoint3d(curve.fractionToPoint(fraction)));
    }
    near(part?.startPoint(), curve.fractionToPoint(0.8));
    near(part?.endPoint(), curve.fractionToPoint(0.3));
    reversed.reverseInPlace();
    expect(reversed.isAlmostEqual(curve)).toBe(true);
    // Guards against a comparison that accepts everything. A missing part is replaced by the curve
    // itself and so fails the test.
    expect(curve.isAlmostEqual(curve.clonePartialCurve(0, 0.5) ?? curve)).toBe(false);
  });

  test.each(curves)("%s: derivatives are those of the points", (_, create) => {
    const curve = create();
    // The line string has four segments with vertices at 0.25, 0.5 and 0.75, where its derivative
    // jumps. These fractions keep the differences inside one segment.
    for (const fraction of [0.1, 0.6, 0.9]) {
      const step = 1e-4;
      const here = curve.fractionToPointAnd2Derivatives(fraction);
      const before = curve.fractionToPointAndDerivative(fraction - step);
      const after = curve.fractionToPointAndDerivative(fraction + step);
      // Central differences over two steps, hence the factor 0.5 / step. The fixed step and limits
      // suit curves of about unit size, so `toPlace` isn't applied here.
      const slope = before.origin.vectorTo(after.origin).scale(0.5 / step);
      const bend = after.direction.minus(before.direction).scale(0.5 / step);
      expect(here?.vectorU.minus(slope).magnitude()).toBeLessThan(1e-5);
      expect(here?.vectorV.minus(bend).magnitude()).toBeLessThan(1e-5);
      expect(curve.fractionToPointAndDerivative(fraction).direction.minus(slope).magnitude()).toBeLessThan(1e-5);
    }
  });

  test.each(curves)("%s: lengths add up, and moves lead there and back", (_, create) => {
    const curve = create();
    curve.tryTransformInPlace(toPlace);
    const length = curve.curveLength();
    let chords = 0;
    for (let i = 0; i < 4000; i++) {
      chords += curve.fractionToPoint(i / 4000).distance(curve.fractionToPoint((i + 1) / 4000));
    }
    // Far from the origin the 4000 short chords consist largely of rounded coordinates, so there
    // one digit has to do instead of three.
    expect(chords / length).toBeCloseTo(1, distance > size ? 1 : 3);
    // The first stretch is given backwards and still has to count as positive, or the two wouldn't
    // add up to the whole.
    const parts = curve.curveLengthBetweenFractions(0.3, 0) + curve.curveLengthBetweenFractions(0.3, 1);
    expect(parts / length).toBeCloseTo(1, 10);
    const there = curve.moveSignedDistanceFromFraction(0.2, 0.6 * length, false);
    expect(curve.curveLengthBetweenFractions(0.2, there.fraction) / length).toBeCloseTo(0.6, 9);
    const back = curve.moveSignedDistanceFromFraction(there.fraction, -0.6 * length, false);
    expect(back.fraction).toBeCloseTo(0.2, 9);
    const stopped = curve.moveSignedDistanceFromFraction(0.2, -length, false);
    expect([stopped.fraction, stopped.curveSearchStatus]).toEqual([0, CurveSearchStatus.stoppedAtBoundary]);
    // A move that stops reports what it really covered, with its sign: minus the length from 0 to
    // 0.2, not the requested `-length`.
    expect(stopped.a / curve.curveLengthBetweenFractions(0, 0.2)).toBeCloseTo(-1, 10);
    const beyond = curve.moveSignedDistanceFromFraction(0.5, length, true);
    expect(beyond.fraction).toBeGreaterThan(1);
    // With extension the requested distance comes back exactly, though the end lies beyond the
    // curve.
    expect(beyond.a).toBe(length);
  });

  test.each(curves)("%s: the closest point is no farther than any other, in space and in xy", (_, create) => {
    const curve = create();
    curve.tryTransformInPlace(toPlace);
    for (const local of pointsFromText("0.3,0.3,0.2 2,1,1 -0.5,0.1 0.55,0.12,0.2")) {
      const point = toPlace.multiplyPoint3d(local);
      const closest = curve.closestPoint(point);
      const closestXY = curve.closestPointXY(point);
      // Without a result the fraction is NaN, and the check fails instead of passing by accident.
      near(closest?.point, curve.fractionToPoint(closest?.fraction ?? Number.NaN));
      let distance = Number.POSITIVE_INFINITY;
      let distanceXY = Number.POSITIVE_INFINITY;
      for (let i = 0; i <= 1000; i++) {
        const other = curve.fractionToPoint(i / 1000);
        distance = Math.min(distance, other.distance(point));
        distanceXY = Math.min(distanceXY, other.distanceXY(point));
      }
      expect(closest?.a).toBeLessThan(distance + 20 * noise);
      // The true closest point may lie between two samples and so be a little nearer than all of
      // them, but not by more than 1e-4 of the size.
      expect(closest?.a).toBeGreaterThan(distance - 1e-4 * size - 20 * noise);
      expect(closestXY?.a).toBeLessThan(distanceXY + 20 * noise);
      expect(closestXY?.a).toBeGreaterThan(distanceXY - 1e-4 * size - 20 * noise);
    }
  });

  test.each(curves)("%s: ranges hold the points and no more", (_, create) => {
    const curve = create();
    const sampled = Range3d.createNull();
    // The samples go from 0.1 to 0.1 + 2000 * 4e-4 = 0.9, the stretch that is asked for backwards
    // below.
    for (let i = 0; i <= 2000; i++) sampled.extend(turn.multiplyPoint3d(curve.fractionToPoint(0.1 + i * 4e-4)));
    const range = curve.rangeBetweenFractions(0.9, 0.1, turn);
    expect(range.isAlmostEqual(sampled, 2e-3)).toBe(true);
    // The union with the range of a part must not enlarge the range of the whole curve.
    expect(curve.range(turn).clone().union(range).isAlmostEqual(curve.range(turn), 1e-12)).toBe(true);
  });
});

test.each([
  [2, 1],
  [1, 0.01],
  [0.3, 300],
  [1, 0],
])("an ellipse with radii %s and %s is as long as its integral", (r0, r90) => {
  // The perimeter by arithmetic-geometric means
  let [a, b, sum, power] = [Math.max(r0, r90), Math.min(r0, r90), 0, 0.5];
  // The sum takes half of a² - b² first and then the squared half differences with weights 1, 2, 4
  // and so on. Radii 2 and 1 give 1.5, then 1.75, and finally a perimeter of about 9.688.
  sum = power * (a * a - b * b);
  // With a radius of 0 the means never meet, so the count ends the loop.
  for (let i = 0; i < 60 && a - b > 1e-16 * a; i++) {
    const difference = 0.5 * (a - b);
    [a, b] = [0.5 * (a + b), Math.sqrt(a * b)];
    power *= 2;
    sum += power * difference * difference;
  }
  // A flat ellipse runs along its axis and back, 4 * r0 in all. The general formula would divide
  // by a mean that tends to 0.
  const perimeter = r90 === 0 ? 4 * r0 : (2 * Math.PI * (Math.max(r0, r90) ** 2 - sum)) / a;
  const ellipse = Arc3d.create(undefined, Vector3d.create(r0, 0, 0), Vector3d.create(0, 0, r90));
  expect(ellipse.curveLength() / perimeter).toBeCloseTo(1, 13);
  const summed = ellipse.curveLengthWithFixedIntervalCountQuadrature(0.8, 0.1, 4000);
  expect(summed / ellipse.curveLengthBetweenFractions(0.1, 0.8)).toBeCloseTo(1, 8);
  // The quick length is an estimate, so it is held to one digit.
  expect(ellipse.quickLength() / perimeter).toBeCloseTo(1, 1);
});

test("a detail that is used again keeps nothing from before", () => {
  const segment = LineSegment3d.createXYXY(0, 0, 4, 0);
  const used = CurveLocationDetail.createCurveEvaluatedFractionFraction(segment, 0.5, 1);
  expect(segment.closestPoint(Point3d.create(1, 1), false, used)).toBe(used);
  // The point (1, 1) projects to x = 1 on a segment of length 4, which is 0.25. The stretch that
  // the detail held before must be gone.
  expect([used.fraction, used.fraction1, used.point1]).toEqual([0.25, undefined, undefined]);
});

test("the radius in xy is that of the curve as seen from above", () => {
  const tilted = Arc3d.create(undefined, Vector3d.create(2), Vector3d.create(0, 2, 5));
  // Seen from above, the z of 5 drops out and a circle of radius 2 remains. It runs
  // counterclockwise, so the sign is positive until the curve is reversed.
  expect(tilted.fractionToSignedXYRadiusOfCurvature(0.1)).toBeCloseTo(2, 12);
  tilted.reverseInPlace();
  expect(tilted.fractionToSignedXYRadiusOfCurvature(0.1)).toBeCloseTo(-2, 12);
});

test("a circular arc goes through three points in their order", () => {
  // A fixed seed gives the same points in each run, so a failure can be repeated.
  const random = seededRandom(9);
  for (let i = 0; i < 50; i++) {
    const [start, middle, end] = Array.from({ length: 3 }, () =>
      Point3d.create(random.between(-1, 1), random.between(-1, 1), random.between(-1, 1)),
    );
    const arc = Arc3d.createCircularStartMiddleEnd(start, middle, end);
    expect(arc.startPoint().distance(start)).toBeLessThan(1e-9);
    expect(arc.closestPoint(middle)?.a).toBeLessThan(1e-9);
    expect(arc.endPoint().distance(end)).toBeLessThan(1e-9);
  }
});

test.each(curves)("%s: is cut by a plane wherever it goes through", (_, create) => {
  const curve = create();
  const plane = Plane3dByOriginAndUnitNormal.create(Point3d.create(0.2, 0.35, 0), Vector3d.create(1, -2, 0.2));
  if (!plane) throw new Error("no plane");
  let changes = 0;
  for (let i = 0; i < 1000; i++) {
    const before = plane.altitude(curve.fractionToPoint(i / 1000));
    // A change of sign between neighbouring samples is one crossing. The count is right as long as
    // no two crossings fall within the same thousandth.
    if (before * plane.altitude(curve.fractionToPoint((i + 1) / 1000)) < 0) changes++;
  }
  const hits: CurveLocationDetail[] = [];
  expect(curve.appendPlaneIntersectionPoints(plane, hits)).toBe(changes);
  for (const hit of hits) {
    expect(plane.altitude(hit.point)).toBeCloseTo(0, 12);
    expect(hit.point.distance(curve.fractionToPoint(hit.fraction))).toBeLessThan(1e-12);
  }
  expect(curve.isInPlane(plane)).toBe(false);
});

test("degenerate curves and numbers that are none end no query with an error or never", () => {
  // There are no expectations here: the test passes when each call returns without throwing. The
  // results themselves are not looked at.
  const random = seededRandom(5);
  // Squaring 1e300 overflows to infinity, so even finite input leads to numbers that aren't
  // finite.
  const values = [0, 1, -1, 1e-9, 1e9, 1e300, Number.NaN, Number.POSITIVE_INFINITY];
  const number = () => values[random.integer(0, values.length - 1)];
  const point = () => Point3d.create(number(), number(), number());
  const vector = () => Vector3d.create(number(), number(), number());
  for (let i = 0; i < 500; i++) {
    const parts = [
      Arc3d.create(point(), vector(), vector(), AngleSweep.createStartEndRadians(number(), number())),
      LineString3d.createPoints(Array.from({ length: i % 4 }, point)),
      LineSegment3d.create(point(), point()),
    ];
    // Each part is queried by itself and then as a member of a chain, where its bad numbers meet
    // the chain's own sums.
    for (const curve of [...parts, CurveChainWithDistanceIndex.createCapture(Path.create(...parts))]) {
      curve.closestPoint(point(), true);
      curve.closestPointXY(point());
      curve.moveSignedDistanceFromFraction(0.3, number(), i % 2 === 0);
      curve.constructOffsetXY(0.5);
      curve.fractionToFrenetFrame(0.5);
      curve.clonePartialCurve(0.2, 0.1);
      curve.emitStrokes(LineString3d.create());
    }
  }
});
