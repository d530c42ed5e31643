import { Geometry, PolygonLocation } from "#geometry/foundation/Geometry.ts";
import type { XYAndZ } from "#geometry/foundation/XYZProps.ts";
import { PolygonLocationDetail } from "./PolygonLocationDetail.ts";
import { countVertices, type PolygonPoints, packPolygon } from "./packPolygon.ts";

/**
 * The place on the edges of a polygon that is closest to a point; of several, the first one. Without vertices its code
 * stays unknown.
 * @param tolerance of an edge no longer than this, only the vertex at its start counts
 */
export function closestPointOnBoundary(
  polygon: PolygonPoints,
  testPoint: XYAndZ,
  tolerance: number = Geometry.smallMetricDistance,
  result?: PolygonLocationDetail,
): PolygonLocationDetail {
  const packed = packPolygon(polygon);
  const data = packed.float64Data;
  const end = 3 * countVertices(packed);
  const detail = PolygonLocationDetail.create(result);
  let closest = Infinity;
  for (let i = 0; i < end; i += 3) {
    const next = i + 3 < end ? i + 3 : 0;
    const edgeX = data[next] - data[i];
    const edgeY = data[next + 1] - data[i + 1];
    const edgeZ = data[next + 2] - data[i + 2];
    const dx = testPoint.x - data[i];
    const dy = testPoint.y - data[i + 1];
    const dz = testPoint.z - data[i + 2];
    const edgeSquared = edgeX * edgeX + edgeY * edgeY + edgeZ * edgeZ;
    const projection = edgeX * dx + edgeY * dy + edgeZ * dz;
    const fraction = edgeSquared > tolerance * tolerance ? Math.max(0, projection / edgeSquared) : 0;
    // Closer to the next vertex, whose turn comes.
    if (fraction >= 1) continue;
    const distance = Geometry.hypotenuseXYZ(dx - fraction * edgeX, dy - fraction * edgeY, dz - fraction * edgeZ);
    if (!(distance < closest)) continue;
    closest = distance;
    detail.closestEdgeIndex = i / 3;
    detail.closestEdgeParam = fraction;
    detail.v.set(edgeX, edgeY, edgeZ);
  }
  if (detail.closestEdgeIndex < 0) return detail;
  detail.a = closest;
  packed.getPoint3dAtUncheckedPointIndex(detail.closestEdgeIndex, detail.point);
  if (detail.closestEdgeParam > 0) {
    detail.code = PolygonLocation.OnPolygonEdgeInterior;
    detail.point.addScaledInPlace(detail.v, detail.closestEdgeParam);
  } else {
    detail.code = PolygonLocation.OnPolygonVertex;
    detail.v.setZero();
  }
  return detail;
}
