/*
 * Checks B-spline and Bezier curves against independent answers: finite differences, dense
 * sampling, known circle measures and hand-solved polynomials. One group of tests runs over four
 * contrasting curves, so each property is tried on uneven knots, large coordinates, weights and a
 * polyline. The remaining tests cover closure, refused input, single Bezier curves, root finding
 * and arc length.
 */
import { describe, expect, test } from "vitest";
import { LineString3d } from "#geometry/curves/LineString3d.ts";
import { StrokeOptions } from "#geometry/curves/strokes/StrokeOptions.ts";
import { Point3d, Vector3d } from "#geometry/foundation/Point3d.ts";
import { Transform } from "#geometry/matrices/Transform.ts";
import { Plane3dByOriginAndUnitNormal } from "#geometry/planes/Plane3dByOriginAndUnitNormal.ts";
import { seededRandom } from "#geometry/testing/seededRandom.ts";
import { BezierCurve3d } from "./BezierCurve3d.ts";
import { BezierCurve3dH } from "./BezierCurve3dH.ts";
import { BSplineCurve3d } from "./BSplineCurve3d.ts";
import type { BSplineCurve3dBase } from "./BSplineCurve3dBase.ts";
import { BSplineCurve3dH } from "./BSplineCurve3dH.ts";
import { findBezierRoots } from "./bezierRoots.ts";
import { BSplineWrapMode, KnotVector } from "./KnotVector.ts";

const at = (x: number, y: number, z: number = 0) => Point3d.create(x, y, z);

/** A circle of radius 2 as four quarters. */
function createCircle(): BSplineCurve3dH {
  // Each quarter is a quadratic whose middle pole, at a corner of the square, has weight cos 45°.
  // Halfway along the first quarter x is (0.25·2 + 0.5·1.4142) / (0.25 + 0.5·0.7071 + 0.25) =
  // 1.4142, which is the circle's point at 45°.
  const c = Math.SQRT1_2;
  const poles = [
    [1, 0],
    [1, 1],
    [0, 1],
    [-1, 1],
    [-1, 0],
    [-1, -1],
    [0, -1],
    [1, -1],
    [1, 0],
  ].map(([x, y], i) => {
    // Even poles lie on the circle and odd ones at the corners. The coordinates are stored
    // multiplied by the weight.
    const w = i % 2 === 0 ? 1 : c;
    return [2 * x * w, 2 * y * w, 0, w];
  });
  return BSplineCurve3dH.create(poles, [0, 0, 1, 1, 2, 2, 3, 3, 4, 4], 3) as BSplineCurve3dH;
}

/** Uneven knots, one of them three times, and ends that are no poles. */
function createUneven(offset: number): BSplineCurve3d {
  const poles = [
    [0, 0, 0],
    [1, 3, 0],
    [2, -1, 1],
    [4, 0, 2],
    [5, 2, 0],
    [7, 2, 3],
    [8, -2, 1],
    [9, 1, 1],
  ].map(([x, y, z]) => [x + offset, y, z]);
  // Eight poles of order 4 take ten knots without extra ends. The curve itself runs from knot 0.5
  // to knot 3, and the triple knot at 2 leaves two spans without length, which the span loops must
  // skip.
  return BSplineCurve3d.create(poles, [-1, 0, 0.5, 1, 2, 2, 2, 3, 4, 4.5], 4) as BSplineCurve3d;
}

/**
 * The copy shifted by 1e6 shows whether tolerances survive the coarser rounding of large
 * coordinates. The order 2 polyline has a corner at its middle pole and no curvature elsewhere.
 */
const curves: [string, BSplineCurve3dBase][] = [
  ["uneven", createUneven(0)],
  ["uneven, far away", createUneven(1e6)],
  ["circle", createCircle()],
  ["polyline", BSplineCurve3d.createUniformKnots([at(0, 0), at(1, 5), at(3, 3)], 2) as BSplineCurve3d],
];

describe.each(curves)("%s", (_, curve) => {
  const fractions = [0, 0.1, 0.34, 0.5, 0.72, 0.999, 1];

  test("derivatives agree with differences", () => {
    const h = 1e-4;
    // None of these fractions lies within h of a knot of any curve. A difference taken across a
    // knot could mix two polynomials whose derivatives disagree.
    for (const f of [0.13, 0.4, 0.61]) {
      const { origin, vectorU, vectorV } = curve.fractionToPointAnd2Derivatives(f);
      const [before, after] = [curve.fractionToPointAndDerivative(f - h), curve.fractionToPointAndDerivative(f + h)];
      expect(origin.distance(curve.fractionToPoint(f))).toBeLessThan(1e-9);
      // At 1e6 neighbouring doubles are about 1.2e-10 apart, which dividing by 2h = 2e-4 turns
      // into about 6e-7. That leaves room below the limit, whereas a much smaller h would let
      // rounding dominate.
      expect(vectorU.distance(before.origin.vectorTo(after.origin).scale(1 / (2 * h)))).toBeLessThan(1e-4);
      expect(vectorV.distance(after.direction.minus(before.direction).scale(1 / (2 * h)))).toBeLessThan(1e-2);
    }
  });

  test("parts, reversals and spans have the same points", () => {
    // The fractions are given in falling order, so the part is also turned round: its fraction 0
    // is the curve's 0.8 and its fraction 1 is 0.15.
    const part = curve.clonePartialCurve(0.8, 0.15);
    const reversed = curve.clone();
    reversed.reverseInPlace();
    for (const f of fractions) {
      expect(part?.fractionToPoint(f).distance(curve.fractionToPoint(0.8 - 0.65 * f))).toBeLessThan(1e-8);
      expect(reversed.fractionToPoint(f).distance(curve.fractionToPoint(1 - f))).toBeLessThan(1e-8);
      // A span has its own fractions from 0 to 1, so they must be mapped to the parent's before
      // the points can be compared.
      for (const span of curve.collectBezierSpans(false)) {
        expect(span.fractionToPoint(f).distance(curve.fractionToPoint(span.fractionToParentFraction(f)))).toBeLessThan(
          1e-8,
        );
      }
    }
  });

  test("strokes stay within the chord tolerance", () => {
    const options = StrokeOptions.createForCurves();
    options.chordTol = 1e-3;
    const strokes = LineString3d.create();
    curve.emitStrokes(strokes, options);
    // Without this bound, needlessly fine strokes would pass the distance check below as well.
    expect(strokes.numPoints()).toBeLessThan(200);
    for (let i = 0; i <= 500; i++) {
      const point = curve.fractionToPoint(i / 500);
      expect(strokes.closestPoint(point)?.a).toBeLessThan(1e-3);
    }
  });

  test("closest points and plane crossings agree with a slow search", () => {
    const random = seededRandom(7).next;
    const start = curve.fractionToPoint(0);
    const samples = Array.from({ length: 4001 }, (_, i) => curve.fractionToPoint(i / 4000));
    for (let i = 0; i < 20; i++) {
      // Points are placed relative to the start so that the far curve gets nearby ones too.
      const point = start.plusXYZ(10 * random() - 2, 8 * random() - 4, 4 * random() - 1);
      const detail = curve.closestPoint(point);
      const slow = Math.min(...samples.map((sample) => sample.distance(point)));
      // Samples lie on the curve, so the true distance can't exceed the smallest sampled one,
      // apart from rounding. It may be smaller, but only by what the gaps between 4001 samples
      // allow.
      expect(detail.a).toBeLessThanOrEqual(slow + 1e-9);
      expect(detail.a).toBeGreaterThan(slow - 1e-3);
      expect(detail.point.distance(curve.fractionToPoint(detail.fraction))).toBeLessThan(1e-8);
      const plane = Plane3dByOriginAndUnitNormal.create(
        point,
        Vector3d.create(random(), random() - 0.5, random() - 0.5),
      ) as Plane3dByOriginAndUnitNormal;
      // A change of sign between neighbouring samples counts as one crossing. The count must match
      // exactly, so a point shared by two spans may be reported only once.
      const crossings = samples.filter(
        (sample, k) => k > 0 && plane.altitude(sample) * plane.altitude(samples[k - 1]) < 0,
      );
      const found: Parameters<typeof curve.appendPlaneIntersectionPoints>[1] = [];
      expect(curve.appendPlaneIntersectionPoints(plane, found)).toBe(crossings.length);
      for (const { point: hit } of found) expect(Math.abs(plane.altitude(hit))).toBeLessThan(1e-8);
    }
  });
});

test("a rational circle is round, and as long as one", () => {
  const circle = createCircle();
  for (let i = 0; i <= 50; i++) expect(circle.fractionToPoint(i / 50).magnitude()).toBeCloseTo(2, 13);
  expect(circle.curveLength()).toBeCloseTo(4 * Math.PI, 6);
  circle.setWrappable(BSplineWrapMode.OpenByRemovingKnots);
  expect(circle.isClosableCurve).toBe(BSplineWrapMode.OpenByRemovingKnots);
  // `polesRef` is the live data, so this moves the first pole away from the last one. The recorded
  // mode is unchanged, but the poles no longer bear it out.
  circle.polesRef[0] += 0.1;
  expect(circle.isClosableCurve).toBe(BSplineWrapMode.None);
});

test("a periodic curve stays closed when it is turned round", () => {
  // Four different poles are followed by the first three again, as many as the degree. Reversed,
  // the sequence still begins and ends with the same three.
  const poles = [at(0, 0), at(1, 0), at(1, 1), at(0, 1), at(0, 0), at(1, 0), at(1, 1)];
  const curve = BSplineCurve3d.create(poles, KnotVector.createUniformWrapped(4, 3, 0, 1).knots, 4) as BSplineCurve3d;
  curve.setWrappable(BSplineWrapMode.OpenByAddingControlPoints);
  curve.reverseInPlace();
  expect(curve.isClosableCurve).toBe(BSplineWrapMode.OpenByAddingControlPoints);
  expect(curve.isPhysicallyClosedCurve()).toBe(true);
});

// Three poles of order 3 need 4 knots, or 6 with the extra ends. Equal knots are in order, yet
// refused because the curve would have no length; the short row fails because its missing
// coordinate becomes NaN when packed.
test.each<[string, number[][], number[], number]>([
  [
    "too few poles",
    [
      [0, 0, 0],
      [1, 0, 0],
    ],
    [0, 0, 1, 1],
    3,
  ],
  [
    "too few knots",
    [
      [0, 0, 0],
      [1, 0, 0],
      [2, 0, 0],
    ],
    [0, 1, 1],
    3,
  ],
  [
    "knots out of order",
    [
      [0, 0, 0],
      [1, 0, 0],
      [2, 0, 0],
    ],
    [0, 1, 0, 1],
    3,
  ],
  [
    "knots all the same",
    [
      [0, 0, 0],
      [1, 0, 0],
      [2, 0, 0],
    ],
    [1, 1, 1, 1],
    3,
  ],
  [
    "a row too short",
    [
      [0, 0, 0],
      [1, 0],
      [2, 0, 0],
    ],
    [0, 0, 1, 1],
    3,
  ],
  ["order 1", [[0, 0, 0]], [0], 1],
])("refuses %s", (_, poles, knots, order) => {
  expect(BSplineCurve3d.create(poles, knots, order)).toBeUndefined();
});

test("the closest point of a Bezier curve is right in a hairpin bend", () => {
  const curve = BezierCurve3d.create([
    Point3d.create(1.785, 0.026),
    Point3d.create(3.887, 5.803),
    Point3d.create(2.495, 2.282),
  ]);
  const spacePoint = Point3d.create(3.049, 3.6);
  // The best of the samples is an upper limit for the true distance. A search that settles on the
  // wrong side of the bend would exceed it.
  const samples = Array.from({ length: 1001 }, (_, i) => curve?.fractionToPoint(i / 1000).distance(spacePoint) ?? 0);
  const closest = curve?.closestPoint(spacePoint);
  expect(closest?.a).toBeLessThanOrEqual(Math.min(...samples));
  expect(closest?.curve).toBe(curve);
});

test("Bezier curves keep their points through transforms and changes of weight", () => {
  const poles = [at(0, 0), at(1, 2, 3), at(4, 0, 1), at(5, 5)];
  const curve = BezierCurve3d.create(poles) as BezierCurve3d;
  const weighted = BezierCurve3dH.create(poles) as BezierCurve3dH;
  const transform = Transform.createRowValues(1, 0.5, 0, 4, 0, 2, 0.25, 5, 0, 0, 3, 6);
  // An affine transform may be applied to the poles or to the evaluated point with the same
  // result, also when all weights are 1.
  const expected = transform.multiplyPoint3d(curve.fractionToPoint(0.3));
  for (const moved of [curve.cloneTransformed(transform), weighted.cloneTransformed(transform)]) {
    expect(moved?.fractionToPoint(0.3).distance(expected)).toBeLessThan(1e-13);
  }
  expect(curve.copyPolesAsJsonArray()[1]).toEqual([1, 2, 3]);
  expect(weighted.copyPolesAsJsonArray()[1]).toEqual([1, 2, 3, 1]);
});

// The numbers are Bernstein coefficients over 0 to 1. For example [-1, 3] is -1 + 4t with root
// 0.25, and [1, -1, 1] is (1 - 2t)², which touches zero at 0.5. [1, -0.5, 1] is 1 - 3t + 3t²,
// whose minimum is 0.25 in spite of the negative coefficient. The zero polynomial reports no
// roots.
test.each<[string, number[], number[]]>([
  ["a simple root", [-1, 3], [0.25]],
  ["roots at both ends", [0, 1, 0], [0, 1]],
  ["a double root", [1, -1, 1], [0.5]],
  ["no root although the signs change", [1, -0.5, 1], []],
  ["zero", [0, 0, 0], []],
  ["no numbers", [Number.NaN, 1], []],
])("Bezier polynomials with %s", (_, coffs, roots) => {
  expect(findBezierRoots(coffs)).toEqual(roots.map((root) => expect.closeTo(root, 7)));
});

test("the length counts sharp turns", () => {
  // The poles swing from one side to the other and back, so the single cubic turns tightly and its
  // speed varies strongly, which is hard on numerical integration.
  const poles = [
    [0, 0],
    [100, 20],
    [0, 20],
    [100, 0],
  ].map(([x, y]) => Point3d.create(x, y));
  const curve = BSplineCurve3d.createUniformKnots(poles, 4);
  let expected = 0;
  // The reference is the sum of 100,000 chords, each a little shorter than its arc.
  for (let i = 0; i < 100_000; i++)
    expected += curve?.fractionToPoint(i / 100_000).distance(curve.fractionToPoint((i + 1) / 100_000)) ?? 0;
  expect(curve?.curveLength()).toBeCloseTo(expected, 5);
});
