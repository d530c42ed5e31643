import type { CurveLocationDetail as Detail } from "#geometry/curves/CurveLocationDetail.ts";
import { CurveLocationDetail } from "#geometry/curves/CurveLocationDetail.ts";
import { CurvePrimitive } from "#geometry/curves/CurvePrimitive.ts";
import type { GeometryHandler } from "#geometry/curves/GeometryHandler.ts";
import { LineString3d } from "#geometry/curves/LineString3d.ts";
import { OffsetOptions } from "#geometry/curves/OffsetOptions.ts";
import { CurveLengthContext } from "#geometry/curves/queries/CurveLengthContext.ts";
import { CurveOffsetXYHandler } from "#geometry/curves/queries/CurveOffsetXYHandler.ts";
import { CurveRootStrokeHandler } from "#geometry/curves/queries/CurveRootStrokeHandler.ts";
import { findRootBetween } from "#geometry/curves/queries/findRootBetween.ts";
import type { IStrokeHandler } from "#geometry/curves/strokes/IStrokeHandler.ts";
import { StrokeOptions } from "#geometry/curves/strokes/StrokeOptions.ts";
import { Geometry } from "#geometry/foundation/Geometry.ts";
import type { Point3d, Vector3d } from "#geometry/foundation/Point3d.ts";
import { Range3d } from "#geometry/foundation/Range3d.ts";
import { Segment1d } from "#geometry/foundation/Segment1d.ts";
import { Transform } from "#geometry/matrices/Transform.ts";
import { NewtonEvaluatorRtoR } from "#geometry/numerics/newton/NewtonEvaluatorRtoR.ts";
import type { Plane3d } from "#geometry/planes/Plane3d.ts";
import type { Plane3dByOriginAndUnitNormal } from "#geometry/planes/Plane3dByOriginAndUnitNormal.ts";
import { Plane3dByOriginAndVectors } from "#geometry/planes/Plane3dByOriginAndVectors.ts";
import { Ray3d } from "#geometry/planes/Ray3d.ts";
import type { TransitionConditionalProperties } from "./TransitionConditionalProperties.ts";

/** A place on a spiral in its own plane, with the derivatives by its own fraction. */
export interface SpiralPlace {
  x: number;
  y: number;
  dx: number;
  dy: number;
  ddx: number;
  ddy: number;
}

function createSpiralPlace(): SpiralPlace {
  return { x: 0, y: 0, dx: 0, dy: 0, ddx: 0, ddy: 0 };
}

/** A tiny chord tolerance gives no more strokes than this. */
const mostStrokes = 1000;
/** How far a spiral turns within a stroke at its tightest place, without options. */
const defaultStepRadians = 0.04;
const axes = ["x", "y", "z"] as const;

/**
 * A curve whose curvature changes gradually from one end to the other, as between the straights and bends of roads and
 * rails.
 *
 * It is designed in the xy plane of its own frame, where its start is the origin, and shows the part between two fractions
 * of the whole design. Curvatures are positive when it turns left. A radius of 0 means a straight end.
 */
export abstract class TransitionSpiral3d extends CurvePrimitive {
  readonly spiralType: string;
  /** The part that the curve shows. It runs backwards when the second fraction is the smaller one. */
  readonly activeFractionInterval: Segment1d;
  /** Kept for the designer, and scaled with the curve. */
  readonly designProperties: TransitionConditionalProperties | undefined;
  readonly localToWorld: Transform;

  /** Adopts the objects without copying. */
  protected constructor(
    spiralType: string | undefined,
    localToWorld: Transform,
    activeFractionInterval: Segment1d = Segment1d.create(0, 1),
    designProperties?: TransitionConditionalProperties,
  ) {
    super();
    this.spiralType = spiralType || "unknownSpiralType";
    this.localToWorld = localToWorld;
    this.activeFractionInterval = activeFractionInterval;
    this.designProperties = designProperties;
  }

  get curvePrimitiveType(): "transitionSpiral" {
    return "transitionSpiral";
  }

  static radiusToCurvature(radius: number): number {
    return radius === 0 ? 0 : 1 / radius;
  }

  /** The length on which a spiral turns by an angle. `undefined` when its end curvatures cancel out. */
  static radiusRadiusSweepRadiansToArcLength(
    radius0: number,
    radius1: number,
    sweepRadians: number,
  ): number | undefined {
    const curvature0 = TransitionSpiral3d.radiusToCurvature(radius0);
    const curvature1 = TransitionSpiral3d.radiusToCurvature(radius1);
    const sum = curvature0 + curvature1;
    // What rounding leaves of a difference
    if (Math.abs(sum) <= 1e-12 * Math.max(Math.abs(curvature0), Math.abs(curvature1))) return undefined;
    return (2 * sweepRadians) / sum;
  }

  // What the two families know

  /** The place at a fraction of the whole design, without its derivatives. */
  protected abstract evaluatePoint(globalFraction: number, result: SpiralPlace): void;
  /** The derivatives there, without the place. */
  protected abstract evaluateDerivatives(globalFraction: number, result: SpiralPlace): void;
  /** Makes the design so many times as large. A negative scale turns it by half a turn. */
  protected abstract scaleDesign(scale: number): void;
  abstract override clone(): TransitionSpiral3d;

  dispatchToGeometryHandler<Result>(handler: GeometryHandler<Result>): Result | undefined {
    return handler.handleTransitionSpiral(this);
  }

  // Changes

  clonePartialCurve(fractionA: number, fractionB: number): TransitionSpiral3d {
    const part = this.clone();
    const { activeFractionInterval: interval } = this;
    part.activeFractionInterval.set(interval.fractionToPoint(fractionA), interval.fractionToPoint(fractionB));
    return part;
  }

  reverseInPlace(): void {
    const { x0, x1 } = this.activeFractionInterval;
    this.activeFractionInterval.set(x1, x0);
  }

  override acceptsTransform(transform: Transform): boolean {
    return transform.matrix.factorRigidWithSignedScale() !== undefined;
  }

  /** False for a transform that stretches or skews: the result would be no spiral. */
  tryTransformInPlace(transform: Transform): boolean {
    const factors = transform.matrix.factorRigidWithSignedScale();
    if (!factors) return false;
    const { rigidAxes, scale } = factors;
    const frame = this.localToWorld;
    const origin = transform.multiplyPoint3d(frame.getOrigin());
    frame.setFrom(Transform.createRefs(origin, rigidAxes.multiplyMatrixMatrix(frame.matrix)));
    this.designProperties?.applyScaleFactor(scale);
    this.scaleDesign(scale);
    return true;
  }

  // Evaluation

  fractionToPoint(fraction: number, result?: Point3d): Point3d {
    this.evaluatePoint(this.activeFractionInterval.fractionToPoint(fraction), place);
    return this.localToWorld.multiplyXYZ(place.x, place.y, 0, result);
  }

  fractionToPointAndDerivative(fraction: number, result?: Ray3d): Ray3d {
    const ray = result ?? Ray3d.createZero();
    this.fractionToPoint(fraction, ray.origin);
    const { activeFractionInterval: interval } = this;
    const delta = interval.signedDelta();
    this.evaluateDerivatives(interval.fractionToPoint(fraction), place);
    this.localToWorld.matrix.multiplyXYZ(delta * place.dx, delta * place.dy, 0, ray.direction);
    return ray;
  }

  fractionToPointAnd2Derivatives(fraction: number, result?: Plane3dByOriginAndVectors): Plane3dByOriginAndVectors {
    const plane = result ?? Plane3dByOriginAndVectors.createXYPlane();
    this.fractionToPoint(fraction, plane.origin);
    const { activeFractionInterval: interval } = this;
    const delta = interval.signedDelta();
    this.evaluateDerivatives(interval.fractionToPoint(fraction), place);
    const { matrix } = this.localToWorld;
    matrix.multiplyXYZ(delta * place.dx, delta * place.dy, 0, plane.vectorU);
    matrix.multiplyXYZ(delta * delta * place.ddx, delta * delta * place.ddy, 0, plane.vectorV);
    return plane;
  }

  override rangeBetweenFractions(fraction0: number, fraction1: number, transform?: Transform): Range3d {
    const range = Range3d.createNull();
    const slopes = axes.map((axis) => (direction: Vector3d) => {
      transform?.multiplyVector(direction, direction);
      return direction[axis];
    });
    for (const fraction of [
      fraction0,
      ...slopes.flatMap((slope) => this.findTurns(slope, fraction0, fraction1)),
      fraction1,
    ])
      range.extendPoint(this.fractionToPoint(fraction, scratchRay.origin), transform);
    return range;
  }

  /** Returns where a coordinate turns back, in order, given how fast it changes along a direction. */
  private findTurns(getSlope: (direction: Vector3d) => number, fraction0: number, fraction1: number): number[] {
    const slope = new CoordinateSlope(this, getSlope);
    const numSteps = Geometry.clamp(Math.ceil(30 * Math.abs(fraction1 - fraction0)), 5, 30);
    const turns: number[] = [];
    let [fractionBefore, slopeBefore] = [fraction0, 0];
    for (let i = 0; i <= numSteps; i++) {
      const fraction = Geometry.interpolate(fraction0, i / numSteps, fraction1);
      slope.evaluate(fraction);
      const { currentF } = slope;
      const turn =
        slopeBefore * currentF < 0
          ? findRootBetween(slope, fractionBefore, slopeBefore, fraction, currentF)
          : undefined;
      if (turn !== undefined) turns.push(turn);
      // A coordinate that stands still for a moment has turned when it runs the other way afterwards.
      if (currentF !== 0) [fractionBefore, slopeBefore] = [fraction, currentF];
    }
    return turns;
  }

  extendRange(range: Range3d, transform?: Transform): void {
    range.extendRange(this.rangeBetweenFractions(0, 1, transform));
  }

  isInPlane(plane: Plane3dByOriginAndUnitNormal): boolean {
    const { matrix } = this.localToWorld;
    return (
      plane.isPointInPlane(this.startPoint()) &&
      plane.isPointInPlane(this.endPoint()) &&
      Geometry.isSmallAngleRadians(plane.velocity(matrix.columnX())) &&
      Geometry.isSmallAngleRadians(plane.velocity(matrix.columnY()))
    );
  }

  appendPlaneIntersectionPoints(plane: Plane3d, result: CurveLocationDetail[]): number {
    const numBefore = result.length;
    // Between two turns the curve only comes nearer, or only goes away: it can't cross the plane twice.
    const turns = this.findTurns((direction) => plane.velocity(direction), 0, 1);
    new PlaneCrossingHandler(plane, result).search(this, [0, ...turns, 1]);
    return result.length - numBefore;
  }

  /** A polyline, as an offset of a spiral is no spiral. */
  constructOffsetXY(offsetDistanceOrOptions: number | OffsetOptions): CurvePrimitive | undefined {
    const { leftOffsetDistance, strokeOptions } = OffsetOptions.create(offsetDistanceOrOptions);
    const handler = new CurveOffsetXYHandler(this, leftOffsetDistance);
    this.emitStrokableParts(handler, strokeOptions);
    return handler.claimResult();
  }

  // Strokes

  /** The curve as a polyline at equal steps of its fraction. It is made again at each call. */
  get activeStrokes(): LineString3d {
    const strokes = LineString3d.create();
    this.emitStrokes(strokes);
    return strokes;
  }

  /** All strokes are as short as the tightest place asks for. */
  computeStrokeCountForOptions(options?: StrokeOptions): number {
    let curvature = 0;
    let speed = 0;
    const numSamples = 8;
    for (let i = 0; i <= numSamples; i++) {
      const derivatives = this.fractionToPointAnd2Derivatives(i / numSamples, scratchPlane);
      const size = derivatives.vectorU.magnitude();
      if (!(size > 0)) continue;
      speed = Math.max(speed, size);
      const turn = derivatives.vectorU.crossProductMagnitude(derivatives.vectorV);
      curvature = Math.max(curvature, turn / (size * size * size));
    }
    const radians = curvature * speed;
    if (!options) return StrokeOptions.applyAngleTol(undefined, 4, radians, defaultStepRadians);
    let count = curvature > 0 ? options.applyTolerancesToArc(1 / curvature, radians) : 1;
    const { chordTol } = options;
    if (chordTol !== undefined && chordTol > 0) {
      const strokes = Math.ceil(speed * Math.sqrt(curvature / (8 * chordTol)));
      count = Math.max(count, Math.min(strokes, mostStrokes));
    }
    return options.applyMinStrokesPerPrimitive(options.applyMaxEdgeLength(count, speed));
  }

  override emitStrokableParts(handler: IStrokeHandler, options?: StrokeOptions): void {
    handler.startCurvePrimitive(this);
    // The length may be asked for beyond the ends.
    const isLength = handler instanceof CurveLengthContext;
    const start = isLength ? Math.min(0, handler.getFraction0(), handler.getFraction1()) : 0;
    const end = isLength ? Math.max(1, handler.getFraction0(), handler.getFraction1()) : 1;
    const count = this.computeStrokeCountForOptions(options) * Math.ceil(end - start);
    handler.announceIntervalForUniformStepStrokes(this, count, start, end);
    handler.endCurvePrimitive(this);
  }
}

/** How fast a coordinate changes along a curve. */
class CoordinateSlope extends NewtonEvaluatorRtoR {
  private readonly curve: CurvePrimitive;
  private readonly getSlope: (direction: Vector3d) => number;

  constructor(curve: CurvePrimitive, getSlope: (direction: Vector3d) => number) {
    super();
    this.curve = curve;
    this.getSlope = getSlope;
  }

  evaluate(fraction: number): boolean {
    this.currentF = this.getSlope(this.curve.fractionToPointAndDerivative(fraction, scratchRay).direction);
    return true;
  }
}

class PlaneCrossingHandler extends CurveRootStrokeHandler {
  private readonly plane: Plane3d;
  private readonly details: Detail[];

  constructor(plane: Plane3d, details: Detail[]) {
    super();
    this.plane = plane;
    this.details = details;
  }

  /** Looks for one crossing between each two neighbours of the fractions. */
  search(curve: CurvePrimitive, fractions: readonly number[]): void {
    this.startCurvePrimitive(curve);
    const values = fractions.map((fraction) => {
      this.evaluate(fraction);
      return this.currentF;
    });
    this.searchCrossings(fractions, values);
  }

  protected evaluateRay({ origin }: Ray3d): number {
    return this.plane.altitude(origin);
  }

  protected announceCandidate(curve: CurvePrimitive, fraction: number, point: Point3d): void {
    this.details.push(CurveLocationDetail.createCurveFractionPoint(curve, fraction, point));
  }

  announceSegmentInterval(): void {}
}

// Scratch space: each call overwrites these.
const place = createSpiralPlace();
const scratchPlane = Plane3dByOriginAndVectors.createXYPlane();
const scratchRay = Ray3d.createZero();
