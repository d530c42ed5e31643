import type { Angle } from "#geometry/foundation/Angle.ts";
import { AxisIndex, AxisOrder, Geometry } from "#geometry/foundation/Geometry.ts";
import { Vector3d } from "#geometry/foundation/Point3d.ts";
import type { Point4d } from "#geometry/foundation/Point4d.ts";
import type { XYAndZ } from "#geometry/foundation/XYZProps.ts";
import {
  xyPlusMatrixTimesXY,
  xyzMinusMatrixTimesXYZ,
  xyzPlusMatrixTimesCoordinates,
  xyzPlusMatrixTimesCoordinatesToFloat64Array,
  xyzPlusMatrixTimesWeightedCoordinates,
  xyzPlusMatrixTimesWeightedCoordinatesToFloat64Array,
  xyzPlusMatrixTimesXYZ,
  xyzPlusMatrixTimesXYZInPlace,
} from "./affineProducts.ts";
import { InverseMatrixState } from "./Matrix3dBase.ts";
import { Matrix3dInPlace } from "./Matrix3dInPlace.ts";
import { createNineZeros, type MatrixEntries } from "./MatrixEntries.ts";
import {
  type AxisAndAngle,
  axisAndAngleOfRotation,
  computeQuatTerm,
  quaternionFromMatrix,
  setMatrixFromQuaternion,
} from "./matrix3dQuaternions.ts";
import { PackedMatrix3dOps, type PackedMatrix3dProduct } from "./PackedMatrix3dOps.ts";
import { perpendicularFavorPlaneContainingZ, perpendicularFavorXYPlane, writeRigidFrame } from "./rigidFrame.ts";
import type { Transform } from "./Transform.ts";

const { unknown, inverseStored, singular } = InverseMatrixState;
const { multiplyMatrixMatrix, multiplyMatrixMatrixTranspose, multiplyMatrixTransposeMatrix, copy, copyTransposed } =
  PackedMatrix3dOps;

/** Rows of three numbers each, or all nine numbers row by row. */
export type Matrix3dProps = readonly (readonly number[])[] | readonly number[];

/** A rotation and the factor that takes it to the matrix it came from, negative for a mirror. */
export interface RigidAxesAndScale {
  readonly rigidAxes: Matrix3d;
  readonly scale: number;
}

/**
 * A 3x3 matrix: a rotation, scale, skew or mirror, the linear part of a `Transform`, the axes of a frame (its
 * columns). It keeps its inverse, and products and scalings carry a known inverse along, so that chains of rotations
 * and scales never invert anything.
 */
export class Matrix3d extends Matrix3dInPlace {
  /** An identity matrix of the caller's own. */
  static get identity(): Matrix3d {
    return Matrix3d.createIdentity();
  }

  /** The result itself, or a new zero matrix for the caller to fill. */
  static _create(result?: Matrix3d): Matrix3d {
    return result ?? new Matrix3d();
  }

  /** Takes over the arrays. An inverse is believed, not checked. */
  static createCapture(coffs: MatrixEntries, inverseCoffs?: MatrixEntries): Matrix3d {
    return new Matrix3d(coffs, inverseCoffs);
  }

  static createIdentity(result?: Matrix3d): Matrix3d {
    const matrix = Matrix3d._create(result);
    matrix.setIdentity();
    return matrix;
  }

  static createRowValues(
    axx: number,
    axy: number,
    axz: number,
    ayx: number,
    ayy: number,
    ayz: number,
    azx: number,
    azy: number,
    azz: number,
    result?: Matrix3d,
  ): Matrix3d {
    const matrix = Matrix3d._create(result);
    matrix.setRowValues(axx, axy, axz, ayx, ayy, ayz, azx, azy, azz);
    return matrix;
  }

  static createColumns(vectorU: XYAndZ, vectorV: XYAndZ, vectorW: XYAndZ, result?: Matrix3d): Matrix3d {
    const matrix = Matrix3d._create(result);
    matrix.setColumns(vectorU, vectorV, vectorW);
    return matrix;
  }

  static createRows(vectorU: XYAndZ, vectorV: XYAndZ, vectorW: XYAndZ, result?: Matrix3d): Matrix3d {
    const { x, y, z } = vectorU;
    return Matrix3d.createRowValues(x, y, z, vectorV.x, vectorV.y, vectorV.z, vectorW.x, vectorW.y, vectorW.z, result);
  }

  /** Puts the vectors into the columns that the letters of the order name in turn; a missing vector gives zeros. */
  static createColumnsInAxisOrder(
    axisOrder: AxisOrder,
    vectorU?: XYAndZ,
    vectorV?: XYAndZ,
    vectorW?: XYAndZ,
    result?: Matrix3d,
  ): Matrix3d {
    const matrix = Matrix3d._create(result);
    matrix.setColumn(Geometry.axisOrderToAxis(axisOrder, 0), vectorU);
    matrix.setColumn(Geometry.axisOrderToAxis(axisOrder, 1), vectorV);
    matrix.setColumn(Geometry.axisOrderToAxis(axisOrder, 2), vectorW);
    return matrix;
  }

  /** Like `createColumnsInAxisOrder`, with the vectors first. */
  static createShuffledColumns(
    vectorU: XYAndZ,
    vectorV: XYAndZ,
    vectorW: XYAndZ,
    axisOrder: AxisOrder,
    result?: Matrix3d,
  ): Matrix3d {
    return Matrix3d.createColumnsInAxisOrder(axisOrder, vectorU, vectorV, vectorW, result);
  }

  static createScale(sx: number, sy: number, sz: number, result?: Matrix3d): Matrix3d {
    const matrix = Matrix3d._create(result);
    matrix.setRowValues(sx, 0, 0, 0, sy, 0, 0, 0, sz);
    if (sx === 0 || sy === 0 || sz === 0) {
      matrix.inverseState = singular;
    } else {
      const inverse = matrix.createInverseCoffsWithZeros().fill(0);
      inverse[0] = 1 / sx;
      inverse[4] = 1 / sy;
      inverse[8] = 1 / sz;
      matrix.inverseState = inverseStored;
    }
    return matrix;
  }

  static createUniformScale(scale: number): Matrix3d {
    return Matrix3d.createScale(scale, scale, scale);
  }

  static fromJSON(json?: unknown): Matrix3d {
    const matrix = new Matrix3d();
    matrix.setFromJSON(json);
    return matrix;
  }

  /**
   * Reads rows of three numbers (longer rows are fine, so the three rows of a transform are too), nine numbers row by
   * row, or four for the xy part alone. Nothing, or an array of another shape, gives zeros.
   */
  setFromJSON(json?: unknown): void {
    this.inverseState = unknown;
    if (json instanceof Matrix3d) {
      this.setFrom(json);
    } else if (Geometry.isArrayOfNumberArray(json, 3, 3)) {
      const [x, y, z] = json;
      this.setRowValues(x[0], x[1], x[2], y[0], y[1], y[2], z[0], z[1], z[2]);
    } else if (Geometry.isNumberArray(json, 4) && json.length === 9) {
      for (let i = 0; i < 9; i++) this.coffs[i] = json[i];
    } else if (Geometry.isNumberArray(json, 4) && json.length === 4) {
      this.setRowValues(json[0], json[1], 0, json[2], json[3], 0, 0, 0, 1);
    } else if (!json || Array.isArray(json)) {
      this.setRowValues(0, 0, 0, 0, 0, 0, 0, 0, 0);
    }
  }

  toJSON(): number[][] {
    const coffs = this.coffs;
    return [
      [coffs[0], coffs[1], coffs[2]],
      [coffs[3], coffs[4], coffs[5]],
      [coffs[6], coffs[7], coffs[8]],
    ];
  }

  clone(result?: Matrix3d): Matrix3d {
    const matrix = Matrix3d._create(result);
    matrix.setFrom(this);
    return matrix;
  }

  /** A perpendicular of the same size, in the xy plane unless the vector is close to the z axis. */
  static readonly createPerpendicularVectorFavorXYPlane = perpendicularFavorXYPlane;

  /** A perpendicular (not a unit vector) in a vertical plane through the vector. */
  static readonly createPerpendicularVectorFavorPlaneContainingZ = perpendicularFavorPlaneContainingZ;

  /**
   * The rigid matrix with A's direction in the column of the order's first letter and the part of B across A in that
   * of the second. A mirror for a left-handed order; `undefined` when A is zero or parallel to B.
   */
  static createRigidFromColumns(
    vectorA: XYAndZ,
    vectorB: XYAndZ,
    axisOrder: AxisOrder,
    result?: Matrix3d,
  ): Matrix3d | undefined {
    const matrix = Matrix3d._create(result);
    if (!writeRigidFrame(vectorA, vectorB, axisOrder, matrix.coffs)) return undefined;
    matrix.setupInverseTranspose();
    return matrix;
  }

  /**
   * The rigid matrix with A's direction in the column of the order's first letter and a horizontal second axis, unless
   * A is close to the z axis. The identity for a zero vector.
   */
  static createRigidHeadsUp(vectorA: XYAndZ, axisOrder: AxisOrder = AxisOrder.ZXY, result?: Matrix3d): Matrix3d {
    const across = perpendicularFavorXYPlane(vectorA, scratchVector);
    return Matrix3d.createRigidFromColumns(vectorA, across, axisOrder, result) ?? Matrix3d.createIdentity(result);
  }

  /** `createRigidFromColumns` of the two columns that the order names first. The third is not read. */
  static createRigidFromMatrix3d(
    source: Matrix3d,
    axisOrder: AxisOrder = AxisOrder.XYZ,
    result?: Matrix3d,
  ): Matrix3d | undefined {
    return Matrix3d.createRigidFromColumns(
      source.getColumn(Geometry.axisOrderToAxis(axisOrder, 0), scratchVector),
      source.getColumn(Geometry.axisOrderToAxis(axisOrder, 1), otherScratchVector),
      axisOrder,
      result,
    );
  }

  /**
   * The axes of a view whose z column points towards the eye: x is horizontal, y up on the screen. Seen from straight
   * above or below, x stays x.
   */
  static createRigidViewAxesZTowardsEye(x: number, y: number, z: number, result?: Matrix3d): Matrix3d {
    const eye = Vector3d.create(x, y, z, scratchVector);
    const level = Geometry.hypotenuseXY(x, y);
    const isVertical = level <= Geometry.smallAngleRadians * Math.abs(z);
    const right = isVertical
      ? Vector3d.create(1, 0, 0, otherScratchVector)
      : Vector3d.create(-y / level, x / level, 0, otherScratchVector);
    return Matrix3d.createRigidFromColumns(eye, right, AxisOrder.ZXY, result) ?? Matrix3d.createIdentity(result);
  }

  /** The right-handed turn about an axis of any length; `undefined` for a zero axis. */
  static createRotationAroundVector(axis: XYAndZ, angle: Angle, result?: Matrix3d): Matrix3d | undefined {
    const length = Geometry.correctSmallFraction(Geometry.hypotenuseXYZ(axis.x, axis.y, axis.z));
    if (length === 0) return undefined;
    const x = axis.x / length;
    const y = axis.y / length;
    const z = axis.z / length;
    return Matrix3d.createRotationFromUnitAxis(x, y, z, angle.cos(), angle.sin(), result);
  }

  private static createRotationFromUnitAxis(
    x: number,
    y: number,
    z: number,
    c: number,
    s: number,
    result?: Matrix3d,
  ): Matrix3d {
    const v = 1 - c;
    const matrix = Matrix3d.createRowValues(
      x * x * v + c,
      x * y * v - s * z,
      x * z * v + s * y,
      y * x * v + s * z,
      y * y * v + c,
      y * z * v - s * x,
      z * x * v - s * y,
      z * y * v + s * x,
      z * z * v + c,
      result,
    );
    matrix.setupInverseTranspose();
    return matrix;
  }

  /** The right-handed turn about a principal axis. */
  static createRotationAroundAxisIndex(axisIndex: AxisIndex, angle: Angle, result?: Matrix3d): Matrix3d {
    const axis = axisIndex === AxisIndex.X || axisIndex === AxisIndex.Y ? axisIndex : AxisIndex.Z;
    return Matrix3d.createRotationFromPrincipalAxis(axis, angle.cos(), angle.sin(), result);
  }

  /** The turn by +90 degrees about a principal axis (cyclic index). */
  static create90DegreeRotationAroundAxis(axisIndex: number): Matrix3d {
    return Matrix3d.createRotationFromPrincipalAxis(Geometry.cyclic3dAxis(axisIndex), 0, 1);
  }

  private static createRotationFromPrincipalAxis(axis: number, c: number, s: number, result?: Matrix3d): Matrix3d {
    const matrix = Matrix3d.createIdentity(result);
    const i = (axis + 1) % 3;
    const j = (axis + 2) % 3;
    matrix.coffs[4 * i] = c;
    matrix.coffs[4 * j] = c;
    matrix.coffs[3 * i + j] = -s;
    matrix.coffs[3 * j + i] = s;
    matrix.setupInverseTranspose();
    return matrix;
  }

  /** Part of the turn that takes A's direction to B's; `undefined` when either vector is too short to have one. */
  static createPartialRotationVectorToVector(
    vectorA: XYAndZ,
    fraction: number,
    vectorB: XYAndZ,
    result?: Matrix3d,
  ): Matrix3d | undefined {
    const lengthA = Geometry.hypotenuseXYZ(vectorA.x, vectorA.y, vectorA.z);
    const lengthB = Geometry.hypotenuseXYZ(vectorB.x, vectorB.y, vectorB.z);
    if (Geometry.isSmallMetricDistance(lengthA) || Geometry.isSmallMetricDistance(lengthB)) return undefined;
    // Unit vectors, so that how parallel they are doesn't depend on their lengths.
    const a = Vector3d.create(vectorA.x / lengthA, vectorA.y / lengthA, vectorA.z / lengthA, scratchVector);
    const b = Vector3d.create(vectorB.x / lengthB, vectorB.y / lengthB, vectorB.z / lengthB, otherScratchVector);
    const cosine = a.dotProduct(b);
    let up = a.crossProduct(b, otherScratchVector);
    let sine = up.magnitude();
    let radians = Math.atan2(sine, cosine);
    if (Geometry.correctSmallFraction(sine) === 0) {
      if (cosine > 0) return Matrix3d.createIdentity(result);
      up = perpendicularFavorPlaneContainingZ(a, otherScratchVector);
      sine = up.magnitude();
      radians = Math.PI;
    }
    const turn = fraction * radians;
    return Matrix3d.createRotationFromUnitAxis(
      up.x / sine,
      up.y / sine,
      up.z / sine,
      Math.cos(turn),
      Math.sin(turn),
      result,
    );
  }

  /** The turn that takes A's direction to B's; `undefined` when either vector is too short to have one. */
  static createRotationVectorToVector(vectorA: XYAndZ, vectorB: XYAndZ, result?: Matrix3d): Matrix3d | undefined {
    return Matrix3d.createPartialRotationVectorToVector(vectorA, 1, vectorB, result);
  }

  /**
   * Moves every vector along the sweep into the plane through the origin with this normal; `undefined` when the sweep runs
   * within the plane.
   */
  static createFlattenAlongVectorToPlane(sweepVector: XYAndZ, planeNormal: XYAndZ): Matrix3d | undefined {
    const dot = sweepVector.x * planeNormal.x + sweepVector.y * planeNormal.y + sweepVector.z * planeNormal.z;
    const factor = Geometry.conditionalDivideCoordinate(1, -dot);
    if (factor === undefined) return undefined;
    const matrix = Matrix3d.createIdentity();
    matrix.addScaledOuterProductInPlace(sweepVector, planeNormal, factor);
    return matrix;
  }

  static readonly xyzPlusMatrixTimesXYZ = xyzPlusMatrixTimesXYZ;
  static readonly xyzPlusMatrixTimesXYZInPlace = xyzPlusMatrixTimesXYZInPlace;
  static readonly xyzPlusMatrixTimesCoordinates = xyzPlusMatrixTimesCoordinates;
  static readonly xyzMinusMatrixTimesXYZ = xyzMinusMatrixTimesXYZ;
  static readonly xyzPlusMatrixTimesWeightedCoordinates = xyzPlusMatrixTimesWeightedCoordinates;
  static readonly xyzPlusMatrixTimesWeightedCoordinatesToFloat64Array =
    xyzPlusMatrixTimesWeightedCoordinatesToFloat64Array;
  static readonly xyzPlusMatrixTimesCoordinatesToFloat64Array = xyzPlusMatrixTimesCoordinatesToFloat64Array;
  static readonly xyPlusMatrixTimesXY = xyPlusMatrixTimesXY;

  /** The inverse, which in turn knows this matrix as its own; `undefined` for a singular matrix. */
  inverse(result?: Matrix3d): Matrix3d | undefined {
    const inverse = this.solver;
    if (!inverse) return undefined;
    const matrix = Matrix3d._create(result);
    const back = matrix.createInverseCoffsWithZeros();
    for (let i = 0; i < 9; i++) {
      const entry = this.coffs[i];
      matrix.coffs[i] = inverse[i];
      back[i] = entry;
    }
    matrix.inverseState = inverseStored;
    return matrix;
  }

  transpose(result?: Matrix3d): Matrix3d {
    const matrix = Matrix3d._create(result);
    const inverse = this.inverseCoffs;
    copyTransposed(this.coffs, matrix.coffs);
    if (inverse) copyTransposed(inverse, matrix.createInverseCoffsWithZeros());
    matrix.inverseState = this.inverseState;
    return matrix;
  }

  transposeInPlace(): void {
    this.transpose(this);
  }

  /** this other */
  multiplyMatrixMatrix(other: Matrix3d, result?: Matrix3d): Matrix3d {
    const matrix = Matrix3d._create(result);
    matrix.carryInverse(multiplyMatrixMatrix, other, this);
    multiplyMatrixMatrix(this.coffs, other.coffs, matrix.coffs);
    return matrix;
  }

  /** this otherᵀ */
  multiplyMatrixMatrixTranspose(other: Matrix3d, result?: Matrix3d): Matrix3d {
    const matrix = Matrix3d._create(result);
    matrix.carryInverse(multiplyMatrixTransposeMatrix, other, this);
    multiplyMatrixMatrixTranspose(this.coffs, other.coffs, matrix.coffs);
    return matrix;
  }

  /** thisᵀ other */
  multiplyMatrixTransposeMatrix(other: Matrix3d, result?: Matrix3d): Matrix3d {
    const matrix = Matrix3d._create(result);
    matrix.carryInverse(multiplyMatrixMatrixTranspose, other, this);
    multiplyMatrixTransposeMatrix(this.coffs, other.coffs, matrix.coffs);
    return matrix;
  }

  /** Gives a product the inverse that follows from those of its factors, either of which may be this matrix. */
  private carryInverse(product: PackedMatrix3dProduct, a: Matrix3d, b: Matrix3d): void {
    const isSingular = a.inverseState === singular || b.inverseState === singular;
    this.finishInverseCoffs(product, a.inverseCoffs, b.inverseCoffs);
    if (isSingular) this.inverseState = singular;
  }

  /** Holds a product until both arrays of the result, which may be an operand, can be overwritten. */
  private static readonly productBuffer = createNineZeros();

  /** this other⁻¹; `undefined` when the other is singular. */
  multiplyMatrixMatrixInverse(other: Matrix3d, result?: Matrix3d): Matrix3d | undefined {
    const inverse = other.solver;
    if (!inverse) return undefined;
    const matrix = Matrix3d._create(result);
    multiplyMatrixMatrix(this.coffs, inverse, Matrix3d.productBuffer);
    matrix.finishInverseCoffs(multiplyMatrixMatrix, other.coffs, this.inverseCoffs);
    copy(Matrix3d.productBuffer, matrix.coffs);
    return matrix;
  }

  /** this⁻¹ other; `undefined` when this matrix is singular. */
  multiplyMatrixInverseMatrix(other: Matrix3d, result?: Matrix3d): Matrix3d | undefined {
    const inverse = this.solver;
    if (!inverse) return undefined;
    const matrix = Matrix3d._create(result);
    multiplyMatrixMatrix(inverse, other.coffs, Matrix3d.productBuffer);
    matrix.finishInverseCoffs(multiplyMatrixMatrix, other.inverseCoffs, this.coffs);
    copy(Matrix3d.productBuffer, matrix.coffs);
    return matrix;
  }

  /** The transform that applies the other one first and then this matrix. */
  multiplyMatrixTransform(transform: Transform, result?: Transform): Transform {
    return transform.multiplyMatrixFromLeft(this, result);
  }

  /** The matrix with its columns multiplied by the three factors. */
  scaleColumns(scaleX: number, scaleY: number, scaleZ: number, result?: Matrix3d): Matrix3d {
    const matrix = this.clone(result);
    matrix.scaleColumnsInPlace(scaleX, scaleY, scaleZ);
    return matrix;
  }

  /** The matrix with its rows multiplied by the three factors. */
  scaleRows(scaleX: number, scaleY: number, scaleZ: number, result?: Matrix3d): Matrix3d {
    const matrix = this.clone(result);
    matrix.scaleRowsInPlace(scaleX, scaleY, scaleZ);
    return matrix;
  }

  /** Splits a matrix whose columns are perpendicular and equally long; `undefined` for any other. */
  factorRigidWithSignedScale(result?: Matrix3d): RigidAxesAndScale | undefined {
    // Looked at in the size of 1: the tolerances would pass any tiny matrix and refuse a rotation scaled to millions.
    const size = this.maxAbs();
    if (!(size > 0 && size < Number.POSITIVE_INFINITY)) return undefined;
    const products = this.scaleColumns(1 / size, 1 / size, 1 / size, scratchMatrix);
    const scaleSquared = products.multiplyMatrixMatrixTranspose(products, products).sameDiagonalScale();
    if (scaleSquared === undefined || scaleSquared <= 0) return undefined;
    const scale = Math.sqrt(scaleSquared) * (this.determinant() > 0 ? size : -size);
    return { rigidAxes: this.scaleColumns(1 / scale, 1 / scale, 1 / scale, result), scale };
  }

  /**
   * Splits the matrix into rotation times skew. When its columns don't fix a rotation: false, with the identity and a
   * copy of the matrix.
   */
  factorRigidSkew(rotation: Matrix3d, skew: Matrix3d, axisOrder: AxisOrder = AxisOrder.XYZ): boolean {
    if (Matrix3d.createRigidFromMatrix3d(this, axisOrder, rotation)) {
      rotation.multiplyMatrixTransposeMatrix(this, skew);
      return true;
    }
    rotation.setIdentity();
    skew.setFrom(this);
    return false;
  }

  /**
   * The unit eigenvectors of this symmetric matrix, as columns, and their eigenvalues, in no particular order. False
   * when they can't be found: the matrix holds infinities or NaN.
   */
  symmetricEigenvectors(eigenvectors: Matrix3d, eigenvalues: Vector3d): boolean {
    const lambda = this.clone(scratchMatrix);
    const tolerance = Geometry.smallFloatingPoint * Math.sqrt(lambda.sumSquares());
    let isDiagonal = false;
    eigenvectors.setIdentity();
    for (let sweep = 0; sweep < 10 && !isDiagonal; sweep++) {
      const offDiagonal =
        lambda.applySymmetricJacobi(0, 1, eigenvectors, lambda) +
        lambda.applySymmetricJacobi(0, 2, eigenvectors, lambda) +
        lambda.applySymmetricJacobi(1, 2, eigenvectors, lambda);
      isDiagonal = offDiagonal <= tolerance;
    }
    eigenvalues.set(lambda.coffs[0], lambda.coffs[4], lambda.coffs[8]);
    return isDiagonal;
  }

  /** Axis and angle (0 to 180 degrees) of a rotation; not `ok` for any other matrix. */
  getAxisAndAngleOfRotation(): AxisAndAngle {
    return axisAndAngleOfRotation(this, this.isRigid());
  }

  /** The transpose of the turn that the quaternion (x, y, z, w) does; the identity for a zero one. */
  static createFromQuaternion(quaternion: Point4d): Matrix3d {
    const matrix = new Matrix3d();
    setMatrixFromQuaternion(matrix, quaternion);
    return matrix;
  }

  /** The unit quaternion that `createFromQuaternion` makes this rotation from. */
  toQuaternion(result?: Point4d): Point4d {
    return quaternionFromMatrix(this, result);
  }

  static readonly computeQuatTerm = computeQuatTerm;
}

// Scratch space: each call overwrites these.
const scratchVector = Vector3d.createZero();
const otherScratchVector = Vector3d.createZero();
const scratchMatrix = new Matrix3d();
