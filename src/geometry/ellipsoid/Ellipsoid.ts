import { Arc3d } from "#geometry/curves/Arc3d.ts";
import type { Angle } from "#geometry/foundation/Angle.ts";
import { AngleSweep } from "#geometry/foundation/AngleSweep.ts";
import { AxisOrder, Geometry } from "#geometry/foundation/Geometry.ts";
import { Point3d, Vector3d } from "#geometry/foundation/Point3d.ts";
import type { Point4d } from "#geometry/foundation/Point4d.ts";
import type { XYAndZ } from "#geometry/foundation/XYZProps.ts";
import { Matrix3d } from "#geometry/matrices/Matrix3d.ts";
import { Transform } from "#geometry/matrices/Transform.ts";
import { SphereImplicit } from "#geometry/numerics/SphereImplicit.ts";
import type { Plane3dByOriginAndUnitNormal } from "#geometry/planes/Plane3dByOriginAndUnitNormal.ts";
import { Ray3d } from "#geometry/planes/Ray3d.ts";
import { type LongitudeAndLatitude, LongitudeLatitudeNumber } from "./LongitudeLatitudeNumber.ts";
import { nearestUnitVector } from "./nearestUnitVector.ts";

/**
 * An ellipsoid: the image of the unit sphere under an affine transform, whose columns are its half axes.
 *
 * Angles are those of the point on the sphere: longitude θ from the first column towards the second, latitude φ from
 * there towards the third. So the latitude is not that of the surface's normal, which geographic coordinates use;
 * `otherEllipsoidAnglesToThisEllipsoidAngles` without an ellipsoid converts from it, `surfaceNormalToAngles` from any
 * normal.
 */
export class Ellipsoid {
  private readonly transform: Transform;

  private constructor(transform: Transform) {
    this.transform = transform;
  }

  /** Keeps a transform without copying: changing it moves the ellipsoid. Without anything it is the unit sphere. */
  static create(matrixOrTransform?: Transform | Matrix3d): Ellipsoid {
    if (matrixOrTransform instanceof Transform) return new Ellipsoid(matrixOrTransform);
    return new Ellipsoid(Transform.createOriginAndMatrix(undefined, matrixOrTransform));
  }

  /** @param axes the directions of the radii as columns; without them the axes of the coordinates */
  static createCenterMatrixRadii(
    center: XYAndZ,
    axes: Matrix3d | undefined,
    radiusX: number,
    radiusY: number,
    radiusZ: number,
  ): Ellipsoid {
    const matrix = axes?.scaleColumns(radiusX, radiusY, radiusZ) ?? Matrix3d.createScale(radiusX, radiusY, radiusZ);
    return new Ellipsoid(Transform.createOriginAndMatrix(center, matrix));
  }

  /** The member itself. */
  get transformRef(): Transform {
    return this.transform;
  }

  radiansToPoint(thetaRadians: number, phiRadians: number, result?: Point3d): Point3d {
    const { x, y, z } = radiansToUnitVector(thetaRadians, phiRadians, workVector);
    return this.transform.multiplyXYZ(x, y, z, result);
  }

  /** The point with the outward unit normal; `undefined` when the ellipsoid is flat. */
  radiansToUnitNormalRay(thetaRadians: number, phiRadians: number, result?: Ray3d): Ray3d | undefined {
    const unitVector = radiansToUnitVector(thetaRadians, phiRadians, workVector);
    const normal = this.transform.matrix.multiplyInverseTranspose(unitVector, workNormal);
    if (!normal) return undefined;
    // The inverse is tiny for a planet: no tolerance for short vectors here.
    const length = normal.magnitude();
    const ray = Ray3d.createXYZUVW(0, 0, 0, normal.x / length, normal.y / length, normal.z / length, result);
    this.transform.multiplyPoint3d(unitVector, ray.origin);
    return ray;
  }

  /** The point and normal of an ellipsoid, or of the unit sphere when there is none. */
  static radiansToUnitNormalRay(
    ellipsoid: Ellipsoid | undefined,
    thetaRadians: number,
    phiRadians: number,
    result?: Ray3d,
  ): Ray3d | undefined {
    if (ellipsoid) return ellipsoid.radiansToUnitNormalRay(thetaRadians, phiRadians, result);
    const unitVector = radiansToUnitVector(thetaRadians, phiRadians, workVector);
    return Ray3d.create(unitVector, unitVector, result);
  }

  /** The only position with this outward normal, which may have any length. */
  surfaceNormalToAngles(normal: XYAndZ, result?: LongitudeLatitudeNumber): LongitudeLatitudeNumber {
    return vectorToAngles(this.transform.matrix.multiplyTransposeVector(normal, workVector), result);
  }

  /** The position with the normal that the other ellipsoid, or without one the unit sphere, has at the given angles. */
  otherEllipsoidAnglesToThisEllipsoidAngles(
    otherEllipsoid: Ellipsoid | undefined,
    otherAngles: LongitudeAndLatitude,
    result?: LongitudeLatitudeNumber,
  ): LongitudeLatitudeNumber | undefined {
    const { longitudeRadians, latitudeRadians } = otherAngles;
    const ray = Ellipsoid.radiansToUnitNormalRay(otherEllipsoid, longitudeRadians, latitudeRadians, workRay);
    return ray && this.surfaceNormalToAngles(ray.direction, result);
  }

  /** The position closest to a point: one of them when there are more, nothing when a coordinate is not finite. */
  projectPointToSurface(point: XYAndZ, result?: LongitudeLatitudeNumber): LongitudeLatitudeNumber | undefined {
    const { origin, matrix } = this.transform;
    const toPoint = Vector3d.createStartEnd(origin, point, workVector);
    const unitVector = nearestUnitVector(matrix, toPoint, workVector);
    return unitVector && vectorToAngles(unitVector, result);
  }

  /**
   * The outline as seen from an eye, or with weight 0 along a direction. `undefined` when the eye is not outside, or the
   * ellipsoid is flat.
   */
  silhouetteArc(eyePoint: Point4d, result?: Arc3d): Arc3d | undefined {
    const localEye = this.transform.multiplyInversePoint4d(eyePoint);
    if (!localEye) return undefined;
    localEye.w = -localEye.w;
    const plane = localEye.toPlane3dByOriginAndUnitNormal();
    return plane && this.sectionByLocalPlane(plane, result);
  }

  /** The ellipse in a plane; `undefined` when the plane misses or only touches the ellipsoid, or that is flat. */
  createPlaneSection(plane: Plane3dByOriginAndUnitNormal, result?: Arc3d): Arc3d | undefined {
    const localPlane = plane.cloneTransformed(this.transform, true);
    return localPlane && this.sectionByLocalPlane(localPlane, result);
  }

  /** The image of the circle in which a plane cuts the unit sphere. */
  private sectionByLocalPlane(plane: Plane3dByOriginAndUnitNormal, result?: Arc3d): Arc3d | undefined {
    const center = plane.projectPointToPlane(origin);
    const radiusSquared = 1 - center.magnitudeSquared();
    if (!(radiusSquared > 0)) return undefined;
    const radius = Math.sqrt(radiusSquared);
    const frame = Matrix3d.createRigidHeadsUp(plane.getNormalRef(), AxisOrder.ZYX);
    const [vector0, vector90] = [frame.columnX().scale(radius), frame.columnY().scale(radius)];
    return this.imageOfLocalArc(center, vector0, vector90, AngleSweep.create360(), result);
  }

  private imageOfLocalArc(center: XYAndZ, vector0: XYAndZ, vector90: XYAndZ, sweep: AngleSweep, result?: Arc3d): Arc3d {
    const transform = this.transform;
    return Arc3d.create(
      transform.multiplyPoint3d(center),
      transform.multiplyVector(vector0),
      transform.multiplyVector(vector90),
      sweep,
      result,
    );
  }

  /** Part of a meridian; `undefined` for an empty sweep. */
  constantLongitudeArc(longitude: Angle, latitudeSweep: AngleSweep, result?: Arc3d): Arc3d | undefined {
    if (latitudeSweep.isEmpty) return undefined;
    const outwards = Vector3d.create(longitude.cos(), longitude.sin(), 0);
    return this.imageOfLocalArc(origin, outwards, Vector3d.unitZ(), latitudeSweep, result);
  }

  /** Part of a parallel; `undefined` for an empty sweep, and at the poles. */
  constantLatitudeArc(longitudeSweep: AngleSweep, latitude: Angle, result?: Arc3d): Arc3d | undefined {
    if (longitudeSweep.isEmpty || latitude.isAlmostNorthOrSouthPole) return undefined;
    const radius = latitude.cos();
    const center = Point3d.create(0, 0, latitude.sin());
    const [vector0, vector90] = [Vector3d.create(radius, 0, 0), Vector3d.create(0, radius, 0)];
    return this.imageOfLocalArc(center, vector0, vector90, longitudeSweep, result);
  }

  /**
   * The arc from one position to another in the plane that also holds a normal between theirs, at a fraction of the way.
   * `undefined` when the positions are the same or the ellipsoid is flat.
   */
  sectionArcInPlaneOfInterpolatedNormal(
    angleA: LongitudeAndLatitude,
    intermediateNormalFraction: number,
    angleB: LongitudeAndLatitude,
    result?: Arc3d,
  ): Arc3d | undefined {
    const rayA = this.radiansToUnitNormalRay(angleA.longitudeRadians, angleA.latitudeRadians);
    const rayB = this.radiansToUnitNormalRay(angleB.longitudeRadians, angleB.latitudeRadians);
    if (!rayA || !rayB) return undefined;
    const normal = rayA.direction.interpolate(intermediateNormalFraction, rayB.direction);
    return this.createSectionArcPointPointVectorInPlane(angleA, angleB, normal, result);
  }

  /**
   * The shorter arc from one position to another in the plane that also holds a vector. `undefined` when the positions are
   * the same, the vector runs from one to the other, or the ellipsoid is flat.
   */
  createSectionArcPointPointVectorInPlane(
    angleA: LongitudeAndLatitude,
    angleB: LongitudeAndLatitude,
    vectorInPlane: XYAndZ,
    result?: Arc3d,
  ): Arc3d | undefined {
    const a = radiansToUnitVector(angleA.longitudeRadians, angleA.latitudeRadians);
    const b = radiansToUnitVector(angleB.longitudeRadians, angleB.latitudeRadians);
    // Both of length 1, so that it does not count how close the positions are.
    const chord = Vector3d.createStartEnd(a, b).scaleToLength(1);
    const inPlane = this.transform.matrix.multiplyInverse(vectorInPlane)?.scaleToLength(1);
    const normal = chord && inPlane && chord.unitCrossProduct(inPlane);
    if (!normal) return undefined;
    const altitude = normal.dotProduct(a);
    const center = Point3d.create(altitude * normal.x, altitude * normal.y, altitude * normal.z);
    const vector0 = Vector3d.createStartEnd(center, a);
    const toB = Vector3d.createStartEnd(center, b);
    const vector90 = normal.crossProduct(vector0);
    const radians = Math.atan2(toB.dotProduct(vector90), toB.dotProduct(vector0));
    if (radians < 0) vector90.scaleInPlace(-1);
    return this.imageOfLocalArc(
      center,
      vector0,
      vector90,
      AngleSweep.createStartEndRadians(0, Math.abs(radians)),
      result,
    );
  }

  /**
   * Finds the part of the segment from A (fraction 0) to B (1) that is inside, between the fractions f0 and f1, and
   * announces it in the direction from f0 to f1. False when there is none, also when the line only touches.
   */
  announceClippedSegmentIntervals(
    f0: number,
    f1: number,
    pointA: XYAndZ,
    pointB: XYAndZ,
    announce?: (fraction0: number, fraction1: number) => void,
  ): boolean {
    const a = this.transform.multiplyInversePoint3d(pointA, workPointA);
    const b = this.transform.multiplyInversePoint3d(pointB, workPointB);
    if (!a || !b) return false;
    const along = Vector3d.createStartEnd(a, b, workVector);
    const lengthSquared = along.magnitudeSquared();
    // The fraction closest to the center, and how far the surface is from there on both sides.
    const middle = -along.dotProduct(a) / lengthSquared;
    const halfSquared = (1 - a.plusScaled(along, middle, a).magnitudeSquared()) / lengthSquared;
    if (!(halfSquared > 0)) return false;
    const half = Math.sqrt(halfSquared);
    const low = Math.max(middle - half, Math.min(f0, f1));
    const high = Math.min(middle + half, Math.max(f0, f1));
    if (!(low < high)) return false;
    if (f0 < f1) announce?.(low, high);
    else announce?.(high, low);
    return true;
  }
}

function radiansToUnitVector(
  thetaRadians: number,
  phiRadians: number,
  result: Vector3d = Vector3d.createZero(),
): Vector3d {
  SphereImplicit.radiansToUnitSphereXYZ(thetaRadians, phiRadians, result);
  return result;
}

/** The angles of a vector of any length; zeros for a zero one. */
function vectorToAngles(vector: XYAndZ, result?: LongitudeLatitudeNumber): LongitudeLatitudeNumber {
  const { x, y, z } = vector;
  const latitude = Math.atan2(z, Geometry.hypotenuseXY(x, y));
  return LongitudeLatitudeNumber.createRadians(Math.atan2(y, x), latitude, 0, result);
}

const origin: XYAndZ = { x: 0, y: 0, z: 0 };
// Scratch space: each call overwrites these.
const workPointA = Point3d.createZero();
const workPointB = Point3d.createZero();
const workVector = Vector3d.createZero();
const workNormal = Vector3d.createZero();
const workRay = Ray3d.createZero();
