import { cubicRoots, findIsolatedRoot, largestCoefficientRatio } from "./cubicRoots.ts";
import { writeRootPair } from "./quadraticRoots.ts";
import { RoundedPolynomial } from "./RoundedPolynomial.ts";

/**
 * Finds the real roots of c0 + c1 x + … + c4 x⁴, in increasing order, a multiple one once.
 * @param roots receives them: at least four entries
 * @param tolerance values up to this part of the summed coefficients count as zero, so that a curve which nearly touches
 * the axis has a root there
 * @returns how many there are
 */
export function quarticRoots(coffs: ArrayLike<number>, roots: Float64Array, tolerance: number = 0): number {
  const lead = coffs[4];
  const a = coffs[3] / lead;
  const b = coffs[2] / lead;
  const c = coffs[1] / lead;
  const d = coffs[0] / lead;
  const size = 1 + Math.abs(a) + Math.abs(b) + Math.abs(c) + Math.abs(d);
  if (!(size <= largestCoefficientRatio)) return Number.isNaN(lead) ? 0 : cubicRoots(coffs, roots);
  // Seen from the mean of the roots the equation is x⁴ + curvature x² + slope x + value = 0.
  const mean = -0.25 * a;
  const square = mean * mean;
  const curvature = b - 6 * square;
  const slope = 2 * mean * (b - 4 * square) + c;
  const value = (((mean + a) * mean + b) * mean + c) * mean + d;
  if (
    Math.abs(curvature) < 0.01 * square &&
    Math.abs(slope) < 0.001 * square * Math.abs(mean) &&
    Math.abs(value) < 0.0001 * square * square
  ) {
    // Only from there can roots close to each other be told apart. The noise comes along.
    const noise = (1.6e-14 + 16 * tolerance) * square * square;
    polynomial.set(value, slope, curvature, 0, 1, noise + tolerance * size, tolerance);
    const count = monicQuarticRoots(roots);
    for (let i = 0; i < count; i++) roots[i] += mean;
    return count;
  }
  polynomial.set(d, c, b, a, 1, tolerance * size, tolerance);
  return monicQuarticRoots(roots);
}

function monicQuarticRoots(roots: Float64Array): number {
  if (!splitQuartic()) {
    // Without real factors there is no real root, except for a fourfold one that rounding has taken apart.
    roots[0] = -0.25 * polynomial.coffs[3];
    return polynomial.noise > 0 && polynomial.isZeroAt(roots[0]) ? 1 : 0;
  }
  improveFactors();
  let hasClose = false;
  let count = 0;
  for (let i = 0; i < 4; i += 2) {
    const h = -0.5 * factors[i];
    const discriminant = h * h - factors[i + 1];
    const isClose = Math.abs(discriminant) <= 1e-6 * h * h || discriminant * discriminant <= polynomial.noise;
    if (discriminant > 0) {
      writeRootPair(h, factors[i + 1], discriminant, roots, count);
      count += 2;
    } else if (isClose && polynomial.isZeroAt(h)) {
      roots[count++] = h;
    }
    hasClose ||= isClose;
  }
  sortRoots(roots, count);
  if (hasClose) return polynomial.mergeRoots(roots, count);
  const largest = count > 0 ? Math.max(-roots[0], roots[count - 1]) : 0;
  for (let i = 0; i < count; i++) {
    // Next to far larger ones a root may have lost digits.
    if (Math.abs(roots[i]) < 1e-4 * largest) polynomial.improveRoot(roots, i);
  }
  return count;
}

/**
 * Splits x⁴ + a x³ + b x² + c x + d into x² + a1 x + b1 and x² + a2 x + b2, the factor with the larger b last.
 *
 * The sum of b1 and b2 is a root of a cubic equation. Of its up to three roots the most isolated one keeps the roots that
 * are close to each other in the same factor; when that makes the factors complex, no root is real. False then.
 */
function splitQuartic(): boolean {
  const coffs = polynomial.coffs;
  const a = coffs[3];
  const b = coffs[2];
  const c = coffs[1];
  const d = coffs[0];
  resolvent[0] = 4 * b * d - a * a * d - c * c;
  resolvent[1] = a * c - 4 * d;
  resolvent[2] = -b;
  findIsolatedRoot(resolvent, factors);
  const sum = factors[0];
  // Half the differences, da = (a1 - a2) / 2 and db = (b1 - b2) / 2, are known by their squares and their product.
  const squareA = 0.25 * a * a + sum - b;
  const squareB = 0.25 * sum * sum - d;
  const productAB = 0.25 * a * sum - 0.5 * c;
  const sizeA = 0.25 * a * a + Math.abs(sum) + Math.abs(b);
  const sizeB = 0.25 * sum * sum + Math.abs(d);
  let da = 0;
  let db = 0;
  if (squareA > factorNoise * sizeA && squareA * sizeB >= squareB * sizeA) {
    da = Math.sqrt(squareA);
    db = productAB / da;
  } else if (squareB > factorNoise * sizeB) {
    db = Math.sqrt(squareB);
    da = productAB / db;
  } else if (squareA < -factorNoise * sizeA || squareB < -factorNoise * sizeB) {
    return false;
  }
  // The smaller b, and what belongs to it, follows from the larger one.
  const sign = sum * db < 0 ? -1 : 1;
  const a2 = 0.5 * a + sign * da;
  const b2 = 0.5 * sum + sign * db;
  const b1 = b2 === 0 ? 0 : d / b2;
  factors[0] = b2 === 0 ? a - a2 : (c - a2 * b1) / b2;
  factors[1] = b1;
  factors[2] = a2;
  factors[3] = b2;
  return true;
}

/** Newton's method for the coefficients of both factors together. */
function improveFactors(): void {
  const coffs = polynomial.coffs;
  for (let i = 0; i < 8; i++) {
    const a1 = factors[0];
    const b1 = factors[1];
    const a2 = factors[2];
    const b2 = factors[3];
    // What their product misses, with the changes of the second factor eliminated
    const missingA = coffs[3] - a1 - a2;
    const missingB = coffs[2] - b1 - b2 - a1 * a2 - a1 * missingA;
    const missingC = coffs[1] - a1 * b2 - a2 * b1 - b1 * missingA - a1 * missingB;
    const missingD = coffs[0] - b1 * b2 - b1 * missingB;
    const a = a2 - a1;
    const b = b2 - b1;
    const ab = b - a1 * a;
    const determinant = ab * b + b1 * a * a;
    // Factors with a common root: a triple one, whose digits are as good as they get.
    if (!(Math.abs(determinant) > 1e-10 * (b * b + Math.abs(b1) * a * a))) return;
    const changeA1 = (missingC * b - a * missingD) / determinant;
    const changeB1 = (ab * missingD + b1 * a * missingC) / determinant;
    const changeA2 = missingA - changeA1;
    const changeB2 = missingB - a * changeA1 - changeB1;
    factors[0] = a1 + changeA1;
    factors[1] = b1 + changeB1;
    factors[2] = a2 + changeA2;
    factors[3] = b2 + changeB2;
    const isDone =
      Math.abs(changeB1) <= 1e-12 * Math.abs(b1) &&
      Math.abs(changeB2) <= 1e-12 * Math.abs(b2) &&
      changeA1 * changeA1 <= 1e-24 * (a1 * a1 + Math.abs(b1)) &&
      changeA2 * changeA2 <= 1e-24 * (a2 * a2 + Math.abs(b2));
    if (isDone) return;
  }
}

function sortRoots(roots: Float64Array, count: number): void {
  for (let i = 1; i < count; i++) {
    const root = roots[i];
    let j = i;
    for (; j > 0 && roots[j - 1] > root; j--) roots[j] = roots[j - 1];
    roots[j] = root;
  }
}

/** Differences between the factors that are smaller, relative to what they are computed from, are noise. */
const factorNoise = 1e-14;

// Scratch space: each call overwrites these.
const resolvent = new Float64Array(3);
const polynomial = new RoundedPolynomial();
/** a1, b1, a2, b2 */
const factors = new Float64Array(4);
