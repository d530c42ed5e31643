import { ConstructCurveBetweenCurves } from "#geometry/curves/ConstructCurveBetweenCurves.ts";
import { type AnyCurve, CurveCollection } from "#geometry/curves/chains/CurveCollection.ts";
import type { GeometryHandler } from "#geometry/curves/GeometryHandler.ts";
import type { GeometryQuery } from "#geometry/curves/GeometryQuery.ts";
import { Geometry } from "#geometry/foundation/Geometry.ts";
import { Vector3d } from "#geometry/foundation/Point3d.ts";
import type { Range3d } from "#geometry/foundation/Range3d.ts";
import type { Transform } from "#geometry/matrices/Transform.ts";
import { SolidPrimitive } from "./SolidPrimitive.ts";
import { SweepContour } from "./SweepContour.ts";

/** Planar contours joined one to the next by straight lines between corresponding points. */
export class RuledSweep extends SolidPrimitive {
  private readonly contours: SweepContour[];

  private constructor(contours: SweepContour[], capped: boolean) {
    super(capped);
    this.contours = contours;
  }

  /** Keeps the curves themselves. `undefined` without contours, and when one of them is in no plane. */
  static create(contours: readonly AnyCurve[], capped: boolean): RuledSweep | undefined {
    const sweepContours: SweepContour[] = [];
    for (const contour of contours) {
      const sweepContour = createContour(contour);
      if (!sweepContour) return undefined;
      sweepContours.push(sweepContour);
    }
    return sweepContours.length > 0 ? new RuledSweep(sweepContours, capped) : undefined;
  }

  get solidPrimitiveType(): "ruledSweep" {
    return "ruledSweep";
  }

  get isClosedVolume(): boolean {
    return this._capped && this.contours.length > 1 && this.contours[0].curves.isAnyRegion();
  }

  getSweepContoursRef(): readonly SweepContour[] {
    return this.contours;
  }

  cloneSweepContours(): SweepContour[] {
    return this.contours.map((contour) => contour.clone());
  }

  cloneContours(): CurveCollection[] {
    return this.contours.map(({ curves }) => curves.clone());
  }

  clone(): RuledSweep {
    return new RuledSweep(this.cloneSweepContours(), this._capped);
  }

  /** A mirror also turns the order of the contours round. */
  tryTransformInPlace(transform: Transform): boolean {
    if (transform.matrix.isSingular()) return false;
    const transformed: SweepContour[] = [];
    for (const contour of this.contours) {
      const curves = contour.curves.cloneTransformed(transform);
      const copy = curves instanceof CurveCollection ? createContour(curves) : undefined;
      if (!copy) return false;
      transformed.push(copy);
    }
    if (transform.matrix.determinant() < 0) transformed.reverse();
    this.contours.splice(0, this.contours.length, ...transformed);
    return true;
  }

  isAlmostEqual(other: GeometryQuery): boolean {
    return (
      other instanceof RuledSweep &&
      this._capped === other._capped &&
      this.contours.length === other.contours.length &&
      this.contours.every((contour, i) => contour.isAlmostEqual(other.contours[i]))
    );
  }

  getConstructiveFrame(): Transform {
    return this.contours[0].localToWorld.clone();
  }

  /** Fractions are shared out evenly among the pairs of contours. `undefined` when the two there don't correspond. */
  constantVSection(vFraction: number): CurveCollection | undefined {
    const pairCount = this.contours.length - 1;
    if (pairCount < 1) return undefined;
    const position = vFraction * pairCount;
    const index = Geometry.clamp(Math.floor(position), 0, pairCount - 1);
    const fraction = Geometry.clamp(position - index, 0, 1);
    const { curves: start } = this.contours[index];
    const { curves: end } = this.contours[index + 1];
    const section = ConstructCurveBetweenCurves.interpolateBetween(start, fraction, end);
    return section instanceof CurveCollection ? section : undefined;
  }

  extendRange(range: Range3d, transform?: Transform): void {
    for (const { curves } of this.contours) curves.extendRange(range, transform);
  }

  dispatchToGeometryHandler<Result>(handler: GeometryHandler<Result>): Result | undefined {
    return handler.handleRuledSweep(this);
  }
}

/** Lines and points are in many planes. Any of those will do. */
function createContour(curves: AnyCurve): SweepContour | undefined {
  return SweepContour.createForLinearSweep(curves) ?? SweepContour.createForLinearSweep(curves, Vector3d.unitZ());
}
