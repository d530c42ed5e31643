import { Geometry } from "#geometry/foundation/Geometry.ts";
import { Point3d, Vector3d } from "#geometry/foundation/Point3d.ts";
import { Range1d } from "#geometry/foundation/Range1d.ts";
import type { Range3d } from "#geometry/foundation/Range3d.ts";
import type { PerpParallelOptions, XAndY, XYAndZ } from "#geometry/foundation/XYZProps.ts";
import type { Transform } from "#geometry/matrices/Transform.ts";
import type { Plane3d } from "./Plane3d.ts";

/**
 * A line, a point with its tangent, or an axis: the point at fraction t is origin + t direction, for any t. The
 * direction has any length, zero included.
 */
export class Ray3d {
  origin: Point3d;
  direction: Vector3d;
  /** A number that goes with the ray, such as an area or a distance. */
  a: number | undefined;

  private constructor(origin: Point3d, direction: Vector3d, a?: number) {
    this.origin = origin;
    this.direction = direction;
    this.a = a;
  }

  static create(origin: XYAndZ, direction: XYAndZ, result?: Ray3d): Ray3d {
    const ray = Ray3d.orZero(result);
    ray.origin.setFromPoint3d(origin);
    ray.direction.setFromPoint3d(direction);
    return ray;
  }

  /** Adopts the objects without copying. */
  static createCapture(origin: Point3d, direction: Vector3d): Ray3d {
    return new Ray3d(origin, direction);
  }

  static createXYZUVW(
    originX: number,
    originY: number,
    originZ: number,
    directionX: number,
    directionY: number,
    directionZ: number,
    result?: Ray3d,
  ): Ray3d {
    const ray = Ray3d.orZero(result);
    ray.origin.set(originX, originY, originZ);
    ray.direction.set(directionX, directionY, directionZ);
    return ray;
  }

  static createPointVectorNumber(origin: XYAndZ, direction: XYAndZ, a: number, result?: Ray3d): Ray3d {
    const ray = Ray3d.create(origin, direction, result);
    ray.a = a;
    return ray;
  }

  static createStartEnd(start: XYAndZ, end: XYAndZ, result?: Ray3d): Ray3d {
    const ray = Ray3d.orZero(result);
    ray.direction.setStartEnd(start, end);
    ray.origin.setFromPoint3d(start);
    return ray;
  }

  static createZero(result?: Ray3d): Ray3d {
    return Ray3d.createXYZUVW(0, 0, 0, 0, 0, 0, result);
  }

  static createXAxis(): Ray3d {
    return Ray3d.createXYZUVW(0, 0, 0, 1, 0, 0);
  }

  static createZAxis(): Ray3d {
    return Ray3d.createXYZUVW(0, 0, 0, 0, 0, 1);
  }

  private static orZero(result?: Ray3d): Ray3d {
    return result ?? new Ray3d(Point3d.createZero(), Vector3d.createZero());
  }

  /**
   * The point and derivative that a homogeneous point (x, y, z, w) and its derivative represent; `undefined` without a
   * weight.
   */
  static createWeightedDerivative(
    weightedPoint: ArrayLike<number>,
    weightedDerivative: ArrayLike<number>,
    result?: Ray3d,
  ): Ray3d | undefined {
    const w = weightedPoint[3];
    if (Geometry.isSmallMetricDistance(w)) return undefined;
    const x = weightedPoint[0] / w;
    const y = weightedPoint[1] / w;
    const z = weightedPoint[2] / w;
    const dw = weightedDerivative[3];
    return Ray3d.createXYZUVW(
      x,
      y,
      z,
      (weightedDerivative[0] - x * dw) / w,
      (weightedDerivative[1] - y * dw) / w,
      (weightedDerivative[2] - z * dw) / w,
      result,
    );
  }

  /** The point between two points, exact at both ends, with their difference times `tangentScale` as direction. */
  static interpolatePointAndTangent(
    pt1: XYAndZ,
    fraction: number,
    pt2: XYAndZ,
    tangentScale: number,
    result?: Ray3d,
  ): Ray3d {
    const dx = pt2.x - pt1.x;
    const dy = pt2.y - pt1.y;
    const dz = pt2.z - pt1.z;
    const near = fraction <= 0.5 ? pt1 : pt2;
    const step = fraction <= 0.5 ? fraction : fraction - 1;
    return Ray3d.createXYZUVW(
      near.x + step * dx,
      near.y + step * dy,
      near.z + step * dz,
      tangentScale * dx,
      tangentScale * dy,
      tangentScale * dz,
      result,
    );
  }

  /** The member itself. */
  getOriginRef(): Point3d {
    return this.origin;
  }

  /** The member itself. */
  getDirectionRef(): Vector3d {
    return this.direction;
  }

  setFrom(source: Ray3d): void {
    this.origin.setFromPoint3d(source.origin);
    this.direction.setFromPoint3d(source.direction);
  }

  clone(result?: Ray3d): Ray3d {
    const ray = Ray3d.create(this.origin, this.direction, result);
    ray.a = this.a;
    return ray;
  }

  isAlmostEqual(other: Ray3d): boolean {
    return this.origin.isAlmostEqual(other.origin) && this.direction.isAlmostEqual(other.direction);
  }

  /** Whether both rays lie on the same line, whatever their origins and senses. */
  isAlmostEqualPointSet(other: Ray3d, options?: PerpParallelOptions): boolean {
    if (!this.direction.isParallelTo(other.direction, true, false, options)) return false;
    const tolerance = options?.distanceSquaredTol ?? Geometry.smallMetricDistanceSquared;
    // Both ways, so that no single lucky rounding decides.
    return this.distanceSquared(other.origin) <= tolerance && other.distanceSquared(this.origin) <= tolerance;
  }

  fractionToPoint(fraction: number, result?: Point3d): Point3d {
    return this.origin.plusScaled(this.direction, fraction, result);
  }

  /** direction · (point - origin) */
  dotProductToPoint(point: XYAndZ): number {
    return this.dotProductToPointXY(point) + (point.z - this.origin.z) * this.direction.z;
  }

  /** direction · (point - origin), in the xy plane */
  dotProductToPointXY(point: XAndY): number {
    return (point.x - this.origin.x) * this.direction.x + (point.y - this.origin.y) * this.direction.y;
  }

  /** The fraction of the closest point of the line; 0 for a ray without direction. */
  pointToFraction(point: XYAndZ): number {
    return Geometry.safeDivideFraction(this.dotProductToPoint(point), this.direction.magnitudeSquared(), 0);
  }

  /** The closest point of the line. */
  projectPointToRay(point: XYAndZ): Point3d {
    return this.fractionToPoint(this.pointToFraction(point));
  }

  /** The vector from the closest point of the line to the target. */
  perpendicularPartOfVectorToTarget(targetPoint: XYAndZ, result?: Vector3d): Vector3d {
    const { origin, direction } = this;
    const fraction = this.pointToFraction(targetPoint);
    return Vector3d.create(
      targetPoint.x - origin.x - fraction * direction.x,
      targetPoint.y - origin.y - fraction * direction.y,
      targetPoint.z - origin.z - fraction * direction.z,
      result,
    );
  }

  /** Returns the distance from the point to the line, or to the origin of a ray without direction. */
  distance(spacePoint: XYAndZ): number {
    return Math.sqrt(this.distanceSquared(spacePoint));
  }

  /** Measured across the line: the difference of two squares would lose a small distance far from the origin. */
  private distanceSquared(point: XYAndZ): number {
    const { origin, direction } = this;
    const inverse = Geometry.inverseMetricDistanceSquared(direction.magnitudeSquared()) ?? 0;
    const fraction = this.dotProductToPoint(point) * inverse;
    return Geometry.hypotenuseSquaredXYZ(
      point.x - origin.x - fraction * direction.x,
      point.y - origin.y - fraction * direction.y,
      point.z - origin.z - fraction * direction.z,
    );
  }

  /** The fractions within the box, its sides included; null when the line misses it. */
  intersectionWithRange3d(range: Range3d, result?: Range1d): Range1d {
    if (range.isNull) return Range1d.createNull(result);
    const { origin, direction } = this;
    const limit = Geometry.largeCoordinateResult;
    const fractions = Range1d.createXX(-limit, limit, result);
    fractions.clipLinearMapToInterval(origin.x, direction.x, range.low.x, range.high.x);
    fractions.clipLinearMapToInterval(origin.y, direction.y, range.low.y, range.high.y);
    fractions.clipLinearMapToInterval(origin.z, direction.z, range.low.z, range.high.z);
    return fractions;
  }

  /** The fraction at which the line meets the plane, and the point in the result; `undefined` when they are parallel. */
  intersectionWithPlane(plane: Plane3d, result?: Point3d): number | undefined {
    const { x, y, z } = this.direction;
    const fraction = Geometry.conditionalDivideFraction(-plane.altitude(this.origin), plane.velocityXYZ(x, y, z));
    if (fraction !== undefined && result) this.fractionToPoint(fraction, result);
    return fraction;
  }

  /** The direction goes with the matrix alone and keeps the length it gets. */
  transformInPlace(transform: Transform): void {
    transform.multiplyPoint3d(this.origin, this.origin);
    transform.multiplyVector(this.direction, this.direction);
  }

  /** The ray that the transform takes to this one, without `a`; `undefined` when the transform has no inverse. */
  cloneInverseTransformed(transform: Transform, result?: Ray3d): Ray3d | undefined {
    if (!transform.computeCachedInverse(true)) return undefined;
    const ray = Ray3d.orZero(result);
    transform.multiplyInversePoint3d(this.origin, ray.origin);
    transform.matrix.multiplyInverse(this.direction, ray.direction);
    return ray;
  }

  /**
   * Keeps the number in `a` and makes the direction a unit vector. False, with `a` and the direction zero, when either
   * is too small.
   */
  tryNormalizeInPlaceWithAreaWeight(a: number): boolean {
    const tolerance = Geometry.smallMetricDistanceSquared;
    this.a = a;
    if (Math.abs(a) > tolerance && this.direction.tryNormalizeInPlace(tolerance)) return true;
    this.direction.setZero();
    this.a = 0;
    return false;
  }
}
