/** Closer than this, two roots are one. */
const rootTolerance = 1.0e-14;

/**
 * The roots between 0 and 1 of a polynomial in Bezier form, from low to high.
 *
 * A polynomial has at most as many roots there as its coefficients change sign. So it is halved until each part has one
 * change or none.
 */
export function findBezierRoots(coefficients: ArrayLike<number>): number[] {
  const roots: number[] = [];
  const coffs = Float64Array.from(coefficients);
  const size = coffs.reduce((most, value) => Math.max(most, Math.abs(value)), 0);
  if (!(size > 0 && size < Number.POSITIVE_INFINITY)) return roots;
  // What rounding leaves of a zero is zero.
  for (let i = 0; i < coffs.length; i++) if (Math.abs(coffs[i]) < 1.0e-15 * size) coffs[i] = 0;
  collectRoots(coffs, 0, 1, roots);
  return roots;
}

function collectRoots(coffs: Float64Array, low: number, high: number, roots: number[]): void {
  const last = coffs.length - 1;
  if (coffs[0] === 0) addRoot(roots, low);
  const changes = countSignChanges(coffs);
  if (changes === 1 && coffs[0] !== 0 && coffs[last] !== 0) {
    addRoot(roots, low + (high - low) * findSingleRoot(coffs));
  } else if (changes > 0) {
    if (high - low < rootTolerance) {
      addRoot(roots, 0.5 * (low + high));
    } else {
      const middle = 0.5 * (low + high);
      const right = splitInHalf(coffs);
      collectRoots(coffs, low, middle, roots);
      collectRoots(right, middle, high, roots);
      return;
    }
  }
  if (coffs[last] === 0) addRoot(roots, high);
}

function addRoot(roots: number[], root: number): void {
  if (roots.length === 0 || root - roots[roots.length - 1] > 4 * rootTolerance) roots.push(root);
}

function countSignChanges(coffs: Float64Array): number {
  let count = 0;
  let last = 0;
  for (const value of coffs) {
    if (value === 0) continue;
    if (value * last < 0) count++;
    last = Math.sign(value);
  }
  return count;
}

/** Leaves the left half in place, and returns the right one. */
function splitInHalf(coffs: Float64Array): Float64Array {
  const count = coffs.length;
  const right = new Float64Array(count);
  // Row by row, the first value of each is a coefficient of the left half, the last one of the right half.
  const row = coffs.slice();
  for (let level = 0; level < count; level++) {
    coffs[level] = row[0];
    right[count - 1 - level] = row[count - 1 - level];
    for (let i = 0; i + 1 < count - level; i++) row[i] = 0.5 * (row[i] + row[i + 1]);
  }
  return right;
}

/** The only root, by Newton's method, or by halving where that leads astray. */
function findSingleRoot(coffs: Float64Array): number {
  const work = new Float64Array(coffs.length);
  const sign = Math.sign(coffs[0]);
  let low = 0;
  let high = 1;
  let u = coffs[0] / (coffs[0] - coffs[coffs.length - 1]);
  for (let i = 0; i < 100; i++) {
    const slope = evaluate(coffs, u, work);
    const value = work[0];
    if (value === 0) return u;
    if (value * sign > 0) low = u;
    else high = u;
    let next = u - value / slope;
    if (!(next > low && next < high)) next = 0.5 * (low + high);
    if (Math.abs(next - u) <= Number.EPSILON) return next;
    u = next;
  }
  return u;
}

/** Leaves the value at the start of the work array, and returns the derivative. */
function evaluate(coffs: Float64Array, u: number, work: Float64Array): number {
  work.set(coffs);
  let derivative = 0;
  for (let remaining = coffs.length - 1; remaining > 0; remaining--) {
    if (remaining === 1) derivative = (coffs.length - 1) * (work[1] - work[0]);
    for (let i = 0; i < remaining; i++) work[i] += u * (work[i + 1] - work[i]);
  }
  return derivative;
}
