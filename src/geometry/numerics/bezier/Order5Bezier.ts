/*
 * Holds a quartic by five Bernstein coefficients, which can come from a power polynomial or build
 * up as a sum of products of quadratics. `evaluate` reads those coefficients, while the methods
 * that sum over a polygon ignore them and apply the same basis to packed control points. Such sums
 * share one scratch array for the basis, which is used up before they return.
 */
import type { Degree4PowerPolynomial } from "#geometry/numerics/roots/Degree4PowerPolynomial.ts";
import type { Order3Bezier } from "./Order3Bezier.ts";

/** A quartic polynomial in Bezier form. */
export class Order5Bezier {
  readonly coffs: Float64Array;

  constructor(c0: number = 0, c1: number = 0, c2: number = 0, c3: number = 0, c4: number = 0) {
    this.coffs = Float64Array.of(c0, c1, c2, c3, c4);
  }

  static createFromDegree4PowerPolynomial(source: Degree4PowerPolynomial): Order5Bezier {
    const f0 = source.evaluate(0);
    // At 0 the derivative is 4 (c1 - c0), which gives c1, and in the same way c3 comes from the
    // end at 1.
    const fa = f0 + source.evaluateDerivative(0) / 4;
    const f4 = source.evaluate(1);
    // The second difference c0 - 2 c1 + c2 is a twelfth of the second derivative at 0, thus a
    // sixth of the u² coefficient. For u² itself the coefficients become 0, 0, 1/6, 1/2, 1.
    return new Order5Bezier(f0, fa, 2 * fa - f0 + source.coffs[2] / 6, f4 - source.evaluateDerivative(1) / 4, f4);
  }

  /** @param result reused when it is long enough, as in all evaluations */
  basisFunctions(u: number, result?: Float64Array): Float64Array {
    const values = result && result.length >= 5 ? result : new Float64Array(5);
    const v = 1 - u;
    const uu = u * u;
    const vv = v * v;
    values[0] = vv * vv;
    values[1] = 4 * vv * v * u;
    values[2] = 6 * vv * uu;
    values[3] = 4 * v * u * uu;
    values[4] = uu * uu;
    return values;
  }

  /** The point at u of the curve with these control points, n numbers each. */
  sumBasisFunctions(u: number, polygon: ArrayLike<number>, n: number, result?: Float64Array): Float64Array {
    const point = result && result.length >= n ? result : new Float64Array(n);
    const basis = this.basisFunctions(u, workBasis);
    for (let i = 0; i < n; i++) {
      point[i] =
        basis[0] * polygon[i] +
        basis[1] * polygon[i + n] +
        basis[2] * polygon[i + 2 * n] +
        basis[3] * polygon[i + 3 * n] +
        basis[4] * polygon[i + 4 * n];
    }
    return point;
  }

  /** The derivative by u of what `sumBasisFunctions` returns. */
  sumBasisFunctionDerivatives(u: number, polygon: ArrayLike<number>, n: number, result?: Float64Array): Float64Array {
    const derivative = result && result.length >= n ? result : new Float64Array(n);
    const v = 1 - u;
    // Four times the cubic basis functions, which weigh the differences of neighbouring control
    // points.
    const b0 = 4 * v * v * v;
    const b1 = 12 * u * v * v;
    const b2 = 12 * u * u * v;
    const b3 = 4 * u * u * u;
    for (let i = 0; i < n; i++) {
      const q1 = polygon[i + n];
      const q2 = polygon[i + 2 * n];
      const q3 = polygon[i + 3 * n];
      derivative[i] = b0 * (q1 - polygon[i]) + b1 * (q2 - q1) + b2 * (q3 - q2) + b3 * (polygon[i + 4 * n] - q3);
    }
    return derivative;
  }

  evaluate(u: number): number {
    const coffs = this.coffs;
    const v = 1 - u;
    const vv = v * v;
    return (
      coffs[0] * vv * vv + u * (4 * coffs[1] * vv * v + u * (6 * coffs[2] * vv + u * (4 * coffs[3] * v + u * coffs[4])))
    );
  }

  /** Adds the product of two quadratic polynomials, times a scale. */
  addProductOrder3BezierOrder3Bezier(f: Order3Bezier, g: Order3Bezier, a: number): void {
    const [f0, f1, f2] = f.coffs;
    const [g0, g1, g2] = g.coffs;
    const coffs = this.coffs;
    // A pair i, j goes to place i + j with the factor C(2, i) C(2, j) / C(4, i + j). The middle
    // pair f1 g1 therefore gets 2 · 2 / 6, and f0 g2 gets 1 / 6.
    coffs[0] += a * f0 * g0;
    coffs[1] += (a * (f0 * g1 + f1 * g0)) / 2;
    coffs[2] += (a * (f0 * g2 + 4 * f1 * g1 + f2 * g0)) / 6;
    coffs[3] += (a * (f1 * g2 + f2 * g1)) / 2;
    coffs[4] += a * f2 * g2;
  }
}

/** Scratch space: each call overwrites it. */
const workBasis = new Float64Array(5);
