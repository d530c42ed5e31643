import { Geometry } from "#geometry/foundation/Geometry.ts";

/**
 * Finds the real roots of c0 + c1 x + c2 x², in increasing order, a double one once. Without a square term this is the
 * root of the linear equation.
 * @param roots receives them: at least two entries
 * @returns how many there are
 */
export function quadraticRoots(coffs: ArrayLike<number>, roots: Float64Array): number {
  // a x² - 2 b x + c
  const a = coffs[2];
  const b = -0.5 * coffs[1];
  const c = coffs[0];
  if (a === 0 && b === 0) return 0;
  const discriminant = b * b - a * c;
  if (Math.abs(discriminant) <= Geometry.smallFloatingPoint * Math.max(b * b, Math.abs(a * c))) {
    roots[0] = b / a;
    return 1;
  }
  if (!(discriminant > 0 && discriminant < Number.POSITIVE_INFINITY)) return 0;
  const sum = b < 0 ? b - Math.sqrt(discriminant) : b + Math.sqrt(discriminant);
  const near = c / sum;
  const far = sum / a;
  if (!Number.isFinite(far)) {
    roots[0] = near;
    return 1;
  }
  roots[0] = Math.min(near, far);
  roots[1] = Math.max(near, far);
  return 2;
}

/**
 * Writes the roots of x² - 2 h x + product, in increasing order. Taking the smaller one from the product keeps its digits.
 * @param discriminant h² - product, above 0
 */
export function writeRootPair(
  h: number,
  product: number,
  discriminant: number,
  roots: Float64Array,
  index: number,
): void {
  const far = h < 0 ? h - Math.sqrt(discriminant) : h + Math.sqrt(discriminant);
  const near = product / far;
  roots[index] = h < 0 ? far : near;
  roots[index + 1] = h < 0 ? near : far;
}
