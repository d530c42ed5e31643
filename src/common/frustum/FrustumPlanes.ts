import type { BoundingSphere } from "#geometry/foundation/BoundingSphere.ts";
import type { XYAndZ } from "#geometry/foundation/XYZProps.ts";
import type { Frustum } from "./Frustum.ts";
import { Npc } from "./Npc.ts";

/** How a body lies to the planes of a frustum. */
export const FrustumContainment = {
  /** Wholly outside of one plane. */
  Outside: 0,
  /** Neither of the others, or too near a corner to tell. */
  Partial: 1,
  /** Wholly inside of all planes. */
  Inside: 2,
} as const;
export type FrustumContainment = (typeof FrustumContainment)[keyof typeof FrustumContainment];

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

/** How far the planes lie outside of their faces, in metres. */
const margin = 1e-6;

/** The six planes around a frustum, to sort out quickly what a view can't see. Tests of many boxes reuse one of these. */
export class FrustumPlanes {
  static readonly Containment = FrustumContainment;

  /** Four numbers a plane: its unit normal, which points inwards, and its distance from the origin. */
  private readonly planes: Float64Array;

  private constructor(planes: Float64Array) {
    this.planes = planes;
  }

  /** Planes that leave nothing out. */
  static createEmpty(): FrustumPlanes {
    return new FrustumPlanes(new Float64Array());
  }

  /** A frustum without volume gives planes that leave nothing out. */
  static fromFrustum(frustum: Frustum): FrustumPlanes {
    return new FrustumPlanes(computePlanes(frustum));
  }

  /** Whether there are planes. */
  get isValid(): boolean {
    return this.planes.length > 0;
  }

  /** Tells how a box lies to the planes. With a sphere around the box most tests are cheaper. */
  computeFrustumContainment(box: Frustum, sphere?: BoundingSphere): FrustumContainment {
    return this.computeContainment(box.points, sphere);
  }

  /** Tells how the convex body between some points lies to the planes. */
  computeContainment(points: readonly XYAndZ[], sphere?: BoundingSphere): FrustumContainment {
    const { planes } = this;
    let isInside = true;
    for (let i = 0; i < planes.length; i += 4) {
      const x = planes[i];
      const y = planes[i + 1];
      const z = planes[i + 2];
      const distance = planes[i + 3];
      if (sphere) {
        const { center, radius } = sphere;
        const altitude = center.x * x + center.y * y + center.z * z - distance;
        if (altitude < -radius) return FrustumContainment.Outside;
        if (altitude >= radius) continue;
      }
      let outside = 0;
      for (const point of points) if (point.x * x + point.y * y + point.z * z < distance) outside++;
      if (outside === points.length) return FrustumContainment.Outside;
      if (outside > 0) isInside = false;
    }
    return isInside ? FrustumContainment.Inside : FrustumContainment.Partial;
  }

  /** Whether a line passes through the frustum. What lies behind the origin counts too. */
  intersectsRay(origin: XYAndZ, direction: XYAndZ): boolean {
    const { planes } = this;
    let near = -Infinity;
    let far = Infinity;
    for (let i = 0; i < planes.length; i += 4) {
      const speed = direction.x * planes[i] + direction.y * planes[i + 1] + direction.z * planes[i + 2];
      const altitude = origin.x * planes[i] + origin.y * planes[i + 1] + origin.z * planes[i + 2] - planes[i + 3];
      if (speed > 0) near = Math.max(near, -altitude / speed);
      else if (speed < 0) far = Math.min(far, -altitude / speed);
      else if (altitude < 0) return false;
    }
    return near <= far;
  }
}

function computePlanes(frustum: Frustum): Float64Array {
  const planes = new Float64Array(24);
  const { points } = frustum;
  let at = 0;
  for (const [i0, i1, i2] of faces) {
    const normal = points[i0].crossProductToPoints(points[i1], points[i2]);
    if (!normal.normalizeInPlace()) return new Float64Array();
    planes.set([normal.x, normal.y, normal.z, normal.dotProduct(points[i0]) - margin], at);
    at += 4;
  }
  // The front is parallel to the rear, the last face.
  const [x, y, z] = [-planes[at - 4], -planes[at - 3], -planes[at - 2]];
  const front = points[Npc.LeftBottomFront];
  planes.set([x, y, z, x * front.x + y * front.y + z * front.z - margin], at);
  return planes;
}
