import type { Surface } from "./Surface.ts";

/** Fewer triangles than this aren't worth it. */
const minSavedTriangles = 60;
/** How high the two strips for a round part stand, in multiples of its breadth. */
const ridgeHeight = 0.8;
/** Parts that are flatter than this would vanish when seen from their narrow side. */
const minFlatness = 0.1;
/** Each strip is two quadrangles, of two triangles each. */
const cornersPerStrip = 12;
const pointsPerStrip = 6;

/** A surface without its thin parts, if others are left, and what represents those. */
export interface ThinnedSurface {
  readonly rest: Surface | undefined;
  readonly strips: Surface;
}

/**
 * Lets few represent many of the parts that are thinner than the tolerance, such as the bars of a grating or the leaves of a
 * tree: each is as thick as the tolerance, so that together they cover as much from all sides. `undefined` where that would
 * save little.
 */
export function thinOutParts(surface: Surface, tolerance: number): ThinnedSurface | undefined {
  const { points, triangles } = surface;
  if (triangles.length < 3 * minSavedTriangles) return undefined;
  const { partOfPoint, partCount } = findParts(triangles, points.length / 3);
  if (partCount < 2) return undefined;
  const parts = measureParts(points, triangles, partOfPoint, partCount);
  const isThin = (part: number) => parts.breadths[part] < tolerance;
  let thinCorners = 0;
  for (let i = 0; i < triangles.length; i += 3) if (isThin(partOfPoint[triangles[i]])) thinCorners += 3;
  if (thinCorners < 3 * minSavedTriangles) return undefined;

  const kept: number[] = [];
  // Half a strip is as good as one.
  let cover = 0.5;
  for (let part = 0; part < partCount; part++) {
    if (!isThin(part)) continue;
    const length = parts.lengths[part];
    cover += (length * parts.breadths[part]) / (Math.max(length, tolerance) * tolerance);
    if (cover < 1) continue;
    cover -= 1;
    kept.push(part);
  }
  if (kept.length === 0 || cornersPerStrip * kept.length > thinCorners - 3 * minSavedTriangles) return undefined;
  const isRest = (_: number, i: number) => !isThin(partOfPoint[triangles[i]]);
  const rest = triangles.filter(isRest);
  const { isClosed, deviation } = surface;
  const shownEdges = surface.shownEdges?.filter(isRest);
  return {
    rest: rest.length > 0 ? { points, triangles: rest, isClosed, deviation, shownEdges } : undefined,
    strips: createStrips(parts, kept, tolerance),
  };
}

/** Numbers the parts that hang together, in the order of their first triangles. */
function findParts(triangles: Uint32Array, pointCount: number): { partOfPoint: Int32Array; partCount: number } {
  const parents = new Uint32Array(pointCount);
  for (let i = 0; i < pointCount; i++) parents[i] = i;
  const findRoot = (point: number) => {
    while (parents[point] !== point) {
      parents[point] = parents[parents[point]];
      point = parents[point];
    }
    return point;
  };
  for (let i = 0; i < triangles.length; i += 3) {
    const root = findRoot(triangles[i]);
    parents[findRoot(triangles[i + 1])] = root;
    parents[findRoot(triangles[i + 2])] = root;
  }
  const partOfPoint = new Int32Array(pointCount).fill(-1);
  let partCount = 0;
  for (let i = 0; i < triangles.length; i++) {
    const root = findRoot(triangles[i]);
    if (partOfPoint[root] < 0) partOfPoint[root] = partCount++;
    partOfPoint[triangles[i]] = partOfPoint[root];
  }
  return { partOfPoint, partCount };
}

/** Parts as bars: x, y and z of each in a row. */
interface MeasuredParts {
  readonly middles: Float64Array;
  /** From one end to the other. */
  readonly axes: Float64Array;
  /** From the axis to the farthest point beside it. */
  readonly sides: Float64Array;
  readonly lengths: Float64Array;
  readonly breadths: Float64Array;
  /** Across the other two. */
  readonly heights: Float64Array;
}

function measureParts(
  points: Float64Array,
  triangles: Uint32Array,
  partOfPoint: Int32Array,
  partCount: number,
): MeasuredParts {
  const firsts = new Uint32Array(partCount);
  const middles = new Float64Array(3 * partCount);
  const counts = new Uint32Array(partCount);
  for (let i = triangles.length - 1; i >= 0; i--) {
    const part = partOfPoint[triangles[i]];
    firsts[part] = triangles[i];
    counts[part]++;
    for (let axis = 0; axis < 3; axis++) middles[3 * part + axis] += points[3 * triangles[i] + axis];
  }
  for (let i = 0; i < middles.length; i++) middles[i] /= counts[Math.floor(i / 3)];
  const findFarthest = (froms: Uint32Array) => {
    const farthest = froms.slice();
    const squares = new Float64Array(partCount);
    for (let i = 0; i < triangles.length; i++) {
      const part = partOfPoint[triangles[i]];
      const [at, from] = [3 * triangles[i], 3 * froms[part]];
      const x = points[at] - points[from];
      const y = points[at + 1] - points[from + 1];
      const z = points[at + 2] - points[from + 2];
      const square = x * x + y * y + z * z;
      if (square <= squares[part]) continue;
      squares[part] = square;
      farthest[part] = triangles[i];
    }
    return { farthest, squares };
  };
  const starts = findFarthest(firsts).farthest;
  const { farthest: ends, squares } = findFarthest(starts);
  const axes = new Float64Array(3 * partCount);
  for (let i = 0; i < axes.length; i++) {
    const part = Math.floor(i / 3);
    axes[i] = points[3 * ends[part] + (i % 3)] - points[3 * starts[part] + (i % 3)];
  }
  const sides = new Float64Array(3 * partCount);
  const breadths = new Float64Array(partCount);
  for (let i = 0; i < triangles.length; i++) {
    const part = partOfPoint[triangles[i]];
    const [at, from, axis] = [3 * triangles[i], 3 * starts[part], 3 * part];
    const x = points[at] - points[from];
    const y = points[at + 1] - points[from + 1];
    const z = points[at + 2] - points[from + 2];
    const along = (x * axes[axis] + y * axes[axis + 1] + z * axes[axis + 2]) / (squares[part] || 1);
    const sideX = x - along * axes[axis];
    const sideY = y - along * axes[axis + 1];
    const sideZ = z - along * axes[axis + 2];
    const breadth = Math.sqrt(sideX * sideX + sideY * sideY + sideZ * sideZ);
    if (breadth <= breadths[part]) continue;
    breadths[part] = breadth;
    sides[axis] = sideX;
    sides[axis + 1] = sideY;
    sides[axis + 2] = sideZ;
  }
  const heights = new Float64Array(partCount);
  const lengths = squares.map(Math.sqrt);
  for (let i = 0; i < triangles.length; i++) {
    const part = partOfPoint[triangles[i]];
    const [at, from] = [3 * triangles[i], 3 * starts[part]];
    const [x, y, z] = getUp(axes, sides, 3 * part);
    const height =
      (points[at] - points[from]) * x +
      (points[at + 1] - points[from + 1]) * y +
      (points[at + 2] - points[from + 2]) * z;
    heights[part] = Math.max(heights[part], Math.abs(height) / (lengths[part] * breadths[part] || 1));
  }
  return { middles, axes, sides, lengths, breadths, heights };
}

/** Across axis and side, as long as both multiplied. */
function getUp(axes: Float64Array, sides: Float64Array, at: number): readonly [x: number, y: number, z: number] {
  return [
    axes[at + 1] * sides[at + 2] - axes[at + 2] * sides[at + 1],
    axes[at + 2] * sides[at] - axes[at] * sides[at + 2],
    axes[at] * sides[at + 1] - axes[at + 1] * sides[at],
  ];
}

/** For each part two strips along it that meet like the sides of a roof: one of them is seen from wherever one looks. */
function createStrips(parts: MeasuredParts, kept: readonly number[], breadth: number): Surface {
  const { middles, axes, sides, lengths, breadths, heights } = parts;
  const points = new Float64Array(3 * pointsPerStrip * kept.length);
  const triangles = new Uint32Array(cornersPerStrip * kept.length);
  for (const [i, part] of kept.entries()) {
    const at = 3 * part;
    const length = lengths[part] || 1;
    const [alongX, alongY, alongZ] = [axes[at] / length, axes[at + 1] / length, axes[at + 2] / length];
    const side = breadths[part] || 1;
    const [sideX, sideY, sideZ] = [sides[at] / side, sides[at + 1] / side, sides[at + 2] / side];
    const [upX, upY, upZ] = getUp(axes, sides, at).map((value) => value / (length * side));
    const rise = (ridgeHeight / 2) * breadth * Math.max(heights[part] / side, minFlatness);
    const half = Math.max(length, breadth) / 2;
    for (let point = 0; point < pointsPerStrip; point++) {
      const along = point < 3 ? -half : half;
      const across = ((point % 3) - 1) * (breadth / 2);
      const height = point % 3 === 1 ? rise : -rise;
      const to = 3 * (pointsPerStrip * i + point);
      points[to] = middles[at] + along * alongX + across * sideX + height * upX;
      points[to + 1] = middles[at + 1] + along * alongY + across * sideY + height * upY;
      points[to + 2] = middles[at + 2] + along * alongZ + across * sideZ + height * upZ;
    }
    const first = pointsPerStrip * i;
    for (const [corner, point] of stripCorners.entries()) triangles[cornersPerStrip * i + corner] = first + point;
  }
  return { points, triangles, isClosed: false, deviation: breadth, firstBareCorner: 0 };
}

const stripCorners = [0, 3, 4, 0, 4, 1, 1, 4, 5, 1, 5, 2];
