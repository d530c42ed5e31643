import { ConvexClipPlaneSet } from "#geometry/clip/ConvexClipPlaneSet.ts";
import { AxisOrder } from "#geometry/foundation/Geometry.ts";
import { Point3d, Vector3d } from "#geometry/foundation/Point3d.ts";
import { Range3d } from "#geometry/foundation/Range3d.ts";
import type { LowAndHighXY, LowAndHighXYZ, XYAndZ } from "#geometry/foundation/XYZProps.ts";
import { Map4d } from "#geometry/matrices/Map4d.ts";
import { Matrix3d } from "#geometry/matrices/Matrix3d.ts";
import type { Transform } from "#geometry/matrices/Transform.ts";
import type { Plane3dByOriginAndUnitNormal } from "#geometry/planes/Plane3dByOriginAndUnitNormal.ts";
import { Npc } from "./Npc.ts";
import { createFrustumPlanes, packFrustumPlanes } from "./packFrustumPlanes.ts";

/**
 * The volume that a view sees, by its eight corners: a box for a parallel projection, a pyramid without its tip for a
 * camera, whose front face is the smaller one. A new one is the unit cube.
 */
export class Frustum {
  /** The corners, indexed by their `Npc` numbers. The frustum owns them. */
  readonly points: Point3d[] = Array.from(
    { length: Npc.CORNER_COUNT },
    (_, corner) => new Point3d(corner & 1, (corner >> 1) & 1, corner >> 2),
  );

  static fromRange(range: LowAndHighXYZ | LowAndHighXY, result?: Frustum): Frustum {
    const frustum = result ?? new Frustum();
    frustum.initFromRange(range);
    return frustum;
  }

  /** Sets the corners to those of a box. A missing z is 0. */
  initFromRange(range: LowAndHighXYZ | LowAndHighXY): void {
    const { low, high } = range;
    const lowZ = "z" in low ? low.z : 0;
    const highZ = "z" in high ? high.z : 0;
    for (let i = 0; i < 8; i++) {
      this.points[i].set((i & 1) === 0 ? low.x : high.x, (i & 2) === 0 ? low.y : high.y, i < 4 ? lowZ : highZ);
    }
  }

  /** Sets the corners to the unit cube. */
  initNpc(): void {
    for (let i = 0; i < 8; i++) this.points[i].set(i & 1, (i >> 1) & 1, i >> 2);
  }

  getCorner(corner: number): Point3d {
    return this.points[corner];
  }

  /** Copies eight points. */
  setFromCorners(corners: readonly XYAndZ[]): void {
    for (let i = 0; i < 8; i++) this.points[i].setFromPoint3d(corners[i]);
  }

  setFrom(other: Frustum): void {
    this.setFromCorners(other.points);
  }

  clone(result?: Frustum): Frustum {
    const frustum = result ?? new Frustum();
    frustum.setFrom(this);
    return frustum;
  }

  isSame(other: Frustum): boolean {
    return this.points.every((point, i) => point.isAlmostEqual(other.points[i]));
  }

  get frontCenter(): Point3d {
    return this.points[Npc.LeftBottomFront].interpolate(0.5, this.points[Npc.RightTopFront]);
  }

  get rearCenter(): Point3d {
    return this.points[Npc.LeftBottomRear].interpolate(0.5, this.points[Npc.RightTopRear]);
  }

  getCenter(): Point3d {
    return this.rearCenter.interpolate(0.5, this.frontCenter);
  }

  /** The size of the front face in sizes of the rear face: 1 for a parallel projection, less for a camera. */
  getFraction(): number {
    const rear = this.points[Npc.LeftBottomRear].distance(this.points[Npc.RightTopRear]);
    return rear === 0 ? 0 : this.points[Npc.LeftBottomFront].distance(this.points[Npc.RightTopFront]) / rear;
  }

  /** Moves the corners by a transform. */
  multiply(transform: Transform): void {
    for (let i = 0; i < 8; i++) transform.multiplyPoint3d(this.points[i], this.points[i]);
  }

  translate(offset: XYAndZ): void {
    for (const point of this.points) point.addInPlace(offset);
  }

  /** The frustum with its corners moved by a transform. */
  transformBy(transform: Transform, result?: Frustum): Frustum {
    const frustum = result ?? new Frustum();
    for (let i = 0; i < 8; i++) transform.multiplyPoint3d(this.points[i], frustum.points[i]);
    return frustum;
  }

  /** The smallest box along the axes that holds the corners. */
  toRange(result?: Range3d): Range3d {
    return Range3d.createArray(this.points, result);
  }

  /** Moves each corner on its diagonal, away from or towards the diagonal's middle. */
  scaleAboutCenter(scale: number): void {
    for (let i = 0; i < 4; i++) {
      const corner = this.points[i];
      const opposite = this.points[7 - i];
      const middle = corner.interpolate(0.5, opposite, scratchPoint);
      middle.interpolate(scale, corner, corner);
      middle.interpolate(scale, opposite, opposite);
    }
  }

  /** Scales the front and the rear face about their centres. The depth stays. */
  scaleXYAboutCenter(scale: number): void {
    const { frontCenter, rearCenter } = this;
    for (let i = 0; i < 8; i++) (i < 4 ? rearCenter : frontCenter).interpolate(scale, this.points[i], this.points[i]);
  }

  /** Takes the world to normalized plane coordinates and back; `undefined` for a frustum without volume. */
  toMap4d(): Map4d | undefined {
    const origin = this.points[Npc.LeftBottomRear];
    return Map4d.createVectorFrustum(
      origin,
      origin.vectorTo(this.points[Npc.RightBottomRear]),
      origin.vectorTo(this.points[Npc.LeftTopRear]),
      origin.vectorTo(this.points[Npc.LeftBottomFront]),
      this.getFraction(),
    );
  }

  /** The matrix whose rows are the x, y and z axes of the view; `undefined` for a frustum without a rear face. */
  getRotation(result?: Matrix3d): Matrix3d | undefined {
    const origin = this.points[Npc.LeftBottomRear];
    const x = origin.vectorTo(this.points[Npc.RightBottomRear], scratchX);
    const y = origin.vectorTo(this.points[Npc.LeftTopRear], scratchY);
    const matrix = Matrix3d.createRigidFromColumns(x, y, AxisOrder.XYZ, result);
    matrix?.transposeInPlace();
    return matrix;
  }

  /** Where the camera is; `undefined` for a parallel projection. */
  getEyePoint(result?: Point3d): Point3d | undefined {
    const fraction = this.getFraction();
    if (Math.abs(fraction - 1) < 1e-8) return undefined;
    const rear = this.points[Npc.LeftBottomRear];
    const toFront = Vector3d.createStartEnd(rear, this.points[Npc.LeftBottomFront], scratchX);
    return rear.plusScaled(toFront, 1 / (1 - fraction), result);
  }

  /**
   * What lies between the four sides. Without planes for a frustum without volume.
   * @param clipFront cut off what is before the front, too
   * @param clipBack cut off what is behind the rear, too
   * @param expandPlaneDistance how far the planes lie outside of their faces
   */
  getRangePlanes(clipFront: boolean, clipBack: boolean, expandPlaneDistance: number): ConvexClipPlaneSet {
    const planes = createFrustumPlanes(packFrustumPlanes(this.points, expandPlaneDistance));
    return ConvexClipPlaneSet.createPlanes(planes.filter((_, i) => i < 4 || (i === 4 ? clipBack : clipFront)));
  }

  /**
   * The convex polygon in which a plane crosses the frustum. The first point is repeated at the end. `undefined` when the
   * plane misses the frustum, or only touches it.
   */
  getIntersectionWithPlane(plane: Plane3dByOriginAndUnitNormal): Point3d[] | undefined {
    const crossings: Point3d[] = [];
    for (const [start, end] of edges) {
      const [a, b] = [this.points[start], this.points[end]];
      const [altitudeA, altitudeB] = [plane.altitude(a), plane.altitude(b)];
      // An edge in the plane ends at corners whose other edges count.
      if (altitudeA === altitudeB || altitudeA * altitudeB > 0) continue;
      const crossing = a.interpolate(altitudeA / (altitudeA - altitudeB), b);
      if (!crossings.some((point) => point.isAlmostEqual(crossing))) crossings.push(crossing);
    }
    if (crossings.length < 3) return undefined;

    const center = Point3d.createZero();
    for (const point of crossings) center.addScaledInPlace(point, 1 / crossings.length);
    const normal = plane.getNormalRef();
    const axis = center.vectorTo(crossings[0]);
    const angles = new Map(crossings.map((point) => [point, axis.signedRadiansTo(center.vectorTo(point), normal)]));
    const polygon = crossings.sort((p, q) => (angles.get(p) ?? 0) - (angles.get(q) ?? 0));
    return [...polygon, polygon[0].clone()];
  }
}

/** Pairs of corners whose numbers differ in one digit. */
const edges = Array.from({ length: 8 }, (_, corner) =>
  [1, 2, 4].filter((digit) => (corner & digit) === 0).map((digit) => [corner, corner | digit] as const),
).flat();

/** Scratch space: each call overwrites these. */
const scratchPoint = Point3d.createZero();
const scratchX = Vector3d.createZero();
const scratchY = Vector3d.createZero();
