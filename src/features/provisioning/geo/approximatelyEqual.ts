/** Whether two numbers differ by less than the tolerance. */
export function approximatelyEqual(first: number, second: number, tolerance: number): boolean {
  return Math.abs(first - second) < tolerance;
}
