import { Geometry } from "#geometry/foundation/Geometry.ts";
import { Point2d } from "#geometry/foundation/Point2d.ts";
import type { Range2d } from "#geometry/foundation/Range2d.ts";
import type { XAndY } from "#geometry/foundation/XYZProps.ts";
import type { Matrix3d } from "#geometry/matrices/Matrix3d.ts";
import type { MatrixEntries } from "#geometry/matrices/MatrixEntries.ts";
import type { Transform } from "#geometry/matrices/Transform.ts";
import {
  areAlmostEqual,
  bufferMaker,
  compareBlocks,
  copyBlocks,
  createBuffer,
  noNumbers,
  polygonAreaXY,
  reverseBlocks,
  sortIndices,
  validGrowthFactor,
} from "#geometry/numerics/packedNumbers.ts";
import { GrowableXYZArray } from "./GrowableXYZArray.ts";

/** Points in the plane: numbers [x, y] or [x, y, z], and what has x and y. A z is dropped. */
export type XYDataVariant =
  XAndY | readonly number[] | GrowableXYArray | GrowableXYZArray | Float64Array | readonly XYDataVariant[];

/**
 * Points of the plane in one packed run of 64-bit floats that grows as needed, such as the surface parameters of a
 * mesh. Shortening keeps the buffer, so an array that is refilled soon stops allocating.
 *
 * The coordinate getters and members with "Unchecked" in their names trust their indices; all others give no value for
 * an invalid one.
 */
export class GrowableXYArray {
  /** x and y of point 0, then of point 1 …; spare room behind the points in use holds anything. */
  private data = noNumbers;
  private xyInUse = 0;
  private xyCapacity = 0;
  private growthFactor = 1.5;
  private createBuffer = createBuffer;

  /**
   * @param numPoints room for this many points, or with `data` how many of its points are in use
   * @param growthFactor at least 1
   * @param data a packed buffer to work in, until the points outgrow it
   */
  constructor(numPoints?: number, growthFactor?: number, data?: Float64Array) {
    this.data = data ?? createBuffer(2 * (numPoints ?? 8));
    this.xyCapacity = Math.floor(this.data.length / 2);
    this.growthFactor = validGrowthFactor(growthFactor);
    if (!data) return;
    this.xyInUse = Math.min(numPoints ?? Infinity, this.xyCapacity);
    this.createBuffer = bufferMaker(data);
  }

  static create(data: XYDataVariant, result?: GrowableXYArray): GrowableXYArray {
    const array = result ?? new GrowableXYArray(countPoints(data));
    array.clear();
    array.pushFrom(data);
    return array;
  }

  /** The points seen from above, transformed first if asked. */
  static createFromGrowableXYZArray(
    source: GrowableXYZArray,
    transform?: Transform,
    dest?: GrowableXYArray,
  ): GrowableXYArray {
    const array = dest ?? new GrowableXYArray(source.length);
    array.ensureCapacity(source.length, false);
    array.clear();
    if (!transform) {
      array.pushAllXYAndZ(source);
      return array;
    }
    const xyz = source.float64Data;
    const end = source.float64Length;
    for (let i = 0; i < end; i += 3) {
      array.pushXY(
        transform.multiplyComponentXYZ(0, xyz[i], xyz[i + 1], xyz[i + 2]),
        transform.multiplyComponentXYZ(1, xyz[i], xyz[i + 1], xyz[i + 2]),
      );
    }
    return array;
  }

  // Storage

  /** The number of points in use. */
  get length(): number {
    return this.xyInUse;
  }

  /** The number of coordinates in use. */
  get float64Length(): number {
    return 2 * this.xyInUse;
  }

  isIndexValid(index: number): boolean {
    return index >= 0 && index < this.xyInUse;
  }

  /** Makes room for so many points in all, and for half as many more unless told not to apply the growth factor. */
  ensureCapacity(pointCapacity: number, applyGrowthFactor: boolean = true): void {
    if (pointCapacity <= this.xyCapacity) return;
    this.reallocate(applyGrowthFactor ? Math.trunc(pointCapacity * this.growthFactor) : pointCapacity);
  }

  private reallocate(capacity: number): void {
    const data = this.createBuffer(2 * capacity);
    data.set(this.data.subarray(0, 2 * this.xyInUse));
    this.data = data;
    this.xyCapacity = capacity;
  }

  /**
   * Drops points at the end, or adds some.
   * @param padWithZero put added points at the origin; otherwise they are what the buffer happens to hold
   */
  resize(pointCount: number, padWithZero: boolean = false): void {
    if (pointCount > this.xyInUse) {
      this.ensureCapacity(pointCount, false);
      if (padWithZero) this.data.fill(0, 2 * this.xyInUse);
    }
    if (pointCount >= 0) this.xyInUse = pointCount;
  }

  clear(): void {
    this.xyInUse = 0;
  }

  /** Overwrites points in the buffer, in use or not, as far as there is room. Counts and offsets are in points. */
  copyData(source: ArrayLike<number>, sourceCount?: number, destOffset?: number): { count: number; offset: number } {
    return copyBlocks(2, source, sourceCount, this.data, destOffset);
  }

  clone(): GrowableXYArray {
    const copy = new GrowableXYArray(this.xyInUse, this.growthFactor);
    copy.pushFromGrowableXYArray(this);
    return copy;
  }

  // Appending

  pushXY(x: number, y: number): void {
    const index = this.xyInUse;
    // A fifth more room than needed, times the growth factor: appending stays cheap even with a factor of 1.
    if (index >= this.xyCapacity) this.reallocate(Math.max(8, Math.trunc((1.2 * index + 1) * this.growthFactor)));
    const data = this.data;
    data[2 * index] = x;
    data[2 * index + 1] = y;
    this.xyInUse = index + 1;
  }

  /**
   * Appends all points of the data, in order. A packed buffer holds x, y pairs, and so does a plain list of more than
   * three numbers.
   */
  pushFrom(data: XYDataVariant): void {
    if ("x" in data) {
      this.pushXY(data.x, data.y);
    } else if (data instanceof GrowableXYArray) {
      this.pushFromGrowableXYArray(data);
    } else if (data instanceof GrowableXYZArray) {
      this.pushAllXYAndZ(data);
    } else if (data instanceof Float64Array) {
      this.pushPacked(data, Math.floor(data.length / 2));
    } else if (isNumberList(data)) {
      if (data.length === 3) this.pushXY(data[0], data[1]);
      else for (let i = 1; i < data.length; i += 2) this.pushXY(data[i - 1], data[i]);
    } else {
      for (const item of data) this.pushFrom(item);
    }
  }

  /** Appends x and y of every point. */
  pushAllXYAndZ(points: readonly XAndY[] | GrowableXYZArray): void {
    this.ensureCapacity(this.xyInUse + points.length, false);
    if (points instanceof GrowableXYZArray) {
      const xyz = points.float64Data;
      const end = points.float64Length;
      for (let i = 0; i < end; i += 3) this.pushXY(xyz[i], xyz[i + 1]);
    } else {
      for (const point of points) this.pushXY(point.x, point.y);
    }
  }

  /**
   * Appends one point of the source, or all of them without an index, and returns how many.
   * The source may be this array; an invalid index appends nothing.
   */
  pushFromGrowableXYArray(source: GrowableXYArray, sourceIndex?: number): number {
    if (sourceIndex === undefined) {
      const count = source.xyInUse;
      this.pushPacked(source.data, count);
      return count;
    }
    if (!source.isIndexValid(sourceIndex)) return 0;
    this.pushXY(source.data[2 * sourceIndex], source.data[2 * sourceIndex + 1]);
    return 1;
  }

  private pushPacked(source: Float64Array, count: number): void {
    const newLength = this.xyInUse + count;
    // Exactly what is needed, unless a large array grows a little: then many small blocks would each copy it all.
    const isSmallStep = this.xyCapacity > 1000 && newLength < this.growthFactor * this.xyCapacity;
    this.ensureCapacity(newLength, isSmallStep);
    this.copyData(source, count, this.xyInUse);
    this.xyInUse = newLength;
  }

  /** Appends the point at a fraction of the way between two points of the source; with an invalid index, nothing. */
  pushInterpolatedFromGrowableXYArray(source: GrowableXYArray, i: number, fraction: number, j: number): void {
    if (!source.isIndexValid(i) || !source.isIndexValid(j)) return;
    const data = source.data;
    const rest = 1 - fraction;
    this.pushXY(rest * data[2 * i] + fraction * data[2 * j], rest * data[2 * i + 1] + fraction * data[2 * j + 1]);
  }

  // Single points

  getXAtUncheckedPointIndex(index: number): number {
    return this.data[2 * index];
  }

  getYAtUncheckedPointIndex(index: number): number {
    return this.data[2 * index + 1];
  }

  getPoint2dAtUncheckedPointIndex(index: number, result?: Point2d): Point2d {
    return Point2d.create(this.data[2 * index], this.data[2 * index + 1], result);
  }

  /** The point at a fraction of the way from point i to point j. */
  interpolate(i: number, fraction: number, j: number, result?: Point2d): Point2d | undefined {
    if (!this.isIndexValid(i) || !this.isIndexValid(j)) return undefined;
    const data = this.data;
    const rest = 1 - fraction;
    return Point2d.create(
      rest * data[2 * i] + fraction * data[2 * j],
      rest * data[2 * i + 1] + fraction * data[2 * j + 1],
      result,
    );
  }

  /** Overwrites a point with one of the source, which may be this array. False, and nothing done, for an invalid index. */
  transferFromGrowableXYArray(destIndex: number, source: GrowableXYArray, sourceIndex: number): boolean {
    if (!this.isIndexValid(destIndex) || !source.isIndexValid(sourceIndex)) return false;
    this.data[2 * destIndex] = source.data[2 * sourceIndex];
    this.data[2 * destIndex + 1] = source.data[2 * sourceIndex + 1];
    return true;
  }

  /** Twice the area of the triangle of three points, positive when they are counterclockwise. */
  crossProductIndexIndexIndex(originIndex: number, targetAIndex: number, targetBIndex: number): number | undefined {
    if (!this.isIndexValid(originIndex)) return undefined;
    const origin = { x: this.data[2 * originIndex], y: this.data[2 * originIndex + 1] };
    return this.crossProductXAndYIndexIndex(origin, targetAIndex, targetBIndex);
  }

  /** Twice the area of the triangle of the origin and two points, positive when they are counterclockwise. */
  crossProductXAndYIndexIndex(origin: XAndY, targetAIndex: number, targetBIndex: number): number | undefined {
    if (!this.isIndexValid(targetAIndex) || !this.isIndexValid(targetBIndex)) return undefined;
    const { x, y } = origin;
    const data = this.data;
    const a = 2 * targetAIndex;
    const b = 2 * targetBIndex;
    return Geometry.crossProductXYXY(data[a] - x, data[a + 1] - y, data[b] - x, data[b + 1] - y);
  }

  // All points at once

  reverseInPlace(): void {
    reverseBlocks(2, this.data, this.xyInUse);
  }

  /** Applies the transform in the xy plane alone. */
  multiplyTransformInPlace(transform: Transform): void {
    this.transformPoints(transform.matrix.coffs, 0, 0, transform.origin.x, transform.origin.y);
  }

  /** Multiplies every point as a vector, in the xy plane alone. */
  multiplyMatrix3dInPlace(matrix: Matrix3d): void {
    this.transformPoints(matrix.coffs, 0, 0, 0, 0);
  }

  /** Applies the inverse in the xy plane alone. False, and nothing changed, when there is none. */
  tryTransformInverseInPlace(transform: Transform): boolean {
    const { matrix, origin } = transform;
    const inverse = matrix.computeCachedInverse(true) ? matrix.inverseCoffs : undefined;
    if (!inverse) return false;
    this.transformPoints(inverse, origin.x, origin.y, 0, 0);
    return true;
  }

  /** Replaces each point P by M (P − pickup) + putdown. */
  private transformPoints(
    matrix: MatrixEntries,
    pickupX: number,
    pickupY: number,
    putdownX: number,
    putdownY: number,
  ): void {
    const [xx, xy, , yx, yy] = matrix;
    const data = this.data;
    const end = 2 * this.xyInUse;
    for (let i = 0; i < end; i += 2) {
      const x = data[i] - pickupX;
      const y = data[i + 1] - pickupY;
      data[i] = xx * x + xy * y + putdownX;
      data[i + 1] = yx * x + yy * y + putdownY;
    }
  }

  /** Extends the range by all points, transformed first if asked. */
  extendRange(rangeToExtend: Range2d, transform?: Transform): void {
    const data = this.data;
    const end = 2 * this.xyInUse;
    for (let i = 0; i < end; i += 2) {
      if (transform) rangeToExtend.extendTransformedXY(transform, data[i], data[i + 1]);
      else rangeToExtend.extendXY(data[i], data[i + 1]);
    }
  }

  /** The length of the path through the points. */
  sumLengths(): number {
    const data = this.data;
    const end = 2 * this.xyInUse;
    let sum = 0;
    for (let i = 2; i < end; i += 2) sum += Geometry.hypotenuseXY(data[i] - data[i - 2], data[i + 1] - data[i - 1]);
    return sum;
  }

  /** The area of the closed polygon, positive when it goes counterclockwise. */
  areaXY(): number {
    return polygonAreaXY(2, this.data, this.xyInUse);
  }

  /** The indices of the points sorted by x, then y. */
  sortIndicesLexical(): Uint32Array {
    return sortIndices(this.xyInUse, (ia, ib) => this.compareLexicalBlock(ia, ib));
  }

  /** The comparison of `sortIndicesLexical`. Equal points keep the order of their indices. */
  compareLexicalBlock(ia: number, ib: number): number {
    return compareBlocks(2, this.data, ia, ib);
  }

  /** Whether both have the same points within the usual tolerance, or both are absent. */
  static isAlmostEqual(dataA?: GrowableXYArray, dataB?: GrowableXYArray): boolean {
    return dataA && dataB ? dataA.isAlmostEqual(dataB) : dataA === dataB;
  }

  /** Whether both have the same number of points, with every coordinate within the tolerance. */
  isAlmostEqual(other: GrowableXYArray, tolerance?: number): boolean {
    return this.xyInUse === other.xyInUse && areAlmostEqual(this.data, other.data, 2 * this.xyInUse, tolerance);
  }
}

/** Room to reserve for the data; no value for a single point. */
function countPoints(data: XYDataVariant): number | undefined {
  if (!("length" in data)) return undefined;
  return typeof (data as readonly unknown[])[0] === "number" ? Math.ceil(data.length / 2) : data.length;
}

function isNumberList(data: readonly unknown[]): data is readonly number[] {
  return typeof data[0] === "number";
}
