/*
 * Checks clip shapes, clip vectors and the utilities that cut curves, regions and ranges with
 * them. Shapes are compared with independent answers: a point-in-polygon test, a tree of hulls,
 * distances to a path, or areas worked out by hand. A shape and the mask made from the same
 * polygon recur as a pair, since together they have to cover the whole of what they cut. Random
 * data comes from fixed seeds, so a failure can be repeated.
 */
import { describe, expect, test } from "vitest";
import { Arc3d } from "#geometry/curves/Arc3d.ts";
import type { CurveLocationDetailPair } from "#geometry/curves/CurveLocationDetailPair.ts";
import { CurvePrimitive } from "#geometry/curves/CurvePrimitive.ts";
import { Loop } from "#geometry/curves/chains/Loop.ts";
import { ParityRegion } from "#geometry/curves/chains/ParityRegion.ts";
import { Path } from "#geometry/curves/chains/Path.ts";
import { LineSegment3d } from "#geometry/curves/LineSegment3d.ts";
import { Point3d, Vector3d } from "#geometry/foundation/Point3d.ts";
import { Range3d } from "#geometry/foundation/Range3d.ts";
import { Matrix4d } from "#geometry/matrices/Matrix4d.ts";
import { Transform } from "#geometry/matrices/Transform.ts";
import { PolygonOps } from "#geometry/polygons/PolygonOps.ts";
import { pointsFromText, pointsToText } from "#geometry/testing/pointsFromText.ts";
import { seededRandom } from "#geometry/testing/seededRandom.ts";
import { AlternatingCCTreeNode, AlternatingCCTreeNodeCurveClipper } from "./AlternatingCCTreeNode.ts";
import { ClipPlane } from "./ClipPlane.ts";
import { ClipMaskXYZRangePlanes, ClipPrimitive, ClipShape } from "./ClipPrimitive.ts";
import { ClipUtilities } from "./ClipUtilities.ts";
import { ClipVector } from "./ClipVector.ts";
import { ConvexClipPlaneSet } from "./ConvexClipPlaneSet.ts";
import { type AnyRegion, isAnyRegion } from "./clipRegion.ts";
import { ClipPlaneContainment } from "./PolygonClipper.ts";

const { StronglyInside, Ambiguous, StronglyOutside } = ClipPlaneContainment;

/**
 * The optional arguments are the levels, the placement and the mask flag, passed on in that order.
 * A refused polygon throws here, so that the tests needn't handle undefined.
 */
function createShape(
  points: Point3d[],
  ...rest: [zLow?: number, zHigh?: number, transform?: Transform, isMask?: boolean]
) {
  const shape = ClipShape.createShape(points, ...rest);
  if (!shape) throw new Error("no shape");
  return shape;
}

/** A polygon that doesn't cross itself, with many turns to both sides. */
function createStar(seed: number, center: Point3d, size: number, count: number): Point3d[] {
  const random = seededRandom(seed);
  return Array.from({ length: count }, (_, i) => {
    // The angle grows in equal steps and the radius stays above zero, so a ray from the center
    // meets the outline once. That is what keeps the polygon from crossing itself. The first point
    // is not repeated at the end.
    const [radius, radians] = [random.between(0.3, 1) * size, (2 * Math.PI * i) / count];
    return center.plusXYZ(radius * Math.cos(radians), radius * Math.sin(radians));
  });
}

/**
 * The names go into the test titles, and one of them is searched for the word "crosses" further
 * down. In the bow the closing edge from 2,3 to 0,0 cuts the edge from 3,1 to 1,2 at 1.25,1.875.
 * The stars at 0.01 and at 1e6 try tolerances on small shapes and on large coordinates.
 */
const polygons: [string, Point3d[]][] = [
  ["convex", pointsFromText("0,0 4,0 4,3 0,3")],
  ["clockwise, with a point on an edge", pointsFromText("0,3 4,3 4,0 2,0 0,0")],
  ["an L", pointsFromText("0,0 4,0 4,1 1,1 1,3 0,3")],
  ["a clockwise L that touches its hull", pointsFromText("0,0 0,1 0,3 1,3 1,1 4,1 4,0 2,0")],
  ["a bow that crosses itself", pointsFromText("0,0 3,1 1,2 2,3")],
  ["a star", createStar(1, Point3d.create(1, 2), 2, 15)],
  ["a small star", createStar(2, Point3d.create(0.01, 0), 0.005, 12)],
  ["a star far away", createStar(3, Point3d.create(1e6, 2e6), 5, 40)],
];

describe.each(polygons)("a shape over a polygon: %s", (name, polygon) => {
  const range = Range3d.createArray(polygon);
  // Widened so that random points also fall beside the polygon. For the first one, x from 0 to 4
  // becomes -1 to 5.
  range.scaleAboutCenterInPlace(1.5);
  // The levels follow the width of the polygon, so that small and large ones get a body of similar
  // proportions.
  const [zLow, zHigh] = [-range.xLength(), range.xLength()];
  const random = seededRandom(5);
  const randomPoint = () => {
    const point = range.fractionToPoint(random.next(), random.next(), 0);
    // Drawn from twice the height of the body, so about half of the points lie above or below it.
    point.z = random.between(2 * zLow, 2 * zHigh);
    return point;
  };
  const shape = createShape(polygon, zLow, zHigh);
  const mask = createShape(polygon, zLow, zHigh, undefined, true);

  test("keeps the points in the polygon, and as a mask all others", () => {
    for (let i = 0; i < 300; i++) {
      const point = randomPoint();
      // A positive result means inside; no result counts as outside. Random points practically
      // don't hit an edge, where the two methods could differ.
      const isInPolygon = (PolygonOps.classifyPointInPolygon(point.x, point.y, polygon) ?? 0) > 0;
      const isInside = isInPolygon && point.z >= zLow && point.z <= zHigh;
      expect(shape.isPointOnOrInside(point), pointsToText([point])).toBe(isInside);
      expect(mask.isPointOnOrInside(point), pointsToText([point])).toBe(!isInside);
      expect(shape.classifyPointContainment([point], false)).toBe(isInside ? StronglyInside : StronglyOutside);
      expect(mask.classifyPointContainment([point], false)).toBe(isInside ? StronglyOutside : StronglyInside);
      // With true as the second argument the mask answers for the body itself, as if it were no
      // mask. Compare the line before, where the same points get the opposite answer.
      expect(mask.classifyPointContainment([point], true)).toBe(isInside ? StronglyInside : StronglyOutside);
    }
  });

  test("its sets don't overlap: segments in all of them add up to the segment", () => {
    for (let i = 0; i < 100; i++) {
      const line = [randomPoint(), randomPoint()];
      const lengths = [shape, mask].map((clipper) => ClipUtilities.sumPolylineClipLength(clipper, line));
      // Shape and mask share their boundary, so the two lengths must make up the line. A gap
      // between the convex pieces would bring the quotient below 1. Dividing by the length keeps
      // the limit meaningful for the small star and the far one.
      expect((lengths[0] + lengths[1]) / line[0].distance(line[1])).toBeCloseTo(1, 6);
    }
  });

  // Leaves the describe callback early, so the comparison with the tree is not registered for the
  // polygon that crosses itself.
  if (name.includes("crosses")) return;
  test("gives curves the same parts as a tree of hulls", () => {
    // The points are cloned because the polygon is shared with the other shapes in this block. The
    // tree is cloned too, so it is the copy that has to clip correctly.
    const tree = AlternatingCCTreeNode.createHullAndInletsForPolygon(polygon.map((point) => point.clone())).clone();
    const clipper = new AlternatingCCTreeNodeCurveClipper();
    // Built without levels, because the tree is made from the polygon alone and has none, while
    // the curves run through many heights.
    const prism = createShape(polygon);
    for (let i = 0; i < 50; i++) {
      const curve = LineSegment3d.create(randomPoint(), randomPoint());
      const pairs: CurveLocationDetailPair[] = [];
      clipper.appendCurveCollectionClip(tree, Path.create(curve), pairs);
      // A pair holds the two ends of a stretch that was kept. Their distance equals the length of
      // the stretch because the curves here are straight.
      const length = pairs.reduce((sum, { detailA, detailB }) => sum + detailA.point.distance(detailB.point), 0);
      const expected = ClipUtilities.sumPolylineClipLength(prism, [curve.startPoint(), curve.endPoint()]);
      expect((length - expected) / curve.curveLength()).toBeCloseTo(0, 6);
    }
  });
});

describe("ClipShape", () => {
  test("a line and back keeps what is on its left", () => {
    // The polygon has no area, so it stands for the line from 0,0 towards 1,0 and keeps the half
    // of space where y is positive. The points at x = 5 lie beyond the segment, which shows that
    // the line doesn't end with it.
    const shape = createShape(pointsFromText("0,0 1,0 0,0"));
    expect([1, -1].map((y) => shape.isPointOnOrInside(Point3d.create(5, y)))).toEqual([true, false]);
  });

  // The range reaches from z = 1 to z = 3, but a level exists just where its side was asked for.
  // One level is enough for the block to count as cutting in z.
  test.each([
    [ClipMaskXYZRangePlanes.XAndY, undefined, undefined, false],
    [ClipMaskXYZRangePlanes.ZLow, 1, undefined, true],
    [ClipMaskXYZRangePlanes.All, 1, 3, true],
  ])("a block cuts at the chosen levels %#", (sides, zLow, zHigh, containsZClip) => {
    const block = ClipShape.createBlock(Range3d.create(Point3d.create(0, 0, 1), Point3d.create(10, 5, 3)), sides);
    expect([block.zLow, block.zHigh, block.containsZClip()]).toEqual([zLow, zHigh, containsZClip]);
  });

  test("keeps what lies on the edge of a mask, as it does on its own", () => {
    for (const isMask of [false, true]) {
      const shape = createShape(pointsFromText("0,0 4,0 4,3 0,3"), undefined, undefined, undefined, isMask);
      // The points lie on the side x = 4. With the flag false a boundary belongs to what is kept,
      // and that holds for the rectangle as well as for the mask around it.
      expect(shape.classifyPointContainment(pointsFromText("4,1 4,2"), false)).toBe(StronglyInside);
    }
  });

  test("a mask removes what fills it", () => {
    const range = Range3d.create(Point3d.create(0, 0, 1), Point3d.create(10, 5, 3));
    const mask = ClipShape.createBlock(range, ClipMaskXYZRangePlanes.All, true);
    // The eight corners are on the surface too, but on different sides of it, and together they
    // span the removed body. A mask that judged them one by one as boundary points would wrongly
    // keep them.
    expect(mask.classifyPointContainment(range.corners(), false)).toBe(StronglyOutside);
  });

  test("moves with space and leaves the caller's objects alone", () => {
    const random = seededRandom(9);
    // Turns the shape by a quarter about the x axis before shifting it: the local z axis points to
    // -y, the local y axis to z. The sides of the placed body are therefore no longer vertical.
    const placement = Transform.createRowValues(1, 0, 0, 5, 0, 0, -1, 6, 0, 1, 0, 7);
    const original = placement.clone();
    // Scales by 2 and shears y by z, so a move that handles just rotations and shifts would fail.
    const move = Transform.createRowValues(2, 0, 0, 1, 0, 2, 1, 2, 0, 0, 2, 3);
    for (const isMask of [false, true]) {
      const shape = createShape(pointsFromText("0,0 4,0 4,1 1,1 1,3 0,3"), 0, 2, placement, isMask);
      const late = ClipShape.createFrom(shape);
      const multiplied = ClipShape.createFrom(shape);
      const copy = ClipShape.createFrom(shape);
      // Builds the planes of one shape before the move, while no such call is made for the other.
      // Planes that exist must be moved along, and planes built later must use the moved
      // placement; both ways have to agree.
      shape.ensurePlaneSets();
      expect(shape.transformInPlace(move) && late.transformInPlace(move)).toBe(true);
      expect(multiplied.multiplyPlanesByMatrix4d(Matrix4d.createTransform(move))).toBe(true);
      for (let i = 0; i < 100; i++) {
        // Drawn in the local space of the L, a little beyond its bounds, and then placed. The
        // untouched copy tells what to expect before the point is moved.
        const point = placement.multiplyXYZ(random.between(-1, 5), random.between(-1, 5), random.between(-1, 3));
        const expected = copy.isPointOnOrInside(point);
        const moved = move.multiplyPoint3d(point);
        for (const clip of [shape, late, multiplied]) {
          expect(clip.isPointOnOrInside(moved)).toBe(expected);
          expect(clip.classifyPointContainment([moved], false)).toBe(expected ? StronglyInside : StronglyOutside);
        }
      }
      expect(shape.isXYPolygon).toBe(false);
    }
    // The shape was moved in place. If it had kept the caller's transform instead of one of its
    // own, that transform could have changed along with it.
    expect(placement.isAlmostEqual(original)).toBe(true);
  });
});

describe("ClipVector", () => {
  const block = (x0: number, x1: number, isMask = false) =>
    ClipShape.createBlock(Range3d.create(Point3d.create(x0, 0), Point3d.create(x1, 1)), 0, isMask);

  test("keeps what all primitives keep, for points and line strings alike", () => {
    // Keeps x from 0 to 2 and from 4 to 10, which is why the long line below has a clipped length
    // of 2 + 6 = 8.
    const clip = ClipVector.createCapture([block(0, 10), block(2, 4, true)]);
    const line = (x0: number, x1: number) => [Point3d.create(x0, 0.5), Point3d.create(x1, 0.5)];
    expect([1, 3, 11].map((x) => clip.isPointOnOrInside(Point3d.create(x, 0.5)))).toEqual([true, false, false]);
    expect(
      [line(5, 9), line(0, 3), line(2.5, 3.5)].map((points) => clip.isLineStringCompletelyContained(points)),
    ).toEqual([true, false, false]);
    expect([line(5, 9), line(0, 3), line(2.5, 3.5)].map((points) => clip.isAnyLineStringPointInside(points))).toEqual([
      true,
      true,
      false,
    ]);
    expect(ClipUtilities.sumPolylineClipLength(clip, line(-5, 20))).toBeCloseTo(8);
    // The line lies wholly in the hole, yet the answer is Ambiguous: the first block has it
    // inside, the mask outside. So Ambiguous doesn't prove that something is kept.
    expect(clip.classifyPointContainment(line(2.5, 3.5))).toBe(Ambiguous);
  });

  test("without primitives it keeps everything", () => {
    const clip = ClipVector.createEmpty();
    const line = pointsFromText("0,0 1,0");
    // An empty vector reports itself as not valid, but it still answers as if there were no
    // limits. Callers mustn't read the flag as "keeps nothing".
    expect(clip.isValid).toBe(false);
    expect(clip.isPointOnOrInside(line[0]) && clip.isLineStringCompletelyContained(line)).toBe(true);
    expect(ClipUtilities.sumPolylineClipLength(clip, line)).toBe(1);
  });

  test("is the same after JSON", () => {
    // The data covers a closed polygon with a placement and a lower level alone, and a union with
    // an empty second set. The normal has length 1, so scaling leaves its numbers and the distance
    // unchanged.
    const trans = Transform.createTranslationXYZ(1, 2, 3).toJSON();
    const json = [
      { shape: { points: pointsFromText("0,0 4,0 0,3 0,0").map((p) => p.toJSON()), trans, mask: true, zlow: -1 } },
      { planes: { clips: [[{ normal: [0, 0, 1], dist: 2, interior: true }], []], invisible: true } },
    ];
    // Passing through a string makes sure that reading works on plain data and not on objects
    // shared with the expected value.
    expect(ClipVector.fromJSON(JSON.parse(JSON.stringify(json))).toJSON()).toEqual(json);
  });

  // Entries that can't be read are skipped without an error, and so is a shape with a single
  // point. Planes with a missing or zero normal still leave a primitive in the list, hence the
  // count of 1.
  test.each([
    ["no array", { shape: {} }, 0],
    ["no primitives", [1, null, "x", {}, { shape: { points: [[0, 0]] } }, { shape: 5 }, { planes: null }], 0],
    ["planes without normals", [{ planes: { clips: [[{ dist: 1 }, { normal: [0, 0, 0], dist: 1 }]] } }], 1],
  ])("reads bad JSON: %s", (_, json, count) => {
    expect(ClipVector.fromJSON(json).clips).toHaveLength(count);
  });
});

describe("ClipUtilities", () => {
  const box = Range3d.create(Point3d.create(), Point3d.create(10, 10, 10));
  const halfSpace = (x: number, y: number, z: number, distance: number) =>
    ClipPlane.createNormalAndDistance(Vector3d.create(x, y, z), distance) ?? new ClipPlane(Vector3d.unitX(), 0);

  // In the second row the normal has length √3 and the distance is -√3, which means x + y + z <=
  // 3; the corner cut off this way reaches 3 along each axis. In the last row the mask takes away
  // y from 5 upwards, so y runs from 2 to 5 while z keeps the full height of the box.
  test.each([
    ["a plane", halfSpace(1, 0, 0, 4), Range3d.create(Point3d.create(4), Point3d.create(10, 10, 10))],
    [
      "a plane across a corner",
      halfSpace(-1, -1, -1, -Math.sqrt(3)),
      Range3d.create(Point3d.create(), Point3d.create(3, 3, 3)),
    ],
    ["nothing", halfSpace(1, 0, 0, 11), Range3d.createNull()],
    [
      "a clip with a hole",
      ClipVector.createCapture([
        ClipShape.createBlock(Range3d.create(Point3d.create(2, 2), Point3d.create(8, 20)), 0),
        ClipShape.createBlock(Range3d.create(Point3d.create(-5, 5), Point3d.create(15, 20)), 0, true),
      ]),
      Range3d.create(Point3d.create(2, 2), Point3d.create(8, 5, 10)),
    ],
  ])("finds the range of a box inside a clipper: %s", (_, clipper, expected) => {
    const range = ClipUtilities.rangeOfClipperIntersectionWithRange(clipper, box);
    // Null ranges are compared by their flag alone, since they have no corners to compare.
    expect(range.isNull).toBe(expected.isNull);
    if (!expected.isNull) expect(range.isAlmostEqual(expected), JSON.stringify(range)).toBe(true);
  });

  test("a corridor keeps what is near the path", () => {
    const random = seededRandom(3);
    const path = pointsFromText("0,0 10,0 20,5 30,-5");
    // The corridor reaches 1 to the left of the path and 2 to the right, between z = 0 and z = 5.
    const clip = ClipUtilities.createXYOffsetClipFromLineString(path, 1, 2, 0, 5);
    for (let i = 0; i < 300; i++) {
      // x stays between 3 and 27, away from the ends of the path at 0 and 30, where this simple
      // model of distances doesn't say how the corridor closes.
      const point = Point3d.create(random.between(3, 27), random.between(-8, 8), random.between(-1, 6));
      const distances = path.slice(1).map((end, j) => {
        const segment = LineSegment3d.create(path[j], end);
        const foot = segment.closestPoint(Point3d.create(point.x, point.y), false)?.point ?? end;
        // A positive cross product means that the point is on the left of the segment, where the
        // narrower limit applies.
        const side = path[j].crossProductToPointsXY(end, point);
        return { distance: foot.distanceXY(point), limit: side > 0 ? 1 : 2 };
      });
      // The nearest segment decides which limit holds; of two equally near ones it is the first.
      const nearest = distances.reduce((a, b) => (a.distance <= b.distance ? a : b));
      // Outer corners are not round.
      if (Math.abs(nearest.distance - nearest.limit) < 0.4) continue;
      const isInside = nearest.distance < nearest.limit && point.z > 0 && point.z < 5;
      expect(clip.isPointOnOrInside(point), pointsToText([point])).toBe(isInside);
    }
  });

  test("a corridor along a closed path is closed, with its outer corners cut off", () => {
    const path = pointsFromText("0,0 10,0 10,10 0,10 0,0");
    const clip = ClipUtilities.createXYOffsetClipFromLineString(path, 1, 1);
    for (const { x, y } of path) {
      const [u, v] = [x > 0 ? 1 : -1, y > 0 ? 1 : -1];
      // The path runs counterclockwise, so these points lie outside of it at a corner. Two of them
      // sit on either side of the diagonal and are kept. The third is 0.9 out in both directions
      // and would still be inside a square corner of offset 1, so its rejection shows the cut. The
      // corner at 0,0 is the one where an open path would start and end.
      const isInside = [0.5, 0.4, 0.9].map((d, i) =>
        clip.isPointOnOrInside(Point3d.create(x + d * u, y + [0.4, 0.5, 0.9][i] * v)),
      );
      expect(isInside, `${x},${y}`).toEqual([true, true, false]);
    }
  });

  /** Computes the area by parity, whatever the directions of the loops. */
  function areaOf(region: AnyRegion | undefined): number {
    // Clipping may leave nothing and return undefined, which counts as area 0.
    if (!region) return 0;
    if (region instanceof Loop) {
      const strokes = region.getPackedStrokes();
      return strokes ? Math.abs(strokes.areaXY()) : 0;
    }
    // What is neither a loop nor a parity region is summed over its children, which is right as
    // long as they don't overlap.
    if (!(region instanceof ParityRegion)) return region.children.reduce((sum, child) => sum + areaOf(child), 0);
    const [loops, points] = [
      region.children,
      region.children.map((loop) => loop.getPackedStrokes()?.getPoint3dArray() ?? []),
    ];
    return loops.reduce((sum, loop, i) => {
      // The middle of a loop's first edge stands for the whole loop, which works because loops of
      // a region don't cross. Inside an even number of other loops it adds its area, inside an odd
      // number it is a hole: with one hole the depths are 0 and 1, and the result is outer minus
      // inner. A loop needs at least two stroke points here.
      const { x, y } = points[i][0].interpolate(0.5, points[i][1]);
      const depth = points.filter(
        (other, j) => j !== i && (PolygonOps.classifyPointInPolygon(x, y, other) ?? 0) > 0,
      ).length;
      return sum + (depth % 2 === 0 ? 1 : -1) * areaOf(loop);
    }, 0);
  }

  test("cuts regions with holes, whatever the directions of their loops", () => {
    const random = seededRandom(4);
    // The outer star keeps a radius of at least 3 at its points and the inner one has at most 2,
    // so the hole lies fully inside and the areas can be subtracted.
    const loops = [
      Loop.createPolygon(createStar(6, Point3d.createZero(), 10, 25)),
      Loop.createPolygon(createStar(7, Point3d.createZero(), 2, 9).reverse()),
    ];
    const region = ParityRegion.createLoops(loops);
    const whole = areaOf(region);
    expect(whole).toBeCloseTo(areaOf(loops[0]) - areaOf(loops[1]));
    for (let i = 0; i < 60; i++) {
      // The hole starts out clockwise, against the outer loop, and is turned round halfway, so
      // that both then run the same way. This relies on the region holding the same curves as the
      // list.
      if (i === 30) for (const child of loops[1].children) child.reverseInPlace();
      const normal = Vector3d.create(random.between(-1, 1), random.between(-1, 1));
      const plane = ClipPlane.createNormalAndPoint(
        normal,
        Point3d.create(random.between(-5, 5), random.between(-5, 5)),
      );
      // A random normal of length 0 gives no plane, and that round is skipped.
      if (!plane) continue;
      const parts = [plane, plane.cloneNegated()].map((clipper) =>
        areaOf(ClipUtilities.clipAnyRegion(region, clipper)),
      );
      expect(parts[0] + parts[1]).toBeCloseTo(whole, 6);
    }
    const shape = createShape(createStar(8, Point3d.create(2, 1), 6, 11));
    const mask = createShape(createStar(8, Point3d.create(2, 1), 6, 11), undefined, undefined, undefined, true);
    const parts = [shape, mask].map((clipper) => areaOf(ClipUtilities.clipAnyRegion(region, clipper)));
    // Without this check a shape that misses the region would pass, since the mask alone would
    // then give the whole area.
    expect(parts[0]).toBeGreaterThan(1);
    expect(parts[0] + parts[1]).toBeCloseTo(whole, 6);
  });

  test("cuts a loop in two that starts on the plane", () => {
    // A C shape open to the right, whose first point lies on the plane x = 0 in the middle of the
    // lower edge. The part kept from the lower arm therefore runs across the start of the loop and
    // has to be joined there. Both arms keep 2 by 1, so the area is 4 in two loops.
    const loop = Loop.createPolygon(pointsFromText("0,0 -2,0 -2,5 2,5 2,4 -1,4 -1,1 2,1 2,0"));
    const parts = ClipUtilities.clipAnyRegion(loop, halfSpace(1, 0, 0, 0));
    expect(areaOf(parts)).toBeCloseTo(4);
    expect(parts?.children).toHaveLength(2);
  });

  test("keeps arcs as arcs, and edges on the plane", () => {
    const disc = Loop.create(Arc3d.createXY(Point3d.createZero(), 2));
    const [half] = ClipUtilities.clipAnyCurve(disc, halfSpace(0, 1, 0, 0));
    if (!isAnyRegion(half)) throw new Error("no region");
    const curves = half.children.filter((child) => child instanceof CurvePrimitive);
    // Half of the circle with radius 2 is 2π long, and the cut closes it with the diameter of 4.
    // The sum holds even if the arc comes in several pieces.
    expect(curves.reduce((sum, curve) => sum + curve.curveLength(), 0)).toBeCloseTo(2 * Math.PI + 4);
    expect(curves.filter((curve) => curve instanceof Arc3d).length).toBeGreaterThan(0);

    const square = Loop.createPolygon(pointsFromText("0,0 2,0 2,2 0,2"));
    const clip = (...planes: ClipPlane[]) =>
      areaOf(ClipUtilities.clipAnyRegion(square, ConvexClipPlaneSet.createPlanes(planes)));
    // The lower edge lies on the plane y = 0. Seen from the square's side nothing is cut off; from
    // the other side the edge alone remains, with no area. A region lying wholly in the plane z =
    // 0 is kept.
    expect(clip(halfSpace(0, 1, 0, 0))).toBe(4);
    expect(clip(halfSpace(0, -1, 0, 0))).toBe(0);
    expect(clip(halfSpace(0, 0, 1, 0))).toBe(4);
    expect(clip(halfSpace(0, 0, 1, 1))).toBe(0);
    // The first plane means x + y >= 2 and runs through two corners, which leaves half of the
    // square. The second one touches an edge and mustn't change that.
    expect(clip(halfSpace(1, 1, 0, Math.SQRT2), halfSpace(1, 0, 0, 0))).toBeCloseTo(2);
  });
});

test("a primitive without planes cuts nothing", () => {
  // Having no planes at all means no limit. That differs from a union without sets, which contains
  // nothing.
  const primitive = ClipPrimitive.createCapture(undefined);
  expect(primitive.isPointOnOrInside(Point3d.createZero())).toBe(true);
  expect(primitive.announceClippedSegmentIntervals(0, 1, Point3d.create(), Point3d.create(1))).toBe(true);
});
