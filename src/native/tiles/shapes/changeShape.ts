import { VxtlEdgeVisibility } from "#common/tile/VxtlDocumentProps.ts";
import { IndexedPolyface } from "#geometry/mesh/IndexedPolyface.ts";
import { PolyfaceData } from "#geometry/mesh/PolyfaceData.ts";
import { createFan, triangulateFacet } from "#geometry/mesh/triangulateFacet.ts";
import { createSurfaceShape } from "./createSurfaceShape.ts";
import { type Matrix3x4, netEdge, type Shape, transformPoints } from "./Shape.ts";
import { createSurface, enclosesBody, type Surface } from "./Surface.ts";

/** Facets of shapes that look round share their normals up to this angle, in degrees. */
const smoothAngle = 40;

/**
 * The shape that an operation on meshes makes of another one, in the coordinates to which the matrix leads; `undefined` when
 * nothing is left. What looked round does so again.
 */
export function changeShape(
  shape: Shape,
  matrix: Matrix3x4,
  change: (polyface: IndexedPolyface) => IndexedPolyface | undefined,
): Shape | undefined {
  const polyface = change(createPolyface(shape, matrix));
  if (!polyface || polyface.isEmpty) return undefined;
  const surface = { ...createSurfaceOfPolyface(polyface), deviation: shape.deviation };
  const hasNet = shape.edges.includes(netEdge);
  return createSurfaceShape(surface, isSmooth(shape) ? smoothAngle : 0, { hasNet });
}

/** Vertices at the same place become one point, so that closed surfaces are closed. */
function createPolyface({ points, triangles, edges }: Shape, matrix: Matrix3x4): IndexedPolyface {
  const [a, b, c, , d, e, f, , g, h, i] = matrix;
  const shownEdges = new Uint8Array(edges.length);
  for (let k = 0; k < edges.length; k++) {
    if (edges[k] === VxtlEdgeVisibility.Visible || edges[k] === VxtlEdgeVisibility.VisibleDuplicate) shownEdges[k] = 1;
  }
  // Near the origin, places are told apart exactly.
  const surface = createSurface(transformPoints(points, [a, b, c, 0, d, e, f, 0, g, h, i, 0]), triangles, shownEdges);
  return createTriangleMesh(transformPoints(points, matrix), Int32Array.from(surface.triangles), shownEdges);
}

/** Keeps the arrays of corners and edges themselves. */
export function createTriangleMesh(points: Float64Array, corners: Int32Array, shownEdges: Uint8Array): IndexedPolyface {
  const data = new PolyfaceData();
  data.point.pushFrom(points);
  data.setPackedCorners(corners, shownEdges);
  const facetStart = new Int32Array(corners.length / 3 + 1);
  for (let facet = 0; facet < facetStart.length; facet++) facetStart[facet] = 3 * facet;
  return new IndexedPolyface(data, facetStart);
}

/** Edges are shown where the mesh says so. */
function createSurfaceOfPolyface(polyface: IndexedPolyface): Surface {
  const { point, indexCount, pointIndexToRead: corners, edgeVisibleToRead: areVisible } = polyface.data;
  const points = point.float64Data.slice(0, point.float64Length);
  const triangles = new Uint32Array(3 * (indexCount - 2 * polyface.facetCount));
  const shownEdges = new Uint8Array(triangles.length);
  let length = 0;
  for (let facet = 0; facet < polyface.facetCount; facet++) {
    const start = polyface.facetIndex0(facet);
    const count = polyface.numEdgeInFacet(facet);
    const parts = count === 3 ? triangle : triangulate(points, corners, start, count);
    for (let i = 0; i < parts.length && length < triangles.length; i++) {
      const from = parts[i];
      const to = parts[i % 3 === 2 ? i - 2 : i + 1];
      triangles[length] = corners[start + from];
      shownEdges[length++] = areVisible[start + from] && to === (from + 1) % count ? 1 : 0;
    }
  }
  const used = triangles.slice(0, length);
  return { points, triangles: used, isClosed: enclosesBody(points, used), shownEdges: shownEdges.slice(0, length) };
}

const triangle = [0, 1, 2];

function triangulate(
  points: Float64Array,
  corners: ArrayLike<number>,
  start: number,
  count: number,
): ArrayLike<number> {
  const facet = Array.from({ length: count }, (_, i) => corners[start + i]);
  return triangulateFacet(points, facet) ?? createFan(facet);
}

/** Whether some triangle has another normal at each end. */
function isSmooth({ triangles, normalOfVertex }: Shape): boolean {
  for (let i = 0; i < triangles.length; i += 3) {
    const normal = normalOfVertex[triangles[i]];
    if (normalOfVertex[triangles[i + 1]] !== normal || normalOfVertex[triangles[i + 2]] !== normal) return true;
  }
  return false;
}
