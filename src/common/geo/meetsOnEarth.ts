import type { LowAndHighXY } from "#geometry/foundation/XYZProps.ts";

/**
 * Whether two areas have places in common. Their x goes to the east, and may go on beyond the date line.
 * @param turn is how far x goes around the earth
 */
export function meetsOnEarth(a: LowAndHighXY, b: LowAndHighXY, turn: number): boolean {
  if (a.low.y > b.high.y || b.low.y > a.high.y) return false;
  const distance = (b.low.x - a.low.x) % turn;
  const eastwards = distance < 0 ? distance + turn : distance;
  return eastwards <= a.high.x - a.low.x || eastwards + b.high.x - b.low.x >= turn;
}
