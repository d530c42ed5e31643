import { ClipPlane } from "#geometry/clip/ClipPlane.ts";
import { type Point3d, Vector3d } from "#geometry/foundation/Point3d.ts";
import { Npc } from "./Npc.ts";

/**
 * For each side face and the rear face three corners: the edges from the first to the second and to the third make, in
 * this order, a normal that points into the frustum.
 */
const faces = [
  [Npc.LeftBottomRear, Npc.LeftTopRear, Npc.LeftBottomFront],
  [Npc.RightBottomRear, Npc.RightBottomFront, Npc.RightTopRear],
  [Npc.LeftBottomRear, Npc.LeftBottomFront, Npc.RightBottomRear],
  [Npc.LeftTopRear, Npc.RightTopRear, Npc.LeftTopFront],
  [Npc.LeftBottomRear, Npc.RightBottomRear, Npc.LeftTopRear],
] as const;

/**
 * The planes of a frustum: the four sides, the rear and the front. Each has four numbers, its unit normal, which points
 * inwards, and its distance from the origin. None for a frustum without volume.
 * @param margin how far the planes lie outside of their faces, in metres
 */
export function packFrustumPlanes(corners: readonly Point3d[], margin: number = 1e-6): Float64Array {
  const planes = new Float64Array(24);
  let at = 0;
  for (const [i0, i1, i2] of faces) {
    const normal = corners[i0].crossProductToPoints(corners[i1], corners[i2]);
    if (!normal.normalizeInPlace()) return new Float64Array();
    planes.set([normal.x, normal.y, normal.z, normal.dotProduct(corners[i0]) - margin], at);
    at += 4;
  }
  // The front is parallel to the rear, the last face.
  const [x, y, z] = [-planes[at - 4], -planes[at - 3], -planes[at - 2]];
  const front = corners[Npc.LeftBottomFront];
  planes.set([x, y, z, x * front.x + y * front.y + z * front.z - margin], at);
  return planes;
}

export function createFrustumPlanes(packed: Float64Array): ClipPlane[] {
  return Array.from({ length: packed.length / 4 }, (_, i) => {
    const [x, y, z, distance] = packed.subarray(4 * i, 4 * i + 4);
    return new ClipPlane(Vector3d.create(x, y, z), distance);
  });
}
