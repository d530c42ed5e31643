import { AxisOrder, Geometry } from "#geometry/foundation/Geometry.ts";
import { Point2d } from "#geometry/foundation/Point2d.ts";
import { Point3d, type Vector3d } from "#geometry/foundation/Point3d.ts";
import { Point4d } from "#geometry/foundation/Point4d.ts";
import type { Range3d } from "#geometry/foundation/Range3d.ts";
import type { WritableXYAndZ, XAndY, XYAndZ, XYZProps } from "#geometry/foundation/XYZProps.ts";
import { Matrix3d, type Matrix3dProps } from "./Matrix3d.ts";

/** Three rows of four numbers: a row of the matrix, then a coordinate of the origin. */
export type TransformProps =
  readonly (readonly number[])[] | readonly number[] | { readonly origin: XYZProps; readonly matrix: Matrix3dProps };

/**
 * The map of a point p to M p + o: a matrix M, whose columns are the axes of a local frame, and an origin o. It keeps
 * no inverse of its own; the matrix does.
 */
export class Transform {
  // `declare` for speed: see `Matrix3dBase`.

  /** The member itself: changing it changes the transform. */
  declare origin: Point3d;
  /** The member itself: changing it changes the transform. */
  declare matrix: Matrix3d;

  private constructor(origin: Point3d, matrix: Matrix3d) {
    this.origin = origin;
    this.matrix = matrix;
  }

  /** A new identity, so that changing it has no effect elsewhere. */
  static get identity(): Transform {
    return Transform.createIdentity();
  }

  static createIdentity(result?: Transform): Transform {
    if (!result) return new Transform(Point3d.createZero(), Matrix3d.createIdentity());
    result.setIdentity();
    return result;
  }

  /** Adopts the objects without copying. */
  static createRefs(origin: Point3d | undefined, matrix: Matrix3d, result?: Transform): Transform {
    const adopted = origin ?? Point3d.createZero();
    if (!result) return new Transform(adopted, matrix);
    result.origin = adopted;
    result.matrix = matrix;
    return result;
  }

  static createTranslation(translation: XYAndZ, result?: Transform): Transform {
    return Transform.createTranslationXYZ(translation.x, translation.y, translation.z, result);
  }

  static createTranslationXYZ(x: number, y: number, z: number, result?: Transform): Transform {
    const transform = Transform.createIdentity(result);
    transform.origin.set(x, y, z);
    return transform;
  }

  /** Row by row: three entries of the matrix, then a coordinate of the origin. */
  static createRowValues(
    qxx: number,
    qxy: number,
    qxz: number,
    ax: number,
    qyx: number,
    qyy: number,
    qyz: number,
    ay: number,
    qzx: number,
    qzy: number,
    qzz: number,
    az: number,
    result?: Transform,
  ): Transform {
    const transform = result ?? new Transform(Point3d.createZero(), new Matrix3d());
    transform.matrix.setRowValues(qxx, qxy, qxz, qyx, qyy, qyz, qzx, qzy, qzz);
    transform.origin.set(ax, ay, az);
    return transform;
  }

  /** Copies both; without an origin it is zero, without a matrix the identity. */
  static createOriginAndMatrix(origin?: XYAndZ, matrix?: Matrix3d, result?: Transform): Transform {
    const transform = result ?? new Transform(Point3d.createZero(), new Matrix3d());
    setOrigin(transform, origin);
    transform.matrix.setFrom(matrix);
    return transform;
  }

  static createOriginAndMatrixColumns(
    origin: XYAndZ | undefined,
    vectorX: XYAndZ | undefined,
    vectorY: XYAndZ | undefined,
    vectorZ: XYAndZ | undefined,
    result?: Transform,
  ): Transform {
    const transform = result ?? new Transform(Point3d.createZero(), new Matrix3d());
    transform.setOriginAndMatrixColumns(origin, vectorX, vectorY, vectorZ);
    return transform;
  }

  /** The rigid frame with its first axis along X and the second towards Y; `undefined` when they fix none. */
  static createRigidFromOriginAndColumns(
    origin: XYAndZ | undefined,
    vectorX: XYAndZ,
    vectorY: XYAndZ,
    axisOrder: AxisOrder,
    result?: Transform,
  ): Transform | undefined {
    const matrix = Matrix3d.createRigidFromColumns(vectorX, vectorY, axisOrder, result?.matrix);
    if (!matrix) return undefined;
    const transform = result ?? new Transform(Point3d.createZero(), matrix);
    setOrigin(transform, origin);
    return transform;
  }

  /** The rigid frame whose first-letter axis runs along the vector, with a horizontal second axis where possible. */
  static createRigidFromOriginAndVector(
    origin: XYAndZ | undefined,
    vector: XYAndZ,
    axisOrder: AxisOrder = AxisOrder.ZXY,
    result?: Transform,
  ): Transform {
    const matrix = Matrix3d.createRigidHeadsUp(vector, axisOrder, result?.matrix);
    const transform = result ?? new Transform(Point3d.createZero(), matrix);
    setOrigin(transform, origin);
    return transform;
  }

  /** The matrix acting about a point that stays where it is. */
  static createFixedPointAndMatrix(fixedPoint: XYAndZ | undefined, matrix: Matrix3d, result?: Transform): Transform {
    const transform = result ?? new Transform(Point3d.createZero(), new Matrix3d());
    transform.matrix.setFrom(matrix);
    if (fixedPoint) Matrix3d.xyzMinusMatrixTimesXYZ(fixedPoint, transform.matrix, fixedPoint, transform.origin);
    else transform.origin.setZero();
    return transform;
  }

  static createScaleAboutPoint(fixedPoint: XYAndZ, scale: number, result?: Transform): Transform {
    const transform = result ?? new Transform(Point3d.createZero(), new Matrix3d());
    Matrix3d.createScale(scale, scale, scale, transform.matrix);
    Matrix3d.xyzMinusMatrixTimesXYZ(fixedPoint, transform.matrix, fixedPoint, transform.origin);
    return transform;
  }

  /** Moves every point along the sweep into the plane; `undefined` when the sweep runs within the plane. */
  static createFlattenAlongVectorToPlane(
    sweepVector: XYAndZ,
    planePoint: XYAndZ,
    planeNormal: XYAndZ,
  ): Transform | undefined {
    const matrix = Matrix3d.createFlattenAlongVectorToPlane(sweepVector, planeNormal);
    return matrix && Transform.createFixedPointAndMatrix(planePoint, matrix);
  }

  /** The matrix acting about the pickup point, which goes to the putdown point. */
  static createMatrixPickupPutdown(
    matrix: Matrix3d,
    pickupPoint: XYAndZ,
    putdownPoint: XYAndZ,
    result?: Transform,
  ): Transform {
    const transform = result ?? new Transform(Point3d.createZero(), new Matrix3d());
    transform.matrix.setFrom(matrix);
    Matrix3d.xyzMinusMatrixTimesXYZ(putdownPoint, transform.matrix, pickupPoint, transform.origin);
    return transform;
  }

  static fromJSON(json?: unknown): Transform {
    const transform = new Transform(Point3d.createZero(), new Matrix3d());
    transform.setFromJSON(json);
    return transform;
  }

  /**
   * Reads { origin, matrix }, three rows of four numbers, or the twelve numbers in one run; the identity from anything
   * else.
   */
  setFromJSON(json?: unknown): void {
    if (isOriginAndMatrix(json)) {
      this.origin.setFromJSON(json.origin);
      this.matrix.setFromJSON(json.matrix);
    } else if (Geometry.isArrayOfNumberArray(json, 3, 4)) {
      this.setRows(json[0], json[1], json[2]);
    } else if (Geometry.isNumberArray(json, 12)) {
      this.setRows(json, json.slice(4), json.slice(8));
    } else {
      this.setIdentity();
    }
  }

  private setRows(x: readonly number[], y: readonly number[], z: readonly number[]): void {
    this.matrix.setRowValues(x[0], x[1], x[2], y[0], y[1], y[2], z[0], z[1], z[2]);
    this.origin.set(x[3], y[3], z[3]);
  }

  toJSON(): number[][] {
    return this.toRows();
  }

  /** Three rows of four numbers: a row of the matrix, then a coordinate of the origin. */
  toRows(): number[][] {
    const { x, y, z } = this.origin;
    const coffs = this.matrix.coffs;
    return [
      [coffs[0], coffs[1], coffs[2], x],
      [coffs[3], coffs[4], coffs[5], y],
      [coffs[6], coffs[7], coffs[8], z],
    ];
  }

  clone(result?: Transform): Transform {
    return Transform.createOriginAndMatrix(this.origin, this.matrix, result);
  }

  setFrom(other: Transform): void {
    this.origin.setFromPoint3d(other.origin);
    this.matrix.setFrom(other.matrix);
  }

  setIdentity(): void {
    this.origin.setZero();
    this.matrix.setIdentity();
  }

  /** A missing origin is zero, a missing vector a zero column. */
  setOriginAndMatrixColumns(origin?: XYAndZ, vectorX?: XYAndZ, vectorY?: XYAndZ, vectorZ?: XYAndZ): void {
    setOrigin(this, origin);
    this.matrix.setColumn(0, vectorX);
    this.matrix.setColumn(1, vectorY);
    this.matrix.setColumn(2, vectorZ);
  }

  get isIdentity(): boolean {
    return this.matrix.isIdentity && this.origin.isAlmostZero;
  }

  /** A copy of the origin. */
  getOrigin(): Point3d {
    return this.origin.clone();
  }

  /** The matrix, for reading. */
  getMatrix(): Matrix3d {
    return this.matrix;
  }

  isAlmostEqual(other: Transform): boolean {
    return this.origin.isAlmostEqual(other.origin) && this.matrix.isAlmostEqual(other.matrix);
  }

  /** Whether the frames are the same except for a turn about their z axis. */
  isAlmostEqualAllowZRotation(other: Transform): boolean {
    return this.origin.isAlmostEqual(other.origin) && this.matrix.isAlmostEqualAllowZRotation(other.matrix);
  }

  /** Makes sure of the matrix's inverse and says whether there is one. */
  computeCachedInverse(useCacheIfAvailable: boolean = true): boolean {
    return this.matrix.computeCachedInverse(useCacheIfAvailable);
  }

  multiplyPoint3d(point: XYAndZ, result?: Point3d): Point3d {
    return this.multiplyXYZ(point.x, point.y, point.z, result);
  }

  multiplyXYZ(x: number, y: number, z: number, result?: Point3d): Point3d {
    return Matrix3d.xyzPlusMatrixTimesCoordinates(this.origin, this.matrix, x, y, z, result);
  }

  /** One coordinate (0, 1 or 2) of the image of (x, y, z). */
  multiplyComponentXYZ(componentIndex: number, x: number, y: number, z: number): number {
    const coffs = this.matrix.coffs;
    const row = 3 * componentIndex;
    return coffs[row] * x + coffs[row + 1] * y + coffs[row + 2] * z + this.origin.at(componentIndex);
  }

  /** The image of a homogeneous point: M (x, y, z) + w o, with the same weight. */
  multiplyXYZW(x: number, y: number, z: number, w: number, result?: Point4d): Point4d {
    return Matrix3d.xyzPlusMatrixTimesWeightedCoordinates(this.origin, this.matrix, x, y, z, w, result);
  }

  /** The image in the array, or in a new one when it is shorter than three. */
  multiplyXYZToFloat64Array(x: number, y: number, z: number, result?: Float64Array): Float64Array {
    return Matrix3d.xyzPlusMatrixTimesCoordinatesToFloat64Array(this.origin, this.matrix, x, y, z, result);
  }

  /** The image of a homogeneous point in the array, or in a new one when it is shorter than four. */
  multiplyXYZWToFloat64Array(x: number, y: number, z: number, w: number, result?: Float64Array): Float64Array {
    const { origin, matrix } = this;
    return Matrix3d.xyzPlusMatrixTimesWeightedCoordinatesToFloat64Array(origin, matrix, x, y, z, w, result);
  }

  /** The image of a vector, which the origin doesn't move. */
  multiplyVector(vector: XYAndZ, result?: Vector3d): Vector3d {
    return this.matrix.multiplyXYZ(vector.x, vector.y, vector.z, result);
  }

  multiplyVectorXYZ(x: number, y: number, z: number, result?: Vector3d): Vector3d {
    return this.matrix.multiplyXYZ(x, y, z, result);
  }

  /** Takes the coefficients (x, y, z, w) of a plane from the transform's output space to its input space. */
  multiplyTransposeXYZW(x: number, y: number, z: number, w: number, result?: Point4d): Point4d {
    const { origin, matrix } = this;
    const coffs = matrix.coffs;
    return Point4d.create(
      coffs[0] * x + coffs[3] * y + coffs[6] * z,
      coffs[1] * x + coffs[4] * y + coffs[7] * z,
      coffs[2] * x + coffs[5] * y + coffs[8] * z,
      origin.x * x + origin.y * y + origin.z * z + w,
      result,
    );
  }

  /** The x and y of the image of (x, y, 0). */
  multiplyPoint2d(point: XAndY, result?: Point2d): Point2d {
    return Matrix3d.xyPlusMatrixTimesXY(this.origin, this.matrix, point, result);
  }

  multiplyPoint3dArrayInPlace(points: readonly WritableXYAndZ[]): void {
    for (let i = 0; i < points.length; i++) {
      Matrix3d.xyzPlusMatrixTimesXYZInPlace(this.origin, this.matrix, points[i]);
    }
  }

  /** Images in the result array, whose points are reused, or in a new one. */
  multiplyPoint3dArray(points: readonly XYAndZ[], result: Point3d[] = []): Point3d[] {
    Transform.matchArrayLengths(points, result, newPoint3d);
    for (let i = 0; i < points.length; i++) this.multiplyPoint3d(points[i], result[i]);
    return result;
  }

  /** Like `multiplyPoint3dArray`, in the xy plane alone. */
  multiplyPoint2dArray(points: readonly XAndY[], result: Point2d[] = []): Point2d[] {
    Transform.matchArrayLengths(points, result, newPoint2d);
    for (let i = 0; i < points.length; i++) this.multiplyPoint2d(points[i], result[i]);
    return result;
  }

  /** The point that the transform takes to this one; `undefined` when its matrix is singular. */
  multiplyInversePoint3d(point: XYAndZ, result?: Point3d): Point3d | undefined {
    const { x, y, z } = this.origin;
    return this.matrix.multiplyInverseXYZAsPoint3d(point.x - x, point.y - y, point.z - z, result);
  }

  /** Like `multiplyInversePoint3d`, for a homogeneous point, whose weight stays. */
  multiplyInversePoint4d(point: Point4d, result?: Point4d): Point4d | undefined {
    const { origin, matrix } = this;
    const { x, y, z, w } = point;
    return matrix.multiplyInverseXYZW(x - w * origin.x, y - w * origin.y, z - w * origin.z, w, result);
  }

  /** Like `multiplyPoint3dArray` with the inverse; nothing, and nothing written, when the matrix is singular. */
  multiplyInversePoint3dArray(points: readonly XYAndZ[], result: Point3d[] = []): Point3d[] | undefined {
    if (!this.computeCachedInverse()) return undefined;
    Transform.matchArrayLengths(points, result, newPoint3d);
    for (let i = 0; i < points.length; i++) this.multiplyInversePoint3d(points[i], result[i]);
    return result;
  }

  /** False, with the points unchanged, when the matrix is singular. */
  multiplyInversePoint3dArrayInPlace(points: readonly Point3d[]): boolean {
    if (!this.computeCachedInverse()) return false;
    for (let i = 0; i < points.length; i++) this.multiplyInversePoint3d(points[i], points[i]);
    return true;
  }

  /** Makes `dest` as long as `source`, with new elements where it was shorter, and returns that length. */
  static matchArrayLengths<T>(source: ArrayLike<unknown>, dest: T[], constructionFunction: () => T): number {
    while (dest.length < source.length) dest.push(constructionFunction());
    dest.length = source.length;
    return source.length;
  }

  /** The box around the eight corners of the transformed range; null for a null range. */
  multiplyRange(range: Range3d, result?: Range3d): Range3d {
    const isNull = range.isNull;
    const { x: lowX, y: lowY, z: lowZ } = range.low;
    const { x: highX, y: highY, z: highZ } = range.high;
    const image = result ?? range.clone();
    image.setNull();
    if (isNull) return image;
    for (let corner = 0; corner < 8; corner++) {
      const x = corner & 1 ? highX : lowX;
      const y = corner & 2 ? highY : lowY;
      const z = corner & 4 ? highZ : lowZ;
      image.extendTransformedXYZ(this, x, y, z);
    }
    return image;
  }

  /** The transform that applies the other one first and then this one. */
  multiplyTransformTransform(other: Transform, result?: Transform): Transform {
    const transform = result ?? new Transform(Point3d.createZero(), new Matrix3d());
    transform.setMultiplyTransformTransform(this, other);
    return transform;
  }

  /** Becomes the transform that applies B first and then A. Either may be this one. */
  setMultiplyTransformTransform(transformA: Transform, transformB: Transform): void {
    Matrix3d.xyzPlusMatrixTimesXYZ(transformA.origin, transformA.matrix, transformB.origin, this.origin);
    transformA.matrix.multiplyMatrixMatrix(transformB.matrix, this.matrix);
  }

  /** The transform that applies the matrix first and then this one. */
  multiplyTransformMatrix3d(matrix: Matrix3d, result?: Transform): Transform {
    const transform = result ?? new Transform(Point3d.createZero(), new Matrix3d());
    transform.origin.setFromPoint3d(this.origin);
    this.matrix.multiplyMatrixMatrix(matrix, transform.matrix);
    return transform;
  }

  /** The transform that applies this one first and then the matrix. */
  multiplyMatrixFromLeft(matrix: Matrix3d, result?: Transform): Transform {
    const transform = result ?? new Transform(Point3d.createZero(), new Matrix3d());
    matrix.multiplyPoint(this.origin, transform.origin);
    matrix.multiplyMatrixMatrix(this.matrix, transform.matrix);
    return transform;
  }

  /** `undefined` when the matrix is singular. */
  inverse(result?: Transform): Transform | undefined {
    const { x, y, z } = this.origin;
    const matrix = this.matrix.inverse(result?.matrix);
    if (!matrix) return undefined;
    const transform = result ?? new Transform(Point3d.createZero(), matrix);
    transform.origin.set(-x, -y, -z);
    matrix.multiplyPoint(transform.origin, transform.origin);
    return transform;
  }
}

const newPoint3d = () => Point3d.createZero();
const newPoint2d = () => Point2d.createZero();

function setOrigin(transform: Transform, origin?: XYAndZ): void {
  if (origin) transform.origin.setFromPoint3d(origin);
  else transform.origin.setZero();
}

function isOriginAndMatrix(json: unknown): json is { origin: XYZProps; matrix: unknown } {
  if (typeof json !== "object" || json === null) return false;
  return "origin" in json && "matrix" in json && Boolean(json.origin) && Boolean(json.matrix);
}
