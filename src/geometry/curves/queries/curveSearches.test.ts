/*
 * Checks the curve queries against geometry whose answer is known or can be sampled independently.
 * Tangents and closest points are found by handing a stroke handler to a curve's
 * `emitStrokableParts`, after which the results come from the handler's callback or from
 * `claimResult`. Extents along a direction come from the static operations of
 * `PlaneAltitudeRangeContext` and are compared with values worked out by hand or with fine facets.
 * Random cases take fixed seeds, so a failing round can be repeated.
 */
import { describe, expect, test } from "vitest";
import { BSplineCurve3d } from "#geometry/bspline/BSplineCurve3d.ts";
import { Arc3d } from "#geometry/curves/Arc3d.ts";
import { CurveExtendMode } from "#geometry/curves/CurveExtendOptions.ts";
import type { CurvePrimitive } from "#geometry/curves/CurvePrimitive.ts";
import { LineString3d } from "#geometry/curves/LineString3d.ts";
import { StrokeOptions } from "#geometry/curves/strokes/StrokeOptions.ts";
import { PolyfaceBuilder } from "#geometry/faceting/PolyfaceBuilder.ts";
import { Angle } from "#geometry/foundation/Angle.ts";
import { AngleSweep } from "#geometry/foundation/AngleSweep.ts";
import { Point3d, Vector3d } from "#geometry/foundation/Point3d.ts";
import { Ray3d } from "#geometry/planes/Ray3d.ts";
import { pointsFromText } from "#geometry/testing/pointsFromText.ts";
import { createSampleGeometry } from "#geometry/testing/sampleGeometry.ts";
import { seededRandom } from "#geometry/testing/seededRandom.ts";
import { AnnounceTangentStrokeHandler } from "./AnnounceTangentStrokeHandler.ts";
import { ClosestPointStrokeHandler } from "./ClosestPointStrokeHandler.ts";
import { PlaneAltitudeRangeContext } from "./PlaneAltitudeRangeContext.ts";

/**
 * Two collinear segments and a rising one. The tangent test needs the collinear pair, the extent
 * test the far end at (3,1).
 */
const lineString = LineString3d.createPoints(pointsFromText("0,0 1,0 2,0 3,1"));

describe("AnnounceTangentStrokeHandler", () => {
  const circle = (x: number) => Arc3d.createXY(Point3d.create(x, x), 1);
  const findTangents = (curve: CurvePrimitive, spacePoint: Point3d) => {
    const tangents: Point3d[] = [];
    curve.emitStrokableParts(new AnnounceTangentStrokeHandler(spacePoint, ({ point }) => tangents.push(point.clone())));
    return tangents;
  };

  test.each([0, 1e6])("a circle %s m from the origin has two tangents from outside, none from inside", (x) => {
    // Seen along z the point is about 1.254 from the centre, outside the radius of 1. Its height
    // of 7 must not matter, so the check below uses XY products.
    const spacePoint = Point3d.create(x + 1.25, x + 0.1, 7);
    const tangents = findTangents(circle(x), spacePoint);
    expect(tangents.length).toBe(2);
    for (const point of tangents) {
      const radius = Point3d.create(x, x).vectorTo(point);
      expect(radius.dotProductXY(point.vectorTo(spacePoint))).toBeCloseTo(0, 8);
    }
    expect(findTangents(circle(x), Point3d.create(x + 0.5, x))).toEqual([]);
  });

  // On the circle both tangents merge. The space point's distance from the tangent line is 1 -
  // cos(t), which touches zero without changing sign, so a search for sign changes alone would
  // miss it. It also fixes the place loosely: 1e-3 along the circle changes that distance by only
  // 5e-7.
  test.each([0.1234, 0.25])("a point on the circle, at fraction %s, has the tangent there", (fraction) => {
    const point = circle(0).fractionToPoint(fraction);
    const tangents = findTangents(circle(0), point);
    expect(tangents.length).toBe(1);
    expect(tangents[0].distance(point)).toBeLessThan(1e-3);
  });

  test("all tangents are found, however close to each other, and none at corners", () => {
    const random = seededRandom(4);
    const at = () => Point3d.create(random.between(0, 10), random.between(0, 10));
    for (let round = 0; round < 100; round++) {
      const poles = Array.from({ length: 6 }, at);
      const curve = BSplineCurve3d.createUniformKnots(poles, 2 + (round % 3));
      if (!curve) throw new Error("no curve");
      // About 0.022 from a point of the curve, so that tangent points can lie very near each
      // other.
      const spacePoint = curve.fractionToPoint(random.next()).plus({ x: 0.02, y: 0.01, z: 0 });
      // Signed distance of the space point from the tangent line at a fraction. It is zero where
      // that line passes through the point, so a sign change between neighbouring samples marks a
      // tangent.
      const sideAt = (fraction: number) => {
        const { origin, direction } = curve.fractionToPointAndDerivative(fraction);
        return direction.crossProductXY(origin.vectorTo(spacePoint)) / direction.magnitudeXY();
      };
      const sides = Array.from({ length: 3001 }, (_, i) => sideAt(i / 3000));
      const changes = sides.filter((side, i) => i > 0 && side * sides[i - 1] < 0);
      // A curve of order 2 is a polyline: the space point changes sides only at its corners.
      const expected = curve.order === 2 ? 0 : changes.length;
      expect(findTangents(curve, spacePoint).length, `round ${round}`).toBe(expected);
    }
  });

  test("of a polyline, the segments on the way count", () => {
    // The point (-5,0) is on the line through the first two segments, and each reports its start,
    // x = 0 and x = 1. The line of the third, y = x - 2, misses it.
    expect(findTangents(lineString, Point3d.create(-5, 0)).map(({ x }) => x)).toEqual([0, 1]);
    expect(findTangents(lineString, Point3d.create(0, 5))).toEqual([]);
  });
});

test("strokes find the closest point, also on the extension of a curve", () => {
  const arc = Arc3d.create(
    undefined,
    Vector3d.create(3, 0),
    Vector3d.create(0, 1),
    AngleSweep.create(Angle.createDegrees(90)),
  );
  // The arc ends at π/2 radians, so 2 radians is on the ellipse but past the end. Half a unit
  // outward along the normal there, the closest point of the extended arc is known exactly.
  const beyond = arc.radiansToPointAndDerivative(2);
  const normal = Vector3d.create(beyond.direction.y, -beyond.direction.x).scaleToLength(0.5);
  const spacePoint = beyond.origin.plus(normal ?? Vector3d.createZero());
  const search = (extend: boolean | [CurveExtendMode, CurveExtendMode]) => {
    const handler = new ClosestPointStrokeHandler(spacePoint, extend);
    arc.emitStrokableParts(handler);
    return handler.claimResult();
  };
  expect(search(false)?.fraction).toBe(1);
  // The pair holds the modes for start and end. Extending the start alone leaves the end, fraction
  // 1, as the closest point.
  expect(search([CurveExtendMode.OnCurve, CurveExtendMode.None])?.fraction).toBe(1);
  expect(search(true)?.a).toBeCloseTo(0.5, 12);
  // Fractions go on past 1 in proportion to the angle: 2 / (π/2) is about 1.273.
  expect(search(true)?.fraction).toBeCloseTo(2 / (Math.PI / 2), 9);
  expect(arc.closestPoint(spacePoint, true).a).toBeCloseTo(0.5, 12);
});

test("the extent along a direction is that of the curve itself, not of its ends", () => {
  // Runs from (7,0) to (5,2). Both ends have x + y = 7, while the middle reaches 5 + 2√2, about
  // 7.83, so looking at the ends alone would miss the maximum.
  const quarter = Arc3d.createXY(Point3d.create(5, 0), 2).clonePartialCurve(0, 0.25);
  const diagonal = Vector3d.create(2, 2);
  const extremes = PlaneAltitudeRangeContext.findExtremePointsInDirection(quarter, diagonal);
  expect(extremes?.point1Ref.isAlmostEqual(quarter.fractionToPoint(0.5))).toBe(true);
  const ray = Ray3d.create(Point3d.create(5, 0), diagonal);
  const fractions = PlaneAltitudeRangeContext.findExtremeFractionsAlongDirection(quarter, ray);
  // Fractions count in lengths of the ray's direction: an end gives (2,0)·(2,2) / 8 = 0.5, the
  // middle 4√2 / 8, about 0.707.
  expect(fractions?.low).toBeCloseTo(0.5, 12);
  expect(fractions?.high).toBeCloseTo(Math.SQRT1_2, 12);
  // Altitudes are true distances, whatever the vector's length: (3,1) gives 4/√2, where the
  // unscaled product with (2,2) would be 8.
  expect(PlaneAltitudeRangeContext.findExtremeAltitudesInDirection(lineString.points, diagonal)?.high).toBeCloseTo(
    4 * Math.SQRT1_2,
    12,
  );
  expect(PlaneAltitudeRangeContext.findExtremesInDirection(quarter, Vector3d.createZero())).toBeUndefined();
});

test.each(createSampleGeometry().filter(([, geometry]) => ["solid", "bsurf"].includes(geometry.geometryCategory)))(
  "the extent of a %s is that of fine facets",
  (_, geometry) => {
    const options = StrokeOptions.createForFacets();
    options.angleTol = Angle.createDegrees(1);
    const builder = PolyfaceBuilder.create(options);
    builder.addGeometryQuery(geometry);
    const { point: facetPoints } = builder.claimPolyface().data;
    const random = seededRandom(9);
    for (let round = 0; round < 20; round++) {
      const direction = Vector3d.create(random.between(-1, 1), random.between(-1, 1), random.between(-1, 1));
      const expected = PlaneAltitudeRangeContext.findExtremeAltitudesInDirection(facetPoints, direction);
      const found = PlaneAltitudeRangeContext.findExtremeAltitudesInDirection(geometry, direction);
      const size = expected?.length() ?? 0;
      // How far the found range reaches past the facets at either end. A missing result counts as
      // the reversed range 9 to -9, which makes at least one of the two clearly negative and fails
      // the test.
      for (const beyond of [(expected?.low ?? 0) - (found?.low ?? 9), (found?.high ?? -9) - (expected?.high ?? 0)]) {
        // Facet corners lie on the surface, so its own extent can't be smaller, apart from
        // rounding. It may be slightly larger, since facets cut off the bulge between corners.
        expect(beyond).toBeGreaterThan(-1e-9 * size);
        expect(beyond).toBeLessThan(6e-4 * size);
      }
    }
  },
);
