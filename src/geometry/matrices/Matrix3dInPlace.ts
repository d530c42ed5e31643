import { Angle } from "#geometry/foundation/Angle.ts";
import { AxisOrder, Geometry } from "#geometry/foundation/Geometry.ts";
import { Vector3d } from "#geometry/foundation/Point3d.ts";
import type { XYAndZ } from "#geometry/foundation/XYZProps.ts";
import { InverseMatrixState, Matrix3dBase } from "./Matrix3dBase.ts";
import type { MatrixEntries } from "./MatrixEntries.ts";
import { writeRigidFrame } from "./rigidFrame.ts";

const { unknown, singular } = InverseMatrixState;

/** A sine below this turns nothing. */
const smallestSine = 2.0e-15;

/**
 * What a matrix can tell about its own shape, and the changes that it makes to itself: scaling, straightening, and the
 * plane rotations (Jacobi's method) that take it apart.
 */
export abstract class Matrix3dInPlace extends Matrix3dBase {
  /** Whether all entries are the same within the tolerance, a distance. */
  isAlmostEqual(other: Matrix3dBase, tol?: number): boolean {
    return (
      this.isAlmostEqualColumn(0, other, tol) &&
      this.isAlmostEqualColumn(1, other, tol) &&
      this.isAlmostEqualColumn(2, other, tol)
    );
  }

  isAlmostEqualColumn(columnIndex: 0 | 1 | 2, other: Matrix3dBase, tol?: number): boolean {
    const a = this.coffs;
    const b = other.coffs;
    const difference = Geometry.maxAbsXYZ(
      a[columnIndex] - b[columnIndex],
      a[columnIndex + 3] - b[columnIndex + 3],
      a[columnIndex + 6] - b[columnIndex + 6],
    );
    return Geometry.isDistanceWithinTol(difference, tol);
  }

  /** Whether the z columns agree, and the x and y columns do after a common turn within their plane. */
  isAlmostEqualAllowZRotation(other: Matrix3dBase, tol?: number): boolean {
    if (!this.isAlmostEqualColumn(2, other, tol)) return false;
    const a = this.coffs;
    const b = other.coffs;
    // The turn that brings the columns closest to each other.
    let cosine = 0;
    let sine = 0;
    for (let row = 0; row < 9; row += 3) {
      cosine += a[row] * b[row] + a[row + 1] * b[row + 1];
      sine += a[row] * b[row + 1] - a[row + 1] * b[row];
    }
    const size = Geometry.hypotenuseXY(cosine, sine);
    const c = size === 0 ? 1 : cosine / size;
    const s = size === 0 ? 0 : sine / size;
    for (let row = 0; row < 9; row += 3) {
      const x = a[row] - c * b[row] - s * b[row + 1];
      const y = a[row + 1] - c * b[row + 1] + s * b[row];
      if (!Geometry.isDistanceWithinTol(Geometry.maxAbsXY(x, y), tol)) return false;
    }
    return true;
  }

  isExactEqual(other: Matrix3dBase): boolean {
    for (let i = 0; i < 9; i++) if (this.coffs[i] !== other.coffs[i]) return false;
    return true;
  }

  /** Close enough to the identity to be left out, even for coordinates far from the origin. */
  get isIdentity(): boolean {
    for (let i = 0; i < 9; i++) {
      if (!(Math.abs(this.coffs[i] - (i % 4 === 0 ? 1 : 0)) <= Geometry.smallFraction)) return false;
    }
    return true;
  }

  /** Whether the columns are perpendicular unit vectors and right-handed, as closely as rotations get stored. */
  isRigid(): boolean {
    const coffs = this.coffs;
    for (let i = 0; i < 3; i++) {
      for (let j = i; j < 3; j++) {
        const dot = coffs[i] * coffs[j] + coffs[i + 3] * coffs[j + 3] + coffs[i + 6] * coffs[j + 6];
        if (!Geometry.isSameCoordinate(dot, i === j ? 1 : 0)) return false;
      }
    }
    return this.determinant() > 0;
  }

  /** Whether the matrix only swaps and reverses axes, exactly. */
  get isSignedPermutation(): boolean {
    let count = 0;
    for (let row = 0; row < 3; row++) {
      for (let column = 0; column < 3; column++) {
        const entry = this.at(row, column);
        if (entry === 0) continue;
        if (Math.abs(entry) !== 1) return false;
        if (this.at(row + 1, column) !== 0 || this.at(row + 2, column) !== 0) return false;
        if (this.at(row, column + 1) !== 0 || this.at(row, column + 2) !== 0) return false;
        count++;
      }
    }
    return count === 3;
  }

  /** The diagonal entry of a diagonal matrix that scales all axes alike, else nothing. */
  sameDiagonalScale(): number | undefined {
    const coffs = this.coffs;
    const sum = this.sumSquares();
    const offDiagonal = Math.sqrt(Math.abs(sum - this.sumDiagonalSquares()));
    const isSame =
      offDiagonal <= Geometry.smallAngleRadians * (1 + Math.sqrt(sum)) &&
      Geometry.isSameCoordinate(coffs[0], coffs[4]) &&
      Geometry.isSameCoordinate(coffs[0], coffs[8]);
    return isSame ? coffs[0] : undefined;
  }

  /**
   * How far the matrix is from flattening space: the size of the determinant over the summed lengths of the columns.
   * 1/3 for a rotation, 0 for a matrix with a zero column.
   */
  conditionNumber(): number {
    const lengths = this.columnXMagnitude() + this.columnYMagnitude() + this.columnZMagnitude();
    return Geometry.safeDivideFraction(Math.abs(this.determinant()), lengths, 0);
  }

  scaleColumnsInPlace(scaleX: number, scaleY: number, scaleZ: number): void {
    scaleEntries(this.coffs, 1, scaleX, scaleY, scaleZ);
    this.divideInverse(3, scaleX, scaleY, scaleZ);
  }

  scaleRowsInPlace(scaleX: number, scaleY: number, scaleZ: number): void {
    scaleEntries(this.coffs, 3, scaleX, scaleY, scaleZ);
    this.divideInverse(1, scaleX, scaleY, scaleZ);
  }

  /** Divides the rows (step 3) or columns (step 1) of a stored inverse by the factors. */
  private divideInverse(step: 1 | 3, scaleX: number, scaleY: number, scaleZ: number): void {
    const inverse = this.inverseCoffs;
    if (!inverse) return;
    const x = Geometry.conditionalDivideFraction(1, scaleX);
    const y = Geometry.conditionalDivideFraction(1, scaleY);
    const z = Geometry.conditionalDivideFraction(1, scaleZ);
    if (x === undefined || y === undefined || z === undefined) this.inverseState = singular;
    else scaleEntries(inverse, step, x, y, z);
  }

  /** Makes the columns unit vectors; false, with nothing changed, when one is too short. */
  normalizeColumnsInPlace(originalMagnitudes?: Vector3d): boolean {
    const x = this.columnXMagnitude();
    const y = this.columnYMagnitude();
    const z = this.columnZMagnitude();
    originalMagnitudes?.set(x, y, z);
    if (Geometry.isSmallMetricDistance(Math.min(x, y, z))) return false;
    this.scaleColumnsInPlace(1 / x, 1 / y, 1 / z);
    return true;
  }

  /** Makes the rows unit vectors; false, with nothing changed, when one is too short. */
  normalizeRowsInPlace(originalMagnitudes?: Vector3d): boolean {
    const x = this.rowXMagnitude();
    const y = this.rowYMagnitude();
    const z = this.rowZMagnitude();
    originalMagnitudes?.set(x, y, z);
    if (Geometry.isSmallMetricDistance(Math.min(x, y, z))) return false;
    this.scaleRowsInPlace(1 / x, 1 / y, 1 / z);
    return true;
  }

  /** Adds scale U Vᵀ: entry (i, j) gains scale U[i] V[j]. */
  addScaledOuterProductInPlace(vectorU: XYAndZ, vectorV: XYAndZ, scale: number): void {
    const coffs = this.coffs;
    const { x, y, z } = vectorV;
    const ux = scale * vectorU.x;
    const uy = scale * vectorU.y;
    const uz = scale * vectorU.z;
    coffs[0] += ux * x;
    coffs[1] += ux * y;
    coffs[2] += ux * z;
    coffs[3] += uy * x;
    coffs[4] += uy * y;
    coffs[5] += uy * z;
    coffs[6] += uz * x;
    coffs[7] += uz * y;
    coffs[8] += uz * z;
    this.inverseState = unknown;
  }

  /** Writes the cross product of two rows (starting at 0, 3 or 6) into a column of another packed matrix. */
  static indexedRowCrossProduct(
    source: MatrixEntries,
    rowStart0: number,
    rowStart1: number,
    dest: MatrixEntries,
    columnStart: number,
  ): void {
    crossEntries(source, rowStart0, rowStart1, 1, dest, columnStart);
  }

  /** Sets column 2 to the cross product of columns 0 and 1, given their indices. */
  indexedColumnCrossProductInPlace(colIndex0: number, colIndex1: number, colIndex2: number): void {
    crossEntries(this.coffs, colIndex0, colIndex1, 3, this.coffs, colIndex2);
    this.inverseState = unknown;
  }

  /**
   * Makes the columns perpendicular unit vectors: the one of the order's first letter keeps its direction, the second
   * its plane with the first. False, with nothing changed, when these two don't allow it.
   */
  makeRigid(axisOrder: AxisOrder = AxisOrder.XYZ): boolean {
    const size = this.maxAbs();
    if (Geometry.isSmallMetricDistance(size)) return false;
    const first = this.getColumn(Geometry.axisOrderToAxis(axisOrder, 0), scratchA);
    const second = this.getColumn(Geometry.axisOrderToAxis(axisOrder, 1), scratchB);
    first.scaleInPlace(1 / size);
    second.scaleInPlace(1 / size);
    if (!writeRigidFrame(first, second, axisOrder, this.coffs)) return false;
    this.inverseState = unknown;
    return true;
  }

  /** Makes the columns perpendicular as `makeRigid` does, without making them unit vectors. */
  axisOrderCrossProductsInPlace(axisOrder: AxisOrder): void {
    const first = Geometry.axisOrderToAxis(axisOrder, 0);
    const second = Geometry.axisOrderToAxis(axisOrder, 1);
    const third = Geometry.axisOrderToAxis(axisOrder, 2);
    this.indexedColumnCrossProductInPlace(first, second, third);
    this.indexedColumnCrossProductInPlace(third, first, second);
  }

  /** Multiplies on the left by a plane rotation: rows i and j become c Ri + s Rj and c Rj - s Ri. */
  applyGivensRowOp(i: number, j: number, c: number, s: number): void {
    turnEntries(this.coffs, 3 * i, 3 * j, 1, c, s);
    this.inverseState = unknown;
  }

  /** Multiplies on the right by its transpose: columns i and j become c Ci + s Cj and c Cj - s Ci. */
  applyGivensColumnOp(i: number, j: number, c: number, s: number): void {
    turnEntries(this.coffs, i, j, 3, c, s);
    this.inverseState = unknown;
  }

  /**
   * Turns columns i and j until they are perpendicular, the longer one first, and the rows of U against them, so that
   * this matrix times U stays. Returns the size of their dot product before, 0 when nothing needed turning.
   */
  applyJacobiColumnRotation(i: number, j: number, matrixU: Matrix3dInPlace): number {
    const coffs = this.coffs;
    let uu = 0;
    let vv = 0;
    let uv = 0;
    for (let row = 0; row < 9; row += 3) {
      const u = coffs[row + i];
      const v = coffs[row + j];
      uu += u * u;
      vv += v * v;
      uv += u * v;
    }
    const turn = jacobiRotation(uu, vv, uv);
    if (!turn) return 0;
    this.applyGivensColumnOp(i, j, turn.c, turn.s);
    matrixU.applyGivensRowOp(i, j, turn.c, turn.s);
    return Math.abs(uv);
  }

  /**
   * Splits the matrix into VD times U: mutually perpendicular columns, the longest first, and an orthogonal matrix.
   * False when that takes too long, as it does for the zero matrix.
   */
  factorPerpendicularColumns(matrixVD: Matrix3dInPlace, matrixU: Matrix3dInPlace): boolean {
    const tolerance = 1.0e-12 * this.sumSquares();
    matrixVD.setFrom(this);
    matrixU.setIdentity();
    for (let sweep = 0; sweep < 7; sweep++) {
      const offDiagonal =
        matrixVD.applyJacobiColumnRotation(0, 1, matrixU) +
        matrixVD.applyJacobiColumnRotation(0, 2, matrixU) +
        matrixVD.applyJacobiColumnRotation(1, 2, matrixU);
      if (offDiagonal < tolerance) return true;
    }
    return false;
  }

  /**
   * Turns the symmetric matrix lambda until its entry (i, j) is 0, and the columns of the eigenvectors along. Returns
   * the size of that entry before, 0 when nothing needed turning.
   */
  applySymmetricJacobi(i: number, j: number, leftEigenvectors: Matrix3dInPlace, lambda: Matrix3dInPlace): number {
    const ii = lambda.coffs[4 * i];
    const jj = lambda.coffs[4 * j];
    const ij = lambda.coffs[3 * i + j];
    if (Math.abs(ij) < Geometry.smallFloatingPoint * (ii + jj)) return 0;
    const turn = jacobiRotation(ii, jj, ij);
    if (!turn) return 0;
    lambda.applyGivensRowOp(i, j, turn.c, turn.s);
    lambda.applyGivensColumnOp(i, j, turn.c, turn.s);
    leftEigenvectors.applyGivensColumnOp(i, j, turn.c, turn.s);
    return Math.abs(ij);
  }
}

// Scratch space: each call overwrites these.
const scratchA = Vector3d.createZero();
const scratchB = Vector3d.createZero();

/**
 * The turn that makes two directions independent, given the products uu, vv and uv; `undefined` when there is nothing to
 * turn. The size of the numbers makes no difference, except that independent directions whose uu and vv are the same
 * within the metric tolerance stay in their order.
 */
function jacobiRotation(uu: number, vv: number, uv: number): { readonly c: number; readonly s: number } | undefined {
  const cosine = uu - vv;
  const sine = 2 * uv;
  const size = Math.max(Math.abs(cosine), Math.abs(sine));
  const isIndependent = Math.abs(uv) <= Geometry.smallFloatingPoint * (Math.abs(uu) + Math.abs(vv));
  if (size === 0 || (isIndependent && size < Geometry.smallMetricDistance)) return undefined;
  const turn = Angle.trigValuesToHalfAngleTrigValues(cosine / size, sine / size);
  return Math.abs(turn.s) < smallestSine ? undefined : turn;
}

/** Turns two rows (step 1) or columns (step 3) against each other. */
function turnEntries(coffs: MatrixEntries, startI: number, startJ: number, step: 1 | 3, c: number, s: number): void {
  for (let k = 0; k < 3 * step; k += step) {
    const a = coffs[startI + k];
    const b = coffs[startJ + k];
    coffs[startI + k] = c * a + s * b;
    coffs[startJ + k] = c * b - s * a;
  }
}

/** Writes the cross product of two rows (step 1) or columns (step 3) into a column. */
function crossEntries(
  source: MatrixEntries,
  start0: number,
  start1: number,
  step: 1 | 3,
  dest: MatrixEntries,
  column: number,
): void {
  const x0 = source[start0];
  const y0 = source[start0 + step];
  const z0 = source[start0 + 2 * step];
  const x1 = source[start1];
  const y1 = source[start1 + step];
  const z1 = source[start1 + 2 * step];
  dest[column] = y0 * z1 - z0 * y1;
  dest[column + 3] = z0 * x1 - x0 * z1;
  dest[column + 6] = x0 * y1 - y0 * x1;
}

/** Multiplies the columns (step 1) or rows (step 3) of a packed matrix. */
function scaleEntries(coffs: MatrixEntries, step: 1 | 3, x: number, y: number, z: number): void {
  const across = 4 - step;
  for (let i = 0; i < 3; i++) {
    coffs[i * across] *= x;
    coffs[i * across + step] *= y;
    coffs[i * across + 2 * step] *= z;
  }
}
