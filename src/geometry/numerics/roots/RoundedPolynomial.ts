/** The noise in a polynomial's value, relative to the summed sizes of its terms: a few times that of one operation. */
const roundingNoise = 1e-15;

/**
 * A polynomial of up to the fourth degree whose values can only be trusted to some extent, because its coefficients were
 * rounded. Roots between which it never leaves that noise can't be told apart, and count as one.
 */
export class RoundedPolynomial {
  /** Lowest power first. Unused high ones are 0. */
  readonly coffs = new Float64Array(5);
  /** Values are noise up to this part of the summed sizes of their terms, */
  relativeNoise = roundingNoise;
  /** and up to this size on top. */
  noise = 0;

  /** @param tolerance the part up to which values count as zero beyond their rounding */
  set(c0: number, c1: number, c2: number, c3: number, c4: number, noise: number = 0, tolerance: number = 0): void {
    const coffs = this.coffs;
    coffs[0] = c0;
    coffs[1] = c1;
    coffs[2] = c2;
    coffs[3] = c3;
    coffs[4] = c4;
    this.noise = noise;
    this.relativeNoise = roundingNoise + tolerance;
  }

  isZeroAt(x: number): boolean {
    const coffs = this.coffs;
    const s = Math.abs(x);
    let value = 0;
    let size = 0;
    for (let i = 4; i >= 0; i--) {
      value = value * x + coffs[i];
      size = size * s + Math.abs(coffs[i]);
    }
    return Math.abs(value) <= this.relativeNoise * size + this.noise;
  }

  /** Takes one step of Newton's method. */
  improveRoot(roots: Float64Array, index: number): void {
    const x = roots[index];
    let value = 0;
    let slope = 0;
    for (let i = 4; i >= 0; i--) {
      slope = slope * x + value;
      value = value * x + this.coffs[i];
    }
    if (slope !== 0) roots[index] = x - value / slope;
  }

  /** Merges sorted roots that can't be told apart, and returns how many are left. */
  mergeRoots(roots: Float64Array, count: number): number {
    let kept = 0;
    for (let i = 0; i < count; i++) {
      const middle = kept > 0 ? 0.5 * (roots[kept - 1] + roots[i]) : Number.NaN;
      if (this.isZeroAt(middle)) roots[kept - 1] = middle;
      else roots[kept++] = roots[i];
    }
    return kept;
  }
}
