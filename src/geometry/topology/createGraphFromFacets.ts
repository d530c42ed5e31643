import { HalfEdge } from "./HalfEdge.ts";
import type { HalfEdgeGraph } from "./HalfEdgeGraph.ts";
import { HalfEdgeMask } from "./HalfEdgeMask.ts";

/**
 * For each corner of the triangles, the one at which the neighbour's side of its edge starts; -1 on the boundary. The edge
 * of a corner goes to the next corner of its triangle.
 */
export function findTriangleMates(triangles: ArrayLike<number>, vertexCount: number): Int32Array {
  const mates = new Int32Array(triangles.length).fill(-1);
  // For each vertex, a list of the edges that start there and wait for their mate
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

/** Returns for each corner of triangles the next one around its triangle. */
export function listNextTriangleCorners(count: number): Int32Array {
  const next = new Int32Array(count);
  for (let corner = 0; corner < count; corner++) next[corner] = nextCorner(corner);
  return next;
}

/** Facets by their corners. The edge of a corner goes to the next corner of its facet. */
export interface FacetCorners {
  /** x, y and z of each vertex. */
  readonly coordinates: ArrayLike<number>;
  /** For each corner its vertex. */
  readonly vertices: ArrayLike<number>;
  /** For each corner the next one around its facet. */
  readonly next: ArrayLike<number>;
  /** For each corner the one at which the neighbour's side of its edge starts; -1 on the boundary. */
  readonly mates: ArrayLike<number>;
}

/**
 * Adds a face to a graph for each facet. What lies around them becomes `EXTERIOR` faces. Each half-edge takes the index of
 * its vertex as `i`. Returns the half-edges of the corners.
 *
 * @param faceMask set on all half-edges of the facets
 * @param boundaryMask set on both sides of edges with a facet on one side only
 */
export function createGraphFromFacets(
  graph: HalfEdgeGraph,
  { coordinates, vertices, next, mates }: FacetCorners,
  faceMask: number = HalfEdgeMask.NULL_MASK,
  boundaryMask: number = HalfEdgeMask.NULL_MASK,
): HalfEdge[] {
  const count = vertices.length;
  const nodes = new Array<HalfEdge>(count);
  const outerNodes: HalfEdge[] = [];
  const createNode = (vertex: number, mask: number) => {
    const i = 3 * vertex;
    const node = new HalfEdge(coordinates[i], coordinates[i + 1], coordinates[i + 2], vertex);
    node.maskBits = mask;
    graph.allHalfEdges.push(node);
    return node;
  };
  for (let corner = 0; corner < count; corner++) {
    const mate = mates[corner];
    if (mate >= 0 && mate < corner) continue;
    const isBoundary = mate < 0;
    const mask = isBoundary ? boundaryMask : HalfEdgeMask.NULL_MASK;
    const node = createNode(vertices[corner], mask | faceMask);
    const other = createNode(vertices[next[corner]], mask | (isBoundary ? HalfEdgeMask.EXTERIOR : faceMask));
    HalfEdge.setEdgeMates(node, other);
    nodes[corner] = node;
    if (isBoundary) outerNodes.push(other);
    else nodes[mate] = other;
  }
  for (let corner = 0; corner < count; corner++) HalfEdge.setFaceLinks(nodes[corner], nodes[next[corner]]);
  for (const outer of outerNodes) {
    // The outer face goes on with the next edge around the vertex that has no facet on its other side.
    let following = outer.edgeMate.facePredecessor.edgeMate;
    while (!following.isMaskSet(HalfEdgeMask.EXTERIOR)) following = following.facePredecessor.edgeMate;
    HalfEdge.setFaceLinks(outer, following);
  }
  return nodes;
}

function nextCorner(corner: number): number {
  return corner % 3 === 2 ? corner - 2 : corner + 1;
}
