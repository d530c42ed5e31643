import { triangulateLoops } from "#geometry/topology/triangulateLoops.ts";

/**
 * Returns three corners for each triangle of a facet, which may be concave, as indices into `corners`; `undefined` for a
 * facet that crosses itself, see `uncrossFacet`.
 * @param points x, y and z of all points
 * @param corners the numbers of the facet's points
 * @param normal what `computeNormal` returns, if the caller has it
 */
export function triangulateFacet(
  points: Float64Array,
  corners: readonly number[],
  normal?: readonly [number, number, number],
): ArrayLike<number> | undefined {
  if (corners.length === 3) return triangle;
  const facing = normal ?? computeNormal(points, corners);
  // Seen along its largest coordinate, the facet keeps its shape well enough.
  const [x, y, z] = facing.map(Math.abs);
  const largest = x > y && x > z ? 0 : y > z ? 1 : 2;
  const [u, v] = [(largest + 1) % 3, (largest + 2) % 3];
  const flat = new Float64Array(2 * corners.length);
  for (let i = 0; i < corners.length; i++) {
    flat[2 * i] = points[3 * corners[i] + u];
    flat[2 * i + 1] = points[3 * corners[i] + v];
  }
  const triangles = triangulateLoops(flat);
  if (triangles?.length === 0) return createFan(corners);
  return facing[largest] > 0 ? triangles : triangles?.toReversed();
}

const triangle = [0, 1, 2];

/** Returns triangles between the first corner and all others, as `triangulateFacet` does. */
export function createFan(corners: readonly unknown[]): number[] {
  return corners.slice(2).flatMap((_, i) => [0, i + 1, i + 2]);
}

/** Returns the unit normal of a facet. */
export function computeNormal(points: Float64Array, corners: readonly number[]): [number, number, number] {
  const [x, y, z] = [points[3 * corners[0]], points[3 * corners[0] + 1], points[3 * corners[0] + 2]];
  const normal: [number, number, number] = [0, 0, 0];
  for (let i = 1; i + 1 < corners.length; i++) {
    const [a, b] = [3 * corners[i], 3 * corners[i + 1]];
    const [ax, ay, az] = [points[a] - x, points[a + 1] - y, points[a + 2] - z];
    const [bx, by, bz] = [points[b] - x, points[b + 1] - y, points[b + 2] - z];
    normal[0] += ay * bz - az * by;
    normal[1] += az * bx - ax * bz;
    normal[2] += ax * by - ay * bx;
  }
  const length = Math.hypot(...normal) || 1;
  return [normal[0] / length, normal[1] / length, normal[2] / length];
}
