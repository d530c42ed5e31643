import { CurveLocationDetail } from "#geometry/curves/CurveLocationDetail.ts";
import type { CurvePrimitive } from "#geometry/curves/CurvePrimitive.ts";
import { Geometry } from "#geometry/foundation/Geometry.ts";
import { Point3d, Vector3d } from "#geometry/foundation/Point3d.ts";
import type { XYAndZ } from "#geometry/foundation/XYZProps.ts";
import type { Ray3d } from "#geometry/planes/Ray3d.ts";
import { CurveRootStrokeHandler } from "./CurveRootStrokeHandler.ts";

export interface TangentOptions {
  /** The direction towards the viewer; the z axis unless given. */
  readonly vectorToEye?: XYAndZ;
  /** How far the space point may be from a tangent that it counts as being on. */
  readonly distanceTol?: number;
}

/** Finds the places on a curve whose tangent line goes through a point in space, as the viewer sees it. */
export class AnnounceTangentStrokeHandler extends CurveRootStrokeHandler {
  private readonly spacePoint: Point3d;
  private readonly announceTangent: (tangent: CurveLocationDetail) => void;
  private readonly _vectorToEye: Vector3d;
  private readonly _distanceTol: number;
  private readonly detail = new CurveLocationDetail();
  private readonly normal = new Vector3d();
  /** The place announced last. */
  private curveMRU: CurvePrimitive | undefined = undefined;
  private fractionMRU = 0;

  /** @param announceTangent gets the same object each time: it copies what it keeps */
  constructor(
    spacePoint: XYAndZ,
    announceTangent: (tangent: CurveLocationDetail) => void,
    options: TangentOptions = {},
  ) {
    super();
    this.spacePoint = new Point3d(spacePoint.x, spacePoint.y, spacePoint.z);
    this.announceTangent = announceTangent;
    const { x, y, z } = options.vectorToEye ?? Vector3d.unitZ();
    this._vectorToEye = new Vector3d(x, y, z);
    this._distanceTol = options.distanceTol ?? Geometry.smallMetricDistance;
  }

  /** The signed distance of the space point from the plane of the tangent and the viewer's direction. */
  protected evaluateRay({ origin, direction }: Ray3d): number | undefined {
    const { spacePoint } = this;
    const normal = this._vectorToEye.crossProduct(direction, this.normal);
    const length = normal.magnitude();
    // The viewer sees a tangent that points at him as a point.
    if (!(length > Geometry.smallFraction * this._vectorToEye.magnitude() * direction.magnitude())) return undefined;
    return normal.dotProductStartEnd(origin, spacePoint) / length;
  }

  /** The space point may be on the curve itself. */
  protected override announceTouch(fraction: number): void {
    if (Math.abs(this.valueAt(fraction)) <= this._distanceTol) this.announceSolutionFraction(fraction);
  }

  /** At a corner, the space point changes the side without being on a tangent. */
  protected override announceSolutionFraction(fraction: number): void {
    const tolerance = Math.max(this._distanceTol, Geometry.smallMetricDistance);
    if (Math.abs(this.valueAt(fraction)) <= tolerance) super.announceSolutionFraction(fraction);
  }

  /** A straight piece is its own tangent: the end that is nearer to the space point is used. */
  announceSegmentInterval(
    curve: CurvePrimitive,
    point0: Point3d,
    point1: Point3d,
    _numStrokes: number,
    fraction0: number,
    fraction1: number,
  ): void {
    const isStartNearer = this.spacePoint.distanceSquared(point0) < this.spacePoint.distanceSquared(point1);
    // The ends may be corners, with a tangent on either side.
    this.startCurvePrimitive(curve);
    if (!(Math.abs(this.valueAt(0.5 * (fraction0 + fraction1))) <= this._distanceTol)) return;
    if (isStartNearer) this.announceCandidate(curve, fraction0, point0);
    else this.announceCandidate(curve, fraction1, point1);
  }

  protected announceCandidate(curve: CurvePrimitive, fraction: number, point: Point3d): void {
    const reported = this._parentCurvePrimitive ?? curve;
    // The end of a stroke is the start of the next.
    if (reported === this.curveMRU && Math.abs(fraction - this.fractionMRU) <= Geometry.smallFloatingPoint) return;
    this.curveMRU = reported;
    this.fractionMRU = fraction;
    this.announceTangent(CurveLocationDetail.createCurveFractionPoint(reported, fraction, point, this.detail));
  }
}
