import type { AnyCurve, CurveCollection } from "#geometry/curves/chains/CurveCollection.ts";
import type { GeometryHandler } from "#geometry/curves/GeometryHandler.ts";
import type { GeometryQuery } from "#geometry/curves/GeometryQuery.ts";
import type { Angle } from "#geometry/foundation/Angle.ts";
import { AxisOrder } from "#geometry/foundation/Geometry.ts";
import type { Range3d } from "#geometry/foundation/Range3d.ts";
import { Matrix3d } from "#geometry/matrices/Matrix3d.ts";
import { Transform } from "#geometry/matrices/Transform.ts";
import type { Ray3d } from "#geometry/planes/Ray3d.ts";
import { extendRangeByRotatedCurve } from "./rotationRange.ts";
import { SolidPrimitive, type SolidPrimitiveConstructiveFrameOptions } from "./SolidPrimitive.ts";
import { SweepContour } from "./SweepContour.ts";

export interface RotationalSweepConstructiveFrameOptions extends SolidPrimitiveConstructiveFrameOptions {
  /** Makes the x axis point from the axis of rotation to the contour, and the y axis to where the contour moves. */
  readonly alignToSweep?: boolean;
}

/** A planar contour turned around an axis in its plane. */
export class RotationalSweep extends SolidPrimitive {
  private readonly _contour: SweepContour;
  /** With a direction of length 1. */
  private readonly _normalizedAxis: Ray3d;
  private readonly _sweepAngle: Angle;

  private constructor(contour: SweepContour, normalizedAxis: Ray3d, sweepAngle: Angle, capped: boolean) {
    super(capped);
    this._contour = contour;
    this._normalizedAxis = normalizedAxis;
    this._sweepAngle = sweepAngle;
  }

  /**
   * Keeps the curves and the axis themselves, and gives the axis a direction of length 1. `undefined` when the direction
   * is zero, or the curves and the axis span no plane.
   */
  static create(contour: AnyCurve, axis: Ray3d, sweepAngle: Angle, capped: boolean): RotationalSweep | undefined {
    if (!axis.direction.normalizeInPlace()) return undefined;
    const sweepContour = SweepContour.createForRotation(contour, axis);
    return sweepContour && new RotationalSweep(sweepContour, axis, sweepAngle.clone(), capped);
  }

  get solidPrimitiveType(): "rotationalSweep" {
    return "rotationalSweep";
  }

  get isClosedVolume(): boolean {
    return this.getCurves().isAnyRegion() && (this._capped || this._sweepAngle.isFullCircle);
  }

  /** The curves themselves. */
  getCurves(): CurveCollection {
    return this._contour.curves;
  }
  getSweepContourRef(): SweepContour {
    return this._contour;
  }
  cloneAxisRay(): Ray3d {
    return this._normalizedAxis.clone();
  }
  getSweep(): Angle {
    return this._sweepAngle.clone();
  }

  clone(): RotationalSweep {
    const { _contour, _normalizedAxis, _sweepAngle, _capped } = this;
    return new RotationalSweep(_contour.clone(), _normalizedAxis.clone(), _sweepAngle.clone(), _capped);
  }

  /** False, with nothing changed, for transforms after which the contour would no longer move on circles. */
  tryTransformInPlace(transform: Transform): boolean {
    if (transform.matrix.isSingular() || !this.keepsCircles(transform.matrix)) return false;
    if (!this._contour.tryTransformInPlace(transform)) return false;
    this._normalizedAxis.transformInPlace(transform);
    if (transform.matrix.determinant() < 0) this._sweepAngle.setRadians(-this._sweepAngle.radians);
    return this._normalizedAxis.direction.normalizeInPlace();
  }

  private keepsCircles(matrix: Matrix3d): boolean {
    const axes = matrix.multiplyMatrixMatrix(Matrix3d.createRigidHeadsUp(this._normalizedAxis.direction));
    const x = axes.columnX();
    const y = axes.columnY();
    const z = axes.columnZ();
    const tolerance = 1e-8 * x.magnitude();
    return (
      Math.abs(x.magnitude() - y.magnitude()) <= tolerance &&
      Math.abs(x.dotProduct(y)) <= tolerance * y.magnitude() &&
      Math.abs(x.dotProduct(z)) <= tolerance * z.magnitude() &&
      Math.abs(y.dotProduct(z)) <= tolerance * z.magnitude()
    );
  }

  isAlmostEqual(other: GeometryQuery): boolean {
    return (
      other instanceof RotationalSweep &&
      this._capped === other._capped &&
      this._contour.isAlmostEqual(other._contour) &&
      this._normalizedAxis.isAlmostEqual(other._normalizedAxis) &&
      this._sweepAngle.isAlmostEqualNoPeriodShift(other._sweepAngle)
    );
  }

  /** The frame at the origin of the axis, with its z axis along it and its y axis across the contour. */
  getConstructiveFrame(options?: RotationalSweepConstructiveFrameOptions): Transform | undefined {
    const { origin, direction } = this._normalizedAxis;
    const across = this._contour.localToWorld.matrix.columnZ();
    if (options?.alignToSweep) {
      const { center } = this._contour.curves.range();
      const toContour = this._normalizedAxis.perpendicularPartOfVectorToTarget(center);
      if (direction.tripleProduct(toContour, across) < 0) across.scaleInPlace(-1);
    }
    const axes = Matrix3d.createRigidFromColumns(across, direction, AxisOrder.YZX);
    return axes && Transform.createOriginAndMatrix(origin, axes);
  }

  /** The rotation that takes the contour a fraction of the way. */
  getFractionalRotationTransform(vFraction: number, result?: Transform): Transform {
    const { origin, direction } = this._normalizedAxis;
    const angle = this._sweepAngle.cloneScaled(vFraction);
    const matrix = Matrix3d.createRotationAroundVector(direction, angle) ?? Matrix3d.createIdentity();
    return Transform.createFixedPointAndMatrix(origin, matrix, result);
  }

  constantVSection(vFraction: number): CurveCollection | undefined {
    const section = this._contour.curves.clone();
    return section.tryTransformInPlace(this.getFractionalRotationTransform(vFraction)) ? section : undefined;
  }

  extendRange(range: Range3d, transform?: Transform): void {
    for (const curve of this._contour.curves.collectCurvePrimitives([], true)) {
      extendRangeByRotatedCurve(range, curve, this._normalizedAxis, this._sweepAngle.radians, transform);
    }
  }

  dispatchToGeometryHandler<Result>(handler: GeometryHandler<Result>): Result | undefined {
    return handler.handleRotationalSweep(this);
  }
}
