/*
 * Models a bent round pipe as two radii, a sweep and a local frame, and answers questions about
 * its points, sections, extent and equality. The factories all lead to one that makes the sweep
 * non-negative by turning the frame over, so the evaluators need no case for clockwise pipes.
 * These work out a position from the sines and cosines of two angles in local coordinates, and the
 * frame then takes it to world coordinates. The radii are therefore local lengths, which a scaled
 * frame stretches.
 */
import { Arc3d } from "#geometry/curves/Arc3d.ts";
import { Loop } from "#geometry/curves/chains/Loop.ts";
import { Path } from "#geometry/curves/chains/Path.ts";
import type { GeometryHandler } from "#geometry/curves/GeometryHandler.ts";
import type { GeometryQuery } from "#geometry/curves/GeometryQuery.ts";
import { Angle } from "#geometry/foundation/Angle.ts";
import { AngleSweep } from "#geometry/foundation/AngleSweep.ts";
import { AxisOrder, Geometry } from "#geometry/foundation/Geometry.ts";
import { Vector2d } from "#geometry/foundation/Point2d.ts";
import { type Point3d, Vector3d } from "#geometry/foundation/Point3d.ts";
import { Range1d } from "#geometry/foundation/Range1d.ts";
import type { Range3d } from "#geometry/foundation/Range3d.ts";
import type { XYAndZ } from "#geometry/foundation/XYZProps.ts";
import { Matrix3d } from "#geometry/matrices/Matrix3d.ts";
import { Transform } from "#geometry/matrices/Transform.ts";
import { Plane3dByOriginAndVectors } from "#geometry/planes/Plane3dByOriginAndVectors.ts";
import { FrameSolid } from "./FrameSolid.ts";
import { rangeOfRotation } from "./rotationRange.ts";
import type { IsoParametricSurface } from "./UVSurface.ts";

/**
 * A round pipe bent along a circular arc: a torus or a part of it. In local coordinates the arc starts on the x axis and
 * turns counterclockwise in the xy plane. u goes once round the pipe, v along it.
 */
export class TorusPipe extends FrameSolid implements IsoParametricSurface {
  private readonly _radiusA: number;
  private readonly _radiusB: number;
  /**
   * Not negative: `createInFrame` turns negative sweeps over, and `clone` copies one that is
   * already settled.
   */
  private readonly _sweep: Angle;
  /**
   * Only a record of how the pipe was made; the geometry is already complete in the frame and the
   * sweep.
   */
  private readonly _isReversed: boolean;

  /**
   * Keeps the sweep object it is given, so callers pass one that nobody else changes.
   */
  private constructor(
    localToWorld: Transform,
    majorRadius: number,
    minorRadius: number,
    sweep: Angle,
    isReversed: boolean,
    capped: boolean,
  ) {
    super(localToWorld, capped);
    this._radiusA = majorRadius;
    this._radiusB = minorRadius;
    this._sweep = sweep;
    this._isReversed = isReversed;
  }

  /** A clockwise sweep is kept as a counterclockwise one in a frame that is turned over. */
  static createInFrame(
    frame: Transform,
    majorRadius: number,
    minorRadius: number,
    sweep: Angle,
    capped: boolean,
  ): TorusPipe {
    const localToWorld = frame.clone();
    const isReversed = sweep.radians < 0;
    // Negating two columns keeps the handedness of the frame. With a sweep of -90 degrees the pipe
    // ends on the old -y axis, which is the new +y axis, where +90 degrees leads.
    if (isReversed) localToWorld.matrix.scaleColumnsInPlace(1, -1, -1);
    const ownSweep = isReversed ? sweep.cloneScaled(-1) : sweep.clone();
    return new TorusPipe(localToWorld, majorRadius, minorRadius, ownSweep, isReversed, capped);
  }

  /** The arc starts on x and turns towards y. Parallel vectors have the z direction as their axis. */
  static createQvfTorusPipe(
    center: XYAndZ,
    vectorX: XYAndZ,
    vectorY: XYAndZ,
    majorRadius: number,
    minorRadius: number,
    sweep: Angle,
    capped: boolean,
  ): TorusPipe {
    // Only the axis is made a unit vector here; the x and y vectors go into the frame as given, so
    // their lengths scale the radii.
    const vectorZ = Vector3d.createFrom(vectorX).unitCrossProductWithDefault(vectorY, 0, 0, 1);
    const frame = Transform.createOriginAndMatrixColumns(center, vectorX, vectorY, vectorZ);
    return TorusPipe.createInFrame(frame, majorRadius, minorRadius, sweep, capped);
  }

  /** A pipe around an arc. An elliptic one counts as the circular arc of its first radius. */
  static createAlongArc(arc: Arc3d, minorRadius: number, capped: boolean): TorusPipe | undefined {
    const { startAngle, startRadians, sweepRadians } = arc.sweep;
    const startsAtZero = Angle.isAlmostEqualRadiansAllowPeriodShift(startRadians, 0);
    // A pipe has no start angle of its own, so the x axis must point to the start of the arc. An
    // arc from 30 to 120 degrees gets a basis turned by 30 degrees and a sweep of 90.
    const { center, vector0, vector90 } = startsAtZero ? arc : arc.cloneInRotatedBasis(startAngle);
    const axes = Matrix3d.createRigidFromColumns(vector0, vector90, AxisOrder.XYZ);
    if (!axes) return undefined;
    const frame = Transform.createOriginAndMatrix(center, axes);
    const sweep = Angle.createRadians(sweepRadians);
    // The rigid axes have lost the length of `vector0`, so it comes back as the major radius.
    return TorusPipe.createInFrame(frame, vector0.magnitude(), minorRadius, sweep, capped);
  }

  get solidPrimitiveType(): "torusPipe" {
    return "torusPipe";
  }

  /**
   * Without caps, only a full turn closes the pipe, since its ends then meet.
   */
  get isClosedVolume(): boolean {
    return this._capped || this._sweep.isFullCircle;
  }

  getMajorRadius(): number {
    return this._radiusA;
  }
  getMinorRadius(): number {
    return this._radiusB;
  }
  getSweepAngle(): Angle {
    return this._sweep.clone();
  }
  /** Whether it was created with a clockwise sweep. */
  getIsReversed(): boolean {
    return this._isReversed;
  }

  clone(): TorusPipe {
    // Goes straight to the constructor: `createInFrame` would see a sweep that is no longer
    // negative and lose the reversed flag.
    const { _radiusA, _radiusB, _sweep, _isReversed, _capped } = this;
    return new TorusPipe(this._localToWorld.clone(), _radiusA, _radiusB, _sweep.clone(), _isReversed, _capped);
  }

  protected reverseZ(): void {
    this.negateZColumn();
  }

  /** Caps make no difference to a full torus. */
  isAlmostEqual(other: GeometryQuery): boolean {
    // The reversed flag isn't compared, so a clockwise pipe equals a counterclockwise one with the
    // same resulting frame. Sweeps that differ by a full turn stay different.
    return (
      other instanceof TorusPipe &&
      (this._capped === other._capped || this._sweep.isFullCircle) &&
      this._localToWorld.isAlmostEqual(other._localToWorld) &&
      Geometry.isSameCoordinate(this._radiusA, other._radiusA) &&
      Geometry.isSameCoordinate(this._radiusB, other._radiusB) &&
      this._sweep.isAlmostEqualNoPeriodShift(other._sweep)
    );
  }

  /**
   * Doesn't clamp: a fraction beyond 0 to 1 continues past the ends of the pipe.
   */
  vFractionToRadians(v: number): number {
    return v * this._sweep.radians;
  }

  /** The circle around the pipe. */
  constantVSection(vFraction: number): Loop {
    const theta = this.vFractionToRadians(vFraction);
    const c = Math.cos(theta);
    const s = Math.sin(theta);
    const center = this.localPoint(this._radiusA * c, this._radiusA * s, 0);
    // Points away from the axis, so the circle starts at the outermost point, as u = 0 does in
    // `uvFractionToPoint`.
    const vector0 = this.localVector(this._radiusB * c, this._radiusB * s, 0);
    return Loop.create(Arc3d.create(center, vector0, this.localVector(0, 0, this._radiusB)));
  }

  /** The arc along the pipe. */
  constantUSection(uFraction: number): Path {
    const phi = 2 * Math.PI * uFraction;
    // With radii 5 and 2, this is 7 on the outside (u = 0) and 3 on the inside (u = 0.5).
    const radius = this._radiusA + this._radiusB * Math.cos(phi);
    const center = this.localPoint(0, 0, this._radiusB * Math.sin(phi));
    const sweep = AngleSweep.createStartEndRadians(0, this._sweep.radians);
    return Path.create(Arc3d.create(center, this.localVector(radius, 0, 0), this.localVector(0, radius, 0), sweep));
  }

  uvFractionToPoint(u: number, v: number, result?: Point3d): Point3d {
    const theta = this.vFractionToRadians(v);
    const phi = 2 * Math.PI * u;
    const radius = this._radiusA + this._radiusB * Math.cos(phi);
    return this.localPoint(radius * Math.cos(theta), radius * Math.sin(theta), this._radiusB * Math.sin(phi), result);
  }

  uvFractionToPointAndTangents(u: number, v: number, result?: Plane3dByOriginAndVectors): Plane3dByOriginAndVectors {
    const plane = result ?? Plane3dByOriginAndVectors.createXYPlane();
    const theta = this.vFractionToRadians(v);
    const phi = 2 * Math.PI * u;
    const c = Math.cos(theta);
    const s = Math.sin(theta);
    const across = this._radiusB * Math.cos(phi);
    const up = this._radiusB * Math.sin(phi);
    const radius = this._radiusA + across;
    // The tangents are derivatives by the fractions and not by the angles, so each carries the
    // full angle that its fraction spans.
    const uScale = 2 * Math.PI;
    const vScale = this._sweep.radians * radius;
    this.localPoint(radius * c, radius * s, up, plane.origin);
    // The derivative of `radius` by phi is `-up`, and that of `up` is `across`.
    this.localVector(-uScale * c * up, -uScale * s * up, uScale * across, plane.vectorU);
    this.localVector(-vScale * s, vScale * c, 0, plane.vectorV);
    return plane;
  }

  maxIsoParametricDistance(): Vector2d {
    const { matrix } = this._localToWorld;
    const scale = Math.max(matrix.columnXMagnitude(), matrix.columnYMagnitude());
    // The circle leans into z as well as into the xy plane, so the largest of the three column
    // lengths counts.
    const aroundPipe = 2 * Math.PI * Math.abs(this._radiusB) * Math.max(scale, matrix.columnZMagnitude());
    // The longest arc runs along the outside. In an unscaled frame, radii 5 and 2 with a sweep of
    // 90 degrees give 7 * PI / 2, about 11.
    return Vector2d.create(aroundPipe, scale * (this._radiusA + Math.abs(this._radiusB)) * this._sweep.radians);
  }

  extendRange(range: Range3d, transform?: Transform): void {
    // Combining the transforms first gives the box of the transformed pipe itself, which can be
    // tighter than a transformed box.
    const frame = transform ? transform.multiplyTransformTransform(this._localToWorld) : this._localToWorld;
    const { origin, matrix } = frame;
    const low = origin.clone();
    const high = origin.clone();
    const around = Range1d.createNull();
    for (let axis = 0; axis < 3; axis++) {
      const z = matrix.at(axis, 2);
      // For each world axis, `a` is the component of the direction from the centre to a place on
      // the arc. The middle of the pipe lies at `_radiusA * a` there.
      rangeOfRotation(matrix.at(axis, 0), matrix.at(axis, 1), this._sweep.radians, around);
      // The distance of the farthest point around the pipe along an axis is a convex function of the place on the pipe.
      const reach = (a: number) => this._radiusB * Math.hypot(a, z);
      // Because of that convexity, the two ends of the interval are enough. In an unscaled frame
      // with radii 5 and 2, a full torus has `a` from -1 to 1 along x, giving -7 to 7; along z,
      // `a` is 0 and the reach is 2.
      const lowest = Math.min(...[around.low, around.high].map((a) => this._radiusA * a - reach(a)));
      const highest = Math.max(...[around.low, around.high].map((a) => this._radiusA * a + reach(a)));
      low.setAt(axis, origin.at(axis) + lowest);
      high.setAt(axis, origin.at(axis) + highest);
    }
    range.extend(low);
    range.extend(high);
  }

  dispatchToGeometryHandler<Result>(handler: GeometryHandler<Result>): Result | undefined {
    return handler.handleTorusPipe(this);
  }
}
