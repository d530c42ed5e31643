/*
 * Exercises the two plane classes, separately and through conversions from one to the other. The
 * first group ties altitude to projection and sends planes through random transforms and back. The
 * second checks the vectors built from a normal, from a frame and from JSON. Degenerate input
 * appears in both groups, since the classes answer it differently: some calls return `undefined`,
 * while an altitude falls back to 0.
 */
import { describe, expect, test } from "vitest";
import { Point3d, Vector3d } from "#geometry/foundation/Point3d.ts";
import { Matrix3d } from "#geometry/matrices/Matrix3d.ts";
import { Transform } from "#geometry/matrices/Transform.ts";
import { seededRandom } from "#geometry/testing/seededRandom.ts";
import { Plane3dByOriginAndUnitNormal } from "./Plane3dByOriginAndUnitNormal.ts";
import { Plane3dByOriginAndVectors } from "./Plane3dByOriginAndVectors.ts";

const point = (x: number, y: number, z: number) => Point3d.create(x, y, z);

describe("by origin and normal", () => {
  test("altitude, foot and homogeneous altitude belong together", () => {
    // The normal has length 7 and is scaled to 1, so the altitude of (4, 5, 6) is (3 * 2 - 3 * 3 +
    // 3 * 6) / 7 = 15/7.
    const plane = Plane3dByOriginAndUnitNormal.createXYZUVW(1, 2, 3, 2, -3, 6);
    const start = point(4, 5, 6);
    const foot = plane?.projectPointToPlane(start);
    expect(plane?.isPointInPlane(foot ?? start)).toBe(true);
    expect(foot?.distance(start)).toBeCloseTo(Math.abs(plane?.altitude(start) ?? 0), 14);
    // (8, 10, 12, 2) is the same point with weight 2, so the value is 30/7, not yet divided by the
    // weight.
    expect(plane?.altitudeXYZW(8, 10, 12, 2)).toBeCloseTo(2 * (plane?.altitude(start) ?? 0), 14);
  });

  test("none without a normal, and the result stays", () => {
    const result = Plane3dByOriginAndUnitNormal.createXYPlane();
    // The length is checked before anything is written, which is why a refused normal leaves
    // `result` as it was.
    expect(Plane3dByOriginAndUnitNormal.create(point(1, 2, 3), point(0, 0, 0), result)).toBeUndefined();
    expect(result.getOriginRef().toArray()).toEqual([0, 0, 0]);
  });

  test("moves with its points under any transform, and back", () => {
    const random = seededRandom(1);
    for (let i = 0; i < 100; i++) {
      // Three rows of four numbers, the last of each row being the translation. The cast is needed
      // because `Array.from` yields a plain array and not a tuple.
      const entries = Array.from({ length: 12 }, () => random.between(-5, 5)) as Parameters<
        typeof Transform.createRowValues
      >;
      const transform = Transform.createRowValues(...entries);
      // The fixed 1 keeps the normal from having zero length, whatever the random components are.
      const plane = Plane3dByOriginAndUnitNormal.createXYZUVW(1, 2, 3, random.next(), random.next(), 1);
      const onPlane = plane?.projectPointToPlane(point(random.signed(1, 10), random.signed(1, 10), 0));
      const moved = plane?.cloneTransformed(transform);
      if (!plane || !onPlane || !moved) throw new Error("no plane");
      expect(moved.altitude(transform.multiplyPoint3d(onPlane))).toBeCloseTo(0, 10);
      // The way out multiplies the normal by the inverse transpose and the way back by the
      // transpose, so its direction returns. Rounding from both trips adds up, hence the looser
      // tolerance below.
      const back = moved.cloneTransformed(transform, true);
      expect(back?.altitude(onPlane)).toBeCloseTo(0, 8);
      expect(back?.getNormalRef().isParallelTo(plane.getNormalRef(), true, false, { radianSquaredTol: 1e-16 })).toBe(
        true,
      );
    }
    // A zero scale along z leaves no inverse. The xy plane is refused in both directions, although
    // its own points would not move.
    const flat = Transform.createOriginAndMatrix(undefined, Matrix3d.createScale(1, 1, 0));
    expect(Plane3dByOriginAndUnitNormal.createXYPlane().cloneTransformed(flat)).toBeUndefined();
    expect(Plane3dByOriginAndUnitNormal.createXYPlane().cloneTransformed(flat, true)).toBeUndefined();
  });
});

describe("by origin and vectors", () => {
  test.each([
    [0, 0, 1],
    [1, 0, 0],
    [0.1, -0.2, -3],
  ])("from a plane with normal (%d, %d, %d) and back", (x, y, z) => {
    const source = Plane3dByOriginAndUnitNormal.createXYZUVW(1, 2, 3, x, y, z);
    const result = Plane3dByOriginAndVectors.createXYPlane();
    const frame = source && Plane3dByOriginAndVectors.createFrom(source, result);
    expect(frame).toBe(result);
    expect(result.vectorU.magnitude()).toBeCloseTo(1, 14);
    expect(result.vectorU.dotProduct(result.vectorV)).toBeCloseTo(0, 14);
    // V is built as normal x U, so U x V gives the normal back with its sign, not its opposite.
    const back = Plane3dByOriginAndUnitNormal.createFrom(result);
    expect(back?.getNormalRef().isAlmostEqual(source?.getNormalRef() ?? point(0, 0, 0))).toBe(true);
    expect(back?.getOriginRef().toArray()).toEqual([1, 2, 3]);
  });

  test("no normal and no altitude when the vectors are parallel", () => {
    // V is twice U, so their cross product has no direction to normalize.
    const plane = Plane3dByOriginAndVectors.createOriginAndVectorsXYZ(0, 0, 0, 1, 0, 0, 2, 0, 0);
    expect(plane.unitNormalRay()).toBeUndefined();
    expect(plane.altitudeXYZ(1, 2, 3)).toBe(0);
    expect(Plane3dByOriginAndUnitNormal.createFrom(plane)).toBeUndefined();
  });

  test("axes of a frame, at a length or as they are", () => {
    const frame = Transform.createRowValues(3, 0, 0, 1, 0, 5, 0, 2, 0, 0, 1, 3);
    // Only the x length is given: the x axis shrinks from 3 to 2 and the y axis keeps its 5.
    const plane = Plane3dByOriginAndVectors.createFromTransformColumnsXYAndLengths(frame, 2);
    expect([plane.origin, plane.vectorU, plane.vectorV].map((part) => part.toArray())).toEqual([
      [1, 2, 3],
      [2, 0, 0],
      [0, 5, 0],
    ]);
  });

  // Without a second vector the given origin is dropped too. In the last case the missing z reads
  // as 0.
  test.each([
    ["nothing", undefined, [0, 0, 0], [1, 0, 0]],
    ["no second vector", { origin: [1, 2, 3], vectorU: [1, 0, 0] }, [0, 0, 0], [1, 0, 0]],
    ["all", { origin: [1, 2, 3], vectorU: { x: 4, y: 5 }, vectorV: [0, 0, 1] }, [1, 2, 3], [4, 5, 0]],
  ])("from JSON with %s", (_, json, origin, vectorU) => {
    // The plane starts with values that no case expects, so leftovers would show. It keeps the
    // vectors it is given, so each needs its own object.
    const plane = Plane3dByOriginAndVectors.createCapture(point(9, 9, 9), Vector3d.unitZ(), Vector3d.unitZ());
    plane.setFromJSON(json);
    expect([plane.origin.toArray(), plane.vectorU.toArray()]).toEqual([origin, vectorU]);
  });
});
