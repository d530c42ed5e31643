import type { ClipPlane } from "#geometry/clip/ClipPlane.ts";
import type { BoundingSphere } from "#geometry/foundation/BoundingSphere.ts";
import type { XYAndZ } from "#geometry/foundation/XYZProps.ts";
import type { Frustum } from "./Frustum.ts";
import { createFrustumPlanes, packFrustumPlanes } from "./packFrustumPlanes.ts";

/** How a body lies relative to the planes of a frustum. */
export const FrustumContainment = {
  /** Wholly outside of one plane. */
  Outside: 0,
  /** Neither of the others, or too near a corner to tell. */
  Partial: 1,
  /** Wholly inside of all planes. */
  Inside: 2,
} as const;
export type FrustumContainment = (typeof FrustumContainment)[keyof typeof FrustumContainment];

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
    return new FrustumPlanes(packFrustumPlanes(frustum.points));
  }

  /** The same planes as clip planes: the four sides, the rear and the front. None for a frustum without volume. */
  static computeFrustumPlanes(frustum: Frustum): ClipPlane[] {
    return createFrustumPlanes(packFrustumPlanes(frustum.points));
  }

  /** Whether there are planes. */
  get isValid(): boolean {
    return this.planes.length > 0;
  }

  /** Tells how a box lies relative to the planes. With a sphere around the box most tests are cheaper. */
  computeFrustumContainment(box: Frustum, sphere?: BoundingSphere): FrustumContainment {
    return this.computeContainment(box.points, sphere);
  }

  /** Tells how the convex body between some points lies relative to the planes. */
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

  /**
   * Returns from when to when a convex body that moves in a direction may be in the frustum, in lengths of the direction;
   * `undefined` if it never is.
   */
  findPassage(points: readonly XYAndZ[], direction: XYAndZ): { from: number; to: number } | undefined {
    const { planes } = this;
    let [from, to] = [0, Infinity];
    for (let i = 0; i < planes.length; i += 4) {
      const [x, y, z, distance] = [planes[i], planes[i + 1], planes[i + 2], planes[i + 3]];
      const speed = direction.x * x + direction.y * y + direction.z * z;
      const altitude = Math.max(...points.map((point) => point.x * x + point.y * y + point.z * z - distance));
      if (speed > 0) from = Math.max(from, -altitude / speed);
      else if (speed < 0) to = Math.min(to, -altitude / speed);
      else if (altitude < 0) return undefined;
    }
    return from <= to ? { from, to } : undefined;
  }
}
