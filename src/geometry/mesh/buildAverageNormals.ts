import { GrowableXYZArray } from "#geometry/arrays/GrowableXYZArray.ts";
import { Angle } from "#geometry/foundation/Angle.ts";
import type { IndexedPolyface } from "./IndexedPolyface.ts";

/**
 * Gives the corners of all facets normals that make the surface look smooth. Around each vertex, facets that are turned
 * against each other by no more than the angle share the average of their normals, weighted by area. Old normals are
 * replaced.
 */
export function buildAverageNormals(mesh: IndexedPolyface, toleranceAngle: Angle = defaultAngle): void {
  const { data, facetCount } = mesh;
  const { pointIndex } = data;
  const areaNormals = sumAreaNormals(mesh);
  const lengths = new Float64Array(facetCount);
  const facetOfCorner = new Int32Array(pointIndex.length);
  for (let facet = 0; facet < facetCount; facet++) {
    lengths[facet] = Math.hypot(areaNormals[3 * facet], areaNormals[3 * facet + 1], areaNormals[3 * facet + 2]);
    facetOfCorner.fill(facet, mesh.facetIndex0(facet), mesh.facetIndex1(facet));
  }
  const { corners, starts } = groupCornersByVertex(pointIndex, data.pointCount);
  const cosine = Math.cos(toleranceAngle.radians) - 1e-12;
  const normals = new GrowableXYZArray(data.pointCount);
  const normalIndex = new Array<number>(pointIndex.length).fill(-1);
  for (let vertex = 0; vertex + 1 < starts.length; vertex++) {
    const end = starts[vertex + 1];
    for (let i = starts[vertex]; i < end; i++) {
      if (normalIndex[corners[i]] >= 0) continue;
      // The first facet that is left gathers those that are turned like it.
      const first = 3 * facetOfCorner[corners[i]];
      const firstLength = lengths[facetOfCorner[corners[i]]];
      let x = 0;
      let y = 0;
      let z = 0;
      for (let j = i; j < end; j++) {
        const facet = facetOfCorner[corners[j]];
        if (normalIndex[corners[j]] >= 0) continue;
        const k = 3 * facet;
        const dot =
          areaNormals[first] * areaNormals[k] +
          areaNormals[first + 1] * areaNormals[k + 1] +
          areaNormals[first + 2] * areaNormals[k + 2];
        if (j > i && dot < cosine * firstLength * lengths[facet]) continue;
        normalIndex[corners[j]] = normals.length;
        x += areaNormals[k];
        y += areaNormals[k + 1];
        z += areaNormals[k + 2];
      }
      const length = Math.hypot(x, y, z);
      // A facet without area has no normal; any will do.
      if (length > 0) normals.pushXYZ(x / length, y / length, z / length);
      else normals.pushXYZ(0, 0, 1);
    }
  }
  data.normal = normals;
  data.normalIndex = normalIndex;
}

const defaultAngle = Angle.createDegrees(30);

/** Returns for each facet the normal whose length is twice its area. */
function sumAreaNormals(mesh: IndexedPolyface): Float64Array {
  const { point, pointIndex } = mesh.data;
  const xyz = point.float64Data;
  const sums = new Float64Array(3 * mesh.facetCount);
  for (let facet = 0; facet < mesh.facetCount; facet++) {
    const start = mesh.facetIndex0(facet);
    const end = mesh.facetIndex1(facet);
    const o = 3 * pointIndex[start];
    for (let i = start + 1; i + 1 < end; i++) {
      const a = 3 * pointIndex[i];
      const b = 3 * pointIndex[i + 1];
      const ux = xyz[a] - xyz[o];
      const uy = xyz[a + 1] - xyz[o + 1];
      const uz = xyz[a + 2] - xyz[o + 2];
      const vx = xyz[b] - xyz[o];
      const vy = xyz[b + 1] - xyz[o + 1];
      const vz = xyz[b + 2] - xyz[o + 2];
      sums[3 * facet] += uy * vz - uz * vy;
      sums[3 * facet + 1] += uz * vx - ux * vz;
      sums[3 * facet + 2] += ux * vy - uy * vx;
    }
  }
  return sums;
}

/** The places of all corners, those of vertex v from `starts[v]` up to `starts[v + 1]`. */
function groupCornersByVertex(
  pointIndex: readonly number[],
  pointCount: number,
): { corners: Int32Array; starts: Int32Array } {
  const starts = new Int32Array(pointCount + 1);
  for (const vertex of pointIndex) starts[vertex + 1]++;
  for (let vertex = 0; vertex < pointCount; vertex++) starts[vertex + 1] += starts[vertex];
  const next = starts.slice();
  const corners = new Int32Array(pointIndex.length);
  pointIndex.forEach((vertex, corner) => {
    corners[next[vertex]++] = corner;
  });
  return { corners, starts };
}
