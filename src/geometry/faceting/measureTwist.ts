import type { Point3d } from "#geometry/foundation/Point3d.ts";

/**
 * How far the diagonals of a quadrangle pass each other. The surface that straight lines span between two of its sides lies in
 * the middle: two triangles are off by half as much.
 * @param a0 the ends of one side, then those of the opposite one in the same order
 */
export function measureTwist(a0: Point3d, a1: Point3d, b0: Point3d, b1: Point3d): number {
  const normal = a0.vectorTo(b1).unitCrossProduct(a1.vectorTo(b0));
  return normal ? Math.abs(normal.dotProduct(a0.vectorTo(a1))) : 0;
}
