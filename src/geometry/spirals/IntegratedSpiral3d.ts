import type { GeometryQuery } from "#geometry/curves/GeometryQuery.ts";
import { Angle } from "#geometry/foundation/Angle.ts";
import { AngleSweep } from "#geometry/foundation/AngleSweep.ts";
import { AxisOrder, Geometry } from "#geometry/foundation/Geometry.ts";
import { Segment1d } from "#geometry/foundation/Segment1d.ts";
import { Matrix3d } from "#geometry/matrices/Matrix3d.ts";
import { Transform } from "#geometry/matrices/Transform.ts";
import { gaussRules } from "#geometry/numerics/gaussRules.ts";
import { NormalizedTransition } from "./NormalizedTransition.ts";
import { TransitionConditionalProperties } from "./TransitionConditionalProperties.ts";
import { type SpiralPlace, TransitionSpiral3d } from "./TransitionSpiral3d.ts";

const { x: gaussX, w: gaussW } = gaussRules[2];
/** On a stretch that turns by no more than this, the quadrature is as exact as the numbers. */
const largestTurn = 0.04;
/** Keeps spirals with huge turns from taking seconds, at the cost of exactness. */
const mostIntervals = 10_000;

/**
 * A spiral whose curvature follows a law of the distance along it, such as a clothoid. Fractions are proportional to
 * distance.
 */
export class IntegratedSpiral3d extends TransitionSpiral3d {
  readonly evaluator: NormalizedTransition;
  /** The radii at start and end of the design. */
  readonly radius01: Segment1d;
  /** The bearings there in radians, from the x axis of the frame. They may be more than a full turn apart. */
  readonly bearing01: Segment1d;
  private _arcLength: number;
  private curvature0 = 0;
  private curvature1 = 0;
  /** x and y at equal steps of the whole design. */
  private table = new Float64Array(0);

  /** Adopts the objects without copying. The length must agree with radii and bearings. */
  constructor(
    spiralType: string,
    evaluator: NormalizedTransition,
    radius01: Segment1d,
    bearing01: Segment1d,
    activeFractionInterval: Segment1d,
    localToWorld: Transform,
    arcLength: number,
    properties?: TransitionConditionalProperties,
  ) {
    super(spiralType, localToWorld, activeFractionInterval, properties);
    this.evaluator = evaluator;
    this.radius01 = radius01;
    this.bearing01 = bearing01;
    this._arcLength = arcLength;
    this.refreshComputedProperties();
  }

  /**
   * The spiral between two radii and bearings.
   * @param bearing01 as a segment in radians when they are more than a full turn apart
   * @param typeName the law of the curvature: "clothoid", "bloss", "biquadratic", "sine" or "cosine"
   * @returns `undefined` for an unknown law, and when no length makes the spiral turn so far
   */
  static createRadiusRadiusBearingBearing(
    radius01: Segment1d,
    bearing01: AngleSweep | Segment1d,
    activeFractionInterval: Segment1d = Segment1d.create(0, 1),
    localToWorld: Transform = Transform.createIdentity(),
    typeName: string = "clothoid",
  ): IntegratedSpiral3d | undefined {
    const evaluator = NormalizedTransition.findEvaluator(typeName);
    const bearings =
      bearing01 instanceof AngleSweep
        ? Segment1d.create(bearing01.startRadians, bearing01.endRadians)
        : bearing01.clone();
    const { x0, x1 } = radius01;
    const length = TransitionSpiral3d.radiusRadiusSweepRadiansToArcLength(x0, x1, bearings.signedDelta());
    if (!evaluator || length === undefined || !Number.isFinite(length)) return undefined;
    const [start, end] = [Angle.createRadians(bearings.x0), Angle.createRadians(bearings.x1)];
    return new IntegratedSpiral3d(
      typeName,
      evaluator,
      radius01.clone(),
      bearings,
      activeFractionInterval.clone(),
      localToWorld.clone(),
      length,
      new TransitionConditionalProperties(x0, x1, start, end),
    );
  }

  /**
   * The spiral of a given length, which settles how far it turns. `undefined` for an unknown law.
   * @param startRadians the bearing at its start
   */
  static createRadiusRadiusBearingLength(
    radius01: Segment1d,
    startRadians: number,
    arcLength: number,
    activeFractionInterval: Segment1d = Segment1d.create(0, 1),
    localToWorld: Transform = Transform.createIdentity(),
    typeName: string = "clothoid",
  ): IntegratedSpiral3d | undefined {
    const evaluator = NormalizedTransition.findEvaluator(typeName);
    const { x0, x1 } = radius01;
    const curvatures = TransitionSpiral3d.radiusToCurvature(x0) + TransitionSpiral3d.radiusToCurvature(x1);
    const endRadians = startRadians + 0.5 * arcLength * curvatures;
    if (!evaluator || !Number.isFinite(endRadians)) return undefined;
    return new IntegratedSpiral3d(
      typeName,
      evaluator,
      radius01.clone(),
      Segment1d.create(startRadians, endRadians),
      activeFractionInterval.clone(),
      localToWorld.clone(),
      arcLength,
      new TransitionConditionalProperties(x0, x1, Angle.createRadians(startRadians), undefined, arcLength),
    );
  }

  /** The length of the whole design: negative when a mirror has turned it round. */
  get arcLength(): number {
    return this._arcLength;
  }

  clone(): IntegratedSpiral3d {
    return new IntegratedSpiral3d(
      this.spiralType,
      this.evaluator,
      this.radius01.clone(),
      this.bearing01.clone(),
      this.activeFractionInterval.clone(),
      this.localToWorld.clone(),
      this._arcLength,
      this.designProperties?.clone(),
    );
  }

  isAlmostEqual(other: GeometryQuery): boolean {
    return (
      other instanceof IntegratedSpiral3d &&
      this.evaluator === other.evaluator &&
      this.radius01.isAlmostEqual(other.radius01) &&
      Angle.isAlmostEqualRadiansAllowPeriodShift(this.bearing01.x0, other.bearing01.x0) &&
      Geometry.isSmallAngleRadians(this.bearing01.signedDelta() - other.bearing01.signedDelta()) &&
      this.localToWorld.isAlmostEqual(other.localToWorld) &&
      Geometry.isSameCoordinate(this._arcLength, other._arcLength) &&
      this.activeFractionInterval.isAlmostEqual(other.activeFractionInterval)
    );
  }

  private refreshComputedProperties(): void {
    this.curvature0 = TransitionSpiral3d.radiusToCurvature(this.radius01.x0);
    this.curvature1 = TransitionSpiral3d.radiusToCurvature(this.radius01.x1);
    const turn = Math.abs(this._arcLength) * Math.max(Math.abs(this.curvature0), Math.abs(this.curvature1));
    // An even number, as some laws change in the middle
    const count = 2 * Math.min(Math.max(8, Math.ceil(turn / largestTurn / 2)), mostIntervals);
    const table = new Float64Array(2 * count + 2);
    const end = { x: 0, y: 0 };
    for (let i = 1; i <= count; i++) {
      this.addWay((i - 1) / count, i / count, end);
      table[2 * i] = end.x;
      table[2 * i + 1] = end.y;
    }
    this.table = table;
  }

  /** Adds the way between two places that are close to each other. */
  private addWay(from: number, to: number, result: { x: number; y: number }): void {
    const { _arcLength: length, curvature0, evaluator } = this;
    const start = this.bearing01.x0;
    const turn = length * curvature0;
    const change = length * (this.curvature1 - curvature0);
    const step = to - from;
    let x = 0;
    let y = 0;
    for (let i = 0; i < 3; i++) {
      const u = from + gaussX[i] * step;
      const bearing = start + turn * u + change * evaluator.fractionToArea(u);
      x += gaussW[i] * Math.cos(bearing);
      y += gaussW[i] * Math.sin(bearing);
    }
    result.x += length * step * x;
    result.y += length * step * y;
  }

  // Indexed by fractions of the whole design

  globalFractionToBearingRadians(globalFraction: number): number {
    const { curvature0, curvature1 } = this;
    const turn =
      curvature0 * globalFraction + (curvature1 - curvature0) * this.evaluator.fractionToArea(globalFraction);
    return this.bearing01.x0 + this._arcLength * turn;
  }

  globalFractionToCurvature(globalFraction: number): number {
    const { curvature0, curvature1 } = this;
    return curvature0 + (curvature1 - curvature0) * this.evaluator.fractionToCurvatureFraction(globalFraction);
  }

  protected evaluatePoint(globalFraction: number, result: SpiralPlace): void {
    const { table } = this;
    const count = table.length / 2 - 1;
    const index = Geometry.clamp(Math.round(globalFraction * count), 0, count);
    result.x = table[2 * index];
    result.y = table[2 * index + 1];
    let from = index / count;
    // Beyond the ends there is no table.
    const numSteps = Math.min(Math.ceil(Math.abs(globalFraction - from) * count), mostIntervals);
    const step = (globalFraction - from) / numSteps;
    for (let i = 0; i < numSteps; i++) {
      this.addWay(from, from + step, result);
      from += step;
    }
  }

  protected evaluateDerivatives(globalFraction: number, result: SpiralPlace): void {
    const { _arcLength: length } = this;
    const bearing = this.globalFractionToBearingRadians(globalFraction);
    const turn = length * this.globalFractionToCurvature(globalFraction);
    result.dx = length * Math.cos(bearing);
    result.dy = length * Math.sin(bearing);
    result.ddx = -turn * result.dy;
    result.ddy = turn * result.dx;
  }

  protected scaleDesign(scale: number): void {
    this.radius01.set(this.radius01.x0 * scale, this.radius01.x1 * scale);
    this._arcLength *= scale;
    this.refreshComputedProperties();
  }

  /** The frame has y to the left of the design's direction, whichever way the spiral bends or is run through. */
  override fractionToFrenetFrame(fraction: number, result?: Transform): Transform | undefined {
    const axes = Matrix3d.createRigidFromMatrix3d(this.localToWorld.matrix, AxisOrder.XYZ);
    if (!axes) return undefined;
    const bearing = this.globalFractionToBearingRadians(this.activeFractionInterval.fractionToPoint(fraction));
    axes.applyGivensColumnOp(0, 1, Math.cos(bearing), Math.sin(bearing));
    return Transform.createRefs(this.fractionToPoint(fraction), axes, result);
  }

  override getFractionToDistanceScale(): number | undefined {
    const { matrix } = this.localToWorld;
    return matrix.isRigid() ? Math.abs(this._arcLength * this.activeFractionInterval.signedDelta()) : undefined;
  }
}
