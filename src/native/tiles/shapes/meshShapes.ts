import { VxtlEdgeVisibility } from "#common/tile/VxtlDocumentProps.ts";
import { Point3d } from "#geometry/foundation/Point3d.ts";
import { IndexedPolyface } from "#geometry/mesh/IndexedPolyface.ts";
import type { PolyfaceAuxData } from "#geometry/mesh/PolyfaceAuxData.ts";
import { triangulateLoops } from "#geometry/topology/triangulateLoops.ts";
import { ShapeParts } from "./prismShapes.ts";
import type { Matrix3x4, Shape } from "./Shape.ts";

/**
 * @param pointIndex one more than the index of each point, negative where the edge to the next is hidden; 0 ends a facet
 * @param normalIndex for each entry of `pointIndex`
 * @param auxData results of an analysis, with an index for each corner of the facets
 * @returns `undefined` for indices that lead nowhere
 */
export function createMeshShape(
  points: Float64Array,
  pointIndex: readonly unknown[],
  normals?: Float64Array,
  normalIndex?: readonly unknown[],
  auxData?: PolyfaceAuxData,
): Shape | undefined {
  const parts = new ShapeParts();
  const pointCount = points.length / 3;
  const vertices = new Map<number | string, number>();
  const auxOfVertex: number[] = [];
  let cornerCount = 0;
  const ownNormals =
    normals &&
    Array.from({ length: normals.length / 3 }, (_, i) =>
      parts.addNormal(normals[3 * i], normals[3 * i + 1], normals[3 * i + 2]),
    );
  const facetNormals = new Map<number, number>();
  // Facets in one plane share their vertices.
  const addFacetNormal = ([x, y, z]: readonly number[]) => {
    const round = (value: number) => Math.round((value + 1) * 2 ** 15);
    const key = (round(x) * 2 ** 17 + round(y)) * 2 ** 17 + round(z);
    const index = facetNormals.get(key) ?? parts.addNormal(x, y, z);
    facetNormals.set(key, index);
    return index;
  };
  const seenEdges = new Set<number>();
  const closure = new Closure(points);
  let start = 0;
  for (let end = 0; end <= pointIndex.length; end++) {
    if (end < pointIndex.length && pointIndex[end] !== 0) continue;
    const facet = pointIndex.slice(start, end).map(Number);
    const normalsOfFacet = normalIndex?.slice(start, end).map((index) => ownNormals?.[Math.abs(Number(index)) - 1]);
    start = end + 1;
    const firstCorner = cornerCount;
    cornerCount += facet.length;
    if (facet.length < 3) continue;
    const corners = facet.map((index) => Math.abs(index) - 1);
    if (!corners.every((corner) => corner >= 0 && corner < pointCount)) return undefined;
    const flatNormal = computeNormal(points, corners);
    const facetNormal = addFacetNormal(flatNormal);
    closure.addFacet(corners);
    const indices = corners.map((corner, i) => {
      const normal = normalsOfFacet?.[i] ?? facetNormal;
      const aux = auxData?.indices[firstCorner + i];
      const key = aux === undefined ? corner * 2 ** 26 + normal : `${corner} ${normal} ${aux}`;
      let vertex = vertices.get(key);
      if (vertex === undefined) {
        if (aux !== undefined) auxOfVertex.push(aux);
        vertex = parts.addVertex(points[3 * corner], points[3 * corner + 1], points[3 * corner + 2], normal);
        vertices.set(key, vertex);
      }
      return vertex;
    });
    const codeOf = (from: number, to: number) => {
      if (to !== (from + 1) % facet.length || facet[from] < 0) return VxtlEdgeVisibility.Hidden;
      const [a, b] = [corners[from], corners[to]];
      const edge = Math.min(a, b) * pointCount + Math.max(a, b);
      if (seenEdges.has(edge)) return VxtlEdgeVisibility.VisibleDuplicate;
      seenEdges.add(edge);
      return VxtlEdgeVisibility.Visible;
    };
    const triangles = facet.length === 3 ? [0, 1, 2] : triangulateFacet(points, corners, flatNormal);
    for (let i = 0; i < triangles.length; i += 3) {
      const [a, b, c] = [triangles[i], triangles[i + 1], triangles[i + 2]];
      parts.addTriangle(indices[a], indices[b], indices[c], codeOf(a, b), codeOf(b, c), codeOf(c, a));
    }
  }
  const shape = parts.toShape(closure.isClosed);
  return auxData ? { ...shape, analysis: { channels: auxData.channels, indexOfVertex: auxOfVertex } } : shape;
}

/** Finds out whether facets enclose a body that they turn their fronts away from. */
class Closure {
  private readonly points: Float64Array;
  /** 0 when each edge has facets on both sides, which go along it in opposite directions. */
  private openEdges = 0;
  /** Six times that of the body. */
  private volume = 0;

  constructor(points: Float64Array) {
    this.points = points;
  }

  get isClosed(): boolean {
    return this.openEdges === 0 && this.volume > 0;
  }

  addFacet(corners: readonly number[]): void {
    const { points: p } = this;
    const [originX, originY, originZ] = p;
    const first = 3 * corners[0];
    const [x, y, z] = [p[first] - originX, p[first + 1] - originY, p[first + 2] - originZ];
    for (let i = 0; i < corners.length; i++) {
      const from = corners[i];
      const to = corners[i + 1 === corners.length ? 0 : i + 1];
      // The numbers of both directions add up to 0, those of different edges hardly ever.
      const mixed = Math.imul(Math.min(from, to) + 0x9e3779b9, 0x85ebca6b) ^ Math.imul(Math.max(from, to), 0xc2b2ae35);
      const edge = Math.imul(mixed ^ (mixed >>> 15), 0x27d4eb2f);
      this.openEdges = (this.openEdges + (from < to ? edge : -edge)) | 0;
      const [a, b] = [3 * from, 3 * to];
      const [ax, ay, az] = [p[a] - originX, p[a + 1] - originY, p[a + 2] - originZ];
      const [bx, by, bz] = [p[b] - originX, p[b + 1] - originY, p[b + 2] - originZ];
      this.volume += x * (ay * bz - az * by) + y * (az * bx - ax * bz) + z * (ax * by - ay * bx);
    }
  }
}

/** Edges are visible where the mesh says so. Without normals of its own, its facets are flat. */
export function createShapeOfPolyface(polyface: IndexedPolyface): Shape | undefined {
  const { data } = polyface;
  const pointIndex: number[] = [];
  const normalIndex: number[] = [];
  for (let facet = 0; facet < polyface.facetCount; facet++) {
    for (let i = polyface.facetIndex0(facet); i < polyface.facetIndex1(facet); i++) {
      pointIndex.push((data.pointIndex[i] + 1) * (data.edgeVisible[i] ? 1 : -1));
      normalIndex.push((data.normalIndex?.[i] ?? -1) + 1);
    }
    pointIndex.push(0);
    normalIndex.push(0);
  }
  const points = data.point.float64Data.slice(0, 3 * data.pointCount);
  const normals = data.normal?.float64Data.slice(0, 3 * data.normalCount);
  return createMeshShape(points, pointIndex, normals, data.normalIndex && normalIndex, data.auxData);
}

function computeNormal(points: Float64Array, corners: readonly number[]): [number, number, number] {
  const [x, y, z] = [points[3 * corners[0]], points[3 * corners[0] + 1], points[3 * corners[0] + 2]];
  const normal: [number, number, number] = [0, 0, 0];
  for (let i = 1; i + 1 < corners.length; i++) {
    const [a, b] = [3 * corners[i], 3 * corners[i + 1]];
    const [ax, ay, az] = [points[a] - x, points[a + 1] - y, points[a + 2] - z];
    const [bx, by, bz] = [points[b] - x, points[b + 1] - y, points[b + 2] - z];
    normal[0] += ay * bz - az * by;
    normal[1] += az * bx - ax * bz;
    normal[2] += ax * by - ay * bx;
  }
  const length = Math.hypot(...normal) || 1;
  return [normal[0] / length, normal[1] / length, normal[2] / length];
}

/** In the plane of two axes that the facet covers best. What crosses itself is fanned from its first corner. */
function triangulateFacet(
  points: Float64Array,
  corners: readonly number[],
  normal: readonly [number, number, number],
): ArrayLike<number> {
  const [x, y, z] = normal.map(Math.abs);
  const largest = x > y && x > z ? 0 : y > z ? 1 : 2;
  const [u, v] = [(largest + 1) % 3, (largest + 2) % 3];
  const flat = corners.flatMap((corner) => [points[3 * corner + u], points[3 * corner + v]]);
  const triangles = triangulateLoops(flat);
  if (triangles && triangles.length > 0) return normal[largest] > 0 ? triangles : triangles.toReversed();
  return corners.slice(2).flatMap((_, i) => [0, i + 1, i + 2]);
}

/**
 * Joins points that are nearer to each other than the tolerance, and leaves out the triangles that this flattens. Shapes
 * with few triangles stay as they are.
 */
export function simplifyShape(shape: Shape, tolerance: number): Shape {
  const { points, triangles, edges, normals, normalOfVertex, silhouettes } = shape;
  if (triangles.length < 3 * minSimplified || shape.analysis) return shape;
  const cells = new Map<string, number>();
  const cellOfVertex = new Uint32Array(points.length / 3);
  const sums: number[] = [];
  for (let i = 0; i < cellOfVertex.length; i++) {
    const [x, y, z] = [points[3 * i], points[3 * i + 1], points[3 * i + 2]];
    const key = `${Math.round(x / tolerance)} ${Math.round(y / tolerance)} ${Math.round(z / tolerance)}`;
    let cell = cells.get(key);
    if (cell === undefined) {
      cell = cells.size;
      cells.set(key, cell);
      sums.push(0, 0, 0, 0);
    }
    cellOfVertex[i] = cell;
    sums[4 * cell] += x;
    sums[4 * cell + 1] += y;
    sums[4 * cell + 2] += z;
    sums[4 * cell + 3]++;
  }
  if (cells.size > 0.7 * cellOfVertex.length && cells.size > cellOfVertex.length - minSimplified) return shape;
  const parts = new ShapeParts();
  for (let i = 0; i < normals.length; i += 3) parts.addNormal(normals[i], normals[i + 1], normals[i + 2]);
  const vertices = new Map<number, number>();
  const vertexOf = (old: number) => {
    const cell = cellOfVertex[old];
    const key = cell * 2 ** 26 + normalOfVertex[old];
    let vertex = vertices.get(key);
    if (vertex === undefined) {
      const count = sums[4 * cell + 3];
      const [x, y, z] = [sums[4 * cell] / count, sums[4 * cell + 1] / count, sums[4 * cell + 2] / count];
      vertex = parts.addVertex(x, y, z, normalOfVertex[old]);
      vertices.set(key, vertex);
    }
    return vertex;
  };
  const seen = new Set<string>();
  let silhouette = 0;
  for (let i = 0; i < triangles.length; i += 3) {
    const [a, b, c] = [triangles[i], triangles[i + 1], triangles[i + 2]];
    const corners = [cellOfVertex[a], cellOfVertex[b], cellOfVertex[c]];
    const pairs = [0, 1, 2]
      .filter((corner) => edges[i + corner] === VxtlEdgeVisibility.Silhouette)
      .map(() => silhouette++);
    if (corners[0] === corners[1] || corners[1] === corners[2] || corners[2] === corners[0]) continue;
    // Both sides of what has become flat are the same. Closed shapes keep both, as only fronts are drawn.
    if (!shape.isClosed) {
      const key = corners.sort((x, y) => x - y).join();
      if (seen.has(key)) continue;
      seen.add(key);
    }
    parts.addTriangle(vertexOf(a), vertexOf(b), vertexOf(c), ...edgesOf(edges, i));
    for (const pair of pairs) parts.addSilhouette(silhouettes[2 * pair], silhouettes[2 * pair + 1]);
  }
  return parts.toShape(shape.isClosed);
}

/** Fewer triangles aren't worth the work. */
const minSimplified = 16;

function edgesOf(edges: Uint8Array, i: number): [VxtlEdgeVisibility, VxtlEdgeVisibility, VxtlEdgeVisibility] {
  return [edges[i], edges[i + 1], edges[i + 2]] as [VxtlEdgeVisibility, VxtlEdgeVisibility, VxtlEdgeVisibility];
}

/**
 * The mesh of a shape, placed by a matrix. Vertices that differ only in their normals become one point, so that closed
 * surfaces are closed.
 */
export function createPolyfaceOfShape({ points, triangles, edges }: Shape, matrix: Matrix3x4): IndexedPolyface {
  const polyface = IndexedPolyface.create();
  const indices = new Map<string, number>();
  const pointOf = Array.from({ length: points.length / 3 }, (_, i) => {
    const key = `${points[3 * i]} ${points[3 * i + 1]} ${points[3 * i + 2]}`;
    let index = indices.get(key);
    if (index === undefined) {
      index = polyface.addPoint(placePoint(points, i, matrix));
      indices.set(key, index);
    }
    return index;
  });
  for (let i = 0; i < triangles.length; i += 3) {
    for (let corner = 0; corner < 3; corner++)
      polyface.addPointIndex(pointOf[triangles[i + corner]], edges[i + corner] !== 0);
    polyface.terminateFacet(false);
  }
  return polyface;
}

/** One of the points, placed by a matrix. */
export function placePoint(points: Float64Array, index: number, m: Matrix3x4): Point3d {
  const [x, y, z] = [points[3 * index], points[3 * index + 1], points[3 * index + 2]];
  return Point3d.create(
    m[0] * x + m[1] * y + m[2] * z + m[3],
    m[4] * x + m[5] * y + m[6] * z + m[7],
    m[8] * x + m[9] * y + m[10] * z + m[11],
  );
}
