import { Geometry } from "#geometry/foundation/Geometry.ts";

/** How a closed B-spline is kept as an open one. Nothing but closure tests and stored data ask for it. */
export const BSplineWrapMode = {
  /** It is open, or how it closes isn't known. */
  None: 0,
  /** As many poles as the degree are repeated at the end, and the spacing of the knots goes on beyond both ends. */
  OpenByAddingControlPoints: 1,
  /** Only the first pole is repeated, and the curve ends at it. */
  OpenByRemovingKnots: 2,
} as const;
export type BSplineWrapMode = (typeof BSplineWrapMode)[keyof typeof BSplineWrapMode];

/**
 * The knots of a B-spline. There are one less than poles and degree together. Stored data has one more at each end, which
 * makes no difference to the spline.
 *
 * The spline is defined between the left and the right knot, and fractions from 0 to 1 go from one to the other.
 */
export class KnotVector {
  /** Knots closer than this are one knot. */
  static readonly knotTolerance = 1.0e-9;

  knots: Float64Array;
  readonly degree: number;
  private knot0 = 0;
  private knot1 = 1;
  private wrapMode: BSplineWrapMode | undefined;

  /** Copies an array. A number makes room for this many knots: `setupFixedValues` is to follow once they are filled in. */
  constructor(knots: readonly number[] | Float64Array | number, degree: number, wrapMode?: BSplineWrapMode) {
    this.degree = degree;
    this.wrapMode = wrapMode;
    this.knots = typeof knots === "number" ? new Float64Array(knots) : Float64Array.from(knots);
    if (typeof knots !== "number") this.setupFixedValues();
  }

  /** @param skipFirstAndLast for stored knots */
  static create(knots: readonly number[] | Float64Array, degree: number, skipFirstAndLast: boolean): KnotVector {
    return new KnotVector(skipFirstAndLast ? knots.slice(1, -1) : knots, degree);
  }

  /** Evenly spaced knots with which the spline starts at its first pole and ends at its last one. */
  static createUniformClamped(numPoles: number, degree: number, a0: number, a1: number): KnotVector {
    const vector = new KnotVector(numPoles + degree - 1, degree);
    const { knots } = vector;
    const step = 1 / (numPoles - degree);
    knots.fill(a0, 0, degree);
    for (let i = 1; i + degree < numPoles; i++) knots[degree - 1 + i] = a0 + i * step * (a1 - a0);
    knots.fill(a1, numPoles - 1);
    vector.setupFixedValues();
    return vector;
  }

  /** Evenly spaced knots that go on beyond both ends, for a spline of this many spans. */
  static createUniformWrapped(numInterval: number, degree: number, a0: number, a1: number): KnotVector {
    const vector = new KnotVector(numInterval + 2 * degree - 1, degree);
    for (let i = 0; i < vector.knots.length; i++) {
      vector.knots[i] = Geometry.interpolate(a0, (i + 1 - degree) / numInterval, a1);
    }
    vector.setupFixedValues();
    return vector;
  }

  clone(): KnotVector {
    return new KnotVector(this.knots, this.degree, this.wrapMode);
  }

  setKnots(knots: readonly number[] | Float64Array, skipFirstAndLast: boolean = false): void {
    const source = skipFirstAndLast ? knots.slice(1, -1) : knots;
    if (this.knots.length === source.length) this.knots.set(source);
    else this.knots = Float64Array.from(source);
    this.setupFixedValues();
  }

  /** Call this after knots have changed. */
  setupFixedValues(): void {
    this.knot0 = this.knots[this.leftKnotIndex];
    this.knot1 = this.knots[this.rightKnotIndex];
  }

  get leftKnotIndex(): number {
    return this.degree - 1;
  }
  get rightKnotIndex(): number {
    return this.knots.length - this.degree;
  }
  get leftKnot(): number {
    return this.knot0;
  }
  get rightKnot(): number {
    return this.knot1;
  }
  get knotLength01(): number {
    return this.knot1 - this.knot0;
  }
  get numSpans(): number {
    return this.rightKnotIndex - this.leftKnotIndex;
  }

  get wrappable(): BSplineWrapMode {
    return this.wrapMode ?? BSplineWrapMode.None;
  }
  set wrappable(mode: BSplineWrapMode) {
    this.wrapMode = mode;
  }

  isAlmostEqual(other: KnotVector): boolean {
    const { knots } = this;
    return (
      this.degree === other.degree &&
      knots.length === other.knots.length &&
      knots.every(
        (knot, i) => Math.abs(knot - other.knots[i]) <= KnotVector.knotTolerance * Math.max(1, Math.abs(knot)),
      )
    );
  }

  /** How often the knot at an index is there; 0 for no index. */
  getKnotMultiplicityAtIndex(knotIndex: number): number {
    const { knots } = this;
    if (!(knotIndex >= 0 && knotIndex < knots.length)) return 0;
    const knot = knots[knotIndex];
    let count = 1;
    for (let i = knotIndex - 1; i >= 0 && knots[i] > knot - KnotVector.knotTolerance; i--) {
      if (knots[i] < knot + KnotVector.knotTolerance) count++;
    }
    for (let i = knotIndex + 1; i < knots.length && knots[i] < knot + KnotVector.knotTolerance; i++) {
      if (knots[i] > knot - KnotVector.knotTolerance) count++;
    }
    return count;
  }

  /** Scales the knots so that the left one is 0 and the right one 1. False when they are the same. */
  normalize(): boolean {
    if (!(this.knotLength01 >= KnotVector.knotTolerance)) return false;
    const { knots, knot0, knot1 } = this;
    const scale = 1 / this.knotLength01;
    for (let i = 0; i < knots.length; i++) knots[i] = knots[i] === knot1 ? 1 : (knots[i] - knot0) * scale;
    this.setupFixedValues();
    return true;
  }

  /** Mirrors the knots, for a spline whose poles are reversed. */
  reflectKnots(): void {
    const sum = this.knot0 + this.knot1;
    this.knots.reverse();
    for (let i = 0; i < this.knots.length; i++) this.knots[i] = sum - this.knots[i];
    this.setupFixedValues();
  }

  /** Whether the knots suit a spline that is closed in this way. */
  testClosable(mode: BSplineWrapMode = this.wrappable): boolean {
    const { knots, degree, knotLength01: period, numSpans } = this;
    const isSame = (a: number, b: number) => Math.abs(a - b) <= KnotVector.knotTolerance * Math.max(1, period);
    if (mode === BSplineWrapMode.OpenByAddingControlPoints) {
      for (let i = 0; i + numSpans < knots.length; i++)
        if (!isSame(knots[i] + period, knots[i + numSpans])) return false;
      return true;
    }
    if (mode !== BSplineWrapMode.OpenByRemovingKnots) return false;
    for (let i = 0; i < degree; i++) {
      if (!isSame(knots[i], this.knot0) || !isSame(knots[knots.length - 1 - i], this.knot1)) return false;
    }
    return true;
  }

  // From knots and fractions to spans, and back

  /**
   * The knot where the span begins that holds a value. The spline beyond an end is that of the first span, or of the last
   * one that has a length.
   */
  knotToLeftKnotIndex(u: number): number {
    const { knots, leftKnotIndex: left, rightKnotIndex: right } = this;
    if (u < this.knot1) {
      // The first knot above the value
      let low = left + 1;
      let high = right;
      while (low < high) {
        const middle = (low + high) >> 1;
        if (u < knots[middle]) high = middle;
        else low = middle + 1;
      }
      return low - 1;
    }
    for (let i = right; i > left; i--) if (knots[i] - knots[i - 1] >= KnotVector.knotTolerance) return i - 1;
    return right - 1;
  }

  /** The mean of as many knots as the degree, from an index on: where the pole with this index has most influence. */
  grevilleKnot(knotIndex: number): number {
    if (knotIndex < 0) return this.knot0;
    if (knotIndex > this.rightKnotIndex) return this.knot1;
    const start = Math.floor(knotIndex);
    let sum = 0;
    for (let i = start; i < start + this.degree; i++) sum += this.knots[i];
    return sum / this.degree;
  }

  baseKnotFractionToKnot(knotIndex0: number, localFraction: number): number {
    const knot = this.knots[knotIndex0];
    return knot + localFraction * (this.knots[knotIndex0 + 1] - knot);
  }

  fractionToKnot(fraction: number): number {
    return this.knot0 + fraction * (this.knot1 - this.knot0);
  }

  spanFractionToKnot(spanIndex: number, localFraction: number): number {
    return this.baseKnotFractionToKnot(spanIndex + this.degree - 1, localFraction);
  }

  spanFractionToFraction(spanIndex: number, localFraction: number): number {
    return (this.spanFractionToKnot(spanIndex, localFraction) - this.knot0) / this.knotLength01;
  }

  /** Whether there is such a span, and it has a length. */
  isIndexOfRealSpan(spanIndex: number): boolean {
    if (!(spanIndex >= 0 && spanIndex < this.numSpans)) return false;
    const i = spanIndex + this.degree - 1;
    return this.knots[i + 1] - this.knots[i] >= KnotVector.knotTolerance;
  }

  // Basis functions

  /**
   * The weights that the poles of a span have at a knot value, from the pole at `knotIndex0` − degree + 1 on. False when
   * there is no room for them.
   */
  evaluateBasisFunctions(knotIndex0: number, u: number, f: Float64Array): boolean {
    const { degree, knots } = this;
    if (f.length <= degree) return false;
    if (degree === 3 && knots[knotIndex0 + 1] > knots[knotIndex0]) {
      fillCubicBasis(knots, knotIndex0, u, f);
      return true;
    }
    f[0] = 1;
    raiseDegree(knots, knotIndex0, u, f, 0, degree);
    return true;
  }

  /** Computes the basis functions with their first derivatives, and the second ones if asked for. */
  evaluateBasisFunctions1(
    knotIndex0: number,
    u: number,
    f: Float64Array,
    df: Float64Array,
    ddf?: Float64Array,
  ): boolean {
    const { degree, knots } = this;
    if (f.length <= degree || df.length <= degree || (ddf && ddf.length <= degree)) return false;
    f[0] = 1;
    let done = 0;
    if (ddf) {
      ddf.fill(0);
      if (degree > 1) {
        done = degree - 2;
        raiseDegree(knots, knotIndex0, u, f, 0, done);
        differentiate(knots, knotIndex0, f, ddf, degree - 1);
        differentiate(knots, knotIndex0, ddf, ddf, degree);
      }
    }
    raiseDegree(knots, knotIndex0, u, f, done, degree - 1);
    differentiate(knots, knotIndex0, f, df, degree);
    raiseDegree(knots, knotIndex0, u, f, degree - 1, degree);
    return true;
  }

  /** A plain copy. @param includeExtraEndKnot for stored data: add a knot at each end, as the wrap mode has it */
  static copyKnots(
    knots: ArrayLike<number>,
    degree: number,
    includeExtraEndKnot?: boolean,
    wrapMode?: BSplineWrapMode,
  ): number[] {
    const copy = Array.from(knots);
    if (!includeExtraEndKnot) return copy;
    const count = knots.length;
    if (wrapMode === BSplineWrapMode.OpenByAddingControlPoints) {
      const period = knots[count - degree] - knots[degree - 1];
      return [knots[count - 2 * degree] - period, ...copy, knots[2 * degree - 1] + period];
    }
    return [knots[0], ...copy, knots[count - 1]];
  }
}

/** Turns the basis functions of one degree into those of a higher one (de Boor's recurrence). */
function raiseDegree(knots: Float64Array, i: number, u: number, f: Float64Array, from: number, to: number): void {
  for (let degree = from + 1; degree <= to; degree++) {
    let saved = 0;
    for (let r = 0; r < degree; r++) {
      const high = knots[i + r + 1];
      const low = knots[i + r + 1 - degree];
      const length = high - low;
      const part = length > 0 ? f[r] / length : 0;
      f[r] = saved + (high - u) * part;
      saved = (u - low) * part;
    }
    f[degree] = saved;
  }
}

/** What `raiseDegree` gives for most curves, written out, which is faster. */
function fillCubicBasis(knots: Float64Array, i: number, u: number, f: Float64Array): void {
  const right1 = knots[i + 1] - u;
  const right2 = knots[i + 2] - u;
  const right3 = knots[i + 3] - u;
  const left1 = u - knots[i];
  const left2 = u - knots[i - 1];
  const left3 = u - knots[i - 2];
  const length = right1 + left1;
  const linear0 = right1 / (length * (right1 + left2));
  const linear1 = left1 / (length * (right2 + left1));
  const quadratic0 = (right1 * linear0) / (right1 + left3);
  const quadratic1 = (left2 * linear0 + right2 * linear1) / (right2 + left2);
  const quadratic2 = (left1 * linear1) / (right3 + left1);
  f[0] = right1 * quadratic0;
  f[1] = left3 * quadratic0 + right2 * quadratic1;
  f[2] = left2 * quadratic1 + right3 * quadratic2;
  f[3] = left1 * quadratic2;
}

/** The derivatives of the basis functions of a degree from what is one degree lower. Both arrays may be the same. */
function differentiate(
  knots: Float64Array,
  i: number,
  lower: Float64Array,
  result: Float64Array,
  degree: number,
): void {
  let next = 0;
  for (let r = degree; r >= 0; r--) {
    const length = r > 0 ? knots[i + r] - knots[i + r - degree] : 0;
    const part = length > 0 ? (degree * lower[r - 1]) / length : 0;
    result[r] = part - next;
    next = part;
  }
}
