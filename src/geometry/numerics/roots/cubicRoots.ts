import { quadraticRoots, writeRootPair } from "./quadraticRoots.ts";
import { RoundedPolynomial } from "./RoundedPolynomial.ts";

/** A leading coefficient that is smaller than another by this factor puts a root out of any reach, and counts as 0. */
export const largestCoefficientRatio = 1e48;

/**
 * Finds the real roots of c0 + c1 x + c2 x² + c3 x³, in increasing order, a multiple one once.
 * @param roots receives them: at least three entries
 * @returns how many there are
 */
export function cubicRoots(coffs: ArrayLike<number>, roots: Float64Array): number {
  const lead = coffs[3];
  const a = coffs[2] / lead;
  const b = coffs[1] / lead;
  const c = coffs[0] / lead;
  if (!(Math.abs(a) + Math.abs(b) + Math.abs(c) <= largestCoefficientRatio)) {
    return Number.isNaN(lead) ? 0 : quadraticRoots(coffs, roots);
  }
  // Seen from the mean of the roots the equation is x³ + slope x + value = 0.
  const mean = -a / 3;
  const slope = b + mean * a;
  const value = ((mean + a) * mean + b) * mean + c;
  const meanCubed = Math.abs(mean * mean * mean);
  if (Math.abs(slope) < 0.01 * mean * mean && Math.abs(value) < 0.001 * meanCubed) {
    // Only from there can roots close to each other be told apart. The noise comes along.
    polynomial.set(value, slope, 0, 1, 0, 8e-15 * meanCubed);
    const count = monicCubicRoots(roots);
    for (let i = 0; i < count; i++) roots[i] += mean;
    return count;
  }
  polynomial.set(c, b, a, 1, 0);
  return monicCubicRoots(roots);
}

/** Finds the root that is farthest from the others, divides it out and solves the quadratic equation that is left. */
function monicCubicRoots(roots: Float64Array): number {
  const coffs = polynomial.coffs;
  findIsolatedRoot(coffs, roots);
  const x = roots[0];
  // x² - 2 h x + product, divided from the end where a root of this size leaves more digits.
  let h = -0.5 * (coffs[2] + x);
  let product = coffs[1] - 2 * h * x;
  if (Math.abs(x * x * x) > 4 * Math.abs(coffs[0])) {
    product = -coffs[0] / x;
    h = (0.5 * (coffs[1] - product)) / x;
  }
  const discriminant = h * h - product;
  const isClose =
    Math.abs(discriminant) <= 1e-6 * h * h ||
    Math.abs(discriminant * discriminant * discriminant) <= polynomial.noise * polynomial.noise;
  const next = x < h ? 1 : 0;
  let count = 1;
  if (discriminant > 0) {
    writeRootPair(h, product, discriminant, roots, next);
    count = 3;
  } else if (isClose && polynomial.isZeroAt(h)) {
    roots[next] = h;
    count = 2;
  }
  roots[next === 1 ? 0 : count - 1] = x;
  return isClose ? polynomial.mergeRoots(roots, count) : count;
}

/**
 * Finds the real root of c0 + c1 x + c2 x² + x³ that is farthest from the other two, which rounding moves the least.
 * Starts from the closed form, or an approximation of it, and continues with Halley's method.
 * @param result receives the root as its first entry: numbers that are passed one by one would be boxed
 */
export function findIsolatedRoot(coffs: Float64Array, result: Float64Array): void {
  const a = coffs[2];
  const b = coffs[1];
  const c = coffs[0];
  // With x = mean + y it is y³ + 3 p y = 2 q, and y has the sign of q.
  const mean = -a / 3;
  const p = (b + mean * a) / 3;
  const q = -0.5 * (((mean + a) * mean + b) * mean + c);
  const size = Math.abs(q);
  const discriminant = q * q + p * p * p;
  let distance = 0;
  if (discriminant < 0) {
    // 2 √-p cos(acos(t) / 3), to five digits
    const root = Math.sqrt(-p);
    const t = size / (root * -p);
    distance = root * (1.73206086 + t * (0.33282344 + t * (-0.09184387 + t * (0.03502438 - 0.0080708 * t))));
  } else {
    const u = Math.cbrt(size + Math.sqrt(discriminant));
    const v = u === 0 ? 0 : p / u;
    // u - v, in the form in which nothing cancels
    distance = p <= 0 ? u - v : (2 * size) / (u * u + p + v * v);
  }
  let x = q < 0 ? mean - distance : mean + distance;
  for (let i = 0; i < 12; i++) {
    const sum = x + a;
    const partial = sum * x + b;
    const value = partial * x + c;
    const slope = (x + sum) * x + partial;
    const step = (value * slope) / (slope * slope - value * (x + x + sum));
    // A step this large comes from noise around a triple root.
    if (!(Math.abs(step) <= distance)) break;
    x -= step;
    if (Math.abs(step) <= 1e-5 * Math.abs(x)) break;
  }
  result[0] = x;
}

/** Scratch space: each call overwrites it. */
const polynomial = new RoundedPolynomial();
