import type { Plane3d } from "#geometry/planes/Plane3d.ts";
import { Plane3dByOriginAndUnitNormal } from "#geometry/planes/Plane3dByOriginAndUnitNormal.ts";
import { Plane3dByOriginAndVectors } from "#geometry/planes/Plane3dByOriginAndVectors.ts";
import { Ray3d } from "#geometry/planes/Ray3d.ts";
import { Geometry } from "./Geometry.ts";
import { Point3d, Vector3d } from "./Point3d.ts";
import type { XAndY, XYAndZ } from "./XYZProps.ts";

/** What `createFromPoint` reads: a missing z is 0, a missing w is 1. */
export type WeightedPointSource = readonly number[] | (XAndY & { readonly z?: number; readonly w?: number });

/**
 * Four numbers x, y, z, w. They represent a homogeneous point (the point xyz / w, or a direction when w is 0), for the plane
 * x X + y Y + z Z + w = 0, or for a quaternion with w as its scalar part.
 */
export class Point4d implements Plane3d {
  /** x, y, z, w */
  readonly xyzw: Float64Array;

  constructor(x: number = 0, y: number = 0, z: number = 0, w: number = 0) {
    this.xyzw = new Float64Array(4);
    this.set(x, y, z, w);
  }

  static create(x: number = 0, y: number = 0, z: number = 0, w: number = 0, result?: Point4d): Point4d {
    return result ? result.set(x, y, z, w) : new Point4d(x, y, z, w);
  }

  static createZero(): Point4d {
    return new Point4d();
  }

  /** The coordinates as they are, not multiplied by the weight. */
  static createFromPointAndWeight(xyz: XYAndZ, w: number): Point4d {
    return new Point4d(xyz.x, xyz.y, xyz.z, w);
  }

  static createFromPoint(point: WeightedPointSource): Point4d {
    if (isNumbers(point)) return new Point4d(point[0] ?? 0, point[1] ?? 0, point[2] ?? 0, point[3] ?? 1);
    return new Point4d(point.x, point.y, point.z ?? 0, point.w ?? 1);
  }

  /** Reads [x, y, z, w]; zeros from anything else. */
  static fromJSON(json?: unknown): Point4d {
    return Geometry.isNumberArray(json, 4) ? new Point4d(json[0], json[1], json[2], json[3]) : new Point4d();
  }

  toJSON(): number[] {
    return [...this.xyzw];
  }

  clone(result?: Point4d): Point4d {
    return Point4d.create(this.x, this.y, this.z, this.w, result);
  }

  set(x: number, y: number, z: number, w: number): this {
    this.xyzw[0] = x;
    this.xyzw[1] = y;
    this.xyzw[2] = z;
    this.xyzw[3] = w;
    return this;
  }

  get x(): number {
    return this.xyzw[0];
  }
  set x(value: number) {
    this.xyzw[0] = value;
  }
  get y(): number {
    return this.xyzw[1];
  }
  set y(value: number) {
    this.xyzw[1] = value;
  }
  get z(): number {
    return this.xyzw[2];
  }
  set z(value: number) {
    this.xyzw[2] = value;
  }
  get w(): number {
    return this.xyzw[3];
  }
  set w(value: number) {
    this.xyzw[3] = value;
  }

  isAlmostEqual(other: Point4d, tolerance?: number): boolean {
    return this.isAlmostEqualXYZW(other.x, other.y, other.z, other.w, tolerance);
  }

  isAlmostEqualXYZW(x: number, y: number, z: number, w: number, tolerance?: number): boolean {
    return (
      Geometry.isSameCoordinate(this.x, x, tolerance) &&
      Geometry.isSameCoordinate(this.y, y, tolerance) &&
      Geometry.isSameCoordinate(this.z, z, tolerance) &&
      Geometry.isSameCoordinate(this.w, w, tolerance)
    );
  }

  dotProduct(other: Point4d): number {
    return this.x * other.x + this.y * other.y + this.z * other.z + this.w * other.w;
  }

  magnitudeXYZW(): number {
    return Math.sqrt(this.dotProduct(this));
  }

  magnitudeSquaredXYZ(): number {
    return this.x * this.x + this.y * this.y + this.z * this.z;
  }

  // As a plane. Altitudes are values of its equation: distances times the length of (x, y, z).

  altitude(point: XYAndZ): number {
    return this.altitudeXYZW(point.x, point.y, point.z, 1);
  }

  altitudeXYZ(x: number, y: number, z: number): number {
    return this.altitudeXYZW(x, y, z, 1);
  }

  altitudeXYZW(x: number, y: number, z: number, w: number): number {
    return this.x * x + this.y * y + this.z * z + this.w * w;
  }

  velocity(vector: XYAndZ): number {
    return this.altitudeXYZW(vector.x, vector.y, vector.z, 0);
  }

  velocityXYZ(x: number, y: number, z: number): number {
    return this.altitudeXYZW(x, y, z, 0);
  }

  getUnitNormal(result?: Vector3d): Vector3d | undefined {
    return this.toPlane3dByOriginAndUnitNormal()?.getUnitNormal(result);
  }

  getAnyPointOnPlane(result?: Point3d): Point3d | undefined {
    return this.toPlane3dByOriginAndUnitNormal()?.getAnyPointOnPlane(result);
  }

  dotVectorsToTargets(targetA: Point4d, targetB: Point4d): number {
    return (
      (targetA.x - this.x) * (targetB.x - this.x) +
      (targetA.y - this.y) * (targetB.y - this.y) +
      (targetA.z - this.z) * (targetB.z - this.z) +
      (targetA.w - this.w) * (targetB.w - this.w)
    );
  }

  /** In the xy plane, between the points that the two represent; `undefined` when either has no weight. */
  realDistanceXY(other: Point4d): number | undefined {
    const squared = this.realDistanceSquaredXY(other);
    return squared === undefined ? undefined : Math.sqrt(squared);
  }

  realDistanceSquaredXY(other: Point4d): number | undefined {
    if (Geometry.isSmallMetricDistance(this.w) || Geometry.isSmallMetricDistance(other.w)) return undefined;
    return Geometry.hypotenuseSquaredXY(other.x / other.w - this.x / this.w, other.y / other.w - this.y / this.w);
  }

  /** The angle between two 4-vectors, from 0 to π; `undefined` when either is zero. */
  radiansToPoint4dXYZW(other: Point4d): number | undefined {
    const lengths = this.magnitudeXYZW() * other.magnitudeXYZW();
    const cosine = Geometry.conditionalDivideFraction(this.dotProduct(other), lengths);
    return cosine === undefined ? undefined : Math.acos(Geometry.clamp(cosine, -1, 1));
  }

  plus(other: Point4d, result?: Point4d): Point4d {
    return Point4d.createAdd2Scaled(this, 1, other, 1, result);
  }

  negate(result?: Point4d): Point4d {
    return Point4d.create(-this.x, -this.y, -this.z, -this.w, result);
  }

  plusScaled(other: Point4d, scale: number, result?: Point4d): Point4d {
    return Point4d.createAdd2Scaled(this, 1, other, scale, result);
  }

  interpolate(fraction: number, other: Point4d, result?: Point4d): Point4d {
    return Point4d.create(
      this.x + fraction * (other.x - this.x),
      this.y + fraction * (other.y - this.y),
      this.z + fraction * (other.z - this.z),
      this.w + fraction * (other.w - this.w),
      result,
    );
  }

  plus2Scaled(vectorA: Point4d, scalarA: number, vectorB: Point4d, scalarB: number, result?: Point4d): Point4d {
    return Point4d.createAdd3Scaled(this, 1, vectorA, scalarA, vectorB, scalarB, result);
  }

  plus3Scaled(
    vectorA: Point4d,
    scalarA: number,
    vectorB: Point4d,
    scalarB: number,
    vectorC: Point4d,
    scalarC: number,
    result?: Point4d,
  ): Point4d {
    return Point4d.create(
      this.x + vectorA.x * scalarA + vectorB.x * scalarB + vectorC.x * scalarC,
      this.y + vectorA.y * scalarA + vectorB.y * scalarB + vectorC.y * scalarC,
      this.z + vectorA.z * scalarA + vectorB.z * scalarB + vectorC.z * scalarC,
      this.w + vectorA.w * scalarA + vectorB.w * scalarB + vectorC.w * scalarC,
      result,
    );
  }

  static createAdd2Scaled(
    vectorA: Point4d,
    scalarA: number,
    vectorB: Point4d,
    scalarB: number,
    result?: Point4d,
  ): Point4d {
    return Point4d.create(
      vectorA.x * scalarA + vectorB.x * scalarB,
      vectorA.y * scalarA + vectorB.y * scalarB,
      vectorA.z * scalarA + vectorB.z * scalarB,
      vectorA.w * scalarA + vectorB.w * scalarB,
      result,
    );
  }

  static createAdd3Scaled(
    vectorA: Point4d,
    scalarA: number,
    vectorB: Point4d,
    scalarB: number,
    vectorC: Point4d,
    scalarC: number,
    result?: Point4d,
  ): Point4d {
    return Point4d.create(
      vectorA.x * scalarA + vectorB.x * scalarB + vectorC.x * scalarC,
      vectorA.y * scalarA + vectorB.y * scalarB + vectorC.y * scalarC,
      vectorA.z * scalarA + vectorB.z * scalarB + vectorC.z * scalarC,
      vectorA.w * scalarA + vectorB.w * scalarB + vectorC.w * scalarC,
      result,
    );
  }

  /** The point that this represents; `undefined` without a weight. */
  realPoint(result?: Point3d): Point3d | undefined {
    return Geometry.correctSmallFraction(this.w) === 0 ? undefined : this.realPointDefault000(result);
  }

  /** The point that this represents; the origin without a weight. */
  realPointDefault000(result?: Point3d): Point3d {
    const factor = reciprocalOfWeight(this.w);
    return Point3d.create(this.x * factor, this.y * factor, this.z * factor, result);
  }

  /** The point that this represents, or without a weight the direction. */
  realPointOrVector(): Point3d | Vector3d {
    return this.realPoint() ?? Vector3d.create(this.x, this.y, this.z);
  }

  /** The point and derivative that a homogeneous point and its derivative represent; all zeros without a weight. */
  static createRealDerivativeRay3dDefault000(
    x: number,
    y: number,
    z: number,
    w: number,
    dx: number,
    dy: number,
    dz: number,
    dw: number,
    result?: Ray3d,
  ): Ray3d {
    const a = reciprocalOfWeight(w);
    const aa = a * a;
    return Ray3d.createXYZUVW(
      x * a,
      y * a,
      z * a,
      (dx * w - dw * x) * aa,
      (dy * w - dw * y) * aa,
      (dz * w - dw * z) * aa,
      result,
    );
  }

  /**
   * The point with first and second derivative (as vectors U and V) that a homogeneous point and its derivatives represent;
   * all zeros without a weight.
   */
  static createRealDerivativePlane3dByOriginAndVectorsDefault000(
    x: number,
    y: number,
    z: number,
    w: number,
    dx: number,
    dy: number,
    dz: number,
    dw: number,
    ddx: number,
    ddy: number,
    ddz: number,
    ddw: number,
    result?: Plane3dByOriginAndVectors,
  ): Plane3dByOriginAndVectors {
    const a = reciprocalOfWeight(w);
    const aa = a * a;
    const fx = x * a;
    const fy = y * a;
    const fz = z * a;
    const ux = (dx * w - dw * x) * aa;
    const uy = (dy * w - dw * y) * aa;
    const uz = (dz * w - dw * z) * aa;
    return Plane3dByOriginAndVectors.createOriginAndVectorsXYZ(
      fx,
      fy,
      fz,
      ux,
      uy,
      uz,
      (ddx - 2 * ux * dw - fx * ddw) * a,
      (ddy - 2 * uy * dw - fy * ddw) * a,
      (ddz - 2 * uz * dw - fz * ddw) * a,
      result,
    );
  }

  /** This plane by its point closest to the origin; `undefined` when the coefficients have no direction. */
  toPlane3dByOriginAndUnitNormal(result?: Plane3dByOriginAndUnitNormal): Plane3dByOriginAndUnitNormal | undefined {
    const { x, y, z } = this;
    const factor = -this.w / this.magnitudeSquaredXYZ();
    return Plane3dByOriginAndUnitNormal.createXYZUVW(x * factor, y * factor, z * factor, x, y, z, result);
  }

  /** The point of this plane closest to (x, y, z), which comes back itself when the plane is degenerate. */
  projectXYZToPlane(x: number, y: number, z: number, result?: Point3d): Point3d {
    const factor =
      Geometry.conditionalDivideCoordinate(
        -this.altitudeXYZ(x, y, z),
        this.magnitudeSquaredXYZ(),
        Geometry.largeFractionResult * Geometry.largeFractionResult,
      ) ?? 0;
    return Point3d.create(x + factor * this.x, y + factor * this.y, z + factor * this.z, result);
  }

  /** The plane through three homogeneous points, or the common point of three planes. */
  static perpendicularPoint4dPlane(pointA: Point4d, pointB: Point4d, pointC: Point4d): Point4d {
    return new Point4d(
      Point4d.determinantIndexed3X3(pointA, pointB, pointC, 1, 2, 3),
      -Point4d.determinantIndexed3X3(pointA, pointB, pointC, 2, 3, 0),
      Point4d.determinantIndexed3X3(pointA, pointB, pointC, 3, 0, 1),
      -Point4d.determinantIndexed3X3(pointA, pointB, pointC, 0, 1, 2),
    );
  }

  /** The determinant of components i, j and k of three points, a row each. */
  static determinantIndexed3X3(
    pointA: Point4d,
    pointB: Point4d,
    pointC: Point4d,
    i: number,
    j: number,
    k: number,
  ): number {
    const a = pointA.xyzw;
    const b = pointB.xyzw;
    const c = pointC.xyzw;
    return Geometry.tripleProduct(a[i], a[j], a[k], b[i], b[j], b[k], c[i], c[j], c[k]);
  }

  /** The vertical plane through two homogeneous points. */
  static createPlanePointPointZ(pointA: Point4d, pointB: Point4d): Point4d {
    return new Point4d(
      pointA.w * pointB.y - pointA.y * pointB.w,
      pointA.x * pointB.w - pointA.w * pointB.x,
      0,
      pointA.y * pointB.x - pointA.x * pointB.y,
    );
  }

  /** Makes this a unit quaternion and returns its length before; a zero one stays. */
  normalizeQuaternion(): number {
    const magnitude = this.magnitudeXYZW();
    if (magnitude > 0) this.set(this.x / magnitude, this.y / magnitude, this.z / magnitude, this.w / magnitude);
    return magnitude;
  }

  /** Part of the shorter way between two unit quaternions. At fractions 0 and 1 it returns the input itself. */
  static interpolateQuaternions(
    quaternion0: Point4d,
    fraction: number,
    quaternion1: Point4d,
    result?: Point4d,
  ): Point4d {
    if (fraction === 0) return quaternion0;
    if (fraction === 1) return quaternion1;
    const dot = quaternion0.dotProduct(quaternion1);
    const sign = dot < 0 ? -1 : 1;
    const cosine = Math.min(Math.abs(dot), 1);
    if (fraction === 0.5 || cosine > 0.9995) {
      const between = Point4d.createAdd2Scaled(quaternion0, 1 - fraction, quaternion1, sign * fraction, result);
      between.normalizeQuaternion();
      return between;
    }
    const across = Point4d.createAdd2Scaled(quaternion1, sign, quaternion0, -cosine);
    across.normalizeQuaternion();
    const radians = fraction * Math.acos(cosine);
    return Point4d.createAdd2Scaled(quaternion0, Math.cos(radians), across, Math.sin(radians), across);
  }
}

function isNumbers(point: WeightedPointSource): point is readonly number[] {
  return Array.isArray(point);
}

/** 0 for a weight that counts as none. */
function reciprocalOfWeight(w: number): number {
  const corrected = Geometry.correctSmallFraction(w);
  return corrected === 0 ? 0 : 1 / corrected;
}
