import { Geometry } from "#geometry/foundation/Geometry.ts";
import { Point2d } from "#geometry/foundation/Point2d.ts";
import { Point3d, Vector3d } from "#geometry/foundation/Point3d.ts";
import { Point4d } from "#geometry/foundation/Point4d.ts";
import type { WritableXYAndZ, XYAndZ } from "#geometry/foundation/XYZProps.ts";
import type { MatrixEntries } from "./MatrixEntries.ts";
import { PackedMatrix3dOps, type PackedMatrix3dProduct } from "./PackedMatrix3dOps.ts";

/** What a matrix knows about its inverse. */
export const InverseMatrixState = {
  /** Not looked for since the entries last changed. */
  unknown: 0,
  inverseStored: 1,
  singular: 2,
} as const;
export type InverseMatrixState = (typeof InverseMatrixState)[keyof typeof InverseMatrixState];

const { unknown, inverseStored, singular } = InverseMatrixState;
const { invert, copy, copyTransposed } = PackedMatrix3dOps;

/**
 * The nine entries of a 3x3 matrix with their inverse, which is computed once and kept until an entry changes, and
 * all that turns them into numbers, vectors and points. What makes matrices is in `Matrix3d`.
 */
export abstract class Matrix3dBase {
  // `declare`, because a field that exists before it has a value loses its type to the engine, and products a fifth of
  // their speed.

  /**
   * Entry (row i, column j) is at 3 i + j. Code that writes here directly sets `inverseState` to `unknown`.
   */
  declare coffs: MatrixEntries;
  declare inverseState: InverseMatrixState;
  /** Kept from inverse to inverse; holds stale numbers unless the state is `inverseStored`. */
  declare private inverseStorage: MatrixEntries | undefined;

  /** Takes over the arrays. An inverse is believed, not checked. */
  constructor(coffs?: MatrixEntries, inverseCoffs?: MatrixEntries) {
    this.coffs = coffs && coffs.length >= 9 ? coffs : PackedMatrix3dOps.create();
    this.inverseStorage = inverseCoffs && inverseCoffs.length >= 9 ? inverseCoffs : undefined;
    this.inverseState = this.inverseStorage ? inverseStored : unknown;
  }

  /** The entries of the inverse while it is known, row by row. */
  get inverseCoffs(): MatrixEntries | undefined {
    return this.inverseState === inverseStored ? this.inverseStorage : undefined;
  }

  /** The array for the inverse, made at the first need. The caller fills it and sets the state. */
  protected createInverseCoffsWithZeros(): MatrixEntries {
    this.inverseStorage ??= PackedMatrix3dOps.create();
    return this.inverseStorage;
  }

  /** Stores the transpose as inverse: for matrices that are rigid by construction. */
  setupInverseTranspose(): void {
    copyTransposed(this.coffs, this.createInverseCoffsWithZeros());
    this.inverseState = inverseStored;
  }

  /** Stores the product of `a` and `b` as inverse, or forgets the inverse when either is missing. */
  finishInverseCoffs(product: PackedMatrix3dProduct, a?: MatrixEntries, b?: MatrixEntries): void {
    if (a && b) {
      product(a, b, this.createInverseCoffsWithZeros());
      this.inverseState = inverseStored;
    } else {
      this.inverseState = unknown;
    }
  }

  /** Makes sure of the inverse and says whether there is one. */
  computeCachedInverse(useCacheIfAvailable: boolean): boolean {
    if (!useCacheIfAvailable || this.inverseState === unknown) {
      this.inverseState = invert(this.coffs, this.createInverseCoffsWithZeros()) ? inverseStored : singular;
    }
    return this.inverseState === inverseStored;
  }

  isSingular(): boolean {
    return !this.computeCachedInverse(true);
  }

  /** The inverse, computed if need be; `undefined` for a singular matrix. */
  protected get solver(): MatrixEntries | undefined {
    return this.computeCachedInverse(true) ? this.inverseStorage : undefined;
  }

  setZero(): void {
    this.coffs.fill(0);
    this.inverseState = singular;
  }

  setIdentity(): void {
    this.setRowValues(1, 0, 0, 0, 1, 0, 0, 0, 1);
    this.setupInverseTranspose();
  }

  /** Copies the entries and what the other matrix knows about its inverse; without one, sets the identity. */
  setFrom(other?: Matrix3dBase): void {
    if (other === this) return;
    if (!other) {
      this.setIdentity();
      return;
    }
    copy(other.coffs, this.coffs);
    const inverse = other.inverseCoffs;
    if (inverse) copy(inverse, this.createInverseCoffsWithZeros());
    this.inverseState = other.inverseState;
  }

  /** Reads an entry. Both indices are cyclic. */
  at(row: number, column: number): number {
    return this.coffs[3 * Geometry.cyclic3dAxis(row) + Geometry.cyclic3dAxis(column)];
  }

  /** Writes an entry. Both indices are cyclic. */
  setAt(row: number, column: number, value: number): void {
    this.coffs[3 * Geometry.cyclic3dAxis(row) + Geometry.cyclic3dAxis(column)] = value;
    this.inverseState = unknown;
  }

  setRowValues(
    axx: number,
    axy: number,
    axz: number,
    ayx: number,
    ayy: number,
    ayz: number,
    azx: number,
    azy: number,
    azz: number,
  ): void {
    const coffs = this.coffs;
    coffs[0] = axx;
    coffs[1] = axy;
    coffs[2] = axz;
    coffs[3] = ayx;
    coffs[4] = ayy;
    coffs[5] = ayz;
    coffs[6] = azx;
    coffs[7] = azy;
    coffs[8] = azz;
    this.inverseState = unknown;
  }

  setColumns(vectorX: XYAndZ, vectorY: XYAndZ, vectorZ: XYAndZ): void {
    this.setRowValues(
      vectorX.x,
      vectorY.x,
      vectorZ.x,
      vectorX.y,
      vectorY.y,
      vectorZ.y,
      vectorX.z,
      vectorY.z,
      vectorZ.z,
    );
  }

  /** Sets the columns from x, y and z of three homogeneous points; the weights don't count. */
  setColumnsPoint4dXYZ(vectorU: Point4d, vectorV: Point4d, vectorW: Point4d): void {
    this.setColumns(vectorU, vectorV, vectorW);
  }

  /** Sets a column (cyclic index), to zeros when there is no vector. */
  setColumn(columnIndex: number, value?: XYAndZ): void {
    const column = Geometry.cyclic3dAxis(columnIndex);
    this.coffs[column] = value ? value.x : 0;
    this.coffs[column + 3] = value ? value.y : 0;
    this.coffs[column + 6] = value ? value.z : 0;
    this.inverseState = unknown;
  }

  /** Sets a row (cyclic index). */
  setRow(rowIndex: number, value: XYAndZ): void {
    const start = 3 * Geometry.cyclic3dAxis(rowIndex);
    this.coffs[start] = value.x;
    this.coffs[start + 1] = value.y;
    this.coffs[start + 2] = value.z;
    this.inverseState = unknown;
  }

  getColumn(columnIndex: number, result?: Vector3d): Vector3d {
    const column = Geometry.cyclic3dAxis(columnIndex);
    return Vector3d.create(this.coffs[column], this.coffs[column + 3], this.coffs[column + 6], result);
  }
  columnX(result?: Vector3d): Vector3d {
    return this.getColumn(0, result);
  }
  columnY(result?: Vector3d): Vector3d {
    return this.getColumn(1, result);
  }
  columnZ(result?: Vector3d): Vector3d {
    return this.getColumn(2, result);
  }

  getRow(rowIndex: number, result?: Vector3d): Vector3d {
    const start = 3 * Geometry.cyclic3dAxis(rowIndex);
    return Vector3d.create(this.coffs[start], this.coffs[start + 1], this.coffs[start + 2], result);
  }
  rowX(result?: Vector3d): Vector3d {
    return this.getRow(0, result);
  }
  rowY(result?: Vector3d): Vector3d {
    return this.getRow(1, result);
  }
  rowZ(result?: Vector3d): Vector3d {
    return this.getRow(2, result);
  }

  /** A column as a homogeneous point of the given weight. */
  indexedColumnWithWeight(columnIndex: number, weight: number, result?: Point4d): Point4d {
    const column = Geometry.cyclic3dAxis(columnIndex);
    return Point4d.create(this.coffs[column], this.coffs[column + 3], this.coffs[column + 6], weight, result);
  }

  /** The dot product of two runs of three entries that lie `step` apart: 3 for columns, 1 for rows. */
  private dotEntries(startA: number, startB: number, step: number): number {
    const coffs = this.coffs;
    return (
      coffs[startA] * coffs[startB] +
      coffs[startA + step] * coffs[startB + step] +
      coffs[startA + 2 * step] * coffs[startB + 2 * step]
    );
  }
  columnXMagnitudeSquared(): number {
    return this.dotEntries(0, 0, 3);
  }
  columnYMagnitudeSquared(): number {
    return this.dotEntries(1, 1, 3);
  }
  columnXMagnitude(): number {
    return Math.sqrt(this.dotEntries(0, 0, 3));
  }
  columnYMagnitude(): number {
    return Math.sqrt(this.dotEntries(1, 1, 3));
  }
  columnZMagnitude(): number {
    return Math.sqrt(this.dotEntries(2, 2, 3));
  }
  rowXMagnitude(): number {
    return Math.sqrt(this.dotEntries(0, 0, 1));
  }
  rowYMagnitude(): number {
    return Math.sqrt(this.dotEntries(3, 3, 1));
  }
  rowZMagnitude(): number {
    return Math.sqrt(this.dotEntries(6, 6, 1));
  }
  columnXDotColumnY(): number {
    return this.dotEntries(0, 1, 3);
  }
  /** The length of column x crossed with column y: how much the matrix stretches areas of the xy plane. */
  columnXYCrossProductMagnitude(): number {
    const coffs = this.coffs;
    return Geometry.hypotenuseXYZ(
      coffs[3] * coffs[7] - coffs[6] * coffs[4],
      coffs[6] * coffs[1] - coffs[0] * coffs[7],
      coffs[0] * coffs[4] - coffs[3] * coffs[1],
    );
  }

  dotColumnX(vector: XYAndZ): number {
    return vector.x * this.coffs[0] + vector.y * this.coffs[3] + vector.z * this.coffs[6];
  }
  dotColumnY(vector: XYAndZ): number {
    return vector.x * this.coffs[1] + vector.y * this.coffs[4] + vector.z * this.coffs[7];
  }
  dotColumnZ(vector: XYAndZ): number {
    return vector.x * this.coffs[2] + vector.y * this.coffs[5] + vector.z * this.coffs[8];
  }

  sumSquares(): number {
    let sum = 0;
    for (let i = 0; i < 9; i++) sum += this.coffs[i] * this.coffs[i];
    return sum;
  }
  sumDiagonalSquares(): number {
    const coffs = this.coffs;
    return coffs[0] * coffs[0] + coffs[4] * coffs[4] + coffs[8] * coffs[8];
  }
  maxAbs(): number {
    let max = 0;
    for (let i = 0; i < 9; i++) max = Math.max(max, Math.abs(this.coffs[i]));
    return max;
  }
  determinant(): number {
    const coffs = this.coffs;
    return (
      coffs[0] * coffs[4] * coffs[8] -
      coffs[0] * coffs[5] * coffs[7] -
      coffs[1] * coffs[3] * coffs[8] +
      coffs[1] * coffs[5] * coffs[6] +
      coffs[2] * coffs[3] * coffs[7] -
      coffs[2] * coffs[4] * coffs[6]
    );
  }

  /** M p */
  multiplyPoint(point: XYAndZ, result?: Point3d): Point3d {
    const { x, y, z } = point;
    const coffs = this.coffs;
    return Point3d.create(
      coffs[0] * x + coffs[1] * y + coffs[2] * z,
      coffs[3] * x + coffs[4] * y + coffs[5] * z,
      coffs[6] * x + coffs[7] * y + coffs[8] * z,
      result,
    );
  }
  /** M v */
  multiplyVector(vector: XYAndZ, result?: Vector3d): Vector3d {
    return this.multiplyXYZ(vector.x, vector.y, vector.z, result);
  }
  /** M (x, y, z) */
  multiplyXYZ(x: number, y: number, z: number, result?: Vector3d): Vector3d {
    const coffs = this.coffs;
    return Vector3d.create(
      coffs[0] * x + coffs[1] * y + coffs[2] * z,
      coffs[3] * x + coffs[4] * y + coffs[5] * z,
      coffs[6] * x + coffs[7] * y + coffs[8] * z,
      result,
    );
  }
  /** M (x, y, 0) */
  multiplyXY(x: number, y: number, result?: Vector3d): Vector3d {
    const coffs = this.coffs;
    return Vector3d.create(
      coffs[0] * x + coffs[1] * y,
      coffs[3] * x + coffs[4] * y,
      coffs[6] * x + coffs[7] * y,
      result,
    );
  }
  /** origin + M (x, y, 0) */
  originPlusMatrixTimesXY(origin: XYAndZ, x: number, y: number, result?: Point3d): Point3d {
    const coffs = this.coffs;
    return Point3d.create(
      origin.x + coffs[0] * x + coffs[1] * y,
      origin.y + coffs[3] * x + coffs[4] * y,
      origin.z + coffs[6] * x + coffs[7] * y,
      result,
    );
  }
  /** Writes M xyz into any object with x, y and z. */
  multiplyXYZtoXYZ<T extends WritableXYAndZ>(xyz: XYAndZ, result: T): T {
    const { x, y, z } = xyz;
    const coffs = this.coffs;
    result.x = coffs[0] * x + coffs[1] * y + coffs[2] * z;
    result.y = coffs[3] * x + coffs[4] * y + coffs[5] * z;
    result.z = coffs[6] * x + coffs[7] * y + coffs[8] * z;
    return result;
  }
  multiplyVectorInPlace(xyz: WritableXYAndZ): void {
    this.multiplyXYZtoXYZ(xyz, xyz);
  }

  /** Mᵀ v */
  multiplyTransposeVector(vector: XYAndZ, result?: Vector3d): Vector3d {
    return this.multiplyTransposeXYZ(vector.x, vector.y, vector.z, result);
  }
  /** Mᵀ (x, y, z) */
  multiplyTransposeXYZ(x: number, y: number, z: number, result?: Vector3d): Vector3d {
    const coffs = this.coffs;
    return Vector3d.create(
      coffs[0] * x + coffs[3] * y + coffs[6] * z,
      coffs[1] * x + coffs[4] * y + coffs[7] * z,
      coffs[2] * x + coffs[5] * y + coffs[8] * z,
      result,
    );
  }
  multiplyTransposeVectorInPlace(xyz: WritableXYAndZ): void {
    const { x, y, z } = xyz;
    const coffs = this.coffs;
    xyz.x = coffs[0] * x + coffs[3] * y + coffs[6] * z;
    xyz.y = coffs[1] * x + coffs[4] * y + coffs[7] * z;
    xyz.z = coffs[2] * x + coffs[5] * y + coffs[8] * z;
  }

  /** The r of M r = vector; `undefined` when the matrix is singular. */
  multiplyInverse(vector: XYAndZ, result?: Vector3d): Vector3d | undefined {
    return this.multiplyInverseXYZAsVector3d(vector.x, vector.y, vector.z, result);
  }
  /** The r of Mᵀ r = vector; `undefined` when the matrix is singular. */
  multiplyInverseTranspose(vector: XYAndZ, result?: Vector3d): Vector3d | undefined {
    const inverse = this.solver;
    if (!inverse) return undefined;
    const { x, y, z } = vector;
    return Vector3d.create(
      inverse[0] * x + inverse[3] * y + inverse[6] * z,
      inverse[1] * x + inverse[4] * y + inverse[7] * z,
      inverse[2] * x + inverse[5] * y + inverse[8] * z,
      result,
    );
  }
  multiplyInverseXYZAsVector3d(x: number, y: number, z: number, result?: Vector3d): Vector3d | undefined {
    const inverse = this.solver;
    if (!inverse) return undefined;
    return Vector3d.create(
      inverse[0] * x + inverse[1] * y + inverse[2] * z,
      inverse[3] * x + inverse[4] * y + inverse[5] * z,
      inverse[6] * x + inverse[7] * y + inverse[8] * z,
      result,
    );
  }
  multiplyInverseXYZAsPoint3d(x: number, y: number, z: number, result?: Point3d): Point3d | undefined {
    const inverse = this.solver;
    if (!inverse) return undefined;
    return Point3d.create(
      inverse[0] * x + inverse[1] * y + inverse[2] * z,
      inverse[3] * x + inverse[4] * y + inverse[5] * z,
      inverse[6] * x + inverse[7] * y + inverse[8] * z,
      result,
    );
  }
  /** x and y of the solution. */
  multiplyInverseXYZAsPoint2d(x: number, y: number, z: number, result?: Point2d): Point2d | undefined {
    const inverse = this.solver;
    if (!inverse) return undefined;
    return Point2d.create(
      inverse[0] * x + inverse[1] * y + inverse[2] * z,
      inverse[3] * x + inverse[4] * y + inverse[5] * z,
      result,
    );
  }
  /** The weight passes through. */
  multiplyInverseXYZW(x: number, y: number, z: number, w: number, result?: Point4d): Point4d | undefined {
    const inverse = this.solver;
    if (!inverse) return undefined;
    return Point4d.create(
      inverse[0] * x + inverse[1] * y + inverse[2] * z,
      inverse[3] * x + inverse[4] * y + inverse[5] * z,
      inverse[6] * x + inverse[7] * y + inverse[8] * z,
      w,
      result,
    );
  }
}
