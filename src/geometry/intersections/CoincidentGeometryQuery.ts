import { CurveLocationDetail } from "#geometry/curves/CurveLocationDetail.ts";
import { CurveLocationDetailPair } from "#geometry/curves/CurveLocationDetailPair.ts";
import type { CurvePrimitive } from "#geometry/curves/CurvePrimitive.ts";
import { Geometry } from "#geometry/foundation/Geometry.ts";
import { type Point3d, Vector3d } from "#geometry/foundation/Point3d.ts";
import type { Segment1d } from "#geometry/foundation/Segment1d.ts";

/** Describes where curves run along each other, as seen in the xy plane. */
export class CoincidentGeometryQuery {
  /** How far apart curves may be that count as the same. */
  readonly tolerance: number;
  private readonly vectorU = new Vector3d();
  private readonly vectorV = new Vector3d();

  constructor(tolerance: number = Geometry.smallMetricDistance) {
    this.tolerance = tolerance;
  }

  static create(tolerance: number = Geometry.smallMetricDistance): CoincidentGeometryQuery {
    return new CoincidentGeometryQuery(tolerance);
  }

  /**
   * Makes a detail the stretch between two fractions of a segment, whatever curve the detail names.
   * @param swap from f1 to f0
   */
  static assignDetailInterpolatedFractionsAndPoints(
    detail: CurveLocationDetail,
    f0: number,
    f1: number,
    pointA: Point3d,
    pointB: Point3d,
    swap: boolean = false,
  ): void {
    const start = swap ? f1 : f0;
    const end = swap ? f0 : f1;
    detail.captureFractionPoint(start, pointA.interpolate(start, pointB, detail.point));
    detail.captureFraction1Point1(end, pointA.interpolate(end, pointB, detail.point1));
  }

  /** The foot of the point on the unbounded line, as seen in the xy plane. */
  projectPointToSegmentXY(spacePoint: Point3d, pointA: Point3d, pointB: Point3d): CurveLocationDetail {
    this.vectorU.setStartEnd(pointA, pointB);
    this.vectorV.setStartEnd(pointA, spacePoint);
    const fraction = Geometry.safeDivideFraction(
      this.vectorU.dotProductXY(this.vectorV),
      this.vectorU.dotProductXY(this.vectorU),
      0,
    );
    return CurveLocationDetail.createCurveFractionPoint(undefined, fraction, pointA.interpolate(fraction, pointB));
  }

  /**
   * The stretch that two curves share, both of whose fractions grow evenly along it.
   * @param fractionsOnA the stretch on curve A
   * @param fractionB0 where curve B starts, as a fraction of curve A
   * @param fractionB1 where it ends
   * @param reverse turn the stretch round on both curves
   * @returns `undefined` when curve B has no length there
   */
  createDetailPair(
    cpA: CurvePrimitive,
    cpB: CurvePrimitive,
    fractionsOnA: Segment1d,
    fractionB0: number,
    fractionB1: number,
    reverse: boolean = false,
  ): CurveLocationDetailPair | undefined {
    const { x0, x1 } = fractionsOnA;
    const deltaB = fractionB1 - fractionB0;
    const g0 = Geometry.conditionalDivideFraction(x0 - fractionB0, deltaB);
    const g1 = Geometry.conditionalDivideFraction(x1 - fractionB0, deltaB);
    if (g0 === undefined || g1 === undefined) return undefined;
    const detailA = CurveLocationDetail.createCurveEvaluatedFractionFraction(cpA, x0, x1);
    const detailB = CurveLocationDetail.createCurveEvaluatedFractionFraction(cpB, g0, g1);
    if (reverse) {
      detailA.swapFractionsAndPoints();
      detailB.swapFractionsAndPoints();
    }
    return CurveLocationDetailPair.createCapture(detailA, detailB);
  }

  /** Adds a pair, if there is one, to an array, which is made when it is needed. */
  appendDetailPair(
    result: CurveLocationDetailPair[] | undefined,
    pair: CurveLocationDetailPair | undefined,
  ): CurveLocationDetailPair[] | undefined {
    if (!pair) return result;
    if (!result) return [pair];
    result.push(pair);
    return result;
  }
}
