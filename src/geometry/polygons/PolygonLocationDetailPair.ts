import { PolygonLocationDetail } from "./PolygonLocationDetail.ts";

/** Two places that belong together, such as the ends of a cut. It holds the details it is given, not copies. */
export class PolygonLocationDetailPair {
  detailA: PolygonLocationDetail;
  detailB: PolygonLocationDetail;

  constructor(detailA?: PolygonLocationDetail, detailB?: PolygonLocationDetail) {
    this.detailA = detailA ?? PolygonLocationDetail.create();
    this.detailB = detailB ?? PolygonLocationDetail.create();
  }

  static create(
    detailA: PolygonLocationDetail,
    detailB: PolygonLocationDetail,
    result?: PolygonLocationDetailPair,
  ): PolygonLocationDetailPair {
    if (!result) return new PolygonLocationDetailPair(detailA, detailB);
    result.detailA = detailA;
    result.detailB = detailB;
    return result;
  }

  /** A deep copy, into the result's own details. */
  clone(result?: PolygonLocationDetailPair): PolygonLocationDetailPair {
    const pair = result ?? new PolygonLocationDetailPair();
    pair.detailA.copyContentsFrom(this.detailA);
    pair.detailB.copyContentsFrom(this.detailB);
    return pair;
  }

  swapDetails(): void {
    const detailA = this.detailA;
    this.detailA = this.detailB;
    this.detailB = detailA;
  }
}
