/*
 * Crosses two edges of each triangle, so that one product gives both the direction of the facet
 * and the weight it has in sums of normals.
 */
import { briefArrays } from "./ShortArrays.ts";

/** Returns the normal of each triangle, and twice its area: four numbers for each. */
export function computeFacetNormals(points: Float64Array, triangles: Uint32Array): Float64Array {
  // Facet f has its corners from 3 * f and its numbers from 4 * f.
  const facets = briefArrays.createFloats((4 * triangles.length) / 3);
  for (let i = 0, at = 0; i < triangles.length; i += 3, at += 4) {
    const a = 3 * triangles[i];
    const b = 3 * triangles[i + 1];
    const c = 3 * triangles[i + 2];
    const ax = points[b] - points[a];
    const ay = points[b + 1] - points[a + 1];
    const az = points[b + 2] - points[a + 2];
    const bx = points[c] - points[a];
    const by = points[c + 1] - points[a + 1];
    const bz = points[c + 2] - points[a + 2];
    const x = ay * bz - az * by;
    const y = az * bx - ax * bz;
    const z = ax * by - ay * bx;
    // Corners (0, 0, 0), (2, 0, 0) and (0, 3, 0) give (0, 0, 6), so length 6 for area 3.
    const length = Math.sqrt(x * x + y * y + z * z);
    // Without area, the normal stays zero instead of becoming NaN.
    facets[at] = x / (length || 1);
    facets[at + 1] = y / (length || 1);
    facets[at + 2] = z / (length || 1);
    facets[at + 3] = length;
  }
  return facets;
}
