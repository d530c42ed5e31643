import { IndexedXYZCollection } from "#geometry/arrays/IndexedXYZCollection.ts";
import { Geometry } from "#geometry/foundation/Geometry.ts";
import type { XAndY } from "#geometry/foundation/XYZProps.ts";
import { HalfEdge } from "./HalfEdge.ts";
import type { HalfEdgeGraph } from "./HalfEdgeGraph.ts";

/*
 * Loops and chains of points as edges of a graph. `Triangulator` offers these to everybody else.
 */

/** A point with or without a height. */
export type LoopPoint = XAndY & { readonly z?: number };
/** The points of a loop or chain. Whether it is closed, and by how many copies of its first point, makes no difference. */
export type LoopData = IndexedXYZCollection | readonly LoopPoint[] | readonly (readonly number[])[];

export function isAlmostEqualXAndYXY(node: XAndY, x: number, y: number): boolean {
  return Geometry.isAlmostEqualNumber(node.x, x) && Geometry.isAlmostEqualNumber(node.y, y);
}

/** The number of points without those at the end that repeat the first one. */
export function getUnwrappedLength(data: LoopData): number {
  let count = data.length;
  if (count < 2) return count;
  const points = readPoints(data);
  const first = { x: points.x(0), y: points.y(0) };
  while (count > 1 && isAlmostEqualXAndYXY(first, points.x(count - 1), points.y(count - 1))) count--;
  return count;
}

/**
 * Puts a vertex into the edge of the base node, and returns the half-edge that starts there: the base node itself for a
 * point that repeats it. Without a base node, a loop with this one vertex begins.
 */
export function interiorEdgeSplit(
  graph: HalfEdgeGraph,
  baseNode: HalfEdge | undefined,
  point: LoopPoint | readonly number[],
): HalfEdge {
  const { x, y, z } = "x" in point ? point : { x: point[0], y: point[1], z: point[2] };
  return splitAtPoint(graph, baseNode, x, y, z ?? 0);
}

/** Adds a loop and returns the half-edge that starts at its last point, or `undefined` without points. */
export function directCreateFaceLoopFromCoordinates(graph: HalfEdgeGraph, data: LoopData): HalfEdge | undefined {
  let node: HalfEdge | undefined;
  forEachPoint(data, (x, y, z) => {
    node = splitAtPoint(graph, node, x, y, z);
  });
  return node;
}

/**
 * Adds each chain as a path of edges, and returns one half-edge of each. One whose last point repeats the first becomes
 * a loop, with a face on each side; any other has one face around it. Chains without an edge give none.
 */
export function directCreateChainsFromCoordinates(graph: HalfEdgeGraph, chains: readonly LoopData[]): HalfEdge[] {
  const seeds: HalfEdge[] = [];
  for (const chain of chains) {
    const seed = createChain(graph, chain);
    if (seed) seeds.push(seed);
  }
  return seeds;
}

function splitAtPoint(graph: HalfEdgeGraph, base: HalfEdge | undefined, x: number, y: number, z: number): HalfEdge {
  return base && isAlmostEqualXAndYXY(base, x, y) ? base : graph.splitEdge(base, x, y, z);
}

function createChain(graph: HalfEdgeGraph, chain: LoopData): HalfEdge | undefined {
  const count = chain.length;
  const unwrappedCount = getUnwrappedLength(chain);
  if (unwrappedCount < count && unwrappedCount > 2) {
    return directCreateFaceLoopFromCoordinates(graph, chain)?.faceSuccessor;
  }
  const points = readPoints(chain);
  let seed: HalfEdge | undefined;
  let last: HalfEdge | undefined;
  for (let i = 1, start = 0; i < count; i++) {
    const x = points.x(i);
    const y = points.y(i);
    if (isAlmostEqualXAndYXY({ x: points.x(start), y: points.y(start) }, x, y)) continue;
    const edge = graph.createEdgeXYZXYZ(points.x(start), points.y(start), points.z(start), 0, x, y, points.z(i), 0);
    if (last) HalfEdge.pinch(last, edge);
    seed ??= edge;
    last = edge.faceSuccessor;
    start = i;
  }
  return seed;
}

/** Calls the function with the coordinates of each point, without those at the end that repeat the first. */
export function forEachPoint(data: LoopData, f: (x: number, y: number, z: number) => void): void {
  const count = getUnwrappedLength(data);
  const points = readPoints(data);
  for (let i = 0; i < count; i++) f(points.x(i), points.y(i), points.z(i));
}

export interface PointReader {
  x(index: number): number;
  y(index: number): number;
  z(index: number): number;
}

export function readPoints(data: LoopData): PointReader {
  if (data instanceof IndexedXYZCollection) {
    return {
      x: (i) => data.getXAtUncheckedPointIndex(i),
      y: (i) => data.getYAtUncheckedPointIndex(i),
      z: (i) => data.getZAtUncheckedPointIndex(i),
    };
  }
  if (Array.isArray(data[0])) {
    const arrays = data as readonly (readonly number[])[];
    return { x: (i) => arrays[i][0], y: (i) => arrays[i][1], z: (i) => arrays[i][2] ?? 0 };
  }
  const points = data as readonly Partial<Required<LoopPoint>>[];
  return { x: (i) => points[i].x ?? 0, y: (i) => points[i].y ?? 0, z: (i) => points[i].z ?? 0 };
}
