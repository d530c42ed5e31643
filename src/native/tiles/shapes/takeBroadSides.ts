import { computeFacetNormals } from "./computeFacetNormals.ts";
import { briefArrays, keptArrays } from "./ShortArrays.ts";
import type { Surface } from "./Surface.ts";

/**
 * Takes away the rim of a closed body that is thinner than `thickness`, in metres: both its broad sides stay where they
 * are, so that slabs which lie on each other do so from afar as well. `undefined` for all other bodies.
 */
export function takeBroadSides(surface: Surface, thickness: number): Surface | undefined {
  const { points, triangles, isClosed } = surface;
  if (!isClosed) return undefined;
  const facets = computeFacetNormals(points, triangles);
  let largest = 0;
  for (let at = 0; at < facets.length; at += 4) if (facets[at + 3] > facets[largest + 3]) largest = at;
  const x = facets[largest];
  const y = facets[largest + 1];
  const z = facets[largest + 2];
  let [low, high] = [Number.POSITIVE_INFINITY, Number.NEGATIVE_INFINITY];
  for (let i = 0; i < triangles.length; i++) {
    const at = 3 * triangles[i];
    const height = x * points[at] + y * points[at + 1] + z * points[at + 2];
    if (height < low) low = height;
    if (height > high) high = height;
    if (high - low > thickness) return undefined;
  }
  let length = 0;
  const kept = briefArrays.createIndices(triangles.length);
  for (let i = 0, at = 0; i < triangles.length; i += 3, at += 4) {
    const along = x * facets[at] + y * facets[at + 1] + z * facets[at + 2];
    if (facets[at + 3] > 0 && Math.abs(along) < 0.5) continue;
    for (let corner = 0; corner < 3; corner++) kept[length++] = triangles[i + corner];
  }
  if (length === triangles.length) return undefined;
  return { points, triangles: keptArrays.copyIndices(kept.subarray(0, length)), isClosed, deviation: high - low };
}
