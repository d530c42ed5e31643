import { Geometry } from "#geometry/foundation/Geometry.ts";
import { BSplineWrapMode, KnotVector } from "./KnotVector.ts";

/**
 * A B-spline whose poles have any number of coordinates. An evaluation leaves its results in the buffers, where the next
 * one overwrites them.
 */
export class BSpline1dNd {
  readonly knots: KnotVector;
  readonly poleLength: number;
  /** One pole after the other. */
  packedData: Float64Array;

  /** The weight of each pole of the span, and their derivatives by the knot. */
  readonly basisBuffer: Float64Array;
  readonly basisBuffer1: Float64Array;
  readonly basisBuffer2: Float64Array;
  /** The point, and its derivatives by the knot. */
  readonly poleBuffer: Float64Array;
  readonly poleBuffer1: Float64Array;
  readonly poleBuffer2: Float64Array;

  /** Starts with poles of zeros, and keeps the knots themselves. */
  constructor(numPoles: number, poleLength: number, order: number, knots: KnotVector) {
    this.knots = knots;
    this.poleLength = poleLength;
    this.packedData = new Float64Array(numPoles * poleLength);
    this.basisBuffer = new Float64Array(order);
    this.basisBuffer1 = new Float64Array(order);
    this.basisBuffer2 = new Float64Array(order);
    this.poleBuffer = new Float64Array(poleLength);
    this.poleBuffer1 = new Float64Array(poleLength);
    this.poleBuffer2 = new Float64Array(poleLength);
  }

  get degree(): number {
    return this.knots.degree;
  }
  get order(): number {
    return this.knots.degree + 1;
  }
  get numPoles(): number {
    return this.packedData.length / this.poleLength;
  }
  get numSpan(): number {
    return this.numPoles - this.knots.degree;
  }

  clone(): BSpline1dNd {
    const copy = new BSpline1dNd(this.numPoles, this.poleLength, this.order, this.knots.clone());
    copy.packedData.set(this.packedData);
    return copy;
  }

  /** Indices beyond an end mean the span there. False when there is no room for the results. */
  evaluateBasisFunctionsInSpan(
    spanIndex: number,
    spanFraction: number,
    f: Float64Array,
    df?: Float64Array,
    ddf?: Float64Array,
  ): boolean {
    const span = Math.min(Math.max(0, spanIndex), this.numSpan - 1);
    const knotIndex0 = span + this.degree - 1;
    const u = this.knots.baseKnotFractionToKnot(knotIndex0, spanFraction);
    return df
      ? this.knots.evaluateBasisFunctions1(knotIndex0, u, f, df, ddf)
      : this.knots.evaluateBasisFunctions(knotIndex0, u, f);
  }

  /** Fills the buffers of the point and of up to two derivatives. */
  evaluateBuffersAtKnot(u: number, numDerivative: number = 0): void {
    const knotIndex0 = this.knots.knotToLeftKnotIndex(u);
    const poleIndex0 = knotIndex0 - this.degree + 1;
    if (numDerivative < 1) {
      this.knots.evaluateBasisFunctions(knotIndex0, u, this.basisBuffer);
      this.sumPoleBufferForSpan(poleIndex0);
      return;
    }
    const second = numDerivative > 1 ? this.basisBuffer2 : undefined;
    this.knots.evaluateBasisFunctions1(knotIndex0, u, this.basisBuffer, this.basisBuffer1, second);
    this.sumPoleBufferForSpan(poleIndex0);
    this.sumPoleBuffer1ForSpan(poleIndex0);
    if (second) this.sumPoleBuffer2ForSpan(poleIndex0);
  }

  evaluateBuffersInSpan1(spanIndex: number, spanFraction: number): void {
    this.evaluateBuffersAtKnot(this.knots.spanFractionToKnot(spanIndex, spanFraction), 1);
  }

  sumPoleBufferForSpan(poleIndex0: number): void {
    this.sumPoles(poleIndex0, this.basisBuffer, this.poleBuffer);
  }
  sumPoleBuffer1ForSpan(poleIndex0: number): void {
    this.sumPoles(poleIndex0, this.basisBuffer1, this.poleBuffer1);
  }
  sumPoleBuffer2ForSpan(poleIndex0: number): void {
    this.sumPoles(poleIndex0, this.basisBuffer2, this.poleBuffer2);
  }

  private sumPoles(poleIndex0: number, weights: Float64Array, sum: Float64Array): void {
    const { packedData: data, poleLength } = this;
    let next = poleIndex0 * poleLength;
    if (poleLength === 3) {
      // Twice as fast as the loop for any length
      let x = 0;
      let y = 0;
      let z = 0;
      for (let i = 0; i < weights.length; i++, next += 3) {
        const weight = weights[i];
        x += weight * data[next];
        y += weight * data[next + 1];
        z += weight * data[next + 2];
      }
      sum[0] = x;
      sum[1] = y;
      sum[2] = z;
      return;
    }
    for (let k = 0; k < poleLength; k++) sum[k] = 0;
    for (let i = 0; i < weights.length; i++) {
      const weight = weights[i];
      for (let k = 0; k < poleLength; k++) sum[k] += weight * data[next++];
    }
  }

  reverseInPlace(): void {
    const { packedData: data, poleLength } = this;
    for (let i = 0, j = data.length - poleLength; i < j; i += poleLength, j -= poleLength) {
      for (let k = 0; k < poleLength; k++) {
        const value = data[i + k];
        data[i + k] = data[j + k];
        data[j + k] = value;
      }
    }
    this.knots.reflectKnots();
  }

  /** Whether poles are repeated as in a spline that is closed in this way. */
  testClosablePolygon(mode: BSplineWrapMode = this.knots.wrappable): boolean {
    if (mode === BSplineWrapMode.None) return false;
    const repeated = mode === BSplineWrapMode.OpenByAddingControlPoints ? this.degree : 1;
    const { packedData: data, poleLength } = this;
    const offset = data.length - repeated * poleLength;
    for (let i = 0; i < repeated * poleLength; i++)
      if (!Geometry.isSameCoordinate(data[i], data[i + offset])) return false;
    return true;
  }

  /** The way in which it is closed; `None` when poles or knots don't agree with what is recorded. */
  get closableMode(): BSplineWrapMode {
    const mode = this.knots.wrappable;
    return this.knots.testClosable(mode) && this.testClosablePolygon(mode) ? mode : BSplineWrapMode.None;
  }

  /**
   * The part between two knot values, with the same shape and the same knots. It starts and ends at poles. `undefined` when
   * the part has no length.
   */
  clonePart(knotA: number, knotB: number): BSpline1dNd | undefined {
    const { leftKnot, rightKnot } = this.knots;
    const low = Math.max(leftKnot, Math.min(knotA, knotB));
    const high = Math.min(rightKnot, Math.max(knotA, knotB));
    if (!(high - low >= KnotVector.knotTolerance)) return undefined;
    const split = this.insertKnot(low).insertKnot(high);
    const { knots } = split.knots;
    const { degree, poleLength } = this;
    const start = indexOfLast(knots, low) - degree + 1;
    const end = indexOfFirst(knots, high) + degree;
    const part = new BSpline1dNd(
      end - start - degree + 1,
      poleLength,
      this.order,
      new KnotVector(knots.slice(start, end), degree),
    );
    part.packedData.set(split.packedData.subarray(start * poleLength, (end - degree + 1) * poleLength));
    return part;
  }

  /** A copy with a knot as often as the degree, so that the spline goes through a pole there (Boehm's algorithm). */
  private insertKnot(u: number): BSpline1dNd {
    const { degree, poleLength } = this;
    let knots = Array.from(this.knots.knots);
    let poles = Array.from(this.packedData);
    let missing = degree;
    for (const knot of knots) if (Math.abs(knot - u) < KnotVector.knotTolerance) missing--;
    // The same span of the original holds the value all along.
    const vector = this.knots.clone();
    for (; missing > 0; missing--) {
      const span = vector.knotToLeftKnotIndex(u);
      const newPoles = poles.slice(0, (span - degree + 2) * poleLength);
      for (let i = span - degree + 2; i <= span + 1; i++) {
        const low = knots[i - 1];
        const fraction = (u - low) / (knots[i + degree - 1] - low);
        for (let k = 0; k < poleLength; k++) {
          const before = poles[(i - 1) * poleLength + k];
          newPoles.push(before + fraction * (poles[i * poleLength + k] - before));
        }
      }
      newPoles.push(...poles.slice((span + 1) * poleLength));
      knots = [...knots.slice(0, span + 1), u, ...knots.slice(span + 1)];
      poles = newPoles;
      vector.setKnots(knots);
    }
    const result = new BSpline1dNd(poles.length / poleLength, poleLength, this.order, vector);
    result.packedData.set(poles);
    return result;
  }
}

function indexOfLast(knots: Float64Array, u: number): number {
  return knots.findLastIndex((knot) => Math.abs(knot - u) < KnotVector.knotTolerance);
}

function indexOfFirst(knots: Float64Array, u: number): number {
  return knots.findIndex((knot) => Math.abs(knot - u) < KnotVector.knotTolerance);
}
