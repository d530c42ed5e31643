import { Geometry } from "#geometry/foundation/Geometry.ts";
import type { MultiLineStringDataVariant } from "#geometry/foundation/MultiLineStringDataVariant.ts";
import { Point3d, Vector3d, XYZ } from "#geometry/foundation/Point3d.ts";
import { Range1d } from "#geometry/foundation/Range1d.ts";
import { Range3d } from "#geometry/foundation/Range3d.ts";
import type { XYAndZ } from "#geometry/foundation/XYZProps.ts";
import type { Matrix3d } from "#geometry/matrices/Matrix3d.ts";
import type { Matrix4d } from "#geometry/matrices/Matrix4d.ts";
import { PackedMatrix3dOps } from "#geometry/matrices/PackedMatrix3dOps.ts";
import { Transform } from "#geometry/matrices/Transform.ts";
import {
  areAlmostEqual,
  bufferMaker,
  compareBlocks,
  copyBlocks,
  createBuffer,
  largestLength,
  noNumbers,
  polygonAreaXY,
  reverseBlocks,
  sortIndices,
  validGrowthFactor,
} from "#geometry/numerics/packedNumbers.ts";
import type { Plane3d } from "#geometry/planes/Plane3d.ts";
import { IndexedReadWriteXYZCollection } from "./IndexedReadWriteXYZCollection.ts";
import { Point3dArray } from "./Point3dArray.ts";

const noOffset: XYAndZ = { x: 0, y: 0, z: 0 };

/**
 * Points in one packed run of 64-bit floats that grows as needed: the form in which curves, meshes and clippers hold
 * their coordinates. Shortening keeps the buffer, so an array that is refilled soon stops allocating.
 */
export class GrowableXYZArray extends IndexedReadWriteXYZCollection {
  /** x, y, z of point 0, then of point 1 …; spare room behind the points in use holds anything. */
  private _data = noNumbers;
  // Both count numbers, three a point: with points, an append would take a third longer.
  private _inUse = 0;
  private _capacity = 0;
  private _growthFactor = 1.5;
  private _createBuffer = createBuffer;

  /**
   * @param numPoints room for this many points, or with `data` how many of its points are in use
   * @param growthFactor at least 1
   * @param data a packed buffer to work in, until the points outgrow it
   */
  constructor(numPoints?: number, growthFactor?: number, data?: Float64Array) {
    super();
    this._data = data ?? createBuffer(3 * (numPoints ?? 8));
    this._capacity = Math.min(this._data.length - (this._data.length % 3), largestLength);
    this._growthFactor = validGrowthFactor(growthFactor);
    if (!data) return;
    this._inUse = Math.min(3 * (numPoints ?? Infinity), this._capacity);
    this._createBuffer = bufferMaker(data);
  }

  static create(data: MultiLineStringDataVariant, result?: GrowableXYZArray): GrowableXYZArray {
    const array = result ?? new GrowableXYZArray(countPoints(data));
    array.clear();
    array.pushFrom(data);
    return array;
  }

  /**
   * Copies the source without points that repeat the one before them. The first and the last point stay.
   * @param result may be the source
   */
  static createCompressed(
    source: GrowableXYZArray,
    tolerance: number = Geometry.smallMetricDistance,
    result?: GrowableXYZArray,
  ): GrowableXYZArray {
    const duplicates = source.findOrderedDuplicates(tolerance, true);
    const newLength = source.length - duplicates.length;
    const compressed = result ?? new GrowableXYZArray(newLength);
    if (compressed !== source) {
      compressed.clear();
      compressed.resize(newLength, true);
    }
    let write = 0;
    let nextDuplicate = 0;
    for (let read = 0; read < source.length; read++) {
      if (read === duplicates[nextDuplicate]) nextDuplicate++;
      else compressed.transferFromGrowableXYZArray(write++, source, read);
    }
    compressed.resize(newLength);
    return compressed;
  }

  // Storage

  /** The number of points in use. Setting it drops points at the end, or adds points at the origin. */
  get length(): number {
    return this._inUse / 3;
  }
  set length(pointCount: number) {
    this.resize(pointCount, true);
  }

  /** The number of coordinates in use. */
  get float64Length(): number {
    return this._inUse;
  }

  /** The buffer itself, longer than `float64Length` when there is spare room, and replaced when the array grows. */
  get float64Data(): Float64Array {
    return this._data;
  }

  override isIndexValid(index: number): boolean {
    return index >= 0 && 3 * index < this._inUse;
  }

  /** Makes room for so many points in all, and for half as many more unless told not to apply the growth factor. */
  ensureCapacity(pointCapacity: number, applyGrowthFactor: boolean = true): void {
    if (3 * pointCapacity <= this._capacity) return;
    this.reallocate(3 * (applyGrowthFactor ? Math.trunc(pointCapacity * this._growthFactor) : pointCapacity));
  }

  private reallocate(capacity: number): void {
    const data = this._createBuffer(capacity);
    if (this._inUse > 0) data.set(this._data.subarray(0, this._inUse));
    this._data = data;
    this._capacity = capacity;
  }

  /**
   * Drops points at the end, or adds some.
   * @param padWithZero put added points at the origin; otherwise they are what the buffer happens to hold
   */
  resize(pointCount: number, padWithZero: boolean = false): void {
    if (pointCount > this.length) {
      this.ensureCapacity(pointCount, false);
      if (padWithZero) this._data.fill(0, this._inUse);
    }
    if (pointCount >= 0) this._inUse = 3 * pointCount;
  }

  clear(): void {
    this._inUse = 0;
  }

  /** Overwrites points in the buffer, in use or not, as far as there is room. Counts and offsets are in points. */
  copyData(source: ArrayLike<number>, sourceCount?: number, destOffset?: number): { count: number; offset: number } {
    return copyBlocks(3, source, sourceCount, this._data, destOffset);
  }

  clone(result?: GrowableXYZArray): GrowableXYZArray {
    if (result === this) return this;
    const copy = result ?? new GrowableXYZArray(this.length);
    if (copy._inUse !== this._inUse) copy.clear();
    copy.resize(this.length);
    copy.copyData(this._data, this.length);
    return copy;
  }

  // Appending

  pushXYZ(x: number, y: number, z: number): void {
    // No index is larger than the mask (`largestLength`), but with it the engine knows that none overflows.
    const i = this._inUse & 0x3fffffff;
    // A fifth more room than needed, times the growth factor: appending stays cheap even with a factor of 1.
    if (i >= this._capacity) this.reallocate(3 * Math.max(8, Math.trunc((0.4 * i + 1) * this._growthFactor)));
    const data = this._data;
    data[i] = x;
    data[i + 1] = y;
    data[i + 2] = z;
    this._inUse = i + 3;
  }

  /** Appends a copy of the point. */
  push(point: XYAndZ): void {
    this.pushXYZ(point.x, point.y, point.z);
  }

  /** Removes the last point. */
  pop(): void {
    if (this._inUse > 0) this._inUse -= 3;
  }

  /** Appends all points of the data, in order. A plain list of more than three numbers is read as x, y, z triples. */
  pushFrom(data: MultiLineStringDataVariant): void {
    if ("x" in data) {
      this.pushXYZ(data.x, data.y, XYZ.accessZ(data, 0));
    } else if (data instanceof GrowableXYZArray) {
      this.pushFromGrowableXYZArray(data);
    } else if (data instanceof Float64Array) {
      this.pushPacked(data, Math.floor(data.length / 3));
    } else if ("getXAtUncheckedPointIndex" in data) {
      const count = data.length;
      for (let i = 0; i < count; i++) {
        this.pushXYZ(
          data.getXAtUncheckedPointIndex(i),
          data.getYAtUncheckedPointIndex(i),
          data.getZAtUncheckedPointIndex(i),
        );
      }
    } else if (isNumberList(data)) {
      if (data.length === 2) this.pushXYZ(data[0], data[1], 0);
      else for (let i = 2; i < data.length; i += 3) this.pushXYZ(data[i - 2], data[i - 1], data[i]);
    } else {
      for (let i = 0; i < data.length; i++) {
        // What an array holds is mostly points: no other test is as fast.
        const { x, y, z } = data[i] as Partial<XYAndZ>;
        if (x === undefined || y === undefined) this.pushFrom(data[i]);
        else this.pushXYZ(x, y, z ?? 0);
      }
    }
  }

  /**
   * Appends one point of the source, or all of them without an index, and returns how many.
   * The source may be this array; an invalid index appends nothing.
   */
  pushFromGrowableXYZArray(source: GrowableXYZArray, sourceIndex?: number): number {
    if (sourceIndex === undefined) {
      const count = source.length;
      this.pushPacked(source._data, count);
      return count;
    }
    if (!source.isIndexValid(sourceIndex)) return 0;
    const { _data: data } = source;
    const i = 3 * sourceIndex;
    this.pushXYZ(data[i], data[i + 1], data[i + 2]);
    return 1;
  }

  private pushPacked(source: Float64Array, count: number): void {
    const length = this.length;
    const newLength = length + count;
    // Exactly what is needed, unless a large array grows a little: then many small blocks would each copy it all.
    const isSmallStep = this._capacity > 3000 && 3 * newLength < this._growthFactor * this._capacity;
    this.ensureCapacity(newLength, isSmallStep);
    this.copyData(source, count, length);
    this._inUse = 3 * newLength;
  }

  /** Appends the point at a fraction of the way between two points of the source; with an invalid index, nothing. */
  pushInterpolatedFromGrowableXYZArray(source: GrowableXYZArray, i: number, fraction: number, j: number): void {
    if (!source.isIndexValid(i) || !source.isIndexValid(j)) return;
    const data = source._data;
    const a = 3 * i;
    const b = 3 * j;
    const rest = 1 - fraction;
    this.pushXYZ(
      rest * data[a] + fraction * data[b],
      rest * data[a + 1] + fraction * data[b + 1],
      rest * data[a + 2] + fraction * data[b + 2],
    );
  }

  /** Appends copies of the first points, if there are this many: one closes a polygon. */
  pushWrap(wrapCount: number): void {
    const length = this.length;
    if (!(wrapCount > 0) || length < wrapCount) return;
    this.ensureCapacity(length + wrapCount, false);
    this._data.copyWithin(this._inUse, 0, 3 * wrapCount);
    this._inUse += 3 * wrapCount;
  }

  /** Appends every `step`-th point of the other array from a start index on, at most `count`, until its end is reached. */
  addSteppedPoints(other: GrowableXYZArray, pointIndex0: number, step: number, count: number): void {
    const otherLength = other.length;
    this.ensureCapacity(this.length + count, false);
    const data = other._data;
    for (let index = pointIndex0, n = 0; n < count && index >= 0 && index < otherLength; index += step, n++) {
      this.pushXYZ(data[3 * index], data[3 * index + 1], data[3 * index + 2]);
    }
  }

  /** Moves all points towards the end. The caller fills the room at the front, which keeps its old points. */
  shiftForward(count: number): void {
    if (!(count > 0)) return;
    this.ensureCapacity(this.length + count);
    this._data.copyWithin(3 * count, 0, this._inUse);
    this._inUse += 3 * count;
  }

  /** Makes the last point an exact copy of the first: moves it there if it is close, or else appends one. */
  forceClosure(tolerance: number = Geometry.smallMetricDistance): void {
    const last = this.length - 1;
    const distance = this.distanceIndexIndex(0, last);
    if (distance === undefined || distance === 0) return;
    if (distance > tolerance) this.pushWrap(1);
    else this.moveIndexToIndex(0, last);
  }

  // Single points

  getXAtUncheckedPointIndex(index: number): number {
    return this._data[3 * index];
  }

  getYAtUncheckedPointIndex(index: number): number {
    return this._data[3 * index + 1];
  }

  getZAtUncheckedPointIndex(index: number): number {
    return this._data[3 * index + 2];
  }

  override getPoint3dAtUncheckedPointIndex(index: number, result?: Point3d): Point3d {
    const data = this._data;
    const i = 3 * index;
    return Point3d.create(data[i], data[i + 1], data[i + 2], result);
  }

  getPoint3dArray(): Point3d[] {
    return Array.from({ length: this.length }, (_, i) => this.getPoint3dAtUncheckedPointIndex(i));
  }

  /** Overwrites a point; with an invalid index, nothing. */
  setAtCheckedPointIndex(index: number, point: XYAndZ): void {
    if (!this.isIndexValid(index)) return;
    const i = 3 * index;
    this._data[i] = point.x;
    this._data[i + 1] = point.y;
    this._data[i + 2] = point.z;
  }

  /** Copies one point over another; with an invalid index, nothing. */
  moveIndexToIndex(fromIndex: number, toIndex: number): void {
    this.transferFromGrowableXYZArray(toIndex, this, fromIndex);
  }

  /** Overwrites a point with one of the source, which may be this array. False, and nothing done, for an invalid index. */
  transferFromGrowableXYZArray(destIndex: number, source: GrowableXYZArray, sourceIndex: number): boolean {
    if (!this.isIndexValid(destIndex) || !source.isIndexValid(sourceIndex)) return false;
    const from = source._data;
    const to = this._data;
    const i = 3 * sourceIndex;
    const j = 3 * destIndex;
    to[j] = from[i];
    to[j + 1] = from[i + 1];
    to[j + 2] = from[i + 2];
    return true;
  }

  /** The point at a fraction of the way from point i to point j. */
  interpolate(i: number, fraction: number, j: number, result?: Point3d): Point3d | undefined {
    if (!this.isIndexValid(i) || !this.isIndexValid(j)) return undefined;
    const data = this._data;
    const a = 3 * i;
    const b = 3 * j;
    const rest = 1 - fraction;
    return Point3d.create(
      rest * data[a] + fraction * data[b],
      rest * data[a + 1] + fraction * data[b + 1],
      rest * data[a + 2] + fraction * data[b + 2],
      result,
    );
  }

  // Cross products, as in the base class but straight from the buffer

  override crossProductUncheckedIndexIndexIndex(
    originIndex: number,
    indexA: number,
    indexB: number,
    result?: Vector3d,
  ): Vector3d {
    const data = this._data;
    const o = 3 * originIndex;
    const a = 3 * indexA;
    const b = 3 * indexB;
    const x = data[o];
    const y = data[o + 1];
    const z = data[o + 2];
    return Vector3d.createCrossProduct(
      data[a] - x,
      data[a + 1] - y,
      data[a + 2] - z,
      data[b] - x,
      data[b + 1] - y,
      data[b + 2] - z,
      result,
    );
  }

  override accumulateCrossProductIndexIndexIndex(
    originIndex: number,
    indexA: number,
    indexB: number,
    result: Vector3d,
  ): void {
    if (!this.isIndexValid(originIndex) || !this.isIndexValid(indexA) || !this.isIndexValid(indexB)) return;
    const data = this._data;
    const o = 3 * originIndex;
    const a = 3 * indexA;
    const b = 3 * indexB;
    result.addCrossProductToTargetsInPlace(
      data[o],
      data[o + 1],
      data[o + 2],
      data[a],
      data[a + 1],
      data[a + 2],
      data[b],
      data[b + 1],
      data[b + 2],
    );
  }

  // All points at once

  reverseInPlace(): void {
    reverseBlocks(3, this._data, this.length);
  }

  scaleInPlace(factor: number): void {
    const end = this._inUse;
    for (let i = 0; i < end; i++) this._data[i] *= factor;
  }

  multiplyTransformInPlace(transform: Transform): void {
    const { matrix, origin } = transform;
    PackedMatrix3dOps.transformPoints(this._data, this.length, matrix.coffs, noOffset, origin);
  }

  /** Multiplies every point as a vector. */
  multiplyMatrix3dInPlace(matrix: Matrix3d): void {
    PackedMatrix3dOps.transformPoints(this._data, this.length, matrix.coffs, noOffset, noOffset);
  }

  /** Applies the inverse. False, and nothing changed, when there is none. */
  tryTransformInverseInPlace(transform: Transform): boolean {
    const { matrix, origin } = transform;
    const inverse = matrix.computeCachedInverse(true) ? matrix.inverseCoffs : undefined;
    if (!inverse) return false;
    PackedMatrix3dOps.transformPoints(this._data, this.length, inverse, origin, noOffset);
    return true;
  }

  /**
   * Applies a homogeneous matrix and divides by the weight that results, unless it is too small to divide by.
   */
  multiplyMatrix4dAndQuietRenormalizeMatrix4d(matrix: Matrix4d): void {
    const point = new Point3d();
    const data = this._data;
    const end = this._inUse;
    for (let i = 0; i < end; i += 3) {
      matrix.multiplyXYZWQuietRenormalize(data[i], data[i + 1], data[i + 2], 1, point);
      data[i] = point.x;
      data[i + 1] = point.y;
      data[i + 2] = point.z;
    }
  }

  /**
   * Takes unit normals along when their surface is multiplied by the matrix. A normal that would vanish stays as it
   * is. False, and nothing changed, for a singular matrix.
   */
  multiplyAndRenormalizeMatrix3dInverseTransposeInPlace(matrix: Matrix3d): boolean {
    if (!matrix.computeCachedInverse(true)) return false;
    const normal = new Vector3d();
    const data = this._data;
    const end = this._inUse;
    for (let i = 0; i < end; i += 3) {
      normal.set(data[i], data[i + 1], data[i + 2]);
      if (!matrix.multiplyInverseTranspose(normal, normal) || !normal.normalizeInPlace()) continue;
      data[i] = normal.x;
      data[i + 1] = normal.y;
      data[i + 2] = normal.z;
    }
    return true;
  }

  override getRange(transform?: Transform, result?: Range3d): Range3d {
    const range = Range3d.createNull(result);
    this.extendRange(range, transform);
    return range;
  }

  /** Makes the range that of the points, transformed first if asked. */
  setRange(range: Range3d, transform?: Transform): void {
    this.getRange(transform, range);
  }

  /** Extends the range by all points, transformed first if asked. */
  extendRange(rangeToExtend: Range3d, transform?: Transform): void {
    if (transform) {
      rangeToExtend.extendArray(this, transform);
      return;
    }
    const data = this._data;
    const end = this._inUse;
    let { x: lowX, y: lowY, z: lowZ } = rangeToExtend.low;
    let { x: highX, y: highY, z: highZ } = rangeToExtend.high;
    for (let i = 0; i < end; i += 3) {
      const x = data[i];
      const y = data[i + 1];
      const z = data[i + 2];
      // Twice as fast as comparing, but one NaN spoils the result.
      lowX = Math.min(lowX, x);
      lowY = Math.min(lowY, y);
      lowZ = Math.min(lowZ, z);
      highX = Math.max(highX, x);
      highY = Math.max(highY, y);
      highZ = Math.max(highZ, z);
    }
    if (Number.isNaN(lowX + lowY + lowZ)) {
      rangeToExtend.extendArray(this);
    } else {
      rangeToExtend.low.set(lowX, lowY, lowZ);
      rangeToExtend.high.set(highX, highY, highZ);
    }
  }

  /** The length of the path through the points. */
  sumLengths(): number {
    return Point3dArray.sumEdgeLengths(this._data, false, this.length);
  }

  isCloseToPlane(plane: Plane3d, tolerance?: number): boolean {
    return Point3dArray.isCloseToPlane(this._data.subarray(0, this._inUse), plane, tolerance);
  }

  /** The area of the closed polygon in the xy plane, positive when it goes counterclockwise. */
  areaXY(): number {
    return polygonAreaXY(3, this._data, this.length);
  }

  /** The indices of the points sorted by x, then y, then z. */
  sortIndicesLexical(): Uint32Array {
    return sortIndices(this.length, (ia, ib) => this.compareLexicalBlock(ia, ib));
  }

  /** The comparison of `sortIndicesLexical`. Equal points keep the order of their indices. */
  compareLexicalBlock(ia: number, ib: number): number {
    return compareBlocks(3, this._data, ia, ib);
  }

  /**
   * The frame of a triangle seen from above: x and y run along its edges from the origin to A and to B, z is up. Its
   * inverse, kept in the matrix, maps points above and below the triangle to x ≥ 0, y ≥ 0 and x + y ≤ 1.
   * No value for an invalid index and a triangle without area in xy.
   */
  fillLocalXYTriangleFrame(
    originIndex: number,
    targetAIndex: number,
    targetBIndex: number,
    result?: Transform,
  ): Transform | undefined {
    if (!this.isIndexValid(originIndex) || !this.isIndexValid(targetAIndex) || !this.isIndexValid(targetBIndex)) {
      return undefined;
    }
    const data = this._data;
    const a = 3 * targetAIndex;
    const b = 3 * targetBIndex;
    const x = data[3 * originIndex];
    const y = data[3 * originIndex + 1];
    const z = data[3 * originIndex + 2];
    const frame = Transform.createRowValues(
      data[a] - x,
      data[b] - x,
      0,
      x,
      data[a + 1] - y,
      data[b + 1] - y,
      0,
      y,
      data[a + 2] - z,
      data[b + 2] - z,
      1,
      z,
      result,
    );
    return frame.computeCachedInverse(false) ? frame : undefined;
  }

  // Comparing two arrays

  /** Whether both have the same points within the usual tolerance, or both are absent. */
  static isAlmostEqual(dataA?: GrowableXYZArray, dataB?: GrowableXYZArray): boolean {
    if (!dataA || !dataB) return dataA === dataB;
    return dataA._inUse === dataB._inUse && areAlmostEqual(dataA._data, dataB._data, dataA._inUse);
  }

  static distanceBetweenPointsIn2Arrays(
    arrayA: GrowableXYZArray,
    i: number,
    arrayB: GrowableXYZArray,
    j: number,
  ): number | undefined {
    if (!arrayA.isIndexValid(i) || !arrayB.isIndexValid(j)) return undefined;
    const a = arrayA._data;
    const b = arrayB._data;
    return Geometry.hypotenuseXYZ(b[3 * j] - a[3 * i], b[3 * j + 1] - a[3 * i + 1], b[3 * j + 2] - a[3 * i + 2]);
  }

  /** The shortest and the longest distance between points of the same index, as far as both arrays have points. */
  static distanceRangeBetweenCorrespondingPoints(arrayA: GrowableXYZArray, arrayB: GrowableXYZArray): Range1d {
    const range = Range1d.createNull();
    const count = Math.min(arrayA.length, arrayB.length);
    for (let i = 0; i < count; i++) {
      range.extendX(GrowableXYZArray.distanceBetweenPointsIn2Arrays(arrayA, i, arrayB, i) ?? 0);
    }
    return range;
  }
}

/** Room to reserve for the data; no value for a single point. */
function countPoints(data: MultiLineStringDataVariant): number | undefined {
  if (!("length" in data)) return undefined;
  return typeof (data as readonly unknown[])[0] === "number" ? Math.ceil(data.length / 3) : data.length;
}

function isNumberList(data: readonly unknown[]): data is readonly number[] {
  return typeof data[0] === "number";
}
