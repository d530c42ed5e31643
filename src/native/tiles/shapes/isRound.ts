import { computeFacetNormals } from "./computeFacetNormals.ts";
import { briefArrays } from "./ShortArrays.ts";

/** The cosine of the angle from which on a facet turns away from its neighbours as at a crease. */
const creaseCosine = Math.SQRT1_2;
/** How much of the surface may do so, such as the tip of a cone. */
const maxSharpShare = 0.03;

/** Whether a closed surface has no creases to speak of, as a ball or the crown of a tree. */
export function isRound(points: Float64Array, triangles: Uint32Array): boolean {
  const facets = computeFacetNormals(points, triangles);
  // The mean normal of the facets at each point, not normalized.
  const normals = briefArrays.createFloats(points.length);
  let area = 0;
  for (let i = 0, at = 0; i < triangles.length; i++, at = 4 * Math.floor(i / 3)) {
    const to = 3 * triangles[i];
    normals[to] += facets[at + 3] * facets[at];
    normals[to + 1] += facets[at + 3] * facets[at + 1];
    normals[to + 2] += facets[at + 3] * facets[at + 2];
    area += facets[at + 3];
  }
  let sharpArea = 0;
  for (let i = 0, at = 0; i < triangles.length; i++, at = 4 * Math.floor(i / 3)) {
    const x = normals[3 * triangles[i]];
    const y = normals[3 * triangles[i] + 1];
    const z = normals[3 * triangles[i] + 2];
    const along = x * facets[at] + y * facets[at + 1] + z * facets[at + 2];
    if (along < creaseCosine * Math.sqrt(x * x + y * y + z * z)) sharpArea += facets[at + 3];
  }
  return sharpArea <= maxSharpShare * area;
}
