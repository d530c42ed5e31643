/*
 * Describes an extrusion by a contour and one vector, and derives sections and ranges by shifting
 * the contour's curves along it. The contour also holds the local frame, so a transform has to
 * change the contour and the vector together. Accessors whose names end in `Ref` hand out the
 * objects in use here, not copies.
 */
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
  private readonly contour: SweepContour;
  /**
   * Its length counts as well as its direction: the far end is the contour moved by exactly this
   * vector.
   */
  private readonly direction: Vector3d;

  private constructor(contour: SweepContour, direction: Vector3d, capped: boolean) {
    super(capped);
    this.contour = contour;
    this.direction = direction;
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
    // Caps alone are not enough, because curves that bound no region sweep out an open sheet.
    return this._capped && this.getCurvesRef().isAnyRegion();
  }

  /** The curves themselves. */
  getCurvesRef(): CurveCollection {
    return this.contour.curves;
  }
  getSweepContourRef(): SweepContour {
    return this.contour;
  }
  cloneSweepVector(): Vector3d {
    return this.direction.clone();
  }

  clone(): LinearSweep {
    // Copies both parts, since `tryTransformInPlace` changes both of them in place.
    return new LinearSweep(this.contour.clone(), this.direction.clone(), this._capped);
  }

  tryTransformInPlace(transform: Transform): boolean {
    // The singular check comes first so that the contour is left alone in that case, and the
    // vector changes only after the contour has succeeded.
    if (transform.matrix.isSingular() || !this.contour.tryTransformInPlace(transform)) return false;
    // Transforms a direction, so translation has no effect: moving the sweep leaves (0, 0, 2) as
    // it is, while scaling by 3 makes it (0, 0, 6).
    transform.multiplyVector(this.direction, this.direction);
    return true;
  }

  isAlmostEqual(other: GeometryQuery): boolean {
    return (
      other instanceof LinearSweep &&
      this._capped === other._capped &&
      this.contour.isAlmostEqual(other.contour) &&
      this.direction.isAlmostEqual(other.direction)
    );
  }

  getConstructiveFrame(): Transform {
    return this.contour.localToWorld.clone();
  }

  constantVSection(vFraction: number): CurveCollection | undefined {
    // Cloned because the shift below works in place and would otherwise move the contour itself.
    // With vector (0, 0, 10), a fraction of 0.5 shifts the copy by (0, 0, 5).
    const section = this.contour.curves.clone();
    const translation = Transform.createTranslation(this.direction.scale(vFraction));
    return section.tryTransformInPlace(translation) ? section : undefined;
  }

  extendRange(range: Range3d, transform?: Transform): void {
    // The two end sections are enough, as everything between them lies on straight lines from one
    // to the other. The shift has to apply before the transform: with a scaling by 2 and vector
    // (0, 0, 3), the far end is 6 away, not 3.
    const translation = Transform.createTranslation(this.direction);
    this.contour.curves.extendRange(range, transform);
    this.contour.curves.extendRange(range, transform?.multiplyTransformTransform(translation) ?? translation);
  }

  dispatchToGeometryHandler<Result>(handler: GeometryHandler<Result>): Result | undefined {
    return handler.handleLinearSweep(this);
  }
}
