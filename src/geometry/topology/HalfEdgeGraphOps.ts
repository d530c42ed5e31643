import type { LineSegment3d } from "#geometry/curves/LineSegment3d.ts";
import { Geometry } from "#geometry/foundation/Geometry.ts";
import { Range2d } from "#geometry/foundation/Range2d.ts";
import type { XAndY } from "#geometry/foundation/XYZProps.ts";
import { HalfEdge } from "./HalfEdge.ts";
import type { HalfEdgeGraph } from "./HalfEdgeGraph.ts";
import { HalfEdgeMask } from "./HalfEdgeMask.ts";

/** Small operations on graphs, and the merging of faces into larger convex ones. */
export const HalfEdgeGraphOps = {
  /** Sorts from low to high, and points at the same height from left to right. The comparison is exact. */
  compareNodesYXUp(a: XAndY, b: XAndY): -1 | 0 | 1 {
    return a.y < b.y ? -1 : a.y > b.y ? 1 : a.x < b.x ? -1 : a.x > b.x ? 1 : 0;
  },

  /** Adds an edge for each segment, joined to nothing, and returns all new half-edges. Their `i` counts the ends. */
  segmentArrayToGraphEdges(segments: readonly LineSegment3d[], graph: HalfEdgeGraph, mask: number): HalfEdge[] {
    const nodes: HalfEdge[] = [];
    for (const { point0Ref: start, point1Ref: end } of segments) {
      const i = nodes.length;
      const node = graph.createEdgeXYZXYZ(start.x, start.y, start.z, i, end.x, end.y, end.z, i + 1);
      node.setMaskAroundFace(mask);
      nodes.push(node, node.edgeMate);
    }
    return nodes;
  },

  /** Positive when B lies counterclockwise from A, as seen from the base. */
  crossProductToTargets(base: XAndY, targetA: XAndY, targetB: XAndY): number {
    return Geometry.crossProductXYXY(targetA.x - base.x, targetA.y - base.y, targetB.x - base.x, targetB.y - base.y);
  },

  graphRangeXY(graph: HalfEdgeGraph): Range2d {
    const range = Range2d.createNull();
    for (const { x, y } of graph.allHalfEdges) range.extendXY(x, y);
    return range;
  },

  /**
   * Whether the corner that is left at the vertex of an edge is convex once the edge is gone.
   * @param ignore marks edges that are gone already
   * @param barrier marks edges that stay
   */
  isSectorConvexAfterEdgeRemoval(base: HalfEdge, ignore: number, barrier: number, signedAreaTol: number = 0): boolean {
    const isBarrier = (node: HalfEdge) => node.isMaskSet(barrier) || node.edgeMate.isMaskSet(barrier);
    let next = base;
    do {
      if (isBarrier(next)) break;
      next = next.vertexSuccessor;
    } while (next !== base && next.isMaskSet(ignore));
    if (next === base) return false;
    let previous = base;
    do {
      if (isBarrier(previous)) break;
      previous = previous.vertexPredecessor;
    } while (previous !== base && previous.isMaskSet(ignore));
    // A single edge that is left has the face all around its end.
    if (previous === base || previous === next) return false;
    return HalfEdge.isSectorConvex(next.edgeMate, base, previous.faceSuccessor, signedAreaTol);
  },

  /** Marks edges without which all faces stay convex, and returns their number. Edges come in the order of the graph. */
  markRemovableEdgesToExpandConvexFaces(graph: HalfEdgeGraph, mark: number, barrier: number): number {
    let count = 0;
    for (const node of graph.allHalfEdges) {
      const mate = node.edgeMate;
      if (node.isMaskSet(mark) || node.isMaskSet(barrier) || mate.isMaskSet(barrier)) continue;
      // Vertices along a straight side are no obstacle.
      const tolerance = Geometry.smallMetricDistanceSquared * Math.abs(node.signedFaceArea() + mate.signedFaceArea());
      if (
        !HalfEdgeGraphOps.isSectorConvexAfterEdgeRemoval(node, mark, barrier, tolerance) ||
        !HalfEdgeGraphOps.isSectorConvexAfterEdgeRemoval(mate, mark, barrier, tolerance)
      ) {
        continue;
      }
      node.setMaskAroundEdge(mark);
      count++;
    }
    return count;
  },

  /** One half-edge of each edge that `expandConvexFaces` would remove. */
  collectRemovableEdgesToExpandConvexFaces(
    graph: HalfEdgeGraph,
    barrier: number = HalfEdgeMask.BOUNDARY_EDGE,
  ): HalfEdge[] {
    const mark = graph.grabMask(true);
    const edges: HalfEdge[] = [];
    if (HalfEdgeGraphOps.markRemovableEdgesToExpandConvexFaces(graph, mark, barrier) > 0) {
      for (const node of graph.allHalfEdges) {
        if (!node.isMaskSet(mark)) continue;
        edges.push(node);
        node.clearMaskAroundEdge(mark);
      }
    }
    graph.dropMask(mark);
    return edges;
  },

  /** Removes edges as long as all faces stay convex, and returns their number. */
  expandConvexFaces(graph: HalfEdgeGraph, barrier: number = HalfEdgeMask.BOUNDARY_EDGE): number {
    const mark = graph.grabMask(true);
    const count = HalfEdgeGraphOps.markRemovableEdgesToExpandConvexFaces(graph, mark, barrier);
    if (count > 0) graph.yankAndDeleteEdges((node) => node.isMaskSet(mark));
    graph.dropMask(mark);
    return count;
  },

  /** @param avoid faces that have this mask all around don't count */
  isEveryFaceConvex(graph: HalfEdgeGraph, avoid: number = HalfEdgeMask.EXTERIOR): boolean {
    return graph.collectFaceLoops().every((face) => face.isMaskedAroundFace(avoid) || face.isFaceConvex());
  },
};
