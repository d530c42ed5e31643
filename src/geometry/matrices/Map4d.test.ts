import { describe, expect, test } from "vitest";
import { Point3d, Vector3d } from "#geometry/foundation/Point3d.ts";
import { seededRandom } from "#geometry/testing/seededRandom.ts";
import { Map4d } from "./Map4d.ts";
import { Transform } from "./Transform.ts";

const point = (x: number, y: number, z: number) => Point3d.create(x, y, z);

describe("createTransform", () => {
  const move = Transform.createTranslationXYZ(1, 2, 3);
  const flatten = Transform.createRowValues(1, 0, 0, 0, 0, 1, 0, 0, 0, 0, 0, 0);
  test.each([
    ["finds the inverse", move, undefined, true],
    ["takes the inverse", move, Transform.createTranslationXYZ(-1, -2, -3), true],
    ["refuses what is no inverse", move, move, false],
    ["refuses what has none", flatten, undefined, false],
  ])("%s", (_, transform0, transform1, isMap) => {
    const map = Map4d.createTransform(transform0, transform1);
    expect(map?.transform0.multiplyMatrixMatrix(map.transform1).isIdentity()).toBe(isMap || undefined);
  });
});

describe("createBoxMap", () => {
  const box = [point(1, 1, 1), point(3, 5, 9)] as const;
  test("goes there and back", () => {
    const map = Map4d.createBoxMap(point(0, 0, 0), point(1, 1, 1), ...box);
    expect(map?.transform0.multiplyPoint3dQuietNormalize(point(0.5, 0.5, 0.5)).toArray()).toEqual([2, 3, 5]);
    expect(map?.transform1.multiplyPoint3dQuietNormalize(point(2, 3, 5)).toArray()).toEqual([0.5, 0.5, 0.5]);
    expect(Map4d.createBoxMap(...box, ...box, map)).toBe(map);
    expect(map?.transform0.isIdentity() && map.transform1.isIdentity()).toBe(true);
  });

  test("refuses a flat box on either side, and keeps the result as it was", () => {
    const flat = [point(0, 0, 2), point(1, 1, 2)] as const;
    const map = Map4d.createBoxMap(...box, ...box);
    expect(Map4d.createBoxMap(...box, ...flat, map)).toBeUndefined();
    expect(Map4d.createBoxMap(...flat, ...box, map)).toBeUndefined();
    expect(map?.transform0.isIdentity() && map.transform1.isIdentity()).toBe(true);
  });
});

describe("createVectorFrustum", () => {
  test("takes the corners of the frustum to those of the unit cube, also far from the origin", () => {
    const random = seededRandom(1);
    for (let i = 0; i < 200; i++) {
      const fraction = i % 4 === 0 ? 1 : random.between(1e-3, 1);
      const size = random.between(1, 1000);
      const origin = point(random.signed(), random.signed(), random.signed());
      const vectorX = Vector3d.create(size, random.next(), random.next());
      const vectorY = Vector3d.create(random.next(), size, random.next());
      const vectorZ = Vector3d.create(random.between(-size, size), random.between(-size, size), size);
      const map = Map4d.createVectorFrustum(origin, vectorX, vectorY, vectorZ, fraction);
      for (let corner = 0; corner < 8; corner++) {
        const [x, y, z] = [corner & 1, (corner >> 1) & 1, corner >> 2];
        const shrink = z === 1 ? fraction : 1;
        const world = origin.plus3Scaled(vectorX, x * shrink, vectorY, y * shrink, vectorZ, z);
        // Coordinates of 1e8 m are good to some 1e-8 m, and the front face may be a thousandth as large as the rear.
        const cube = map?.transform0.multiplyPoint3dQuietNormalize(world);
        expect(cube?.distance(point(x, y, z))).toBeLessThan(1e-4);
        expect(map?.transform1.multiplyPoint3dQuietNormalize(point(x, y, z)).distance(world)).toBeLessThan(1e-4);
      }
      expect(map?.transform0.hasPerspective).toBe(fraction !== 1);
    }
  });

  test("gives points behind the eye a negative weight", () => {
    const [x, y, z] = [Vector3d.unitX(), Vector3d.unitY(), Vector3d.unitZ()];
    const map = Map4d.createVectorFrustum(point(0, 0, 0), x, y, z, 0.5);
    const weights = [0, 1, 2, 3].map((depth) => map?.transform0.multiplyPoint3d(point(9, 9, depth), 1).w);
    expect(weights).toEqual([1, 0.5, 0, -0.5]);
  });

  test("refuses a frustum without volume", () => {
    const [x, y] = [Vector3d.unitX(), Vector3d.unitY()];
    expect(Map4d.createVectorFrustum(point(0, 0, 0), x, y, x, 1)).toBeUndefined();
    expect(Map4d.createVectorFrustum(point(0, 0, 0), x, y, Vector3d.unitZ(), 0)).toBeUndefined();
  });
});
