import type { Surface } from "./Surface.ts";

/** How many triangles a piece has, about. */
const pieceSize = 4096;
/** How many triangles say where to cut, for each piece. */
const samplesPerPiece = 32;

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
 * Sorts a surface into pieces, so that a part of it can be read without the rest. A triangle belongs to the piece of its
 * first point. Points that no triangle has are left out.
 * @param isShifted cuts elsewhere, so that what lay beside a cut before lies within a piece now
 * @param wholeLength the length of `triangles` in the surface that this one represents: it gets as many pieces
 */
export function divideSurface(
  surface: Surface,
  isShifted = false,
  wholeLength = surface.triangles.length,
): DividedSurface {
  const { triangles, shownEdges, firstBareCorner = triangles.length } = surface;
  const depth = Math.max(0, Math.ceil(Math.log2(wholeLength / 3 / pieceSize)));
  const pieceOfPoint = assignPieces(surface, chooseCuts(surface, depth, isShifted), depth);
  const { points, numbers } = sortPoints(surface.points, pieceOfPoint, 2 ** depth);
  // Triangles without edges have pieces of their own, the last ones.
  const firstBarePiece = firstBareCorner < triangles.length ? 2 ** depth : 0;
  const starts = new Uint32Array(2 ** depth + firstBarePiece + 1);
  for (let i = 0; i < triangles.length; i += 3)
    starts[pieceOfPoint[triangles[i]] + (i >= firstBareCorner ? firstBarePiece : 0) + 1] += 3;
  for (let i = 0; i + 1 < starts.length; i++) starts[i + 1] += starts[i];
  const next = starts.slice();
  const sorted = new Uint32Array(new SharedArrayBuffer(triangles.byteLength));
  const edges = shownEdges && new Uint8Array(new SharedArrayBuffer(triangles.length));
  for (let i = 0; i < triangles.length; i += 3) {
    const piece = pieceOfPoint[triangles[i]] + (i >= firstBareCorner ? firstBarePiece : 0);
    const at = next[piece];
    next[piece] = at + 3;
    sorted[at] = numbers[triangles[i]];
    sorted[at + 1] = numbers[triangles[i + 1]];
    sorted[at + 2] = numbers[triangles[i + 2]];
    if (!edges) continue;
    edges[at] = shownEdges[i];
    edges[at + 1] = shownEdges[i + 1];
    edges[at + 2] = shownEdges[i + 2];
  }
  // Pieces without triangles have no box.
  const filled = starts.filter((start, piece) => start !== starts[piece + 1]);
  const seams = findSeams(sorted, filled, pieceOfPoint.subarray(0, points.length / 3).fill(0));
  return { ...surface, points, triangles: sorted, shownEdges: edges, starts: filled, seams };
}

/** Where to cut, as a tree: below node n lie the nodes 2n, with lower coordinates, and 2n + 1. */
interface Cuts {
  readonly axes: Uint8Array;
  readonly values: Float64Array;
}

/** Halves the triangles across the longest side of the box around them, again and again; a sample of them is enough. */
function chooseCuts({ points, triangles }: Surface, depth: number, isShifted: boolean): Cuts {
  const axes = new Uint8Array(2 ** depth);
  const values = new Float64Array(2 ** depth);
  const count = Math.min(triangles.length / 3, samplesPerPiece * 2 ** depth);
  const sample = new Uint32Array(count);
  for (let i = 0; i < count; i++) sample[i] = triangles[3 * Math.floor((i * triangles.length) / 3 / count)];
  const coordinates = new Float64Array(count);
  /** Cuts the points of the sample from `first` up to but not including `end`. */
  const choose = (node: number, first: number, end: number) => {
    if (node >= axes.length || first === end) return;
    let length = -1;
    for (let axis = 0; axis < 3; axis++) {
      let [low, high] = [Number.POSITIVE_INFINITY, Number.NEGATIVE_INFINITY];
      for (let i = first; i < end; i++) {
        const value = points[3 * sample[i] + axis];
        if (value < low) low = value;
        if (value > high) high = value;
      }
      if (high - low <= length) continue;
      length = high - low;
      axes[node] = axis;
    }
    const axis = axes[node];
    for (let i = first; i < end; i++) coordinates[i] = points[3 * sample[i] + axis];
    const sorted = coordinates.subarray(first, end).sort();
    // The first cuts are the longest ones.
    const middle = sorted[Math.floor(sorted.length * (isShifted && node < 4 ? 0.4 : 0.5))];
    // Where most lie at the lower end, all would be on one side.
    const value = middle > sorted[0] ? middle : sorted[0] + length / 2;
    values[node] = value;
    let cut = first;
    for (let i = first; i < end; i++) {
      const point = sample[i];
      if (!(points[3 * point + axis] < value)) continue;
      sample[i] = sample[cut];
      sample[cut++] = point;
    }
    choose(2 * node, first, cut);
    choose(2 * node + 1, cut, end);
  };
  choose(1, 0, count);
  return { axes, values };
}

/** The piece of each point; for those that aren't used the number of pieces. */
function assignPieces({ points, triangles }: Surface, { axes, values }: Cuts, depth: number): Uint32Array {
  const pieces = new Uint32Array(points.length / 3).fill(2 ** depth);
  for (let i = 0; i < triangles.length; i++) pieces[triangles[i]] = 0;
  for (let i = 0; i < pieces.length; i++) {
    if (pieces[i] !== 0) continue;
    let node = 1;
    for (let level = 0; level < depth; level++) node = 2 * node + (points[3 * i + axes[node]] < values[node] ? 0 : 1);
    pieces[i] = node - 2 ** depth;
  }
  return pieces;
}

/** Sorts the used points by their pieces: what is read together then lies together. `numbers` says where each is now. */
function sortPoints(points: Float64Array, pieceOfPoint: Uint32Array, pieceCount: number) {
  const next = new Uint32Array(pieceCount + 2);
  for (let i = 0; i < pieceOfPoint.length; i++) next[pieceOfPoint[i] + 1]++;
  for (let i = 0; i < pieceCount; i++) next[i + 1] += next[i];
  const numbers = new Uint32Array(pieceOfPoint.length);
  const sorted = new Float64Array(new SharedArrayBuffer(24 * next[pieceCount]));
  for (let i = 0; i < numbers.length; i++) {
    if (pieceOfPoint[i] === pieceCount) continue;
    const number = next[pieceOfPoint[i]]++;
    numbers[i] = number;
    sorted[3 * number] = points[3 * i];
    sorted[3 * number + 1] = points[3 * i + 1];
    sorted[3 * number + 2] = points[3 * i + 2];
  }
  return { points: sorted, numbers };
}

/** @param pieces a zero for each point; used for one more than the first piece that has it */
function findSeams(triangles: Uint32Array, starts: Uint32Array, pieces: Uint32Array): Uint8Array {
  const seams = new Uint8Array(new SharedArrayBuffer(pieces.length));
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
