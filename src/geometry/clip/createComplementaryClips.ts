import { planePlaneIntersectionRay } from "#geometry/planes/planePlaneIntersectionRay.ts";
import { ClipPlane } from "./ClipPlane.ts";
import { ConvexClipPlaneSet } from "./ConvexClipPlaneSet.ts";
import { UnionOfConvexClipPlaneSets } from "./UnionOfConvexClipPlaneSets.ts";

/**
 * The outside of a convex set, as one set behind each of its planes. To each belongs what is farther outside of its plane
 * than of all others, so that none overlap.
 */
export function createComplementaryClips(convexSet: ConvexClipPlaneSet): UnionOfConvexClipPlaneSets {
  const planes = convexSet.planes.filter((plane, i, all) => !all.some((other, j) => isTighter(other, j, plane, i)));
  const sets = planes.map((plane) => ConvexClipPlaneSet.createPlanes([plane.cloneNegated()]));
  for (let i = 0; i < planes.length; i++) {
    for (let j = i + 1; j < planes.length; j++) {
      const edge = planePlaneIntersectionRay(planes[i], planes[j]);
      if (!edge) continue;
      const normal = planes[j].inwardNormalRef.minus(planes[i].inwardNormalRef);
      const seam = ClipPlane.createNormalAndPoint(normal, edge.origin, true, true);
      sets[i].addPlaneToConvexSet(seam);
      sets[j].addPlaneToConvexSet(seam?.cloneNegated());
    }
  }
  return UnionOfConvexClipPlaneSets.createConvexSets(sets);
}

/** Whether a plane looks the same way as another one and cuts at least as much. Of equal ones, the first does. */
function isTighter(plane: ClipPlane, index: number, other: ClipPlane, otherIndex: number): boolean {
  if (index === otherIndex || planePlaneIntersectionRay(plane, other)) return false;
  if (plane.velocity(other.inwardNormalRef) < 0) return false;
  return plane.distance > other.distance || (plane.distance === other.distance && index < otherIndex);
}
