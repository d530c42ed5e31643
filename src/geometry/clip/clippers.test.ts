/*
 * Checks how planes, convex sets, unions and Boolean nodes divide space into an inside and an
 * outside. The first tests use small cases whose intervals, corners and lengths can be worked out
 * on paper. The last block builds random clippers together with their complements and demands that
 * the pieces on both sides add up to the whole curve or polygon, at three scales. One seeded
 * generator per scale feeds both the clippers and the shapes they cut, so a draw added or removed
 * changes the data of what comes after it.
 */
import { describe, expect, test } from "vitest";
import { GrowableXYZArray } from "#geometry/arrays/GrowableXYZArray.ts";
import { GrowableXYZArrayCache } from "#geometry/arrays/GrowableXYZArrayCache.ts";
import { Arc3d } from "#geometry/curves/Arc3d.ts";
import type { Clipper } from "#geometry/curves/Clipper.ts";
import type { CurvePrimitive } from "#geometry/curves/CurvePrimitive.ts";
import { LineSegment3d } from "#geometry/curves/LineSegment3d.ts";
import { LineString3d } from "#geometry/curves/LineString3d.ts";
import { Angle } from "#geometry/foundation/Angle.ts";
import { AngleSweep } from "#geometry/foundation/AngleSweep.ts";
import { Point3d, Vector3d } from "#geometry/foundation/Point3d.ts";
import { Point4d } from "#geometry/foundation/Point4d.ts";
import { Range1d } from "#geometry/foundation/Range1d.ts";
import { Range3d } from "#geometry/foundation/Range3d.ts";
import { Matrix4d } from "#geometry/matrices/Matrix4d.ts";
import { Transform } from "#geometry/matrices/Transform.ts";
import { Ray3d } from "#geometry/planes/Ray3d.ts";
import { PolygonOps } from "#geometry/polygons/PolygonOps.ts";
import { pointsFromText } from "#geometry/testing/pointsFromText.ts";
import { type SeededRandom, seededRandom } from "#geometry/testing/seededRandom.ts";
import { BooleanClipFactory } from "./BooleanClipFactory.ts";
import type { BooleanClipChild } from "./BooleanClipNode.ts";
import { ClipPlane } from "./ClipPlane.ts";
import { ClipUtilities } from "./ClipUtilities.ts";
import { ConvexClipPlaneSet } from "./ConvexClipPlaneSet.ts";
import { createComplementaryClips } from "./createComplementaryClips.ts";
import { ClipPlaneContainment } from "./PolygonClipper.ts";
import { UnionOfConvexClipPlaneSets } from "./UnionOfConvexClipPlaneSets.ts";

const { StronglyInside, Ambiguous, StronglyOutside } = ClipPlaneContainment;

/**
 * Throws instead of returning undefined, so that the tables below hold plain planes. The normal
 * may have a length other than 1, but a length of 0 ends in the error.
 */
function plane(x: number, y: number, z: number, distance: number): ClipPlane {
  const result = ClipPlane.createNormalAndDistance(Vector3d.create(x, y, z), distance);
  if (!result) throw new Error("no plane");
  return result;
}

/**
 * Collects the announced intervals as pairs of fractions, and on the way checks that the returned
 * flag is true exactly when something was announced.
 */
function segmentIntervals(clipper: Clipper, start: Point3d, end: Point3d, from = 0, to = 1): number[][] {
  const intervals: number[][] = [];
  const isInside = clipper.announceClippedSegmentIntervals(from, to, start, end, (a, b) => intervals.push([a, b]));
  expect(isInside).toBe(intervals.length > 0);
  return intervals;
}

/**
 * Draws three numbers, in the order x, y, z, from a cube around the center whose sides are 2 *
 * size long. With a center of zero the result also serves as a random vector.
 */
function randomPoint(random: SeededRandom, center: Point3d, size: number): Point3d {
  const next = () => random.between(-size, size);
  return center.plusXYZ(next(), next(), next());
}

/** Where things are, and how large they are. */
const scales = [
  { name: "1 mm", center: Point3d.create(0.001, 0, 0), size: 0.001 },
  { name: "1 m", center: Point3d.create(3, -2, 1), size: 1 },
  { name: "far from the origin", center: Point3d.create(1e6, -1e6, 100), size: 10 },
];

describe("ClipPlane", () => {
  test("the distance is in metres, whatever the length of the normal", () => {
    // At z = 4 the altitude is 4 - 3 = 1. A normal used at its length of 2 would give 2 * 4 - 3 =
    // 5.
    expect(plane(0, 0, 2, 3).altitude(Point3d.create(5, 5, 4))).toBe(1);
    // A normal of length 0 has no direction, so there is no plane to return.
    expect(ClipPlane.createNormalAndDistance(Vector3d.createZero(), 1)).toBeUndefined();
  });

  test.each([
    ["level", undefined, [0, -1, 0]],
    ["tilted", Angle.createDegrees(90), [0, 0, -1]],
  ])("through an edge: the inside is on its right, %s", (_, tilt, normal) => {
    const [start, end] = pointsFromText("0,0 1,0");
    // The fallback has a normal that neither row expects, so a missing plane fails the check
    // below.
    const { inwardNormalRef } =
      ClipPlane.createEdgeAndUpVector(start, end, Vector3d.unitZ(), tilt) ?? plane(1, 1, 1, 0);
    expect(inwardNormalRef.isAlmostEqual(Vector3d.createFrom(normal))).toBe(true);
    // This up vector runs along the edge, and two parallel directions don't fix a plane.
    expect(ClipPlane.createEdgeAndUpVector(start, end, Vector3d.unitX())).toBeUndefined();
  });

  // The segment runs from x = 0 to x = 4, so the planes at x = 1 cut it at the fraction 0.25. A
  // normal of -x with distance -1 keeps x <= 1. Altitude 0 counts as inside, which is why the
  // segment along the plane stays whole. Limits of 0.1 and 0.2 end before the cut and come back
  // unchanged, while limits from 1 down to 0 give nothing.
  test.each([
    ["leaves", plane(-1, 0, 0, -1), 0, 1, [[0, 0.25]]],
    ["enters", plane(1, 0, 0, 1), 0, 1, [[0.25, 1]]],
    ["runs along the plane", plane(0, 1, 0, 0), 0, 1, [[0, 1]]],
    ["runs outside", plane(0, 1, 0, 1), 0, 1, []],
    ["is limited to a stretch", plane(-1, 0, 0, -1), 0.1, 0.2, [[0.1, 0.2]]],
    ["is limited the wrong way round", plane(-1, 0, 0, -1), 1, 0, []],
  ])("a segment that %s", (_, clipper, from, to, expected) => {
    const [start, end] = pointsFromText("0,0 4,0");
    expect(segmentIntervals(clipper, start, end, from, to)).toEqual(expected);
    // A convex set of one plane has to give the same intervals as the plane alone, also for
    // limited and reversed stretches.
    expect(segmentIntervals(ConvexClipPlaneSet.createPlanes([clipper]), start, end, from, to)).toEqual(expected);
  });

  // The box has sides of 1, so a level cut has the area 1. The second plane lies in the top face
  // and still gives a polygon. The third passes above the box, and both sides of the area check
  // are then undefined.
  test.each([
    [plane(0, 0, 1, 0.5), "0,0,0.5 1,0,0.5 1,1,0.5 0,1,0.5"],
    [plane(0, 0, 1, 1), "0,0,1 1,0,1 1,1,1 0,1,1"],
    [plane(0, 0, 1, 2), undefined],
  ])("cuts a box %#", (clipper, expected) => {
    const polygon = clipper.intersectRange(Range3d.create(Point3d.create(), Point3d.create(1, 1, 1)));
    expect(polygon && PolygonOps.areaXY(polygon)).toBe(expected && 1);
    const corners = expected ? pointsFromText(expected) : [];
    // Corners are looked up anywhere in the polygon, so the test doesn't depend on the point at
    // which it starts.
    for (const corner of corners) expect(polygon?.getPoint3dArray().some((p) => p.isAlmostEqual(corner))).toBe(true);
  });

  test("moves with space, by transforms and matrices", () => {
    const random = seededRandom(1);
    // The determinant is -23, so this transform mirrors, and it also stretches and shears. A plane
    // moved like a plain vector and point would end up with the wrong normal.
    const transform = Transform.createRowValues(2, 1, 0, 5, 0, -3, 1, 6, 1, 0, 4, 7);
    const original = plane(1, 2, 3, 4);
    const moved = original.clone();
    const multiplied = original.clone();
    expect(moved.transformInPlace(transform)).toBe(true);
    expect(multiplied.multiplyPlaneByMatrix4d(Matrix4d.createTransform(transform))).toBe(true);
    expect(moved.isAlmostEqual(multiplied)).toBe(true);
    for (let i = 0; i < 20; i++) {
      const point = randomPoint(random, Point3d.createZero(), 10);
      const [before, after] = [original.altitude(point), moved.altitude(transform.multiplyPoint3d(point))];
      // Stretching changes altitudes, so just their signs can be compared: what was inside has to
      // stay inside, in spite of the mirroring.
      expect(Math.sign(after)).toBe(Math.sign(before));
    }
    // This transform flattens z to 0 and has no inverse. Both ways of moving must refuse, and the
    // check after them shows that the plane keeps its old values.
    expect(moved.transformInPlace(Transform.createRowValues(1, 0, 0, 0, 0, 1, 0, 0, 0, 0, 0, 0))).toBe(false);
    expect(moved.multiplyPlaneByMatrix4d(Matrix4d.createZero())).toBe(false);
    expect(moved.isAlmostEqual(multiplied)).toBe(true);
    // The four numbers mean 2z - 4 >= 0. Scaled to a normal of length 1 that is z >= 2, hence the
    // distance 2 with the opposite sign of the last number.
    moved.setPlane4d(Point4d.create(0, 0, 2, -4));
    expect(moved.isAlmostEqual(plane(0, 0, 1, 2))).toBe(true);
  });
});

describe("convex sets and unions", () => {
  const square = ConvexClipPlaneSet.createXYBox(0, 0, 2, 1);

  // The flag asks for points on a plane to count as outside. The sides of an XY box are seams and
  // ignore it, so x = 2 stays inside. In the last row both points lie beyond x = 2, and one plane
  // with everything behind it is enough for a clear answer.
  test.each([
    ["on a seam", "2,0 2,1", true, StronglyInside],
    ["partly outside", "1,0 3,0", false, Ambiguous],
    ["outside of one plane", "3,0 4,5", false, StronglyOutside],
  ])("classifies points %s", (_, points, onIsOutside, expected) => {
    expect(square.classifyPointContainment(pointsFromText(points), onIsOutside)).toBe(expected);
  });

  test("a polygon in the seam between two boxes is inside their union", () => {
    const union = UnionOfConvexClipPlaneSets.createConvexSets([square, ConvexClipPlaneSet.createXYBox(2, 0, 4, 1)]);
    const seam = pointsFromText("2,0 2,1 2,1,1 2,0,1");
    expect(union.classifyPointContainment(seam, true)).toBe(StronglyInside);
    // A negative tolerance would pull both boxes back from x = 2 and leave a gap of 0.002 between
    // them. Seam planes must not do that.
    expect(union.isPointOnOrInside(Point3d.create(2, 0.5), -0.001)).toBe(true);
  });

  test("ordinary planes are strict for a negative tolerance", () => {
    const box = ConvexClipPlaneSet.createRange3dPlanes(Range3d.create(Point3d.create(), Point3d.create(1, 1, 1)));
    expect(box.isPointOnOrInside(Point3d.create(0.5, 0.5, 1))).toBe(true);
    // The point is 0.0005 below the top, which is less than the 0.001 demanded. These planes are
    // no seams, so it is rejected.
    expect(box.isPointOnOrInside(Point3d.create(0.5, 0.5, 0.9995), -0.001)).toBe(false);
    const corners: Point3d[] = [];
    // Six planes form 20 triples, but just the 2 * 2 * 2 = 8 with one plane of each parallel pair
    // meet in a point.
    expect(box.computePlanePlanePlaneIntersections(corners, undefined)).toBe(8);
    expect(Range3d.createArray(corners).isAlmostEqual(Range3d.create(Point3d.create(), Point3d.create(1, 1, 1)))).toBe(
      true,
    );
  });

  test("a ray finds the range of all stretches", () => {
    const union = UnionOfConvexClipPlaneSets.createConvexSets([
      ConvexClipPlaneSet.createPlanes([plane(1, 0, 0, 0), plane(-1, 0, 0, -1)]),
      ConvexClipPlaneSet.createPlanes([plane(1, 0, 0, 2), plane(-1, 0, 0, -3)]),
    ]);
    const range = Range1d.createNull();
    expect(union.hasIntersectionWithRay(Ray3d.createXAxis(), range)).toBe(true);
    // The slabs cover x from 0 to 1 and from 2 to 3. The range spans both and the gap between
    // them, so it doesn't tell where the ray is inside.
    expect([range.low, range.high]).toEqual([expect.closeTo(0), 3]);
    // The segment is 5 long and starts at x = -1, so x = 0, 1, 2 and 3 lie at 0.2, 0.4, 0.6 and
    // 0.8. Here, unlike in the range, the gap shows.
    expect(segmentIntervals(union, Point3d.create(-1), Point3d.create(4))).toEqual([
      [expect.closeTo(0.2), expect.closeTo(0.4)],
      [expect.closeTo(0.6), expect.closeTo(0.8)],
    ]);
    // The z axis lies in the plane x = 0 and is parallel to all four planes, so no crossing
    // decides; being on the boundary counts as a hit.
    expect(union.hasIntersectionWithRay(Ray3d.createZAxis().clone())).toBe(true);
    // The range still holds 0 to 3 from above. A miss has to reset it, not just return false.
    expect(UnionOfConvexClipPlaneSets.createEmpty().hasIntersectionWithRay(Ray3d.createXAxis(), range)).toBe(false);
    expect(range.isNull).toBe(true);
  });

  // The sets cover x from 3 to 6 and from 0 to 4, listed out of order. Adding their lengths would
  // give 3 + 4 = 7, while the union is 6 long. The line string has a point at x = 5, so its
  // clipped parts may also be split there without changing the sum.
  test("what is in two sets that overlap counts once", () => {
    const union = UnionOfConvexClipPlaneSets.createConvexSets([
      ConvexClipPlaneSet.createXYBox(3, -1, 6, 1),
      ConvexClipPlaneSet.createXYBox(0, -1, 4, 1),
    ]);
    const points = pointsFromText("-1,0 5,0 9,0");
    for (const curve of [LineSegment3d.create(points[0], points[2]), LineString3d.createPoints(points)]) {
      const parts = ClipUtilities.collectClippedCurves(curve, union);
      expect(parts.reduce((sum, part) => sum + part.curveLength(), 0)).toBeCloseTo(6);
    }
    expect(ClipUtilities.sumPolylineClipLength(union, points)).toBeCloseTo(6);
  });

  test("levels of 0 count", () => {
    const union = UnionOfConvexClipPlaneSets.createEmpty();
    // Keeps z below 0 and above 5. If the level 0 were taken for a missing one, z = -1 would be
    // lost.
    union.addOutsideZClipSets(false, 0, 5);
    expect([-1, 1, 6].map((z) => union.isPointOnOrInside(Point3d.create(0, 0, z)))).toEqual([true, false, true]);
  });
});

/** A clipper of each kind, around a place, with another clipper that has the rest of space. */
function createClippers(
  random: SeededRandom,
  center: Point3d,
  size: number,
): [string, BooleanClipChild, BooleanClipChild][] {
  const randomSet = (count: number) => {
    const set = ConvexClipPlaneSet.createEmpty();
    for (let i = 0; i < count; i++) {
      const normal = randomPoint(random, Point3d.createZero(), 1);
      // The plane is set back from the center against its own normal, so the center is inside it.
      // Therefore no set is empty, however many planes it gets.
      set.addPlaneToConvexSet(ClipPlane.createNormalAndPoint(normal, center.plusScaled(normal, -0.4 * size)));
    }
    return set;
  };
  const sets = [randomSet(1), randomSet(3), randomSet(6)];
  const union = UnionOfConvexClipPlaneSets.createConvexSets(sets);
  const parse = (name: string) => {
    // Nodes are read from the JSON of the sets and of their union, so these cases also need
    // writing and reading to agree. The union as a fourth child matters for XOR: a point in one
    // set counts 1 + 1 = 2 and is outside, a point in two counts 2 + 1 = 3 and is inside.
    const node = BooleanClipFactory.parseToClipper({ [name]: [...sets.map((set) => set.toJSON()), union.toJSON()] });
    if (!node) throw new Error(`no ${name}`);
    return node;
  };
  // The third entry has to be the exact complement of the second, because the tests add up what
  // both keep.
  return [
    ["plane", sets[0].planes[0], sets[0].planes[0].cloneNegated()],
    ["convex set", sets[2], createComplementaryClips(sets[2])],
    ["OR", parse("OR"), parse("NOR")],
    ["AND", parse("AND"), parse("NAND")],
    ["XOR", parse("XOR"), parse("NXOR")],
  ];
}

describe.each(scales)("inside and outside make up the whole: $name", ({ center, size }) => {
  // Both tests below go on drawing from this generator, so their data depends on the order in
  // which they run and on whether both do.
  const random = seededRandom(7);
  const clippers = Array.from({ length: 10 }, () => createClippers(random, center, size)).flat();

  test("segments, line strings and arcs", () => {
    for (const [name, inside, outside] of clippers) {
      const segment = LineSegment3d.create(randomPoint(random, center, size), randomPoint(random, center, size));
      const sweep = AngleSweep.createStartEndRadians(random.between(-3, 3), random.between(-3, 3));
      // Drawn around zero because these are the axes of the arc, not places. They are seldom
      // perpendicular or equally long, which makes the arc elliptical.
      const [x, y] = [randomPoint(random, Point3d.createZero(), size), randomPoint(random, Point3d.createZero(), size)];
      const arc = Arc3d.create(center, Vector3d.createFrom(x), Vector3d.createFrom(y), sweep);
      const lineString = LineString3d.createPoints([0, 1, 2, 3].map(() => randomPoint(random, center, size)));
      for (const curve of [segment, lineString, arc] as CurvePrimitive[]) {
        const lengths = [inside, outside].map((clipper) =>
          ClipUtilities.collectClippedCurves(curve, clipper).reduce((sum, part) => sum + part.curveLength(), 0),
        );
        // The error is relative to the length of the curve, so one limit fits all three scales.
        // Gaps make it negative, overlaps positive.
        const error = (lengths[0] + lengths[1]) / curve.curveLength() - 1;
        expect(Math.abs(error), `${name}, ${curve.curvePrimitiveType}`).toBeLessThan(1e-6);
      }
    }
  });

  test("polygons", () => {
    // One cache serves all clippers, so arrays given back by one are filled again by the next. A
    // fragment given back while it is still listed could be overwritten.
    const cache = new GrowableXYZArrayCache();
    for (const [name, clipper] of clippers) {
      const triangle = GrowableXYZArray.create([0, 1, 2].map(() => randomPoint(random, center, size)));
      const [inside, outside]: GrowableXYZArray[][] = [[], []];
      clipper.appendPolygonClip(triangle, inside, outside, cache);
      // The triangle is tilted in space, so areas come from the length of the normal and not from
      // a projection to XY.
      const area = [...inside, ...outside].reduce((sum, part) => sum + PolygonOps.areaNormal(part).magnitude(), 0);
      expect(Math.abs(area / PolygonOps.areaNormal(triangle).magnitude() - 1), name).toBeLessThan(3e-3);
      for (const [parts, isInside] of [
        [inside, true],
        [outside, false],
      ] as const) {
        for (const part of parts) {
          const ray = PolygonOps.centroidAreaNormal(part);
          // Small parts are skipped, because their centroid may lie too close to a plane for a
          // clear answer. For a size of 10 the limit is an area of 1.
          if (ray?.a && ray.a > 1e-2 * size * size) expect(clipper.isPointOnOrInside(ray.origin), name).toBe(isInside);
        }
      }
    }
  });
});
