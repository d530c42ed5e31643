import { ClusterableArray } from "#geometry/arrays/clustering/ClusterableArray.ts";
import { GrowableXYZArray } from "#geometry/arrays/GrowableXYZArray.ts";
import { LineString3d } from "#geometry/curves/LineString3d.ts";
import { Geometry } from "#geometry/foundation/Geometry.ts";
import type { XYAndZ } from "#geometry/foundation/XYZProps.ts";
import type { Plane3d } from "#geometry/planes/Plane3d.ts";
import { HalfEdge } from "./HalfEdge.ts";
import { HalfEdgeGraph } from "./HalfEdgeGraph.ts";
import { HalfEdgeMask } from "./HalfEdgeMask.ts";

export interface ChainMergeOptions {
  /** Ends closer to each other than this are joined, and shorter segments are left out. */
  readonly tolerance: number;
}

/**
 * Joins loose segments in space to chains, as long as possible: each runs on until an end, or a place where more than two
 * segments meet. Add segments, call `clusterAndMergeVerticesXYZ`, and collect.
 *
 * @typeParam ConvexClipper the convex set that a caller keeps here for later
 */
export class ChainMergeContext<ConvexClipper = unknown> {
  readonly graph = new HalfEdgeGraph();
  private readonly options: ChainMergeOptions;
  /** Where segments must lie that `addSegmentsOnPlane` adds. */
  plane: Plane3d | undefined;
  convexClipper: ConvexClipper | undefined;

  private constructor(options: ChainMergeOptions) {
    this.options = options;
  }

  static create<ConvexClipper = unknown>(
    options: ChainMergeOptions = { tolerance: Geometry.smallMetricDistance },
  ): ChainMergeContext<ConvexClipper> {
    return new ChainMergeContext(options);
  }

  addSegment(point0: XYAndZ, point1: XYAndZ): void {
    this.graph.createEdgeXYZXYZ(point0.x, point0.y, point0.z, 0, point1.x, point1.y, point1.z, 0);
  }

  /** Adds the segments of a polyline with both ends on the plane. Without a plane, none. */
  addSegmentsOnPlane(points: GrowableXYZArray, addClosure: boolean = false): void {
    const { plane } = this;
    const count = points.length;
    if (!plane || count < 2) return;
    let i0 = addClosure ? count - 1 : 0;
    let isOn0 = Geometry.isSmallMetricDistance(points.evaluateUncheckedIndexPlaneAltitude(i0, plane));
    for (let i1 = addClosure ? 0 : 1; i1 < count; i0 = i1++) {
      const isOn1 = Geometry.isSmallMetricDistance(points.evaluateUncheckedIndexPlaneAltitude(i1, plane));
      if (isOn0 && isOn1) {
        this.addSegment(points.getPoint3dAtUncheckedPointIndex(i0), points.getPoint3dAtUncheckedPointIndex(i1));
      }
      isOn0 = isOn1;
    }
  }

  /** Joins the ends of segments that lie within the tolerance of each other. */
  clusterAndMergeVerticesXYZ(): void {
    const nodes = this.graph.allHalfEdges;
    const table = new ClusterableArray(3, 0, nodes.length);
    for (const { x, y, z } of nodes) table.addDirect(x, y, z);
    let first: HalfEdge | undefined;
    for (const index of table.clusterIndicesLexical(this.options.tolerance)) {
      if (ClusterableArray.isClusterTerminator(index)) {
        first = undefined;
        continue;
      }
      const node = nodes[index];
      if (!first) {
        first = node;
        continue;
      }
      node.setXYZ(first);
      HalfEdge.pinch(first, node);
    }
  }

  /**
   * Takes segments without length out of their vertices, and marks them.
   * @returns their number, without those that had the mask
   */
  exciseAndMarkSlingEdges(mask: number): number {
    let count = 0;
    for (const node of this.graph.allHalfEdges) {
      const mate = node.edgeMate;
      if (node.isMaskSet(mask) || node.distanceXYZ(mate) >= this.options.tolerance) continue;
      node.yankFromVertexLoop();
      mate.yankFromVertexLoop();
      node.setMaskAroundEdge(mask);
      count++;
    }
    return count;
  }

  /** Whether a chain runs on through the vertex. */
  static isChainInteriorVertex(node: HalfEdge): boolean {
    const next = node.vertexSuccessor;
    return next !== node && next.vertexSuccessor === node;
  }

  /** Closed chains repeat their first point at the end. */
  collectMaximalChains(): LineString3d[] {
    const chains: LineString3d[] = [];
    this.forEachStartNode((node, mask) => this.collectMaximalLineString3dFromStartNode(chains, node, mask));
    return chains;
  }

  /** Closed chains repeat their first point at the end. */
  collectMaximalGrowableXYZArrays(): GrowableXYZArray[] {
    const chains: GrowableXYZArray[] = [];
    this.forEachStartNode((node, mask) => this.collectMaximalGrowableXYXArrayFromStartNode(chains, node, mask));
    return chains;
  }

  private forEachStartNode(collect: (node: HalfEdge, visitMask: number) => void): void {
    const mask = HalfEdgeMask.VISITED;
    this.graph.clearMask(mask);
    this.exciseAndMarkSlingEdges(mask);
    const nodes = this.graph.allHalfEdges;
    for (const node of nodes) if (!ChainMergeContext.isChainInteriorVertex(node)) collect(node, mask);
    // What is left are closed chains without an end.
    for (const node of nodes) collect(node, mask);
  }

  collectMaximalLineString3dFromStartNode(chains: LineString3d[], node0: HalfEdge, visitMask: number): void {
    const points = collectChain(node0, visitMask);
    if (points) chains.push(LineString3d.createCapture(points));
  }

  collectMaximalGrowableXYXArrayFromStartNode(result: GrowableXYZArray[], node0: HalfEdge, visitMask: number): void {
    const points = collectChain(node0, visitMask);
    if (points) result.push(points);
  }
}

/** Walks from a vertex to where the chain ends. `undefined` for a half-edge that was visited before. */
function collectChain(node0: HalfEdge, visitMask: number): GrowableXYZArray | undefined {
  if (node0.isMaskSet(visitMask)) return undefined;
  const points = new GrowableXYZArray();
  points.push(node0);
  let node = node0;
  do {
    node.setMaskAroundEdge(visitMask);
    node = node.faceSuccessor;
    points.push(node);
  } while (!node.isMaskSet(visitMask) && ChainMergeContext.isChainInteriorVertex(node));
  return points;
}
