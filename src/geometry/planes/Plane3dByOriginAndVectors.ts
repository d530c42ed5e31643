import { Geometry } from "#geometry/foundation/Geometry.ts";
import { Point3d, Vector3d } from "#geometry/foundation/Point3d.ts";
import type { XYAndZ, XYZProps } from "#geometry/foundation/XYZProps.ts";
import { perpendicularFavorXYPlane } from "#geometry/matrices/rigidFrame.ts";
import type { Transform } from "#geometry/matrices/Transform.ts";
import type { Plane3d, PlaneSource } from "./Plane3d.ts";
import { Ray3d } from "./Ray3d.ts";

export interface Plane3dByOriginAndVectorsProps {
  readonly origin?: XYZProps;
  readonly vectorU?: XYZProps;
  readonly vectorV?: XYZProps;
}

/**
 * The points origin + u U + v V. The vectors have any length and direction, so that this also holds a point with two
 * derivatives.
 */
export class Plane3dByOriginAndVectors implements Plane3d {
  origin: Point3d;
  vectorU: Vector3d;
  vectorV: Vector3d;

  private constructor(origin: Point3d, vectorU: Vector3d, vectorV: Vector3d) {
    this.origin = origin;
    this.vectorU = vectorU;
    this.vectorV = vectorV;
  }

  static createXYPlane(result?: Plane3dByOriginAndVectors): Plane3dByOriginAndVectors {
    return Plane3dByOriginAndVectors.createOriginAndVectorsXYZ(0, 0, 0, 1, 0, 0, 0, 1, 0, result);
  }

  /** Adopts the objects without copying. */
  static createCapture(
    origin: Point3d,
    vectorU: Vector3d,
    vectorV: Vector3d,
    result?: Plane3dByOriginAndVectors,
  ): Plane3dByOriginAndVectors {
    if (!result) return new Plane3dByOriginAndVectors(origin, vectorU, vectorV);
    result.origin = origin;
    result.vectorU = vectorU;
    result.vectorV = vectorV;
    return result;
  }

  static createOriginAndVectors(
    origin: XYAndZ,
    vectorU: XYAndZ,
    vectorV: XYAndZ,
    result?: Plane3dByOriginAndVectors,
  ): Plane3dByOriginAndVectors {
    return Plane3dByOriginAndVectors.createOriginAndVectorsXYZ(
      origin.x,
      origin.y,
      origin.z,
      vectorU.x,
      vectorU.y,
      vectorU.z,
      vectorV.x,
      vectorV.y,
      vectorV.z,
      result,
    );
  }

  static createOriginAndVectorsXYZ(
    x0: number,
    y0: number,
    z0: number,
    ux: number,
    uy: number,
    uz: number,
    vx: number,
    vy: number,
    vz: number,
    result?: Plane3dByOriginAndVectors,
  ): Plane3dByOriginAndVectors {
    const plane =
      result ?? new Plane3dByOriginAndVectors(Point3d.createZero(), Vector3d.createZero(), Vector3d.createZero());
    return plane.setOriginAndVectorsXYZ(x0, y0, z0, ux, uy, uz, vx, vy, vz);
  }

  /** A plane of this kind is copied, any other gets two perpendicular unit vectors; `undefined` for a degenerate one. */
  static createFrom(source: PlaneSource, result?: Plane3dByOriginAndVectors): Plane3dByOriginAndVectors | undefined {
    if (source instanceof Plane3dByOriginAndVectors) return source.clone(result);
    const normal = source.getUnitNormal(scratchNormal);
    if (!normal) return undefined;
    const plane = result ?? Plane3dByOriginAndVectors.createXYPlane();
    if (!source.getAnyPointOnPlane(plane.origin)) return undefined;
    perpendicularFavorXYPlane(normal, plane.vectorU).normalizeInPlace();
    normal.unitCrossProduct(plane.vectorU, plane.vectorV);
    return plane;
  }

  /** The origin, x and y axes of a frame, each axis scaled to a length if one is given and it has a direction. */
  static createFromTransformColumnsXYAndLengths(
    transform: Transform,
    xLength?: number,
    yLength?: number,
    result?: Plane3dByOriginAndVectors,
  ): Plane3dByOriginAndVectors {
    const plane = result ?? Plane3dByOriginAndVectors.createXYPlane();
    plane.origin.setFromPoint3d(transform.origin);
    transform.matrix.columnX(plane.vectorU);
    transform.matrix.columnY(plane.vectorV);
    if (xLength !== undefined) plane.vectorU.scaleToLength(xLength, plane.vectorU);
    if (yLength !== undefined) plane.vectorV.scaleToLength(yLength, plane.vectorV);
    return plane;
  }

  /**
   * The point and derivatives that a homogeneous point (x, y, z, w) and its two derivatives represent; the xy plane without
   * a weight.
   */
  static createOriginAndVectorsWeightedArrays(
    originW: ArrayLike<number>,
    vectorUw: ArrayLike<number>,
    vectorVw: ArrayLike<number>,
    result?: Plane3dByOriginAndVectors,
  ): Plane3dByOriginAndVectors {
    const w = originW[3];
    if (Geometry.isSmallMetricDistance(w)) return Plane3dByOriginAndVectors.createXYPlane(result);
    const x = originW[0] / w;
    const y = originW[1] / w;
    const z = originW[2] / w;
    return Plane3dByOriginAndVectors.createOriginAndVectorsXYZ(
      x,
      y,
      z,
      (vectorUw[0] - x * vectorUw[3]) / w,
      (vectorUw[1] - y * vectorUw[3]) / w,
      (vectorUw[2] - z * vectorUw[3]) / w,
      (vectorVw[0] - x * vectorVw[3]) / w,
      (vectorVw[1] - y * vectorVw[3]) / w,
      (vectorVw[2] - z * vectorVw[3]) / w,
      result,
    );
  }

  setOriginAndVectorsXYZ(
    x0: number,
    y0: number,
    z0: number,
    ux: number,
    uy: number,
    uz: number,
    vx: number,
    vy: number,
    vz: number,
  ): Plane3dByOriginAndVectors {
    this.origin.set(x0, y0, z0);
    this.vectorU.set(ux, uy, uz);
    this.vectorV.set(vx, vy, vz);
    return this;
  }

  /** Sets the xy plane when the JSON lacks its origin or its second vector. */
  setFromJSON(json?: Plane3dByOriginAndVectorsProps | null): void {
    if (!json?.origin || !json.vectorV) {
      Plane3dByOriginAndVectors.createXYPlane(this);
      return;
    }
    this.origin.setFromJSON(json.origin);
    this.vectorU.setFromJSON(json.vectorU);
    this.vectorV.setFromJSON(json.vectorV);
  }

  clone(result?: Plane3dByOriginAndVectors): Plane3dByOriginAndVectors {
    return Plane3dByOriginAndVectors.createOriginAndVectors(this.origin, this.vectorU, this.vectorV, result);
  }

  /** The vectors go with the matrix alone. */
  transformInPlace(transform: Transform): void {
    transform.multiplyPoint3d(this.origin, this.origin);
    transform.multiplyVector(this.vectorU, this.vectorU);
    transform.multiplyVector(this.vectorV, this.vectorV);
  }

  /** The origin with the unit normal U x V; `undefined` when the vectors are parallel or zero. */
  unitNormalRay(result?: Ray3d): Ray3d | undefined {
    const normal = this.getUnitNormal(scratchNormal);
    return normal && Ray3d.create(this.origin, normal, result);
  }

  getUnitNormal(result?: Vector3d): Vector3d | undefined {
    return this.vectorU.unitCrossProduct(this.vectorV, result);
  }

  getAnyPointOnPlane(result?: Point3d): Point3d {
    return this.origin.clone(result);
  }

  /** 0 everywhere when the vectors span no plane. */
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
    return this.getUnitNormal(scratchNormal)?.dotProductXYZ(x, y, z) ?? 0;
  }
}

/** Scratch space: each call overwrites it. */
const scratchNormal = Vector3d.createZero();
