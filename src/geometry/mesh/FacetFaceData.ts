import { Geometry } from "#geometry/foundation/Geometry.ts";
import { Point2d } from "#geometry/foundation/Point2d.ts";
import { Range2d } from "#geometry/foundation/Range2d.ts";
import type { IndexedPolyface } from "./IndexedPolyface.ts";

/**
 * The parameters of the facets that make one face, such as the side of a cylinder: their range as stored, and how large
 * that is in metres.
 */
export class FacetFaceData {
  readonly paramRange: Range2d;
  readonly paramDistanceRange: Range2d;

  private constructor(paramRange: Range2d, paramDistanceRange: Range2d) {
    this.paramRange = paramRange;
    this.paramDistanceRange = paramDistanceRange;
  }

  static createNull(): FacetFaceData {
    return new FacetFaceData(Range2d.createNull(), Range2d.createNull());
  }

  clone(): FacetFaceData {
    return new FacetFaceData(this.paramRange.clone(), this.paramDistanceRange.clone());
  }

  /** A stored parameter as distances along u and v. */
  convertParamXYToDistance(x: number, y: number, result?: Point2d): Point2d {
    const { paramRange: param, paramDistanceRange: distance } = this;
    return Point2d.create(
      convert(x, param.xLow, param.xLength(), distance.xLow, distance.xLength()),
      convert(y, param.yLow, param.yLength(), distance.yLow, distance.yLength()),
      result,
    );
  }

  /** A stored parameter as fractions of the face. */
  convertParamXYToNormalized(x: number, y: number, result?: Point2d): Point2d {
    const { paramRange: param } = this;
    return Point2d.create(
      convert(x, param.xLow, param.xLength(), 0, 1),
      convert(y, param.yLow, param.yLength(), 0, 1),
      result,
    );
  }

  /**
   * Sets the distance range from the facets from `firstFacet` up to but not including `endFacet`: on average over them, how
   * far a step of the parameters goes in space.
   */
  setParamDistanceRangeFromNewFaceData(polyface: IndexedPolyface, firstFacet: number, endFacet: number): void {
    const { point, pointIndex, param, paramIndex } = polyface.data;
    if (!param || !paramIndex) return;
    const xyz = point.float64Data;
    let weight = 0;
    let uLength = 0;
    let vLength = 0;
    for (let facet = firstFacet; facet < endFacet; facet++) {
      const start = polyface.facetIndex0(facet);
      for (let corner = start + 1; corner + 1 < polyface.facetIndex1(facet); corner++) {
        const p0 = 3 * pointIndex[start];
        const p1 = 3 * pointIndex[corner];
        const p2 = 3 * pointIndex[corner + 1];
        const u0 = param.getXAtUncheckedPointIndex(paramIndex[start]);
        const v0 = param.getYAtUncheckedPointIndex(paramIndex[start]);
        const u1 = param.getXAtUncheckedPointIndex(paramIndex[corner]) - u0;
        const v1 = param.getYAtUncheckedPointIndex(paramIndex[corner]) - v0;
        const u2 = param.getXAtUncheckedPointIndex(paramIndex[corner + 1]) - u0;
        const v2 = param.getYAtUncheckedPointIndex(paramIndex[corner + 1]) - v0;
        // The derivatives of the point, times the area of the triangle of parameters
        const area = u1 * v2 - u2 * v1;
        const sign = area < 0 ? -1 : 1;
        let uu = 0;
        let vv = 0;
        for (let i = 0; i < 3; i++) {
          const a = xyz[p1 + i] - xyz[p0 + i];
          const b = xyz[p2 + i] - xyz[p0 + i];
          uu += (a * v2 - b * v1) ** 2;
          vv += (b * u1 - a * u2) ** 2;
        }
        weight += sign * area;
        uLength += Math.sqrt(uu);
        vLength += Math.sqrt(vv);
      }
    }
    const uStretch = Geometry.conditionalDivideCoordinate(uLength, weight) ?? 0;
    const vStretch = Geometry.conditionalDivideCoordinate(vLength, weight) ?? 0;
    const { paramRange } = this;
    Range2d.createXYXY(0, 0, uStretch * paramRange.xLength(), vStretch * paramRange.yLength(), this.paramDistanceRange);
  }
}

function convert(value: number, low: number, length: number, newLow: number, newLength: number): number {
  return length === 0 ? value : newLow + ((value - low) * newLength) / length;
}
