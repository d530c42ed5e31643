import { VxtlEdgeVisibility } from "#common/tile/VxtlDocumentProps.ts";
import { computeFacetNormals } from "./computeFacetNormals.ts";
import type { Shape } from "./Shape.ts";
import { joinPoints } from "./Surface.ts";

/** The cosine of the angle below which facets lie in one plane. */
const flatCosine = Math.cos((0.7 * Math.PI) / 180);

/** Tiles at several distances have the same shapes. */
const outlined = new WeakMap<Shape, Shape>();

/**
 * The same shape, where the edges that round surfaces hide are silhouettes. Views that show only edges would lack round
 * bodies otherwise.
 */
export function findOutlines(shape: Shape): Shape {
  const known = outlined.get(shape);
  if (known) return known;
  const result = addSilhouettes(shape);
  outlined.set(shape, result);
  return result;
}

function addSilhouettes(shape: Shape): Shape {
  const { points, edges, normals } = shape;
  // Facets that meet at an edge have vertices of their own.
  const triangles = joinPoints(points, shape.triangles);
  const facets = computeFacetNormals(points, shape.triangles);
  const corners = new Map<number, number>();
  const pairs = new Map<number, number>();
  for (let corner = 0; corner < edges.length; corner++) {
    if (edges[corner] !== VxtlEdgeVisibility.Hidden) continue;
    const key = findEdgeKey(triangles, corner, points.length / 3);
    const other = corners.get(key);
    if (other === undefined) {
      corners.set(key, corner);
      continue;
    }
    const [a, b] = [4 * Math.floor(corner / 3), 4 * Math.floor(other / 3)];
    if (facets[a] * facets[b] + facets[a + 1] * facets[b + 1] + facets[a + 2] * facets[b + 2] < flatCosine)
      pairs.set(other, corner);
  }
  if (pairs.size === 0) return shape;

  const allEdges = edges.slice();
  const allNormals = [...normals];
  const silhouettes: number[] = [];
  let old = 0;
  for (let corner = 0; corner < edges.length; corner++) {
    if (edges[corner] === VxtlEdgeVisibility.Silhouette) {
      silhouettes.push(shape.silhouettes[old], shape.silhouettes[old + 1]);
      old += 2;
    }
    const other = pairs.get(corner);
    if (other === undefined) continue;
    allEdges[corner] = VxtlEdgeVisibility.Silhouette;
    for (const side of [corner, other]) {
      const at = 4 * Math.floor(side / 3);
      silhouettes.push(allNormals.push(facets[at], facets[at + 1], facets[at + 2]) / 3 - 1);
    }
  }
  return {
    ...shape,
    edges: allEdges,
    normals: Float64Array.from(allNormals),
    silhouettes: Uint32Array.from(silhouettes),
  };
}

/** The same shape without the edges within smooth surfaces, where the facets on both sides share their vertices. */
export function hideSmoothEdges(shape: Shape): Shape {
  const { points, triangles } = shape;
  const edges = shape.edges.slice();
  const corners = new Map<number, number>();
  for (let corner = 0; corner < edges.length; corner++) {
    if (edges[corner] !== VxtlEdgeVisibility.Visible && edges[corner] !== VxtlEdgeVisibility.VisibleDuplicate) continue;
    const key = findEdgeKey(triangles, corner, points.length / 3);
    const other = corners.get(key);
    if (other === undefined) corners.set(key, corner);
    else edges[corner] = edges[other] = VxtlEdgeVisibility.Hidden;
  }
  return { ...shape, edges };
}

/** Returns the same number for the edges of both facets that meet there. */
function findEdgeKey(triangles: Uint32Array, corner: number, pointCount: number): number {
  const a = triangles[corner];
  const b = triangles[corner % 3 === 2 ? corner - 2 : corner + 1];
  return Math.min(a, b) * pointCount + Math.max(a, b);
}
