import { HalfEdge } from "./HalfEdge.ts";
import type { HalfEdgeGraph } from "./HalfEdgeGraph.ts";
import { HalfEdgeMask } from "./HalfEdgeMask.ts";

/**
 * For each corner of the triangles, the one at which the neighbour's side of its edge starts; -1 on the boundary. The edge
 * of a corner goes to the next corner of its triangle.
 */
export function findTriangleMates(triangles: ArrayLike<number>, vertexCount: number): Int32Array {
  const mates = new Int32Array(triangles.length).fill(-1);
  // Of each vertex, a list of the edges that start there and wait for their mate
  const firstWaiting = new Int32Array(vertexCount).fill(-1);
  const nextWaiting = new Int32Array(triangles.length);
  for (let corner = 0; corner < triangles.length; corner++) {
    const start = triangles[corner];
    const end = triangles[nextCorner(corner)];
    let before = -1;
    let other = firstWaiting[end];
    while (other >= 0 && triangles[nextCorner(other)] !== start) {
      before = other;
      other = nextWaiting[other];
    }
    if (other < 0) {
      nextWaiting[corner] = firstWaiting[start];
      firstWaiting[start] = corner;
      continue;
    }
    if (before < 0) firstWaiting[end] = nextWaiting[other];
    else nextWaiting[before] = nextWaiting[other];
    mates[corner] = other;
    mates[other] = corner;
  }
  return mates;
}

/**
 * Adds counterclockwise triangles to a graph. What lies around them becomes `EXTERIOR` faces. Each half-edge takes the
 * index of its vertex as `i`.
 *
 * @param coordinates x, y and z of each vertex
 * @param mates as from `findTriangleMates`
 * @param boundaryMask set on both sides of edges with a triangle on one side only
 */
export function createGraphFromTriangles(
  graph: HalfEdgeGraph,
  coordinates: ArrayLike<number>,
  triangles: ArrayLike<number>,
  mates: ArrayLike<number>,
  boundaryMask: number = HalfEdgeMask.NULL_MASK,
): void {
  const nodes = new Array<HalfEdge>(triangles.length);
  const outerNodes: HalfEdge[] = [];
  const createNode = (vertex: number, mask: number) => {
    const node = new HalfEdge(
      coordinates[3 * vertex],
      coordinates[3 * vertex + 1],
      coordinates[3 * vertex + 2],
      vertex,
    );
    node.maskBits = mask;
    graph.allHalfEdges.push(node);
    return node;
  };
  for (let corner = 0; corner < triangles.length; corner++) {
    const mate = mates[corner];
    if (mate >= 0 && mate < corner) continue;
    const isBoundary = mate < 0;
    const mask = isBoundary ? boundaryMask : HalfEdgeMask.NULL_MASK;
    const node = createNode(triangles[corner], mask | HalfEdgeMask.TRIANGULATED_FACE);
    const other = createNode(
      triangles[nextCorner(corner)],
      mask | (isBoundary ? HalfEdgeMask.EXTERIOR : HalfEdgeMask.TRIANGULATED_FACE),
    );
    HalfEdge.setEdgeMates(node, other);
    nodes[corner] = node;
    if (isBoundary) outerNodes.push(other);
    else nodes[mate] = other;
  }
  for (let corner = 0; corner < triangles.length; corner++) {
    HalfEdge.setFaceLinks(nodes[corner], nodes[nextCorner(corner)]);
  }
  for (const outer of outerNodes) {
    // The outer face goes on with the next edge around the vertex that has no triangle on its other side.
    let next = outer.edgeMate.facePredecessor.edgeMate;
    while (!next.isMaskSet(HalfEdgeMask.EXTERIOR)) next = next.facePredecessor.edgeMate;
    HalfEdge.setFaceLinks(outer, next);
  }
}

function nextCorner(corner: number): number {
  return corner % 3 === 2 ? corner - 2 : corner + 1;
}
