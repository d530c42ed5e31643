import { describe, expect, test } from "vitest";
import { Angle } from "#geometry/foundation/Angle.ts";
import { AxisIndex, AxisOrder } from "#geometry/foundation/Geometry.ts";
import { Vector3d } from "#geometry/foundation/Point3d.ts";
import { Point4d } from "#geometry/foundation/Point4d.ts";
import { type SeededRandom, seededRandom } from "#geometry/testing/seededRandom.ts";
import { Matrix3d } from "./Matrix3d.ts";
import { InverseMatrixState } from "./Matrix3dBase.ts";

const { unknown, inverseStored, singular } = InverseMatrixState;
const rows = (...entries: number[]) => Matrix3d.createCapture(entries);
const vector = (x: number, y: number, z: number) => Vector3d.create(x, y, z);

function randomVector(random: SeededRandom, smallest?: number, largest?: number): Vector3d {
  return vector(random.signed(smallest, largest), random.signed(smallest, largest), random.signed(smallest, largest));
}

function randomRotation(random: SeededRandom): Matrix3d {
  const angle = Angle.createRadians(random.between(-Math.PI, Math.PI));
  return Matrix3d.createRotationAroundVector(randomVector(random, 0.1, 1), angle) ?? Matrix3d.identity;
}

/** A matrix of any size whose solves lose few digits. */
function randomMatrix(random: SeededRandom): Matrix3d {
  const size = Math.abs(random.signed());
  const scale = Matrix3d.createScale(random.signed(0.1, 1), random.signed(0.1, 1), random.signed(0.1, 1));
  const product = randomRotation(random).multiplyMatrixMatrix(scale).multiplyMatrixMatrix(randomRotation(random));
  return rows(...product.coffs.map((entry) => entry * size));
}

/** Compares entries relative to the size of the matrices. */
function expectSame(actual: Matrix3d | undefined, expected: Matrix3d, tolerance: number = 1e-12): void {
  if (!actual) throw new Error("no matrix");
  const size = expected.maxAbs() || 1;
  for (let i = 0; i < 9; i++) {
    if (!(Math.abs(actual.coffs[i] - expected.coffs[i]) <= tolerance * size)) {
      expect(actual.toJSON()).toEqual(expected.toJSON());
    }
  }
}

/** The kept inverse must belong to the entries. */
function expectInverseFits(matrix: Matrix3d): void {
  const { inverseCoffs } = matrix;
  if (inverseCoffs) {
    const product = rows(...matrix.coffs).multiplyMatrixMatrix(rows(...inverseCoffs));
    expectSame(product, Matrix3d.identity, 1e-10);
  }
}

describe("inverse", () => {
  test("undoes the matrix at every size", () => {
    const random = seededRandom(1);
    for (let i = 0; i < 500; i++) {
      const matrix = randomMatrix(random);
      const inverse = matrix.inverse();
      expectSame(inverse && matrix.multiplyMatrixMatrix(inverse), Matrix3d.identity);
      const point = randomVector(random);
      const back = matrix.multiplyInverse(matrix.multiplyVector(point));
      expect(back?.distance(point)).toBeLessThan(1e-12 * point.magnitude());
      const acrossBack = matrix.multiplyInverseTranspose(matrix.multiplyTransposeVector(point));
      expect(acrossBack?.distance(point)).toBeLessThan(1e-12 * point.magnitude());
      const overwritten = matrix.clone();
      expectSame(overwritten.inverse(overwritten), inverse ?? matrix);
      expectInverseFits(overwritten);
    }
  });

  test.each([
    ["zeros", rows(0, 0, 0, 0, 0, 0, 0, 0, 0)],
    ["equal rows", rows(1, 2, 3, 1, 2, 3, 7, 8, 10)],
    ["dependent rows whose determinant is only rounding noise", rows(0.1, 0.2, 0.3, 0.4, 0.5, 0.6, 0.7, 0.8, 0.9)],
    ["the same, large", rows(1e7, 2e7, 3e7, 4e7, 5e7, 6e7, 7e7, 8e7, 9e7)],
    ["NaN", rows(Number.NaN, 0, 0, 0, 1, 0, 0, 0, 1)],
    ["overflow", rows(1e200, 0, 0, 0, 1e200, 0, 0, 0, 1e200)],
  ])("none for %s", (_, matrix) => {
    const untouched = rows(1, 2, 3, 4, 5, 6, 7, 8, 9);
    expect(matrix.isSingular()).toBe(true);
    expect(matrix.inverseState).toBe(singular);
    expect(matrix.inverse(untouched)).toBeUndefined();
    expect(matrix.multiplyInverse(vector(1, 2, 3))).toBeUndefined();
    expect(Matrix3d.identity.multiplyMatrixMatrixInverse(matrix, untouched)).toBeUndefined();
    expect(untouched.toJSON()).toEqual([
      [1, 2, 3],
      [4, 5, 6],
      [7, 8, 9],
    ]);
  });

  test("a flat but honest scale is not singular", () => {
    const matrix = rows(1e8, 0, 0, 0, 1, 0, 0, 0, 1e-8);
    expect(matrix.multiplyInverse(vector(1e8, 1, 1e-8))?.toArray()).toEqual([1, 1, 1]);
  });

  test("is forgotten when an entry changes", () => {
    const changes: ((matrix: Matrix3d) => void)[] = [
      (matrix) => matrix.setAt(1, 1, 7),
      (matrix) => matrix.setColumn(1, vector(1, 2, 0)),
      (matrix) => matrix.setRow(4, vector(1, 2, 0)),
      (matrix) => matrix.applyGivensRowOp(0, 1, 0.6, 0.8),
      (matrix) => matrix.applyGivensColumnOp(0, 1, 0.6, 0.8),
      (matrix) => matrix.addScaledOuterProductInPlace(vector(1, 2, 3), vector(3, 1, 0), 2),
      (matrix) => matrix.indexedColumnCrossProductInPlace(0, 1, 2),
      (matrix) => matrix.setFromJSON([1, 2, 3, 4]),
    ];
    for (const change of changes) {
      const matrix = Matrix3d.createScale(2, 4, 5);
      change(matrix);
      expect(matrix.inverseState, String(change)).toBe(unknown);
      expect(matrix.inverseCoffs).toBeUndefined();
    }
  });
});

describe("products", () => {
  test("agree with products of vectors, carry the inverse along, and may overwrite an operand", () => {
    const random = seededRandom(2);
    const kinds = [randomRotation, randomMatrix, () => Matrix3d.createScale(2, 0, 1)];
    const products = {
      multiplyMatrixMatrix: (a: Matrix3d, b: Matrix3d, v: Vector3d) => a.multiplyVector(b.multiplyVector(v)),
      multiplyMatrixMatrixTranspose: (a: Matrix3d, b: Matrix3d, v: Vector3d) =>
        a.multiplyVector(b.multiplyTransposeVector(v)),
      multiplyMatrixTransposeMatrix: (a: Matrix3d, b: Matrix3d, v: Vector3d) =>
        a.multiplyTransposeVector(b.multiplyVector(v)),
      multiplyMatrixMatrixInverse: (a: Matrix3d, b: Matrix3d, v: Vector3d) => {
        const solved = b.multiplyInverse(v);
        return solved && a.multiplyVector(solved);
      },
      multiplyMatrixInverseMatrix: (a: Matrix3d, b: Matrix3d, v: Vector3d) => a.multiplyInverse(b.multiplyVector(v)),
    };
    for (const [name, slow] of Object.entries(products)) {
      const multiply = name as keyof typeof products;
      for (const makeA of kinds) {
        for (const makeB of kinds) {
          const a = makeA(random);
          const b = makeB(random);
          const v = vector(1, -2, 3);
          const expected = slow(a.clone(), b.clone(), v);
          const overA = a.clone();
          const overB = b.clone();
          const actual = [a.clone()[multiply](b.clone()), overA[multiply](b.clone(), overA), a[multiply](overB, overB)];
          for (const product of actual) {
            expect(product === undefined, name).toBe(expected === undefined);
            if (!product || !expected) continue;
            const size = product.maxAbs() * 10;
            expect(product.multiplyVector(v).distance(expected), name).toBeLessThanOrEqual(1e-11 * size);
            expectInverseFits(product);
          }
        }
      }
    }
  });

  test("know what is known about the inverse", () => {
    const rotation = Matrix3d.create90DegreeRotationAroundAxis(1);
    expect(rotation.multiplyMatrixMatrix(rotation).inverseState).toBe(inverseStored);
    expect(rotation.multiplyMatrixMatrix(Matrix3d.createScale(1, 0, 1)).inverseState).toBe(singular);
    expect(rotation.multiplyMatrixMatrix(rows(1, 2, 3, 4, 5, 6, 7, 8, 10)).inverseState).toBe(unknown);
    expect(rotation.transpose().inverseState).toBe(inverseStored);
  });

  test("scaling keeps a stored inverse right", () => {
    const matrix = randomRotation(seededRandom(3));
    matrix.scaleColumnsInPlace(2, 3, 4);
    matrix.scaleRowsInPlace(5, -1, 0.5);
    matrix.transposeInPlace();
    expect(matrix.inverseState).toBe(inverseStored);
    expectInverseFits(matrix);
    matrix.scaleColumnsInPlace(1, 0, 1);
    expect(matrix.inverseState).toBe(singular);
  });

  test("normalizing refuses a zero column and reports the lengths", () => {
    const matrix = rows(3, 0, 1, 0, 0, 0, 4, 0, 0);
    const lengths = Vector3d.createZero();
    expect(matrix.normalizeColumnsInPlace(lengths)).toBe(false);
    expect(lengths.toArray()).toEqual([5, 0, 1]);
    expect(matrix.at(0, 0)).toBe(3);
    matrix.setColumn(1, vector(0, 2, 0));
    expect(matrix.normalizeColumnsInPlace()).toBe(true);
    expect(matrix.columnX().distance(vector(0.6, 0, 0.8))).toBeLessThan(1e-15);
  });
});

describe("rotations", () => {
  test("turn by an angle and back, keep lengths and leave the axis", () => {
    const random = seededRandom(4);
    for (let i = 0; i < 200; i++) {
      const axis = randomVector(random);
      const radians = random.between(-10, 10);
      const there = Matrix3d.createRotationAroundVector(axis, Angle.createRadians(radians));
      const back = Matrix3d.createRotationAroundVector(axis, Angle.createRadians(-radians));
      if (!there || !back) throw new Error(`no rotation about ${axis.toArray()}`);
      expectSame(there.multiplyMatrixMatrix(back), Matrix3d.identity, 1e-14);
      expectSame(there.multiplyMatrixTransposeMatrix(there), Matrix3d.identity, 1e-14);
      expect(there.multiplyVector(axis).distance(axis)).toBeLessThan(1e-14 * axis.magnitude());
      expect(there.determinant()).toBeCloseTo(1, 12);
    }
    expect(Matrix3d.createRotationAroundVector(vector(0, 0, 0), Angle.createDegrees(5))).toBeUndefined();
  });

  test.each([
    [AxisIndex.X, [0, 1, 0], [0, 0, 1]],
    [AxisIndex.Y, [0, 0, 1], [1, 0, 0]],
    [AxisIndex.Z, [1, 0, 0], [0, 1, 0]],
  ])("by 90 degrees about axis %i", (axis, [x, y, z], expected) => {
    const turned = Matrix3d.createRotationAroundAxisIndex(axis, Angle.createDegrees(90)).multiplyXYZ(x, y, z);
    expect(turned.distance(vector(expected[0], expected[1], expected[2]))).toBeLessThan(1e-15);
    const exact = Matrix3d.create90DegreeRotationAroundAxis(axis - 3);
    expect(exact.multiplyXYZ(x, y, z).isExactEqual(vector(expected[0], expected[1], expected[2]))).toBe(true);
    expectInverseFits(exact);
  });

  test("between two vectors of any length, whole or in part", () => {
    const random = seededRandom(5);
    for (let i = 0; i < 200; i++) {
      const a = randomVector(random, 1e-5);
      const b = i % 4 === 0 ? a.scale(-random.between(1, 10)) : randomVector(random, 1e-5);
      const whole = Matrix3d.createRotationVectorToVector(a, b);
      const third = Matrix3d.createPartialRotationVectorToVector(a, 1 / 3, b);
      const turned = whole?.multiplyVector(a).scaleToLength(b.magnitude());
      expect(turned?.distance(b)).toBeLessThan(1e-9 * b.magnitude());
      expectSame(third?.multiplyMatrixMatrix(third).multiplyMatrixMatrix(third), whole ?? Matrix3d.identity, 1e-9);
    }
    expect(Matrix3d.createRotationVectorToVector(vector(1, 0, 0), vector(2, 0, 0))?.isIdentity).toBe(true);
    expect(Matrix3d.createRotationVectorToVector(vector(1, 0, 0), vector(0, 0, 0))).toBeUndefined();
  });

  test("to a quaternion and back, and to an axis with an angle and back", () => {
    const random = seededRandom(6);
    const halfTurns = [vector(1, 0, 0), vector(0, 1, 0), vector(0, 0, 1), vector(1, -1, 1e-9)];
    for (let i = 0; i < 500; i++) {
      const halfTurn = Matrix3d.createRotationAroundVector(halfTurns[i % 4], Angle.createDegrees(180));
      const rotation = i < 4 && halfTurn ? halfTurn : randomRotation(random);
      expectSame(Matrix3d.createFromQuaternion(rotation.toQuaternion()), rotation, 1e-14);
      const { axis, angle, ok } = rotation.getAxisAndAngleOfRotation();
      expect(ok).toBe(true);
      expectSame(Matrix3d.createRotationAroundVector(axis, angle), rotation, 1e-14);
    }
    expect(Matrix3d.createScale(1, 1, -1).getAxisAndAngleOfRotation().ok).toBe(false);
    expect(Matrix3d.identity.getAxisAndAngleOfRotation()).toMatchObject({ ok: true, axis: { x: 0, y: 0, z: 1 } });
  });

  test("a quaternion stands for the turn the other way, at any length", () => {
    const quarter = Math.SQRT1_2;
    for (const size of [1, 1e-3, -40]) {
      const matrix = Matrix3d.createFromQuaternion(Point4d.create(0, 0, size * quarter, size * quarter));
      expect(matrix.multiplyXYZ(1, 0, 0).distance(vector(0, -1, 0))).toBeLessThan(1e-15);
    }
    expect(Matrix3d.createFromQuaternion(Point4d.createZero()).isIdentity).toBe(true);
  });
});

describe("frames", () => {
  const orders = { ...AxisOrder };

  test.each(Object.entries(orders))("%s from two vectors", (name, order) => {
    const random = seededRandom(7);
    const letters = [...name].map((letter) => "XYZ".indexOf(letter));
    const isRightHanded = ["XYZ", "YZX", "ZXY"].includes(name);
    for (let i = 0; i < 100; i++) {
      const a = randomVector(random);
      // Every fourth nearly parallel to the first.
      const b = i % 4 === 0 ? a.plusScaled(randomVector(random, 1, 10), 1e-6 * a.magnitude()) : randomVector(random);
      const frame = Matrix3d.createRigidFromColumns(a, b, order);
      if (!frame) throw new Error(`no frame from ${a.toArray()} and ${b.toArray()}`);
      expectSame(frame.multiplyMatrixTransposeMatrix(frame), Matrix3d.identity, 1e-14);
      expect(frame.determinant()).toBeCloseTo(isRightHanded ? 1 : -1, 12);
      expect(frame.getColumn(letters[0]).dotProduct(a)).toBeCloseTo(a.magnitude(), -Math.log10(a.magnitude()) + 10);
      expect(frame.getColumn(letters[1]).dotProduct(b)).toBeGreaterThan(0);
      expect(Math.abs(frame.getColumn(letters[2]).dotProduct(b))).toBeLessThan(1e-9 * b.magnitude());
    }
  });

  test.each([
    ["zero", [0, 0, 0], [1, 0, 0]],
    ["parallel", [1, 0, 0], [2, 0, 0]],
    ["long and parallel, with rounding noise", [1e7, 2e7, 3e7], [3.3e7, 6.6e7, 9.9e7]],
  ])("none from vectors that are %s", (_, [ax, ay, az], [bx, by, bz]) => {
    const result = Matrix3d.createScale(1, 2, 3);
    expect(Matrix3d.createRigidFromColumns(vector(ax, ay, az), vector(bx, by, bz), AxisOrder.XYZ, result)).toBe(
      undefined,
    );
    expect(result.isExactEqual(Matrix3d.createScale(1, 2, 3))).toBe(true);
  });

  test("heads up keeps the second axis level, except close to z", () => {
    expect(Matrix3d.createRigidHeadsUp(vector(0, 0, 1)).isIdentity).toBe(true);
    expect(Matrix3d.createRigidHeadsUp(vector(0, 0, 0)).isIdentity).toBe(true);
    expect(Matrix3d.createRigidHeadsUp(vector(3, 4, 12)).columnX().z).toBeCloseTo(0, 15);
    expect(Matrix3d.createPerpendicularVectorFavorXYPlane(vector(1, 0, 64)).toArray()).toEqual([64, 0, -1]);
    expect(Matrix3d.createPerpendicularVectorFavorXYPlane(vector(1, 0, 63)).isExactEqual(vector(0, 1, 0))).toBe(true);
  });

  test.each([
    [3, 4, 5],
    [1, 2, -8],
    [1e-3, 0, 1],
    [0, 0, 2],
    [0, 0, -2],
    [1e-17, 1e-17, 1],
  ])("view axes towards (%d, %d, %d) have a level x and no y downwards", (x, y, z) => {
    const axes = Matrix3d.createRigidViewAxesZTowardsEye(x, y, z);
    expect(axes.isRigid()).toBe(true);
    expect(axes.dotColumnZ(vector(x, y, z))).toBeCloseTo(Math.hypot(x, y, z), 12);
    expect(axes.at(2, 0)).toBeCloseTo(0, 15);
    expect(axes.at(2, 1)).toBeGreaterThanOrEqual(-1e-15);
    if (Math.hypot(x, y) < 1e-9) expect(axes.at(0, 0)).toBeCloseTo(1, 15);
  });

  test("flattening moves vectors along the sweep into the plane", () => {
    const sweep = vector(1, 2, 3);
    const normal = vector(0, 1, 5);
    const flat = Matrix3d.createFlattenAlongVectorToPlane(sweep, normal);
    const moved = flat?.multiplyXYZ(7, 8, 9);
    expect(moved?.dotProduct(normal)).toBeCloseTo(0, 12);
    expect(moved?.minus(vector(7, 8, 9)).isParallelTo(sweep, true)).toBe(true);
    expect(Matrix3d.createFlattenAlongVectorToPlane(vector(1, 0, 0), vector(0, 0, 1))).toBeUndefined();
  });
});

describe("factors", () => {
  test("a rotation and a signed scale, at every size", () => {
    const random = seededRandom(8);
    for (let i = 0; i < 200; i++) {
      const rotation = randomRotation(random);
      const scale = random.signed();
      const factors = rotation.scaleColumns(scale, scale, scale).factorRigidWithSignedScale();
      expect(factors && factors.scale / scale).toBeCloseTo(1, 12);
      expectSame(factors?.rigidAxes, rotation);
      const uneven = rotation.scaleColumns(scale, 2 * scale, scale);
      expect(uneven.factorRigidWithSignedScale()).toBeUndefined();
    }
    expect(Matrix3d.createScale(2, 2, -2).factorRigidWithSignedScale()?.scale).toBe(-2);
    expect(new Matrix3d().factorRigidWithSignedScale()).toBeUndefined();
  });

  test("a rotation and a skew", () => {
    const matrix = rows(1, 2, 3, 4, 5, 6, 7, 8, 10);
    const rotation = new Matrix3d();
    const skew = new Matrix3d();
    expect(matrix.factorRigidSkew(rotation, skew, AxisOrder.YZX)).toBe(true);
    expect(rotation.isRigid()).toBe(true);
    expectSame(rotation.multiplyMatrixMatrix(skew), matrix);
    expect(rows(1, 2, 0, 1, 2, 0, 0, 0, 1).factorRigidSkew(rotation, skew)).toBe(false);
    expect(rotation.isIdentity).toBe(true);
  });

  test("perpendicular columns, the longest first, at every size", () => {
    const random = seededRandom(9);
    const vd = new Matrix3d();
    const u = new Matrix3d();
    for (let i = 0; i < 300; i++) {
      const matrix = randomMatrix(random);
      expect(matrix.factorPerpendicularColumns(vd, u)).toBe(true);
      expectSame(vd.multiplyMatrixMatrix(u), matrix);
      expectSame(u.multiplyMatrixMatrixTranspose(u), Matrix3d.identity, 1e-13);
      const products = vd.multiplyMatrixTransposeMatrix(vd);
      const [xx, yy, zz] = [products.at(0, 0), products.at(1, 1), products.at(2, 2)];
      expectSame(products, Matrix3d.createScale(xx, yy, zz), 1e-10);
      expect(xx >= yy * (1 - 1e-9) && yy >= zz * (1 - 1e-9)).toBe(true);
    }
    expect(Matrix3d.createScale(1, 2, 3).factorPerpendicularColumns(vd, u)).toBe(true);
    expect(vd.columnX().isAlmostEqual(vector(0, 0, -3))).toBe(true);
    expect(new Matrix3d().factorPerpendicularColumns(vd, u)).toBe(false);
  });

  test("the eigenvectors of a symmetric matrix, at every size and sign", () => {
    const random = seededRandom(10);
    const eigenvectors = new Matrix3d();
    const eigenvalues = Vector3d.createZero();
    for (let i = 0; i < 300; i++) {
      const axes = randomRotation(random);
      const size = random.signed();
      // Every third with a repeated value, every fifth with a zero.
      const values = vector(size, size * (i % 3 === 0 ? 1 : random.between(-1, 1)), i % 5 === 0 ? 0 : size / 3);
      const matrix = axes
        .scaleColumns(values.x, values.y, values.z)
        .multiplyMatrixMatrixTranspose(axes, new Matrix3d());
      expect(matrix.symmetricEigenvectors(eigenvectors, eigenvalues)).toBe(true);
      expect(eigenvectors.isRigid()).toBe(true);
      const rebuilt = eigenvectors
        .scaleColumns(eigenvalues.x, eigenvalues.y, eigenvalues.z)
        .multiplyMatrixMatrixTranspose(eigenvectors);
      expectSame(rebuilt, matrix);
    }
  });

  test.each([
    ["stretched and skewed", rows(2, 1, 0, 0, 3, 1, 0, 0, 4), true],
    ["with a short first column", rows(1e-4, 1, 0, 0, 1, 0, 0, 0, 1), true],
    ["zero", rows(0, 0, 0, 0, 0, 0, 0, 0, 0), false],
    ["with parallel columns", rows(1, 2, 0, 1, 2, 0, 0, 0, 1), false],
  ])("makeRigid of a matrix %s", (_, matrix, expected) => {
    const before = matrix.clone();
    expect(matrix.makeRigid()).toBe(expected);
    expect(matrix.isRigid()).toBe(expected);
    expect(matrix.isExactEqual(before)).toBe(!expected);
  });

  test.each([
    [rows(0, -1, 0, 1, 0, 0, 0, 0, 1), true],
    [rows(1, 0, 0, 0, 0.999999, 0, 0, 0, 1), false],
    [rows(1, 0, 0, 1, 0, 0, 0, 0, 1), false],
    [rows(0, 0, 0, 0, 0, 0, 0, 0, 0), false],
  ])("%j is a signed permutation: %s", (matrix, expected) => {
    expect(matrix.isSignedPermutation).toBe(expected);
  });
});

test("frames that differ by a turn about their z axes", () => {
  const frame = rows(1, 2, 3, 4, 5, 6, 7, 8, 10);
  const turn = Matrix3d.createRotationAroundAxisIndex(AxisIndex.Z, Angle.createDegrees(70));
  expect(frame.isAlmostEqualAllowZRotation(frame.multiplyMatrixMatrix(turn))).toBe(true);
  expect(frame.isAlmostEqualAllowZRotation(turn.multiplyMatrixMatrix(frame))).toBe(false);
  expect(frame.isAlmostEqualAllowZRotation(frame.scaleColumns(1, -1, 1))).toBe(false);
});

test.each([
  [undefined, [0, 0, 0, 0, 0, 0, 0, 0, 0]],
  [{ any: "object" }, [9, 9, 9, 9, 9, 9, 9, 9, 9]],
  [
    [1, 2, 3, 4],
    [1, 2, 0, 3, 4, 0, 0, 0, 1],
  ],
  [
    [1, 2, 3, 4, 5],
    [0, 0, 0, 0, 0, 0, 0, 0, 0],
  ],
  [
    [1, 2, 3, 4, 5, 6, 7, 8, 9],
    [1, 2, 3, 4, 5, 6, 7, 8, 9],
  ],
  [
    [
      [1, 2, 3, 9],
      [4, 5, 6, 9],
      [7, 8, 10, 9],
    ],
    [1, 2, 3, 4, 5, 6, 7, 8, 10],
  ],
  [
    [
      [1, 2, 3],
      [4, "5", 6],
      [7, 8, 10],
    ],
    [0, 0, 0, 0, 0, 0, 0, 0, 0],
  ],
  [rows(1, 2, 3, 4, 5, 6, 7, 8, 10), [1, 2, 3, 4, 5, 6, 7, 8, 10]],
])("reads %j", (json, expected) => {
  const matrix = rows(9, 9, 9, 9, 9, 9, 9, 9, 9);
  matrix.setFromJSON(json);
  expect([...matrix.coffs]).toEqual(expected);
  expect(Matrix3d.fromJSON(JSON.parse(JSON.stringify(matrix))).isExactEqual(matrix)).toBe(true);
});
