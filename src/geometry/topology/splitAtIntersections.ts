import { Geometry } from "#geometry/foundation/Geometry.ts";
import type { HalfEdge } from "./HalfEdge.ts";
import type { HalfEdgeGraph } from "./HalfEdgeGraph.ts";
import type { HalfEdgePriorityQueueWithPartnerArray } from "./HalfEdgePriorityQueueWithPartnerArray.ts";

/** A place at which an edge gets a vertex. */
interface Split {
  readonly fraction: number;
  readonly x: number;
  readonly y: number;
}

/**
 * Puts a vertex into edges where they meet others, within a distance.
 * @param queue the lower ends of all edges
 * @returns whether an edge was drawn aside to the end of another one, and may now cross a third
 */
export function splitAtIntersections(
  graph: HalfEdgeGraph,
  queue: HalfEdgePriorityQueueWithPartnerArray,
  tolerance: number,
): boolean {
  const { priorityQueue, activeEdges } = queue;
  const splits = new Map<HalfEdge, Split[]>();
  // The extents of the active edges, in step with them
  const lows: number[] = [];
  const highs: number[] = [];
  const tops: number[] = [];
  for (let edge = priorityQueue.pop(); edge; edge = priorityQueue.pop()) {
    const end = edge.faceSuccessor;
    const low = Math.min(edge.x, end.x) - tolerance;
    const high = Math.max(edge.x, end.x) + tolerance;
    const bottom = edge.y - tolerance;
    let kept = 0;
    for (let i = 0; i < activeEdges.length; i++) {
      if (tops[i] < bottom) continue;
      const other = activeEdges[i];
      if (lows[i] <= high && highs[i] >= low) collectSplits(edge, other, tolerance, splits);
      if (kept < i) {
        activeEdges[kept] = other;
        lows[kept] = lows[i];
        highs[kept] = highs[i];
        tops[kept] = tops[i];
      }
      kept++;
    }
    activeEdges.length = lows.length = highs.length = tops.length = kept;
    activeEdges.push(edge);
    lows.push(low);
    highs.push(high);
    tops.push(end.y);
  }
  activeEdges.length = 0;

  let hasMoved = false;
  for (const [edge, places] of splits) {
    places.sort((a, b) => a.fraction - b.fraction);
    if (splitEdge(graph, edge, places, tolerance)) hasMoved = true;
  }
  return hasMoved;
}

function splitEdge(graph: HalfEdgeGraph, edge: HalfEdge, splits: readonly Split[], tolerance: number): boolean {
  const { x: x0, y: y0, z: z0 } = edge;
  const { x: x1, y: y1, z: z1 } = edge.faceSuccessor;
  const noise = 16 * Number.EPSILON * Math.max(Math.abs(x0), Math.abs(y0), Math.abs(x1), Math.abs(y1));
  let base = edge;
  let hasMoved = false;
  for (const { fraction, x, y } of splits) {
    if (Geometry.hypotenuseXY(x - base.x, y - base.y) <= tolerance && base !== edge) continue;
    const offset = Geometry.hypotenuseXY(
      x - Geometry.interpolate(x0, fraction, x1),
      y - Geometry.interpolate(y0, fraction, y1),
    );
    if (offset > noise) hasMoved = true;
    base = graph.splitEdge(base, x, y, Geometry.interpolate(z0, fraction, z1));
  }
  return hasMoved;
}

/** Finds where two edges meet, other than at ends of both. */
function collectSplits(a: HalfEdge, b: HalfEdge, tolerance: number, splits: Map<HalfEdge, Split[]>): void {
  const a1 = a.faceSuccessor;
  const b1 = b.faceSuccessor;
  const ux = a1.x - a.x;
  const uy = a1.y - a.y;
  const vx = b1.x - b.x;
  const vy = b1.y - b.y;
  const wx = b.x - a.x;
  const wy = b.y - a.y;
  const lengthA = Math.sqrt(ux * ux + uy * uy);
  const lengthB = Math.sqrt(vx * vx + vy * vy);
  // How far the ends of each edge are to the left of the other one's line, times the length of that
  const bFromA = ux * wy - uy * wx;
  const b1FromA = bFromA + ux * vy - uy * vx;
  const aFromB = -vx * wy + vy * wx;
  const a1FromB = aFromB + vx * uy - vy * ux;
  const toleranceA = tolerance * lengthA;
  const toleranceB = tolerance * lengthB;
  if ((bFromA > toleranceA && b1FromA > toleranceA) || (bFromA < -toleranceA && b1FromA < -toleranceA)) return;
  if ((aFromB > toleranceB && a1FromB > toleranceB) || (aFromB < -toleranceB && a1FromB < -toleranceB)) return;

  let isTouching = false;
  const touch = (edge: HalfEdge, end: HalfEdge, distance: number, length: number, node: HalfEdge) => {
    if (Math.abs(distance) > tolerance * length || length <= tolerance) return;
    const dx = node.x - edge.x;
    const dy = node.y - edge.y;
    const along = (dx * (end.x - edge.x) + dy * (end.y - edge.y)) / length;
    if (along < -tolerance || along > length + tolerance) return;
    const isAtEnd =
      Geometry.hypotenuseXY(dx, dy) <= tolerance || Geometry.hypotenuseXY(node.x - end.x, node.y - end.y) <= tolerance;
    if (!isAtEnd && !(along > 0 && along < length)) return;
    isTouching = true;
    if (!isAtEnd) addSplit(splits, edge, { fraction: along / length, x: node.x, y: node.y });
  };
  touch(a, a1, bFromA, lengthA, b);
  touch(a, a1, b1FromA, lengthA, b1);
  touch(b, b1, aFromB, lengthB, a);
  touch(b, b1, a1FromB, lengthB, a1);
  // Edges that share a place can't cross elsewhere, except for a distance within the tolerance.
  if (isTouching || bFromA > 0 === b1FromA > 0 || aFromB > 0 === a1FromB > 0) return;
  const fractionB = bFromA / (bFromA - b1FromA);
  const fractionA = aFromB / (aFromB - a1FromB);
  const x = Geometry.interpolate(a.x, fractionA, a1.x);
  const y = Geometry.interpolate(a.y, fractionA, a1.y);
  addSplit(splits, a, { fraction: fractionA, x, y });
  addSplit(splits, b, { fraction: fractionB, x, y });
}

function addSplit(splits: Map<HalfEdge, Split[]>, edge: HalfEdge, split: Split): void {
  const places = splits.get(edge);
  if (places) places.push(split);
  else splits.set(edge, [split]);
}
