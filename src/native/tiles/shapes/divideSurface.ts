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
  const divide = (chosen: Uint32Array) => {
    if (chosen.length <= maxTriangles) {
      const corners = new Uint32Array(3 * chosen.length);
      const edges = shownEdges && new Uint8Array(corners.length);
      for (let i = 0; i < corners.length; i++) {
        const from = 3 * chosen[Math.floor(i / 3)] + (i % 3);
        corners[i] = triangles[from];
        if (edges) edges[i] = shownEdges[from];
      }
      const taken = takeUsedPoints(points, corners);
      pieces.push({ box: measureBox(taken.points), surface: { ...taken, isClosed, shownEdges: edges } });
      return;
    }
    const [lower, upper] = halve(chosen, middles);
    divide(lower);
    divide(upper);
  };
  divide(Uint32Array.from({ length: triangles.length / 3 }, (_, i) => i));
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

/** Across the longest side of the box around the middles, into as many on both sides. */
function halve(chosen: Uint32Array, middles: Float64Array): [Uint32Array, Uint32Array] {
  const box = [0, 1, 2].map((axis) => {
    let [low, high] = [Number.POSITIVE_INFINITY, Number.NEGATIVE_INFINITY];
    for (let i = 0; i < chosen.length; i++) {
      const value = middles[3 * chosen[i] + axis];
      if (value < low) low = value;
      if (value > high) high = value;
    }
    return high - low;
  });
  const axis = box.indexOf(Math.max(...box));
  const sorted = new Float64Array(chosen.length);
  for (let i = 0; i < chosen.length; i++) sorted[i] = middles[3 * chosen[i] + axis];
  sorted.sort();
  const half = sorted[sorted.length >> 1];
  const lower = chosen.filter((triangle) => middles[3 * triangle + axis] < half);
  const upper = chosen.filter((triangle) => !(middles[3 * triangle + axis] < half));
  // Triangles in the same place.
  if (lower.length === 0 || upper.length === 0)
    return [chosen.slice(0, chosen.length >> 1), chosen.slice(chosen.length >> 1)];
  return [lower, upper];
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
