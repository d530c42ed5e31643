import { Geometry } from "#geometry/foundation/Geometry.ts";
import { Point2d } from "#geometry/foundation/Point2d.ts";
import { Point3d } from "#geometry/foundation/Point3d.ts";
import { Point4d } from "#geometry/foundation/Point4d.ts";
import type { KnotVector } from "./KnotVector.ts";

/** The poles of a Bezier curve, each a block of any number of coordinates. Fractions from 0 to 1 go along it. */
export class Bezier1dNd {
  readonly blockSize: number;
  readonly order: number;
  readonly packedData: Float64Array;
  private readonly work: Float64Array;

  /** Keeps the array itself. */
  constructor(blockSize: number, polygon: Float64Array) {
    this.blockSize = blockSize;
    this.order = Math.trunc(polygon.length / blockSize);
    this.packedData = polygon;
    this.work = new Float64Array(polygon.length);
  }

  /** The class of the first point says how many coordinates a pole has. `undefined` without points. */
  static create(polygon: readonly (Point2d | Point3d | Point4d)[]): Bezier1dNd | undefined {
    const first = polygon[0];
    const blockSize = first instanceof Point3d ? 3 : first instanceof Point4d ? 4 : first instanceof Point2d ? 2 : 0;
    if (blockSize === 0) return undefined;
    const data = new Float64Array(polygon.length * blockSize);
    for (const [i, point] of polygon.entries()) {
      data[i * blockSize] = point.x;
      data[i * blockSize + 1] = point.y;
      if (blockSize > 2) data[i * blockSize + 2] = (point as Point3d).z;
      if (blockSize > 3) data[i * blockSize + 3] = (point as Point4d).w;
    }
    return new Bezier1dNd(blockSize, data);
  }

  clone(): Bezier1dNd {
    return new Bezier1dNd(this.blockSize, this.packedData.slice());
  }

  /** Copies a pole, into the buffer when it is long enough. `undefined` for an index without a pole. */
  getPolygonPoint(i: number, buffer?: Float64Array): Float64Array | undefined {
    const { blockSize } = this;
    if (!(i >= 0 && i < this.order)) return undefined;
    const pole = buffer && buffer.length >= blockSize ? buffer : new Float64Array(blockSize);
    for (let k = 0; k < blockSize; k++) pole[k] = this.packedData[i * blockSize + k];
    return pole;
  }

  setPolygonPoint(i: number, pole: ArrayLike<number>): void {
    for (let k = 0; k < this.blockSize; k++) this.packedData[i * this.blockSize + k] = pole[k];
  }

  /** Takes the poles of a B-spline's span. */
  loadSpanPoles(data: Float64Array, spanIndex: number): void {
    const start = spanIndex * this.blockSize;
    for (let i = 0; i < this.packedData.length; i++) this.packedData[i] = data[start + i];
  }

  /** Like `loadSpanPoles`, from poles with one coordinate less, followed by a weight for each. */
  loadSpanPolesWithWeight(data: Float64Array, dataDimension: number, spanIndex: number, weight: number): void {
    let from = spanIndex * dataDimension;
    let to = 0;
    for (let i = 0; i < this.order; i++) {
      for (let k = 0; k < dataDimension; k++) this.packedData[to++] = data[from++];
      this.packedData[to++] = weight;
    }
  }

  // Evaluation, by de Casteljau's algorithm

  evaluate(fraction: number, result: Float64Array): Float64Array {
    return this.evaluateDerivatives(fraction, result);
  }

  evaluateDerivative(fraction: number, result: Float64Array): Float64Array {
    this.evaluateDerivatives(fraction, undefined, result);
    return result;
  }

  /** The point with the first and the second derivative, as far as there are arrays for them. */
  evaluateDerivatives(
    fraction: number,
    point?: Float64Array,
    derivative1?: Float64Array,
    derivative2?: Float64Array,
  ): Float64Array {
    const { work, blockSize, order } = this;
    const degree = order - 1;
    for (let i = 0; i < work.length; i++) work[i] = this.packedData[i];
    derivative1?.fill(0);
    derivative2?.fill(0);
    for (let remaining = degree; remaining > 0; remaining--) {
      if (remaining === 2 && derivative2) {
        for (let k = 0; k < blockSize; k++) {
          const [a, b, c] = [work[k], work[k + blockSize], work[k + 2 * blockSize]];
          derivative2[k] = degree * (degree - 1) * (a - 2 * b + c);
        }
      }
      if (remaining === 1 && derivative1) {
        for (let k = 0; k < blockSize; k++) derivative1[k] = degree * (work[k + blockSize] - work[k]);
      }
      const end = remaining * blockSize;
      for (let i = 0; i < end; i++) work[i] += fraction * (work[i + blockSize] - work[i]);
    }
    const result = point ?? work;
    if (point) for (let k = 0; k < blockSize; k++) point[k] = work[k];
    return result;
  }

  // Changes

  isAlmostEqual(other: unknown): boolean {
    return (
      other instanceof Bezier1dNd &&
      this.blockSize === other.blockSize &&
      this.packedData.length === other.packedData.length &&
      this.packedData.every((value, i) => Geometry.isSameCoordinate(value, other.packedData[i]))
    );
  }

  reverseInPlace(): void {
    const { packedData: data, blockSize } = this;
    for (let i = 0, j = data.length - blockSize; i < j; i += blockSize, j -= blockSize) {
      for (let k = 0; k < blockSize; k++) {
        const value = data[i + k];
        data[i + k] = data[j + k];
        data[j + k] = value;
      }
    }
  }

  /** Moves pole A a fraction of the way to pole B. */
  interpolatePoleInPlace(poleIndexA: number, fraction: number, poleIndexB: number): void {
    const { packedData: data, blockSize } = this;
    const a = poleIndexA * blockSize;
    const b = poleIndexB * blockSize;
    for (let k = 0; k < blockSize; k++) data[a + k] += fraction * (data[b + k] - data[a + k]);
  }

  /** Keeps the part before a fraction. False, with nothing changed, when there is none. */
  subdivideInPlaceKeepLeft(fraction: number): boolean {
    if (Geometry.isAlmostEqualNumber(fraction, 1)) return true;
    if (Geometry.isAlmostEqualNumber(fraction, 0)) return false;
    for (let level = 1; level < this.order; level++) {
      for (let i = this.order - 1; i >= level; i--) this.interpolatePoleInPlace(i, 1 - fraction, i - 1);
    }
    return true;
  }

  /** Keeps the part behind a fraction. False, with nothing changed, when there is none. */
  subdivideInPlaceKeepRight(fraction: number): boolean {
    if (Geometry.isAlmostEqualNumber(fraction, 0)) return true;
    if (Geometry.isAlmostEqualNumber(fraction, 1)) return false;
    for (let level = 1; level < this.order; level++) {
      for (let i = 0; i + level < this.order; i++) this.interpolatePoleInPlace(i, fraction, i + 1);
    }
    return true;
  }

  /** Keeps the part from one fraction to another, backwards if the second is smaller. False when they are the same. */
  subdivideToIntervalInPlace(fraction0: number, fraction1: number): boolean {
    if (Geometry.isAlmostEqualNumber(fraction0, fraction1)) return false;
    if (fraction1 < fraction0) {
      this.subdivideToIntervalInPlace(fraction1, fraction0);
      this.reverseInPlace();
      return true;
    }
    this.subdivideInPlaceKeepLeft(fraction1);
    this.subdivideInPlaceKeepRight(fraction0 / fraction1);
    return true;
  }

  /**
   * Turns the poles of a B-spline's span into those of the Bezier curve with the same points: each knot next to the span is
   * moved to its end. False, with nothing changed, for a span without length.
   */
  saturateInPlace(knotVector: KnotVector, spanIndex: number): boolean {
    if (!knotVector.isIndexOfRealSpan(spanIndex)) return false;
    const { knots, degree } = knotVector;
    const start = knots[spanIndex + degree - 1];
    const end = knots[spanIndex + degree];
    for (let moved = 1; moved < degree; moved++) {
      for (let i = 0; i + moved < degree; i++) {
        const low = knots[spanIndex + i + moved - 1];
        const high = knots[spanIndex + i + degree];
        this.interpolatePoleInPlace(i, (start - low) / (high - low), i + 1);
      }
    }
    for (let moved = 1; moved < degree; moved++) {
      for (let i = degree; i > moved; i--) {
        const high = knots[spanIndex + degree + i - moved];
        this.interpolatePoleInPlace(i, (high - end) / (high - start), i - 1);
      }
    }
    return true;
  }
}
