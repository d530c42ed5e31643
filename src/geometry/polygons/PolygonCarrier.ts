/*
 * Answers questions about one polygon as seen in xy. The signed area is computed once, at
 * construction, while `PolygonOps` classifies points on request, and an inner point is sought with
 * rays along the edges.
 */
import type { IndexedXYZCollection } from "#geometry/arrays/IndexedXYZCollection.ts";
import type { Point3d } from "#geometry/foundation/Point3d.ts";
import type { XAndY } from "#geometry/foundation/XYZProps.ts";
import { Ray3d } from "#geometry/planes/Ray3d.ts";
import { PolygonOps } from "./PolygonOps.ts";
import { SimpleRegionCarrier } from "./SimpleRegionCarrier.ts";

/** A polygon as a loop. It works on the caller's points, which may not change meanwhile. */
export class PolygonCarrier extends SimpleRegionCarrier {
  readonly data: IndexedXYZCollection;
  readonly signedArea: number;

  constructor(data: IndexedXYZCollection) {
    super();
    this.data = data;
    this.signedArea = PolygonOps.areaXY(data);
  }

  classifyPointXY(point: XAndY): number | undefined {
    return PolygonOps.classifyPointInPolygonXY(point.x, point.y, this.data);
  }

  getAnyInteriorPoint(): Point3d | undefined {
    if (this.signedArea === 0) return undefined;
    const count = this.data.length;
    // Each fraction picks both the edge and the place on it: with 8 vertices, 0.3 starts on edge
    // 2, at 0.3 of its length.
    for (const fraction of this.searchFractions) {
      const point = this.searchFromEdge(Math.floor(fraction * count), fraction);
      if (point) return point;
    }
    // If none of those starts gives a point, each edge is tried from its middle.
    for (let i = 0; i < count; i++) {
      const point = this.searchFromEdge(i, 0.5);
      if (point) return point;
    }
    return undefined;
  }

  private searchFromEdge(index: number, fraction: number): Point3d | undefined {
    // The index wraps, so the last vertex starts the closing edge.
    const next = this.data.cyclicIndex(index + 1);
    const origin = this.data.interpolateUncheckedIndexIndex(index, fraction, next);
    return this.constructInteriorPoint(Ray3d.create(origin, this.data.vectorUncheckedIndexIndex(index, next)));
  }
}
