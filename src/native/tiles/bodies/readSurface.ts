import { triangulateFacet } from "#geometry/mesh/triangulateFacet.ts";
import { uncrossFacets } from "#native/tiles/shapes/meshShapes.ts";
import { keptArrays } from "#native/tiles/shapes/ShortArrays.ts";
import { createSurface, type Surface } from "#native/tiles/shapes/Surface.ts";

/**
 * Reads the facets of a mesh.
 * @param pointIndex one more than the index of each point, negative where the edge to the next is hidden; 0 ends a facet
 * @returns `undefined` for indices that lead nowhere
 */
export function readSurface(points: Float64Array, pointIndex: ArrayLike<unknown>): Surface | undefined {
  const plain = readPlainTriangles(points, pointIndex);
  if (plain) return createSurface(points, plain, undefined, plain);
  const triangles = keptArrays.createIndices(3 * countTriangles(pointIndex));
  const shownEdges = keptArrays.createBytes(triangles.length);
  const pointCount = points.length / 3;
  let count = 0;
  let start = 0;
  let tellsEdges = false;
  for (let end = 0; end <= pointIndex.length; end++) {
    if (end < pointIndex.length && pointIndex[end] !== 0) continue;
    const first = start;
    start = end + 1;
    if (end - first < 3) continue;
    for (let i = first; i < end; i++) {
      const point = Math.abs(Number(pointIndex[i]));
      if (!(point > 0 && point <= pointCount)) return undefined;
    }
    if (end - first === 3) {
      for (let i = first; i < end; i++) {
        const index = Number(pointIndex[i]);
        triangles[count] = Math.abs(index) - 1;
        shownEdges[count++] = index > 0 ? 1 : 0;
        tellsEdges ||= index < 0;
      }
      continue;
    }
    tellsEdges = true;
    const facet = Array.from({ length: end - first }, (_, i) => Number(pointIndex[first + i]));
    const corners = facet.map((index) => Math.abs(index) - 1);
    const parts = triangulateFacet(points, corners);
    if (!parts) {
      const uncrossed = uncrossFacets(points, pointIndex);
      return readSurface(uncrossed.points, uncrossed.pointIndex);
    }
    for (let i = 0; i < parts.length; i++) {
      const [from, to] = [parts[i], parts[i % 3 === 2 ? i - 2 : i + 1]];
      triangles[count] = corners[from];
      shownEdges[count++] = to === (from + 1) % facet.length && facet[from] > 0 ? 1 : 0;
    }
  }
  // Programs that know only triangles show all edges, also those across flat sides.
  const read = triangles.subarray(0, count);
  return createSurface(points, read, tellsEdges ? shownEdges.subarray(0, count) : undefined, read);
}

/** Reads a mesh that has nothing but triangles with all of their edges shown; `undefined` for others. */
function readPlainTriangles(points: Float64Array, pointIndex: ArrayLike<unknown>): Uint32Array | undefined {
  // The last end may be missing.
  const count = Math.ceil(pointIndex.length / 4);
  const pointCount = points.length / 3;
  if (!(pointIndex instanceof Int32Array) || pointIndex.length < 4 * count - 1) return undefined;
  const triangles = keptArrays.createIndices(3 * count);
  for (let i = 0, at = 0; at < triangles.length; i += 4, at += 3) {
    const a = pointIndex[i];
    const b = pointIndex[i + 1];
    const c = pointIndex[i + 2];
    const isPlain = a > 0 && b > 0 && c > 0 && a <= pointCount && b <= pointCount && c <= pointCount;
    if (!isPlain || (i + 3 < pointIndex.length && pointIndex[i + 3] !== 0)) return undefined;
    triangles[at] = a - 1;
    triangles[at + 1] = b - 1;
    triangles[at + 2] = c - 1;
  }
  return triangles;
}

/** Returns how many triangles there are at most. */
function countTriangles(pointIndex: ArrayLike<unknown>): number {
  let count = 0;
  let start = 0;
  for (let end = 0; end <= pointIndex.length; end++) {
    if (end < pointIndex.length && pointIndex[end] !== 0) continue;
    count += Math.max(0, end - start - 2);
    start = end + 1;
  }
  return count;
}
