/** The numbers of sides that round bodies have, so that few shapes serve all. */
const sideCounts = [3, 4, 6, 8, 12, 16, 24, 32, 48, 64, 96, 128];

/** How many sides a circle needs to be off by at most the tolerance. */
export function countSides(radius: number, tolerance: number): number {
  const angle = Math.acos(Math.max(-1, 1 - tolerance / radius));
  const needed = Math.PI / angle;
  return sideCounts.find((count) => count >= needed) ?? sideCounts[sideCounts.length - 1];
}
