import { Geometry } from "#geometry/foundation/Geometry.ts";

/** The quadratic polynomial c0 (1 - u)² + 2 c1 u (1 - u) + c2 u². */
export class Order3Bezier {
  readonly coffs: Float64Array;

  constructor(c0: number = 0, c1: number = 0, c2: number = 0) {
    this.coffs = Float64Array.of(c0, c1, c2);
  }

  /**
   * The parameters at which the polynomial has a value, in increasing order, a double one once; no value when there are
   * none, or all.
   * @param restrictTo01 leave out those outside 0 to 1
   */
  roots(targetValue: number, restrictTo01: boolean): number[] | undefined {
    const a = this.coffs[0] - targetValue;
    const b = this.coffs[1] - targetValue;
    const c = this.coffs[2] - targetValue;
    // With r = u / (1 - u) it is a + 2 b r + c r² = 0.
    const discriminant = b * b - a * c;
    const isDouble = Math.abs(discriminant) <= Geometry.smallFloatingPoint * Math.max(b * b, Math.abs(a * c));
    if (!(discriminant > 0 || isDouble)) return undefined;
    const roots: number[] = [];
    if (isDouble) {
      // r is -b / c and -a / b.
      if (Math.abs(a) > Math.abs(c)) pushFraction(a, a - b, restrictTo01, roots);
      else pushFraction(b, b - c, restrictTo01, roots);
    } else {
      // r is sum / c and a / sum.
      const sum = b < 0 ? Math.sqrt(discriminant) - b : -Math.sqrt(discriminant) - b;
      pushFraction(sum, sum + c, restrictTo01, roots);
      pushFraction(a, a + sum, restrictTo01, roots);
      roots.sort((x, y) => x - y);
    }
    return roots.length > 0 ? roots : undefined;
  }
}

function pushFraction(numerator: number, denominator: number, restrictTo01: boolean, roots: number[]): void {
  const root = Geometry.conditionalDivideFraction(numerator, denominator);
  // Zero without a sign
  if (root !== undefined && (!restrictTo01 || Geometry.isIn01(root))) roots.push(root + 0);
}
