/*
 * Ties a model's spatial coordinates to the earth by one transform, which is settled while the
 * object is built. A record may bring that transform; otherwise it is worked out from the origin
 * and either the two axis vectors or the orientation angles. Both factory methods shape a record
 * and hand it to the constructor, so they pass through the same choice. The getters, the
 * comparison and the written record then read the finished transform.
 */
import type { Angle } from "#geometry/foundation/Angle.ts";
import { Point3d, Vector3d } from "#geometry/foundation/Point3d.ts";
import { smallMetricDistance } from "#geometry/foundation/tolerances.ts";
import type { XYAndZ } from "#geometry/foundation/XYZProps.ts";
import { Matrix3d } from "#geometry/matrices/Matrix3d.ts";
import { Transform } from "#geometry/matrices/Transform.ts";
import { YawPitchRollAngles } from "#geometry/matrices/YawPitchRollAngles.ts";
import { Cartographic } from "./Cartographic.ts";
import type { EcefLocationProps } from "./EcefLocationProps.ts";

/** Where a model lies on the earth. ECEF points are in metres from the earth's centre; see `Cartographic`. */
export class EcefLocation {
  /** The model's spatial origin. */
  readonly origin: Point3d;
  readonly orientation: YawPitchRollAngles;
  readonly cartographicOrigin?: Cartographic;
  /** The directions of the model's axes, for models whose axes are not quite as long as on the earth. */
  readonly xVector?: Vector3d;
  /**
   * Counts for the computed transform only together with `xVector`; with one of them alone the
   * orientation decides.
   */
  readonly yVector?: Vector3d;
  private readonly transform: Transform;

  constructor(props: EcefLocationProps) {
    this.origin = Point3d.fromJSON(props.origin);
    this.orientation = YawPitchRollAngles.fromJSON(props.orientation);
    if (props.cartographicOrigin) this.cartographicOrigin = Cartographic.fromRadians(props.cartographicOrigin);
    if (props.xVector) this.xVector = Vector3d.fromJSON(props.xVector);
    if (props.yVector) this.yVector = Vector3d.fromJSON(props.yVector);
    // This comes last because `computeTransform` reads the origin, orientation and vectors set
    // above. A transform in the record wins over all of them.
    this.transform = props.transform ? Transform.fromJSON(props.transform) : this.computeTransform();
  }

  static createFromTransform(transform: Transform): EcefLocation {
    const angles = new YawPitchRollAngles();
    // The scratch angles go into the call and also stand in when it returns undefined, so there is
    // an orientation either way. The full matrix is kept by the transform passed below.
    const orientation = YawPitchRollAngles.createFromMatrix3d(transform.matrix, angles) ?? angles;
    return new EcefLocation({
      origin: transform.origin.toJSON(),
      orientation: orientation.toJSON(),
      transform: transform.toJSON(),
    });
  }

  /** Puts a point of the model at a place on the earth. `angle` is how far north is turned clockwise from the y axis. */
  static createFromCartographicOrigin(origin: Cartographic, point?: XYAndZ, angle?: Angle): EcefLocation {
    const [sinLongitude, cosLongitude] = [Math.sin(origin.longitude), Math.cos(origin.longitude)];
    const [sinLatitude, cosLatitude] = [Math.sin(origin.latitude), Math.cos(origin.latitude)];
    // Unit vectors along the local ground and away from it, in ECEF. At longitude 0 and latitude 0
    // they are east (0, 1, 0), north (0, 0, 1) and up (1, 0, 0).
    const east = Vector3d.create(-sinLongitude, cosLongitude, 0);
    const north = Vector3d.create(-sinLatitude * cosLongitude, -sinLatitude * sinLongitude, cosLatitude);
    const up = Vector3d.create(cosLatitude * cosLongitude, cosLatitude * sinLongitude, sinLatitude);
    const [c, s] = [angle?.cos() ?? 1, angle?.sin() ?? 0];
    // With an angle of 90°, c is 0 and s is 1: x points north and y points west, which leaves
    // north a quarter turn clockwise from y.
    const xAxis = Vector3d.createAdd2Scaled(east, c, north, s);
    const yAxis = Vector3d.createAdd2Scaled(east, -s, north, c);
    const matrix = Matrix3d.createColumns(xAxis, yAxis, up);
    const ecef = origin.toEcef();
    // Solves origin + matrix × point = ecef for the origin, so that `point`, not the model's zero,
    // lands on the given place.
    const corner = point ? ecef.minus(matrix.multiplyXYZ(point.x, point.y, point.z)) : ecef;
    const angles = YawPitchRollAngles.createFromMatrix3d(matrix) ?? new YawPitchRollAngles();
    return new EcefLocation({
      origin: corner.toJSON(),
      orientation: angles.toJSON(),
      cartographicOrigin: origin.toJSON(),
    });
  }

  /** Whether the record named a place: none is at the earth's centre, or infinitely far. */
  get isValid(): boolean {
    const distance = this.origin.magnitude();
    return Number.isFinite(distance) && distance > smallMetricDistance && this.transform.computeCachedInverse();
  }

  /** Returns the transform from the model's spatial coordinates to ECEF. */
  getTransform(): Transform {
    return this.transform;
  }

  /** The earth's centre in the model's coordinates. */
  get earthCenter(): Point3d {
    return this.transform.multiplyInversePoint3d(Point3d.createZero()) ?? Point3d.createZero();
  }

  isAlmostEqual(other: EcefLocation): boolean {
    if (!this.origin.isAlmostEqual(other.origin) || !this.orientation.isAlmostEqual(other.orientation)) return false;
    if (!isSameVector(this.xVector, other.xVector) || !isSameVector(this.yVector, other.yVector)) return false;
    if (!this.getTransform().isAlmostEqual(other.getTransform())) return false;
    const { cartographicOrigin } = this;
    if (!cartographicOrigin || !other.cartographicOrigin) return cartographicOrigin === other.cartographicOrigin;
    return cartographicOrigin.equalsEpsilon(other.cartographicOrigin, smallMetricDistance);
  }

  /**
   * Writes the transform even when it was computed, so a reader takes it as it is instead of
   * deriving it again.
   */
  toJSON(): EcefLocationProps {
    return {
      origin: this.origin.toJSON(),
      orientation: this.orientation.toJSON(),
      transform: this.getTransform().toJSON(),
      ...(this.cartographicOrigin && { cartographicOrigin: this.cartographicOrigin.toJSON() }),
      ...(this.xVector && { xVector: this.xVector.toJSON() }),
      ...(this.yVector && { yVector: this.yVector.toJSON() }),
    };
  }

  private computeTransform(): Transform {
    const { origin, xVector, yVector } = this;
    // `up` has length 1 while the x and y columns keep the lengths of their vectors. A missing
    // vector, or a cross product that gives no result, leads to the orientation.
    const up = xVector && yVector && xVector.unitCrossProduct(yVector);
    const matrix = up ? Matrix3d.createColumns(xVector, yVector, up) : this.orientation.toMatrix3d();
    return Transform.createOriginAndMatrix(origin, matrix);
  }
}

function isSameVector(a: Vector3d | undefined, b: Vector3d | undefined): boolean {
  return a && b ? a.isAlmostEqual(b) : a === b;
}
