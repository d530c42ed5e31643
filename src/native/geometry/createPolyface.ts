/*
 * Turns a list of signed indices, counted from 1 and ended by a 0 for each facet, into packed
 * corners counted from 0, edge flags and facet starts. One bad facet rejects the whole mesh.
 */
import { IndexedPolyface } from "#geometry/mesh/IndexedPolyface.ts";
import { PolyfaceData } from "#geometry/mesh/PolyfaceData.ts";
import type { StoredFacets } from "#geometry/serialization/CGFBReader.ts";

/** The facets of a stored mesh, without its normals and colours; `undefined` for indices that lead nowhere. */
export function createPolyface({ points, pointIndex }: StoredFacets): IndexedPolyface | undefined {
  const corners = new Int32Array(pointIndex.length);
  const edgeVisible = new Uint8Array(pointIndex.length);
  const starts = new Int32Array(pointIndex.length + 2);
  let cornerCount = 0;
  let facetCount = 0;
  for (let i = 0; i <= pointIndex.length; i++) {
    const entry = i < pointIndex.length ? pointIndex[i] : 0;
    if (entry === 0) {
      // The last 0 may be missing.
      if (cornerCount === starts[facetCount]) continue;
      // Only a facet with one or two corners fails here; a 0 right after another has been skipped
      // above.
      if (cornerCount < starts[facetCount] + 3) return undefined;
      starts[++facetCount] = cornerCount;
      continue;
    }
    // An entry of -4 means point 3 with a hidden edge.
    const point = Math.abs(entry) - 1;
    if (3 * point >= points.length) return undefined;
    corners[cornerCount] = point;
    edgeVisible[cornerCount++] = entry > 0 ? 1 : 0;
  }
  const data = new PolyfaceData();
  data.point.pushFrom(points);
  data.setPackedCorners(corners.subarray(0, cornerCount), edgeVisible.subarray(0, cornerCount));
  // Entries 1, 2, 3, 0, 1, 3, 4 give the starts 0, 3, 6.
  return new IndexedPolyface(data, starts.subarray(0, facetCount + 1));
}
