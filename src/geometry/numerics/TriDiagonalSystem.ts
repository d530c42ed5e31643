import { Geometry } from "#geometry/foundation/Geometry.ts";
import { Point3d } from "#geometry/foundation/Point3d.ts";

/** What the coefficients of a `TriDiagonalSystem` hold: the matrix, its factors, or what a failed attempt left. */
export const DataState = { RawMatrix: 0, FactorOK: 1, FactorFailed: 2 } as const;
export type DataState = (typeof DataState)[keyof typeof DataState];

/**
 * Equations A x = b in which each unknown only meets its two neighbours. Solving them factors the matrix in place,
 * without exchanging rows; the factors then serve any number of right sides.
 *
 * Indices of rows are not checked.
 */
export class TriDiagonalSystem {
  // Each row's coefficients left of, on and right of the diagonal. Factored as L U, with ones on the diagonal of L, they
  // are the row of L, the diagonal of U and the rest of the row of U.
  private readonly _aLeft: Float64Array;
  private readonly _aDiag: Float64Array;
  private readonly _aRight: Float64Array;
  private readonly _b: Float64Array;
  private readonly _x: Float64Array;
  private _dataState: DataState = DataState.RawMatrix;

  /** Starts with zeros everywhere. */
  constructor(numRows: number) {
    this._aLeft = new Float64Array(numRows);
    this._aDiag = new Float64Array(numRows);
    this._aRight = new Float64Array(numRows);
    this._b = new Float64Array(numRows);
    this._x = new Float64Array(numRows);
  }

  /** Zeros everywhere, ready for new equations. */
  reset(): void {
    this._aLeft.fill(0);
    this._aDiag.fill(0);
    this._aRight.fill(0);
    this._b.fill(0);
    this._x.fill(0);
    this._dataState = DataState.RawMatrix;
  }

  /** Adds to the coefficients of a row. */
  addToRow(row: number, left: number, diag: number, right: number): void {
    this._aLeft[row] += left;
    this._aDiag[row] += diag;
    this._aRight[row] += right;
  }

  /** Adds to the right side of a row. */
  addToB(row: number, bb: number): void {
    this._b[row] += bb;
  }

  getX(row: number): number {
    return this._x[row];
  }

  /** Factors the matrix unless that is done. False when a pivot is too small; only `reset` leads on from there. */
  factor(): boolean {
    if (this._dataState !== DataState.RawMatrix) return this._dataState === DataState.FactorOK;
    this._dataState = DataState.FactorFailed;
    const left = this._aLeft;
    const diag = this._aDiag;
    const right = this._aRight;
    for (let i = 1; i < diag.length; i++) {
      const quotient = left[i] / diag[i - 1];
      if (!(Math.abs(quotient) <= Geometry.largeFractionResult)) return false;
      left[i] = quotient;
      diag[i] -= quotient * right[i - 1];
    }
    this._dataState = DataState.FactorOK;
    return true;
  }

  /** Solves for x, and leaves b as it is. False, with x unchanged, when the equations have no single solution. */
  factorAndBackSubstitute(): boolean {
    if (!this.factor() || !this.hasLastPivot()) return false;
    const left = this._aLeft;
    const diag = this._aDiag;
    const right = this._aRight;
    const x = this._x;
    const last = x.length - 1;
    x.set(this._b);
    for (let i = 1; i <= last; i++) x[i] -= left[i] * x[i - 1];
    x[last] /= diag[last];
    for (let i = last - 1; i >= 0; i--) x[i] = (x[i] - right[i] * x[i + 1]) / diag[i];
    return true;
  }

  /** Factoring divides by all pivots but the last. Of dependent rows only rounding noise is left there. */
  private hasLastPivot(): boolean {
    const last = this._aDiag.length - 1;
    const eliminated = last > 0 ? this._aLeft[last] * this._aRight[last - 1] : 0;
    return Math.abs(this._aDiag[last]) > Geometry.smallFloatingPoint * Math.abs(eliminated);
  }

  /** Turns the factors back into the matrix; false when there are none after a failure. */
  defactor(): boolean {
    if (this._dataState !== DataState.FactorOK) return this._dataState === DataState.RawMatrix;
    // From the bottom up: each row needs the pivot of the one before.
    for (let i = this._aDiag.length - 1; i > 0; i--) {
      this._aDiag[i] += this._aLeft[i] * this._aRight[i - 1];
      this._aLeft[i] *= this._aDiag[i - 1];
    }
    this._dataState = DataState.RawMatrix;
    return true;
  }

  /** Sets b to A x, whether the matrix is factored or not; false when factoring failed. */
  multiplyAX(): boolean {
    if (this._dataState === DataState.FactorFailed) return false;
    const left = this._aLeft;
    const diag = this._aDiag;
    const right = this._aRight;
    const x = this._x;
    const b = this._b;
    const last = x.length - 1;
    for (let i = 0; i < last; i++) b[i] = diag[i] * x[i] + right[i] * x[i + 1];
    b[last] = diag[last] * x[last];
    // The factor L acts on U x, which is still there for the rows above.
    const source = this._dataState === DataState.FactorOK ? b : x;
    for (let i = last; i > 0; i--) b[i] += left[i] * source[i - 1];
    return true;
  }

  /**
   * The same with points: fills the second array with new points.
   * @param pointX one point a row
   */
  multiplyAXPoints(pointX: readonly Point3d[], pointB: Point3d[]): boolean {
    pointB.length = 0;
    for (let i = 0; i < pointX.length; i++) pointB.push(Point3d.createZero());
    if (this._dataState === DataState.FactorFailed) return false;
    const last = this._aDiag.length - 1;
    for (let i = 0; i <= last; i++) {
      addScaled(pointB[i], pointX[i], this._aDiag[i]);
      if (i < last) addScaled(pointB[i], pointX[i + 1], this._aRight[i]);
    }
    const source = this._dataState === DataState.FactorOK ? pointB : pointX;
    for (let i = last; i > 0; i--) addScaled(pointB[i], source[i - 1], this._aLeft[i]);
    return true;
  }

  /**
   * Solves for points, each coordinate on its own. The solution replaces the coordinates of the points in `vectorX`,
   * which may be the same array, and gets as many points as there are rows.
   * @returns false when there are too few right sides or no single solution
   */
  factorAndBackSubstitutePointArrays(vectorB: readonly Point3d[], vectorX: Point3d[]): boolean {
    const numRows = this._aDiag.length;
    if (vectorB.length < numRows) return false;
    while (vectorX.length < numRows) vectorX.push(Point3d.createZero());
    vectorX.length = numRows;
    if (!this.factor() || !this.hasLastPivot()) return false;
    if (vectorB !== vectorX) for (let i = 0; i < numRows; i++) vectorX[i].setFrom(vectorB[i]);
    for (let i = 1; i < numRows; i++) addScaled(vectorX[i], vectorX[i - 1], -this._aLeft[i]);
    for (let i = numRows - 1; i >= 0; i--) {
      const point = vectorX[i];
      if (i + 1 < numRows) addScaled(point, vectorX[i + 1], -this._aRight[i]);
      const reciprocal = 1 / this._aDiag[i];
      point.set(point.x * reciprocal, point.y * reciprocal, point.z * reciprocal);
    }
    return true;
  }

  copy(): TriDiagonalSystem {
    const copy = new TriDiagonalSystem(this._aDiag.length);
    copy._aLeft.set(this._aLeft);
    copy._aDiag.set(this._aDiag);
    copy._aRight.set(this._aRight);
    copy._b.set(this._b);
    copy._x.set(this._x);
    copy._dataState = this._dataState;
    return copy;
  }
}

function addScaled(point: Point3d, other: Point3d, scale: number): void {
  point.x += scale * other.x;
  point.y += scale * other.y;
  point.z += scale * other.z;
}
