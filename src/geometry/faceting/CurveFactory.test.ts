/*
 * Checks the curve helpers on small shapes whose results can be worked out by hand: corner paths
 * with their zero-length marks, pipes, sections swept along a rail, and planes. Many of the
 * helpers return nothing and instead fill a path or array, or turn a plane or loop in place, so
 * the tests read those arguments after the call.
 */
import { describe, expect, test } from "vitest";
import { Arc3d } from "#geometry/curves/Arc3d.ts";
import { Loop } from "#geometry/curves/chains/Loop.ts";
import { Path } from "#geometry/curves/chains/Path.ts";
import { UnionRegion } from "#geometry/curves/chains/UnionRegion.ts";
import { LineSegment3d } from "#geometry/curves/LineSegment3d.ts";
import { LineString3d } from "#geometry/curves/LineString3d.ts";
import { AngleSweep } from "#geometry/foundation/AngleSweep.ts";
import { Point3d, Vector3d } from "#geometry/foundation/Point3d.ts";
import { IndexedPolyface } from "#geometry/mesh/IndexedPolyface.ts";
import { Plane3dByOriginAndUnitNormal } from "#geometry/planes/Plane3dByOriginAndUnitNormal.ts";
import { Cone } from "#geometry/solids/Cone.ts";
import { TorusPipe } from "#geometry/solids/TorusPipe.ts";
import { CurveFactory, type PointAndRadius, type SweptSections } from "./CurveFactory.ts";

const at = (x: number, y: number, z: number = 0) => Point3d.create(x, y, z);
/**
 * The cast relies on a normal that has some length, since a zero vector gives no unit normal.
 */
const plane = (origin: Point3d, normal: Vector3d) =>
  Plane3dByOriginAndUnitNormal.create(origin, normal) as Plane3dByOriginAndUnitNormal;
/**
 * Runs from (0, 0) over the top at (1, 1) to (2, 0), so fraction 0.5 is the point (1, 1).
 */
const halfCircle = () =>
  Arc3d.create(at(1, 0), Vector3d.create(-1, 0), Vector3d.create(0, 1), AngleSweep.createStartEndRadians(0, Math.PI));

describe("paths with rounded corners", () => {
  test("get only what there is of a segment", () => {
    const path = Path.create();
    const add = (allowBackup: boolean, from: number, to: number) =>
      CurveFactory.addPartialSegment(path, allowBackup, at(0, 0), at(4, 0), from, to);
    add(false, 0.25, 0.75);
    // Adds nothing, because it runs backwards without leave. The last call adds nothing either,
    // since equal fractions leave no length. The other two turn the fractions 0.25 and 0.75 of a
    // length of 4 into x = 1 and x = 3.
    add(false, 0.75, 0.25);
    add(true, 0.75, 0.25);
    add(true, 0.5, 0.5);
    expect(path.children.map((child) => [child.startPoint().x, child.endPoint().x])).toEqual([
      [1, 3],
      [3, 1],
    ]);
  });

  test("have marks where arcs meet, and at ends that are arcs", () => {
    const path = Path.create();
    CurveFactory.splitAndAppendArc(path, halfCircle(), [0, 0.5, 1]);
    expect(path.children.map((child) => child.curvePrimitiveType)).toEqual(["arc", "lineSegment", "arc"]);
    const joints: PointAndRadius[] = [];
    // On an open path, children 0 and 1 have no two children before them and are passed over.
    // Child 2 is an arc with the mark before it and an arc before that, which gives the one joint.
    for (let i = 0; i < 3; i++) CurveFactory.addJointBetweenConnectedArcs(path, i, false, joints);
    expect(joints).toHaveLength(1);
    expect(joints[0][0].isAlmostEqual(at(1, 1))).toBe(true);
    // Both ends are arcs, so the three children get a mark on either side.
    expect(CurveFactory.validateOpenPathStartEnd(path).children).toHaveLength(5);
    const straight = Path.create(LineSegment3d.create(at(0, 0), at(1, 0)));
    // Without an arc at an end the same object comes back, not a copy.
    expect(CurveFactory.validateOpenPathStartEnd(straight)).toBe(straight);
  });
});

test("pipes are as simple as their curve allows", () => {
  const segment = LineSegment3d.create(at(0, 0), at(5, 0));
  // The half circle doesn't start where the segment ends, which is no matter here: each child of a
  // chain gets a pipe by itself.
  const pipes = CurveFactory.createPipeSegments(Path.create(segment, halfCircle()), 0.1);
  expect(pipes).toEqual([expect.any(Cone), expect.any(TorusPipe)]);
  const bent = LineString3d.createPoints([at(0, 0), at(5, 0), at(5, 5)]);
  expect(CurveFactory.createPipeSegments(bent, 0.1)).toBeInstanceOf(IndexedPolyface);
  // A union region is neither a chain nor a single curve, so there is no centerline to follow.
  expect(CurveFactory.createPipeSegments(UnionRegion.create(), 0.1)).toBeUndefined();
});

describe("sections along a rail", () => {
  const rail = [at(1, 2, 3), at(5, 2, 3)];
  test("start across it, counterclockwise", () => {
    const circle = CurveFactory.createArcFromSectionData(rail, 2);
    expect(circle?.binormalVector().normalize()?.isAlmostEqual(Vector3d.unitX())).toBe(true);
    expect(circle?.center.toArray()).toEqual([1, 2, 3]);
    const ellipse = CurveFactory.createArcFromSectionData(rail, { x: 3, y: 1 });
    expect([ellipse?.vector0.magnitude(), ellipse?.vector90.magnitude()]).toEqual([3, 1]);
    // Z × Y is -X, against the rail's direction, so the arc has to be reversed on its way to the
    // start of the rail.
    const facingBack = Arc3d.create(undefined, Vector3d.unitZ(), Vector3d.unitY());
    expect(CurveFactory.createArcFromSectionData(rail, facingBack)?.binormalVector().x).toBeGreaterThan(0);
    // A single point gives no direction.
    expect(CurveFactory.createArcFromSectionData([at(0, 0)], 1)).toBeUndefined();
  });

  test("move from plane to plane", () => {
    // The rail goes along x to (4, 0), then along y to (4, 9); the middle plane cuts the corner at
    // 45 degrees.
    const planes = [
      plane(at(0, 0), Vector3d.unitX()),
      plane(at(4, 0), Vector3d.create(1, 1)),
      plane(at(4, 9), Vector3d.unitY()),
    ];
    const output: SweptSections = { planes: [], sections: [] };
    const section = LineSegment3d.create(at(0, 1), at(0, 1, 1));
    const swept = CurveFactory.doSweepToPlane(output, planes[0], planes[1], planes[1], section) as LineSegment3d;
    // The middle plane is x + y = 4, so a point at y = 1 that moves along x stops at x = 3.
    expect(swept.startPoint().toArray()).toEqual([3, 1, 0].map((value) => expect.closeTo(value)));
    // The edge still runs along x, parallel to the plane y = 9, and never reaches it. The section
    // comes back as it was, and the output keeps only the first sweep.
    const beside = CurveFactory.doSweepToPlane(output, planes[0], planes[1], planes[2], section);
    expect(beside).toBe(section);
    expect(output.sections).toHaveLength(1);
  });

  test("share a plane where the rail closes, unless it turns back there", () => {
    const normalsFor = (start: Vector3d, end: Vector3d) => {
      // Both planes have the same origin, which is what makes the rail count as closed.
      const [first, last] = [plane(at(0, 0), Vector3d.unitZ()), plane(at(0, 0), Vector3d.unitZ())];
      CurveFactory.alignFirstAndLastBisectorPlanes(first, last, undefined, {
        startTangent: start,
        endTangent: end,
        wrapIfPhysicallyClosed: true,
      });
      return [first.getNormalRef(), last.getNormalRef()].map(({ x, y }) => [x, y]);
    };
    const half = expect.closeTo(Math.SQRT1_2);
    // The tangents are made unit length before they are added: (1, 0) + (0, 1) points along the
    // diagonal.
    expect(normalsFor(Vector3d.create(2, 0), Vector3d.create(0, 2))).toEqual([
      [half, half],
      [half, half],
    ]);
    // Opposite tangents add up to zero, which has no direction, so each plane takes its own
    // tangent.
    expect(normalsFor(Vector3d.create(2, 0), Vector3d.create(-2, 0))).toEqual([
      [1, 0],
      [-1, 0],
    ]);
  });

  test("are turned to go round counterclockwise", () => {
    const loop = Loop.createPolygon([at(0, 0), at(0, 1), at(1, 1), at(1, 0)]);
    // Measured anew at each call, because the loop is reversed in place.
    const area = () => (loop.children[0] as LineString3d).packedPoints.areaXY();
    // The points go round clockwise as seen from +z, thus counterclockwise from -z: nothing
    // changes, and the area stays -1. The opposite normal then makes the loop turn round.
    CurveFactory.alignClosedCurveToPlane(loop, Vector3d.create(0, 0, -1));
    expect(area()).toBe(-1);
    CurveFactory.alignClosedCurveToPlane(loop, Vector3d.create(0, 0, 1));
    expect(area()).toBe(1);
  });
});

test("two planes meet in a line", () => {
  const ray = CurveFactory.planePlaneIntersectionRay(
    plane(at(1, 5, 5), Vector3d.unitX()),
    plane(at(9, 2, 7), Vector3d.unitY()),
  );
  // The line is x = 1, y = 2. Its origin is expected at z = 0, although the planes' own origins
  // are at z = 5 and 7, and its direction is X × Y.
  expect([ray?.origin.toArray(), ray?.direction.toArray()]).toEqual([
    [1, 2, 0],
    [0, 0, 1],
  ]);
  const level = plane(at(0, 0), Vector3d.unitZ());
  // Parallel planes have no line in common.
  expect(CurveFactory.planePlaneIntersectionRay(level, plane(at(0, 0, 1), Vector3d.unitZ()))).toBeUndefined();
});
