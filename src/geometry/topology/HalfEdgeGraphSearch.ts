import { XYParitySearchContext } from "#geometry/polygons/XYParitySearchContext.ts";
import type { HalfEdge, NodeFunction } from "./HalfEdge.ts";
import type { HalfEdgeGraph } from "./HalfEdgeGraph.ts";
import { HalfEdgeMask } from "./HalfEdgeMask.ts";
import type { HalfEdgeMaskTester } from "./HalfEdgeMaskTester.ts";
import { SignedDataSummary } from "./SignedDataSummary.ts";

/** A graph, or one half-edge of each face that counts. */
export type FaceSource = HalfEdgeGraph | readonly HalfEdge[];

/** Questions to a graph about its faces. */
export const HalfEdgeGraphSearch = {
  /** The area of the face in xy: positive for a counterclockwise one. */
  signedFaceArea,

  collectFaceAreaSummary(
    source: FaceSource,
    collectAllNodes: boolean = false,
    areaFunction: NodeFunction<number> = signedFaceArea,
  ): SignedDataSummary<HalfEdge> {
    const summary = new SignedDataSummary<HalfEdge>(collectAllNodes);
    for (const node of listFaces(source)) summary.announceItem(node, areaFunction(node));
    return summary;
  },

  /** The face with the smallest signed area, which is the outside of a component. `undefined` if all areas are 0. */
  findMinimumAreaFace(source: FaceSource, areaFunction: NodeFunction<number> = signedFaceArea): HalfEdge | undefined {
    return HalfEdgeGraphSearch.collectFaceAreaSummary(source, false, areaFunction).largestNegativeItem;
  },

  /**
   * Whether all faces are triangles but the one outside, or with `allowMultipleNegativeAreaFaces` several outside.
   * @param numPositiveExceptionsAllowed how many counterclockwise faces may have more edges
   */
  isTriangulatedCCW(
    source: FaceSource,
    allowMultipleNegativeAreaFaces: boolean = true,
    numPositiveExceptionsAllowed: number = 0,
  ): boolean {
    let exceptions = 0;
    let negatives = 0;
    for (const node of listFaces(source)) {
      const edgeCount = node.countEdgesAroundFace();
      if (edgeCount < 3) continue;
      if (node.signedFaceArea() > 0) {
        if (edgeCount > 3 && ++exceptions > numPositiveExceptionsAllowed) return false;
      } else if (++negatives > 1 && !allowMultipleNegativeAreaFaces) {
        return false;
      }
    }
    return true;
  },

  /** Inverts the mask on all faces of a component, unless its outside has it already. */
  correctParityInSingleComponent(parityMask: number, faces: readonly HalfEdge[]): void {
    const exterior = HalfEdgeGraphSearch.findMinimumAreaFace(faces);
    if (!exterior || exterior.isMaskSet(parityMask)) return;
    for (const node of faces) {
      if (node.isMaskSet(parityMask)) node.clearMaskAroundFace(parityMask);
      else node.setMaskAroundFace(parityMask);
    }
  },

  /**
   * One half-edge of each face, in an array for each set of faces that edges connect.
   * @param parityMask set on the outside of each component, and then on every other face on the way in
   */
  collectConnectedComponentsWithExteriorParityMasks(
    graph: HalfEdgeGraph,
    parityMask: number = HalfEdgeMask.NULL_MASK,
  ): HalfEdge[][] {
    const components: HalfEdge[][] = [];
    graph.clearMask(HalfEdgeMask.VISITED | parityMask);
    for (const seed of graph.allHalfEdges) {
      if (seed.isMaskSet(HalfEdgeMask.VISITED)) continue;
      seed.setMaskAroundFace(HalfEdgeMask.VISITED);
      const faces = [seed];
      // Grows while it is walked: each face adds its neighbours.
      for (const face of faces) {
        face.announceEdgesInFace(({ edgeMate }) => {
          if (edgeMate.isMaskSet(HalfEdgeMask.VISITED)) return;
          const isMarked = parityMask !== HalfEdgeMask.NULL_MASK && !face.isMaskSet(parityMask);
          edgeMate.setMaskAroundFace(isMarked ? HalfEdgeMask.VISITED | parityMask : HalfEdgeMask.VISITED);
          faces.push(edgeMate);
        });
      }
      if (parityMask !== HalfEdgeMask.NULL_MASK) {
        HalfEdgeGraphSearch.correctParityInSingleComponent(parityMask, faces);
      }
      components.push(faces);
    }
    return components;
  },

  /** Tests Euler's formula: vertices and faces outnumber the edges by two in each connected part. */
  isPlanar(graph: HalfEdgeGraph): boolean {
    const parts = HalfEdgeGraphSearch.collectConnectedComponentsWithExteriorParityMasks(graph);
    const faceCount = parts.reduce((count, faces) => count + faces.length, 0);
    return graph.countVertexLoops() - graph.countNodes() / 2 + faceCount === 2 * parts.length;
  },

  /** 1 if the point is inside the loop of the face, 0 on its edges, -1 outside, even for the face that lies there. */
  pointInOrOnFaceXY(seed: HalfEdge, x: number, y: number): 1 | 0 | -1 {
    const context = new XYParitySearchContext(x, y);
    let start = seed;
    while (!context.tryStartEdge(start.x, start.y, start.faceSuccessor.x, start.faceSuccessor.y)) {
      start = start.faceSuccessor;
      if (start !== seed) continue;
      // All of the face is at the height of the point.
      const xs = seed.collectAroundFace((node) => node.x);
      return Math.min(...xs) <= x && x <= Math.max(...xs) ? 0 : -1;
    }
    const end = start.faceSuccessor;
    let node = end;
    do {
      node = node.faceSuccessor;
      if (!context.advance(node.x, node.y)) break;
    } while (node !== end);
    return context.classifyCounts();
  },

  /**
   * Walks along edges of a boundary, at each vertex to the next one clockwise, until it meets a half-edge with the mask.
   * It sets the mask on those it announces.
   */
  collectExtendedBoundaryLoopFromSeed(
    seed: HalfEdge,
    visitMask: number,
    isBoundaryEdge: HalfEdgeMaskTester,
    announceEdge: (node: HalfEdge, counter: number) => void,
  ): void {
    let node = seed;
    for (let counter = 0; !node.isMaskSet(visitMask) && isBoundaryEdge.testEdge(node); counter++) {
      announceEdge(node, counter);
      node.setMask(visitMask);
      const start = node.faceSuccessor;
      node = start;
      while (!isBoundaryEdge.testEdge(node)) {
        if (node.isMaskSet(visitMask)) return;
        node = node.vertexPredecessor;
        if (node === start) return;
      }
    }
  },
};

function signedFaceArea(node: HalfEdge): number {
  return node.signedFaceArea();
}

function listFaces(source: FaceSource): readonly HalfEdge[] {
  return "collectFaceLoops" in source ? source.collectFaceLoops() : source;
}
