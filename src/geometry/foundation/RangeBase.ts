import type { XAndY, XYAndZ } from "./XYZProps.ts";

/** What intervals, rectangles and boxes share: how an empty one is marked, and sums along one axis. */
export abstract class RangeBase {
  /** Beyond every coordinate. Squares of it, and sums of these, are still finite. */
  static readonly _EXTREME_POSITIVE: number = 1.0e100;
  static readonly _EXTREME_NEGATIVE: number = -1.0e100;

  /** Whether there is nothing inside: the low end is above the high one. */
  abstract get isNull(): boolean;

  /** Whether this is a corner of a null range, not a place. */
  static isExtremePoint3d(point: XYAndZ): boolean {
    return RangeBase.isExtremePoint2d(point) || Math.abs(point.z) >= RangeBase._EXTREME_POSITIVE;
  }

  /** Whether this is a corner of a null range, not a place. */
  static isExtremePoint2d(point: XAndY): boolean {
    return Math.abs(point.x) >= RangeBase._EXTREME_POSITIVE || Math.abs(point.y) >= RangeBase._EXTREME_POSITIVE;
  }

  /** How far a coordinate is outside an interval. */
  static coordinateToRangeAbsoluteDistance(x: number, low: number, high: number): number {
    return x < low ? low - x : x > high ? x - high : 0;
  }

  /** The gap between two intervals. */
  static rangeToRangeAbsoluteDistance(lowA: number, highA: number, lowB: number, highB: number): number {
    return highA < lowB ? lowB - highA : highB < lowA ? lowA - highB : 0;
  }

  /** What turns a distance into a fraction of an interval; 0 for one without length. */
  static npcScaleFactor(low: number, high: number): number {
    return high > low ? 1 / (high - low) : 0;
  }

  static multiplyIfPositive(a: number, factor: number): number {
    return a > 0 ? a * factor : 0;
  }
}
