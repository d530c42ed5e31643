import { Geometry } from "#geometry/foundation/Geometry.ts";
import { Point3d } from "#geometry/foundation/Point3d.ts";
import type { Transform } from "#geometry/matrices/Transform.ts";
import {
  createGraphFromFacets,
  findTriangleMates,
  listNextTriangleCorners,
} from "#geometry/topology/createGraphFromFacets.ts";
import { HalfEdgeGraph } from "#geometry/topology/HalfEdgeGraph.ts";
import { HalfEdgeGraphOps } from "#geometry/topology/HalfEdgeGraphOps.ts";
import { HalfEdgeMask } from "#geometry/topology/HalfEdgeMask.ts";
import { triangulateLoops } from "#geometry/topology/triangulateLoops.ts";
import { uncrossLoops } from "#geometry/topology/uncrossLoops.ts";
import { StrokedChain } from "./StrokedChain.ts";

/** A planar region as facets between the vertices of the loops around it. */
export interface RegionFacets {
  /** The loops. They are other ones than those given when those crossed. */
  readonly loops: readonly StrokedChain[];
  /** For each vertex the next one of its loop. */
  readonly nextVertices: readonly number[];
  /** For each loop, whether the region lies to its left as seen from the tip of the normal. */
  readonly isRegionLeft: readonly boolean[];
  /** The vertices around each facet, counterclockwise, counted through all loops. */
  readonly vertices: ArrayLike<number>;
  /** Where each facet starts, and the end of the last one; `undefined` for triangles. */
  readonly facetStarts: readonly number[] | undefined;
}

/**
 * Divides the region inside an odd number of loops into triangles, or into convex facets as large as possible.
 * @param localToWorld a frame in whose xy plane the loops lie
 * @returns `undefined` when the loops bound no area
 */
export function facetRegion(
  loops: readonly StrokedChain[],
  localToWorld: Transform,
  maximizeConvexFacets: boolean = false,
): RegionFacets | undefined {
  return facetLoops(loops, localToWorld, maximizeConvexFacets, true);
}

function facetLoops(
  loops: readonly StrokedChain[],
  localToWorld: Transform,
  maximizeConvexFacets: boolean,
  mayCross: boolean,
): RegionFacets | undefined {
  const worldToLocal = localToWorld.inverse();
  if (!worldToLocal) return undefined;
  const starts = listStarts(loops);
  const coordinates = transformCoordinates(loops, worldToLocal);
  const nextVertices = listNextVertices(starts, coordinates.length / 3);
  // Loops that touch in the world may cross a little here, by rounding. Details of small ones are finer than that tolerance.
  const filled =
    fillLoops(coordinates, starts, nextVertices, Geometry.smallMetricDistance) ??
    fillLoops(coordinates, starts, nextVertices, 0);
  if (!filled) {
    if (!mayCross) return undefined;
    const uncrossed = uncross(coordinates, starts, localToWorld, loops[0].tangents !== undefined);
    return facetLoops(uncrossed, localToWorld, maximizeConvexFacets, false);
  }
  const { triangles, isRegionLeft } = filled;
  if (triangles.length === 0) return undefined;
  const convex = maximizeConvexFacets ? mergeTriangles(coordinates, triangles) : undefined;
  return {
    loops,
    nextVertices,
    isRegionLeft,
    vertices: convex?.vertices ?? triangles,
    facetStarts: convex?.facetStarts,
  };
}

/** Returns triangles that cover as much as the loops enclose, and on which side of each loop they lie. */
function fillLoops(
  coordinates: readonly number[],
  starts: readonly number[],
  next: readonly number[],
  tolerance: number,
): { readonly triangles: Uint32Array; readonly isRegionLeft: boolean[] } | undefined {
  const triangles = triangulateLoops(coordinates, starts, 3, tolerance);
  const isRegionLeft = triangles && findSides(triangles, starts, next);
  const isFilled = isRegionLeft && isSameArea(coordinates, triangles, starts, next, isRegionLeft);
  return isFilled ? { triangles, isRegionLeft } : undefined;
}

function listStarts(loops: readonly StrokedChain[]): number[] {
  const starts: number[] = [];
  let count = 0;
  for (const loop of loops) {
    starts.push(count);
    count += loop.vertexCount;
  }
  return starts;
}

/** As a plain array: for the few numbers of most regions, that is much faster to make than a packed one. */
function transformCoordinates(loops: readonly StrokedChain[], transform: Transform): number[] {
  const result: number[] = [];
  const point = new Point3d();
  for (const { coordinates } of loops) {
    for (let i = 0; i < coordinates.length; i += 3) {
      transform.multiplyXYZ(coordinates[i], coordinates[i + 1], coordinates[i + 2], point);
      result.push(point.x, point.y, point.z);
    }
  }
  return result;
}

/** Loops around the same region that touch where the given ones cross. */
function uncross(
  coordinates: readonly number[],
  starts: readonly number[],
  localToWorld: Transform,
  needTangents: boolean,
): StrokedChain[] {
  const polygons = starts.map((start, i) => {
    const end = starts[i + 1] ?? coordinates.length / 3;
    const polygon: Point3d[] = [];
    for (let j = 3 * start; j < 3 * end; j += 3) {
      polygon.push(Point3d.create(coordinates[j], coordinates[j + 1], coordinates[j + 2]));
    }
    return polygon;
  });
  return uncrossLoops(polygons).map((loop) =>
    StrokedChain.createFromPolygon(
      loop.map(({ x, y, z }) => localToWorld.multiplyXYZ(x, y, z ?? 0)),
      needTangents,
    ),
  );
}

/** For each vertex the next one of its loop. */
export function listNextVertices(starts: readonly number[], vertexCount: number): number[] {
  const next: number[] = [];
  for (let loop = 0; loop < starts.length; loop++) {
    const end = starts[loop + 1] ?? vertexCount;
    for (let i = starts[loop] + 1; i < end; i++) next.push(i);
    if (end > starts[loop]) next.push(starts[loop]);
  }
  return next;
}

/** Returns for each loop whether the region lies to its left. One triangle at the loop tells. */
export function findSides(triangles: Uint32Array, starts: readonly number[], next: readonly number[]): boolean[] {
  const sides = new Array<boolean | undefined>(starts.length).fill(undefined);
  let missing = starts.length;
  for (let i = 0; i < triangles.length && missing > 0; i++) {
    const a = triangles[i];
    const b = triangles[i % 3 === 2 ? i - 2 : i + 1];
    if (next[a] !== b && next[b] !== a) continue;
    const loop = findLoop(starts, a);
    if (sides[loop] !== undefined) continue;
    sides[loop] = next[a] === b;
    missing--;
  }
  return sides.map((side) => side ?? true);
}

/** Whether the triangles cover as much as the loops enclose. They don't when loops cross by less than a tolerance. */
function isSameArea(
  coordinates: readonly number[],
  triangles: Uint32Array,
  starts: readonly number[],
  next: readonly number[],
  isRegionLeft: readonly boolean[],
): boolean {
  const [x0, y0] = coordinates;
  // Twice the area of the triangle from the first vertex to an edge
  const sweep = (a: number, b: number) => {
    const i = 3 * a;
    const j = 3 * b;
    return (coordinates[i] - x0) * (coordinates[j + 1] - y0) - (coordinates[i + 1] - y0) * (coordinates[j] - x0);
  };
  let covered = 0;
  for (let i = 0; i < triangles.length; i += 3) {
    const a = triangles[i];
    const b = triangles[i + 1];
    const c = triangles[i + 2];
    covered += sweep(a, b) + sweep(b, c) + sweep(c, a);
  }
  let enclosed = 0;
  let size = 0;
  for (let loop = 0; loop < starts.length; loop++) {
    let area = 0;
    const end = starts[loop + 1] ?? next.length;
    for (let i = starts[loop]; i < end; i++) area += sweep(i, next[i]);
    enclosed += isRegionLeft[loop] ? area : -area;
    size += Math.abs(area);
  }
  return Math.abs(covered - enclosed) <= 1.0e-6 * size;
}

/** The last loop that starts at a vertex or before it. */
function findLoop(starts: readonly number[], vertex: number): number {
  let low = 0;
  let high = starts.length;
  while (high - low > 1) {
    const middle = (low + high) >> 1;
    if (starts[middle] <= vertex) low = middle;
    else high = middle;
  }
  return low;
}

function mergeTriangles(
  coordinates: readonly number[],
  triangles: Uint32Array,
): { vertices: number[]; facetStarts: number[] } {
  const graph = new HalfEdgeGraph();
  const next = listNextTriangleCorners(triangles.length);
  const mates = findTriangleMates(triangles, coordinates.length / 3);
  createGraphFromFacets(
    graph,
    { coordinates, vertices: triangles, next, mates },
    HalfEdgeMask.NULL_MASK,
    HalfEdgeMask.BOUNDARY_EDGE,
  );
  HalfEdgeGraphOps.expandConvexFaces(graph);
  const vertices: number[] = [];
  const facetStarts = [0];
  for (const face of graph.collectFaceLoops()) {
    if (face.isMaskSet(HalfEdgeMask.EXTERIOR)) continue;
    vertices.push(...face.collectAroundFace(({ i }) => i));
    facetStarts.push(vertices.length);
  }
  return { vertices, facetStarts };
}
