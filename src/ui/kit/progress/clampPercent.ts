/** Keeps a percentage between 0 and 100. */
export function clampPercent(value: number): number {
  return Math.min(Math.max(value, 0), 100);
}
