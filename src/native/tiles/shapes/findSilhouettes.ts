/*
 * Turns visible edges into silhouettes where a duplicate joins the same two vertices in another
 * facet. One pass collects the duplicates, a second looks them up and appends the normals of both
 * facets. Edges without such a partner stay visible.
 */
import { VxtlEdgeVisibility } from "#common/tile/VxtlDocumentProps.ts";
import { computeFacetNormals } from "./computeFacetNormals.ts";
import type { Shape } from "./Shape.ts";

/**
 * The same shape, whose visible edges within a smooth surface are silhouettes. There, the facets on both sides share their
 * vertices.
 */
export function findSilhouettes(shape: Shape): Shape {
  const { points, triangles } = shape;
  const keyOf = (corner: number) => {
    const [a, b] = [triangles[corner], triangles[corner % 3 === 2 ? corner - 2 : corner + 1]];
    // The same from both sides: with 12 points, 5 to 2 and 2 to 5 both give 2 * 12 + 5 = 29.
    return (Math.min(a, b) * points.length) / 3 + Math.max(a, b);
  };
  // Filled completely first, as a duplicate may come before or after its visible edge.
  const duplicates = new Map<number, number>();
  for (let corner = 0; corner < triangles.length; corner++)
    if (shape.edges[corner] === VxtlEdgeVisibility.VisibleDuplicate) duplicates.set(keyOf(corner), corner);

  const facets = computeFacetNormals(points, triangles);
  const edges = shape.edges.slice();
  const normals = [...shape.normals];
  const silhouettes: number[] = [];
  for (let corner = 0; corner < triangles.length; corner++) {
    const other = edges[corner] === VxtlEdgeVisibility.Visible ? duplicates.get(keyOf(corner)) : undefined;
    if (other === undefined) continue;
    edges[corner] = VxtlEdgeVisibility.Silhouette;
    for (const side of [corner, other]) {
      const at = 4 * Math.floor(side / 3);
      // `push` returns the new length, so a normal added to 24 numbers gets index 27 / 3 - 1 = 8.
      // Earlier normals keep theirs.
      silhouettes.push(normals.push(facets[at], facets[at + 1], facets[at + 2]) / 3 - 1);
    }
  }
  return { ...shape, edges, normals: Float64Array.from(normals), silhouettes: Uint32Array.from(silhouettes) };
}
