/*
 * Represents a straight curve by its two end points and answers curve questions from them. A point
 * at a fraction comes from interpolating between the ends, and the derivatives, partial copies,
 * closest points and plane intersections build on that. Most queries produce new objects or fill a
 * passed `result`, while `setFromJSON`, `tryTransformInPlace` and `reverseInPlace` write new
 * coordinates into the two points the segment already holds. Whoever shares those points, through
 * the constructor, `createCapture` or the two `Ref` getters, therefore sees such changes and can
 * cause them too.
 */
import { Geometry } from "#geometry/foundation/Geometry.ts";
import { Point3d } from "#geometry/foundation/Point3d.ts";
import { Range3d } from "#geometry/foundation/Range3d.ts";
import type { XYAndZ, XYZProps } from "#geometry/foundation/XYZProps.ts";
import type { Transform } from "#geometry/matrices/Transform.ts";
import { Order2Bezier } from "#geometry/numerics/bezier/Order2Bezier.ts";
import { SmallSystem } from "#geometry/numerics/SmallSystem.ts";
import type { Plane3d } from "#geometry/planes/Plane3d.ts";
import type { Plane3dByOriginAndUnitNormal } from "#geometry/planes/Plane3dByOriginAndUnitNormal.ts";
import { Plane3dByOriginAndVectors } from "#geometry/planes/Plane3dByOriginAndVectors.ts";
import { Ray3d } from "#geometry/planes/Ray3d.ts";
import type { AnnounceCurveInterval, Clipper } from "./Clipper.ts";
import { CurveExtendOptions, type VariantCurveExtendParameter } from "./CurveExtendOptions.ts";
import { CurveIntervalRole, CurveLocationDetail } from "./CurveLocationDetail.ts";
import { CurvePrimitive } from "./CurvePrimitive.ts";
import type { GeometryHandler } from "./GeometryHandler.ts";
import type { GeometryQuery } from "./GeometryQuery.ts";
import { OffsetOptions } from "./OffsetOptions.ts";
import type { IStrokeHandler } from "./strokes/IStrokeHandler.ts";
import type { StrokeOptions } from "./strokes/StrokeOptions.ts";

/**
 * In the array form the first two entries are the start and the end, and further entries are
 * ignored.
 */
export type LineSegment3dProps = { readonly startPoint: XYZProps; readonly endPoint: XYZProps } | readonly XYZProps[];

/** The straight curve between two points. Fractions are proportional to distance. */
export class LineSegment3d extends CurvePrimitive {
  /**
   * The references stay the same for the life of the segment; just the coordinates inside them
   * change.
   */
  private readonly point0: Point3d;
  private readonly point1: Point3d;

  /** Adopts the points without copying. */
  constructor(point0: Point3d, point1: Point3d) {
    super();
    this.point0 = point0;
    this.point1 = point1;
  }

  get curvePrimitiveType(): "lineSegment" {
    return "lineSegment";
  }

  /** The start point itself, to be moved in place. */
  get point0Ref(): Point3d {
    return this.point0;
  }

  /** The end point itself, to be moved in place. */
  get point1Ref(): Point3d {
    return this.point1;
  }

  static create(point0: XYAndZ, point1: XYAndZ, result?: LineSegment3d): LineSegment3d {
    return LineSegment3d.createXYZXYZ(point0.x, point0.y, point0.z, point1.x, point1.y, point1.z, result);
  }

  /** Adopts the points without copying. */
  static createCapture(point0: Point3d, point1: Point3d): LineSegment3d {
    return new LineSegment3d(point0, point1);
  }

  static createXYXY(
    x0: number,
    y0: number,
    x1: number,
    y1: number,
    z: number = 0,
    result?: LineSegment3d,
  ): LineSegment3d {
    return LineSegment3d.createXYZXYZ(x0, y0, z, x1, y1, z, result);
  }

  /**
   * With a `result`, its existing points are overwritten, so references to them stay valid. The
   * coordinates arrive as plain numbers, so `create` can be given the points of `result` itself,
   * even swapped, without mixing old and new values.
   */
  static createXYZXYZ(
    x0: number,
    y0: number,
    z0: number,
    x1: number,
    y1: number,
    z1: number,
    result?: LineSegment3d,
  ): LineSegment3d {
    if (!result) return new LineSegment3d(new Point3d(x0, y0, z0), new Point3d(x1, y1, z1));
    result.point0.set(x0, y0, z0);
    result.point1.set(x1, y1, z1);
    return result;
  }

  /**
   * Starts from the unit segment on the x axis, so a value that `setFromJSON` passes over still
   * gives a usable segment.
   */
  static fromJSON(json?: LineSegment3dProps): LineSegment3d {
    const segment = LineSegment3d.createXYXY(0, 0, 1, 0);
    segment.setFromJSON(json);
    return segment;
  }

  /** Without a value, the unit segment on the x axis. A value that lacks a point changes nothing. */
  setFromJSON(json?: LineSegment3dProps): void {
    if (!json) {
      this.point0.setZero();
      this.point1.set(1, 0, 0);
    } else if ("startPoint" in json) {
      // Both points are checked before either is written, so a value with one point can't leave a
      // half-updated segment.
      if (!json.startPoint || !json.endPoint) return;
      this.point0.setFromJSON(json.startPoint);
      this.point1.setFromJSON(json.endPoint);
    } else if (Array.isArray(json) && json.length > 1) {
      this.point0.setFromJSON(json[0]);
      this.point1.setFromJSON(json[1]);
    }
  }

  toJSON(): LineSegment3dProps {
    return { startPoint: this.point0.toJSON(), endPoint: this.point1.toJSON() };
  }

  clone(): LineSegment3d {
    return LineSegment3d.create(this.point0, this.point1);
  }

  /**
   * Unlike the inherited method this never gives `undefined`, because `tryTransformInPlace`
   * succeeds for every transform.
   */
  override cloneTransformed(transform: Transform): LineSegment3d {
    const copy = this.clone();
    copy.tryTransformInPlace(transform);
    return copy;
  }

  override acceptsTransform(_transform: Transform): boolean {
    return true;
  }

  tryTransformInPlace(transform: Transform): boolean {
    // Each point is passed as both input and result, so the point objects are kept and holders of
    // a reference see them move.
    transform.multiplyPoint3d(this.point0, this.point0);
    transform.multiplyPoint3d(this.point1, this.point1);
    return true;
  }

  /**
   * Start is compared with start and end with end, so the same segment in the opposite direction
   * is not equal.
   */
  isAlmostEqual(other: GeometryQuery, distanceTol: number = Geometry.smallMetricDistance): boolean {
    return (
      other instanceof LineSegment3d &&
      this.point0.isAlmostEqual(other.point0, distanceTol) &&
      this.point1.isAlmostEqual(other.point1, distanceTol)
    );
  }

  dispatchToGeometryHandler<Result>(handler: GeometryHandler<Result>): Result | undefined {
    return handler.handleLineSegment3d(this);
  }

  // Evaluation

  fractionToPoint(fraction: number, result?: Point3d): Point3d {
    return this.point0.interpolate(fraction, this.point1, result);
  }

  fractionToPointAndDerivative(fraction: number, result?: Ray3d): Ray3d {
    const ray = result ?? Ray3d.createZero();
    this.fractionToPoint(fraction, ray.origin);
    // The direction is the whole vector from start to end, not a unit vector. From (0,0,0) to
    // (3,4,0) it is (3,4,0) at every fraction, and its magnitude 5 is the length of the curve.
    ray.direction.setStartEnd(this.point0, this.point1);
    return ray;
  }

  fractionToPointAnd2Derivatives(fraction: number, result?: Plane3dByOriginAndVectors): Plane3dByOriginAndVectors {
    const plane = result ?? Plane3dByOriginAndVectors.createXYPlane();
    this.fractionToPoint(fraction, plane.origin);
    plane.vectorU.setStartEnd(this.point0, this.point1);
    // The first derivative is constant, so the second is zero.
    plane.vectorV.setZero();
    return plane;
  }

  override startPoint(result?: Point3d): Point3d {
    return this.point0.clone(result);
  }

  override endPoint(result?: Point3d): Point3d {
    return this.point1.clone(result);
  }

  override curveLength(): number {
    return this.point0.distance(this.point1);
  }

  override getFractionToDistanceScale(): number {
    return this.curveLength();
  }

  extendRange(range: Range3d, transform?: Transform): void {
    // The two ends are enough: a straight segment lies inside the box of its ends, and its
    // transformed image is straight too.
    range.extendPoint(this.point0, transform);
    range.extendPoint(this.point1, transform);
  }

  override rangeBetweenFractions(fraction0: number, fraction1: number, transform?: Transform): Range3d {
    const range = Range3d.createNull();
    // Both evaluations share one scratch point, so the first must be added to the range before the
    // second overwrites it.
    range.extendPoint(this.fractionToPoint(fraction0, scratchPoint), transform);
    range.extendPoint(this.fractionToPoint(fraction1, scratchPoint), transform);
    return range;
  }

  // Parts and changes

  clonePartialCurve(fractionA: number, fractionB: number): LineSegment3d {
    // When `fractionA` is greater than `fractionB` the piece runs the opposite way. Its points are
    // new, so changing it leaves this segment alone.
    return new LineSegment3d(this.fractionToPoint(fractionA), this.fractionToPoint(fractionB));
  }

  reverseInPlace(): void {
    const { point0: start, point1: end } = this;
    // The start coordinates are saved as numbers first; without that, both points would end up at
    // the old end.
    const { x, y, z } = start;
    start.setFromPoint3d(end);
    end.set(x, y, z);
  }

  override interpolateTo(fraction: number, other: CurvePrimitive): LineSegment3d | undefined {
    if (!(other instanceof LineSegment3d)) return undefined;
    return new LineSegment3d(
      this.point0.interpolate(fraction, other.point0),
      this.point1.interpolate(fraction, other.point1),
    );
  }

  /** The parallel at the distance in xy, at the same heights. `undefined` for a segment without length in xy. */
  constructOffsetXY(offsetDistanceOrOptions: number | OffsetOptions): LineSegment3d | undefined {
    const { point0: start, point1: end } = this;
    const length = start.distanceXY(end);
    // Dividing by the xy length lets the unnormalized start-to-end vector, turned 90 degrees
    // counterclockwise, serve as the offset. From (0,0) to (4,0) with distance 2 the scale is 0.5,
    // so dx is 0 and dy is 2: a positive distance goes to the left.
    const scale = Geometry.conditionalDivideFraction(OffsetOptions.getOffsetDistance(offsetDistanceOrOptions), length);
    if (scale === undefined) return undefined;
    const dx = (start.y - end.y) * scale;
    const dy = (end.x - start.x) * scale;
    return LineSegment3d.createXYZXYZ(start.x + dx, start.y + dy, start.z, end.x + dx, end.y + dy, end.z);
  }

  // Queries

  override closestPoint(
    spacePoint: XYAndZ,
    extend: VariantCurveExtendParameter = false,
    result?: CurveLocationDetail,
  ): CurveLocationDetail {
    // When no fraction can be computed, the start point stands in.
    const fraction = SmallSystem.lineSegment3dClosestPointUnbounded(this.point0, this.point1, spacePoint) ?? 0;
    const detail = this.createDetail(CurveExtendOptions.correctFraction(extend, fraction), result);
    // Measured from the corrected point, not from the foot of the perpendicular. On a segment from
    // (0,0,0) to (10,0,0), the point (13,4,0) projects to fraction 1.3; if that is corrected to 1,
    // the distance is 5.
    detail.a = detail.point.distance(spacePoint);
    return detail;
  }

  override closestPointXY(
    spacePoint: XYAndZ,
    extend: VariantCurveExtendParameter = false,
    result?: CurveLocationDetail,
  ): CurveLocationDetail {
    // Heights play no part in the fraction or in `a`, but the point in the detail still lies on
    // the segment in space.
    const fraction = SmallSystem.lineSegment3dXYClosestPointUnbounded(this.point0, this.point1, spacePoint) ?? 0;
    const detail = this.createDetail(CurveExtendOptions.correctFraction(extend, fraction), result);
    detail.a = detail.point.distanceXY(spacePoint);
    return detail;
  }

  private createDetail(fraction: number, result?: CurveLocationDetail): CurveLocationDetail {
    return CurveLocationDetail.createCurveEvaluatedFraction(this, fraction, result);
  }

  isInPlane(plane: Plane3dByOriginAndUnitNormal): boolean {
    return plane.isPointInPlane(this.point0) && plane.isPointInPlane(this.point1);
  }

  /** At most one place. A segment in the plane or parallel to it has none. */
  appendPlaneIntersectionPoints(plane: Plane3d, result: CurveLocationDetail[]): number {
    const altitude0 = plane.altitude(this.point0);
    const altitude1 = plane.altitude(this.point1);
    const isOn0 = Geometry.isSmallMetricDistance(altitude0);
    const isOn1 = Geometry.isSmallMetricDistance(altitude1);
    // Altitudes of the same sign, such as 2 and 6, mean no crossing. The tolerance tests keep an
    // end that touches the plane from being rejected when its tiny altitude has the same sign as
    // the other.
    if ((isOn0 && isOn1) || (altitude0 * altitude1 > 0 && !isOn0 && !isOn1)) return 0;
    // Altitude varies linearly along the segment, so -1 at the start and 3 at the end give a zero
    // at fraction 0.25.
    const fraction = Order2Bezier.solveCoffs(altitude0, altitude1);
    if (fraction === undefined) return 0;
    // An end that touches the plane may have its zero just beyond.
    const detail = this.createDetail(Geometry.clamp(fraction, 0, 1));
    detail.setIntervalRole(CurveIntervalRole.isolated);
    result.push(detail);
    return 1;
  }

  override announceClipIntervals(clipper: Clipper, announce?: AnnounceCurveInterval): boolean {
    // The wrapper adds this segment as the third argument; without a callback, none is passed on.
    return clipper.announceClippedSegmentIntervals(
      0,
      1,
      this.point0,
      this.point1,
      announce && ((fraction0, fraction1) => announce(fraction0, fraction1, this)),
    );
  }

  // Strokes

  computeStrokeCountForOptions(options?: StrokeOptions): number {
    // A straight curve needs one stroke unless options ask for more. The edge length limit is
    // applied first, then the minimum count works on its outcome.
    if (!options) return 1;
    const count = options.hasMaxEdgeLength ? options.applyMaxEdgeLength(1, this.curveLength()) : 1;
    return options.applyMinStrokesPerPrimitive(count);
  }

  override emitStrokableParts(handler: IStrokeHandler, options?: StrokeOptions): void {
    handler.startCurvePrimitive(this);
    const count = this.computeStrokeCountForOptions(options);
    // The handler receives copies of the ends, so it can keep or alter them without moving the
    // segment. The start and end calls bracket this one interval, which covers the whole curve.
    handler.announceSegmentInterval(this, this.point0.clone(), this.point1.clone(), count, 0, 1);
    handler.endCurvePrimitive(this);
  }
}

/** Scratch space: each call overwrites it. */
const scratchPoint = new Point3d();
