/*
 * Checks Matrix4d against results reached another way: sums written out over rows, the inverse of
 * a Transform, or small numbers worked by hand. Seeded generators make the random cases repeat
 * from run to run. Many tests also pass an input as the result, because the methods promise either
 * to cope with that or to leave the input as it was. Entries are set through _coffs and read back
 * as rows, so a fault in the row order would show in both.
 */
import { describe, expect, test } from "vitest";
import { Point3d } from "#geometry/foundation/Point3d.ts";
import { Point4d } from "#geometry/foundation/Point4d.ts";
import { type SeededRandom, seededRandom } from "#geometry/testing/seededRandom.ts";
import { Matrix4d } from "./Matrix4d.ts";
import { Transform } from "./Transform.ts";

const point = (x: number, y: number, z: number) => Point3d.create(x, y, z);
const fromRows = (rows: number[][]) => {
  const matrix = new Matrix4d();
  // Replaces the sixteen entries inside the existing array, since the field is readonly. The rows
  // must hold sixteen numbers together, or the array would change its length.
  matrix._coffs.splice(0, 16, ...rows.flat());
  return matrix;
};
/**
 * Rows 1 2 3 4, 5 6 7 8, 9 10 11 12 and 13 14 15 16. They rise by equal steps, so they are
 * dependent and the matrix has no inverse.
 */
const counted = () => fromRows([0, 4, 8, 12].map((start) => [1, 2, 3, 4].map((k) => start + k)));

function randomMatrix(random: SeededRandom): Matrix4d {
  return fromRows(Array.from({ length: 4 }, () => Array.from({ length: 4 }, () => random.between(-1, 1))));
}

/** Multiplies the rows by random factors of any size, which no property of a matrix should depend on. */
function scaleRows(random: SeededRandom, matrix: Matrix4d): Matrix4d {
  // Changes the given matrix itself; the return value is there for chaining.
  matrix.scaleRowsInPlace(random.signed(), random.signed(), random.signed(), random.signed());
  return matrix;
}

describe("products", () => {
  const rows = (matrix: Matrix4d, isTransposed: boolean) => {
    const entries = matrix.rowArrays();
    return isTransposed ? entries.map((_, i) => entries.map((row) => row[i])) : entries;
  };
  test.each([
    ["multiplyMatrixMatrix", false, false],
    ["multiplyMatrixMatrixTranspose", false, true],
    ["multiplyMatrixTransposeMatrix", true, false],
  ] as const)("%s agrees with sums over rows and columns, and spares its factors", (name, transposeA, transposeB) => {
    const random = seededRandom(1);
    const a = randomMatrix(random);
    const b = randomMatrix(random);
    const rowsB = rows(b, transposeB);
    // Entry (row, column) sums row[k] times rowsB[k][column], with any transposing already done on
    // the plain arrays.
    const expected = rows(a, transposeA).map((row) =>
      rowsB.map((_, column) => row.reduce((sum, value, k) => sum + value * rowsB[k][column], 0)),
    );
    const result = new Matrix4d();
    expect(a[name](b, result)).toBe(result);
    const before = [a.rowArrays(), b.rowArrays()];
    // A factor passed as the result must come back untouched, with the product in a new matrix;
    // hence the copies taken before and compared after.
    for (const product of [result, a[name](b, a), a[name](b, b)]) {
      for (let i = 0; i < 16; i++) expect(product._coffs[i]).toBeCloseTo(expected.flat()[i], 14);
    }
    expect([a.rowArrays(), b.rowArrays()]).toEqual(before);
  });

  test("of single rows and columns", () => {
    const a = counted();
    const b = Matrix4d.createRowValues(...([2, 3, 5, 7, 1, 1, 1, 1, 0, 0, 0, 1, 9, 8, 7, 6] as const));
    // Index 6 is 4 * 1 + 2, row 1 and column 2. Here that is 5 * 5 + 6 * 1 + 7 * 0 + 8 * 7 = 87,
    // and whole numbers allow an exact comparison.
    expect(a.rowDotColumn(1, b, 2)).toBe(a.multiplyMatrixMatrix(b)._coffs[6]);
    expect(a.rowDotRow(1, b, 2)).toBe(a.multiplyMatrixMatrixTranspose(b)._coffs[6]);
    expect(a.columnDotColumn(1, b, 2)).toBe(a.multiplyMatrixTransposeMatrix(b)._coffs[6]);
    // No method multiplies two transposes, so the first one is made as a matrix.
    expect(a.columnDotRow(1, b, 2)).toBe(a.cloneTransposed().multiplyMatrixMatrixTranspose(b)._coffs[6]);
  });
});

describe("the inverse", () => {
  test("undoes the matrix, whatever the size of its rows", () => {
    const random = seededRandom(2);
    for (let i = 0; i < 500; i++) {
      const matrix = scaleRows(random, randomMatrix(random));
      const inverse = matrix.createInverse();
      // The inverse stands on the left so that the row factors cancel within each sum. The other
      // order would magnify rounding errors by the ratio of two row factors.
      expect(inverse?.multiplyMatrixMatrix(matrix).isIdentity(1e-9)).toBe(true);
      // Comes last, because it overwrites the matrix with its own inverse.
      expect(matrix.createInverse(matrix)?.rowArrays()).toEqual(inverse?.rowArrays());
    }
  });

  test("of an affine matrix is affine", () => {
    const random = seededRandom(3);
    for (let i = 0; i < 100; i++) {
      const origin = point(random.signed(), random.signed(), random.signed());
      const [x, y, z] = Array.from({ length: 3 }, () => point(random.next(), random.next(), random.next()));
      const matrix = new Matrix4d();
      matrix.setOriginAndVectors(origin, x, y, z);
      const expected = Transform.createOriginAndMatrixColumns(origin, x, y, z).inverse();
      // asTransform demands a last row of exactly 0 0 0 1, so this also fails when rounding has
      // touched that row.
      expect(expected && matrix.createInverse()?.asTransform?.isAlmostEqual(expected)).toBe(true);
    }
  });

  test("does not exist for dependent rows, whatever their size", () => {
    const random = seededRandom(4);
    for (let i = 0; i < 500; i++) {
      const matrix = randomMatrix(random);
      const row = random.integer(0, 3);
      // The cleared row is rebuilt below from multiples of other rows, which makes it dependent on
      // them.
      matrix._coffs.fill(0, 4 * row, 4 * row + 4);
      // At least one other row, up to all three
      for (let other = 1; other <= random.integer(1, 3); other++) {
        // The remainder wraps round and never meets the row itself: row 2 takes 3, then 0, then 1.
        matrix.rowOperation((row + other) % 4, row, 0, random.signed(0.1, 10));
      }
      const before = scaleRows(random, matrix).rowArrays();
      // The matrix is its own output here, so a failed inversion that wrote early would destroy
      // it.
      expect(matrix.createInverse(matrix)).toBeUndefined();
      expect(matrix.rowArrays()).toEqual(before);
    }
    expect(scaleRows(random, counted()).createInverse()).toBeUndefined();
    expect(new Matrix4d().createInverse()).toBeUndefined();
    expect(Matrix4d.createTranslationAndScaleXYZ(1, 2, 3, 1, 0, 1).createInverse()).toBeUndefined();
    expect(Matrix4d.createTranslationAndScaleXYZ(1, 2, 3, 1, Number.NaN, 1).createInverse()).toBeUndefined();
  });
});

describe("images", () => {
  test("keep points on a plane that goes with the transpose", () => {
    const random = seededRandom(5);
    const matrix = randomMatrix(random);
    const source = Point4d.create(1, 2, 3, 0.5);
    const plane = Point4d.create(0.3, -2, 1, 4);
    // The plane's product with M p equals the product of Mᵀ plane with p, so one number checks
    // both methods.
    const altitude = matrix.multiplyPoint4d(source).dotProduct(plane);
    expect(matrix.multiplyTransposePoint4d(plane).dotProduct(source)).toBeCloseTo(altitude, 13);
    // In place
    matrix.multiplyTransposePoint4d(plane, plane);
    expect(plane.dotProduct(source)).toBeCloseTo(altitude, 13);
  });

  test("of packed points leave an incomplete one alone", () => {
    const matrix = counted();
    // Two whole points, then 9 and 10, which are too few for a third.
    const packed = Float64Array.of(1, 2, 3, 4, 5, 6, 7, 8, 9, 10);
    matrix.multiplyBlockedFloat64ArrayInPlace(packed);
    const images = [matrix.multiplyXYZW(1, 2, 3, 4), matrix.multiplyPoint3d(point(5, 6, 7), 8)];
    expect([...packed]).toEqual([...images.flatMap((image) => image.toJSON()), 9, 10]);
  });

  test.each([
    ["a point before the eye", [0, 0, 1, 0], point(1, 2, 4), [0.25, 0.5, 1]],
    ["a point beside the eye stays undivided", [0, 0, 1, 0], point(1, 2, 0), [1, 2, 0]],
    ["a weight that rounding left over", [0, 0, 1e-20, 0], point(1, 2, 4), [1, 2, 4]],
    ["the eye itself", [0, 0, Number.MIN_VALUE, 0], point(0, 0, 0), [0, 0, 0]],
  ])("are divided by their weight if that is safe: %s", (_, [x, y, z, w], source, expected) => {
    // The first three rows keep the point, so the last row alone sets the weight: 0 0 1 0 gives
    // (1, 2, 4) the weight 4 and the image (0.25, 0.5, 1).
    const matrix = Matrix4d.createRowValues(1, 0, 0, 0, 0, 1, 0, 0, 0, 0, 1, 0, x, y, z, w);
    expect(matrix.multiplyPoint3dQuietNormalize(source).toArray()).toEqual(expected);
    // The array method overwrites its points, so it gets a copy.
    const points = [source.clone()];
    matrix.multiplyPoint3dArrayQuietNormalize(points);
    expect(points[0].toArray()).toEqual(expected);
  });
});

test("a box goes onto another, mirrored if need be, but not from a flat one", () => {
  // The scales are 1/2, 1/4 and -3/8, the last one mirroring z, and the low corner moves to (1, 1,
  // 1).
  const map = Matrix4d.createBoxToBox(point(0, 0, 0), point(2, 4, 8), point(1, 1, 1), point(2, 2, -2));
  expect(map?.multiplyPoint3dQuietNormalize(point(2, 4, 8)).toArray()).toEqual([2, 2, -2]);
  expect(map?.multiplyPoint3dQuietNormalize(point(0, 2, 0)).toArray()).toEqual([1, 1.5, 1]);
  const kept = Matrix4d.createIdentity();
  expect(Matrix4d.createBoxToBox(point(0, 0, 0), point(2, 4, 0), point(0, 0, 0), point(1, 1, 1), kept)).toBe(undefined);
  expect(kept.isIdentity(0)).toBe(true);
});

test.each([
  [1e-11, undefined, true],
  [1e-9, undefined, false],
  [1e-9, 1e-8, true],
  [1e-300, 0, false],
])("%d beside the identity within %s: %s", (error, tolerance, expected) => {
  // Disturbs one entry at a time, so that a check that skipped an entry would be noticed.
  for (let i = 0; i < 16; i++) {
    const matrix = Matrix4d.createIdentity();
    matrix._coffs[i] += error;
    // An error far below the last digit of 1 is none.
    expect(matrix.isIdentity(tolerance)).toBe(expected || matrix._coffs[i] === 1);
  }
});

test("a transform comes back, a perspective is none", () => {
  const transform = Transform.createRowValues(1, 2, 3, 4, 5, 6, 7, 8, 9, 10, 11, 12);
  const matrix = Matrix4d.createTransform(transform);
  expect(matrix.asTransform?.toRows()).toEqual(transform.toRows());
  // Adds 1e-12 times row 9 10 11 12 to the last row: far below the tolerance of isIdentity, yet
  // enough to count as perspective.
  matrix.rowOperation(2, 3, 0, 1e-12);
  expect(matrix.hasPerspective).toBe(true);
  expect(matrix.asTransform).toBeUndefined();
});

test("sums of products grow entry by entry", () => {
  const sums = Matrix4d.createZero();
  sums.addMomentsInPlace(1, 2, 3, 4);
  sums.addScaledOuterProductInPlace(Point4d.create(1, 2, 3, 4), Point4d.create(5, 6, 7, 8), 2);
  // The first entry is 1 * 1 from the moments plus 2 * 1 * 5 from the outer product, 11 in all.
  expect(sums.rowArrays()).toEqual([1, 2, 3, 4].map((u) => [1, 2, 3, 4].map((v) => u * v + 2 * u * (v + 4))));
  expect(sums.plusScaled(sums, -1, sums).rowArrays()).toEqual(Matrix4d.createZero().rowArrays());
});

test("a row operation with scale 0 spreads no infinities", () => {
  const matrix = counted();
  matrix._coffs[0] = Number.POSITIVE_INFINITY;
  // Without the early return, 0 times infinity would put NaN into row 1.
  matrix.rowOperation(0, 1, 0, 0);
  // Starts at column 2, past the infinite entry: 7 + 10 * 3 = 37 and 8 + 10 * 4 = 48.
  matrix.rowOperation(0, 1, 2, 10);
  expect(matrix.rowArrays()[1]).toEqual([5, 6, 37, 48]);
});
