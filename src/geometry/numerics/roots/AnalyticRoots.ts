import { Geometry } from "#geometry/foundation/Geometry.ts";
import type { GrowableFloat64Array } from "#geometry/numerics/GrowableFloat64Array.ts";
import { cubicRoots } from "./cubicRoots.ts";
import { quadraticRoots } from "./quadraticRoots.ts";
import { quarticRoots } from "./quarticRoots.ts";

/**
 * Real roots of polynomials up to the fourth degree, and what helps to improve and choose among roots.
 * Coefficients come lowest power first. Roots are appended to the array, in increasing order, a multiple one once; an
 * equation without any appends nothing.
 */
export const AnalyticRoots = {
  /** Quotients are accepted up to the reciprocal of this. */
  _safeDivideFactor: 1.0e-14,

  /** Writes a quotient into the array, or the default and false when it would be too large. */
  safeDivide(
    values: number[] | Float64Array,
    numerator: number,
    denominator: number,
    defaultValue: number = 0,
    offset: number,
  ): boolean {
    const isSafe = Math.abs(denominator) > AnalyticRoots._safeDivideFactor * Math.abs(numerator);
    values[offset] = isSafe ? numerator / denominator : defaultValue;
    return isSafe;
  },

  /** The step of Newton's method, to be subtracted from the root; no value where the polynomial is level. */
  newtonMethodAdjustment(coffs: ArrayLike<number>, root: number, degree: number): number | undefined {
    let value = coffs[degree];
    let slope = 0;
    for (let i = degree - 1; i >= 0; i--) {
      slope = value + root * slope;
      value = coffs[i] + root * value;
    }
    return Math.abs(slope) >= 1.0e-14 * (1 + Math.abs(root)) ? value / slope : undefined;
  },

  /** Whether a root still lies between its neighbours in a sorted list. */
  checkRootProximity(roots: GrowableFloat64Array, i: number): boolean {
    const root = roots.atUncheckedIndex(i);
    return (
      (i === 0 || roots.atUncheckedIndex(i - 1) < root) &&
      (i + 1 >= roots.length || root < roots.atUncheckedIndex(i + 1))
    );
  },

  /**
   * Improves each root by Newton's method, in place.
   * @param restrictOrderChanges leave roots of a sorted list alone that would get past a neighbour
   */
  improveRoots(
    coffs: ArrayLike<number>,
    degree: number,
    roots: GrowableFloat64Array,
    restrictOrderChanges: boolean,
  ): void {
    for (let i = 0; i < roots.length; i++) {
      const original = roots.atUncheckedIndex(i);
      let root = original;
      let wasSmall = false;
      for (let step = 0; step < 12; step++) {
        const dx = AnalyticRoots.newtonMethodAdjustment(coffs, root, degree);
        if (!dx) break;
        const isSmall = Math.abs(dx) < 1.0e-10 * (1 + Math.abs(root));
        if (isSmall && wasSmall) break;
        wasSmall = isSmall;
        root -= dx;
        roots.setAtUncheckedIndex(i, root);
        if (restrictOrderChanges && !AnalyticRoots.checkRootProximity(roots, i)) {
          roots.setAtUncheckedIndex(i, original);
          break;
        }
      }
    }
  },

  /** The entry farthest from the mean, the first of several; 0 without any. */
  mostDistantFromMean(data: GrowableFloat64Array | undefined): number {
    if (!data || data.length === 0) return 0;
    let sum = 0;
    for (let i = 0; i < data.length; i++) sum += data.atUncheckedIndex(i);
    const mean = sum / data.length;
    let farthest = data.atUncheckedIndex(0);
    let largest = 0;
    for (let i = 0; i < data.length; i++) {
      const distance = Math.abs(data.atUncheckedIndex(i) - mean);
      if (distance > largest) {
        largest = distance;
        farthest = data.atUncheckedIndex(i);
      }
    }
    return farthest;
  },

  /** Whether a number is only the rounding noise of numbers around one. */
  isZero(x: number): boolean {
    return Math.abs(x) <= Geometry.smallFloatingPoint;
  },

  /** Appends the root of c0 + c1 x, when it has one within reach. */
  appendLinearRoot(c0: number, c1: number, values: GrowableFloat64Array): void {
    const root = Geometry.conditionalDivideFraction(-c0, c1);
    if (root !== undefined) AnalyticRoots.appendSolution(root, values);
  },

  appendSolution(root: number, values: GrowableFloat64Array): void {
    // Zero without a sign
    values.push(root + 0);
  },

  /** Appends the smaller one first. */
  append2Solutions(rootA: number, rootB: number, values: GrowableFloat64Array): void {
    AnalyticRoots.appendSolution(Math.min(rootA, rootB), values);
    AnalyticRoots.appendSolution(Math.max(rootA, rootB), values);
  },

  appendQuadraticRoots(c: ArrayLike<number>, values: GrowableFloat64Array): void {
    appendRoots(quadraticRoots(c, workRoots), c, 2, values);
  },

  appendCubicRoots(c: ArrayLike<number>, values: GrowableFloat64Array): void {
    appendRoots(cubicRoots(c, workRoots), c, 3, values);
  },

  appendQuarticRoots(c: ArrayLike<number>, values: GrowableFloat64Array): void {
    appendRoots(quarticRoots(c, workRoots), c, 4, values);
  },

  /**
   * Appends the angles at which alpha + beta cos(angle) + gamma sin(angle) = 0, from -π to π: where a line meets the unit
   * circle. Nothing is appended when they miss each other or all is zero; a line that touches the circle within a relative
   * error of 1e-12 gives one angle.
   * @param cosValues receive the cosines and sines of the same angles
   */
  appendImplicitLineUnitCircleIntersections(
    alpha: number,
    beta: number,
    gamma: number,
    cosValues: GrowableFloat64Array | undefined,
    sinValues: GrowableFloat64Array | undefined,
    radiansValues: GrowableFloat64Array,
  ): void {
    if (!Number.isFinite(alpha + beta + gamma)) return;
    for (const { x, y } of Geometry.solveTrigForm(alpha, beta, gamma) ?? []) {
      cosValues?.push(x);
      sinValues?.push(y);
      radiansValues.push(Math.atan2(y, x));
    }
  },
};

/** Appends roots that were found, except for those that only a leading coefficient close to zero has put far out. */
function appendRoots(count: number, c: ArrayLike<number>, degree: number, values: GrowableFloat64Array): void {
  const isNearZero = Math.abs(1 / c[degree]) > Geometry.largeFractionResult;
  const reach = isNearZero ? Geometry.largeFractionResult : Number.MAX_VALUE;
  for (let i = 0; i < count; i++) {
    if (Math.abs(workRoots[i]) <= reach) AnalyticRoots.appendSolution(workRoots[i], values);
  }
}

/** Scratch space: each call overwrites it. */
const workRoots = new Float64Array(4);
