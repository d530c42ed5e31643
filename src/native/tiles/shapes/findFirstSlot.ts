/** Returns where to look first for three whole numbers in a table of 2 ** (32 - `shift`) slots. */
export function findFirstSlot(x: number, y: number, z: number, shift: number): number {
  const mixed = Math.imul(x, 0x9e3779b1) ^ Math.imul(y, 0x85ebca77) ^ Math.imul(z, 0xc2b2ae3d);
  return Math.imul(mixed ^ (mixed >>> 15), 0x2c1b3c6d) >>> shift;
}
