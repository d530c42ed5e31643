import { Geometry } from "#geometry/foundation/Geometry.ts";
import { Vector3d } from "#geometry/foundation/Point3d.ts";
import type { Plane3d } from "./Plane3d.ts";
import { Ray3d } from "./Ray3d.ts";

/** The line in which two planes meet, from its point closest to the origin; `undefined` for parallel planes. */
export function planePlaneIntersectionRay(planeA: Plane3d, planeB: Plane3d): Ray3d | undefined {
  const normalA = planeA.getUnitNormal();
  const normalB = planeB.getUnitNormal();
  if (!normalA || !normalB) return undefined;
  const direction = normalA.crossProduct(normalB);
  const sineSquared = direction.magnitudeSquared();
  if (sineSquared <= Geometry.smallAngleRadiansSquared) return undefined;
  // In the plane of the two normals, which the line crosses at a right angle, solve for both altitudes to be zero.
  const cosine = normalA.dotProduct(normalB);
  const distanceA = -planeA.altitudeXYZ(0, 0, 0);
  const distanceB = -planeB.altitudeXYZ(0, 0, 0);
  const origin = Vector3d.createAdd2Scaled(
    normalA,
    (distanceA - cosine * distanceB) / sineSquared,
    normalB,
    (distanceB - cosine * distanceA) / sineSquared,
  );
  return Ray3d.create(origin, direction);
}
