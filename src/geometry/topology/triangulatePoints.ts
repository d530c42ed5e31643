import Delaunator from "delaunator";
import { ClusterableArray } from "#geometry/arrays/clustering/ClusterableArray.ts";
import { Geometry } from "#geometry/foundation/Geometry.ts";
import { InsertedVertexZOptions, isHeightReplaced } from "./InsertedVertexZOptions.ts";

/** Triangles between points as seen from above. */
export interface PointTriangulation {
  /** x, y and z of each vertex. */
  readonly coordinates: Float64Array;
  /** The three vertices of each triangle, counterclockwise. */
  readonly triangles: Uint32Array;
  /** For each corner the one at which the neighbour's side of its edge starts; -1 on the boundary. */
  readonly mates: Int32Array;
}

/**
 * Triangulates the convex hull of points, so that no point is inside the circle through the corners of a triangle
 * (Delaunay).
 *
 * @param coordinates x, y and z of each point. Points that lack one are left out.
 * @param zOption the height of a vertex that represents several points
 * @param tolerance points that are closer in xy become one vertex
 * @returns `undefined` when all points lie on a line
 */
export function triangulatePoints(
  coordinates: Float64Array,
  zOption: InsertedVertexZOptions = InsertedVertexZOptions.Ignore,
  tolerance: number = Geometry.smallMetricDistance,
): PointTriangulation | undefined {
  const points = listFinitePoints(coordinates);
  const triangulation = triangulate(points);
  if (!triangulation || !hasClosePoints(triangulation, tolerance)) return triangulation;
  return triangulate(mergeClosePoints(points, zOption, tolerance));
}

/** Returns the same array when no point is left out. */
function listFinitePoints(coordinates: Float64Array): Float64Array {
  const finite = new Float64Array(coordinates.length);
  let length = 0;
  for (let i = 0; i < coordinates.length; i += 3) {
    if (!Number.isFinite(coordinates[i] + coordinates[i + 1] + coordinates[i + 2])) continue;
    finite[length++] = coordinates[i];
    finite[length++] = coordinates[i + 1];
    finite[length++] = coordinates[i + 2];
  }
  return length < coordinates.length ? finite.slice(0, length) : coordinates;
}

function triangulate(coordinates: Float64Array): PointTriangulation | undefined {
  const count = coordinates.length / 3;
  if (count < 3) return undefined;
  // Near the origin, products of coordinates lose no digits.
  const [x0, y0] = coordinates;
  const xy = new Float64Array(2 * count);
  for (let i = 0; i < count; i++) {
    xy[2 * i] = coordinates[3 * i] - x0;
    // The package expects y to go down.
    xy[2 * i + 1] = y0 - coordinates[3 * i + 1];
  }
  const { triangles, halfedges } = new Delaunator(xy);
  if (triangles.length === 0) return undefined;
  return dropFlatHullTriangles({ coordinates, triangles, mates: halfedges });
}

/**
 * Points along a straight side of the hull are off it by rounding, which leaves triangles as thin as that outside them.
 */
function dropFlatHullTriangles(triangulation: PointTriangulation): PointTriangulation {
  const { coordinates, triangles, mates } = triangulation;
  let largest = 0;
  for (let i = 0; i < coordinates.length; i += 3) {
    largest = Math.max(largest, Math.abs(coordinates[i]), Math.abs(coordinates[i + 1]));
  }
  const noise = 16 * Number.EPSILON * largest;
  const hull: number[] = [];
  for (let corner = 0; corner < mates.length; corner++) if (mates[corner] < 0) hull.push(corner);
  const isDropped = new Uint8Array(triangles.length / 3);
  let dropCount = 0;
  for (let corner = hull.pop(); corner !== undefined; corner = hull.pop()) {
    const next = nextCorner(corner);
    const last = nextCorner(next);
    // A triangle with two sides on the hull is the only one of its vertex.
    if (mates[next] < 0 || mates[last] < 0) continue;
    const a = 3 * triangles[corner];
    const b = 3 * triangles[next];
    const c = 3 * triangles[last];
    const ux = coordinates[b] - coordinates[a];
    const uy = coordinates[b + 1] - coordinates[a + 1];
    const cross = ux * (coordinates[c + 1] - coordinates[a + 1]) - uy * (coordinates[c] - coordinates[a]);
    if (cross > noise * Math.hypot(ux, uy)) continue;
    isDropped[Math.floor(corner / 3)] = 1;
    dropCount++;
    for (const side of [mates[next], mates[last]]) {
      mates[side] = -1;
      hull.push(side);
    }
  }
  if (dropCount === 0) return triangulation;

  const newCorner = new Int32Array(triangles.length);
  let length = 0;
  for (let corner = 0; corner < triangles.length; corner++) {
    if (isDropped[Math.floor(corner / 3)] === 0) newCorner[corner] = length++;
  }
  const keptTriangles = new Uint32Array(length);
  const keptMates = new Int32Array(length);
  for (let corner = 0; corner < triangles.length; corner++) {
    if (isDropped[Math.floor(corner / 3)] !== 0) continue;
    keptTriangles[newCorner[corner]] = triangles[corner];
    keptMates[newCorner[corner]] = mates[corner] < 0 ? -1 : newCorner[mates[corner]];
  }
  return { coordinates, triangles: keptTriangles, mates: keptMates };
}

function nextCorner(corner: number): number {
  return corner % 3 === 2 ? corner - 2 : corner + 1;
}

/** The closest neighbours are always joined by an edge, but of equal points only one is in triangles. */
function hasClosePoints({ coordinates, triangles, mates }: PointTriangulation, tolerance: number): boolean {
  const limit = tolerance * tolerance;
  const isUsed = new Uint8Array(coordinates.length / 3);
  let usedCount = 0;
  for (let corner = 0; corner < triangles.length; corner++) {
    const start = triangles[corner];
    if (isUsed[start] === 0) {
      isUsed[start] = 1;
      usedCount++;
    }
    if (mates[corner] > corner) continue;
    const end = triangles[nextCorner(corner)];
    const dx = coordinates[3 * end] - coordinates[3 * start];
    const dy = coordinates[3 * end + 1] - coordinates[3 * start + 1];
    if (dx * dx + dy * dy <= limit) return true;
  }
  return usedCount < isUsed.length;
}

function mergeClosePoints(coordinates: Float64Array, zOption: InsertedVertexZOptions, tolerance: number): Float64Array {
  const count = coordinates.length / 3;
  const points = new ClusterableArray(2, 0, count);
  for (let i = 0; i < count; i++) points.addDirect(coordinates[3 * i], coordinates[3 * i + 1]);
  const clusters = points.clusterIndicesLexical(tolerance);
  const merged = new Float64Array(3 * points.countClusters(clusters));
  let vertex = 0;
  let earliest = -1;
  for (const point of clusters) {
    if (ClusterableArray.isClusterTerminator(point)) {
      vertex++;
      earliest = -1;
      continue;
    }
    const z = coordinates[3 * point + 2];
    if (earliest < 0) {
      merged[3 * vertex] = coordinates[3 * point];
      merged[3 * vertex + 1] = coordinates[3 * point + 1];
    }
    const isEarlier = zOption === InsertedVertexZOptions.Ignore && point < earliest;
    if (earliest < 0 || isEarlier || isHeightReplaced(merged[3 * vertex + 2], z, zOption)) {
      merged[3 * vertex + 2] = z;
    }
    if (earliest < 0 || point < earliest) earliest = point;
  }
  return merged;
}
