import { HalfEdge, type NodeFunction } from "./HalfEdge.ts";
import type { HalfEdgeGraph } from "./HalfEdgeGraph.ts";
import { HalfEdgeGraphOps } from "./HalfEdgeGraphOps.ts";
import { HalfEdgeGraphSearch } from "./HalfEdgeGraphSearch.ts";
import { HalfEdgeMask } from "./HalfEdgeMask.ts";

export type AnnounceRegularizedEdge = (
  graph: HalfEdgeGraph,
  nodeA: HalfEdge,
  nodeB: HalfEdge,
  direction: number,
) => void;

const { compareNodesYXUp, crossProductToTargets } = HalfEdgeGraphOps;

/**
 * Splits the bounded faces of a planar graph until each is monotone in y: every horizontal line cuts it once. The new edges
 * start at the corners that point up or down into a face, and have `REGULARIZED_EDGE`.
 *
 * Heights are compared by `compareNodesYXUp`. No two edges may lie on each other.
 */
export class RegularizationContext {
  /** Called with each new edge; `direction` is 1 when it was looked for upwards and -1 downwards. For debugging. */
  static announceEdge?: AnnounceRegularizedEdge;

  readonly graph: HalfEdgeGraph;
  /** Half-edges that run up, with the face to their left. */
  upEdges: HalfEdge[] = [];
  downEdges: HalfEdge[] = [];
  /** Convex corners at the bottom and at the top. */
  localMin: HalfEdge[] = [];
  localMax: HalfEdge[] = [];
  /** Corners that point down into the face, with both edges going up. */
  bottomPeaks: HalfEdge[] = [];
  /** Corners that point up into the face, with both edges going down. */
  topPeaks: HalfEdge[] = [];

  constructor(graph: HalfEdgeGraph) {
    this.graph = graph;
  }

  /**
   * @param upSweep join corners that point up
   * @param downSweep join corners that point down
   */
  regularizeGraph(upSweep: boolean, downSweep: boolean): void {
    const joins: [HalfEdge, HalfEdge, number][] = [];
    for (const loops of this.collectBoundedFaces()) {
      if (loops.length === 1) this.collectVerticalEventsAroundFace(loops[0]);
      else
        this.collectVerticalEventFromEdgesInAndArray(loops.flatMap((loop) => loop.collectAroundFace((node) => node)));
      // All corners are joined within the free space below or above them, so no new edge is in the way of another.
      if (downSweep) this.collectJoins(joins, -1);
      if (!upSweep || this.topPeaks.length === 0) continue;
      const nodes = this.upEdges.concat(this.downEdges);
      turnAround(nodes);
      this.swapArrays();
      this.collectJoins(joins, 1);
      turnAround(nodes);
    }
    for (const [nodeA, nodeB, direction] of joins) this.joinNodes(nodeA, nodeB, direction);
  }

  private collectJoins(joins: [HalfEdge, HalfEdge, number][], direction: number): void {
    for (const peak of this.bottomPeaks) {
      const target = this.downwardConnectionFromBottomPeak(peak);
      if (target) joins.push([peak, target, direction]);
    }
  }

  /** Returns for each counterclockwise face its loop, and those of the holes in it. */
  private collectBoundedFaces(): HalfEdge[][] {
    const inner: HalfEdge[] = [];
    const outerLoops: HalfEdge[] = [];
    const outerMask = this.graph.grabMask(true);
    for (const faces of HalfEdgeGraphSearch.collectConnectedComponentsWithExteriorParityMasks(this.graph)) {
      faces.reduce((a, b) => (b.signedFaceArea() < a.signedFaceArea() ? b : a)).setMaskAroundFace(outerMask);
    }
    const selectInner = (seed: HalfEdge) => (seed.isMaskSet(outerMask) ? undefined : seed);
    RegularizationContext.collectMappedFaceRepresentatives(this.graph, false, selectInner, inner, outerLoops);
    this.graph.dropMask(outerMask);
    const regions = new Map(inner.map((seed) => [seed, [seed]]));
    if (outerLoops.length < 2) return Array.from(regions.values());

    this.collectVerticalEventFromEdgesInAndArray(this.graph.allHalfEdges);
    const { downEdges } = this;
    const loopOfNode = new Map<HalfEdge, HalfEdge>();
    for (const seed of inner.concat(outerLoops)) seed.announceEdgesInFace((node) => loopOfNode.set(node, seed));
    const findRegion = (outerLoop: HalfEdge): HalfEdge[] | undefined => {
      let lowest = outerLoop;
      outerLoop.announceEdgesInFace((node) => {
        if (compareNodesYXUp(node, lowest) < 0) lowest = node;
      });
      const left = this.findTopVisibleEdge(lowest, downEdges, -1);
      const loop = left && loopOfNode.get(left);
      return loop && loop !== outerLoop ? (regions.get(loop) ?? findRegion(loop)) : undefined;
    };
    for (const loop of outerLoops) findRegion(loop)?.push(loop);
    return Array.from(regions.values());
  }

  // Sorting corners and edges

  private clearArrays(): void {
    this.upEdges = [];
    this.downEdges = [];
    this.localMin = [];
    this.localMax = [];
    this.bottomPeaks = [];
    this.topPeaks = [];
  }

  collectVerticalEventsAroundFace(seed: HalfEdge): void {
    this.clearArrays();
    seed.announceEdgesInFace((node) => this.addEvents(node));
  }

  collectVerticalEventFromEdgesInAndArray(nodes: readonly HalfEdge[]): void {
    this.clearArrays();
    for (const node of nodes) this.addEvents(node);
  }

  private addEvents(nodeA: HalfEdge): void {
    const nodeB = nodeA.faceSuccessor;
    const nodeC = nodeB.faceSuccessor;
    const isUp = compareNodesYXUp(nodeA, nodeB) < 0;
    const isNextUp = compareNodesYXUp(nodeB, nodeC) < 0;
    const cross = crossProductToTargets(nodeB, nodeA, nodeC);
    // The face goes all around the free end of an edge.
    const isFreeEnd = nodeB.edgeMate === nodeA;
    if (isUp) {
      this.upEdges.push(nodeA);
      if (!isNextUp) (cross < 0 && !isFreeEnd ? this.localMax : this.topPeaks).push(nodeB);
    } else {
      this.downEdges.push(nodeA);
      if (isNextUp) (cross > 0 || isFreeEnd ? this.bottomPeaks : this.localMin).push(nodeB);
    }
  }

  /** Makes the arrays right for the same face turned by half a turn. */
  swapArrays(): void {
    [this.upEdges, this.downEdges] = [this.downEdges, this.upEdges];
    [this.localMin, this.localMax] = [this.localMax, this.localMin];
    [this.bottomPeaks, this.topPeaks] = [this.topPeaks, this.bottomPeaks];
  }

  // Finding what a corner sees

  /** The first edge that a horizontal ray from the node meets: to the right with `sign` 1, to the left with -1. */
  findTopVisibleEdge(node: HalfEdge, candidates: readonly HalfEdge[], sign: number): HalfEdge | undefined {
    let closest: HalfEdge | undefined;
    let distance = Number.MAX_SAFE_INTEGER;
    let closestSlope = -Infinity;
    for (const base of candidates) {
      const top = base.faceSuccessor;
      if (base === node || top === node || compareNodesYXUp(node, base) * compareNodesYXUp(node, top) >= 0) continue;
      const fraction = HalfEdge.horizontalScanFraction01(base, node.y);
      if (fraction === undefined) continue;
      const dx = sign * (base.fractionToX(fraction) - node.x);
      if (!(dx > 0 && dx <= distance)) continue;
      // If two edges meet at the height of the node, the flatter one to the right is closer a little beside it.
      const slope = (top.x - base.x) / (top.y - base.y);
      if (dx === distance && slope <= closestSlope) continue;
      distance = dx;
      closest = base;
      closestSlope = slope;
    }
    return closest;
  }

  /** The highest corner pointing up that is below a node and between two edges. */
  highestUpPeakConnection(bottomPeak: HalfEdge, left?: HalfEdge, right?: HalfEdge): HalfEdge | undefined {
    let highest: HalfEdge | undefined;
    for (const peak of this.topPeaks) {
      if (highest && compareNodesYXUp(peak, highest) < 0) continue;
      if (compareNodesYXUp(peak, bottomPeak) >= 0) continue;
      if (left) {
        const fraction = HalfEdge.horizontalScanFraction01(left, peak.y);
        if (fraction === undefined || peak.x <= left.fractionToX(fraction)) continue;
      }
      if (right) {
        const fraction = HalfEdge.horizontalScanFraction01(right, peak.y);
        if (fraction === undefined || right.fractionToX(fraction) <= peak.x) continue;
      }
      highest = peak;
    }
    return highest;
  }

  /** The highest vertex that a corner pointing down can be joined to. */
  downwardConnectionFromBottomPeak(node: HalfEdge): HalfEdge | undefined {
    const right = this.findTopVisibleEdge(node, this.upEdges, 1);
    const left = this.findTopVisibleEdge(node, this.downEdges, -1);
    let highest = right;
    for (const candidate of [left?.faceSuccessor, this.highestUpPeakConnection(node, left, right)]) {
      if (candidate && (!highest || compareNodesYXUp(highest, candidate) < 0)) highest = candidate;
    }
    return highest;
  }

  /** Adds an edge between two vertices, and returns its side at the first. `undefined` when they don't see each other. */
  joinNodes(nodeA: HalfEdge, nodeB: HalfEdge, direction: number): HalfEdge | undefined {
    const cornerA = findCornerTowards(nodeA, nodeB);
    const cornerB = findCornerTowards(nodeB, nodeA);
    if (!cornerA || !cornerB) return undefined;
    const a = this.graph.createEdgeXYZXYZ(nodeA.x, nodeA.y, nodeA.z, 0, nodeB.x, nodeB.y, nodeB.z, 0);
    const b = a.edgeMate;
    HalfEdge.pinch(cornerA, a);
    HalfEdge.pinch(cornerB, b);
    a.setMaskAroundEdge(HalfEdgeMask.REGULARIZED_EDGE);
    RegularizationContext.announceEdge?.(this.graph, a, b, direction);
    return a;
  }

  // Faces

  /** The lowest node of a face that is monotone in y; `undefined` for any other. */
  static isMonotoneFace(seed: HalfEdge): HalfEdge | undefined {
    let minimum: HalfEdge | undefined;
    let minimumCount = 0;
    let maximumCount = 0;
    seed.announceEdgesInFace((nodeA) => {
      const nodeB = nodeA.faceSuccessor;
      const ab = compareNodesYXUp(nodeA, nodeB);
      const bc = compareNodesYXUp(nodeB, nodeB.faceSuccessor);
      if (ab * bc > 0) return;
      if (ab > 0) {
        minimumCount++;
        minimum = nodeB;
      }
      if (bc > 0) maximumCount++;
    });
    return minimumCount === 1 && maximumCount === 1 ? minimum : undefined;
  }

  /**
   * Asks for a half-edge of each face, also of those that the question adds.
   * @param mapped filled with the answers
   * @param unmapped filled with a half-edge of each face without one
   */
  static collectMappedFaceRepresentatives(
    graph: HalfEdgeGraph,
    positiveAreaOnly: boolean,
    mapFaceToNode: NodeFunction<HalfEdge | undefined>,
    mapped?: HalfEdge[],
    unmapped?: HalfEdge[],
  ): void {
    if (mapped) mapped.length = 0;
    if (unmapped) unmapped.length = 0;
    graph.clearMask(HalfEdgeMask.VISITED);
    for (let i = 0; i < graph.allHalfEdges.length; i++) {
      const seed = graph.allHalfEdges[i];
      if (seed.isMaskSet(HalfEdgeMask.VISITED)) continue;
      seed.setMaskAroundFace(HalfEdgeMask.VISITED);
      if (positiveAreaOnly && !(seed.signedFaceArea() > 0)) continue;
      const node = mapFaceToNode(seed);
      if (node) mapped?.push(node);
      else unmapped?.push(seed);
    }
  }
}

/** Turns the plane by half a turn, which makes up down. */
function turnAround(nodes: readonly HalfEdge[]): void {
  for (const node of nodes) {
    node.x = 0 - node.x;
    node.y = 0 - node.y;
  }
}

function findCornerTowards(node: HalfEdge, target: HalfEdge): HalfEdge | undefined {
  let corner = node;
  do {
    if (HalfEdge.isNodeVisibleInSector(target, corner)) return corner;
    corner = corner.vertexSuccessor;
  } while (corner !== node);
  return undefined;
}
