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
  private readonly aLeft: Float64Array;
  private readonly aDiag: Float64Array;
  private readonly aRight: Float64Array;
  private readonly b: Float64Array;
  private readonly x: Float64Array;
  private dataState: DataState = DataState.RawMatrix;

  /** Starts with zeros everywhere. */
  constructor(numRows: number) {
    this.aLeft = new Float64Array(numRows);
    this.aDiag = new Float64Array(numRows);
    this.aRight = new Float64Array(numRows);
    this.b = new Float64Array(numRows);
    this.x = new Float64Array(numRows);
  }

  /** Zeros everywhere, ready for new equations. */
  reset(): void {
    this.aLeft.fill(0);
    this.aDiag.fill(0);
    this.aRight.fill(0);
    this.b.fill(0);
    this.x.fill(0);
    this.dataState = DataState.RawMatrix;
  }

  /** Adds to the coefficients of a row. */
  addToRow(row: number, left: number, diag: number, right: number): void {
    this.aLeft[row] += left;
    this.aDiag[row] += diag;
    this.aRight[row] += right;
  }

  /** Adds to the right side of a row. */
  addToB(row: number, bb: number): void {
    this.b[row] += bb;
  }

  getX(row: number): number {
    return this.x[row];
  }

  /** Factors the matrix unless that is done. False when a pivot is too small; only `reset` leads on from there. */
  factor(): boolean {
    if (this.dataState !== DataState.RawMatrix) return this.dataState === DataState.FactorOK;
    this.dataState = DataState.FactorFailed;
    const left = this.aLeft;
    const diag = this.aDiag;
    const right = this.aRight;
    for (let i = 1; i < diag.length; i++) {
      const quotient = left[i] / diag[i - 1];
      if (!(Math.abs(quotient) <= Geometry.largeFractionResult)) return false;
      left[i] = quotient;
      diag[i] -= quotient * right[i - 1];
    }
    this.dataState = DataState.FactorOK;
    return true;
  }

  /** Solves for x, and leaves b as it is. False, with x unchanged, when the equations have no single solution. */
  factorAndBackSubstitute(): boolean {
    if (!this.factor() || !this.hasLastPivot()) return false;
    const left = this.aLeft;
    const diag = this.aDiag;
    const right = this.aRight;
    const x = this.x;
    const last = x.length - 1;
    x.set(this.b);
    for (let i = 1; i <= last; i++) x[i] -= left[i] * x[i - 1];
    x[last] /= diag[last];
    for (let i = last - 1; i >= 0; i--) x[i] = (x[i] - right[i] * x[i + 1]) / diag[i];
    return true;
  }

  /** Factoring divides by all pivots but the last. Of dependent rows only rounding noise is left there. */
  private hasLastPivot(): boolean {
    const last = this.aDiag.length - 1;
    const eliminated = last > 0 ? this.aLeft[last] * this.aRight[last - 1] : 0;
    return Math.abs(this.aDiag[last]) > Geometry.smallFloatingPoint * Math.abs(eliminated);
  }

  /** Turns the factors back into the matrix; false when there are none after a failure. */
  defactor(): boolean {
    if (this.dataState !== DataState.FactorOK) return this.dataState === DataState.RawMatrix;
    // From the bottom up: each row needs the pivot of the one before.
    for (let i = this.aDiag.length - 1; i > 0; i--) {
      this.aDiag[i] += this.aLeft[i] * this.aRight[i - 1];
      this.aLeft[i] *= this.aDiag[i - 1];
    }
    this.dataState = DataState.RawMatrix;
    return true;
  }

  /** Sets b to A x, whether the matrix is factored or not; false when factoring failed. */
  multiplyAX(): boolean {
    if (this.dataState === DataState.FactorFailed) return false;
    const left = this.aLeft;
    const diag = this.aDiag;
    const right = this.aRight;
    const x = this.x;
    const b = this.b;
    const last = x.length - 1;
    for (let i = 0; i < last; i++) b[i] = diag[i] * x[i] + right[i] * x[i + 1];
    b[last] = diag[last] * x[last];
    // The factor L acts on U x, which is still there for the rows above.
    const source = this.dataState === DataState.FactorOK ? b : x;
    for (let i = last; i > 0; i--) b[i] += left[i] * source[i - 1];
    return true;
  }

  /**
   * Like `multiplyAX`, with points: fills the second array with new points.
   * @param pointX one point a row
   */
  multiplyAXPoints(pointX: readonly Point3d[], pointB: Point3d[]): boolean {
    pointB.length = 0;
    for (let i = 0; i < pointX.length; i++) pointB.push(Point3d.createZero());
    if (this.dataState === DataState.FactorFailed) return false;
    const last = this.aDiag.length - 1;
    for (let i = 0; i <= last; i++) {
      addScaled(pointB[i], pointX[i], this.aDiag[i]);
      if (i < last) addScaled(pointB[i], pointX[i + 1], this.aRight[i]);
    }
    const source = this.dataState === DataState.FactorOK ? pointB : pointX;
    for (let i = last; i > 0; i--) addScaled(pointB[i], source[i - 1], this.aLeft[i]);
    return true;
  }

  /**
   * Solves for points, each coordinate on its own. The solution replaces the coordinates of the points in `vectorX`,
   * which may be the same array, and gets as many points as there are rows.
   * @returns false when there are too few right sides or no single solution
   */
  factorAndBackSubstitutePointArrays(vectorB: readonly Point3d[], vectorX: Point3d[]): boolean {
    const numRows = this.aDiag.length;
    if (vectorB.length < numRows) return false;
    while (vectorX.length < numRows) vectorX.push(Point3d.createZero());
    vectorX.length = numRows;
    if (!this.factor() || !this.hasLastPivot()) return false;
    if (vectorB !== vectorX) for (let i = 0; i < numRows; i++) vectorX[i].setFrom(vectorB[i]);
    for (let i = 1; i < numRows; i++) addScaled(vectorX[i], vectorX[i - 1], -this.aLeft[i]);
    for (let i = numRows - 1; i >= 0; i--) {
      const point = vectorX[i];
      if (i + 1 < numRows) addScaled(point, vectorX[i + 1], -this.aRight[i]);
      const reciprocal = 1 / this.aDiag[i];
      point.set(point.x * reciprocal, point.y * reciprocal, point.z * reciprocal);
    }
    return true;
  }

  copy(): TriDiagonalSystem {
    const copy = new TriDiagonalSystem(this.aDiag.length);
    copy.aLeft.set(this.aLeft);
    copy.aDiag.set(this.aDiag);
    copy.aRight.set(this.aRight);
    copy.b.set(this.b);
    copy.x.set(this.x);
    copy.dataState = this.dataState;
    return copy;
  }
}

function addScaled(point: Point3d, other: Point3d, scale: number): void {
  point.x += scale * other.x;
  point.y += scale * other.y;
  point.z += scale * other.z;
}
