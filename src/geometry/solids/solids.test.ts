/*
 * Checks solids and sweep contours against results found another way: mirrored corners and points,
 * finite differences, dense samples of a surface, and areas or lengths worked out by hand.
 * Factories may return undefined, so the tests use casts and optional chaining, and a missing
 * solid fails at the next access or comparison. The shared origin goes into many solids, so the
 * tests count on it staying unchanged.
 */
import { describe, expect, test } from "vitest";
import { Arc3d } from "#geometry/curves/Arc3d.ts";
import type { CurveCollection } from "#geometry/curves/chains/CurveCollection.ts";
import { Loop } from "#geometry/curves/chains/Loop.ts";
import { ParityRegion } from "#geometry/curves/chains/ParityRegion.ts";
import { Path } from "#geometry/curves/chains/Path.ts";
import { LineSegment3d } from "#geometry/curves/LineSegment3d.ts";
import { Angle } from "#geometry/foundation/Angle.ts";
import { AngleSweep } from "#geometry/foundation/AngleSweep.ts";
import { Point3d, Vector3d } from "#geometry/foundation/Point3d.ts";
import { Range3d } from "#geometry/foundation/Range3d.ts";
import { Matrix3d } from "#geometry/matrices/Matrix3d.ts";
import { Transform } from "#geometry/matrices/Transform.ts";
import { Ray3d } from "#geometry/planes/Ray3d.ts";
import { Box } from "./Box.ts";
import { Cone } from "./Cone.ts";
import { RotationalSweep } from "./RotationalSweep.ts";
import { RuledSweep } from "./RuledSweep.ts";
import { Sphere } from "./Sphere.ts";
import { SweepContour } from "./SweepContour.ts";
import { TorusPipe } from "./TorusPipe.ts";
import type { UVSurface } from "./UVSurface.ts";

const origin = Point3d.create(0, 0, 0);

function square(size: number, z: number = 0): Loop {
  return Loop.createPolygon([
    Point3d.create(0, 0, z),
    Point3d.create(size, 0, z),
    Point3d.create(size, size, z),
    Point3d.create(0, size, z),
  ]);
}

describe("a mirrored solid", () => {
  // Sends (x, y, z) to (x + 1, y + 2, 3 − z). The determinant is −1, so a frame that was merely
  // transformed would become left-handed.
  const mirror = Transform.createOriginAndMatrix(Point3d.create(1, 2, 3), Matrix3d.createScale(1, 1, -1));

  test("that is a box has the mirrored corners, with the former top first", () => {
    const box = Box.createQvfBox(origin, Vector3d.unitX(), Vector3d.unitY(), Point3d.create(0, 0, 5), 4, 3, 2, 1, true);
    const corners = mirror.multiplyPoint3dArray(box.getCorners());
    const mirrored = box.cloneTransformed(mirror) as Box;
    expect(mirrored.isLeftHanded).toBe(false);
    // The base at z = 0 goes to z = 3 and the top at z = 5 to z = −2. Swapping the two makes up
    // for the mirroring, so corners 4 to 7 come first.
    expect(mirrored.getCorners().map((point) => point.toArray())).toEqual(
      [4, 5, 6, 7, 0, 1, 2, 3].map((i) => corners[i].toArray()),
    );
  });

  test.each<[string, UVSurface & (Cone | Sphere | TorusPipe)]>([
    [
      "cone",
      Cone.createBaseAndTarget(origin, Point3d.create(1, 0, 4), Vector3d.unitX(), Vector3d.create(0, 2, 0), 3, 1),
    ],
    ["sphere", Sphere.createCenterRadius(origin, 2, AngleSweep.createStartEndRadians(0.2, 0.7))],
    ["torus", TorusPipe.createInFrame(Transform.createIdentity(), 5, 1, Angle.createDegrees(100), true)],
  ])("that is a %s has the mirrored surface", (_, solid) => {
    const mirrored = solid.cloneTransformed(mirror) as typeof solid;
    expect(mirrored.isLeftHanded).toBe(false);
    // A point stays at the same place along the solid, or comes to lie on the other side.
    const isTorus = solid instanceof TorusPipe;
    for (const [u, v] of [
      [0.1, 0.2],
      [0.6, 0],
      [0.35, 0.9],
    ]) {
      // Reversing one parameter undoes the change of handedness. The cone and the sphere reverse
      // v, so (0.1, 0.2) is looked for at (0.1, 0.8); the torus reverses u, so there it is (0.9,
      // 0.2).
      const expected = mirror.multiplyPoint3d(solid.uvFractionToPoint(u, v));
      const actual = mirrored.uvFractionToPoint(isTorus ? 1 - u : u, isTorus ? v : 1 - v);
      expect(actual.distance(expected)).toBeLessThan(1e-12);
    }
  });
});

test("a mirrored sweep equals the one made of its curves", () => {
  const transform = Transform.createOriginAndMatrix(Point3d.create(1, 2, 3), Matrix3d.createScale(-2, 2, 2));
  const ruled = RuledSweep.create([square(1), square(2, 1)], true)?.cloneTransformed(transform) as RuledSweep;
  expect(RuledSweep.create(ruled.cloneContours(), true)?.isAlmostEqual(ruled)).toBe(true);
  const axis = Ray3d.create(Point3d.create(5, 0), Vector3d.unitY());
  const original = RotationalSweep.create(square(1), axis, Angle.createDegrees(90), true) as RotationalSweep;
  const turned = original.cloneTransformed(transform) as RotationalSweep;
  // Scaling along the axes maps a box exactly onto a box. The original spans z from 0 to 5, so
  // this one must span 3 to 13; a sweep that kept its sense despite the mirroring would go from 3
  // down to −7.
  expect(turned.range().isAlmostEqual(transform.multiplyRange(original.range()))).toBe(true);
  const copy = RotationalSweep.create(turned.getCurves(), turned.cloneAxisRay(), turned.getSweep(), true);
  expect(copy?.isAlmostEqual(turned)).toBe(true);
});

test("derivatives along u and v agree with differences", () => {
  const solids = [
    Cone.createAxisPoints(Point3d.create(1, 2, 3), Point3d.create(4, 4, 4), 2, 1) as Cone,
    Sphere.createCenterRadius(Point3d.create(1, 2, 3), 2, AngleSweep.createStartEndRadians(-0.5, 1)),
    TorusPipe.createQvfTorusPipe(origin, Vector3d.unitX(), Vector3d.unitZ(), 3, 1, Angle.createDegrees(-200), false),
  ];
  // A central difference over 2h errs by about h³/3 times the third derivative, so 1e-10 leaves
  // room for that and for rounding.
  const h = 1e-5;
  for (const solid of solids) {
    // On the sphere, v = 0.5 is halfway from −0.5 to 1, at latitude 0.25, which gives the cosine
    // below.
    const { origin: point, vectorU, vectorV } = solid.uvFractionToPointAndTangents(0.3, 0.5);
    const stepU = solid.uvFractionToPoint(0.3 - h, 0.5).vectorTo(solid.uvFractionToPoint(0.3 + h, 0.5));
    const stepV = solid.uvFractionToPoint(0.3, 0.5 - h).vectorTo(solid.uvFractionToPoint(0.3, 0.5 + h));
    // The scale of a sphere along u is the one at the equator.
    const scale = solid instanceof Sphere ? Math.cos(0.25) : 1;
    expect(point.distance(solid.uvFractionToPoint(0.3, 0.5))).toBeLessThan(1e-14);
    expect(
      vectorU
        .scale(2 * h * scale)
        .minus(stepU)
        .magnitude(),
    ).toBeLessThan(1e-10);
    expect(
      vectorV
        .scale(2 * h)
        .minus(stepV)
        .magnitude(),
    ).toBeLessThan(1e-10);
  }
});

test("a ring is closed without caps, a part of it isn't", () => {
  // A full circle of radius 1 around x = 5. After 360° its two ends meet; after 90° they stay
  // open, as there are no caps.
  const section = Loop.create(Arc3d.create(Point3d.create(5, 0, 0), Vector3d.unitX(), Vector3d.unitZ()));
  const turn = (degrees: number) =>
    RotationalSweep.create(section, Ray3d.createZAxis(), Angle.createDegrees(degrees), false)?.isClosedVolume;
  expect([turn(360), turn(90)]).toEqual([true, false]);
});

test("the first vector of a cone scales both radii", () => {
  const [x, y] = [Vector3d.create(2, 0, 0), Vector3d.create(0, 2, 0)];
  const cone = Cone.createQvfCone(origin, Point3d.create(0, 0, 1), x, y, 1, 3, false);
  expect([cone?.getRadiusA(), cone?.getRadiusB()]).toEqual([2, 6]);
});

test("degenerate input gives no solid", () => {
  const top = Point3d.create(0, 0, 1);
  expect(Cone.createAxisPoints(top, top, 1, 1)).toBeUndefined();
  // Radii of 2 and −1 would pass through 0 at two thirds of the height.
  expect(Cone.createAxisPoints(origin, top, 2, -1)).toBeUndefined();
  // One radius may be 0, which makes a tip, but not both: 1e-7 counts as 0 here.
  expect(Cone.createAxisPoints(origin, top, 0, 1e-7)).toBeUndefined();
  expect(Cone.createAxisPoints(origin, top, 0, 1)).toBeDefined();
  expect(Box.createRange(Range3d.createNull(), true)).toBeUndefined();
  // Parallel vectors span no plane, so they give no frame.
  expect(Sphere.createQvfSphere(origin, top, top, 1, 1)).toBeUndefined();
  const still = Ray3d.create(origin, Vector3d.createZero());
  expect(RotationalSweep.create(square(1), still, Angle.createDegrees(90), true)).toBeUndefined();
  expect(SweepContour.createForPolygon([origin, top, Point3d.create(0, 0, 3)])).toBeUndefined();
  // Flattening y to 0 can't be inverted, so the transform is refused. Expecting false, not
  // undefined, also shows that the cone itself was made.
  expect(
    Cone.createAxisPoints(origin, top, 1, 1)?.tryTransformInPlace(
      Transform.createRefs(origin, Matrix3d.createScale(1, 0, 1)),
    ),
  ).toBe(false);
});

describe("ranges", () => {
  // A turn around a skew axis takes the solids' axes off those of the world, so extremes can fall
  // inside a sweep and not just at its ends.
  const slanted = Transform.createOriginAndMatrix(
    Point3d.create(7, 8, 9),
    Matrix3d.createRotationAroundVector(Vector3d.create(1, 2, 3), Angle.createDegrees(50)),
  );
  const profile = Path.create(
    LineSegment3d.create(Point3d.create(1, 0, 0), Point3d.create(2, 0, 0)),
    Arc3d.create(
      Point3d.create(2, 0, 1),
      Vector3d.create(0, 0, -1),
      Vector3d.create(1, 0, 0),
      AngleSweep.createStartEndRadians(0, 3),
    ),
  );
  const axis = Ray3d.create(origin, Vector3d.unitZ());
  const turned = RotationalSweep.create(profile, axis, Angle.createDegrees(-130), false) as RotationalSweep;
  const torus = TorusPipe.createInFrame(Transform.createIdentity(), 3, 1, Angle.createDegrees(130), false);

  test.each([
    ["torus", torus, (u: number, v: number) => torus.uvFractionToPoint(u, v)],
    [
      "rotational sweep",
      turned,
      (u: number, v: number) => {
        // Here u from 0 to 0.3 is the segment and the rest the arc, so u = 0.65 is the arc's
        // middle.
        const [segment, arc] = profile.children;
        const point = u < 0.3 ? segment.fractionToPoint(u / 0.3) : arc.fractionToPoint((u - 0.3) / 0.7);
        return turned.getFractionalRotationTransform(v).multiplyPoint3d(point);
      },
    ],
  ])("of a %s are exact", (_, solid, evaluate) => {
    const sampled = Range3d.createNull();
    const steps = 400;
    for (let i = 0; i <= steps; i++) {
      for (let j = 0; j <= steps; j++) sampled.extendPoint(evaluate(i / steps, j / steps), slanted);
    }
    const range = solid.range(slanted);
    // Samples lie on the surface, so their box can only be too small. A circle of radius 1 in
    // steps of 2π/400 misses its extreme by at most 1 − cos(π/400) ≈ 3e-5, well within 2e-4.
    expect(range.low.distance(sampled.low)).toBeLessThan(2e-4);
    expect(range.high.distance(sampled.high)).toBeLessThan(2e-4);
    range.expandInPlace(1e-9);
    expect(range.containsPoint(sampled.low) && range.containsPoint(sampled.high)).toBe(true);
  });
});

describe("sweep contours", () => {
  test("close polygons, and find the plane of a straight contour by the axis", () => {
    const triangle = [origin, Point3d.create(1, 0, 0), Point3d.create(0, 1, 0)];
    const single = SweepContour.createForPolygon(triangle);
    // The first point isn't repeated at the end; a length of 1 + √2 + 1 shows that the closing
    // edge was added.
    expect(single?.curves.sumLengths()).toBeCloseTo(2 + Math.SQRT2);
    const hole = triangle.map((point) => point.plusXYZ(0.1, 0.1, 0));
    expect(SweepContour.createForPolygon([triangle, hole])?.curves).toBeInstanceOf(ParityRegion);
    // Many planes hold one straight line, so alone it gives no contour. Together with the z axis
    // it fixes the plane y = 0, whose normal may point either way.
    const segment = LineSegment3d.create(Point3d.create(1, 0, 0), Point3d.create(1, 0, 2));
    expect(SweepContour.createForLinearSweep(segment)).toBeUndefined();
    const normal = SweepContour.createForRotation(segment, Ray3d.createZAxis())?.localToWorld.matrix.columnZ();
    expect(Math.abs(normal?.y ?? 0)).toBeCloseTo(1);
  });

  // The hole counts whatever its direction: 16 − 1 = 15. The crossing loop forms two triangles of
  // area 1 that meet at (1, 1) and run in opposite senses, so its signed area would be 0, not 2.
  test.each<[string, CurveCollection, number]>([
    ["a square", square(4), 16],
    [
      "with a hole of the same direction",
      ParityRegion.createLoops([
        square(4),
        Loop.createPolygon([Point3d.create(1, 1), Point3d.create(2, 1), Point3d.create(2, 2), Point3d.create(1, 2)]),
      ]),
      15,
    ],
    [
      "crossing itself",
      Loop.createPolygon([Point3d.create(0, 0), Point3d.create(2, 2), Point3d.create(2, 0), Point3d.create(0, 2)]),
      2,
    ],
  ])("have the facets of their region: %s", (_, curves, area) => {
    // A rigid move keeps the area, while an origin at 1e5 would reveal digits lost to large
    // coordinates.
    const slant = Transform.createRigidFromOriginAndColumns(
      Point3d.create(1e5, 2, 3),
      Vector3d.create(1, 1, 0),
      Vector3d.create(0, 1, 1),
      0,
    );
    const contour = SweepContour.createForLinearSweep(curves.cloneTransformed(slant as Transform) as Loop);
    let facetArea = 0;
    contour?.announceFacets((mesh) => {
      const visitor = mesh.createVisitor();
      while (visitor.moveToNextFacet()) {
        const [a, b, c] = visitor.point.getPoint3dArray();
        // The area is signed by the contour's normal, so a facet that faces the wrong way lowers
        // the sum. Three points are read, which counts on triangles.
        facetArea += a.crossProductToPoints(b, c).dotProduct(contour.localToWorld.matrix.columnZ()) / 2;
      }
    });
    expect(facetArea).toBeCloseTo(area, 6);
  });
});

test("a contour that grows gets new facets", () => {
  const contour = SweepContour.createForLinearSweep(square(1)) as SweepContour;
  const widths: number[] = [];
  const measure = () => contour.announceFacets((facets) => widths.push(facets.range().xLength()));
  // Measuring before the change matters: facets kept from this call would show the old width
  // again.
  measure();
  contour.tryTransformInPlace(Transform.createOriginAndMatrix(undefined, Matrix3d.createScale(3, 3, 3)));
  measure();
  expect(widths[1]).toBeCloseTo(3 * widths[0], 12);
});

test("sections of a ruled sweep follow its contours", () => {
  const sweep = RuledSweep.create([square(1), square(2, 1), square(6, 2)], true) as RuledSweep;
  const sizeAt = (v: number) => sweep.constantVSection(v)?.range();
  // The two gaps between contours take half of v each, and sizes run linearly within them: 0.75 is
  // halfway from 2 to 6, so 4, at z = 1.5.
  expect([0, 0.25, 0.5, 0.75, 1].map((v) => [sizeAt(v)?.xLength(), sizeAt(v)?.low.z])).toEqual([
    [1, 0],
    [1.5, 0.5],
    [2, 1],
    [4, 1.5],
    [6, 2],
  ]);
});

test("a pipe along an arc begins where the arc begins", () => {
  const arc = Arc3d.create(
    origin,
    Vector3d.create(2, 0, 0),
    Vector3d.create(0, 2, 0),
    AngleSweep.createStartEndRadians(Math.PI / 2, Math.PI),
  );
  const pipe = TorusPipe.createAlongArc(arc, 0.5, false);
  expect(pipe?.getSweepAngle().degrees).toBeCloseTo(90);
  // The arc starts at (0, 2, 0), and the section's first point lies the pipe's radius farther out,
  // at 2 + 0.5.
  expect(pipe?.constantVSection(0).children[0].fractionToPoint(0).toArray()).toEqual([
    expect.closeTo(0),
    expect.closeTo(2.5),
    0,
  ]);
});
