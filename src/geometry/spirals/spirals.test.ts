/*
 * Tests transition spirals in two ways: a table of samples that all go through the same general
 * tests, and single tests with worked numbers for one factory or evaluator. The general tests
 * compare each curve with itself, such as its derivatives with differences of its points, so they
 * need no stored results. The table's samples lie in one tilted frame far from the origin, and
 * tests that work in the xy plane first bring the curve back with the inverse of that frame.
 */
import { describe, expect, test } from "vitest";
import type { CurveLocationDetail } from "#geometry/curves/CurveLocationDetail.ts";
import { LineSegment3d } from "#geometry/curves/LineSegment3d.ts";
import { LineString3d } from "#geometry/curves/LineString3d.ts";
import { StrokeOptions } from "#geometry/curves/strokes/StrokeOptions.ts";
import { Angle } from "#geometry/foundation/Angle.ts";
import { AngleSweep } from "#geometry/foundation/AngleSweep.ts";
import { Point3d, Vector3d } from "#geometry/foundation/Point3d.ts";
import { Range3d } from "#geometry/foundation/Range3d.ts";
import { Segment1d } from "#geometry/foundation/Segment1d.ts";
import { CurveCurve } from "#geometry/intersections/CurveCurve.ts";
import { Matrix3d } from "#geometry/matrices/Matrix3d.ts";
import { Transform } from "#geometry/matrices/Transform.ts";
import { Plane3dByOriginAndUnitNormal } from "#geometry/planes/Plane3dByOriginAndUnitNormal.ts";
import { DirectSpiral3d } from "./DirectSpiral3d.ts";
import { ClothoidSeriesRLEvaluator } from "./DirectSpiralEvaluator.ts";
import { IntegratedSpiral3d } from "./IntegratedSpiral3d.ts";
import { TransitionConditionalProperties } from "./TransitionConditionalProperties.ts";
import type { TransitionSpiral3d } from "./TransitionSpiral3d.ts";

const identity = Transform.createIdentity();
/**
 * Doubles near 5e5 are about 6e-11 apart, which limits how tight the tolerances below can be. The
 * tilt makes x, y and z all vary along a spiral.
 */
const frame = Transform.createOriginAndMatrix(
  Point3d.create(5e5, -2e5, 30),
  Matrix3d.createRotationAroundVector(Vector3d.create(1, 2, 3), Angle.createDegrees(40)),
);
/**
 * Radius 0 means a straight end, and opposite signs bend opposite ways. The length is not given
 * but follows as turn divided by mean curvature: radii 0 and 100 with bearings 0.2 and 0.7 give
 * 0.5 / 0.005 = 100.
 */
const between = (radius0: number, radius1: number, bearing0: number, bearing1: number, type?: string) =>
  IntegratedSpiral3d.createRadiusRadiusBearingBearing(
    Segment1d.create(radius0, radius1),
    Segment1d.create(bearing0, bearing1),
    undefined,
    frame,
    type,
  );

const laws = ["clothoid", "bloss", "biquadratic", "sine", "cosine"];
/**
 * The sample from -300 to 100 passes through curvature 0 on its way. The one from 20 to 5 turns 9
 * radians, more than 2 pi, over a length of 72. The partial clothoid has its more strongly curved
 * end at its own fraction 0.
 */
const spirals: [string, TransitionSpiral3d | undefined][] = [
  ...laws.map((law): [string, TransitionSpiral3d | undefined] => [law, between(0, 100, 0.2, 0.7, law)]),
  ["right, then left", between(-300, 100, 0, 0.3)],
  ["more than a full turn", between(20, 5, 0, 9)],
  ["part of a clothoid, backwards", between(0, 100, 0, 0.5)?.clonePartialCurve(0.8, 0.1)],
  ["series", DirectSpiral3d.createTruncatedClothoid("", frame, 3, 2, undefined, 100, 200)],
  ["Czech", DirectSpiral3d.createCzechCubic(frame, 100, 300)],
  ["Italian", DirectSpiral3d.createItalian(frame, 100, 300)],
  ["MX", DirectSpiral3d.createMXCubicAlongArc(frame, 100, -300)],
  ["Polish", DirectSpiral3d.createPolishCubic(frame, 100, 300)],
  ["Australian", DirectSpiral3d.createAustralianRail(frame, 100, 300)],
];

describe.each(spirals)("%s", (_, spiral) => {
  // This body runs while the tests are collected, so a rejected sample stops here, before its
  // tests exist.
  if (!spiral) throw new Error("no spiral");

  test("derivatives are those of the points", () => {
    // A rounding error of 6e-11 in a point, divided by h * h = 1e-8, becomes about 6e-3 in the
    // second difference. A much smaller h would drown the bend in noise.
    const h = 1e-4;
    for (const f of [0.1, 0.35, 0.5, 0.77, 1.2]) {
      const { vectorU, vectorV } = spiral.fractionToPointAnd2Derivatives(f);
      const [before, at, after] = [f - h, f, f + h].map((fraction) => spiral.fractionToPoint(fraction));
      const speed = vectorU.magnitude();
      expect(
        before
          .vectorTo(after)
          .scale(0.5 / h)
          .minus(vectorU)
          .magnitude(),
      ).toBeLessThan(1e-5 * speed);
      const bend = at
        .vectorTo(after)
        .minus(before.vectorTo(at))
        .scale(1 / h / h);
      expect(bend.minus(vectorV).magnitude()).toBeLessThan(0.05 * speed);
    }
  });

  test("its frames lie along it, also where it is a part that goes back", () => {
    for (const f of [0, 0.35, 1]) {
      const tangent = spiral.fractionToPointAndUnitTangent(f).direction;
      const along = spiral.fractionToFrenetFrame(f)?.matrix.columnX().dotProduct(tangent) ?? 0;
      // The x axis may point with or against the tangent, hence the absolute value. A missing
      // frame counts as 0 and fails.
      expect(Math.abs(along)).toBeCloseTo(1, 6);
    }
  });

  test("no stroke is farther from the curve than the tolerance", () => {
    for (const chordTol of [0.1, 1e-3]) {
      const options = StrokeOptions.createForCurves();
      options.chordTol = chordTol;
      const count = spiral.computeStrokeCountForOptions(options);
      for (let i = 0; i < count; i++) {
        const [start, middle, end] = [i, i + 0.5, i + 1].map((k) => spiral.fractionToPoint(k / count));
        expect(LineSegment3d.create(start, end).closestPoint(middle).a).toBeLessThan(1.01 * chordTol);
      }
    }
  });

  test("without a tolerance, its polyline stays close as well", () => {
    const { activeStrokes } = spiral;
    // The larger end curvature sets the scale of the limit: radii 20 and 5 give max(0.05, 0.2), so
    // a radius of 5 and a limit of 0.015.
    const radius = 1 / Math.max(...[0, 1].map((fraction) => spiral.fractionToCurvature(fraction) ?? 0));
    for (let i = 0; i <= 200; i++) {
      expect(activeStrokes.closestPoint(spiral.fractionToPoint(i / 200))?.a).toBeLessThan(3e-3 * radius);
    }
  });

  test("a transform moves every point, or nothing at all", () => {
    const points = [0, 0.3, 1].map((f) => spiral.fractionToPoint(f));
    // Each matrix scales all axes by the same amount, and the last two also mirror, so the shape
    // of the spiral is kept and only its size and placement change.
    for (const matrix of [
      Matrix3d.createScale(2, 2, 2),
      Matrix3d.createScale(1, 1, -1),
      Matrix3d.createScale(-3, 3, 3),
    ]) {
      const transform = Transform.createOriginAndMatrix(Point3d.create(1, 2, 3), matrix);
      const moved = spiral.cloneTransformed(transform);
      [0, 0.3, 1].forEach((f, i) => {
        expect(moved?.fractionToPoint(f).distance(transform.multiplyPoint3d(points[i]))).toBeLessThan(1e-8);
      });
      const back = moved?.cloneTransformed(transform.inverse() ?? transform);
      expect(back && spiral.isAlmostEqual(back)).toBe(true);
    }
    const copy = spiral.clone();
    // Stretching y alone would break the curvature law, so the call has to refuse, and the end
    // point must then be exactly where it was.
    expect(copy.tryTransformInPlace(Transform.createOriginAndMatrix(undefined, Matrix3d.createScale(1, 2, 1)))).toBe(
      false,
    );
    expect(copy.fractionToPoint(1).isExactEqual(points[2])).toBe(true);
  });

  test("its box touches it on all sides", () => {
    const range = spiral.range();
    const size = range.diagonal().magnitude();
    const samples = Range3d.createArray(Array.from({ length: 5001 }, (_, i) => spiral.fractionToPoint(i / 5000)));
    for (const axis of ["x", "y", "z"] as const) {
      for (const outside of [samples.low[axis] - range.low[axis], range.high[axis] - samples.high[axis]]) {
        expect(outside).toBeGreaterThan(-1e-9);
        expect(outside).toBeLessThan(1e-5 * size);
      }
    }
  });

  test("a line through a place meets it there", () => {
    // The intersection looks along z, so the spiral is laid back into the xy plane. The direction
    // goes through the matrix alone, since a vector has no position.
    const local = spiral.cloneTransformed(frame.inverse() ?? frame);
    const { origin, direction } = spiral.fractionToPointAndDerivative(0.42);
    const point = frame.multiplyInversePoint3d(origin) ?? origin;
    const along = frame.matrix.multiplyInverse(direction) ?? direction;
    // (-y, x) is the direction turned left by 90 degrees; adding 0.3 of the direction itself makes
    // the line cross at about 73 degrees. It reaches 0.5 to either side, so the crossing is at its
    // fraction 0.5, and it is short enough to miss the other windings.
    const across = Vector3d.create(0.3 * along.x - along.y, along.x + 0.3 * along.y).scaleToLength(0.5) ?? along;
    const line = LineSegment3d.create(point.plus(across), point.minus(across));
    if (!local) throw new Error("no spiral");
    const pairs = CurveCurve.intersectionProjectedXYPairs(undefined, local, false, line, false);
    expect(pairs.map(({ detailA, detailB }) => [detailA.fraction, detailB.fraction])).toEqual([
      [expect.closeTo(0.42, 9), expect.closeTo(0.5, 7)],
    ]);
  });
});

test.each(laws)("%s turns by its length times the mean curvature, and has the right radii", (law) => {
  const spiral = between(200, 100, 0, 0.6, law);
  // The mean curvature is (1/200 + 1/100) / 2 = 0.0075 under each of these laws, and 0.6 / 0.0075
  // = 80.
  expect(spiral?.curveLength()).toBeCloseTo(80, 9);
  expect(spiral?.globalFractionToBearingRadians(1)).toBeCloseTo(0.6, 12);
  expect(spiral?.fractionToCurvature(0)).toBeCloseTo(1 / 200, 12);
  expect(spiral?.fractionToCurvature(1)).toBeCloseTo(1 / 100, 12);
  // Spirals that differ only in their law must not count as equal. A missing partner is replaced
  // by the spiral itself, which fails the test.
  expect(spiral?.isAlmostEqual(between(200, 100, 0, 0.6, law === "sine" ? "bloss" : "sine") ?? spiral)).toBe(false);
});

test("a clothoid is the limit of its series", () => {
  const clothoid = IntegratedSpiral3d.createRadiusRadiusBearingBearing(
    Segment1d.create(0, 300),
    AngleSweep.createStartEndRadians(0, 1 / 6),
  );
  // Two terms give x = 100 - 100 ** 5 / (40 * 30000 ** 2) = 99.72222 and y = 5.55556 - 0.01102. A
  // count of 0 still keeps the first term of each.
  const series = (terms: number) =>
    DirectSpiral3d.createTruncatedClothoid("", identity, terms, terms, undefined, 100, 300);
  const end = clothoid?.endPoint() ?? Point3d.createZero();
  expect(series(10)?.endPoint().distance(end)).toBeLessThan(1e-11);
  // With two terms each, by hand
  expect(series(2)?.endPoint().toArray()).toEqual([expect.closeTo(99.72222, 5), expect.closeTo(5.54453, 5), 0]);
  expect(series(0)?.endPoint().toArray()).toEqual([100, expect.closeTo(100 ** 3 / (6 * 300 * 100), 12), 0]);
});

test("the third derivatives of the series are those of the second", () => {
  // The second argument is 1 / (2 * length * end radius), with a radius of 200. The counts 3 for x
  // and 2 for y must match those passed below, or the differences belong to another series.
  const series = new ClothoidSeriesRLEvaluator(100, 1 / (2 * 100 * 200), 3, 2);
  const h = 1e-5;
  for (const f of [0.2, 0.9]) {
    const ddx = series.fractionToDDXGo(f + h, 3) - series.fractionToDDXGo(f - h, 3);
    const ddy = series.fractionToDDYGo(f + h, 2) - series.fractionToDDYGo(f - h, 2);
    expect(series.fractionToD3X(f)).toBeCloseTo(ddx / (2 * h), 5);
    expect(series.fractionToD3Y(f)).toBeCloseTo(ddy / (2 * h), 5);
  }
  expect(new ClothoidSeriesRLEvaluator(100, 1 / (2 * 100 * 200), 1, 1).fractionToD3X(0.5)).toBeCloseTo(0, 12);
});

test.each([
  ["Italian", DirectSpiral3d.createItalian(identity, 100, 120)],
  ["Polish", DirectSpiral3d.createPolishCubic(identity, 100, 120)],
  ["Australian", DirectSpiral3d.createAustralianRail(identity, 100, 300)],
])("the length of the %s spiral is that along the curve", (name, spiral) => {
  expect(spiral?.curveLength()).toBeCloseTo(100, 8);
  if (name === "Australian") expect(spiral?.fractionToCurvature(1)).toBeCloseTo(1 / 300, 12);
});

test("what is no spiral", () => {
  expect(between(0, 100, 0, 1, "spline")).toBeUndefined();
  expect(between(0, 0, 0, 1)).toBeUndefined();
  // Curvatures of -1/100 and 1/100 average to 0, as two straight ends do, so no length gives a
  // turn of 1.
  expect(between(-100, 100, 0, 1)).toBeUndefined();
  expect(DirectSpiral3d.createCzechCubic(identity, 100, 40)).toBeUndefined();
  expect(DirectSpiral3d.createAustralianRail(identity, 100, 0)).toBeUndefined();
});

test("design values agree when the length fits the radii and bearings", () => {
  // 100 * 0.005 = 0.5 is the change of bearing. Scaling by 3 leaves the angles alone, and 300 /
  // 600 is still 0.5. A length of 301 gives 0.5017: all five values are there, but they disagree.
  const properties = new TransitionConditionalProperties(0, 100, Angle.createRadians(0), Angle.createRadians(0.5), 100);
  expect(properties.getIsValidCompleteSet()).toBe(true);
  properties.applyScaleFactor(3);
  expect([properties.getIsValidCompleteSet(), properties.curveLength]).toEqual([true, 300]);
  properties.curveLength = 301;
  expect(properties.getIsValidCompleteSet()).toBe(false);
  expect(properties.numDefinedProperties()).toBe(5);
});

test("a plane cuts a spiral twice, however close the places are", () => {
  const spiral = between(0, 300, 0, 0.2)?.cloneTransformed(frame.inverse() ?? frame);
  if (!spiral) throw new Error("no spiral");
  // The spiral is 120 long, so fractions 0.5 and 0.51 are 1.2 apart, and between them the curve
  // leaves the plane by only about 0.0003.
  for (const [start, end] of [
    [0.77, 0.98],
    [0.5, 0.51],
    [0.1, 0.9],
  ]) {
    const [a, b] = [spiral.fractionToPoint(start), spiral.fractionToPoint(end)];
    const plane = Plane3dByOriginAndUnitNormal.create(a, a.vectorTo(b).crossProduct(Vector3d.unitZ()));
    const found: CurveLocationDetail[] = [];
    if (plane) spiral.appendPlaneIntersectionPoints(plane, found);
    expect(found.map(({ fraction }) => fraction)).toEqual([expect.closeTo(start, 6), expect.closeTo(end, 6)]);
  }
});

test("each point of an offset is as far to the left as asked", () => {
  const spiral = between(0, 100, 0, 0.5)?.cloneTransformed(frame.inverse() ?? frame);
  const offset = spiral?.constructOffsetXY(2);
  if (!spiral || !(offset instanceof LineString3d)) throw new Error("no offset");
  expect(offset.numPoints()).toBeGreaterThan(10);
  for (const point of offset.points) expect(spiral.closestPointXY(point)?.a).toBeCloseTo(2, 9);
  // slice(1) shifts the index, so offset.points[i] is the point before this one.
  const middles = offset.points.slice(1).map((point, i) => point.interpolate(0.5, offset.points[i]));
  for (const middle of middles) expect(Math.abs((spiral.closestPointXY(middle)?.a ?? 0) - 2)).toBeLessThan(1.1e-3);
});
