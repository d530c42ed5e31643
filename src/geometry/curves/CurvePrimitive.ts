import { AxisOrder, Geometry } from "#geometry/foundation/Geometry.ts";
import type { Point3d } from "#geometry/foundation/Point3d.ts";
import { Range3d } from "#geometry/foundation/Range3d.ts";
import type { XYAndZ } from "#geometry/foundation/XYZProps.ts";
import { Matrix3d } from "#geometry/matrices/Matrix3d.ts";
import { perpendicularFavorXYPlane } from "#geometry/matrices/rigidFrame.ts";
import { Transform } from "#geometry/matrices/Transform.ts";
import type { Plane3d } from "#geometry/planes/Plane3d.ts";
import type { Plane3dByOriginAndUnitNormal } from "#geometry/planes/Plane3dByOriginAndUnitNormal.ts";
import { Plane3dByOriginAndVectors } from "#geometry/planes/Plane3dByOriginAndVectors.ts";
import { Ray3d } from "#geometry/planes/Ray3d.ts";
import type { AnnounceCurveInterval, Clipper } from "./Clipper.ts";
import type { VariantCurveExtendParameter } from "./CurveExtendOptions.ts";
import { CurveLocationDetail, CurveSearchStatus } from "./CurveLocationDetail.ts";
import { GeometryQuery } from "./GeometryQuery.ts";
import type { LineString3d } from "./LineString3d.ts";
import type { OffsetOptions } from "./OffsetOptions.ts";
import { ClosestPointStrokeHandler } from "./queries/ClosestPointStrokeHandler.ts";
import { CurveLengthContext } from "./queries/CurveLengthContext.ts";
import type { RecursiveCurveProcessor } from "./queries/RecursiveCurveProcessor.ts";
import type { IStrokeHandler } from "./strokes/IStrokeHandler.ts";
import { StrokeCountMap } from "./strokes/StrokeCountMap.ts";
import type { StrokeOptions } from "./strokes/StrokeOptions.ts";

/** The classes of curves. */
export type CurvePrimitiveType =
  | "lineSegment"
  | "lineString"
  | "arc"
  | "curveChainWithDistanceIndex"
  | "transitionSpiral"
  | "bsplineCurve"
  | "bezierCurve"
  | "interpolationCurve"
  | "akimaCurve";

/**
 * A single curve, from fraction 0 at its start to fraction 1 at its end. Beyond these fractions a curve goes on as far as
 * its law allows. Fractions are proportional to distance only where `getFractionToDistanceScale` gives a number.
 * Derivatives are with respect to the fraction.
 *
 * A class has to evaluate itself, copy parts of itself and meet planes. The rest follows from that, and is replaced where
 * a class knows an exact or faster way.
 */
export abstract class CurvePrimitive extends GeometryQuery {
  /** Marks that a chain must not go on across the start of this curve, however close the other curve is. */
  startCut?: CurveLocationDetail = undefined;
  /** Like `startCut`, at the end. */
  endCut?: CurveLocationDetail = undefined;
  /** Free for the owner of the curve while an operation runs. */
  parent?: unknown = undefined;
  /** How many strokes the curve gets, once that was settled with other curves. */
  strokeCountMap?: StrokeCountMap = undefined;

  get geometryCategory(): "curvePrimitive" {
    return "curvePrimitive";
  }

  abstract readonly curvePrimitiveType: CurvePrimitiveType;

  abstract override clone(): CurvePrimitive;

  override cloneTransformed(transform: Transform): CurvePrimitive | undefined {
    const copy = this.clone();
    return copy.tryTransformInPlace(transform) ? copy : undefined;
  }

  /** Whether `tryTransformInPlace` would succeed: so that several curves can be transformed all or none. */
  acceptsTransform(transform: Transform): boolean {
    return this.cloneTransformed(transform) !== undefined;
  }

  // Evaluation

  abstract fractionToPoint(fraction: number, result?: Point3d): Point3d;

  abstract fractionToPointAndDerivative(fraction: number, result?: Ray3d): Ray3d;

  /** The point with the first and the second derivative as `vectorU` and `vectorV`. */
  abstract fractionToPointAnd2Derivatives(
    fraction: number,
    result?: Plane3dByOriginAndVectors,
  ): Plane3dByOriginAndVectors | undefined;

  /** The direction is zero where the curve stands still. */
  fractionToPointAndUnitTangent(fraction: number, result?: Ray3d): Ray3d {
    const ray = this.fractionToPointAndDerivative(fraction, result);
    ray.direction.normalizeInPlace();
    return ray;
  }

  startPoint(result?: Point3d): Point3d {
    return this.fractionToPoint(0, result);
  }

  endPoint(result?: Point3d): Point3d {
    return this.fractionToPoint(1, result);
  }

  /**
   * The frame at a point: x along the curve, y towards the side to which it bends. A straight place has y in the xy
   * plane, to the left, unless the curve is nearly vertical there. `undefined` where the curve stands still.
   */
  fractionToFrenetFrame(fraction: number, result?: Transform): Transform | undefined {
    const derivatives = this.fractionToPointAnd2Derivatives(fraction);
    if (!derivatives) return undefined;
    const { origin, vectorU, vectorV } = derivatives;
    const matrix =
      Matrix3d.createRigidFromColumns(vectorU, vectorV, AxisOrder.XYZ) ??
      Matrix3d.createRigidFromColumns(vectorU, perpendicularFavorXYPlane(vectorU), AxisOrder.XYZ);
    return matrix && Transform.createRefs(origin, matrix, result);
  }

  /** Never negative; `undefined` where the curve stands still. */
  fractionToCurvature(fraction: number): number | undefined {
    const derivatives = this.fractionToPointAnd2Derivatives(fraction, scratchPlane);
    if (!derivatives) return undefined;
    const speed = derivatives.vectorU.magnitude();
    const turn = derivatives.vectorU.crossProductMagnitude(derivatives.vectorV);
    return Geometry.conditionalDivideFraction(turn, speed * speed * speed);
  }

  /** As seen in the xy plane: positive when the center is to the left, 0 for a straight or degenerate place. */
  fractionToSignedXYRadiusOfCurvature(fraction: number): number {
    const derivatives = this.fractionToPointAnd2Derivatives(fraction, scratchPlane);
    if (!derivatives) return 0;
    const speed = derivatives.vectorU.magnitudeXY();
    const turn = derivatives.vectorU.crossProductXY(derivatives.vectorV);
    return Geometry.conditionalDivideCoordinate(speed * speed * speed, turn) ?? 0;
  }

  /** Whether the curve ends where it starts. */
  isPhysicallyClosedCurve(tolerance: number = Geometry.smallMetricDistance, xyOnly: boolean = false): boolean {
    const start = this.startPoint();
    const end = this.endPoint();
    return xyOnly ? start.isAlmostEqualXY(end, tolerance) : start.isAlmostEqual(end, tolerance);
  }

  // Length

  curveLength(): number {
    return this.curveLengthBetweenFractions(0, 1);
  }

  /** A cheap estimate of the length. */
  quickLength(): number {
    return this.curveLength();
  }

  /** The total length where fractions are proportional to distance. */
  getFractionToDistanceScale(): number | undefined {
    return undefined;
  }

  /** Never negative, whichever fraction is the larger one. */
  curveLengthBetweenFractions(fraction0: number, fraction1: number): number {
    if (fraction0 === fraction1) return 0;
    const scale = this.getFractionToDistanceScale();
    if (scale !== undefined) return Math.abs((fraction1 - fraction0) * scale);
    const context = new CurveLengthContext(fraction0, fraction1);
    this.emitStrokableParts(context);
    return Math.abs(context.getSum());
  }

  /** The length from the speed at this many Gauss points in each of this many equal intervals. */
  curveLengthWithFixedIntervalCountQuadrature(
    fraction0: number,
    fraction1: number,
    numInterval: number,
    numGauss: number = 5,
  ): number {
    const low = Math.min(fraction0, fraction1);
    const high = Math.max(fraction0, fraction1);
    const context = new CurveLengthContext(low, high, numGauss);
    context.announceIntervalForUniformStepStrokes(this, numInterval, low, high);
    return Math.abs(context.getSum());
  }

  /**
   * The place at a distance along the curve, counted from a fraction; negative distances lead backwards. The distance
   * moved is `a`, and `curveSearchStatus` says whether the move was cut short at an end.
   */
  moveSignedDistanceFromFraction(
    startFraction: number,
    signedDistance: number,
    allowExtension: boolean,
    result?: CurveLocationDetail,
  ): CurveLocationDetail {
    const scale = this.getFractionToDistanceScale();
    if (scale === undefined) {
      return this.moveSignedDistanceFromFractionGeneric(startFraction, signedDistance, allowExtension, result);
    }
    const step = Geometry.conditionalDivideFraction(signedDistance, scale);
    return step === undefined
      ? this.createFailedMove(startFraction, result)
      : CurveLocationDetail.createConditionalMoveSignedDistance(
          allowExtension,
          this,
          startFraction,
          startFraction + step,
          signedDistance,
          result,
        );
  }

  /** Like `moveSignedDistanceFromFraction`, but searches: for curves whose fractions are not proportional to distance. */
  moveSignedDistanceFromFractionGeneric(
    startFraction: number,
    signedDistance: number,
    allowExtension: boolean,
    result?: CurveLocationDetail,
  ): CurveLocationDetail {
    const forward = signedDistance >= 0;
    const distance = Math.abs(signedDistance);
    const boundary = forward ? Math.max(1, startFraction) : Math.min(0, startFraction);
    const available = this.curveLengthBetweenFractions(startFraction, boundary);
    if (available === 0 && startFraction !== boundary) return this.createFailedMove(startFraction, result);
    const leaves = distance > available;
    const endFraction = !leaves
      ? this.findFractionAtDistance(startFraction, boundary, distance, available)
      : allowExtension
        ? this.findFractionBeyond(boundary, distance - available, forward)
        : boundary;
    const detail = CurveLocationDetail.createCurveEvaluatedFraction(this, endFraction, result);
    const stops = leaves && !allowExtension;
    detail.a = stops ? Math.sign(signedDistance) * available : signedDistance;
    detail.curveSearchStatus = stops ? CurveSearchStatus.stoppedAtBoundary : CurveSearchStatus.success;
    return detail;
  }

  /** Newton's method on the length, kept between two fractions that are `available` apart. */
  private findFractionAtDistance(start: number, boundary: number, distance: number, available: number): number {
    if (distance === 0) return start;
    if (distance === available) return boundary;
    let near = start;
    let far = boundary;
    let fraction = start + ((boundary - start) * distance) / available;
    let walked = this.curveLengthBetweenFractions(start, fraction);
    for (let i = 0; i < 60; i++) {
      const missing = distance - walked;
      if (Math.abs(missing) <= 1e-15 * available) break;
      if (missing > 0) near = fraction;
      else far = fraction;
      const speed = this.fractionToPointAndDerivative(fraction, scratchRay).direction.magnitude();
      let next = fraction + (Math.sign(boundary - start) * missing) / speed;
      if (!((next - near) * (next - far) < 0)) next = 0.5 * (near + far);
      if (Math.abs(next - fraction) <= 1e-15) return next;
      // Only the short way from the last place: long sums would add noise to it.
      const step = this.curveLengthBetweenFractions(fraction, next);
      walked += (next - fraction) * (boundary - start) > 0 ? step : -step;
      fraction = next;
    }
    return fraction;
  }

  /** The fraction at a distance beyond an end, on the extension of the curve. */
  private findFractionBeyond(boundary: number, distance: number, forward: boolean): number {
    let fraction = boundary;
    let missing = distance;
    for (let i = 0; i < 60 && Math.abs(missing) > 1e-14 * distance; i++) {
      const speed = this.fractionToPointAndDerivative(fraction, scratchRay).direction.magnitude();
      const step = Geometry.conditionalDivideFraction(missing, speed);
      if (step === undefined) break;
      const next = fraction + (forward ? step : -step);
      const walked = this.curveLengthWithFixedIntervalCountQuadrature(fraction, next, 8);
      missing -= Math.sign(step) * walked;
      fraction = next;
    }
    return fraction;
  }

  private createFailedMove(startFraction: number, result?: CurveLocationDetail): CurveLocationDetail {
    const detail = CurveLocationDetail.createCurveEvaluatedFraction(this, startFraction, result);
    detail.curveSearchStatus = CurveSearchStatus.error;
    return detail;
  }

  // Range

  /** The box around the part between two fractions, or around its image when a transform is given. */
  rangeBetweenFractions(fraction0: number, fraction1: number, transform?: Transform): Range3d {
    return this.rangeBetweenFractionsByClone(fraction0, fraction1, transform);
  }

  /** Like `rangeBetweenFractions`, but measures a copy of the part. */
  rangeBetweenFractionsByClone(fraction0: number, fraction1: number, transform?: Transform): Range3d {
    const range = Range3d.createNull();
    if (fraction0 === fraction1) range.extendPoint(this.fractionToPoint(fraction0), transform);
    else this.clonePartialCurve(fraction0, fraction1)?.extendRange(range, transform);
    return range;
  }

  /**
   * The box around this many points of the part, moved out by a factor of how much it is larger than the box around every
   * second one of them: a curve bulges out between its points by about a third of that.
   */
  rangeBetweenFractionsByCount(
    fraction0: number,
    fraction1: number,
    count: number,
    transform?: Transform,
    extrapolationFactor: number = 0,
  ): Range3d {
    const range = Range3d.createNull();
    const coarse = Range3d.createNull();
    const numSteps = Math.max(1, count - 1);
    for (let i = 0; i <= numSteps; i++) {
      const point = this.fractionToPoint(Geometry.interpolate(fraction0, i / numSteps, fraction1), scratchRay.origin);
      if (transform) transform.multiplyPoint3d(point, point);
      range.extend(point);
      if (i % 2 === 0 || i === numSteps) coarse.extend(point);
    }
    if (extrapolationFactor > 0) range.extendWhenLarger(coarse, extrapolationFactor);
    return range;
  }

  // Parts and changes

  /**
   * A new curve for the part from one fraction to another, which runs backwards when the second one is smaller.
   * `undefined` when the curve has no such part.
   */
  abstract clonePartialCurve(fractionA: number, fractionB: number): CurvePrimitive | undefined;

  /** Makes the end the start. */
  abstract reverseInPlace(): void;

  /**
   * The curve at a fraction of the way to another one, with each point between the points at the same fraction of both.
   * `undefined` when there is no such curve of this class.
   */
  interpolateTo(_fraction: number, _other: CurvePrimitive): CurvePrimitive | undefined {
    return undefined;
  }

  /** The curves at a distance to the left, as seen in the xy plane: not joined when there are several. */
  abstract constructOffsetXY(
    offsetDistanceOrOptions: number | OffsetOptions,
  ): CurvePrimitive | CurvePrimitive[] | undefined;

  // Queries

  /** The closest point, with its distance as `a`. */
  closestPoint(
    spacePoint: XYAndZ,
    extend: VariantCurveExtendParameter = false,
    result?: CurveLocationDetail,
  ): CurveLocationDetail | undefined {
    const handler = new ClosestPointStrokeHandler(spacePoint, extend, result);
    this.emitStrokableParts(handler);
    return handler.claimResult();
  }

  /** The closest point as seen in the xy plane, with its distance there as `a`. */
  closestPointXY(
    spacePoint: XYAndZ,
    extend: VariantCurveExtendParameter = false,
    result?: CurveLocationDetail,
  ): CurveLocationDetail | undefined {
    const handler = new ClosestPointStrokeHandler(spacePoint, extend, result, true);
    this.emitStrokableParts(handler);
    return handler.claimResult();
  }

  abstract isInPlane(plane: Plane3dByOriginAndUnitNormal): boolean;

  /** Appends a detail for every place where the curve goes through the plane, and returns how many. */
  abstract appendPlaneIntersectionPoints(plane: Plane3d, result: CurveLocationDetail[]): number;

  /** Announces the stretches inside a clipper, and returns whether there is one. */
  announceClipIntervals(clipper: Clipper, announce?: AnnounceCurveInterval): boolean {
    return clipper.announceClippedCurveIntervals?.(this, announce) ?? false;
  }

  // Strokes

  abstract computeStrokeCountForOptions(options?: StrokeOptions): number;

  /** Appends the points of a polyline that approximates the curve, both ends included. */
  emitStrokes(dest: LineString3d, options?: StrokeOptions): void {
    dest.appendFractionalStrokePoints(this, this.computeStrokeCountForOptions(options));
  }

  /** Describes the curve to a handler, piece by piece. */
  emitStrokableParts(handler: IStrokeHandler, options?: StrokeOptions): void {
    handler.startCurvePrimitive(this);
    handler.announceIntervalForUniformStepStrokes(this, this.computeStrokeCountForOptions(options), 0, 1);
    handler.endCurvePrimitive(this);
  }

  /** Settles how many strokes the curve gets, and adds them to those of the curve that it is part of. */
  computeAndAttachRecursiveStrokeCounts(options?: StrokeOptions, parentStrokeMap?: StrokeCountMap): void {
    const map = StrokeCountMap.createWithCurvePrimitiveAndOptionalParent(this, parentStrokeMap);
    map.addToCountAndLength(this.computeStrokeCountForOptions(options), this.curveLength());
    CurvePrimitive.installStrokeCountMap(this, map, parentStrokeMap);
  }

  /** Attaches a finished map to its curve, and adds its totals to the parent's. */
  static installStrokeCountMap(curve: CurvePrimitive, map: StrokeCountMap, parentMap?: StrokeCountMap): void {
    parentMap?.addToCountAndLength(map.numStroke, map.curveLength);
    curve.strokeCountMap = map;
  }

  /**
   * Appends the strokes that a map gives this curve, and returns by how many points the line string grew: none for the
   * map of another curve.
   */
  addMappedStrokesToLineString3D(map: StrokeCountMap, lineString: LineString3d): number {
    const numBefore = lineString.numPoints();
    if (map.primitive === this) lineString.appendFractionalStrokePoints(this, map.numStroke);
    return lineString.numPoints() - numBefore;
  }

  // Collections

  /**
   * Appends the curve, or what it consists of, and returns the array.
   * @param smallestPossiblePrimitives take the curves of a chain that counts as one curve
   * @param explodeLinestrings take the segments of line strings
   */
  collectCurvePrimitives(
    collectorArray: CurvePrimitive[] = [],
    smallestPossiblePrimitives: boolean = false,
    explodeLinestrings: boolean = false,
  ): CurvePrimitive[] {
    this.collectCurvePrimitivesGo(collectorArray, smallestPossiblePrimitives, explodeLinestrings);
    return collectorArray;
  }

  collectCurvePrimitivesGo(
    collectorArray: CurvePrimitive[],
    _smallestPossiblePrimitives: boolean = false,
    _explodeLinestrings: boolean = false,
  ): void {
    collectorArray.push(this);
  }

  announceToCurveProcessor(processor: RecursiveCurveProcessor, indexInParent: number = -1): void {
    processor.announceCurvePrimitive(this, indexInParent);
  }
}

// Scratch space: each call overwrites these.
const scratchRay = Ray3d.createZero();
const scratchPlane = Plane3dByOriginAndVectors.createXYPlane();
