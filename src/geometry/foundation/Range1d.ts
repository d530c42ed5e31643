import { Geometry } from "./Geometry.ts";
import { RangeBase } from "./RangeBase.ts";
import type { Range1dProps } from "./XYZProps.ts";

/** An interval of numbers, ends included. */
export class Range1d extends RangeBase {
  // First values keep the engine from boxing the numbers.
  low = 0;
  high = 0;

  /** Takes the ends as they are. Without them the interval is null. */
  constructor(low: number = RangeBase._EXTREME_POSITIVE, high: number = RangeBase._EXTREME_NEGATIVE) {
    super();
    this.low = low;
    this.high = high;
  }

  static createNull(result?: Range1d): Range1d {
    if (!result) return new Range1d();
    result.setNull();
    return result;
  }

  /** The interval between two numbers in either order. */
  static createXX(a: number, b: number, result?: Range1d): Range1d {
    const range = result ?? new Range1d();
    range.low = Math.min(a, b);
    range.high = Math.max(a, b);
    return range;
  }

  static createArray(values: readonly number[] | Float64Array, result?: Range1d): Range1d {
    const range = Range1d.createNull(result);
    for (let i = 0; i < values.length; i++) range.extendX(values[i]);
    return range;
  }

  static fromJSON(json?: Range1dProps): Range1d {
    const range = new Range1d();
    range.setFromJSON(json);
    return range;
  }

  get isNull(): boolean {
    return this.low > this.high;
  }

  get isSinglePoint(): boolean {
    return this.low === this.high;
  }

  setNull(): void {
    this.low = RangeBase._EXTREME_POSITIVE;
    this.high = RangeBase._EXTREME_NEGATIVE;
  }

  setFrom(other: Range1d): void {
    this.low = other.low;
    this.high = other.high;
  }

  /** Reads a record with both ends, or a list of numbers to contain. Everything else gives the null interval. */
  setFromJSON(json?: Range1dProps): void {
    this.setNull();
    if (Array.isArray(json)) {
      for (const value of json) if (Number.isFinite(value)) this.extendX(value);
    } else if (typeof json === "object" && json !== null && "low" in json) {
      const { low, high } = json;
      if (!Number.isFinite(low) || !Number.isFinite(high)) return;
      // A null interval comes back as one.
      if (RangeBase.isExtremePoint2d({ x: low, y: high })) return;
      this.extendX(low);
      this.extendX(high);
    }
  }

  /** The two ends; no numbers for a null range. */
  toJSON(): Range1dProps {
    return this.isNull ? [] : [this.low, this.high];
  }

  clone(result?: Range1d): Range1d {
    const range = result ?? new Range1d();
    range.setFrom(this);
    return range;
  }

  /** 0 for a null interval. */
  length(): number {
    return Math.max(0, this.high - this.low);
  }

  containsX(x: number): boolean {
    return x >= this.low && x <= this.high;
  }

  extendX(x: number): void {
    if (x < this.low) this.low = x;
    if (x > this.high) this.high = x;
  }

  /** Returns whether the low end moved. */
  extendLow(x: number): boolean {
    if (!(x < this.low)) return false;
    this.low = x;
    return true;
  }

  /** Returns whether the high end moved. */
  extendHigh(x: number): boolean {
    if (!(x > this.high)) return false;
    this.high = x;
    return true;
  }

  extendRange(other: Range1d): void {
    if (other.isNull) return;
    this.extendX(other.low);
    this.extendX(other.high);
  }

  /** Keeps the numbers t for which a + t·b is within the limits. May leave nothing. */
  clipLinearMapToInterval(a: number, b: number, lowLimit: number, highLimit: number): void {
    if (Math.abs(b) < Geometry.smallFloatingPoint) {
      if (!(a >= lowLimit && a <= highLimit)) this.setNull();
      return;
    }
    const atLow = (lowLimit - a) / b;
    const atHigh = (highLimit - a) / b;
    this.low = Math.max(this.low, b > 0 ? atLow : atHigh);
    this.high = Math.min(this.high, b > 0 ? atHigh : atLow);
    if (this.isNull) this.setNull();
  }

  /** A negative factor scales like its size. */
  scaleAboutCenterInPlace(scaleFactor: number): void {
    if (this.isNull) return;
    const scale = Math.abs(scaleFactor);
    const mid = 0.5 * (this.low + this.high);
    this.high = Geometry.interpolate(mid, scale, this.high);
    this.low = Geometry.interpolate(mid, scale, this.low);
  }
}
