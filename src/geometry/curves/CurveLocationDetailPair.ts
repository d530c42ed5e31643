import { Geometry } from "#geometry/foundation/Geometry.ts";
import { CurveLocationDetail } from "./CurveLocationDetail.ts";

/** Places on two curves that belong together, such as an intersection. */
export class CurveLocationDetailPair {
  detailA: CurveLocationDetail;
  detailB: CurveLocationDetail;

  /** Adopts the details without copying. */
  constructor(detailA?: CurveLocationDetail, detailB?: CurveLocationDetail) {
    this.detailA = detailA ?? new CurveLocationDetail();
    this.detailB = detailB ?? new CurveLocationDetail();
  }

  /** Adopts the details without copying. */
  static createCapture(
    detailA: CurveLocationDetail,
    detailB: CurveLocationDetail,
    result?: CurveLocationDetailPair,
  ): CurveLocationDetailPair {
    if (!result) return new CurveLocationDetailPair(detailA, detailB);
    result.detailA = detailA;
    result.detailB = detailB;
    return result;
  }

  /** Like `createCapture`, with the details swapped when `reversed`. */
  static createCaptureOptionalReverse(
    detailA: CurveLocationDetail,
    detailB: CurveLocationDetail,
    reversed: boolean,
    result?: CurveLocationDetailPair,
  ): CurveLocationDetailPair {
    return reversed
      ? CurveLocationDetailPair.createCapture(detailB, detailA, result)
      : CurveLocationDetailPair.createCapture(detailA, detailB, result);
  }

  swapDetails(): void {
    [this.detailA, this.detailB] = [this.detailB, this.detailA];
  }

  /** The pairs without those, from an index on, that are single places and the same as the pair just before them. */
  static removeAdjacentDuplicates(
    pairs: readonly CurveLocationDetailPair[],
    index0: number = 0,
  ): CurveLocationDetailPair[] {
    return pairs.filter(({ detailA, detailB }, i) => {
      if (i < Math.max(1, index0) || detailA.hasFraction1 || detailB.hasFraction1) return true;
      const previous = pairs[i - 1];
      return !(detailA.isSameCurveAndFraction(previous.detailA) && detailB.isSameCurveAndFraction(previous.detailB));
    });
  }

  /** A comparison for sorted containers: by the points on the first curve, then by those on the second. */
  static comparePairsByPoints(
    pointTol: number = Geometry.smallMetricDistance,
    xyOnly: boolean = false,
  ): (pairA: CurveLocationDetailPair, pairB: CurveLocationDetailPair) => number {
    const compare = xyOnly ? Geometry.compareXY(pointTol) : Geometry.compareXYZ(pointTol);
    return (pairA, pairB) =>
      compare(pairA.detailA.point, pairB.detailA.point) || compare(pairA.detailB.point, pairB.detailB.point);
  }
}
