import { Transform } from "#geometry/matrices/Transform.ts";
import { Geometry } from "./Geometry.ts";
import type { MultiLineStringDataVariant } from "./MultiLineStringDataVariant.ts";
import { Point3d, Vector3d } from "./Point3d.ts";
import { RangeBase } from "./RangeBase.ts";
import type { LowAndHighXY, LowAndHighXYZ, Range3dProps, XAndY, XYAndZ } from "./XYZProps.ts";

/** Packed points that are read by index, without a check of the index. */
export interface IndexedPoints {
  readonly length: number;
  getXAtUncheckedPointIndex(index: number): number;
  getYAtUncheckedPointIndex(index: number): number;
  getZAtUncheckedPointIndex(index: number): number;
}

const faceCorners: readonly (readonly number[])[] = [
  [0, 4, 6, 2],
  [1, 3, 7, 5],
  [0, 1, 5, 4],
  [3, 2, 6, 7],
  [0, 2, 3, 1],
  [4, 5, 7, 6],
];

/** An axis-aligned box, faces included. It owns its two corners. */
export class Range3d extends RangeBase {
  low: Point3d;
  high: Point3d;

  /** Takes the corners as they are. Without them the box is null. */
  constructor(
    lowX: number = RangeBase._EXTREME_POSITIVE,
    lowY: number = RangeBase._EXTREME_POSITIVE,
    lowZ: number = RangeBase._EXTREME_POSITIVE,
    highX: number = RangeBase._EXTREME_NEGATIVE,
    highY: number = RangeBase._EXTREME_NEGATIVE,
    highZ: number = RangeBase._EXTREME_NEGATIVE,
  ) {
    super();
    this.low = new Point3d(lowX, lowY, lowZ);
    this.high = new Point3d(highX, highY, highZ);
  }

  static createNull(result?: Range3d): Range3d {
    if (!result) return new Range3d();
    result.setNull();
    return result;
  }

  static create(...points: readonly XYAndZ[]): Range3d {
    return Range3d.createArray(points);
  }

  static createArray(points: readonly XYAndZ[], result?: Range3d): Range3d {
    const range = Range3d.createNull(result);
    range.extendArray(points);
    return range;
  }

  /** The box from corner A to corner B, null when B is below A on any axis. */
  static createXYZXYZOrCorrectToNull(
    xA: number,
    yA: number,
    zA: number,
    xB: number,
    yB: number,
    zB: number,
    result?: Range3d,
  ): Range3d {
    const range = result ?? new Range3d();
    range.setDirect(xA, yA, zA, xB, yB, zB, true);
    return range;
  }

  static createFromVariantData(data: MultiLineStringDataVariant, transform?: Transform, result?: Range3d): Range3d {
    const range = Range3d.createNull(result);
    extendNested(range, data, transform);
    return range;
  }

  static fromJSON(json?: Range3dProps): Range3d {
    const range = new Range3d();
    range.setFromJSON(json);
    return range;
  }

  /** Low x, y, z, then high x, y, z: the order in which the database stores ranges. */
  static toFloat64Array(range: LowAndHighXYZ): Float64Array {
    const { low, high } = range;
    return Float64Array.of(low.x, low.y, low.z, high.x, high.y, high.z);
  }

  static isNull(range: LowAndHighXYZ): boolean {
    return range.low.x > range.high.x || range.low.y > range.high.y || range.low.z > range.high.z;
  }

  /**
   * Indices into `corners` of one face, counterclockwise as seen from outside.
   * @param index 0 and 1 are the faces towards −x and +x, 2 and 3 −y and +y, 4 and 5 −z and +z
   */
  static faceCornerIndices(index: number): readonly number[] {
    return faceCorners[index] ?? faceCorners[5];
  }

  get isNull(): boolean {
    return Range3d.isNull(this);
  }

  get isAlmostZeroX(): boolean {
    return Geometry.isSmallMetricDistance(this.xLength());
  }

  get isAlmostZeroY(): boolean {
    return Geometry.isSmallMetricDistance(this.yLength());
  }

  get isAlmostZeroZ(): boolean {
    return Geometry.isSmallMetricDistance(this.zLength());
  }

  get center(): Point3d {
    return this.low.interpolate(0.5, this.high);
  }

  /** 0 for a null box. */
  xLength(): number {
    return Math.max(0, this.high.x - this.low.x);
  }

  /** 0 for a null box. */
  yLength(): number {
    return Math.max(0, this.high.y - this.low.y);
  }

  /** 0 for a null box. */
  zLength(): number {
    return Math.max(0, this.high.z - this.low.z);
  }

  /** Returns the vector from the low to the high corner; the zero vector for a null box. */
  diagonal(result?: Vector3d): Vector3d {
    return Vector3d.create(this.xLength(), this.yLength(), this.zLength(), result);
  }

  /** Makes the range read-only: from now on a change throws a `TypeError`. Clones are free. */
  freeze(): void {
    Object.freeze(this.low);
    Object.freeze(this.high);
    Object.freeze(this);
  }

  setNull(): void {
    const { low, high } = this;
    low.x = low.y = low.z = RangeBase._EXTREME_POSITIVE;
    high.x = high.y = high.z = RangeBase._EXTREME_NEGATIVE;
  }

  /** Takes the corners as they are, or makes the range null when asked to correct a low above its high. */
  setDirect(
    xA: number,
    yA: number,
    zA: number,
    xB: number,
    yB: number,
    zB: number,
    correctToNull: boolean = false,
  ): void {
    this.low.set(xA, yA, zA);
    this.high.set(xB, yB, zB);
    if (correctToNull && this.isNull) this.setNull();
  }

  setFrom(other: LowAndHighXYZ): void {
    this.low.setFromPoint3d(other.low);
    this.high.setFromPoint3d(other.high);
  }

  /** Reads a record with both corners, or a list of points to contain. Without a value nothing changes. */
  setFromJSON(json?: Range3dProps): void {
    if (!json) return;
    this.setNull();
    if (Array.isArray(json)) {
      for (const point of json) this.extendPoint(Point3d.fromJSON(point));
      return;
    }
    const { low, high } = json as Partial<Exclude<Range3dProps, readonly unknown[]>>;
    const lowPoint = Point3d.fromJSON(low);
    const highPoint = Point3d.fromJSON(high);
    if (RangeBase.isExtremePoint3d(lowPoint) || RangeBase.isExtremePoint3d(highPoint)) return;
    this.extendPoint(lowPoint);
    this.extendPoint(highPoint);
  }

  toJSON(): Range3dProps {
    return { low: this.low.toJSON(), high: this.high.toJSON() };
  }

  clone(result?: Range3d): Range3d {
    const range = result ?? new Range3d();
    range.setFrom(this);
    return range;
  }

  /** Two null ranges are equal, however they are marked. */
  isAlmostEqual(other: LowAndHighXYZ, tolerance?: number): boolean {
    if (this.isNull || Range3d.isNull(other)) return this.isNull && Range3d.isNull(other);
    return this.low.isAlmostEqual(other.low, tolerance) && this.high.isAlmostEqual(other.high, tolerance);
  }

  // Growing

  extendXYZ(x: number, y: number, z: number): void {
    const { low, high } = this;
    if (x < low.x) low.x = x;
    if (x > high.x) high.x = x;
    if (y < low.y) low.y = y;
    if (y > high.y) high.y = y;
    if (z < low.z) low.z = z;
    if (z > high.z) high.z = z;
  }

  extend(point: XYAndZ): void {
    this.extendXYZ(point.x, point.y, point.z);
  }

  extendPoint(point: XYAndZ, transform?: Transform): void {
    if (transform) this.extendTransformedXYZ(transform, point.x, point.y, point.z);
    else this.extendXYZ(point.x, point.y, point.z);
  }

  extendTransformedPoint(transform: Transform, point: XYAndZ): void {
    this.extendTransformedXYZ(transform, point.x, point.y, point.z);
  }

  extendTransformedXYZ(transform: Transform, x: number, y: number, z: number): void {
    const { coffs } = transform.matrix;
    const { origin } = transform;
    this.extendXYZ(
      origin.x + coffs[0] * x + coffs[1] * y + coffs[2] * z,
      origin.y + coffs[3] * x + coffs[4] * y + coffs[5] * z,
      origin.z + coffs[6] * x + coffs[7] * y + coffs[8] * z,
    );
  }

  /** Grows by the point (x/w, y/w, z/w); a point at infinity (w = 0) adds nothing. */
  extendXYZW(x: number, y: number, z: number, w: number): void {
    if (w !== 0) this.extendXYZ(x / w, y / w, z / w);
  }

  extendTransformedXYZW(transform: Transform, x: number, y: number, z: number, w: number): void {
    const { coffs } = transform.matrix;
    const { origin } = transform;
    this.extendXYZW(
      origin.x * w + coffs[0] * x + coffs[1] * y + coffs[2] * z,
      origin.y * w + coffs[3] * x + coffs[4] * y + coffs[5] * z,
      origin.z * w + coffs[6] * x + coffs[7] * y + coffs[8] * z,
      w,
    );
  }

  /** Returns false, and changes nothing, when the transform has no inverse. */
  extendInverseTransformedXYZ(transform: Transform, x: number, y: number, z: number): boolean {
    const { matrix, origin } = transform;
    const inverse = matrix.computeCachedInverse(true) ? matrix.inverseCoffs : undefined;
    if (!inverse) return false;
    const dx = x - origin.x;
    const dy = y - origin.y;
    const dz = z - origin.z;
    this.extendXYZ(
      inverse[0] * dx + inverse[1] * dy + inverse[2] * dz,
      inverse[3] * dx + inverse[4] * dy + inverse[5] * dz,
      inverse[6] * dx + inverse[7] * dy + inverse[8] * dz,
    );
    return true;
  }

  /** Grows by A · (B · point). */
  extendTransformTransformedXYZ(transformA: Transform, transformB: Transform, x: number, y: number, z: number): void {
    const { coffs } = transformB.matrix;
    const { origin } = transformB;
    this.extendTransformedXYZ(
      transformA,
      origin.x + coffs[0] * x + coffs[1] * y + coffs[2] * z,
      origin.y + coffs[3] * x + coffs[4] * y + coffs[5] * z,
      origin.z + coffs[6] * x + coffs[7] * y + coffs[8] * z,
    );
  }

  extendArray(points: readonly XYAndZ[] | IndexedPoints, transform?: Transform): void {
    const count = points.length;
    if ("getXAtUncheckedPointIndex" in points) {
      for (let i = 0; i < count; i++) {
        const x = points.getXAtUncheckedPointIndex(i);
        const y = points.getYAtUncheckedPointIndex(i);
        const z = points.getZAtUncheckedPointIndex(i);
        if (transform) this.extendTransformedXYZ(transform, x, y, z);
        else this.extendXYZ(x, y, z);
      }
    } else {
      for (let i = 0; i < count; i++) this.extendPoint(points[i], transform);
    }
  }

  /** Grows by the points as the inverse of the transform maps them; without an inverse nothing changes. */
  extendInverseTransformedArray(points: readonly XYAndZ[] | IndexedPoints, transform: Transform): void {
    if (!transform.matrix.computeCachedInverse(true)) return;
    const count = points.length;
    if ("getXAtUncheckedPointIndex" in points) {
      for (let i = 0; i < count; i++) {
        this.extendInverseTransformedXYZ(
          transform,
          points.getXAtUncheckedPointIndex(i),
          points.getYAtUncheckedPointIndex(i),
          points.getZAtUncheckedPointIndex(i),
        );
      }
    } else {
      for (let i = 0; i < count; i++) {
        this.extendInverseTransformedXYZ(transform, points[i].x, points[i].y, points[i].z);
      }
    }
  }

  extendInterpolated(point0: XYAndZ, fraction: number, point1: XYAndZ): void {
    this.extendXYZ(
      Geometry.interpolate(point0.x, fraction, point1.x),
      Geometry.interpolate(point0.y, fraction, point1.y),
      Geometry.interpolate(point0.z, fraction, point1.z),
    );
  }

  extendRange(other: LowAndHighXYZ): void {
    if (Range3d.isNull(other)) return;
    this.extend(other.low);
    this.extend(other.high);
  }

  /** On every side where this reaches beyond the other range, moves out further by a factor of the overhang. */
  extendWhenLarger(other: LowAndHighXYZ, extrapolationFactor: number): void {
    if (this.isNull || Range3d.isNull(other)) return;
    const { low, high } = this;
    high.x += RangeBase.multiplyIfPositive(high.x - other.high.x, extrapolationFactor);
    high.y += RangeBase.multiplyIfPositive(high.y - other.high.y, extrapolationFactor);
    high.z += RangeBase.multiplyIfPositive(high.z - other.high.z, extrapolationFactor);
    low.x -= RangeBase.multiplyIfPositive(other.low.x - low.x, extrapolationFactor);
    low.y -= RangeBase.multiplyIfPositive(other.low.y - low.y, extrapolationFactor);
    low.z -= RangeBase.multiplyIfPositive(other.low.z - low.z, extrapolationFactor);
  }

  /** Moves every side outwards. A negative distance shrinks, maybe to nothing. */
  expandInPlace(delta: number): void {
    const { low, high } = this;
    low.set(low.x - delta, low.y - delta, low.z - delta);
    high.set(high.x + delta, high.y + delta, high.z + delta);
  }

  /** A negative factor scales like its size. */
  scaleAboutCenterInPlace(scaleFactor: number): void {
    if (this.isNull) return;
    const { low, high } = this;
    const scale = Math.abs(scaleFactor);
    const x = 0.5 * (low.x + high.x);
    const y = 0.5 * (low.y + high.y);
    const z = 0.5 * (low.z + high.z);
    high.set(
      Geometry.interpolate(x, scale, high.x),
      Geometry.interpolate(y, scale, high.y),
      Geometry.interpolate(z, scale, high.z),
    );
    low.set(
      Geometry.interpolate(x, scale, low.x),
      Geometry.interpolate(y, scale, low.y),
      Geometry.interpolate(z, scale, low.z),
    );
  }

  /** Grows every shorter side about its middle to this length. A null range stays null. */
  ensureMinLengths(min: number = 0.001): void {
    if (this.isNull) return;
    const { low, high } = this;
    const x = Math.max(0, 0.5 * (min - this.xLength()));
    const y = Math.max(0, 0.5 * (min - this.yLength()));
    const z = Math.max(0, 0.5 * (min - this.zLength()));
    low.set(low.x - x, low.y - y, low.z - z);
    high.set(high.x + x, high.y + y, high.z + z);
  }

  // Comparing

  containsPoint(point: XYAndZ): boolean {
    return this.containsXY(point.x, point.y) && point.z >= this.low.z && point.z <= this.high.z;
  }

  containsXY(x: number, y: number): boolean {
    return x >= this.low.x && x <= this.high.x && y >= this.low.y && y <= this.high.y;
  }

  /** Whether the two overlap or touch. A margin first grows the other range on every side. */
  intersectsRange(other: LowAndHighXYZ, margin: number = 0): boolean {
    return (
      this.intersectsRangeXY(other, margin) &&
      this.low.z <= other.high.z + margin &&
      other.low.z <= this.high.z + margin
    );
  }

  /** `intersectsRange` on x and y only. */
  intersectsRangeXY(other: LowAndHighXY, margin: number = 0): boolean {
    return (
      this.low.x <= other.high.x + margin &&
      this.low.y <= other.high.y + margin &&
      other.low.x <= this.high.x + margin &&
      other.low.y <= this.high.y + margin
    );
  }

  intersect(other: LowAndHighXYZ, result?: Range3d): Range3d {
    if (!this.intersectsRange(other)) return Range3d.createNull(result);
    return Range3d.createXYZXYZOrCorrectToNull(
      Math.max(this.low.x, other.low.x),
      Math.max(this.low.y, other.low.y),
      Math.max(this.low.z, other.low.z),
      Math.min(this.high.x, other.high.x),
      Math.min(this.high.y, other.high.y),
      Math.min(this.high.z, other.high.z),
      result,
    );
  }

  /** The smallest box around both. */
  union(other: LowAndHighXYZ, result?: Range3d): Range3d {
    const range = result ?? new Range3d();
    if (this.isNull) range.setFrom(other);
    else if (Range3d.isNull(other)) range.setFrom(this);
    else {
      range.setDirect(
        Math.min(this.low.x, other.low.x),
        Math.min(this.low.y, other.low.y),
        Math.min(this.low.z, other.low.z),
        Math.max(this.high.x, other.high.x),
        Math.max(this.high.y, other.high.y),
        Math.max(this.high.z, other.high.z),
      );
    }
    return range;
  }

  /** 0 inside, and the extreme distance from a null range. */
  distanceToPoint(point: XYAndZ): number {
    if (this.isNull) return RangeBase._EXTREME_POSITIVE;
    const distance = Geometry.hypotenuseXYZ(
      RangeBase.coordinateToRangeAbsoluteDistance(point.x, this.low.x, this.high.x),
      RangeBase.coordinateToRangeAbsoluteDistance(point.y, this.low.y, this.high.y),
      RangeBase.coordinateToRangeAbsoluteDistance(point.z, this.low.z, this.high.z),
    );
    return Math.min(distance, RangeBase._EXTREME_POSITIVE);
  }

  /** `distanceToPoint` on x and y only. */
  distanceToPointXY(point: XAndY): number {
    if (this.isNull) return RangeBase._EXTREME_POSITIVE;
    const distance = Geometry.hypotenuseXY(
      RangeBase.coordinateToRangeAbsoluteDistance(point.x, this.low.x, this.high.x),
      RangeBase.coordinateToRangeAbsoluteDistance(point.y, this.low.y, this.high.y),
    );
    return Math.min(distance, RangeBase._EXTREME_POSITIVE);
  }

  /** 0 when the two overlap or touch, and the extreme distance when either is null. */
  distanceToRange(other: LowAndHighXYZ): number {
    const distance = Geometry.hypotenuseXYZ(
      RangeBase.rangeToRangeAbsoluteDistance(this.low.x, this.high.x, other.low.x, other.high.x),
      RangeBase.rangeToRangeAbsoluteDistance(this.low.y, this.high.y, other.low.y, other.high.y),
      RangeBase.rangeToRangeAbsoluteDistance(this.low.z, this.high.z, other.low.z, other.high.z),
    );
    return Math.min(distance, RangeBase._EXTREME_POSITIVE);
  }

  /** `distanceToRange` on x and y only. */
  distanceToRangeXY(other: LowAndHighXY): number {
    const distance = Geometry.hypotenuseXY(
      RangeBase.rangeToRangeAbsoluteDistance(this.low.x, this.high.x, other.low.x, other.high.x),
      RangeBase.rangeToRangeAbsoluteDistance(this.low.y, this.high.y, other.low.y, other.high.y),
    );
    return Math.min(distance, RangeBase._EXTREME_POSITIVE);
  }

  // Points of the box, and coordinates in it

  /** The point at a fraction of the way from the low to the high corner. */
  diagonalFractionToPoint(fraction: number, result?: Point3d): Point3d {
    return this.low.interpolate(fraction, this.high, result);
  }

  /** The point at fractions of the three sides. */
  fractionToPoint(fractionX: number, fractionY: number, fractionZ: number, result?: Point3d): Point3d {
    return Point3d.create(
      Geometry.interpolate(this.low.x, fractionX, this.high.x),
      Geometry.interpolate(this.low.y, fractionY, this.high.y),
      Geometry.interpolate(this.low.z, fractionZ, this.high.z),
      result,
    );
  }

  /** `fractionToPoint`, with no value for a null range. */
  localXYZToWorld(fractionX: number, fractionY: number, fractionZ: number, result?: Point3d): Point3d | undefined {
    return this.isNull ? undefined : this.fractionToPoint(fractionX, fractionY, fractionZ, result);
  }

  /** The point as fractions of the three sides, or no value when the range is null or flat. */
  worldToLocal(point: XYAndZ, result?: Point3d): Point3d | undefined {
    const scaleX = RangeBase.npcScaleFactor(this.low.x, this.high.x);
    const scaleY = RangeBase.npcScaleFactor(this.low.y, this.high.y);
    const scaleZ = RangeBase.npcScaleFactor(this.low.z, this.high.z);
    if (scaleX === 0 || scaleY === 0 || scaleZ === 0) return undefined;
    return Point3d.create(
      (point.x - this.low.x) * scaleX,
      (point.y - this.low.y) * scaleY,
      (point.z - this.low.z) * scaleZ,
      result,
    );
  }

  /** Returns false, and changes nothing, when the range is null or flat. */
  worldToLocalArrayInPlace(points: readonly Point3d[]): boolean {
    const { x, y, z } = this.low;
    const scaleX = RangeBase.npcScaleFactor(x, this.high.x);
    const scaleY = RangeBase.npcScaleFactor(y, this.high.y);
    const scaleZ = RangeBase.npcScaleFactor(z, this.high.z);
    if (scaleX === 0 || scaleY === 0 || scaleZ === 0) return false;
    for (const point of points) {
      point.set((point.x - x) * scaleX, (point.y - y) * scaleY, (point.z - z) * scaleZ);
    }
    return true;
  }

  /** The map of the unit cube onto this box. A flat box has a flat map, which has no inverse. */
  getLocalToWorldTransform(result?: Transform): Transform {
    return this.createUnitCubeMap(this.xLength(), this.yLength(), this.zLength(), result);
  }

  /** `getLocalToWorldTransform` that always has an inverse: a side without length counts as 1 long. */
  getNpcToWorldRangeTransform(result?: Transform): Transform {
    return this.createUnitCubeMap(this.xLength() || 1, this.yLength() || 1, this.zLength() || 1, result);
  }

  private createUnitCubeMap(xLength: number, yLength: number, zLength: number, result?: Transform): Transform {
    const { x, y, z } = this.low;
    return Transform.createRowValues(xLength, 0, 0, x, 0, yLength, 0, y, 0, 0, zLength, z, result);
  }

  /** The eight corners, x varying fastest, then y, then z. Overwrites and cuts a result that holds at least eight. */
  corners(result?: Point3d[]): Point3d[] {
    const { low, high } = this;
    const corners = result && result.length >= 8 ? result : Array.from({ length: 8 }, () => new Point3d());
    corners.length = 8;
    for (let i = 0; i < 8; i++) {
      corners[i].set(i & 1 ? high.x : low.x, i & 2 ? high.y : low.y, i & 4 ? high.z : low.z);
    }
    return corners;
  }

  /** A horizontal section, counterclockwise as seen from above. No value for a null range. */
  rectangleXY(zFraction: number = 0, upwardNormal: boolean = true, addClosure: boolean = true): Point3d[] | undefined {
    if (this.isNull) return undefined;
    const points = [
      this.fractionToPoint(0, 0, zFraction),
      this.fractionToPoint(1, 0, zFraction),
      this.fractionToPoint(1, 1, zFraction),
      this.fractionToPoint(0, 1, zFraction),
    ];
    if (addClosure) points.push(points[0].clone());
    return upwardNormal ? points : points.reverse();
  }
}

function extendNested(range: Range3d, data: MultiLineStringDataVariant, transform: Transform | undefined): void {
  if ("getXAtUncheckedPointIndex" in data) {
    range.extendArray(data, transform);
  } else if ("x" in data) {
    range.extendPoint(Point3d.createFrom(data), transform);
  } else if (data instanceof Float64Array) {
    for (let i = 2; i < data.length; i += 3) {
      range.extendPoint(new Point3d(data[i - 2], data[i - 1], data[i]), transform);
    }
  } else if (typeof data[0] === "number") {
    range.extendPoint(Point3d.fromJSON(data as readonly number[]), transform);
  } else {
    for (const item of data as readonly MultiLineStringDataVariant[]) extendNested(range, item, transform);
  }
}
