import { ClusterableArray } from "#geometry/arrays/clustering/ClusterableArray.ts";
import type { IndexedPolyface } from "./IndexedPolyface.ts";

/**
 * Merges points, normals and parameters that are the same within the usual tolerance, and has all facets share them. Edges
 * and facets that are gone then are left out.
 */
export function compressPolyface(mesh: IndexedPolyface): void {
  const { data } = mesh;
  const points = ClusterableArray.clusterGrowablePoint3dArray(data.point);
  points.growablePackedPoints.clone(data.point);
  points.updateIndices(data.pointIndex);
  mesh.dropRepeatedCorners();
  if (data.normal && data.normalIndex && data.normalIndex !== data.pointIndex) {
    const normals = ClusterableArray.clusterGrowablePoint3dArray(data.normal);
    data.normal = normals.growablePackedPoints;
    normals.updateIndices(data.normalIndex);
  }
  if (data.param && data.paramIndex && data.paramIndex !== data.pointIndex) {
    const params = ClusterableArray.clusterGrowablePoint2dArray(data.param);
    data.param = params.growablePackedPoints;
    params.updateIndices(data.paramIndex);
  }
}
