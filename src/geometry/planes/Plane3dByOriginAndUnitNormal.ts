import type { Angle } from "#geometry/foundation/Angle.ts";
import { Geometry } from "#geometry/foundation/Geometry.ts";
import { Point3d, Vector3d } from "#geometry/foundation/Point3d.ts";
import type { XYAndZ } from "#geometry/foundation/XYZProps.ts";
import type { Transform } from "#geometry/matrices/Transform.ts";
import type { Plane3d, PlaneSource } from "./Plane3d.ts";

/** A plane by one of its points and its unit normal. */
export class Plane3dByOriginAndUnitNormal implements Plane3d {
  private readonly origin: Point3d;
  private readonly normal: Vector3d;

  private constructor(origin: Point3d, normal: Vector3d) {
    this.origin = origin;
    this.normal = normal;
  }

  /** The normal may have any length but zero. */
  static create(
    origin: XYAndZ,
    normal: XYAndZ,
    result?: Plane3dByOriginAndUnitNormal,
  ): Plane3dByOriginAndUnitNormal | undefined {
    const { x, y, z } = origin;
    return Plane3dByOriginAndUnitNormal.createXYZUVW(x, y, z, normal.x, normal.y, normal.z, result);
  }

  /** Like `create`, from the coordinates of the origin and the components of the normal. */
  static createXYZUVW(
    ax: number,
    ay: number,
    az: number,
    ux: number,
    uy: number,
    uz: number,
    result?: Plane3dByOriginAndUnitNormal,
  ): Plane3dByOriginAndUnitNormal | undefined {
    const length = Geometry.hypotenuseXYZ(ux, uy, uz);
    if (!(length > Geometry.smallFraction)) return undefined;
    const plane = result ?? Plane3dByOriginAndUnitNormal.createXYPlane();
    plane.origin.set(ax, ay, az);
    plane.normal.set(ux / length, uy / length, uz / length);
    return plane;
  }

  /** The vertical plane through (x, y, 0) whose normal has this angle from the x axis. */
  static createXYAngle(
    x: number,
    y: number,
    normalAngleFromX: Angle,
    result?: Plane3dByOriginAndUnitNormal,
  ): Plane3dByOriginAndUnitNormal {
    const plane = result ?? Plane3dByOriginAndUnitNormal.createXYPlane();
    plane.origin.set(x, y, 0);
    plane.normal.set(normalAngleFromX.cos(), normalAngleFromX.sin(), 0);
    return plane;
  }

  static createXYPlane(): Plane3dByOriginAndUnitNormal {
    return new Plane3dByOriginAndUnitNormal(Point3d.createZero(), Vector3d.unitZ());
  }

  /** The same plane in this form; `undefined` for a degenerate one. */
  static createFrom(
    source: PlaneSource,
    result?: Plane3dByOriginAndUnitNormal,
  ): Plane3dByOriginAndUnitNormal | undefined {
    if (source instanceof Plane3dByOriginAndUnitNormal) return source.clone(result);
    const normal = source.getUnitNormal(scratchNormal);
    if (!normal) return undefined;
    const plane = result ?? Plane3dByOriginAndUnitNormal.createXYPlane();
    if (!source.getAnyPointOnPlane(plane.origin)) return undefined;
    plane.normal.setFromPoint3d(normal);
    return plane;
  }

  clone(result?: Plane3dByOriginAndUnitNormal): Plane3dByOriginAndUnitNormal {
    const plane = result ?? Plane3dByOriginAndUnitNormal.createXYPlane();
    plane.set(this.origin, this.normal);
    return plane;
  }

  /** Copies both. The caller sees to it that the normal is a unit vector. */
  set(origin: XYAndZ, normal: XYAndZ): void {
    this.origin.setFromPoint3d(origin);
    this.normal.setFromPoint3d(normal);
  }

  /** The member itself. */
  getOriginRef(): Point3d {
    return this.origin;
  }

  /** The member itself. */
  getNormalRef(): Vector3d {
    return this.normal;
  }

  getUnitNormal(result?: Vector3d): Vector3d {
    return this.normal.clone(result);
  }

  getAnyPointOnPlane(result?: Point3d): Point3d {
    return this.origin.clone(result);
  }

  /** The plane moved by the transform or its inverse; `undefined` when the transform flattens space. */
  cloneTransformed(transform: Transform, inverse: boolean = false): Plane3dByOriginAndUnitNormal | undefined {
    if (!transform.computeCachedInverse(true)) return undefined;
    const plane = this.clone();
    // Normals go with the inverse transpose: only so they stay perpendicular under scales and skews.
    if (inverse) {
      transform.multiplyInversePoint3d(plane.origin, plane.origin);
      transform.matrix.multiplyTransposeVector(plane.normal, plane.normal);
    } else {
      transform.multiplyPoint3d(plane.origin, plane.origin);
      transform.matrix.multiplyInverseTranspose(plane.normal, plane.normal);
    }
    return plane.normal.normalizeInPlace() ? plane : undefined;
  }

  altitude(point: XYAndZ): number {
    return this.altitudeXYZ(point.x, point.y, point.z);
  }

  altitudeXYZ(x: number, y: number, z: number): number {
    return this.velocityXYZ(x - this.origin.x, y - this.origin.y, z - this.origin.z);
  }

  altitudeXYZW(x: number, y: number, z: number, w: number): number {
    return this.velocityXYZ(x - w * this.origin.x, y - w * this.origin.y, z - w * this.origin.z);
  }

  velocity(vector: XYAndZ): number {
    return this.velocityXYZ(vector.x, vector.y, vector.z);
  }

  velocityXYZ(x: number, y: number, z: number): number {
    return x * this.normal.x + y * this.normal.y + z * this.normal.z;
  }

  /** The closest point of the plane. */
  projectPointToPlane(point: XYAndZ, result?: Point3d): Point3d {
    const { x, y, z } = this.normal;
    const altitude = this.altitude(point);
    return Point3d.create(point.x - altitude * x, point.y - altitude * y, point.z - altitude * z, result);
  }

  isPointInPlane(point: XYAndZ): boolean {
    return Geometry.isSmallMetricDistance(this.altitude(point));
  }
}

/** Scratch space: each call overwrites it. */
const scratchNormal = Vector3d.createZero();
