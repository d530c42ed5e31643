/*
 * Keeps a rectangle as a low and a high corner, and grows, combines and measures it. It is null
 * once low exceeds high on either axis; starting from reversed extremes lets plain comparisons
 * take in the first point without a special case. Point lists, JSON and transformed points all go
 * through extendXY, while intersect and union build their result with createXYXY or a copy.
 * Methods that accept a result rectangle overwrite and return it, or make a new one when it is
 * absent.
 */
import type { Transform } from "#geometry/matrices/Transform.ts";
import { Geometry } from "./Geometry.ts";
import { Point2d } from "./Point2d.ts";
import { Point3d } from "./Point3d.ts";
import { RangeBase } from "./RangeBase.ts";
import type { LowAndHighXY, Range2dProps, XAndY } from "./XYZProps.ts";

/** An axis-aligned rectangle, borders included. It owns its two corners. */
export class Range2d extends RangeBase {
  low: Point2d;
  high: Point2d;

  /** Takes the corners as they are. Without them the rectangle is null. */
  constructor(
    lowX: number = RangeBase._EXTREME_POSITIVE,
    lowY: number = RangeBase._EXTREME_POSITIVE,
    highX: number = RangeBase._EXTREME_NEGATIVE,
    highY: number = RangeBase._EXTREME_NEGATIVE,
  ) {
    super();
    this.low = new Point2d(lowX, lowY);
    this.high = new Point2d(highX, highY);
  }

  static createNull(result?: Range2d): Range2d {
    if (!result) return new Range2d();
    result.setNull();
    return result;
  }

  /** The rectangle between two opposite corners. */
  static createXYXY(xA: number, yA: number, xB: number, yB: number, result?: Range2d): Range2d {
    const range = result ?? new Range2d();
    range.low.set(Math.min(xA, xB), Math.min(yA, yB));
    range.high.set(Math.max(xA, xB), Math.max(yA, yB));
    return range;
  }

  /** Copies the corners of anything that has them. */
  static createFrom(other: LowAndHighXY, result?: Range2d): Range2d {
    const range = result ?? new Range2d();
    range.setFrom(other);
    return range;
  }

  static createArray(points: readonly XAndY[], result?: Range2d): Range2d {
    // Extending never shrinks, so a reused result must be made null first or its old extent would
    // stay in.
    const range = Range2d.createNull(result);
    for (const point of points) range.extendXY(point.x, point.y);
    return range;
  }

  static fromJSON(json?: Range2dProps): Range2d {
    const range = new Range2d();
    range.setFromJSON(json);
    return range;
  }

  static isNull(range: LowAndHighXY): boolean {
    // One crossed axis is enough: low (0, 0) with high (2, −1) is null. Equal values are not
    // crossed, so a point or a segment is a valid rectangle.
    return range.low.x > range.high.x || range.low.y > range.high.y;
  }

  get isNull(): boolean {
    return Range2d.isNull(this);
  }

  get isSinglePoint(): boolean {
    return this.low.x === this.high.x && this.low.y === this.high.y;
  }

  get xLow(): number {
    return this.low.x;
  }

  get yLow(): number {
    return this.low.y;
  }

  get xHigh(): number {
    return this.high.x;
  }

  get yHigh(): number {
    return this.high.y;
  }

  get center(): Point2d {
    return this.low.interpolate(0.5, this.high);
  }

  /** 0 for a null rectangle. */
  xLength(): number {
    return Math.max(0, this.high.x - this.low.x);
  }

  /** 0 for a null rectangle. */
  yLength(): number {
    return Math.max(0, this.high.y - this.low.y);
  }

  setNull(): void {
    // With low at the top extreme and high at the bottom one, the first point added, say (3, 2),
    // replaces both corners.
    this.low.set(RangeBase._EXTREME_POSITIVE, RangeBase._EXTREME_POSITIVE);
    this.high.set(RangeBase._EXTREME_NEGATIVE, RangeBase._EXTREME_NEGATIVE);
  }

  setFrom(other: LowAndHighXY): void {
    this.low.setFrom(other.low);
    this.high.setFrom(other.high);
  }

  /** Reads a record with both corners, or a list of points to contain. Nothing gives the null rectangle. */
  setFromJSON(json?: Range2dProps): void {
    this.setNull();
    if (!json) return;
    if (Array.isArray(json)) {
      for (const point of json) this.extendPoint(Point2d.fromJSON(point));
      return;
    }
    const { low, high } = json as Partial<Exclude<Range2dProps, readonly unknown[]>>;
    const lowPoint = Point2d.fromJSON(low);
    const highPoint = Point2d.fromJSON(high);
    // toJSON writes a null rectangle as its extreme corners. Extending by those would give a huge
    // rectangle instead of a null one, so they are caught here.
    if (RangeBase.isExtremePoint2d(lowPoint) || RangeBase.isExtremePoint2d(highPoint)) return;
    // Extending by both corners also sorts them: low [4, 5] with high [1, 2] becomes 1, 2 to 4, 5.
    this.extendPoint(lowPoint);
    this.extendPoint(highPoint);
  }

  toJSON(): Range2dProps {
    return { low: this.low.toJSON(), high: this.high.toJSON() };
  }

  clone(result?: Range2d): Range2d {
    return Range2d.createFrom(this, result);
  }

  extendXY(x: number, y: number): void {
    const { low, high } = this;
    // The tests are independent, not else-if, because on a null rectangle one point has to set
    // both the low and the high side. NaN fails both comparisons and leaves its axis alone.
    if (x < low.x) low.x = x;
    if (x > high.x) high.x = x;
    if (y < low.y) low.y = y;
    if (y > high.y) high.y = y;
  }

  extendPoint(point: XAndY): void {
    this.extendXY(point.x, point.y);
  }

  extendTransformedXY(transform: Transform, x: number, y: number): void {
    // The coefficients lie row by row, so 0 and 1 belong to x, 3 and 4 to y. The point counts as
    // having z = 0, and the resulting height is dropped.
    const { coffs } = transform.matrix;
    const { origin } = transform;
    this.extendXY(origin.x + coffs[0] * x + coffs[1] * y, origin.y + coffs[3] * x + coffs[4] * y);
  }

  extendRange(other: LowAndHighXY): void {
    // A null range holds reversed corners; adding them as points would stretch this rectangle out
    // to them.
    if (Range2d.isNull(other)) return;
    this.extendPoint(other.low);
    this.extendPoint(other.high);
  }

  /** Moves every side outwards. A negative distance shrinks, maybe to nothing. */
  expandInPlace(delta: number): void {
    // Shrinking can cross the sides: 0, 0 to 2, 1 with −1 gives low (1, 1) and high (1, 0), which
    // is null. The corners keep these numbers, so expanding by 1 brings the rectangle back.
    this.low.set(this.low.x - delta, this.low.y - delta);
    this.high.set(this.high.x + delta, this.high.y + delta);
  }

  /** A negative factor scales like its size. */
  scaleAboutCenterInPlace(scaleFactor: number): void {
    if (this.isNull) return;
    const { low, high } = this;
    // A negative scale would swap low and high and so make the rectangle null.
    const scale = Math.abs(scaleFactor);
    // The centre is taken before either corner changes. For x from 0 to 2 and factor −2 it is 1,
    // and the sides move to 1 − 2 = −1 and 1 + 2 = 3.
    const x = 0.5 * (low.x + high.x);
    const y = 0.5 * (low.y + high.y);
    high.set(Geometry.interpolate(x, scale, high.x), Geometry.interpolate(y, scale, high.y));
    low.set(Geometry.interpolate(x, scale, low.x), Geometry.interpolate(y, scale, low.y));
  }

  containsXY(x: number, y: number): boolean {
    return x >= this.low.x && x <= this.high.x && y >= this.low.y && y <= this.high.y;
  }

  containsRange(other: LowAndHighXY): boolean {
    return (
      other.low.x >= this.low.x &&
      other.low.y >= this.low.y &&
      other.high.x <= this.high.x &&
      other.high.y <= this.high.y
    );
  }

  /** Whether the two overlap or touch. */
  intersectsRange(other: LowAndHighXY): boolean {
    // Two ranges are apart when one begins after the other ends on some axis. A null range with
    // extreme corners fails these comparisons, so it intersects nothing.
    return (
      this.low.x <= other.high.x &&
      this.low.y <= other.high.y &&
      other.low.x <= this.high.x &&
      other.low.y <= this.high.y
    );
  }

  intersect(other: LowAndHighXY, result?: Range2d): Range2d {
    // This has to come first, because createXYXY sorts its corners: x from 0 to 2 against 3 to 5
    // would give 3 and 2, and the gap from 2 to 3 would pass for a common part.
    if (!this.intersectsRange(other)) return Range2d.createNull(result);
    return Range2d.createXYXY(
      Math.max(this.low.x, other.low.x),
      Math.max(this.low.y, other.low.y),
      Math.min(this.high.x, other.high.x),
      Math.min(this.high.y, other.high.y),
      result,
    );
  }

  /** The smallest rectangle around both. */
  union(other: LowAndHighXY, result?: Range2d): Range2d {
    // Null inputs are settled before the minimum and maximum, so their placeholder corners never
    // mix with real ones. When both are null the result is null too.
    if (this.isNull) return Range2d.createFrom(other, result);
    if (Range2d.isNull(other)) return this.clone(result);
    return Range2d.createXYXY(
      Math.min(this.low.x, other.low.x),
      Math.min(this.low.y, other.low.y),
      Math.max(this.high.x, other.high.x),
      Math.max(this.high.y, other.high.y),
      result,
    );
  }

  /** 0 inside, and the extreme distance from a null rectangle. */
  distanceToPoint(point: XAndY): number {
    if (this.isNull) return RangeBase._EXTREME_POSITIVE;
    const distance = Geometry.hypotenuseXY(
      RangeBase.coordinateToRangeAbsoluteDistance(point.x, this.low.x, this.high.x),
      RangeBase.coordinateToRangeAbsoluteDistance(point.y, this.low.y, this.high.y),
    );
    // The cap keeps an overflowing distance from exceeding the value that stands for a null
    // rectangle.
    return Math.min(distance, RangeBase._EXTREME_POSITIVE);
  }

  /** The point as fractions of the sides, or no value when the rectangle is null or flat. */
  worldToLocal(point: XAndY, result?: Point2d): Point2d | undefined {
    const scaleX = RangeBase.npcScaleFactor(this.low.x, this.high.x);
    const scaleY = RangeBase.npcScaleFactor(this.low.y, this.high.y);
    // A zero factor marks a side without positive length, where a fraction has no meaning. Points
    // outside are still accepted: y = 2 on a side from 0 to 1 gives 2.
    if (scaleX === 0 || scaleY === 0) return undefined;
    return Point2d.create((point.x - this.low.x) * scaleX, (point.y - this.low.y) * scaleY, result);
  }

  /**
   * The four corners, x varying fastest.
   * @param asLoop go round counterclockwise instead, ending where it began
   */
  corners3d(asLoop: boolean = false, z: number = 0): Point3d[] {
    const { low, high } = this;
    const lowLow = Point3d.create(low.x, low.y, z);
    const highLow = Point3d.create(high.x, low.y, z);
    const lowHigh = Point3d.create(low.x, high.y, z);
    const highHigh = Point3d.create(high.x, high.y, z);
    // The closing corner is a clone, so a caller can move one end of the loop without moving the
    // other.
    return asLoop ? [lowLow, highLow, highHigh, lowHigh, lowLow.clone()] : [lowLow, highLow, lowHigh, highHigh];
  }
}
