import { VxtlEdgeVisibility } from "#common/tile/VxtlDocumentProps.ts";
import { computeFacetNormals } from "./computeFacetNormals.ts";
import { getCosine, isInFan, planeCosine } from "./createSurfaceShape.ts";
import { netEdge, type Shape } from "./Shape.ts";
import { joinPoints } from "./Surface.ts";

/** The cosine of the angle below which facets lie in one plane. */
const flatCosine = Math.cos((0.7 * Math.PI) / 180);

/**
 * What covers at least so much of its area, seen from where it covers the most, is like a ground: its outline tells little of it.
 * Vaults stay below this: their outline tells enough.
 */
const minLevelness = 0.7;
/** From here on it is a plane. */
const planeLevelness = 1 - 1e-7;

/** Tiles at several distances have the same shapes. */
const outlined = new WeakMap<Shape, Shape>();

/**
 * The same shape, where the edges that round surfaces hide are silhouettes. Views that show only edges would lack round
 * bodies otherwise.
 * @param wantsNet whether those on grounds and the like make up a net, see `netEdge`
 */
export function findOutlines(shape: Shape, wantsNet = false): Shape {
  const known = outlined.get(shape);
  if (known) return known;
  const result = addSilhouettes(shape, wantsNet);
  outlined.set(shape, result);
  return result;
}

function addSilhouettes(shape: Shape, wantsNet: boolean): Shape {
  const { points, edges, normals } = shape;
  // Facets that meet at an edge have vertices of their own.
  const triangles = joinPoints(points, shape.triangles);
  const facets = computeFacetNormals(points, shape.triangles);
  const corners = new Map<number, number>();
  const pairs = new Map<number, number>();
  const smooth: number[] = [];
  for (let corner = 0; corner < edges.length; corner++) {
    if (edges[corner] !== VxtlEdgeVisibility.Hidden) continue;
    const key = findEdgeKey(triangles, corner, points.length / 3);
    const other = corners.get(key);
    if (other === undefined) {
      corners.set(key, corner);
      continue;
    }
    smooth.push(corner, other);
    if (getCosine(facets, Math.floor(corner / 3), Math.floor(other / 3)) < flatCosine) pairs.set(other, corner);
  }
  const net = wantsNet ? findNet(shape, triangles, facets, smooth) : [];
  if (pairs.size + net.length === 0) return shape;

  const allEdges = edges.slice();
  for (const corner of net) allEdges[corner] = netEdge;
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
    // Silhouettes are drawn beside their surface, on the side of the normals. Open ones are also seen from behind.
    const sign = !shape.isClosed && isHollow(shape, facets, corner, other) ? -1 : 1;
    for (const side of [corner, other]) {
      const at = 4 * Math.floor(side / 3);
      silhouettes.push(allNormals.push(sign * facets[at], sign * facets[at + 1], sign * facets[at + 2]) / 3 - 1);
    }
  }
  return {
    ...shape,
    edges: allEdges,
    normals: Float64Array.from(allNormals),
    silhouettes: Uint32Array.from(silhouettes),
  };
}

/** Whether two facets that meet at an edge turn towards each other. */
function isHollow({ points, triangles }: Shape, facets: Float64Array, corner: number, other: number): boolean {
  const normal = 4 * Math.floor(corner / 3);
  const from = 3 * triangles[corner];
  const opposite = 3 * triangles[other % 3 === 0 ? other + 2 : other - 1];
  let height = 0;
  for (let axis = 0; axis < 3; axis++)
    height += facets[normal + axis] * (points[opposite + axis] - points[from + axis]);
  return height > 0;
}

/**
 * Returns those of the smooth edges that lie on grounds and the like, by their first corners.
 * @param smooth two corners for each edge
 */
function findNet(
  { points, edges, deviation }: Shape,
  triangles: Uint32Array,
  facets: Float64Array,
  smooth: readonly number[],
): readonly number[] {
  const isOnBorder = new Uint8Array(triangles.length);
  for (let i = 0; i < edges.length; i++)
    if (edges[i] !== VxtlEdgeVisibility.Hidden)
      isOnBorder[triangles[i]] = isOnBorder[triangles[i % 3 === 2 ? i - 2 : i + 1]] = 1;
  // Borders tell enough of strips, such as the sides of a curb.
  if (triangles.every((point) => isOnBorder[point])) return [];
  const patches = Uint32Array.from({ length: triangles.length / 3 }, (_, facet) => facet);
  const findPatch = (corner: number) => {
    let patch = Math.floor(corner / 3);
    while (patches[patch] !== patch) patch = patches[patch] = patches[patches[patch]];
    return patch;
  };
  for (let i = 0; i < smooth.length; i += 2) patches[findPatch(smooth[i])] = findPatch(smooth[i + 1]);
  // For each patch: the sum of its normals, and its area.
  const sums = new Float64Array(facets.length);
  const hasMiddle = new Uint8Array(patches.length);
  for (let corner = 0; corner < triangles.length; corner++) {
    const patch = findPatch(corner);
    if (!isOnBorder[triangles[corner]]) hasMiddle[patch] = 1;
    if (corner % 3 !== 0) continue;
    const at = (4 * corner) / 3;
    const area = facets[at + 3];
    for (let axis = 0; axis < 3; axis++) sums[4 * patch + axis] += area * facets[at + axis];
    sums[4 * patch + 3] += area;
  }
  const isGround = (patch: number) => {
    const [x, y, z, area] = sums.subarray(4 * patch, 4 * patch + 4);
    const levelness = Math.hypot(x, y, z) / area;
    return hasMiddle[patch] === 1 && levelness > minLevelness && levelness < planeLevelness;
  };
  const isSeen = (corner: number, other: number) => {
    const [facet, neighbour] = [Math.floor(corner / 3), Math.floor(other / 3)];
    const to = triangles[corner % 3 === 2 ? corner - 2 : corner + 1];
    const [area, otherArea] = [facets[4 * facet + 3], facets[4 * neighbour + 3]];
    if (deviation && isInFan(points, triangles[corner], to, area, otherArea)) return false;
    return getCosine(facets, facet, neighbour) < planeCosine;
  };
  return smooth.filter((corner, i) => i % 2 === 0 && isSeen(corner, smooth[i + 1]) && isGround(findPatch(corner)));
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
