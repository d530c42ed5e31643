import type { AnyCurve } from "#geometry/curves/chains/CurveCollection.ts";
import type { Loop } from "#geometry/curves/chains/Loop.ts";
import type { ParityRegion } from "#geometry/curves/chains/ParityRegion.ts";
import type { UnionRegion } from "#geometry/curves/chains/UnionRegion.ts";
import { GeometryHandler } from "#geometry/curves/GeometryHandler.ts";
import type { Point3d } from "#geometry/foundation/Point3d.ts";
import { MomentData } from "#geometry/frames/MomentData.ts";
import { LoopCarrier } from "./LoopCarrier.ts";
import { SortablePolygon } from "./SortablePolygon.ts";
import { SweptAreaContext } from "./SweptAreaContext.ts";

/**
 * Sums of products of coordinates over regions in a plane parallel to xy. The area of a loop is positive when it goes
 * counterclockwise. Holes are taken off, whichever way they go. The parts of a union are added up.
 */
export class RegionMomentsXY extends GeometryHandler<MomentData> {
  private readonly moments = new MomentData();

  constructor() {
    super();
    this.moments.clearSums();
  }

  override handleLoop(loop: Loop): MomentData | undefined {
    return this.addLoop(loop, 1);
  }

  override handleParityRegion(region: ParityRegion): MomentData | undefined {
    const loops = region.children.map((loop) => new SortablePolygon(loop, loop.range()));
    SortablePolygon.assignParentsAndDepth(loops);
    SortablePolygon.assembleLoopSets(loops);
    // The largest loop comes first. Its direction is that of the region.
    const direction = Math.sign(loops.at(0)?.loopCarrier.signedArea ?? 0);
    let moments: MomentData | undefined;
    for (const { loopCarrier, isHole } of loops) {
      if (!(loopCarrier instanceof LoopCarrier)) continue;
      const isSameWay = Math.sign(loopCarrier.signedArea) === direction;
      moments = this.addLoop(loopCarrier.loop, isSameWay === isHole ? -1 : 1);
    }
    return moments;
  }

  override handleUnionRegion(region: UnionRegion): MomentData | undefined {
    let moments: MomentData | undefined;
    for (const child of region.children) moments = child.dispatchToGeometryHandler(this) ?? moments;
    return moments;
  }

  private addLoop(loop: Loop, sign: 1 | -1): MomentData | undefined {
    const start = findStart(loop);
    if (!start) return undefined;
    this.moments.setOriginXYZIfNeeded(start.x, start.y, start.z);
    new SweptAreaContext(this.moments.origin, this.moments, sign).addLoop(loop);
    return this.moments;
  }

  // Curves have no area.
  override handleLineSegment3d(): undefined {}
  override handleLineString3d(): undefined {}
  override handleArc3d(): undefined {}
  override handleBSplineCurve3d(): undefined {}
  override handleBSplineCurve3dH(): undefined {}
  override handleBezierCurve3d(): undefined {}
  override handleBezierCurve3dH(): undefined {}
  override handleTransitionSpiral(): undefined {}
}

function findStart({ children }: { readonly children: readonly AnyCurve[] }): Point3d | undefined {
  const [first] = children;
  return first && "startPoint" in first ? first.startPoint() : undefined;
}
