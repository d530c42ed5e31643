import { Angle } from "#geometry/foundation/Angle.ts";
import { AngleSweep } from "#geometry/foundation/AngleSweep.ts";
import { Geometry } from "#geometry/foundation/Geometry.ts";
import { Point3d, Vector3d } from "#geometry/foundation/Point3d.ts";
import type { AngleSweepProps, XYAndZ, XYZProps } from "#geometry/foundation/XYZProps.ts";
import { Matrix3d } from "#geometry/matrices/Matrix3d.ts";
import type { Transform } from "#geometry/matrices/Transform.ts";
import { SineCosinePolynomial } from "#geometry/numerics/roots/SineCosinePolynomial.ts";
import { TrigPolynomial } from "#geometry/numerics/roots/TrigPolynomial.ts";
import type { Plane3d } from "#geometry/planes/Plane3d.ts";
import type { Plane3dByOriginAndUnitNormal } from "#geometry/planes/Plane3dByOriginAndUnitNormal.ts";
import { Arc3dBase, isCircle } from "./Arc3dBase.ts";
import type { AnnounceCurveInterval, Clipper } from "./Clipper.ts";
import { CurveExtendMode, CurveExtendOptions, type VariantCurveExtendParameter } from "./CurveExtendOptions.ts";
import { CurveIntervalRole, CurveLocationDetail } from "./CurveLocationDetail.ts";
import type { CurvePrimitive } from "./CurvePrimitive.ts";
import type { CurveChain } from "./chains/CurveChain.ts";
import { Path } from "./chains/Path.ts";
import { EllipticalArcApproximationContext } from "./EllipticalArcApproximationContext.ts";
import { EllipticalArcApproximationOptions } from "./EllipticalArcApproximationOptions.ts";
import type { GeometryHandler } from "./GeometryHandler.ts";
import type { GeometryQuery } from "./GeometryQuery.ts";
import { LineString3d } from "./LineString3d.ts";
import { OffsetOptions } from "./OffsetOptions.ts";
import { CurveOffsetXYHandler } from "./queries/CurveOffsetXYHandler.ts";
import { StrokeOptions } from "./strokes/StrokeOptions.ts";

export interface Arc3dProps {
  readonly center: XYZProps;
  readonly vector0: XYZProps;
  readonly vector90: XYZProps;
  readonly sweep: AngleSweepProps;
}

/**
 * An arc of a circle or an ellipse: the points center + cos θ vector0 + sin θ vector90, with θ going through a sweep of
 * at most a full turn. The vectors have any lengths and any angle between them, so that an arc stays one under every
 * transform. Beyond the ends the arc goes on round its ellipse.
 */
export class Arc3d extends Arc3dBase {
  get curvePrimitiveType(): "arc" {
    return "arc";
  }

  // Making arcs

  /** Adopts the objects without copying. The matrix has the unit normal of its first two columns as its third. */
  static createRefs(center: Point3d, matrix: Matrix3d, sweep: AngleSweep): Arc3d {
    return new Arc3d(center, matrix, sweep);
  }

  /** @param sweep a counterclockwise full turn unless given */
  static create(
    center: XYAndZ | undefined,
    vector0: XYAndZ,
    vector90: XYAndZ,
    sweep?: AngleSweep,
    result?: Arc3d,
  ): Arc3d {
    const arc = result ?? new Arc3d(new Point3d(), Matrix3d.createIdentity(), AngleSweep.create360());
    arc._center.set(center?.x, center?.y, center?.z);
    arc.setVector0Vector90(vector0, vector90);
    arc.setSweep(sweep);
    return arc;
  }

  /** A full circle in a horizontal plane. */
  static createXY(center: XYAndZ, radius: number): Arc3d {
    return Arc3d.create(center, Vector3d.create(radius, 0, 0), Vector3d.create(0, radius, 0));
  }

  /** The circle of radius 1 round the origin in the xy plane. */
  static createUnitCircle(result?: Arc3d): Arc3d {
    return (result ?? new Arc3d(new Point3d(), Matrix3d.createIdentity(), AngleSweep.create360())).set();
  }

  /** A full circle. It starts at the height of its center. */
  static createCenterNormalRadius(center: XYAndZ, normal: XYAndZ, radius: number): Arc3d {
    const matrix = Matrix3d.createRigidHeadsUp(normal);
    matrix.scaleColumnsInPlace(radius, radius, 1);
    return new Arc3d(Point3d.createFrom(center), matrix, AngleSweep.create360());
  }

  /** The circular arc through three points, in this order; a line string when they are on a line. */
  static createCircularStartMiddleEnd(
    pointA: XYAndZ,
    pointB: XYAndZ,
    pointC: XYAndZ,
    result?: Arc3d,
  ): Arc3d | LineString3d {
    const toB = Vector3d.createStartEnd(pointA, pointB);
    const toC = Vector3d.createStartEnd(pointA, pointC);
    const normal = toB.crossProduct(toC);
    const area = normal.magnitude();
    if (!(area > Geometry.smallFraction * toB.magnitude() * toC.magnitude())) {
      return LineString3d.createPoints([pointA, pointB, pointC]);
    }
    normal.scaleInPlace(1 / area);
    // From the center, where the perpendicular bisectors of AB and AC meet, to A
    const vector0 = Vector3d.createAdd2Scaled(
      normal.crossProduct(toB),
      -toC.magnitudeSquared() / (2 * area),
      normal.crossProduct(toC),
      toB.magnitudeSquared() / (2 * area),
    );
    const center = Point3d.createAdd2Scaled(pointA, 1, vector0, -1);
    const vector90 = normal.crossProduct(vector0);
    const endVector = Vector3d.createStartEnd(center, pointC);
    const radians = Math.atan2(endVector.dotProduct(vector90), endVector.dotProduct(vector0));
    const sweep = AngleSweep.createStartEndRadians(0, Angle.adjustRadians0To2Pi(radians));
    return Arc3d.create(center, vector0, vector90, sweep, result);
  }

  /**
   * The circular arc that leaves a point in a direction. `undefined` when the direction is zero or vertical.
   * @param radius positive to turn left as seen from the tip of the up vector, negative to turn right
   * @param sweep an angle means from the start point to there
   */
  static createCircularStartTangentRadius(
    start: XYAndZ,
    tangentAtStart: Vector3d,
    radius: number,
    upVector: Vector3d = Vector3d.unitZ(),
    sweep?: AngleSweep | Angle,
  ): Arc3d | undefined {
    const toCenter = upVector.unitCrossProduct(tangentAtStart);
    const vector90 = tangentAtStart.scaleToLength(Math.abs(radius));
    if (!toCenter || !vector90) return undefined;
    toCenter.scaleInPlace(radius);
    const center = Point3d.createAdd2Scaled(start, 1, toCenter, 1);
    return Arc3d.create(center, toCenter.negate(), vector90, AngleSweep.create(sweep));
  }

  /** The arc whose vectors are the first two columns of the matrix, scaled. */
  static createScaledXYColumns(
    center: XYAndZ | undefined,
    matrix: Matrix3d,
    r0: number,
    r90: number,
    sweep?: AngleSweep,
  ): Arc3d {
    const vector0 = matrix.columnX();
    const vector90 = matrix.columnY();
    vector0.scaleInPlace(r0);
    vector90.scaleInPlace(r90);
    return Arc3d.create(center, vector0, vector90, sweep);
  }

  static fromJSON(json?: Partial<Arc3dProps>): Arc3d {
    const arc = Arc3d.createUnitCircle();
    arc.setFromJSON(json);
    return arc;
  }

  /** Copies all three. What is absent becomes the origin, the identity and a full turn. */
  set(center?: XYAndZ, matrix?: Matrix3d, sweep?: AngleSweep): Arc3d {
    this._center.set(center?.x, center?.y, center?.z);
    this._matrix.setFrom(matrix);
    this.setSweep(sweep);
    return this;
  }

  private setSweep(sweep?: AngleSweep): void {
    if (sweep) sweep.clampToFullCircle(this._sweep);
    else AngleSweep.create360(0, this._sweep);
  }

  /** Anything that lacks a member gives the unit circle. */
  setFromJSON(json?: Partial<Arc3dProps>): void {
    if (!json?.center || !json.vector0 || !json.vector90 || !json.sweep) {
      this.set();
      return;
    }
    this._center.setFromJSON(json.center);
    this.setVector0Vector90(Vector3d.fromJSON(json.vector0), Vector3d.fromJSON(json.vector90));
    this._sweep.setFromJSON(json.sweep);
  }

  toJSON(): Arc3dProps {
    return {
      center: this._center.toJSON(),
      vector0: this.vector0.toJSON(),
      vector90: this.vector90.toJSON(),
      sweep: this._sweep.toJSON(),
    };
  }

  clone(): Arc3d {
    return new Arc3d(this._center.clone(), this._matrix.clone(), this._sweep.clone());
  }

  override cloneTransformed(transform: Transform): Arc3d {
    const copy = this.clone();
    copy.tryTransformInPlace(transform);
    return copy;
  }

  /** Whether center, vectors and sweep agree. Arcs with the same points but other vectors are not equal. */
  isAlmostEqual(
    other: GeometryQuery,
    distanceTol: number = Geometry.smallMetricDistance,
    radianTol: number = Geometry.smallAngleRadians,
  ): boolean {
    return (
      other instanceof Arc3d &&
      this._center.isAlmostEqual(other._center, distanceTol) &&
      this._matrix.isAlmostEqual(other._matrix, distanceTol) &&
      this._sweep.isAlmostEqualAllowPeriodShift(other._sweep, radianTol)
    );
  }

  dispatchToGeometryHandler<Result>(handler: GeometryHandler<Result>): Result | undefined {
    return handler.handleArc3d(this);
  }

  // Parts and changes

  clonePartialCurve(fractionA: number, fractionB: number): Arc3d {
    const arc = this.clone();
    const { _sweep: sweep } = this;
    arc._sweep.setStartEndRadians(sweep.fractionToRadians(fractionA), sweep.fractionToRadians(fractionB));
    return arc;
  }

  /** The same points at the same fractions, with the point at an angle as the one at angle 0. */
  cloneInRotatedBasis(angle: Angle): Arc3d {
    const { vectorU, vectorV } = this.radiansToRotatedBasis(angle.radians);
    return Arc3d.create(this._center, vectorU, vectorV, this._sweep.cloneMinusRadians(angle.radians));
  }

  reverseInPlace(): void {
    this._sweep.setStartEndRadians(this._sweep.endRadians, this._sweep.startRadians);
  }

  override acceptsTransform(_transform: Transform): boolean {
    return true;
  }

  tryTransformInPlace(transform: Transform): boolean {
    transform.multiplyPoint3d(this._center, this._center);
    const vector0 = transform.multiplyVector(this.vector0);
    const vector90 = transform.multiplyVector(this.vector90);
    this.setVector0Vector90(vector0, vector90);
    return true;
  }

  /** There is one only for arcs that turn by the same angle. */
  override interpolateTo(fraction: number, other: CurvePrimitive): Arc3d | undefined {
    if (!(other instanceof Arc3d)) return undefined;
    const turn = Math.abs(this._sweep.sweepRadians);
    if (!Angle.isAlmostEqualRadiansNoPeriodShift(turn, Math.abs(other._sweep.sweepRadians))) return undefined;
    // Both counterclockwise from angle 0
    const start = this.radiansToRotatedBasis(this._sweep.startRadians);
    const end = other.radiansToRotatedBasis(other._sweep.startRadians);
    if (!this._sweep.isCCW) start.vectorV.scaleInPlace(-1);
    if (!other._sweep.isCCW) end.vectorV.scaleInPlace(-1);
    return Arc3d.create(
      start.origin.interpolate(fraction, end.origin),
      start.vectorU.interpolate(fraction, end.vectorU),
      start.vectorV.interpolate(fraction, end.vectorV),
      AngleSweep.createStartEndRadians(0, turn),
    );
  }

  /**
   * A chain of circular arcs that join smoothly and follow this elliptic one. A circular arc gives itself, or a path with
   * it when it is a full circle and the options ask for a path; an arc without length or area gives nothing.
   */
  constructCircularArcChainApproximation(
    options: EllipticalArcApproximationOptions = EllipticalArcApproximationOptions.create(),
  ): CurveChain | Arc3d | undefined {
    const chain = EllipticalArcApproximationContext.create(this).constructCircularArcChainApproximation(options);
    if (chain || !this.isCircular) return chain;
    return options.forcePath && this._sweep.isFullCircle ? Path.create(this) : this;
  }

  /**
   * The concentric arc for an arc of a horizontal circle, and the same for circular arcs that follow a horizontal ellipse.
   * What has its center at this distance or nearer has no offset there. An arc that isn't horizontal gives a polyline.
   */
  constructOffsetXY(offsetDistanceOrOptions: number | OffsetOptions): CurvePrimitive | CurvePrimitive[] | undefined {
    const { leftOffsetDistance: distance, strokeOptions } = OffsetOptions.create(offsetDistanceOrOptions);
    const { z: normalZ } = this.binormalVector();
    if (!(Math.abs(normalZ) >= 1 - Geometry.smallAngleRadians)) {
      const handler = new CurveOffsetXYHandler(this, distance);
      this.emitStrokableParts(handler, strokeOptions);
      return handler.claimResult();
    }
    const circles = this.constructCircularArcChainApproximation();
    if (circles instanceof Arc3d) return circles.offsetHorizontalCircle(distance);
    return circles?.collectCurvePrimitives().flatMap((arc) => (arc as Arc3d).offsetHorizontalCircle(distance) ?? []);
  }

  private offsetHorizontalCircle(distance: number): Arc3d | undefined {
    const radius = this._matrix.columnXMagnitude();
    // The center of an arc that turns left is to its left.
    const scale = 1 - (Math.sign(this.binormalVector().z) * distance) / radius;
    if (!(scale * radius > Geometry.smallMetricDistance)) return undefined;
    const { center, vector0, vector90, sweep } = this.toVectors();
    vector0.scaleInPlace(scale);
    vector90.scaleInPlace(scale);
    return Arc3d.create(center, vector0, vector90, sweep);
  }

  // Queries

  /**
   * The angles on the whole ellipse at which the line to a point in space is perpendicular to the ellipse: none for the
   * center of a circle.
   * @param endpoints whether to append the ends of the sweep
   */
  allPerpendicularAngles(spacePoint: XYAndZ, _extend: boolean = true, endpoints: boolean = false): number[] {
    const radians = this.perpendicularAngles(spacePoint, 1);
    if (endpoints) radians.push(this._sweep.startRadians, this._sweep.endRadians);
    return radians;
  }

  /** @param zScale 0 for the angles as seen in the xy plane, else 1 */
  private perpendicularAngles(spacePoint: XYAndZ, zScale: 0 | 1): number[] {
    const vector0 = this._matrix.columnX(scratchVector);
    const vector90 = this._matrix.columnY(scratchVectorV);
    const toCenter = scratchPointA;
    toCenter.set(
      this._center.x - spacePoint.x,
      this._center.y - spacePoint.y,
      zScale * (this._center.z - spacePoint.z),
    );
    vector0.z *= zScale;
    vector90.z *= zScale;
    const uu = vector0.magnitudeSquared();
    const vv = vector90.magnitudeSquared();
    const uv = vector0.dotProduct(vector90);
    const qu = vector0.dotProduct(toCenter);
    const qv = vector90.dotProduct(toCenter);
    const radians: number[] = [];
    if (isCircle(uu, vv, uv)) {
      // Both points on the line through the center
      if (qu !== 0 || qv !== 0) radians.push(Math.atan2(-qv, -qu), Math.atan2(qv, qu));
      return radians;
    }
    TrigPolynomial.solveUnitCircleImplicitQuadricIntersection(uv, vv - uu, -uv, qv, -qu, 0, radians);
    for (let i = 0; i < radians.length; i++) radians[i] = refinePerpendicular(radians[i], uu, vv, uv, qu, qv);
    return radians;
  }

  override closestPoint(
    spacePoint: XYAndZ,
    extend: VariantCurveExtendParameter = false,
    result?: CurveLocationDetail,
  ): CurveLocationDetail {
    return this.findClosestPoint(spacePoint, extend, 1, result);
  }

  override closestPointXY(
    spacePoint: XYAndZ,
    extend: VariantCurveExtendParameter = false,
    result?: CurveLocationDetail,
  ): CurveLocationDetail {
    return this.findClosestPoint(spacePoint, extend, 0, result);
  }

  /** To extend one end is the same as to extend both: the arc goes on round the ellipse. */
  private findClosestPoint(
    spacePoint: XYAndZ,
    extend: VariantCurveExtendParameter,
    zScale: 0 | 1,
    result?: CurveLocationDetail,
  ): CurveLocationDetail {
    const modeAt = CurveExtendOptions.resolveVariantCurveExtendParameterToCurveExtendMode;
    const extends01 = modeAt(extend, 0) !== CurveExtendMode.None || modeAt(extend, 1) !== CurveExtendMode.None;
    let closest = 0;
    let closestSquared = Number.POSITIVE_INFINITY;
    const consider = (fraction: number) => {
      const { x, y, z } = this.fractionToPoint(fraction, scratchPointA);
      const squared =
        (x - spacePoint.x) ** 2 + (y - spacePoint.y) ** 2 + zScale * (z - spacePoint.z) * (z - spacePoint.z);
      if (squared >= closestSquared) return;
      closest = fraction;
      closestSquared = squared;
    };
    consider(0);
    consider(1);
    for (const radians of this.perpendicularAngles(spacePoint, zScale)) {
      const fraction = this._sweep.radiansToSignedPeriodicFraction(radians);
      if (extends01 || Geometry.isIn01(fraction)) consider(fraction);
    }
    const detail = CurveLocationDetail.createCurveEvaluatedFraction(this, closest, result);
    detail.a = Math.sqrt(closestSquared);
    return detail;
  }

  isInPlane(plane: Plane3dByOriginAndUnitNormal): boolean {
    return (
      plane.isPointInPlane(this._center) &&
      Geometry.isSmallMetricDistance(plane.velocity(this._matrix.columnX(scratchVector))) &&
      Geometry.isSmallMetricDistance(plane.velocity(this._matrix.columnY(scratchVector)))
    );
  }

  /** The altitude over a plane as a function of the angle. */
  getPlaneAltitudeSineCosinePolynomial(plane: Plane3d, result?: SineCosinePolynomial): SineCosinePolynomial {
    const polynomial = result ?? new SineCosinePolynomial(0, 0, 0);
    polynomial.set(
      plane.altitude(this._center),
      plane.velocity(this._matrix.columnX(scratchVector)),
      plane.velocity(this._matrix.columnY(scratchVector)),
    );
    return polynomial;
  }

  appendPlaneIntersectionPoints(plane: Plane3d, result: CurveLocationDetail[]): number {
    const { a, u, v } = this.getPlaneAltitudeSineCosinePolynomial(plane);
    const amplitude = Geometry.hypotenuseXY(u, v);
    // An arc in the plane or parallel to it doesn't go through it.
    if (!(amplitude > Geometry.smallMetricDistance)) return 0;
    const solutions = Geometry.solveTrigForm(a, u, v) ?? [];
    let count = 0;
    for (const { x, y } of solutions) {
      const fraction = this._sweep.radiansToSignedPeriodicFraction(Math.atan2(y, x));
      if (!Geometry.isIn01(fraction)) continue;
      const detail = CurveLocationDetail.createCurveEvaluatedFraction(this, fraction);
      detail.setIntervalRole(CurveIntervalRole.isolated);
      result.push(detail);
      count++;
    }
    return count;
  }

  override announceClipIntervals(clipper: Clipper, announce?: AnnounceCurveInterval): boolean {
    return clipper.announceClippedArcIntervals(this, announce);
  }

  computeStrokeCountForOptions(options?: StrokeOptions): number {
    const { sweepRadians } = this._sweep;
    return options
      ? options.applyTolerancesToArc(this.maxVectorLength(), sweepRadians)
      : StrokeOptions.applyAngleTol(undefined, 1, sweepRadians);
  }
}

/**
 * One step of Newton's method on the product of the tangent with the vector from the space point, which gives back the
 * digits that solving a quartic has lost. The numbers are the dot products of the arc's vectors and of the vector Q from
 * the space point to the center.
 */
function refinePerpendicular(radians: number, uu: number, vv: number, uv: number, qu: number, qv: number): number {
  const c = Math.cos(radians);
  const s = Math.sin(radians);
  const value = uv * (c * c - s * s) + (vv - uu) * c * s + qv * c - qu * s;
  const slope = (vv - uu) * (c * c - s * s) - 4 * uv * c * s - qv * s - qu * c;
  const step = value / slope;
  return Math.abs(step) < 1e-4 ? radians - step : radians;
}

// Scratch space: each call overwrites these.
const scratchPointA = new Point3d();
const scratchVector = new Vector3d();
const scratchVectorV = new Vector3d();
