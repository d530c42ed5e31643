import { HalfEdge, type NodeFunction } from "./HalfEdge.ts";
import { HalfEdgeMask } from "./HalfEdgeMask.ts";

/** Something done with a half-edge that represents its vertex, face or edge. A visit ends when it returns false. */
export type GraphNodeFunction = (graph: HalfEdgeGraph, node: HalfEdge) => boolean;

/** The bits that `grabMask` hands out. Those below are in `HalfEdgeMask`. */
const firstFreeBit = 8;
const endOfFreeBits = 30;

/**
 * The half-edges of one planar graph, and the masks that algorithms on it borrow. Only one visit may run at a time, since
 * all of them mark what they have seen with `VISITED`.
 */
export class HalfEdgeGraph {
  /** All half-edges, in the order in which their edges were added. */
  readonly allHalfEdges: HalfEdge[] = [];
  private freeMasks = ((1 << endOfFreeBits) - 1) & ~((1 << firstFreeBit) - 1);

  // Masks

  /** Borrows a mask that isn't in use. `NULL_MASK` when all are lent. */
  grabMask(clearInAllHalfEdges: boolean = false): number {
    const mask = this.freeMasks & -this.freeMasks;
    this.freeMasks &= ~mask;
    if (clearInAllHalfEdges && mask !== HalfEdgeMask.NULL_MASK) this.clearMask(mask);
    return mask;
  }

  /** Gives a borrowed mask back. */
  dropMask(mask: number): void {
    this.freeMasks |= mask;
  }

  clearMask(mask: number): void {
    for (const node of this.allHalfEdges) node.maskBits &= ~mask;
  }

  setMask(mask: number): void {
    for (const node of this.allHalfEdges) node.maskBits |= mask;
  }

  // Edges

  /** Adds an edge that touches nothing, and returns the side that starts at A. */
  createEdgeXYZXYZ(
    xA: number = 0,
    yA: number = 0,
    zA: number = 0,
    iA: number = 0,
    xB: number = 0,
    yB: number = 0,
    zB: number = 0,
    iB: number = 0,
  ): HalfEdge {
    return HalfEdge.createHalfEdgePairWithCoordinates(xA, yA, zA, iA, xB, yB, zB, iB, this.allHalfEdges);
  }

  /** Adds an edge from a new vertex A into the node's corner, and returns the side that starts at A. */
  createEdgeXYZHalfEdge(
    xA: number = 0,
    yA: number = 0,
    zA: number = 0,
    iA: number = 0,
    node: HalfEdge,
    iB: number = 0,
  ): HalfEdge {
    const a = this.createEdgeXYZXYZ(xA, yA, zA, iA, node.x, node.y, node.z, iB);
    HalfEdge.pinch(node, a.faceSuccessor);
    return a;
  }

  /** Adds an edge between two corners, and returns the side that starts at the first. */
  createEdgeHalfEdgeHalfEdge(nodeA: HalfEdge, iA: number, nodeB: HalfEdge, iB: number = 0): HalfEdge {
    const a = this.createEdgeXYZXYZ(nodeA.x, nodeA.y, nodeA.z, iA, nodeB.x, nodeB.y, nodeB.z, iB);
    const b = a.faceSuccessor;
    HalfEdge.pinch(nodeA, a);
    HalfEdge.pinch(nodeB, b);
    return a;
  }

  /** Adds an edge that touches nothing. The tags numbered 0 go to the side that starts at (x0, y0). */
  addEdgeXY(
    x0: number,
    y0: number,
    x1: number,
    y1: number,
    edgeTag0?: unknown,
    edgeTag1?: unknown,
    faceTag0?: unknown,
    faceTag1?: unknown,
  ): HalfEdge {
    const a = this.createEdgeXYZXYZ(x0, y0, 0, 0, x1, y1, 0, 0);
    const b = a.faceSuccessor;
    a.edgeTag = edgeTag0;
    b.edgeTag = edgeTag1;
    a.faceTag = faceTag0;
    b.faceTag = faceTag1;
    return a;
  }

  /**
   * Puts a vertex into the edge of `base`, and returns the half-edge that starts there in the same face. Marks and tags of
   * both sides go on beyond the vertex. Without a base, an edge from the point to itself is added.
   */
  splitEdge(base: HalfEdge | undefined, x: number = 0, y: number = 0, z: number = 0, i: number = 0): HalfEdge {
    const a = new HalfEdge(x, y, z, i);
    const b = new HalfEdge(x, y, z, i);
    this.allHalfEdges.push(a, b);
    if (!base) {
      HalfEdge.setEdgeMates(a, b);
      return a;
    }
    const mate = base.edgeMate;
    a.copyDataFrom(base, false, false, true, true);
    b.copyDataFrom(mate, false, false, true, true);
    HalfEdge.setFaceLinks(a, base.faceSuccessor);
    HalfEdge.setFaceLinks(base, a);
    HalfEdge.setFaceLinks(b, mate.faceSuccessor);
    HalfEdge.setFaceLinks(mate, b);
    HalfEdge.setEdgeMates(base, b);
    HalfEdge.setEdgeMates(a, mate);
    return a;
  }

  /**
   * Takes edges out of the graph: those of which the test is true for both sides. Returns the number of half-edges removed.
   */
  yankAndDeleteEdges(test: NodeFunction<boolean>): number {
    return this.keepHalfEdges((node) => {
      if (!test(node)) return true;
      node.yankFromVertexLoop();
      return false;
    });
  }

  /** Removes the edges that touch no other one, and returns the number of their half-edges. */
  deleteIsolatedEdges(): number {
    return this.keepHalfEdges((node) => !node.isIsolatedEdge);
  }

  private keepHalfEdges(isKept: NodeFunction<boolean>): number {
    const nodes = this.allHalfEdges;
    const count = nodes.length;
    let kept = 0;
    for (let i = 0; i < count; i++) if (isKept(nodes[i])) nodes[kept++] = nodes[i];
    nodes.length = kept;
    return count - kept;
  }

  // Visits

  countNodes(): number {
    return this.allHalfEdges.length;
  }

  /** One half-edge of each face. */
  collectFaceLoops(): HalfEdge[] {
    const faces: HalfEdge[] = [];
    this.announceFaceLoops((_, node) => faces.push(node) > 0);
    return faces;
  }

  countFaceLoops(): number {
    return this.collectFaceLoops().length;
  }

  /** One half-edge of each vertex. */
  collectVertexLoops(): HalfEdge[] {
    const vertices: HalfEdge[] = [];
    this.announceVertexLoops((_, node) => vertices.push(node) > 0);
    return vertices;
  }

  countVertexLoops(): number {
    return this.collectVertexLoops().length;
  }

  announceVertexLoops(announce: GraphNodeFunction): void {
    this.announceUnvisited((node) => node.setMaskAroundVertex(HalfEdgeMask.VISITED), announce);
  }

  announceFaceLoops(announce: GraphNodeFunction): void {
    this.announceUnvisited((node) => node.setMaskAroundFace(HalfEdgeMask.VISITED), announce);
  }

  announceEdges(announce: GraphNodeFunction): void {
    this.announceUnvisited((node) => node.setMaskAroundEdge(HalfEdgeMask.VISITED), announce);
  }

  announceNodes(announce: GraphNodeFunction): void {
    for (const node of this.allHalfEdges) if (!announce(this, node)) return;
  }

  private announceUnvisited(markVisited: NodeFunction, announce: GraphNodeFunction): void {
    this.clearMask(HalfEdgeMask.VISITED);
    for (const node of this.allHalfEdges) {
      if (node.isMaskSet(HalfEdgeMask.VISITED)) continue;
      markVisited(node);
      if (!announce(this, node)) return;
    }
  }

  /** Returns for each half-edge, by `id`, the first place in `allHalfEdges` that holds one of its vertex. */
  constructIdToVertexIndexMap(): Map<number, number> {
    return this.mapIds((node, f) => node.announceEdgesAroundVertex(f));
  }

  /** Returns for each half-edge, by `id`, the first place in `allHalfEdges` that holds one of its face. */
  constructIdToFaceIndexMap(): Map<number, number> {
    return this.mapIds((node, f) => node.announceEdgesInFace(f));
  }

  private mapIds(announceLoop: (node: HalfEdge, f: NodeFunction) => void): Map<number, number> {
    const indices = new Map<number, number>();
    this.allHalfEdges.forEach((node, index) => {
      if (!indices.has(node.id)) announceLoop(node, ({ id }) => indices.set(id, index));
    });
    return indices;
  }
}
