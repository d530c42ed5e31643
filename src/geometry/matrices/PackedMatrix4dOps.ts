import { createNineZeros, createSixteenZeros, type MatrixEntries } from "./MatrixEntries.ts";
import { PackedMatrix3dOps } from "./PackedMatrix3dOps.ts";

/** a b */
function multiplyMatrixMatrix(a: MatrixEntries, b: MatrixEntries, out: MatrixEntries): void {
  for (let column = 0; column < 4; column++) {
    const x = b[column];
    const y = b[column + 4];
    const z = b[column + 8];
    const w = b[column + 12];
    out[column] = a[0] * x + a[1] * y + a[2] * z + a[3] * w;
    out[column + 4] = a[4] * x + a[5] * y + a[6] * z + a[7] * w;
    out[column + 8] = a[8] * x + a[9] * y + a[10] * z + a[11] * w;
    out[column + 12] = a[12] * x + a[13] * y + a[14] * z + a[15] * w;
  }
}

/** a bᵀ */
function multiplyMatrixMatrixTranspose(a: MatrixEntries, b: MatrixEntries, out: MatrixEntries): void {
  for (let column = 0; column < 4; column++) {
    const x = b[4 * column];
    const y = b[4 * column + 1];
    const z = b[4 * column + 2];
    const w = b[4 * column + 3];
    out[column] = a[0] * x + a[1] * y + a[2] * z + a[3] * w;
    out[column + 4] = a[4] * x + a[5] * y + a[6] * z + a[7] * w;
    out[column + 8] = a[8] * x + a[9] * y + a[10] * z + a[11] * w;
    out[column + 12] = a[12] * x + a[13] * y + a[14] * z + a[15] * w;
  }
}

/** aᵀ b */
function multiplyMatrixTransposeMatrix(a: MatrixEntries, b: MatrixEntries, out: MatrixEntries): void {
  for (let column = 0; column < 4; column++) {
    const x = b[column];
    const y = b[column + 4];
    const z = b[column + 8];
    const w = b[column + 12];
    out[column] = a[0] * x + a[4] * y + a[8] * z + a[12] * w;
    out[column + 4] = a[1] * x + a[5] * y + a[9] * z + a[13] * w;
    out[column + 8] = a[2] * x + a[6] * y + a[10] * z + a[14] * w;
    out[column + 12] = a[3] * x + a[7] * y + a[11] * z + a[15] * w;
  }
}

/**
 * A determinant no larger than this part of the summed sizes of its terms is rounding noise. The measure does not
 * depend on the scale of any row or column.
 */
const determinantNoise = 1e-15;
/** The sizes of the terms sum up to no more than 16 times the product of the rows' lengths. */
const clearlyRegular = (16 * determinantNoise) ** 2;
/** A smaller determinant has no finite reciprocal. */
const smallestDeterminant = 1e-307;
const { abs } = Math;

/** Writes the inverse of `a`, which may be `out`; false, with nothing written, when `a` is singular. */
function invert(a: MatrixEntries, out: MatrixEntries): boolean {
  const isAffine = a[12] === 0 && a[13] === 0 && a[14] === 0 && a[15] === 1;
  return isAffine ? invertAffine(a, out) : divideAdjugate(a, out, false);
}

/** Scratch space: each call overwrites it. */
const linearPart = createNineZeros();

/** Apart from the others because it is faster, and because rounding must not give the inverse a trace of perspective. */
function invertAffine(a: MatrixEntries, out: MatrixEntries): boolean {
  for (let row = 0; row < 3; row++) {
    linearPart[3 * row] = a[4 * row];
    linearPart[3 * row + 1] = a[4 * row + 1];
    linearPart[3 * row + 2] = a[4 * row + 2];
  }
  if (!PackedMatrix3dOps.invert(linearPart, linearPart)) return false;
  const x = a[3];
  const y = a[7];
  const z = a[11];
  for (let row = 0; row < 3; row++) {
    const mx = linearPart[3 * row];
    const my = linearPart[3 * row + 1];
    const mz = linearPart[3 * row + 2];
    out[4 * row] = mx;
    out[4 * row + 1] = my;
    out[4 * row + 2] = mz;
    out[4 * row + 3] = -(mx * x + my * y + mz * z);
  }
  out[12] = 0;
  out[13] = 0;
  out[14] = 0;
  out[15] = 1;
  return true;
}

/** Compares the determinant, by 2x2 minors of the upper and the lower two rows, with the sizes of its terms. */
function isSingular(a: MatrixEntries): boolean {
  const xx = a[0];
  const xy = a[1];
  const xz = a[2];
  const xw = a[3];
  const yx = a[4];
  const yy = a[5];
  const yz = a[6];
  const yw = a[7];
  const zx = a[8];
  const zy = a[9];
  const zz = a[10];
  const zw = a[11];
  const wx = a[12];
  const wy = a[13];
  const wz = a[14];
  const ww = a[15];
  const determinant =
    (xx * yy - xy * yx) * (zz * ww - zw * wz) -
    (xx * yz - xz * yx) * (zy * ww - zw * wy) +
    (xx * yw - xw * yx) * (zy * wz - zz * wy) +
    (xy * yz - xz * yy) * (zx * ww - zw * wx) -
    (xy * yw - xw * yy) * (zx * wz - zz * wx) +
    (xz * yw - xw * yz) * (zx * wy - zy * wx);
  const termSizes =
    (abs(xx * yy) + abs(xy * yx)) * (abs(zz * ww) + abs(zw * wz)) +
    (abs(xx * yz) + abs(xz * yx)) * (abs(zy * ww) + abs(zw * wy)) +
    (abs(xx * yw) + abs(xw * yx)) * (abs(zy * wz) + abs(zz * wy)) +
    (abs(xy * yz) + abs(xz * yy)) * (abs(zx * ww) + abs(zw * wx)) +
    (abs(xy * yw) + abs(xw * yy)) * (abs(zx * wz) + abs(zz * wx)) +
    (abs(xz * yw) + abs(xw * yz)) * (abs(zx * wy) + abs(zy * wx));
  // Written so that NaN and overflow count as singular.
  return !(abs(determinant) > determinantNoise * termSizes + smallestDeterminant);
}

/**
 * Writes the adjugate over the determinant. Unless the matrix is known to be regular, the determinant is first compared
 * with the lengths of the rows, whose product bounds the sizes of its terms; the exact measure takes longer.
 */
function divideAdjugate(a: MatrixEntries, out: MatrixEntries, isRegular: boolean): boolean {
  const xx = a[0];
  const xy = a[1];
  const xz = a[2];
  const xw = a[3];
  const yx = a[4];
  const yy = a[5];
  const yz = a[6];
  const yw = a[7];
  const zx = a[8];
  const zy = a[9];
  const zz = a[10];
  const zw = a[11];
  const wx = a[12];
  const wy = a[13];
  const wz = a[14];
  const ww = a[15];
  // Minors of the upper two rows and of the lower two, named by their columns.
  const upperXY = xx * yy - xy * yx;
  const upperXZ = xx * yz - xz * yx;
  const upperXW = xx * yw - xw * yx;
  const upperYZ = xy * yz - xz * yy;
  const upperYW = xy * yw - xw * yy;
  const upperZW = xz * yw - xw * yz;
  const lowerXY = zx * wy - zy * wx;
  const lowerXZ = zx * wz - zz * wx;
  const lowerXW = zx * ww - zw * wx;
  const lowerYZ = zy * wz - zz * wy;
  const lowerYW = zy * ww - zw * wy;
  const lowerZW = zz * ww - zw * wz;
  const determinant =
    upperXY * lowerZW -
    upperXZ * lowerYW +
    upperXW * lowerYZ +
    upperYZ * lowerXW -
    upperYW * lowerXZ +
    upperZW * lowerXY;
  const lengthsSquared =
    (xx * xx + xy * xy + xz * xz + xw * xw) *
    (yx * yx + yy * yy + yz * yz + yw * yw) *
    (zx * zx + zy * zy + zz * zz + zw * zw) *
    (wx * wx + wy * wy + wz * wz + ww * ww);
  if (!isRegular && !(determinant * determinant > clearlyRegular * lengthsSquared)) {
    return !isSingular(a) && divideAdjugate(a, out, true);
  }
  const factor = 1 / determinant;
  out[0] = (yy * lowerZW - yz * lowerYW + yw * lowerYZ) * factor;
  out[1] = (xz * lowerYW - xy * lowerZW - xw * lowerYZ) * factor;
  out[2] = (wy * upperZW - wz * upperYW + ww * upperYZ) * factor;
  out[3] = (zz * upperYW - zy * upperZW - zw * upperYZ) * factor;
  out[4] = (yz * lowerXW - yx * lowerZW - yw * lowerXZ) * factor;
  out[5] = (xx * lowerZW - xz * lowerXW + xw * lowerXZ) * factor;
  out[6] = (wz * upperXW - wx * upperZW - ww * upperXZ) * factor;
  out[7] = (zx * upperZW - zz * upperXW + zw * upperXZ) * factor;
  out[8] = (yx * lowerYW - yy * lowerXW + yw * lowerXY) * factor;
  out[9] = (xy * lowerXW - xx * lowerYW - xw * lowerXY) * factor;
  out[10] = (wx * upperYW - wy * upperXW + ww * upperXY) * factor;
  out[11] = (zy * upperXW - zx * upperYW - zw * upperXY) * factor;
  out[12] = (yy * lowerXZ - yx * lowerYZ - yz * lowerXY) * factor;
  out[13] = (xx * lowerYZ - xy * lowerXZ + xz * lowerXY) * factor;
  out[14] = (wy * upperXZ - wx * upperYZ - wz * upperXY) * factor;
  out[15] = (zx * upperYZ - zy * upperXZ + zz * upperXY) * factor;
  return true;
}

/** Replaces each x, y, z, w of the run by its image; an incomplete one at the end stays. */
function transformWeightedPoints(xyzw: Float64Array, matrix: MatrixEntries): void {
  const [m0, m1, m2, m3, m4, m5, m6, m7, m8, m9, m10, m11, m12, m13, m14, m15] = matrix;
  const end = xyzw.length - 3;
  for (let i = 0; i < end; i += 4) {
    const x = xyzw[i];
    const y = xyzw[i + 1];
    const z = xyzw[i + 2];
    const w = xyzw[i + 3];
    xyzw[i] = m0 * x + m1 * y + m2 * z + m3 * w;
    xyzw[i + 1] = m4 * x + m5 * y + m6 * z + m7 * w;
    xyzw[i + 2] = m8 * x + m9 * y + m10 * z + m11 * w;
    xyzw[i + 3] = m12 * x + m13 * y + m14 * z + m15 * w;
  }
}

/** Operations on bare 4x4 matrices of sixteen entries, row by row. The output of a product is none of its factors. */
export const PackedMatrix4dOps = {
  create: createSixteenZeros,
  multiplyMatrixMatrix,
  multiplyMatrixMatrixTranspose,
  multiplyMatrixTransposeMatrix,
  invert,
  transformWeightedPoints,
} as const;
