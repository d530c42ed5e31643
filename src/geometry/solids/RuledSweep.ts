import { ConstructCurveBetweenCurves } from "#geometry/curves/ConstructCurveBetweenCurves.ts";
import { type AnyCurve, CurveCollection } from "#geometry/curves/chains/CurveCollection.ts";
import type { GeometryHandler } from "#geometry/curves/GeometryHandler.ts";
import type { GeometryQuery } from "#geometry/curves/GeometryQuery.ts";
import { Geometry } from "#geometry/foundation/Geometry.ts";
import type { Range3d } from "#geometry/foundation/Range3d.ts";
import type { Transform } from "#geometry/matrices/Transform.ts";
import { SolidPrimitive } from "./SolidPrimitive.ts";
import { SweepContour } from "./SweepContour.ts";

/** Planar contours joined one to the next by straight lines between corresponding points. */
export class RuledSweep extends SolidPrimitive {
  private readonly _contours: SweepContour[];

  private constructor(contours: SweepContour[], capped: boolean) {
    super(capped);
    this._contours = contours;
  }

  /** Keeps the curves themselves. `undefined` without contours, and when one of them spans no plane. */
  static create(contours: readonly AnyCurve[], capped: boolean): RuledSweep | undefined {
    const sweepContours: SweepContour[] = [];
    for (const contour of contours) {
      const sweepContour = SweepContour.createForLinearSweep(contour);
      if (!sweepContour) return undefined;
      sweepContours.push(sweepContour);
    }
    return sweepContours.length > 0 ? new RuledSweep(sweepContours, capped) : undefined;
  }

  get solidPrimitiveType(): "ruledSweep" {
    return "ruledSweep";
  }

  get isClosedVolume(): boolean {
    return this._capped && this._contours.length > 1 && this._contours[0].curves.isAnyRegion();
  }

  getSweepContoursRef(): readonly SweepContour[] {
    return this._contours;
  }

  cloneSweepContours(): SweepContour[] {
    return this._contours.map((contour) => contour.clone());
  }

  cloneContours(): CurveCollection[] {
    return this._contours.map(({ curves }) => curves.clone());
  }

  clone(): RuledSweep {
    return new RuledSweep(this.cloneSweepContours(), this._capped);
  }

  /** A mirror also turns the order of the contours round. */
  tryTransformInPlace(transform: Transform): boolean {
    if (transform.matrix.isSingular()) return false;
    const transformed: SweepContour[] = [];
    for (const contour of this._contours) {
      const curves = contour.curves.cloneTransformed(transform);
      const copy = curves instanceof CurveCollection ? SweepContour.createForLinearSweep(curves) : undefined;
      if (!copy) return false;
      transformed.push(copy);
    }
    if (transform.matrix.determinant() < 0) transformed.reverse();
    this._contours.splice(0, this._contours.length, ...transformed);
    return true;
  }

  isAlmostEqual(other: GeometryQuery): boolean {
    return (
      other instanceof RuledSweep &&
      this._capped === other._capped &&
      this._contours.length === other._contours.length &&
      this._contours.every((contour, i) => contour.isAlmostEqual(other._contours[i]))
    );
  }

  getConstructiveFrame(): Transform {
    return this._contours[0].localToWorld.clone();
  }

  /** Fractions are shared out evenly among the pairs of contours. `undefined` when the two there don't correspond. */
  constantVSection(vFraction: number): CurveCollection | undefined {
    const pairCount = this._contours.length - 1;
    if (pairCount < 1) return undefined;
    const position = vFraction * pairCount;
    const index = Geometry.clamp(Math.floor(position), 0, pairCount - 1);
    const fraction = Geometry.clamp(position - index, 0, 1);
    const { curves: start } = this._contours[index];
    const { curves: end } = this._contours[index + 1];
    const section = ConstructCurveBetweenCurves.interpolateBetween(start, fraction, end);
    return section instanceof CurveCollection ? section : undefined;
  }

  extendRange(range: Range3d, transform?: Transform): void {
    for (const { curves } of this._contours) curves.extendRange(range, transform);
  }

  dispatchToGeometryHandler<Result>(handler: GeometryHandler<Result>): Result | undefined {
    return handler.handleRuledSweep(this);
  }
}
