import type { GrowableXYZArray } from "#geometry/arrays/GrowableXYZArray.ts";
import { Geometry } from "#geometry/foundation/Geometry.ts";
import type { Vector3d } from "#geometry/foundation/Point3d.ts";

/**
 * Adds a weighted unit vector that is perpendicular to a vector and to the nearest segment of a polyline that isn't
 * parallel to it. Forwards, the segments from `baseIndex` on are tried, and the sum grows by A x segment; backwards those
 * before it, and the sum grows by segment x A. A contribution that would make the sum vanish turns it round instead.
 * @param stepDirection positive to go forwards
 * @returns false, with the sum unchanged, when all segments are parallel to the vector
 */
export function accumulateGoodUnitPerpendicular(
  points: GrowableXYZArray,
  vectorA: Vector3d,
  baseIndex: number,
  stepDirection: number,
  weight: number,
  normal: Vector3d,
  workVector: Vector3d,
): boolean {
  const lastSegment = points.length - 2;
  const isForward = stepDirection > 0;
  const step = isForward ? 1 : -1;
  for (let i = isForward ? baseIndex : Math.min(baseIndex, lastSegment); i >= 0 && i <= lastSegment; i += step) {
    points.vectorUncheckedIndexIndex(i, i + 1, workVector);
    vectorA.crossProduct(workVector, workVector);
    if (!workVector.normalizeInPlace()) continue;
    const signedWeight = isForward ? weight : -weight;
    normal.addScaledInPlace(workVector, signedWeight);
    if (normal.maxAbs() <= Geometry.smallFraction) workVector.scale(-signedWeight, normal);
    return true;
  }
  return false;
}
