/*
 * Keeps the coefficients of a quartic together with its value and its slope at x.
 */
import { PowerPolynomial } from "./PowerPolynomial.ts";

/** A quartic polynomial: five coefficients, lowest power first. */
export class Degree4PowerPolynomial {
  readonly coffs: [number, number, number, number, number];

  constructor(c0: number = 0, c1: number = 0, c2: number = 0, c3: number = 0, c4: number = 0) {
    this.coffs = [c0, c1, c2, c3, c4];
  }

  evaluate(x: number): number {
    return PowerPolynomial.evaluate(this.coffs, x);
  }

  /**
   * Nests c1 + 2 c2 x + 3 c3 x² + 4 c4 x³ so that no powers are needed; c0 has no part in the
   * slope.
   */
  evaluateDerivative(x: number): number {
    const [, c1, c2, c3, c4] = this.coffs;
    return ((4 * c4 * x + 3 * c3) * x + 2 * c2) * x + c1;
  }
}
