import type { AnyCurve, CurveCollection } from "#geometry/curves/chains/CurveCollection.ts";
import type { GeometryHandler } from "#geometry/curves/GeometryHandler.ts";
import type { GeometryQuery } from "#geometry/curves/GeometryQuery.ts";
import { Vector3d } from "#geometry/foundation/Point3d.ts";
import type { Range3d } from "#geometry/foundation/Range3d.ts";
import type { XYAndZ } from "#geometry/foundation/XYZProps.ts";
import { Transform } from "#geometry/matrices/Transform.ts";
import { SolidPrimitive } from "./SolidPrimitive.ts";
import { SweepContour } from "./SweepContour.ts";

/** A planar contour extruded along a vector. */
export class LinearSweep extends SolidPrimitive {
  private readonly _contour: SweepContour;
  private readonly _direction: Vector3d;

  private constructor(contour: SweepContour, direction: Vector3d, capped: boolean) {
    super(capped);
    this._contour = contour;
    this._direction = direction;
  }

  /** Keeps the curves themselves. `undefined` when they span no plane, not even with the vector. */
  static create(contour: AnyCurve, vector: XYAndZ, capped: boolean): LinearSweep | undefined {
    const sweepContour = SweepContour.createForLinearSweep(contour, vector);
    return sweepContour && new LinearSweep(sweepContour, Vector3d.createFrom(vector), capped);
  }

  get solidPrimitiveType(): "linearSweep" {
    return "linearSweep";
  }

  get isClosedVolume(): boolean {
    return this._capped && this.getCurvesRef().isAnyRegion();
  }

  /** The curves themselves. */
  getCurvesRef(): CurveCollection {
    return this._contour.curves;
  }
  getSweepContourRef(): SweepContour {
    return this._contour;
  }
  cloneSweepVector(): Vector3d {
    return this._direction.clone();
  }

  clone(): LinearSweep {
    return new LinearSweep(this._contour.clone(), this._direction.clone(), this._capped);
  }

  tryTransformInPlace(transform: Transform): boolean {
    if (transform.matrix.isSingular() || !this._contour.tryTransformInPlace(transform)) return false;
    transform.multiplyVector(this._direction, this._direction);
    return true;
  }

  isAlmostEqual(other: GeometryQuery): boolean {
    return (
      other instanceof LinearSweep &&
      this._capped === other._capped &&
      this._contour.isAlmostEqual(other._contour) &&
      this._direction.isAlmostEqual(other._direction)
    );
  }

  getConstructiveFrame(): Transform {
    return this._contour.localToWorld.clone();
  }

  constantVSection(vFraction: number): CurveCollection | undefined {
    const section = this._contour.curves.clone();
    const translation = Transform.createTranslation(this._direction.scale(vFraction));
    return section.tryTransformInPlace(translation) ? section : undefined;
  }

  extendRange(range: Range3d, transform?: Transform): void {
    const translation = Transform.createTranslation(this._direction);
    this._contour.curves.extendRange(range, transform);
    this._contour.curves.extendRange(range, transform?.multiplyTransformTransform(translation) ?? translation);
  }

  dispatchToGeometryHandler<Result>(handler: GeometryHandler<Result>): Result | undefined {
    return handler.handleLinearSweep(this);
  }
}
