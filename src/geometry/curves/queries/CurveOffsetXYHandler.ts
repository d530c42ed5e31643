import type { CurvePrimitive } from "#geometry/curves/CurvePrimitive.ts";
import { LineString3d } from "#geometry/curves/LineString3d.ts";
import type { IStrokeHandler } from "#geometry/curves/strokes/IStrokeHandler.ts";
import { Geometry } from "#geometry/foundation/Geometry.ts";
import type { Point3d } from "#geometry/foundation/Point3d.ts";
import { Ray3d } from "#geometry/planes/Ray3d.ts";

/** Makes the polyline at a distance to the left of a curve, as seen in the xy plane, while the curve announces itself. */
export class CurveOffsetXYHandler implements IStrokeHandler {
  private readonly curve: CurvePrimitive;
  private readonly distance: number;
  private readonly offset = LineString3d.create();
  private readonly ray = Ray3d.createZero();

  /** @param curve what is evaluated, even when a polyline that approximates it announces itself */
  constructor(curve: CurvePrimitive, leftOffsetDistance: number) {
    this.curve = curve;
    this.distance = leftOffsetDistance;
  }

  /** `undefined` for a curve without length in xy. */
  claimResult(): LineString3d | undefined {
    return this.offset.numPoints() > 1 ? this.offset : undefined;
  }

  announceIntervalForUniformStepStrokes(
    _curve: CurvePrimitive,
    numStrokes: number,
    fraction0: number,
    fraction1: number,
  ): void {
    const count = Math.max(1, numStrokes);
    for (let i = 0; i <= count; i++) this.addOffsetPoint(Geometry.interpolate(fraction0, i / count, fraction1));
  }

  announceSegmentInterval(
    curve: CurvePrimitive,
    _point0: Point3d,
    _point1: Point3d,
    numStrokes: number,
    fraction0: number,
    fraction1: number,
  ): void {
    this.announceIntervalForUniformStepStrokes(curve, numStrokes, fraction0, fraction1);
  }

  private addOffsetPoint(fraction: number): void {
    const { origin, direction } = this.curve.fractionToPointAndDerivative(fraction, this.ray);
    const scale = Geometry.conditionalDivideFraction(this.distance, direction.magnitudeXY());
    if (scale === undefined) return;
    origin.x -= scale * direction.y;
    origin.y += scale * direction.x;
    this.offset.appendStrokePoint(origin);
  }

  needPrimaryGeometryForStrokes(): boolean {
    return true;
  }

  startCurvePrimitive(): void {}
  endCurvePrimitive(): void {}
  startParentCurvePrimitive(): void {}
  endParentCurvePrimitive(): void {}
}
