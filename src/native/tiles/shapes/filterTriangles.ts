/*
 * Cuts a shape down to chosen triangles in one pass over all corners, numbering the vertices in
 * use anew. Points, normal indices and analysis are then gathered in that new order. The `normals`
 * array is passed on whole, so indices into it stay valid.
 */
import { VxtlEdgeVisibility } from "#common/tile/VxtlDocumentProps.ts";
import type { Shape } from "./Shape.ts";

/** The triangles of a shape that are wanted, by the place of their first corner in `triangles`, with the vertices they need. */
export function filterTriangles(shape: Shape, isWanted: (start: number) => boolean): Shape {
  const { points, triangles, edges, silhouettes, normalOfVertex, analysis } = shape;
  const newIndices = new Map<number, number>();
  // Numbers vertices by first use: corners 7, 2, 7 become 0, 1, 0. Setting a known key again keeps
  // its place in the map, so its keys later list the old vertices in their new order.
  const indexOf = (vertex: number) => {
    const index = newIndices.get(vertex) ?? newIndices.size;
    newIndices.set(vertex, index);
    return index;
  };
  const picked: number[] = [];
  const pickedEdges: number[] = [];
  const pickedSilhouettes: number[] = [];
  let silhouette = 0;
  for (let i = 0; i < triangles.length; i += 3) {
    const isPicked = isWanted(i);
    for (let corner = i; corner < i + 3; corner++) {
      const edge = edges[corner];
      if (isPicked) {
        pickedEdges.push(edge);
        picked.push(indexOf(triangles[corner]));
      }
      if (edge !== VxtlEdgeVisibility.Silhouette) continue;
      if (isPicked) pickedSilhouettes.push(silhouettes[silhouette], silhouettes[silhouette + 1]);
      // Dropped triangles count too, since `silhouettes` holds two entries for each silhouette
      // edge, in the order of corners.
      silhouette += 2;
    }
  }
  const vertices = [...newIndices.keys()];
  const pickedPoints = new Float64Array(3 * vertices.length);
  for (const [i, vertex] of vertices.entries()) pickedPoints.set(points.subarray(3 * vertex, 3 * vertex + 3), 3 * i);
  return {
    ...shape,
    points: pickedPoints,
    normalOfVertex: Uint32Array.from(vertices, (vertex) => normalOfVertex[vertex]),
    triangles: Uint32Array.from(picked),
    edges: Uint8Array.from(pickedEdges),
    silhouettes: Uint32Array.from(pickedSilhouettes),
    analysis: analysis && { ...analysis, indexOfVertex: vertices.map((vertex) => analysis.indexOfVertex[vertex]) },
  };
}
