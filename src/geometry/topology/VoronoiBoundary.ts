import type { Range2d } from "#geometry/foundation/Range2d.ts";
import type { Ray2d } from "#geometry/planes/Ray2d.ts";
import type { HalfEdgeGraph } from "./HalfEdgeGraph.ts";

/** The rectangle that ends the unbounded cells of a Voronoi diagram, with some room around what is in it. */
export class VoronoiBoundary {
  readonly bbox: Range2d;

  constructor(r0: Range2d, r1?: Range2d) {
    this.bbox = r1 ? r0.union(r1) : r0.clone();
    if (this.bbox.isNull || this.bbox.isSinglePoint) return;
    // An odd part, so that the sides meet nothing that lies on round coordinates.
    this.bbox.expandInPlace(0.02473 * (this.bbox.xLength() + this.bbox.yLength()));
  }

  /** The fractions at which the line enters and leaves; one if it only touches, and `undefined` if it misses. */
  intersect(ray: Ray2d): number[] | undefined {
    const fractions = ray.intersectionWithRange2d(this.bbox);
    if (fractions.isNull) return undefined;
    return fractions.low === fractions.high ? [fractions.low] : [fractions.low, fractions.high];
  }

  /** Adds the four sides, counterclockwise and joined to nothing. */
  addEdgesToGraph(graph: HalfEdgeGraph): void {
    const { xLow, yLow, xHigh, yHigh } = this.bbox;
    graph.addEdgeXY(xLow, yLow, xHigh, yLow);
    graph.addEdgeXY(xHigh, yLow, xHigh, yHigh);
    graph.addEdgeXY(xHigh, yHigh, xLow, yHigh);
    graph.addEdgeXY(xLow, yHigh, xLow, yLow);
  }
}
