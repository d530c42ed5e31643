import { Geometry } from "#geometry/foundation/Geometry.ts";
import { Point3d } from "#geometry/foundation/Point3d.ts";
import { Point4d } from "#geometry/foundation/Point4d.ts";
import type { WritableXYAndZ, XYAndZ } from "#geometry/foundation/XYZProps.ts";
import type { MatrixEntries } from "./MatrixEntries.ts";
import { PackedMatrix4dOps } from "./PackedMatrix4dOps.ts";
import { Transform } from "./Transform.ts";

const { invert, multiplyMatrixMatrix, multiplyMatrixMatrixTranspose, multiplyMatrixTransposeMatrix } =
  PackedMatrix4dOps;

/**
 * A 4x4 matrix for homogeneous points: an affine map, a perspective (by its last row), or a sum of products of
 * coordinates. Points are columns, which the matrix multiplies from the left; planes are rows, and go with the
 * transpose.
 */
export class Matrix4d {
  // `declare` for speed: see `Matrix3dBase`.

  /** Entry (row i, column j) is at 4 i + j. */
  declare readonly _coffs: MatrixEntries;

  /** All zeros. */
  constructor() {
    this._coffs = PackedMatrix4dOps.create();
  }

  static createZero(result?: Matrix4d): Matrix4d {
    if (!result) return new Matrix4d();
    result._coffs.fill(0);
    return result;
  }

  static createIdentity(result?: Matrix4d): Matrix4d {
    return Matrix4d.createTranslationAndScaleXYZ(0, 0, 0, 1, 1, 1, result);
  }

  /** Row by row. */
  static createRowValues(
    cxx: number,
    cxy: number,
    cxz: number,
    cxw: number,
    cyx: number,
    cyy: number,
    cyz: number,
    cyw: number,
    czx: number,
    czy: number,
    czz: number,
    czw: number,
    cwx: number,
    cwy: number,
    cwz: number,
    cww: number,
    result?: Matrix4d,
  ): Matrix4d {
    const matrix = result ?? new Matrix4d();
    const coffs = matrix._coffs;
    coffs[0] = cxx;
    coffs[1] = cxy;
    coffs[2] = cxz;
    coffs[3] = cxw;
    coffs[4] = cyx;
    coffs[5] = cyy;
    coffs[6] = cyz;
    coffs[7] = cyw;
    coffs[8] = czx;
    coffs[9] = czy;
    coffs[10] = czz;
    coffs[11] = czw;
    coffs[12] = cwx;
    coffs[13] = cwy;
    coffs[14] = cwz;
    coffs[15] = cww;
    return matrix;
  }

  static createTransform(source: Transform, result?: Matrix4d): Matrix4d {
    const { x, y, z } = source.origin;
    const m = source.matrix.coffs;
    return Matrix4d.createRowValues(m[0], m[1], m[2], x, m[3], m[4], m[5], y, m[6], m[7], m[8], z, 0, 0, 0, 1, result);
  }

  static createTranslationXYZ(x: number, y: number, z: number, result?: Matrix4d): Matrix4d {
    return Matrix4d.createTranslationAndScaleXYZ(x, y, z, 1, 1, 1, result);
  }

  /** Scales first, then moves. */
  static createTranslationAndScaleXYZ(
    tx: number,
    ty: number,
    tz: number,
    scaleX: number,
    scaleY: number,
    scaleZ: number,
    result?: Matrix4d,
  ): Matrix4d {
    return Matrix4d.createRowValues(scaleX, 0, 0, tx, 0, scaleY, 0, ty, 0, 0, scaleZ, tz, 0, 0, 0, 1, result);
  }

  /**
   * Scales and moves box A onto box B; mirrors an axis on which only one of them has its low end above the high one.
   * Nothing, and nothing written, when A is flat.
   */
  static createBoxToBox(
    lowA: XYAndZ,
    highA: XYAndZ,
    lowB: XYAndZ,
    highB: XYAndZ,
    result?: Matrix4d,
  ): Matrix4d | undefined {
    const scaleX = Geometry.conditionalDivideFraction(highB.x - lowB.x, highA.x - lowA.x);
    const scaleY = Geometry.conditionalDivideFraction(highB.y - lowB.y, highA.y - lowA.y);
    const scaleZ = Geometry.conditionalDivideFraction(highB.z - lowB.z, highA.z - lowA.z);
    if (scaleX === undefined || scaleY === undefined || scaleZ === undefined) return undefined;
    return Matrix4d.createTranslationAndScaleXYZ(
      lowB.x - scaleX * lowA.x,
      lowB.y - scaleY * lowA.y,
      lowB.z - scaleZ * lowA.z,
      scaleX,
      scaleY,
      scaleZ,
      result,
    );
  }

  /** Becomes the affine map whose columns are the three vectors and the origin. */
  setOriginAndVectors(origin: XYAndZ, vectorX: XYAndZ, vectorY: XYAndZ, vectorZ: XYAndZ): void {
    Matrix4d.createRowValues(
      vectorX.x,
      vectorY.x,
      vectorZ.x,
      origin.x,
      vectorX.y,
      vectorY.y,
      vectorZ.y,
      origin.y,
      vectorX.z,
      vectorY.z,
      vectorZ.z,
      origin.z,
      0,
      0,
      0,
      1,
      this,
    );
  }

  clone(result?: Matrix4d): Matrix4d {
    const matrix = result ?? new Matrix4d();
    for (let i = 0; i < 16; i++) matrix._coffs[i] = this._coffs[i];
    return matrix;
  }

  cloneTransposed(result?: Matrix4d): Matrix4d {
    const c = this._coffs;
    return Matrix4d.createRowValues(
      c[0],
      c[4],
      c[8],
      c[12],
      c[1],
      c[5],
      c[9],
      c[13],
      c[2],
      c[6],
      c[10],
      c[14],
      c[3],
      c[7],
      c[11],
      c[15],
      result,
    );
  }

  /** Nothing, and nothing written, when the matrix is singular. The inverse of an affine map is exactly affine. */
  createInverse(result?: Matrix4d): Matrix4d | undefined {
    const matrix = result ?? new Matrix4d();
    return invert(this._coffs, matrix._coffs) ? matrix : undefined;
  }

  /** Whether every entry is within the tolerance of the identity's. */
  isIdentity(tol: number = 1e-10): boolean {
    const c = this._coffs;
    return (
      Matrix4d.is1000(c[0], c[1], c[2], c[3], tol) &&
      Matrix4d.is1000(c[5], c[6], c[7], c[4], tol) &&
      Matrix4d.is1000(c[10], c[11], c[8], c[9], tol) &&
      Matrix4d.is1000(c[15], c[12], c[13], c[14], tol)
    );
  }

  /** Whether the numbers are 1, 0, 0, 0 within the tolerance. */
  static is1000(a: number, b: number, c: number, d: number, tol: number): boolean {
    return Math.abs(a - 1) <= tol && Math.abs(b) <= tol && Math.abs(c) <= tol && Math.abs(d) <= tol;
  }

  /**
   * Whether the last row differs from 0 0 0 1. There is no tolerance: far from the origin the smallest entry counts,
   * and products and inverses of affine matrices keep the row exactly.
   */
  get hasPerspective(): boolean {
    const c = this._coffs;
    return c[12] !== 0 || c[13] !== 0 || c[14] !== 0 || c[15] !== 1;
  }

  /** The same map as a new transform; `undefined` when the matrix has perspective. */
  get asTransform(): Transform | undefined {
    if (this.hasPerspective) return undefined;
    const c = this._coffs;
    return Transform.createRowValues(c[0], c[1], c[2], c[3], c[4], c[5], c[6], c[7], c[8], c[9], c[10], c[11]);
  }

  /** The last entry: in a sum of products, the total quantity. */
  weight(): number {
    return this._coffs[15];
  }

  /** Column 2: of a view-to-world matrix, the eye. */
  columnZ(): Point4d {
    return Point4d.create(this._coffs[2], this._coffs[6], this._coffs[10], this._coffs[14]);
  }

  /** The entries in four rows, each passed through the function when there is one. */
  rowArrays(f: (value: number) => number = (value) => value): number[][] {
    return [0, 4, 8, 12].map((start) => Array.from(this._coffs.slice(start, start + 4), (value) => f(value)));
  }

  rowDotColumn(rowIndex: number, other: Matrix4d, columnIndex: number): number {
    return dotEntries(this._coffs, 4 * rowIndex, 1, other._coffs, columnIndex, 4);
  }
  rowDotRow(rowIndexThis: number, other: Matrix4d, rowIndexOther: number): number {
    return dotEntries(this._coffs, 4 * rowIndexThis, 1, other._coffs, 4 * rowIndexOther, 1);
  }
  columnDotColumn(columnIndexThis: number, other: Matrix4d, columnIndexOther: number): number {
    return dotEntries(this._coffs, columnIndexThis, 4, other._coffs, columnIndexOther, 4);
  }
  columnDotRow(columnIndexThis: number, other: Matrix4d, rowIndexOther: number): number {
    return dotEntries(this._coffs, columnIndexThis, 4, other._coffs, 4 * rowIndexOther, 1);
  }

  // A result that is one of the factors stays as it is, and the product comes in a new matrix.

  /** this other */
  multiplyMatrixMatrix(other: Matrix4d, result?: Matrix4d): Matrix4d {
    const matrix = result && result !== this && result !== other ? result : new Matrix4d();
    multiplyMatrixMatrix(this._coffs, other._coffs, matrix._coffs);
    return matrix;
  }
  /** this otherᵀ */
  multiplyMatrixMatrixTranspose(other: Matrix4d, result?: Matrix4d): Matrix4d {
    const matrix = result && result !== this && result !== other ? result : new Matrix4d();
    multiplyMatrixMatrixTranspose(this._coffs, other._coffs, matrix._coffs);
    return matrix;
  }
  /** thisᵀ other */
  multiplyMatrixTransposeMatrix(other: Matrix4d, result?: Matrix4d): Matrix4d {
    const matrix = result && result !== this && result !== other ? result : new Matrix4d();
    multiplyMatrixTransposeMatrix(this._coffs, other._coffs, matrix._coffs);
    return matrix;
  }

  /** M (x, y, z, w) */
  multiplyXYZW(x: number, y: number, z: number, w: number, result?: Point4d): Point4d {
    const c = this._coffs;
    return Point4d.create(
      c[0] * x + c[1] * y + c[2] * z + c[3] * w,
      c[4] * x + c[5] * y + c[6] * z + c[7] * w,
      c[8] * x + c[9] * y + c[10] * z + c[11] * w,
      c[12] * x + c[13] * y + c[14] * z + c[15] * w,
      result,
    );
  }

  /** Mᵀ (x, y, z, w): takes the coefficients of a plane from the matrix's output space to its input space. */
  multiplyTransposeXYZW(x: number, y: number, z: number, w: number, result?: Point4d): Point4d {
    const c = this._coffs;
    return Point4d.create(
      c[0] * x + c[4] * y + c[8] * z + c[12] * w,
      c[1] * x + c[5] * y + c[9] * z + c[13] * w,
      c[2] * x + c[6] * y + c[10] * z + c[14] * w,
      c[3] * x + c[7] * y + c[11] * z + c[15] * w,
      result,
    );
  }

  multiplyPoint4d(point: Point4d, result?: Point4d): Point4d {
    return this.multiplyXYZW(point.x, point.y, point.z, point.w, result);
  }

  multiplyTransposePoint4d(point: Point4d, result?: Point4d): Point4d {
    return this.multiplyTransposeXYZW(point.x, point.y, point.z, point.w, result);
  }

  /** M (x, y, z, weight), not divided by the weight it gets. */
  multiplyPoint3d(point: XYAndZ, weight: number, result?: Point4d): Point4d {
    return this.multiplyXYZW(point.x, point.y, point.z, weight, result);
  }

  /**
   * The point that M (x, y, z, w) represents. When its weight is too small to divide by, as for points in the plane of the
   * eye, the coordinates come undivided.
   */
  multiplyXYZWQuietRenormalize(x: number, y: number, z: number, w: number, result?: Point3d): Point3d {
    const c = this._coffs;
    const imageX = c[0] * x + c[1] * y + c[2] * z + c[3] * w;
    const imageY = c[4] * x + c[5] * y + c[6] * z + c[7] * w;
    const imageZ = c[8] * x + c[9] * y + c[10] * z + c[11] * w;
    const weight = c[12] * x + c[13] * y + c[14] * z + c[15] * w;
    const realX = Geometry.conditionalDivideCoordinate(imageX, weight);
    const realY = Geometry.conditionalDivideCoordinate(imageY, weight);
    const realZ = Geometry.conditionalDivideCoordinate(imageZ, weight);
    return realX === undefined || realY === undefined || realZ === undefined
      ? Point3d.create(imageX, imageY, imageZ, result)
      : Point3d.create(realX, realY, realZ, result);
  }

  /** See `multiplyXYZWQuietRenormalize`. */
  multiplyPoint3dQuietNormalize(point: XYAndZ, result?: Point3d): Point3d {
    return this.multiplyXYZWQuietRenormalize(point.x, point.y, point.z, 1, result);
  }

  /** See `multiplyXYZWQuietRenormalize`. */
  multiplyPoint3dArrayQuietNormalize(points: readonly WritableXYAndZ[]): void {
    const c = this._coffs;
    const limit = Geometry.largeCoordinateResult;
    // Written out, because points that go through another function take three times as long.
    for (let i = 0; i < points.length; i++) {
      const point = points[i];
      const { x, y, z } = point;
      const imageX = c[0] * x + c[1] * y + c[2] * z + c[3];
      const imageY = c[4] * x + c[5] * y + c[6] * z + c[7];
      const imageZ = c[8] * x + c[9] * y + c[10] * z + c[11];
      const weight = c[12] * x + c[13] * y + c[14] * z + c[15];
      const realX = imageX / weight;
      const realY = imageY / weight;
      const realZ = imageZ / weight;
      const isReal = Math.abs(realX) <= limit && Math.abs(realY) <= limit && Math.abs(realZ) <= limit;
      point.x = isReal ? realX : imageX;
      point.y = isReal ? realY : imageY;
      point.z = isReal ? realZ : imageZ;
    }
  }

  /** Replaces each x, y, z, w of a packed run by its image. Up to three numbers left over stay as they are. */
  multiplyBlockedFloat64ArrayInPlace(data: Float64Array): void {
    PackedMatrix4dOps.transformWeightedPoints(data, this._coffs);
  }

  /** Adds u uᵀ for u = (x, y, z, w). */
  addMomentsInPlace(x: number, y: number, z: number, w: number): void {
    addOuterProduct(this._coffs, x, y, z, w, x, y, z, w);
  }

  /** Adds scale U Vᵀ: U is the column, V the row. */
  addScaledOuterProductInPlace(vectorU: Point4d, vectorV: Point4d, scale: number): void {
    const [x, y, z, w] = vectorU.xyzw;
    const v = vectorV.xyzw;
    addOuterProduct(this._coffs, x * scale, y * scale, z * scale, w * scale, v[0], v[1], v[2], v[3]);
  }

  /** this + scale B */
  plusScaled(matrixB: Matrix4d, scale: number, result?: Matrix4d): Matrix4d {
    const matrix = result ?? new Matrix4d();
    for (let i = 0; i < 16; i++) matrix._coffs[i] = this._coffs[i] + scale * matrixB._coffs[i];
    return matrix;
  }

  /** Multiplies each row by its own factor. */
  scaleRowsInPlace(ax: number, ay: number, az: number, aw: number): void {
    const c = this._coffs;
    for (let i = 0; i < 4; i++) {
      c[i] *= ax;
      c[i + 4] *= ay;
      c[i + 8] *= az;
      c[i + 12] *= aw;
    }
  }

  /** Adds a multiple of row A to row B, from a column on. With scale 0 nothing changes, whatever row A holds. */
  rowOperation(rowIndexA: number, rowIndexB: number, firstColumnIndex: number, scale: number): void {
    if (scale === 0) return;
    const c = this._coffs;
    for (let i = firstColumnIndex; i < 4; i++) c[4 * rowIndexB + i] += scale * c[4 * rowIndexA + i];
  }
}

/** The dot product of two runs of four entries, each with its own distance from one entry to the next. */
function dotEntries(
  a: MatrixEntries,
  startA: number,
  stepA: number,
  b: MatrixEntries,
  startB: number,
  stepB: number,
): number {
  return (
    a[startA] * b[startB] +
    a[startA + stepA] * b[startB + stepB] +
    a[startA + 2 * stepA] * b[startB + 2 * stepB] +
    a[startA + 3 * stepA] * b[startB + 3 * stepB]
  );
}

function addOuterProduct(
  sums: MatrixEntries,
  ux: number,
  uy: number,
  uz: number,
  uw: number,
  vx: number,
  vy: number,
  vz: number,
  vw: number,
): void {
  sums[0] += ux * vx;
  sums[1] += ux * vy;
  sums[2] += ux * vz;
  sums[3] += ux * vw;
  sums[4] += uy * vx;
  sums[5] += uy * vy;
  sums[6] += uy * vz;
  sums[7] += uy * vw;
  sums[8] += uz * vx;
  sums[9] += uz * vy;
  sums[10] += uz * vz;
  sums[11] += uz * vw;
  sums[12] += uw * vx;
  sums[13] += uw * vy;
  sums[14] += uw * vz;
  sums[15] += uw * vw;
}
