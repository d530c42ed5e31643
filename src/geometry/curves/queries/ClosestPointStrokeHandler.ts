import {
  CurveExtendMode,
  CurveExtendOptions,
  type VariantCurveExtendParameter,
} from "#geometry/curves/CurveExtendOptions.ts";
import { CurveLocationDetail } from "#geometry/curves/CurveLocationDetail.ts";
import type { CurvePrimitive } from "#geometry/curves/CurvePrimitive.ts";
import { Geometry } from "#geometry/foundation/Geometry.ts";
import { Point3d } from "#geometry/foundation/Point3d.ts";
import type { XYAndZ } from "#geometry/foundation/XYZProps.ts";
import { Newton1dUnboundedApproximateDerivative } from "#geometry/numerics/newton/Newton1dUnboundedApproximateDerivative.ts";
import { SmallSystem } from "#geometry/numerics/SmallSystem.ts";
import type { Ray3d } from "#geometry/planes/Ray3d.ts";
import { CurveRootStrokeHandler } from "./CurveRootStrokeHandler.ts";

const { resolveVariantCurveExtendParameterToCurveExtendMode: modeAtEnd } = CurveExtendOptions;

/**
 * Finds the point of a curve closest to a point in space: one of its ends, or a place where the line between the two
 * points is perpendicular to the curve.
 */
export class ClosestPointStrokeHandler extends CurveRootStrokeHandler {
  private readonly spacePoint: Point3d;
  private readonly extend: VariantCurveExtendParameter;
  private readonly xyOnly: boolean;
  private closestPoint: CurveLocationDetail | undefined;

  /** @param xyOnly whether to ignore all z coordinates */
  constructor(
    spacePoint: XYAndZ,
    extend: VariantCurveExtendParameter = false,
    result?: CurveLocationDetail,
    xyOnly: boolean = false,
  ) {
    super();
    this.spacePoint = new Point3d(spacePoint.x, spacePoint.y, spacePoint.z);
    this.extend = extend;
    this.xyOnly = xyOnly;
    // Farther away than any curve
    this.closestPoint = result && CurveLocationDetail.create(undefined, result);
    if (result) result.a = Geometry.largeCoordinateResult;
  }

  /** The closest point with its distance as `a`; `undefined` when no curve was announced. */
  claimResult(): CurveLocationDetail | undefined {
    const { closestPoint: closest } = this;
    if (!closest?.curve) return undefined;
    // Beyond the strokes only this search gets there: from an end out to the curve's extension.
    this._curve = closest.curve;
    this._parentCurvePrimitive = undefined;
    const solver = new Newton1dUnboundedApproximateDerivative(this);
    solver.setX(closest.fraction);
    solver.runIterations();
    const fraction = CurveExtendOptions.correctFraction(this.extend, solver.getX());
    if (Number.isFinite(fraction)) this.announceSolutionFraction(fraction);
    return this.closestPoint;
  }

  override announceIntervalForUniformStepStrokes(
    curve: CurvePrimitive,
    numStrokes: number,
    fraction0: number,
    fraction1: number,
  ): void {
    this.startCurvePrimitive(curve);
    this.announceSolutionFraction(0);
    this.announceSolutionFraction(1);
    super.announceIntervalForUniformStepStrokes(curve, numStrokes, fraction0, fraction1);
  }

  announceSegmentInterval(
    curve: CurvePrimitive,
    point0: Point3d,
    point1: Point3d,
    _numStrokes: number,
    fraction0: number,
    fraction1: number,
  ): void {
    const { spacePoint, extend } = this;
    const projected = this.xyOnly
      ? SmallSystem.lineSegment3dXYClosestPointUnbounded(point0, point1, spacePoint)
      : SmallSystem.lineSegment3dClosestPointUnbounded(point0, point1, spacePoint);
    // Only the first and the last piece of a curve can be extended.
    const local = CurveExtendOptions.correctFraction(
      [
        fraction0 === 0 ? modeAtEnd(extend, 0) : CurveExtendMode.None,
        fraction1 === 1 ? modeAtEnd(extend, 1) : CurveExtendMode.None,
      ],
      projected ?? 0,
    );
    this.announceCandidate(curve, fraction0 + local * (fraction1 - fraction0), point0.interpolate(local, point1));
  }

  /** Where strokes are too coarse to see the closest point, it is found from the closest of their ends. */
  protected override announceSample(curve: CurvePrimitive, fraction: number, point: Point3d): void {
    this.announceCandidate(curve, fraction, point);
  }

  protected evaluateRay(ray: Ray3d): number {
    return this.xyOnly ? ray.dotProductToPointXY(this.spacePoint) : ray.dotProductToPoint(this.spacePoint);
  }

  protected announceCandidate(curve: CurvePrimitive, fraction: number, point: Point3d): void {
    const { spacePoint, closestPoint: closest } = this;
    const distance = this.xyOnly ? spacePoint.distanceXY(point) : spacePoint.distance(point);
    if (closest && !(distance <= closest.a)) return;
    this.closestPoint = CurveLocationDetail.createCurveFractionPointDistance(
      this._parentCurvePrimitive ?? curve,
      fraction,
      point,
      distance,
      closest,
    );
  }
}
