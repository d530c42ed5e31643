/*
 * Checks frusta and their bounding planes against shapes whose answers can be worked out by hand.
 * The unit cube from `new Frustum()` serves where areas and distances should be plain numbers. A
 * turned and moved camera frustum serves where a mix-up of axes or of world and local coordinates
 * has to show. For that one, test data is written in local coordinates, with the eye at zero
 * looking along negative z, and goes through `placement` before it is compared.
 */
import { describe, expect, test } from "vitest";
import { BoundingSphere } from "#geometry/foundation/BoundingSphere.ts";
import { Point3d, Vector3d } from "#geometry/foundation/Point3d.ts";
import { Range3d } from "#geometry/foundation/Range3d.ts";
import { Matrix3d } from "#geometry/matrices/Matrix3d.ts";
import { Transform } from "#geometry/matrices/Transform.ts";
import { Plane3dByOriginAndUnitNormal } from "#geometry/planes/Plane3dByOriginAndUnitNormal.ts";
import { PolygonOps } from "#geometry/polygons/PolygonOps.ts";
import { Frustum } from "./Frustum.ts";
import { FrustumPlanes } from "./FrustumPlanes.ts";

/** A camera view whose front face is half the size of its rear face, turned and moved. */
function createCameraFrustum(): { frustum: Frustum; placement: Transform } {
  // The rear face at z = -10 keeps its half-width of 2, while the last four points, the front face
  // at z = -5, are halved to 1. Both give a ratio of 0.2, so the side edges meet at the local
  // origin, which `placement` moves to (100, 200, 300).
  const frustum = Frustum.fromRange(new Range3d(-2, -1, -10, 2, 1, -5));
  for (const point of frustum.points.slice(4)) point.set(point.x / 2, point.y / 2, point.z);
  const axes = Matrix3d.createRigidHeadsUp(Vector3d.create(1, -2, 0.5));
  const placement = Transform.createOriginAndMatrix(Point3d.create(100, 200, 300), axes);
  return { frustum: frustum.transformBy(placement), placement };
}

describe("Frustum", () => {
  test("scales about its centres", () => {
    const cube = new Frustum();
    cube.scaleAboutCenter(1);
    expect(cube.isSame(new Frustum())).toBe(true);
    cube.scaleAboutCenter(3);
    expect(cube.toRange()).toEqual(new Range3d(-1, -1, -1, 2, 2, 2));
    // Scaling works in place, so this starts from the cube of -1 to 2: the half-width of 1.5 about
    // the centre 0.5 doubles to 3 in x and y, and z stays.
    cube.scaleXYAboutCenter(2);
    expect(cube.toRange()).toEqual(new Range3d(-2.5, -2.5, -1, 3.5, 3.5, 2));
  });

  test("knows its eye, its axes and the way to normalized coordinates", () => {
    const { frustum, placement } = createCameraFrustum();
    expect(frustum.getEyePoint()?.isAlmostEqual(placement.getOrigin())).toBe(true);
    // The rotation leads from the world to the view, the inverse of the placement's matrix, which
    // for a rigid matrix is its transpose.
    expect(frustum.getRotation()?.isAlmostEqual(placement.matrix.transpose())).toBe(true);
    const map = frustum.toMap4d();
    const corners = frustum.points.map((point) => map?.transform0.multiplyPoint3dQuietNormalize(point));
    for (const [i, corner] of new Frustum().points.entries()) expect(corners[i]?.isAlmostEqual(corner)).toBe(true);
    // The cube's side edges are parallel and never meet, so there is no eye.
    expect(new Frustum().getEyePoint()).toBeUndefined();
    expect(Frustum.fromRange(Range3d.create(Point3d.create(1, 2, 3))).getRotation()).toBeUndefined();
  });
});

describe("a plane crosses a cube", () => {
  // The last column is the expected area, or undefined where no polygon results, as when the plane
  // only touches an edge. The hexagon has sides of √0.5, which gives 3√3/4.
  test.each<[string, number[], number[], number | undefined]>([
    ["in a square", [0, 0, 0.5], [0, 0, 1], 1],
    ["in a hexagon", [0.5, 0.5, 0.5], [1, 1, 1], (3 * Math.sqrt(3)) / 4],
    ["in a triangle", [0.5, 0, 0], [1, 1, 1], Math.sqrt(3) / 8],
    ["through corners", [0, 0, 0], [1, -1, 0], Math.sqrt(2)],
    ["along a face", [0, 0, 1], [0, 0, 1], 1],
    ["in an edge only", [0, 0, 0], [1, 1, 0], undefined],
    ["nowhere", [0, 0, 3], [0, 0, 1], undefined],
  ])("%s", (_, origin, normal, area) => {
    const plane = Plane3dByOriginAndUnitNormal.create(Point3d.fromJSON(origin), Vector3d.fromJSON(normal));
    const polygon = plane && new Frustum().getIntersectionWithPlane(plane);
    expect(polygon && PolygonOps.sumTriangleAreas(polygon)).toEqual(
      area === undefined ? undefined : expect.closeTo(area, 9),
    );
  });
});

describe("FrustumPlanes", () => {
  const { frustum, placement } = createCameraFrustum();
  const planes = FrustumPlanes.fromFrustum(frustum);
  const { Outside, Partial, Inside } = FrustumPlanes.Containment;

  // Boxes are in local coordinates, where the frustum's half-width is 0.2 times the distance from
  // the eye: 1.4 at z = -7. A box that surrounds the whole frustum counts as Partial.
  test.each([
    ["in the middle", [-0.1, -0.1, -7, 0.1, 0.1, -6], Inside],
    ["the whole front face", [-1, -0.5, -5.1, 1, 0.5, -5], Inside],
    ["across the left side", [-9, 0, -7, 0, 0.1, -6], Partial],
    ["all around", [-99, -99, -99, 99, 99, 99], Partial],
    ["left", [-9, 0, -7, -3, 0.1, -6], Outside],
    ["right", [3, 0, -7, 9, 0.1, -6], Outside],
    ["below", [0, -9, -7, 0.1, -3, -6], Outside],
    ["above", [0, 3, -7, 0.1, 9, -6], Outside],
    ["behind the eye", [0, 0, 1, 0.1, 0.1, 2], Outside],
    ["too far", [0, 0, -19, 0.1, 0.1, -11], Outside],
  ])("a box %s", (_, [x0, y0, z0, x1, y1, z1], expected) => {
    const box = Frustum.fromRange(new Range3d(x0, y0, z0, x1, y1, z1)).transformBy(placement);
    expect(planes.computeFrustumContainment(box)).toBe(expected);
    const center = box.getCenter();
    const radius = center.distance(box.points[0]);
    // The sphere reaches from the box's centre to its corners and so encloses it; passing it along
    // must not change the result.
    expect(planes.computeFrustumContainment(box, new BoundingSphere(center, radius))).toBe(expected);
  });

  test("are those of the frustum as a clip, which may stay open in front and behind", () => {
    const toWorld = (x: number, y: number, z: number) => placement.multiplyXYZ(x, y, z);
    // In order: inside, before the front face at z = -5, beyond the rear face at z = -10, and just
    // past the right side, where 1.5 exceeds the half-width of 1.4.
    const points = [toWorld(0, 0, -7), toWorld(0, 0, -4), toWorld(0, 0, -11), toWorld(1.5, 0, -7)];
    // The flags close the clip in front and behind; the number moves its planes outwards, so with
    // 2 even the outer points are kept.
    const keep = (...flags: [boolean, boolean, number]) =>
      points.map((point) => frustum.getRangePlanes(...flags).isPointOnOrInside(point));
    expect(keep(false, false, 0)).toEqual([true, true, true, false]);
    expect(keep(true, false, 0)).toEqual([true, false, true, false]);
    expect(keep(false, true, 0)).toEqual([true, true, false, false]);
    expect(keep(true, true, 2)).toEqual([true, true, true, true]);
    expect(FrustumPlanes.computeFrustumPlanes(frustum).map((plane) => plane.altitude(frustum.getCenter()) > 0)).toEqual(
      Array(6).fill(true),
    );
    expect(FrustumPlanes.computeFrustumPlanes(Frustum.fromRange(new Range3d(0, 0, 0, 1, 1, 0)))).toEqual([]);
  });

  test("a line counts on both sides of its origin", () => {
    const cube = FrustumPlanes.fromFrustum(new Frustum());
    const origin = Point3d.create(0.5, 0.5, 5);
    // The direction leads away from the cube, but the line also runs backwards from its origin and
    // meets it there.
    expect(cube.intersectsRay(origin, Vector3d.unitZ())).toBe(true);
    expect(cube.intersectsRay(origin, Vector3d.unitX())).toBe(false);
    expect(cube.intersectsRay(origin, Vector3d.create(1, 0, -1))).toBe(false);
  });

  test("know what comes into a view when it moves", () => {
    const frustum = Frustum.fromRange({ low: { x: 0, y: 0, z: 0 }, high: { x: 1, y: 1, z: 1 } });
    const planes = FrustumPlanes.fromFrustum(frustum);
    const above = Range3d.createXYZXYZOrCorrectToNull(0.2, 0.2, 5, 0.8, 0.8, 6).corners();
    const down = Vector3d.create(0, 0, -1);
    // The box's underside at z = 5 reaches the top of the frustum at 1 after 4, and its upper side
    // at 6 leaves the bottom at 0 after 6.
    expect(planes.findPassage(above, down)).toEqual({ from: expect.closeTo(4), to: expect.closeTo(6) });
    expect(planes.findPassage(above, Vector3d.unitX())).toBeUndefined();
    // The box leaves the frustum's x range after 0.8 and reaches its z range only after 4, so it
    // is never within both at once.
    expect(planes.findPassage(above, Vector3d.create(1, 0, -1)), "it passes beside").toBeUndefined();
  });
});
