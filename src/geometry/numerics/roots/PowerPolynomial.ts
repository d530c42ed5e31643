/** Polynomials as lists of coefficients, lowest power first. */
export const PowerPolynomial = {
  /** The value at x of the terms up to a degree. */
  degreeKnownEvaluate(coff: ArrayLike<number>, degree: number, x: number): number {
    if (degree < 0) return 0;
    let value = coff[degree];
    for (let i = degree - 1; i >= 0; i--) value = value * x + coff[i];
    return value;
  },

  evaluate(coff: ArrayLike<number>, x: number): number {
    return PowerPolynomial.degreeKnownEvaluate(coff, coff.length - 1, x);
  },

  /**
   * Adds a multiple of Q to P, which must be at least as long, and returns the degree that is left: -1 when all is zero.
   */
  accumulate(coffP: number[] | Float64Array, coffQ: ArrayLike<number>, scaleQ: number): number {
    for (let i = 0; i < coffQ.length; i++) coffP[i] += scaleQ * coffQ[i];
    let degree = coffP.length - 1;
    while (degree >= 0 && coffP[degree] === 0) degree--;
    return degree;
  },

  zero(coff: number[] | Float64Array): void {
    coff.fill(0);
  },
};
