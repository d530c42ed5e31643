import { type Surface, takeUsedPoints } from "./Surface.ts";

/** How many triangles a piece has at most. */
const maxTriangles = 4096;

export interface SurfacePiece {
  /** Low and high x, low and high y, low and high z. */
  readonly box: readonly number[];
  readonly surface: Surface;
}

/** Divides a surface into pieces of neighbouring triangles, so that who wants a part of it needn't read all of it. */
export function divideSurface({ points, triangles, isClosed, shownEdges }: Surface): SurfacePiece[] {
  const middles = computeMiddles(points, triangles);
  const pieces: SurfacePiece[] = [];
  const numbers = new Uint32Array(points.length / 3);
  const divide = (chosen: Uint32Array) => {
    if (chosen.length <= maxTriangles) {
      const corners = new Uint32Array(3 * chosen.length);
      const edges = shownEdges && new Uint8Array(corners.length);
      for (let i = 0; i < corners.length; i++) {
        const from = 3 * chosen[Math.floor(i / 3)] + (i % 3);
        corners[i] = triangles[from];
        if (edges) edges[i] = shownEdges[from];
      }
      const taken = takeUsedPoints(points, corners, numbers);
      pieces.push({ box: measureBox(taken.points), surface: { ...taken, isClosed, shownEdges: edges } });
      return;
    }
    const [lower, upper] = halve(chosen, middles);
    divide(lower);
    divide(upper);
  };
  const all = new Uint32Array(triangles.length / 3);
  for (let i = 0; i < all.length; i++) all[i] = i;
  divide(all);
  return pieces;
}

/** Three times the middle of each triangle. */
function computeMiddles(points: Float64Array, triangles: Uint32Array): Float64Array {
  const middles = new Float64Array(triangles.length);
  for (let i = 0; i < triangles.length; i += 3)
    for (let axis = 0; axis < 3; axis++)
      middles[i + axis] =
        points[3 * triangles[i] + axis] + points[3 * triangles[i + 1] + axis] + points[3 * triangles[i + 2] + axis];
  return middles;
}

/** In the middle of the longest side of the box around them. */
function halve(chosen: Uint32Array, middles: Float64Array): [Uint32Array, Uint32Array] {
  let [axis, length, half] = [0, -1, 0];
  for (let i = 0; i < 3; i++) {
    let [low, high] = [Number.POSITIVE_INFINITY, Number.NEGATIVE_INFINITY];
    for (let j = 0; j < chosen.length; j++) {
      const value = middles[3 * chosen[j] + i];
      if (value < low) low = value;
      if (value > high) high = value;
    }
    if (high - low > length) [axis, length, half] = [i, high - low, (low + high) / 2];
  }
  const sorted = new Uint32Array(chosen.length);
  let [start, end] = [0, chosen.length];
  for (let i = 0; i < chosen.length; i++) {
    if (middles[3 * chosen[i] + axis] < half) sorted[start++] = chosen[i];
    else sorted[--end] = chosen[i];
  }
  // Triangles in the same place.
  const cut = start === 0 || start === sorted.length ? sorted.length >> 1 : start;
  return [sorted.subarray(0, cut), sorted.subarray(cut)];
}

function measureBox(points: Float64Array): number[] {
  return [0, 1, 2].flatMap((axis) => {
    let [low, high] = [Number.POSITIVE_INFINITY, Number.NEGATIVE_INFINITY];
    for (let i = axis; i < points.length; i += 3) {
      if (points[i] < low) low = points[i];
      if (points[i] > high) high = points[i];
    }
    return [low, high];
  });
}
