import { Geometry } from "./Geometry.ts";

/** A directed interval of numbers, which maps 0..1 to its ends. The end may be below the start. */
export class Segment1d {
  // First values keep the engine from boxing the numbers.
  x0 = 0;
  x1 = 0;

  private constructor(x0: number, x1: number) {
    this.x0 = x0;
    this.x1 = x1;
  }

  static create(x0: number = 0, x1: number = 1): Segment1d {
    return new Segment1d(x0, x1);
  }

  set(x0: number, x1: number): void {
    this.x0 = x0;
    this.x1 = x1;
  }

  setFrom(other: Segment1d): void {
    this.x0 = other.x0;
    this.x1 = other.x1;
  }

  clone(): Segment1d {
    return new Segment1d(this.x0, this.x1);
  }

  fractionToPoint(fraction: number): number {
    return Geometry.interpolate(this.x0, fraction, this.x1);
  }

  signedDelta(): number {
    return this.x1 - this.x0;
  }

  absoluteDelta(): number {
    return Math.abs(this.x1 - this.x0);
  }

  /** Whether the map changes nothing: from exactly 0 to exactly 1. */
  get isExact01(): boolean {
    return this.x0 === 0 && this.x1 === 1;
  }

  isAlmostEqual(other: Segment1d): boolean {
    return Geometry.isSameCoordinate(this.x0, other.x0) && Geometry.isSameCoordinate(this.x1, other.x1);
  }
}
