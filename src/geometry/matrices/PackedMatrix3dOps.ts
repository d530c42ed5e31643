import { createNineZeros, type MatrixEntries } from "./MatrixEntries.ts";

/** A product of two packed 3x3 matrices, written into `out`, which may be one of the inputs. */
export type PackedMatrix3dProduct = (a: MatrixEntries, b: MatrixEntries, out: MatrixEntries) => void;

/** a b */
function multiplyMatrixMatrix(a: MatrixEntries, b: MatrixEntries, out: MatrixEntries): void {
  const b0 = b[0];
  const b1 = b[1];
  const b2 = b[2];
  const b3 = b[3];
  const b4 = b[4];
  const b5 = b[5];
  const b6 = b[6];
  const b7 = b[7];
  const b8 = b[8];
  // Row by row: a row of `a` is read whole before the same row of `out` is written.
  for (let row = 0; row < 9; row += 3) {
    const x = a[row];
    const y = a[row + 1];
    const z = a[row + 2];
    out[row] = x * b0 + y * b3 + z * b6;
    out[row + 1] = x * b1 + y * b4 + z * b7;
    out[row + 2] = x * b2 + y * b5 + z * b8;
  }
}

/** a bᵀ */
function multiplyMatrixMatrixTranspose(a: MatrixEntries, b: MatrixEntries, out: MatrixEntries): void {
  const b0 = b[0];
  const b1 = b[1];
  const b2 = b[2];
  const b3 = b[3];
  const b4 = b[4];
  const b5 = b[5];
  const b6 = b[6];
  const b7 = b[7];
  const b8 = b[8];
  for (let row = 0; row < 9; row += 3) {
    const x = a[row];
    const y = a[row + 1];
    const z = a[row + 2];
    out[row] = x * b0 + y * b1 + z * b2;
    out[row + 1] = x * b3 + y * b4 + z * b5;
    out[row + 2] = x * b6 + y * b7 + z * b8;
  }
}

/** aᵀ b */
function multiplyMatrixTransposeMatrix(a: MatrixEntries, b: MatrixEntries, out: MatrixEntries): void {
  const a0 = a[0];
  const a1 = a[1];
  const a2 = a[2];
  const a3 = a[3];
  const a4 = a[4];
  const a5 = a[5];
  const a6 = a[6];
  const a7 = a[7];
  const a8 = a[8];
  // Column by column: a column of `b` is read whole before the same column of `out` is written.
  for (let column = 0; column < 3; column++) {
    const x = b[column];
    const y = b[column + 3];
    const z = b[column + 6];
    out[column] = a0 * x + a3 * y + a6 * z;
    out[column + 3] = a1 * x + a4 * y + a7 * z;
    out[column + 6] = a2 * x + a5 * y + a8 * z;
  }
}

function copy(source: MatrixEntries, out: MatrixEntries): void {
  for (let i = 0; i < 9; i++) out[i] = source[i];
}

/** Writes the transpose of `source`, into a new array when none is given. */
function copyTransposed(source: MatrixEntries, out: MatrixEntries = createNineZeros()): MatrixEntries {
  const xy = source[1];
  const xz = source[2];
  const yz = source[5];
  out[0] = source[0];
  out[1] = source[3];
  out[2] = source[6];
  out[4] = source[4];
  out[5] = source[7];
  out[8] = source[8];
  out[3] = xy;
  out[6] = xz;
  out[7] = yz;
  return out;
}

/**
 * A determinant no larger than this part of the summed sizes of its terms is rounding noise. The measure does not
 * depend on the scale of any row or column.
 */
const determinantNoise = 1e-15;
const { abs } = Math;
/** A smaller determinant has no finite reciprocal. */
const smallestDeterminant = 1e-307;

/** Writes the inverse of `a`; false, with nothing written, when `a` is singular. */
function invert(a: MatrixEntries, out: MatrixEntries): boolean {
  if (isSingular(a)) return false;
  divideAdjugate(a, out);
  return true;
}

// Two functions that share no numbers, though both need the determinant: V8 inlines only small ones, and a number that
// crosses a call costs more than to compute it again.

function isSingular(a: MatrixEntries): boolean {
  const xx = a[0];
  const xy = a[1];
  const xz = a[2];
  const yyzz = a[4] * a[8];
  const yzzy = a[5] * a[7];
  const yzzx = a[5] * a[6];
  const yxzz = a[3] * a[8];
  const yxzy = a[3] * a[7];
  const yyzx = a[4] * a[6];
  const determinant = xx * (yyzz - yzzy) + xy * (yzzx - yxzz) + xz * (yxzy - yyzx);
  const termSizes =
    abs(xx) * (abs(yyzz) + abs(yzzy)) + abs(xy) * (abs(yzzx) + abs(yxzz)) + abs(xz) * (abs(yxzy) + abs(yyzx));
  // Written so that NaN and overflow count as singular.
  return !(abs(determinant) > determinantNoise * termSizes + smallestDeterminant);
}

/** Writes the adjugate over the determinant. */
function divideAdjugate(a: MatrixEntries, out: MatrixEntries): void {
  const xx = a[0];
  const xy = a[1];
  const xz = a[2];
  const yx = a[3];
  const yy = a[4];
  const yz = a[5];
  const zx = a[6];
  const zy = a[7];
  const zz = a[8];
  const x = yy * zz - yz * zy;
  const y = yz * zx - yx * zz;
  const z = yx * zy - yy * zx;
  const factor = 1 / (xx * x + xy * y + xz * z);
  out[0] = x * factor;
  out[1] = (xz * zy - xy * zz) * factor;
  out[2] = (xy * yz - xz * yy) * factor;
  out[3] = y * factor;
  out[4] = (xx * zz - xz * zx) * factor;
  out[5] = (xz * yx - xx * yz) * factor;
  out[6] = z * factor;
  out[7] = (xy * zx - xx * zy) * factor;
  out[8] = (xx * yy - xy * yx) * factor;
}

/**
 * Replaces each of the first `count` points P of a packed xyz run by M (P - pickup) + putdown. Whole arrays of points
 * go through this one loop: a transform puts down at its origin, an inverse picks up there.
 */
function transformPoints(
  xyz: Float64Array,
  count: number,
  matrix: MatrixEntries,
  pickup: { readonly x: number; readonly y: number; readonly z: number },
  putdown: { readonly x: number; readonly y: number; readonly z: number },
): void {
  const [m0, m1, m2, m3, m4, m5, m6, m7, m8] = matrix;
  const { x: ax, y: ay, z: az } = pickup;
  const { x: bx, y: by, z: bz } = putdown;
  const end = Math.min(3 * count, xyz.length - 2);
  for (let i = 0; i < end; i += 3) {
    const x = xyz[i] - ax;
    const y = xyz[i + 1] - ay;
    const z = xyz[i + 2] - az;
    xyz[i] = m0 * x + m1 * y + m2 * z + bx;
    xyz[i + 1] = m3 * x + m4 * y + m5 * z + by;
    xyz[i + 2] = m6 * x + m7 * y + m8 * z + bz;
  }
}

/**
 * Operations on bare 3x3 matrices of nine entries, row by row. Each reads what it needs before it writes, so an
 * output may be one of the inputs.
 */
export const PackedMatrix3dOps = {
  create: createNineZeros,
  multiplyMatrixMatrix,
  multiplyMatrixMatrixTranspose,
  multiplyMatrixTransposeMatrix,
  copy,
  copyTransposed,
  invert,
  transformPoints,
} as const;
