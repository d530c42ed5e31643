import { ClusterableArray } from "#geometry/arrays/clustering/ClusterableArray.ts";
import { CurveLocationDetail } from "#geometry/curves/CurveLocationDetail.ts";
import type { LineSegment3d } from "#geometry/curves/LineSegment3d.ts";
import { Angle } from "#geometry/foundation/Angle.ts";
import { Geometry } from "#geometry/foundation/Geometry.ts";
import { HalfEdge, type NodeFunction } from "./HalfEdge.ts";
import { HalfEdgeGraph } from "./HalfEdgeGraph.ts";
import { HalfEdgeGraphOps } from "./HalfEdgeGraphOps.ts";
import { HalfEdgeMask } from "./HalfEdgeMask.ts";
import { HalfEdgePriorityQueueWithPartnerArray } from "./HalfEdgePriorityQueueWithPartnerArray.ts";
import { directCreateChainsFromCoordinates, type LoopData } from "./loopsFromCoordinates.ts";
import { RegularizationContext } from "./RegularizationContext.ts";
import { splitAtIntersections } from "./splitAtIntersections.ts";

/** A half-edge among those that leave one vertex. */
export interface VertexNeighborhoodSortData {
  /** Its block in the table of the merge. */
  readonly index: number;
  /** The `curvatureSortKey`. */
  readonly radiusOfCurvature: number;
  readonly node: HalfEdge;
  /** The direction in which it leaves, when made for the announcer. */
  readonly radians?: number;
}

export type AnnounceVertexNeighborhood = (neighbors: VertexNeighborhoodSortData[]) => void;

/** How often edges may be split again because a split drew them over others */
const maxSplitPasses = 5;

/** Turns loose edges into a planar graph, in which edges meet only at their ends and faces are closed. */
export const HalfEdgeGraphMerge = {
  /** Called with the half-edges around each vertex that is merged, counterclockwise. For debugging. */
  _announceVertexNeighborhoodFunction: undefined as AnnounceVertexNeighborhood | undefined,

  /** A merged graph of segments, with `BOUNDARY_EDGE` on all edges. */
  formGraphFromSegments(segments: readonly LineSegment3d[]): HalfEdgeGraph {
    const graph = new HalfEdgeGraph();
    HalfEdgeGraphOps.segmentArrayToGraphEdges(segments, graph, HalfEdgeMask.BOUNDARY_EDGE);
    HalfEdgeGraphMerge.splitIntersectingEdges(graph);
    HalfEdgeGraphMerge.clusterAndMergeXYTheta(graph);
    return graph;
  },

  /**
   * A merged graph of polylines, open and closed.
   * @param regularize add edges until all faces are monotone in y
   * @param mask for the edges of the polylines
   */
  formGraphFromChains(
    chains: readonly LoopData[],
    regularize: boolean = true,
    mask: number = HalfEdgeMask.PRIMARY_EDGE,
  ): HalfEdgeGraph | undefined {
    if (chains.length === 0) return undefined;
    const graph = new HalfEdgeGraph();
    for (const seed of directCreateChainsFromCoordinates(graph, chains)) {
      seed.announceEdgesInFace((node) => node.setMaskAroundEdge(mask));
    }
    HalfEdgeGraphMerge.splitIntersectingEdges(graph);
    HalfEdgeGraphMerge.clusterAndMergeXYTheta(graph);
    if (regularize) {
      removeDoubledEdges(graph);
      new RegularizationContext(graph).regularizeGraph(true, true);
    }
    return graph;
  },

  /** Splits edges where they meet others, so that none meet but at their ends. All pieces keep masks and tags. */
  splitIntersectingEdges(graph: HalfEdgeGraph, distanceTolerance: number = Geometry.smallMetricDistance): void {
    for (let pass = 0; pass < maxSplitPasses; pass++) {
      const queue = HalfEdgeGraphMerge.buildVerticalSweepPriorityQueue(graph);
      if (!splitAtIntersections(graph, queue, distanceTolerance)) return;
    }
  },

  /** Queues each edge by its lower end. One without length doesn't enter. */
  buildVerticalSweepPriorityQueue(graph: HalfEdgeGraph): HalfEdgePriorityQueueWithPartnerArray {
    const queue = new HalfEdgePriorityQueueWithPartnerArray();
    for (const node of graph.allHalfEdges) {
      if (HalfEdgeGraphOps.compareNodesYXUp(node, node.faceSuccessor) < 0) queue.priorityQueue.push(node);
    }
    return queue;
  },

  /**
   * Joins ends of edges that lie at one place, and links the edges around each vertex in order, so that faces close.
   * Bounded faces go counterclockwise. Straight edges shorter than the tolerance are removed.
   * @param outboundRadians the direction in which an edge leaves its vertex; by default that of the curve it carries, or
   * else that to its end
   */
  clusterAndMergeXYTheta(
    graph: HalfEdgeGraph,
    outboundRadians: NodeFunction<number> = getOutboundRadians,
    distanceTolerance: number = Geometry.smallMetricDistance,
  ): void {
    const order = moveEndsTogether(graph, distanceTolerance);
    const nodes = graph.allHalfEdges;
    const table = new ClusterableArray(2, 2, nodes.length);
    nodes.forEach((node, i) => {
      table.addDirect(node.x, node.y, outboundRadians(node), i);
    });
    for (let k0 = 0, k1 = 0; k1 < order.length; k0 = ++k1) {
      while (!ClusterableArray.isClusterTerminator(order[k1])) k1++;
      // Two edges have only one order around a vertex.
      if (k1 - k0 > 2 || HalfEdgeGraphMerge._announceVertexNeighborhoodFunction) {
        sortByTheta(table, order, nodes, k0, k1);
        HalfEdgeGraphMerge.secondarySortAroundVertex(table, order, nodes, k0, k1);
        HalfEdgeGraphMerge.doAnnounceVertexNeighborhood(table, order, nodes, k0, k1);
      }
      for (let k = k0; k < k1; k++) {
        const next = nodes[order[k + 1 < k1 ? k + 1 : k0]];
        HalfEdge.setFaceLinks(next.edgeMate, nodes[order[k]]);
      }
    }
  },

  /** The end of the run of blocks from kA on that leave in the same direction. Turns that differ by a full one are equal. */
  getCommonThetaEndIndex(
    clusters: ClusterableArray,
    order: Uint32Array,
    kA: number,
    kB: number,
    radianTol: number = Geometry.smallAngleRadians,
  ): number {
    const theta = clusters.getExtraData(order[kA], 0);
    let kC = kA + 1;
    while (
      kC < kB &&
      Angle.isAlmostEqualRadiansAllowPeriodShift(theta, clusters.getExtraData(order[kC], 0), radianTol)
    ) {
      kC++;
    }
    return kC;
  },

  /** Sorts the blocks of one vertex, which are sorted by direction, by curvature where directions are the same. */
  secondarySortAroundVertex(
    clusters: ClusterableArray,
    order: Uint32Array,
    allNodes: readonly HalfEdge[],
    k0: number,
    k1: number,
    radianTol: number = Geometry.smallAngleRadians,
  ): void {
    for (let k = k0, kB = k0; k < k1; k = kB) {
      kB = HalfEdgeGraphMerge.getCommonThetaEndIndex(clusters, order, k, k1, radianTol);
      if (kB === k + 1) continue;
      const run = Array.from(order.subarray(k, kB), (index) => createSortData(clusters, allNodes, index));
      run.sort((a, b) => a.radiusOfCurvature - b.radiusOfCurvature);
      run.forEach(({ index }, i) => {
        order[k + i] = index;
      });
    }
  },

  /**
   * The signed curvature of the curve that the half-edge carries, where it starts: negative when it turns right. 0 for
   * straight edges. Of edges that leave in one direction, those with a larger key are to the left.
   */
  curvatureSortKey(node: HalfEdge): number {
    const detail = node.edgeTag;
    if (!(detail instanceof CurveLocationDetail) || !detail.curve) return 0;
    const isReversed = node.sortData !== undefined && node.sortData < 0;
    const fraction = isReversed ? (detail.fraction1 ?? detail.fraction) : detail.fraction;
    const radius = detail.curve.fractionToSignedXYRadiusOfCurvature(fraction);
    const curvature = radius === 0 ? 0 : 1 / radius;
    return isReversed ? 0 - curvature : curvature;
  },

  doAnnounceVertexNeighborhood(
    clusters: ClusterableArray,
    order: Uint32Array,
    allNodes: readonly HalfEdge[],
    k0: number,
    k1: number,
  ): void {
    const announce = HalfEdgeGraphMerge._announceVertexNeighborhoodFunction;
    if (!announce) return;
    announce(
      Array.from(order.subarray(k0, k1), (index) => ({
        ...createSortData(clusters, allNodes, index),
        radians: clusters.getExtraData(index, 0),
      })),
    );
  },
};

function createSortData(
  clusters: ClusterableArray,
  allNodes: readonly HalfEdge[],
  index: number,
): VertexNeighborhoodSortData {
  const node = allNodes[clusters.getExtraData(index, 1)];
  return { index, radiusOfCurvature: HalfEdgeGraphMerge.curvatureSortKey(node), node };
}

/** Removes edges that lie on another one, which leaves no face without area. */
function removeDoubledEdges(graph: HalfEdgeGraph): void {
  const mask = graph.grabMask(true);
  for (const node of graph.allHalfEdges) {
    const other = node.faceSuccessor;
    if (other.faceSuccessor !== node || other === node.edgeMate) continue;
    if (node.isMaskSet(mask) || other.isMaskSet(mask)) continue;
    node.setMaskAroundEdge(mask);
    // The face on the far side of the removed edge passes to the other one.
    node.yankFromVertexLoop();
    node.edgeMate.yankFromVertexLoop();
  }
  graph.yankAndDeleteEdges((node) => node.isMaskSet(mask));
  graph.dropMask(mask);
}

function getOutboundRadians(node: HalfEdge): number {
  const detail = node.edgeTag;
  if (detail instanceof CurveLocationDetail && detail.curve) {
    const isReversed = node.sortData !== undefined && node.sortData < 0;
    const { direction } = detail.curve.fractionToPointAndDerivative(
      isReversed ? (detail.fraction1 ?? detail.fraction) : detail.fraction,
    );
    const sign = isReversed ? -1 : 1;
    if (direction.x !== 0 || direction.y !== 0) return Math.atan2(sign * direction.y, sign * direction.x);
  }
  const end = node.edgeMate;
  return Math.atan2(end.y - node.y, end.x - node.x);
}

/**
 * Gives half-edges that start close to each other the same coordinates, and removes edges that this leaves no length.
 * Returns the indices of the others, with a terminator after those of each vertex.
 */
function moveEndsTogether(graph: HalfEdgeGraph, tolerance: number): Uint32Array {
  const nodes = graph.allHalfEdges;
  const order = groupByPoint(nodes, tolerance);
  let first: HalfEdge | undefined;
  for (const index of order) {
    if (ClusterableArray.isClusterTerminator(index)) {
      first = undefined;
      continue;
    }
    first ??= nodes[index];
    nodes[index].setXYZ(first);
  }
  // A curve may come back to where it starts.
  const hasNoLength = (node: HalfEdge) =>
    node.x === node.edgeMate.x &&
    node.y === node.edgeMate.y &&
    !(node.edgeTag instanceof CurveLocationDetail && node.edgeTag.curve);
  const removed = graph.yankAndDeleteEdges((node) => hasNoLength(node) && hasNoLength(node.edgeMate));
  return removed > 0 ? groupByPoint(nodes, 0) : order;
}

function groupByPoint(nodes: readonly HalfEdge[], tolerance: number): Uint32Array {
  const table = new ClusterableArray(2, 0, nodes.length);
  for (const { x, y } of nodes) table.addDirect(x, y);
  return table.clusterIndicesLexical(tolerance);
}

/**
 * Sorts the blocks of a vertex by direction, beginning behind a gap, so that no run of equal ones is cut in two. Edges
 * between the same two vertices keep their order at one and invert it at the other, as they must to lie side by side.
 */
function sortByTheta(
  table: ClusterableArray,
  order: Uint32Array,
  nodes: readonly HalfEdge[],
  k0: number,
  k1: number,
): void {
  if (k1 - k0 < 2) return;
  const run = order.subarray(k0, k1);
  run.sort((a, b) => {
    const difference = table.getExtraData(a, 0) - table.getExtraData(b, 0);
    if (difference !== 0) return difference;
    const [nodeA, nodeB] = [nodes[a], nodes[b]];
    const byId = Math.min(nodeA.id, nodeA.edgeMate.id) - Math.min(nodeB.id, nodeB.edgeMate.id);
    return HalfEdgeGraphOps.compareNodesYXUp(nodeA, nodeA.edgeMate) < 0 ? byId : -byId;
  });
  const isSameDirection = (i: number, j: number) =>
    Angle.isAlmostEqualRadiansAllowPeriodShift(table.getExtraData(run[i], 0), table.getExtraData(run[j], 0));
  if (!isSameDirection(run.length - 1, 0)) return;
  let start = 1;
  while (start < run.length && isSameDirection(start - 1, start)) start++;
  if (start === run.length) return;
  const head = run.slice(0, start);
  run.copyWithin(0, start);
  run.set(head, run.length - start);
}
