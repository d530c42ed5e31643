/*
 * The library's tolerances and the few tests that points, vectors and angles are built on.
 * Everybody else reads them from `Geometry`, which offers them all.
 */

/** Points closer than this, in model units, are the same point. */
export const smallMetricDistance: number = 1.0e-6;
export const smallMetricDistanceSquared: number = 1.0e-12;
/** Angles closer than this, in radians, are the same angle. Also a relative tolerance for plain numbers. */
export const smallAngleRadians: number = 1.0e-12;
export const smallAngleRadiansSquared: number = 1.0e-24;
/** Rounding noise of numbers around one. */
export const smallFloatingPoint: number = 1.0e-15;
/** Curve parameters and divisors this close to zero count as zero. */
export const smallFraction: number = 1.0e-10;

/** Whether two coordinates differ by no more than the tolerance. */
export function isSameCoordinate(x: number, y: number, tolerance: number = smallMetricDistance): boolean {
  return Math.abs(x - y) <= tolerance;
}

/** Zero for what is too small to divide by, every other number unchanged. */
export function correctSmallFraction(x: number): number {
  return Math.abs(x) <= smallFraction ? 0 : x;
}

/** The number at a fraction of the way from `a` to `b`: exact at both ends, and beyond them a straight continuation. */
export function interpolate(a: number, fraction: number, b: number): number {
  return fraction <= 0.5 ? a + fraction * (b - a) : b + (fraction - 1) * (b - a);
}
