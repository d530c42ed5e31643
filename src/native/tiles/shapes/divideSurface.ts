import type { Surface } from "./Surface.ts";

/** How many triangles a piece has, about. */
const pieceSize = 4096;
/** How many triangles say where to cut, for each piece. */
const samplesPerPiece = 64;

/** A surface whose triangles are sorted by pieces of neighbours. Threads can share its arrays. */
export interface DividedSurface extends Surface {
  /** The entry of `triangles` where each piece begins, and the end of the last one. */
  readonly starts: Uint32Array;
  /** For each point whether several pieces have it. */
  readonly seams: Uint8Array;
}

/** Some of the pieces of a surface. */
export interface SurfacePiece extends Surface {
  /** Which points of the whole surface its own are. */
  readonly sources: Uint32Array;
}

/**
 * Sorts the triangles of a surface into pieces, so that who wants a part of it needn't read all of it.
 * @param isShifted cuts elsewhere, so that what lay beside a cut before lies within a piece now
 */
export function divideSurface(surface: Surface, isShifted = false): DividedSurface {
  const { points, triangles, shownEdges, firstBareCorner = triangles.length } = surface;
  const depth = Math.max(0, Math.ceil(Math.log2(triangles.length / 3 / pieceSize)));
  const pieceOfTriangle = assignPieces(points, triangles, chooseCuts(points, triangles, depth, isShifted), depth);
  // Triangles without edges have pieces of their own, the last ones.
  const pieceCount = firstBareCorner < triangles.length ? 2 ** (depth + 1) : 2 ** depth;
  const starts = new Uint32Array(pieceCount + 1);
  for (let i = 0; i < pieceOfTriangle.length; i++) {
    if (3 * i >= firstBareCorner) pieceOfTriangle[i] += 2 ** depth;
    starts[pieceOfTriangle[i] + 1] += 3;
  }
  for (let i = 0; i < pieceCount; i++) starts[i + 1] += starts[i];
  const next = starts.slice();
  const sorted = new Uint32Array(new SharedArrayBuffer(triangles.byteLength));
  const edges = shownEdges && new Uint8Array(new SharedArrayBuffer(triangles.length));
  for (let i = 0; i < triangles.length; i += 3) {
    const piece = pieceOfTriangle[i / 3];
    const at = next[piece];
    next[piece] += 3;
    for (let corner = 0; corner < 3; corner++) {
      sorted[at + corner] = triangles[i + corner];
      if (edges) edges[at + corner] = shownEdges[i + corner];
    }
  }
  return {
    ...surface,
    triangles: sorted,
    shownEdges: edges,
    starts,
    seams: findSeams(sorted, starts, points.length / 3),
  };
}

/** Where to cut, as a tree: below node n lie the nodes 2n, with lower values, and 2n + 1. */
interface Cuts {
  readonly axes: Uint8Array;
  /** Three times the coordinate. */
  readonly values: Float64Array;
}

/** Halves the triangles across the longest side of the box around them, again and again; a sample of them is enough. */
function chooseCuts(points: Float64Array, triangles: Uint32Array, depth: number, isShifted: boolean): Cuts {
  const axes = new Uint8Array(2 ** depth);
  const values = new Float64Array(2 ** depth);
  const count = Math.min(triangles.length / 3, samplesPerPiece * 2 ** depth);
  const middles = new Float64Array(3 * count);
  for (let i = 0; i < middles.length; i++) {
    const first = 3 * Math.floor((Math.floor(i / 3) * triangles.length) / 3 / count);
    const axis = i % 3;
    for (let corner = 0; corner < 3; corner++) middles[i] += points[3 * triangles[first + corner] + axis];
  }
  const choose = (node: number, chosen: Uint32Array) => {
    if (node >= axes.length || chosen.length === 0) return;
    let sorted: Float64Array | undefined;
    for (let axis = 0; axis < 3; axis++) {
      const own = Float64Array.from(chosen, (sample) => middles[3 * sample + axis]).sort();
      if (sorted && own[own.length - 1] - own[0] <= sorted[sorted.length - 1] - sorted[0]) continue;
      sorted = own;
      axes[node] = axis;
    }
    // The first cuts are the longest ones.
    values[node] = sorted?.[Math.floor(chosen.length * (isShifted && node < 4 ? 0.4 : 0.5))] ?? 0;
    const isLower = (sample: number) => middles[3 * sample + axes[node]] < values[node];
    choose(2 * node, chosen.filter(isLower));
    choose(
      2 * node + 1,
      chosen.filter((sample) => !isLower(sample)),
    );
  };
  choose(
    1,
    Uint32Array.from({ length: count }, (_, i) => i),
  );
  return { axes, values };
}

function assignPieces(
  points: Float64Array,
  triangles: Uint32Array,
  { axes, values }: Cuts,
  depth: number,
): Uint32Array {
  const pieces = new Uint32Array(triangles.length / 3);
  for (let i = 0; i < pieces.length; i++) {
    const a = 3 * triangles[3 * i];
    const b = 3 * triangles[3 * i + 1];
    const c = 3 * triangles[3 * i + 2];
    let node = 1;
    for (let level = 0; level < depth; level++) {
      const axis = axes[node];
      node = 2 * node + (points[a + axis] + points[b + axis] + points[c + axis] < values[node] ? 0 : 1);
    }
    pieces[i] = node - 2 ** depth;
  }
  return pieces;
}

function findSeams(triangles: Uint32Array, starts: Uint32Array, pointCount: number): Uint8Array {
  const seams = new Uint8Array(new SharedArrayBuffer(pointCount));
  // One more than the first piece that has the point.
  const pieces = new Uint32Array(pointCount);
  for (let piece = 0; piece + 1 < starts.length; piece++)
    for (let i = starts[piece]; i < starts[piece + 1]; i++) {
      const point = triangles[i];
      if (pieces[point] === 0) pieces[point] = piece + 1;
      else if (pieces[point] !== piece + 1) seams[point] = 1;
    }
  return seams;
}

/**
 * The pieces from `first` up to but not including `end`, as a surface of their own.
 * @param numbers a zero for each point of the whole surface. They are zeros again afterwards, for the next call.
 */
export function takePieces(surface: DividedSurface, first: number, end: number, numbers: Uint32Array): SurfacePiece {
  const { points, starts, isClosed, deviation, shownEdges, firstBareCorner = surface.triangles.length } = surface;
  const [from, to] = [starts[first], starts[end]];
  const triangles = surface.triangles.slice(from, to);
  const sources = new Uint32Array(triangles.length);
  let count = 0;
  for (let i = 0; i < triangles.length; i++) {
    const point = triangles[i];
    if (numbers[point] === 0) {
      sources[count++] = point;
      numbers[point] = count;
    }
    triangles[i] = numbers[point] - 1;
  }
  const taken = new Float64Array(3 * count);
  for (let i = 0; i < count; i++) {
    const at = 3 * sources[i];
    taken[3 * i] = points[at];
    taken[3 * i + 1] = points[at + 1];
    taken[3 * i + 2] = points[at + 2];
    numbers[sources[i]] = 0;
  }
  return {
    points: taken,
    triangles,
    sources: sources.slice(0, count),
    isClosed,
    deviation,
    shownEdges: shownEdges?.slice(from, to),
    ...(firstBareCorner < to && { firstBareCorner: Math.max(0, firstBareCorner - from) }),
  };
}
