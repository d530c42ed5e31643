import { GrowableXYZArray } from "#geometry/arrays/GrowableXYZArray.ts";
import type { GrowableXYZArrayCache } from "#geometry/arrays/GrowableXYZArrayCache.ts";
import type { Arc3d } from "#geometry/curves/Arc3d.ts";
import type { AnnounceCurveInterval, AnnounceInterval, Clipper } from "#geometry/curves/Clipper.ts";
import type { CurveLocationDetail } from "#geometry/curves/CurveLocationDetail.ts";
import type { CurvePrimitive } from "#geometry/curves/CurvePrimitive.ts";
import type { Angle } from "#geometry/foundation/Angle.ts";
import { AxisOrder, Geometry } from "#geometry/foundation/Geometry.ts";
import { Point3d, Vector3d } from "#geometry/foundation/Point3d.ts";
import { Point4d } from "#geometry/foundation/Point4d.ts";
import { Range3d } from "#geometry/foundation/Range3d.ts";
import type { XYAndZ, XYZProps } from "#geometry/foundation/XYZProps.ts";
import { Matrix3d } from "#geometry/matrices/Matrix3d.ts";
import type { Matrix4d } from "#geometry/matrices/Matrix4d.ts";
import { Transform } from "#geometry/matrices/Transform.ts";
import { GrowableFloat64Array } from "#geometry/numerics/GrowableFloat64Array.ts";
import { AnalyticRoots } from "#geometry/numerics/roots/AnalyticRoots.ts";
import type { Plane3d } from "#geometry/planes/Plane3d.ts";
import { Plane3dByOriginAndUnitNormal } from "#geometry/planes/Plane3dByOriginAndUnitNormal.ts";
import { IndexedXYZCollectionPolygonOps } from "#geometry/polygons/IndexedXYZCollectionPolygonOps.ts";
import { type ClipPlaneProps, readProperty } from "./ClipProps.ts";
import type { PolygonClipper } from "./PolygonClipper.ts";
import { captureOrDrop } from "./polygonFragments.ts";
import { selectIntervals01 } from "./selectIntervals01.ts";

/** Half of space: the side of a plane to which its normal points. */
export class ClipPlane implements Plane3d, Clipper, PolygonClipper {
  private inwardNormal: Vector3d;
  private distanceFromOrigin = 0;
  private _invisible: boolean;
  private _interior: boolean;

  /**
   * Adopts the normal without copying. It must have length 1.
   * @param distance the normal times any point on the plane
   */
  constructor(normal: Vector3d, distance: number, invisible: boolean = false, interior: boolean = false) {
    this.inwardNormal = normal;
    this.distanceFromOrigin = distance;
    this._invisible = invisible;
    this._interior = interior;
  }

  // Creators

  static createPlane(
    plane: Plane3dByOriginAndUnitNormal,
    invisible: boolean = false,
    interior: boolean = false,
    result?: ClipPlane,
  ): ClipPlane {
    const normal = plane.getNormalRef().clone();
    const distance = normal.dotProduct(plane.getOriginRef());
    if (!result) return new ClipPlane(normal, distance, invisible, interior);
    result.set(normal, distance, invisible, interior);
    return result;
  }

  /**
   * `undefined` for a normal without length.
   * @param distance of the plane from the origin, in metres whatever the length of the normal
   * @param result gets the same values; the plane that is returned is always a new one
   */
  static createNormalAndDistance(
    normal: XYAndZ,
    distance: number,
    invisible: boolean = false,
    interior: boolean = false,
    result?: ClipPlane,
  ): ClipPlane | undefined {
    const unitNormal = Vector3d.createFrom(normal).normalize();
    if (!unitNormal) return undefined;
    result?.set(unitNormal.clone(), distance, invisible, interior);
    return new ClipPlane(unitNormal, distance, invisible, interior);
  }

  /**
   * `undefined` for a normal without length.
   * @param result gets the same values; the plane that is returned is always a new one
   */
  static createNormalAndPoint(
    normal: XYAndZ,
    point: XYAndZ,
    invisible: boolean = false,
    interior: boolean = false,
    result?: ClipPlane,
  ): ClipPlane | undefined {
    const unitNormal = Vector3d.createFrom(normal).normalize();
    if (!unitNormal) return undefined;
    return ClipPlane.createNormalAndDistance(unitNormal, unitNormal.dotProduct(point), invisible, interior, result);
  }

  /** `undefined` for a normal without length. */
  static createNormalAndPointXYZXYZ(
    normalX: number,
    normalY: number,
    normalZ: number,
    originX: number,
    originY: number,
    originZ: number,
    invisible: boolean = false,
    interior: boolean = false,
    result?: ClipPlane,
  ): ClipPlane | undefined {
    const scale = Geometry.conditionalDivideFraction(1, Geometry.hypotenuseXYZ(normalX, normalY, normalZ));
    if (scale === undefined) return undefined;
    const normal = Vector3d.create(normalX * scale, normalY * scale, normalZ * scale, result?.inwardNormal);
    const distance = normal.dotProductXYZ(originX, originY, originZ);
    if (!result) return new ClipPlane(normal, distance, invisible, interior);
    result.set(normal, distance, invisible, interior);
    return result;
  }

  /**
   * A plane through two points, parallel to an up vector. Seen from above, the inside is on the right of the way from the
   * first point to the second. `undefined` when the up vector is parallel to that way.
   * @param tiltAngle turns the plane around the line through the points
   * @param result gets the same values; the plane that is returned is always a new one
   */
  static createEdgeAndUpVector(
    point0: XYAndZ,
    point1: XYAndZ,
    upVector: Vector3d,
    tiltAngle?: Angle,
    result?: ClipPlane,
  ): ClipPlane | undefined {
    const edge = Vector3d.createStartEnd(point0, point1);
    let normal = upVector.unitCrossProduct(edge);
    if (!normal) return undefined;
    if (tiltAngle && !tiltAngle.isAlmostZero) {
      normal = Vector3d.createRotateVectorAroundVector(normal, edge, tiltAngle) ?? normal;
    }
    return ClipPlane.createNormalAndPoint(normal.negate(normal), point0, false, false, result);
  }

  /** `undefined` for a normal without length, and the half of space above z = 0 for what isn't the JSON of a plane. */
  static fromJSON(json?: unknown, result?: ClipPlane): ClipPlane | undefined {
    const normal = readProperty(json, "normal");
    const distance = readProperty(json, "dist");
    if (!normal || typeof distance !== "number" || !Number.isFinite(distance)) {
      return ClipPlane.createNormalAndDistance(Vector3d.unitZ(), 0, false, false, result);
    }
    return ClipPlane.createNormalAndDistance(
      Vector3d.fromJSON(normal as XYZProps),
      distance,
      Boolean(readProperty(json, "invisible")),
      Boolean(readProperty(json, "interior")),
      result,
    );
  }

  toJSON(): ClipPlaneProps {
    return {
      normal: this.inwardNormal.toJSON(),
      dist: this.distanceFromOrigin,
      ...(this._invisible && { invisible: true }),
      ...(this._interior && { interior: true }),
    };
  }

  private set(normal: Vector3d, distance: number, invisible: boolean, interior: boolean): void {
    this.inwardNormal = normal;
    this.distanceFromOrigin = distance;
    this._invisible = invisible;
    this._interior = interior;
  }

  clone(): ClipPlane {
    return new ClipPlane(this.inwardNormal.clone(), this.distanceFromOrigin, this._invisible, this._interior);
  }

  /** The other side of the plane, with the same flags. */
  cloneNegated(): ClipPlane {
    return new ClipPlane(this.inwardNormal.negate(), -this.distanceFromOrigin, this._invisible, this._interior);
  }

  /** Whether both have the same flags and, within tolerances, the same inside. */
  isAlmostEqual(other: ClipPlane): boolean {
    return (
      this._invisible === other._invisible &&
      this._interior === other._interior &&
      Geometry.isSameCoordinate(this.distanceFromOrigin, other.distanceFromOrigin) &&
      this.inwardNormal.isAlmostEqual(other.inwardNormal)
    );
  }

  // Parts

  /** The plane's own normal, of length 1. */
  get inwardNormalRef(): Vector3d {
    return this.inwardNormal;
  }

  normalX(): number {
    return this.inwardNormal.x;
  }

  normalY(): number {
    return this.inwardNormal.y;
  }

  normalZ(): number {
    return this.inwardNormal.z;
  }

  /** The normal times any point on the plane. */
  get distance(): number {
    return this.distanceFromOrigin;
  }

  /** Kept for users of the plane. Clipping takes no notice of it. */
  get invisible(): boolean {
    return this._invisible;
  }

  /** Whether the plane is a seam inside a larger clipper. Cut meshes get no faces there. */
  get interior(): boolean {
    return this._interior;
  }

  getUnitNormal(result?: Vector3d): Vector3d | undefined {
    return this.inwardNormal.normalize(result);
  }

  /** The one closest to the origin. */
  getAnyPointOnPlane(result?: Point3d): Point3d {
    return Point3d.createScale(this.inwardNormal, this.distanceFromOrigin, result);
  }

  getPlane3d(): Plane3dByOriginAndUnitNormal {
    return (
      Plane3dByOriginAndUnitNormal.create(this.getAnyPointOnPlane(), this.inwardNormal) ??
      Plane3dByOriginAndUnitNormal.createXYPlane()
    );
  }

  /** The altitude of a homogeneous point is its product with this one. */
  getPlane4d(): Point4d {
    const { x, y, z } = this.inwardNormal;
    return Point4d.create(x, y, z, -this.distanceFromOrigin);
  }

  /** The reverse of `getPlane4d`. The plane may have any scale. */
  setPlane4d(plane: Point4d): void {
    const length = Geometry.hypotenuseXYZ(plane.x, plane.y, plane.z);
    const scale = length === 0 ? 1 : 1 / length;
    this.inwardNormal.set(scale * plane.x, scale * plane.y, scale * plane.z);
    this.distanceFromOrigin = -scale * plane.w;
  }

  /** Axes whose z is the inward normal, around the plane's point closest to the origin. */
  getFrame(): Transform {
    const matrix = Matrix3d.createRigidHeadsUp(this.inwardNormal, AxisOrder.ZXY);
    return Transform.createRefs(this.getAnyPointOnPlane(), matrix);
  }

  // Points

  altitude(point: XYAndZ): number {
    return this.altitudeXYZ(point.x, point.y, point.z);
  }

  altitudeXYZ(x: number, y: number, z: number): number {
    const normal = this.inwardNormal;
    return normal.x * x + normal.y * y + normal.z * z - this.distanceFromOrigin;
  }

  altitudeXYZW(x: number, y: number, z: number, w: number): number {
    const normal = this.inwardNormal;
    return normal.x * x + normal.y * y + normal.z * z - w * this.distanceFromOrigin;
  }

  velocity(vector: XYAndZ): number {
    return this.velocityXYZ(vector.x, vector.y, vector.z);
  }

  velocityXYZ(x: number, y: number, z: number): number {
    const normal = this.inwardNormal;
    return normal.x * x + normal.y * y + normal.z * z;
  }

  isPointOn(point: XYAndZ, tolerance: number = Geometry.smallMetricDistance): boolean {
    return Math.abs(this.altitude(point)) <= tolerance;
  }

  isPointOnOrInside(point: XYAndZ, tolerance: number = Geometry.smallMetricDistance): boolean {
    return this.altitude(point) >= -tolerance;
  }

  // Curves

  announceClippedSegmentIntervals(
    fraction0: number,
    fraction1: number,
    pointA: Point3d,
    pointB: Point3d,
    announce?: AnnounceInterval,
  ): boolean {
    if (fraction1 < fraction0) return false;
    let start = fraction0;
    let end = fraction1;
    const altitudeA = this.altitude(pointA);
    const climb = this.altitude(pointB) - altitudeA;
    const crossing = Geometry.conditionalDivideFraction(-altitudeA, climb);
    if (crossing === undefined) {
      if (altitudeA < 0) return false;
    } else if (climb < 0) {
      end = Math.min(end, crossing);
    } else {
      start = Math.max(start, crossing);
    }
    if (end < start) return false;
    announce?.(start, end);
    return true;
  }

  /** Appends the angles at which the full ellipse of an arc crosses the plane. */
  appendIntersectionRadians(arc: Arc3d, intersectionRadians: GrowableFloat64Array): void {
    const { center, vector0, vector90 } = arc.toVectors();
    AnalyticRoots.appendImplicitLineUnitCircleIntersections(
      this.altitude(center),
      this.velocity(vector0),
      this.velocity(vector90),
      undefined,
      undefined,
      intersectionRadians,
    );
  }

  announceClippedArcIntervals(arc: Arc3d, announce?: AnnounceCurveInterval): boolean {
    return selectIntervals01(arc, findArcCrossings(arc, [this]), this, announce);
  }

  announceClippedCurveIntervals(curve: CurvePrimitive, announce?: AnnounceCurveInterval): boolean {
    return selectIntervals01(curve, findCurveCrossings(curve, [this]), this, announce);
  }

  // Polygons

  /** Reduces a convex polygon to its part on one side, and to nothing if that has no area. */
  clipConvexPolygonInPlace(
    xyz: GrowableXYZArray,
    work: GrowableXYZArray,
    inside: boolean = true,
    tolerance: number = Geometry.smallMetricDistance,
  ): void {
    IndexedXYZCollectionPolygonOps.clipConvexPolygonInPlace(this, xyz, work, inside, tolerance);
  }

  appendPolygonClip(
    xyz: GrowableXYZArray,
    insideFragments: GrowableXYZArray[],
    outsideFragments: GrowableXYZArray[],
    arrayCache: GrowableXYZArrayCache,
  ): void {
    const inside = arrayCache.grabFromCache();
    const outside = arrayCache.grabFromCache();
    IndexedXYZCollectionPolygonOps.splitConvexPolygonInsideOutsidePlane(this, xyz, inside, outside);
    captureOrDrop(inside, 3, insideFragments, arrayCache);
    captureOrDrop(outside, 3, outsideFragments, arrayCache);
  }

  /**
   * The convex polygon in which the plane cuts a box, counterclockwise as the inside sees it; `undefined` when it misses
   * the box.
   * @param addClosurePoint repeat the first point at the end
   */
  intersectRange(range: Range3d, addClosurePoint: boolean = false): GrowableXYZArray | undefined {
    if (range.isNull) return undefined;
    const frame = this.getFrame();
    const corners = range.corners();
    frame.multiplyInversePoint3dArrayInPlace(corners);
    const { low, high } = Range3d.createArray(corners);
    if (low.z * high.z > 0) return undefined;
    const polygon = new GrowableXYZArray(8);
    polygon.pushXYZ(low.x, low.y, 0);
    polygon.pushXYZ(high.x, low.y, 0);
    polygon.pushXYZ(high.x, high.y, 0);
    polygon.pushXYZ(low.x, high.y, 0);
    polygon.multiplyTransformInPlace(frame);
    IndexedXYZCollectionPolygonOps.intersectRangeConvexPolygonInPlace(range, polygon);
    if (polygon.length === 0) return undefined;
    if (addClosurePoint) polygon.pushWrap(1);
    return polygon;
  }

  // Movement

  /** Moves the plane with space. False, with nothing changed, for a singular transform. */
  transformInPlace(transform: Transform): boolean {
    const normal = transform.matrix.multiplyInverseTranspose(this.inwardNormal)?.normalize();
    if (!normal) return false;
    this.distanceFromOrigin = normal.dotProduct(transform.multiplyPoint3d(this.getAnyPointOnPlane()));
    this.inwardNormal = normal;
    return true;
  }

  /**
   * Multiplies the homogeneous form of the plane. As the defaults are, the plane moves with points that the matrix moves.
   * False, with nothing changed, for a matrix that has no inverse but needs one.
   */
  multiplyPlaneByMatrix4d(matrix: Matrix4d, invert: boolean = true, transpose: boolean = true): boolean {
    const factor = invert ? matrix.createInverse() : matrix;
    if (!factor) return false;
    const plane = this.getPlane4d();
    this.setPlane4d(transpose ? factor.multiplyTransposePoint4d(plane) : factor.multiplyPoint4d(plane));
    return true;
  }
}

/** The fractions at which an arc crosses planes. Those above 1 are beyond its ends. */
export function findArcCrossings(arc: Arc3d, planes: Iterable<ClipPlane>): GrowableFloat64Array {
  const fractions = new GrowableFloat64Array();
  for (const plane of planes) plane.appendIntersectionRadians(arc, fractions);
  arc.sweep.radiansArrayToPositivePeriodicFractions(fractions);
  return fractions;
}

/** The fractions at which a curve crosses planes. */
export function findCurveCrossings(curve: CurvePrimitive, planes: Iterable<ClipPlane>): GrowableFloat64Array {
  const crossings: CurveLocationDetail[] = [];
  for (const plane of planes) curve.appendPlaneIntersectionPoints(plane, crossings);
  const fractions = new GrowableFloat64Array();
  for (const { fraction } of crossings) fractions.push(fraction);
  return fractions;
}
