/*
 * Checks transforms by what they do to points: inverses must bring images back, products must
 * agree with applying the factors in turn, and constructions must send known points to known
 * places. Seeded random transforms cover the general cases, and small hand-made ones give exact
 * numbers. Several tests pass an input as the result as well, because the methods must read what
 * they need before they overwrite it. Others check that a failed call leaves its result object
 * unchanged.
 */
import { describe, expect, test } from "vitest";
import { Angle } from "#geometry/foundation/Angle.ts";
import { AxisOrder } from "#geometry/foundation/Geometry.ts";
import { Point2d } from "#geometry/foundation/Point2d.ts";
import { Point3d, Vector3d } from "#geometry/foundation/Point3d.ts";
import { Point4d } from "#geometry/foundation/Point4d.ts";
import { Range3d } from "#geometry/foundation/Range3d.ts";
import { type SeededRandom, seededRandom } from "#geometry/testing/seededRandom.ts";
import { Matrix3d } from "./Matrix3d.ts";
import { Transform } from "./Transform.ts";

const point = (x: number, y: number, z: number) => Point3d.create(x, y, z);
/**
 * Scale 0 gives a zero matrix and the origin (1, 2, 3), so every point lands there.
 */
const singular = () => Transform.createScaleAboutPoint(point(1, 2, 3), 0);

function randomPoint(random: SeededRandom): Point3d {
  return point(random.signed(), random.signed(), random.signed());
}

function randomTransform(random: SeededRandom): Transform {
  // A z of at least 0.1 keeps the axis from being zero, so it has a direction to turn about.
  const axis = Vector3d.create(random.between(-1, 1), random.between(-1, 1), random.between(0.1, 1));
  const rotation = Matrix3d.createRotationAroundVector(axis, Angle.createRadians(random.between(-3, 3)));
  // Scaling the columns of a rotation keeps them perpendicular, so the matrix has an inverse as
  // long as no factor is zero.
  const matrix = rotation?.scaleColumns(random.signed(0.1, 10), random.signed(0.1, 10), random.signed(0.1, 10));
  return Transform.createOriginAndMatrix(randomPoint(random), matrix);
}

describe("images", () => {
  test("come back through the inverse, near the origin and far from it", () => {
    const random = seededRandom(1);
    for (let i = 0; i < 300; i++) {
      const transform = randomTransform(random);
      const start = randomPoint(random);
      const image = transform.multiplyPoint3d(start);
      // Rounding errors grow with the coordinates that are added and subtracted, and the inverse
      // may magnify them; hence a tolerance relative to those sizes and not a fixed one.
      const tolerance = 1e-14 * (start.magnitude() + 100 * image.magnitude() + 100 * transform.origin.magnitude());
      expect(transform.multiplyInversePoint3d(image)?.distance(start)).toBeLessThan(tolerance);
      expect(transform.inverse()?.multiplyPoint3d(image).distance(start)).toBeLessThan(tolerance);
      // With weight 2 the result is M(2p) + 2o, twice the plain image, so dividing by the weight
      // must give that image again.
      const weighted = transform.multiplyXYZW(2 * start.x, 2 * start.y, 2 * start.z, 2);
      expect(weighted.realPoint()?.distance(image)).toBeLessThan(tolerance);
      expect(transform.multiplyInversePoint4d(weighted)?.realPoint()?.distance(start)).toBeLessThan(tolerance);
      const [x, y, z] = [0, 1, 2].map((k) => transform.multiplyComponentXYZ(k, start.x, start.y, start.z));
      expect(point(x, y, z).distance(image)).toBeLessThan(tolerance);
    }
  });

  test("of a product are those of its factors in turn, whichever object receives it", () => {
    const random = seededRandom(2);
    for (let i = 0; i < 100; i++) {
      const a = randomTransform(random);
      const b = randomTransform(random);
      const start = randomPoint(random);
      const expected = a.multiplyPoint3d(b.multiplyPoint3d(start));
      const overA = a.clone();
      const overB = b.clone();
      // The second and third products overwrite one of their own factors. They use clones because
      // `a` and `b` are needed again below.
      for (const product of [
        a.multiplyTransformTransform(b),
        overA.multiplyTransformTransform(b, overA),
        a.multiplyTransformTransform(overB, overB),
      ]) {
        const size = expected.magnitude() + 1000 * (start.magnitude() + b.origin.magnitude() + a.origin.magnitude());
        expect(product.multiplyPoint3d(start).distance(expected)).toBeLessThan(1e-14 * size);
      }
      // With a zero origin this is the bare matrix as a transform, against which both mixed
      // products are compared.
      const linear = Transform.createOriginAndMatrix(undefined, b.matrix);
      expect(a.multiplyTransformMatrix3d(b.matrix).isAlmostEqual(a.multiplyTransformTransform(linear))).toBe(true);
      expect(b.matrix.multiplyMatrixTransform(a).toRows()).toEqual(linear.multiplyTransformTransform(a).toRows());
    }
  });

  test("of a plane's coefficients keep points on it", () => {
    const transform = randomTransform(seededRandom(3));
    const start = point(1, 2, 3);
    const image = transform.multiplyPoint3d(start);
    const plane = Point4d.create(0.5, 2, -1, 0);
    // While w is 0 the altitude is just the normal's dot product with the image; its negative as w
    // puts the image on the plane.
    plane.w = -plane.altitudeXYZ(image.x, image.y, image.z);
    // From n · (M p + o) + w = (Mᵀ n) · p + (n · o + w), the pulled-back plane must contain the
    // start point.
    const pulledBack = transform.multiplyTransposeXYZW(plane.x, plane.y, plane.z, plane.w);
    expect(pulledBack.altitudeXYZ(start.x, start.y, start.z) / plane.w).toBeCloseTo(0, 12);
  });

  test("of arrays reuse the given points, and may replace their inputs", () => {
    const transform = Transform.createTranslationXYZ(1, 2, 3);
    const points = [point(0, 0, 0), point(1, 1, 1)];
    const [kept] = [point(9, 9, 9)];
    // The result array starts one point short: its first point is reused and a second is added.
    const grown = transform.multiplyPoint3dArray(points, [kept]);
    expect(grown[0]).toBe(kept);
    expect(grown.map((p) => p.toArray())).toEqual([
      [1, 2, 3],
      [2, 3, 4],
    ]);
    expect(transform.multiplyInversePoint3dArray(grown, grown)).toEqual(points);
    // The result is cut to the length of the input, so `grown` is emptied here.
    expect(transform.multiplyPoint3dArray([], grown)).toEqual([]);
    const turned = Transform.createRowValues(0, -1, 5, 10, 1, 0, 5, 20, 5, 5, 5, 30);
    // The z column and the third row play no part: x = 0 · 1 - 1 · 2 + 10 = 8 and y = 1 · 1 + 0 ·
    // 2 + 20 = 21.
    expect(turned.multiplyPoint2dArray([Point2d.create(1, 2)])[0]).toMatchObject({ x: 8, y: 21 });
  });

  test("of a box hold all its corners", () => {
    const turn = Matrix3d.createRotationAroundVector(Vector3d.unitZ(), Angle.createDegrees(45));
    const transform = Transform.createOriginAndMatrix(undefined, turn);
    const box = Range3d.create(point(0, 0, 0), point(1, 1, 1));
    // The box is also the result, so its corners must be read before it is set to null.
    const image = transform.multiplyRange(box, box);
    expect(image).toBe(box);
    expect(image.low.isAlmostEqualXYZ(-Math.SQRT1_2, 0, 0)).toBe(true);
    // The corner (1, 1) turns to (0, √2), and (1, 0) and (0, 1) to x = ±√½.
    expect(image.high.isAlmostEqualXYZ(Math.SQRT1_2, Math.SQRT2, 1)).toBe(true);
    expect(transform.multiplyRange(Range3d.createNull()).isNull).toBe(true);
  });
});

test("a singular transform has no inverse images and leaves what it was given", () => {
  const transform = singular();
  const points = [point(4, 5, 6)];
  // One point more than the input, so a length still at 2 shows that the array wasn't trimmed
  // before the inverse failed.
  const result = [point(7, 8, 9), point(7, 8, 9)];
  expect(transform.multiplyPoint3d(points[0]).toArray()).toEqual([1, 2, 3]);
  expect(transform.inverse()).toBeUndefined();
  expect(transform.multiplyInversePoint3d(points[0])).toBeUndefined();
  expect(transform.multiplyInversePoint3dArray(points, result)).toBeUndefined();
  expect(result).toHaveLength(2);
  expect(transform.multiplyInversePoint3dArrayInPlace(points)).toBe(false);
  expect(points[0].toArray()).toEqual([4, 5, 6]);
});

describe("constructions", () => {
  const matrix = Matrix3d.createRowValues(1, 2, 3, 0, 4, 5, 1, 0, 6);
  const a = point(1, -2, 3);
  const b = point(10, 20, 30);

  // Each row gives a transform, a start point and its expected image. The sweep, for example,
  // moves (10, 20, 30) by -27 times (1, 0, 1) to reach the plane z = 3, at (-17, 20, 3). A zero
  // vector leaves the axes unturned, so b only shifts by a.
  test.each([
    ["a fixed point", Transform.createFixedPointAndMatrix(a, matrix), a, a],
    ["no fixed point", Transform.createFixedPointAndMatrix(undefined, matrix), point(0, 0, 0), point(0, 0, 0)],
    ["pickup and putdown", Transform.createMatrixPickupPutdown(matrix, a, b), a, b],
    ["a scale", Transform.createScaleAboutPoint(a, 2), point(2, -2, 3), point(3, -2, 3)],
    [
      "a slanted sweep",
      Transform.createFlattenAlongVectorToPlane(point(1, 0, 1), a, point(0, 0, 2)),
      b,
      point(-17, 20, 3),
    ],
    ["a frame", Transform.createRigidFromOriginAndVector(a, point(0, 0, 9)), point(0, 0, 1), point(1, -2, 4)],
    ["a zero vector", Transform.createRigidFromOriginAndVector(a, point(0, 0, 0)), b, point(11, 18, 33)],
  ])("with %s", (_, transform, start, end) => {
    // An `undefined` transform fails here too, since `undefined` is not less than the tolerance.
    expect(transform?.multiplyPoint3d(start).distance(end)).toBeLessThan(1e-12);
  });

  test("give nothing for what fixes no frame or plane, and leave the result", () => {
    const result = Transform.createTranslationXYZ(1, 2, 3);
    const { unitX, unitZ } = Vector3d;
    // Parallel vectors leave the second axis open, so there is no frame.
    const frame = Transform.createRigidFromOriginAndColumns(b, unitX(), unitX().scale(2), AxisOrder.XYZ, result);
    expect(frame).toBeUndefined();
    expect(result.isAlmostEqual(Transform.createTranslationXYZ(1, 2, 3))).toBe(true);
    // A sweep along X never leaves a plane whose normal is Z, so it can't bring other points into
    // it.
    expect(Transform.createFlattenAlongVectorToPlane(unitX(), a, unitZ())).toBeUndefined();
  });

  test("nobody can spoil the shared identity", () => {
    // Each read of `identity` builds a new object, so these two lines change objects that nobody
    // else holds.
    Transform.identity.origin.set(1, 2, 3);
    Transform.identity.matrix.setAt(0, 0, 5);
    expect(Transform.identity.isIdentity).toBe(true);
  });
});

describe("JSON", () => {
  const translation = [1, 0, 0, 5, 0, 1, 0, 6, 0, 0, 1, 7];
  const rows = [translation.slice(0, 4), translation.slice(4, 8), translation.slice(8)];

  // Surplus numbers or a full fourth row are ignored, but one short row or NaN rejects the whole
  // input. A transform itself is read through its `origin` and `matrix` members.
  test.each([
    ["rows", rows, true],
    ["a fourth row", [...rows, [0, 0, 0, 1]], true],
    ["a short fourth row", [...rows, [0, 0]], false],
    ["a number that is none", [rows[0], rows[1], [0, 0, 1, Number.NaN]], false],
    ["twelve numbers", translation, true],
    ["thirteen numbers", [...translation, 1], true],
    ["eleven numbers", translation.slice(1), false],
    ["origin and matrix", { origin: [5, 6, 7], matrix: [1, 0, 0, 0, 1, 0, 0, 0, 1] }, true],
    ["origin alone", { origin: [5, 6, 7] }, false],
    ["another transform", Transform.createTranslationXYZ(5, 6, 7), true],
    ["nothing", undefined, false],
    ["text", "text", false],
  ])("%s", (_, json, isRead) => {
    // Rejected input must give the identity, not an error or a partly filled transform.
    const expected = isRead ? Transform.createTranslationXYZ(5, 6, 7) : Transform.createIdentity();
    expect(Transform.fromJSON(json).toRows()).toEqual(expected.toRows());
  });

  test("comes back exactly", () => {
    const transform = randomTransform(seededRandom(4));
    // JSON writes enough digits to restore each finite double, so the comparison needs no
    // tolerance.
    expect(Transform.fromJSON(JSON.parse(JSON.stringify(transform))).toRows()).toEqual(transform.toRows());
  });
});
