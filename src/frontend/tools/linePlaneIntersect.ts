import type { Point3d, Vector3d } from "#geometry/foundation/Point3d.ts";

/**
 * Writes where a line meets a plane. A line without direction, or one that hardly leaves the plane, is taken to go
 * straight to it.
 */
export function linePlaneIntersect(
  out: Point3d,
  linePoint: Point3d,
  lineDirection: Vector3d | undefined,
  planePoint: Point3d,
  planeNormal: Vector3d,
  perpendicular: boolean,
): void {
  const slope = lineDirection?.dotProduct(planeNormal) ?? 0;
  const height = linePoint.vectorTo(planePoint).dotProduct(planeNormal);
  if (perpendicular || !lineDirection || Math.abs(slope) < 1e-3) linePoint.plusScaled(planeNormal, height, out);
  else linePoint.plusScaled(lineDirection, height / slope, out);
}
