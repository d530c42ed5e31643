/*
 * Measures the signed area of a loop once, at construction, so later changes to the loop don't
 * reach it. Points are classified by counting crossings curve by curve, and the search for an
 * interior point gives up at once when the area is zero.
 */
import type { Loop } from "#geometry/curves/chains/Loop.ts";
import { Point3d } from "#geometry/foundation/Point3d.ts";
import type { XAndY } from "#geometry/foundation/XYZProps.ts";
import { SimpleRegionCarrier } from "#geometry/polygons/SimpleRegionCarrier.ts";
import { findCrossings } from "./findCrossings.ts";
import { SweptAreaContext } from "./SweptAreaContext.ts";

/** A loop of curves that finds its place among others. */
export class LoopCarrier extends SimpleRegionCarrier {
  readonly loop: Loop;
  readonly signedArea: number;

  /** @param loop is kept, not copied */
  constructor(loop: Loop) {
    super();
    this.loop = loop;
    const context = new SweptAreaContext(loop.children.at(0)?.startPoint() ?? Point3d.createZero());
    context.addLoop(loop);
    this.signedArea = context.area;
  }

  classifyPointXY(point: XAndY): number {
    let isInside = false;
    // Each curve starts where the one before it ended, the first at the end of the last, so
    // neighbours share one point at their joint.
    let start = this.loop.children.at(-1)?.endPoint() ?? Point3d.createZero();
    for (const curve of this.loop.collectCurvePrimitives(undefined, true, true)) {
      const end = curve.endPoint();
      // Only odd counts switch sides: curves with 1 and 2 crossings flip once, which means inside.
      if (findCrossings(curve, 0, start, 1, end, point).length % 2 === 1) isInside = !isInside;
      start = end;
    }
    return isInside ? 1 : -1;
  }

  getAnyInteriorPoint(): Point3d | undefined {
    if (this.signedArea === 0) return undefined;
    for (const curve of this.loop.collectCurvePrimitives(undefined, true, true)) {
      for (const fraction of this.searchFractions) {
        const point = this.constructInteriorPoint(curve.fractionToPointAndDerivative(fraction));
        if (point) return point;
      }
    }
    return undefined;
  }
}
