import { MeshoptSimplifier } from "meshoptimizer";
import { findRepeated } from "./findRepeated.ts";
import { isRound } from "./isRound.ts";
import { briefArrays, keptArrays } from "./ShortArrays.ts";
import { takeBroadSides } from "./takeBroadSides.ts";
import { thinOutParts } from "./thinOutParts.ts";

/** Wait for it before a surface is made or simplified. At the top of a module, it would keep the whole backend waiting. */
export const areSurfacesReady = MeshoptSimplifier.ready;

/** Triangles between points that they share. Normals and edges follow from them. */
export interface Surface {
  readonly points: Float64Array;
  /** Three points each, counterclockwise as seen from outside. */
  readonly triangles: Uint32Array;
  /** Whether it encloses a body, so that nobody sees the backs of its triangles. */
  readonly isClosed: boolean;
  /** For each entry of `triangles` whether the edge to the next is shown; absent where creases are. */
  readonly shownEdges?: Uint8Array;
  /** How far it is from the one that it was made of, in metres; absent for that one itself. */
  readonly deviation?: number;
  /** Whether it looks round, with one normal for each point, however much its facets turn. */
  readonly isRound?: boolean;
  /** How much its normals are turned upwards, where light comes from. */
  readonly rise?: number;
  /** From this entry of `triangles` on, no edges are shown. */
  readonly firstBareCorner?: number;
  /** For a part of a larger surface: whether other parts may have a point too. Edges between two of these are no borders. */
  readonly areSeams?: Uint8Array;
}

/** Simpler surfaces cover at least this share of what they represent: thin bodies would vanish otherwise. */
const minCover = 0.4;

/**
 * Joins equal points, and finds out whether the triangles enclose a body. One that is inside out is turned.
 * @param shownEdges for each entry of `triangles`; reused by the surface
 * @param joined becomes the triangles of the surface: `triangles` itself unless somebody else needs it
 */
export function createSurface(
  points: Float64Array,
  triangles: Uint32Array,
  shownEdges?: Uint8Array,
  joined: Uint32Array = keptArrays.copyIndices(triangles),
): Surface {
  replaceRepeated(points, joined);
  const volume = isClosedSurface(joined) ? measureVolume(points, joined) : 0;
  if (volume < 0)
    for (let i = 0; i < joined.length; i += 3) {
      [joined[i + 1], joined[i + 2]] = [joined[i + 2], joined[i + 1]];
      if (shownEdges) [shownEdges[i], shownEdges[i + 2]] = [shownEdges[i + 2], shownEdges[i]];
    }
  return { points, triangles: joined, isClosed: volume !== 0, shownEdges };
}

/** The same triangles, with one index for all points in the same place. */
export function joinPoints(points: Float64Array, triangles: Uint32Array): Uint32Array {
  const joined = keptArrays.copyIndices(triangles);
  replaceRepeated(points, joined);
  return joined;
}

function replaceRepeated(points: Float64Array, triangles: Uint32Array): void {
  const same = findRepeated(points);
  if (same) for (let i = 0; i < triangles.length; i++) triangles[i] = same[triangles[i]];
}

/** A box has as many. It keeps its shape above a size in pixels: what lies on it would sink into it, or lines below it shine through. */
const boxIndices = 36;
const minBoxPixels = 5;
/** Larger bodies show their facets. */
const maxRoundPixels = 30;
/** The simplifier counts in 32 bits: where a surface is larger than this, it would be off by pixels without knowing it. */
const maxPixels = 4096;

/**
 * A surface with fewer triangles that is off by at most the tolerance; the same one when there is none. What is hardly
 * larger than the tolerance becomes a little body that covers as much.
 */
export function simplifySurface(surface: Surface, tolerance: number): Surface {
  const thinned = thinOutParts(surface, tolerance);
  if (!thinned) return simplifyParts(surface, tolerance);
  const { rest, strips } = thinned;
  return rest ? appendStrips(simplifyParts(rest, tolerance), strips) : strips;
}

/** A surface with strips beside it, which show no edges. */
export function appendStrips(surface: Surface, strips: Surface): Surface {
  const { points, triangles, shownEdges } = surface;
  const firstBareCorner = triangles.length;
  const joined = new Uint32Array(firstBareCorner + strips.triangles.length);
  joined.set(triangles);
  joined.set(
    strips.triangles.map((point) => point + points.length / 3),
    firstBareCorner,
  );
  const { deviation } = strips;
  return {
    points: joinArrays(points, strips.points),
    triangles: joined,
    isClosed: false,
    shownEdges,
    deviation,
    firstBareCorner,
  };
}

function joinArrays(a: Float64Array, b: Float64Array): Float64Array {
  const joined = new Float64Array(a.length + b.length);
  joined.set(a);
  joined.set(b, a.length);
  return joined;
}

function simplifyParts(solid: Surface, tolerance: number): Surface {
  const surface = takeBroadSides(solid, tolerance) ?? solid;
  const { points, triangles, isClosed } = surface;
  if (triangles.length <= 12) return surface;
  const pixels = measureSize(points) / tolerance;
  if (pixels > maxPixels || (triangles.length <= boxIndices && pixels > minBoxPixels)) return surface;
  const leastIndices = 3 * (pixels < 5 ? 4 : 8);
  const fewer = findFewerTriangles(points, triangles, {
    error: findFinestError(pixels, tolerance),
    leastIndices,
    keepsBorder: !isClosed && pixels > 32,
  });
  if (!fewer) return surface;
  const { cover } = fewer;
  const isTiny = isClosed && pixels < minBoxPixels && fewer.triangles.length <= kernelTriangles.length;
  const kernel = isTiny ? createKernel(solid, fewer.triangles) : undefined;
  if (kernel) return { ...kernel, isClosed, isRound: true, rise: kernelRise, deviation: fewer.deviation };
  const deviation = fewer.deviation + (surface.deviation ?? 0);
  const simpler = {
    ...takeUsedPoints(points, fewer.triangles),
    isClosed,
    // The facets that are left turn more than those that were there: with edges, each level of detail would look different.
    isRound: isClosed && pixels < maxRoundPixels && isRound(points, triangles),
    deviation,
  };
  if (isClosed && cover < 1) grow(simpler.points, 1 / Math.sqrt(cover));
  return simpler;
}

/** Every other corner of a box. From each side, the triangles between them cover the whole box. */
const kernelCorners = [1, 1, 1, 1, -1, -1, -1, 1, -1, -1, -1, 1];
const kernelTriangles = [0, 1, 2, 0, 3, 1, 0, 2, 3, 1, 3, 2];
/**
 * From each side, half of the corners that are seen turn away from there, and would be too dark. With this, the triangles are
 * as bright as the body, on average from all sides.
 */
const kernelRise = 0.57;

/**
 * Four triangles that cover as much as a small closed body from each side.
 * @param fewer what the simplifier left of it
 * @returns `undefined` if that is as good: it may be a sheet, which can't be seen from above
 */
function createKernel(
  { points, triangles }: Surface,
  fewer: Uint32Array,
): Pick<Surface, "points" | "triangles"> | undefined {
  const shadows = [0, 1, 2].map((axis) => measureShadow(points, triangles, axis));
  const volume = Math.sqrt(shadows[0] * shadows[1] * shadows[2]);
  const isSeen = shadows.every((shadow, axis) => measureShadow(points, fewer, axis) >= minCover * shadow);
  if (isSeen || volume === 0) return undefined;
  const middles = [0, 0, 0];
  const ownSides = [0, 0, 0];
  for (let axis = 0; axis < 3; axis++) {
    let [low, high] = [Number.POSITIVE_INFINITY, Number.NEGATIVE_INFINITY];
    for (let i = axis; i < points.length; i += 3) {
      if (points[i] < low) low = points[i];
      if (points[i] > high) high = points[i];
    }
    middles[axis] = (low + high) / 2;
    ownSides[axis] = high - low;
  }
  const sides = findKernelSides(shadows, volume, ownSides);
  const corners = keptArrays.createFloats(kernelCorners.length);
  for (let i = 0; i < corners.length; i++) corners[i] = middles[i % 3] + (sides[i % 3] / 2) * kernelCorners[i];
  return { points: corners, triangles: keptArrays.copyIndices(kernelTriangles) };
}

/**
 * Returns the sides of a box that covers as much as a body from each side, but isn't longer. A bent sheet, such as a trough,
 * covers little from one side: no box does so that is as small.
 */
function findKernelSides(shadows: readonly number[], volume: number, ownSides: readonly number[]): number[] {
  const sides = shadows.map((shadow) => volume / shadow);
  const longest = sides.findIndex((side, axis) => side > ownSides[axis]);
  if (longest < 0) return sides;
  const own = ownSides[longest];
  // The third axis is the one along which the other two sides are seen.
  return sides.map((_, axis) => (axis === longest ? own : Math.min(shadows[3 - axis - longest] / own, ownSides[axis])));
}

/** What a closed body covers, seen along an axis. Dents count too. */
function measureShadow(points: Float64Array, triangles: Uint32Array, axis: number): number {
  const [x, y] = [(axis + 1) % 3, (axis + 2) % 3];
  let area = 0;
  for (let i = 0; i < triangles.length; i += 3) {
    const a = 3 * triangles[i];
    const b = 3 * triangles[i + 1];
    const c = 3 * triangles[i + 2];
    area += Math.abs(
      (points[b + x] - points[a + x]) * (points[c + y] - points[a + y]) -
        (points[b + y] - points[a + y]) * (points[c + x] - points[a + x]),
    );
  }
  return area / 4;
}

/**
 * How far a surface may be off, in metres: by less than a pixel if it is large, as what lies on it would sink into it, and
 * neighbours would part.
 * @param pixels its size
 */
export function findFinestError(pixels: number, tolerance: number): number {
  return tolerance * Math.min(2, Math.max(64 / pixels, 1 / 8));
}

export interface SimplifyOptions {
  /** In metres. */
  readonly error: number;
  readonly leastIndices: number;
  readonly keepsBorder: boolean;
}

/** Fewer triangles between some of the same points; `undefined` when hardly any can be saved. */
export function findFewerTriangles(
  points: Float64Array,
  triangles: Uint32Array,
  { error: largestError, leastIndices, keepsBorder }: SimplifyOptions,
): { triangles: Uint32Array; deviation: number; cover: number } | undefined {
  const floats = toFloats(points);
  const area = measureArea(points, triangles);
  const flags: ("ErrorAbsolute" | "LockBorder")[] = ["ErrorAbsolute"];
  if (keepsBorder) flags.push("LockBorder");
  // Bent pipes and wires that are thinner than the error would vanish: then they are simplified less.
  for (let error = largestError; error > largestError / 1000; error /= 2) {
    const [fewer, deviation] = MeshoptSimplifier.simplify(triangles, floats, 3, leastIndices, error, flags);
    if (fewer.length > 0.9 * triangles.length) return undefined;
    const cover = measureArea(points, fewer) / area;
    if (cover >= minCover) return { triangles: fewer, deviation, cover };
  }
  return undefined;
}

/** About the middle of the points. */
function grow(points: Float64Array, factor: number): void {
  for (let axis = 0; axis < 3; axis++) {
    let sum = 0;
    for (let i = axis; i < points.length; i += 3) sum += points[i];
    const middle = sum / (points.length / 3);
    for (let i = axis; i < points.length; i += 3) points[i] = middle + factor * (points[i] - middle);
  }
}

/** The longest side of the box around the points. */
export function measureSize(points: ArrayLike<number>): number {
  let [lowX, lowY, lowZ] = [Number.POSITIVE_INFINITY, Number.POSITIVE_INFINITY, Number.POSITIVE_INFINITY];
  let [highX, highY, highZ] = [Number.NEGATIVE_INFINITY, Number.NEGATIVE_INFINITY, Number.NEGATIVE_INFINITY];
  for (let i = 0; i < points.length; i += 3) {
    const x = points[i];
    const y = points[i + 1];
    const z = points[i + 2];
    if (x < lowX) lowX = x;
    if (x > highX) highX = x;
    if (y < lowY) lowY = y;
    if (y > highY) highY = y;
    if (z < lowZ) lowZ = z;
    if (z > highZ) highZ = z;
  }
  return Math.max(0, highX - lowX, highY - lowY, highZ - lowZ);
}

/** Whether triangles enclose a body that they turn their fronts away from. */
export function enclosesBody(points: Float64Array, triangles: ArrayLike<number>): boolean {
  return isClosedSurface(triangles) && measureVolume(points, triangles) > 0;
}

/**
 * Whether each edge has a triangle on either side. Each point gets a random place in a plane: what triangles cover there
 * adds up to 0 when they have no border, and otherwise only by a rare accident. So two planes are checked.
 */
function isClosedSurface(triangles: ArrayLike<number>): boolean {
  return triangles.length > 0 && coverPlane(triangles) === 0 && coverOtherPlane(triangles) === 0;
}

function coverPlane(triangles: ArrayLike<number>): number {
  let area = 0;
  for (let i = 0; i < triangles.length; i += 3) {
    const a = triangles[i];
    const b = triangles[i + 1];
    const c = triangles[i + 2];
    const y = mix(a);
    area = (area + Math.imul(b - a, mix(c) - y) - Math.imul(c - a, mix(b) - y)) | 0;
  }
  return area;
}

function coverOtherPlane(triangles: ArrayLike<number>): number {
  let area = 0;
  for (let i = 0; i < triangles.length; i += 3) {
    const a = mix(triangles[i]);
    const b = mix(triangles[i + 1]);
    const c = mix(triangles[i + 2]);
    const y = mix(a);
    area = (area + Math.imul(b - a, mix(c) - y) - Math.imul(c - a, mix(b) - y)) | 0;
  }
  return area;
}

/** Makes a number of which all bits depend on those of another one. */
export function mix(value: number): number {
  const mixed = Math.imul(value ^ (value >>> 16) ^ 0x5bd1e995, 0x85ebca6b);
  return mixed ^ (mixed >>> 13);
}

/** Six times the volume. */
function measureVolume(points: Float64Array, triangles: ArrayLike<number>): number {
  let volume = 0;
  const x = points[0];
  const y = points[1];
  const z = points[2];
  for (let i = 0; i < triangles.length; i += 3) {
    const a = 3 * triangles[i];
    const b = 3 * triangles[i + 1];
    const c = 3 * triangles[i + 2];
    const ax = points[a] - x;
    const ay = points[a + 1] - y;
    const az = points[a + 2] - z;
    const bx = points[b] - x;
    const by = points[b + 1] - y;
    const bz = points[b + 2] - z;
    const cx = points[c] - x;
    const cy = points[c + 1] - y;
    const cz = points[c + 2] - z;
    volume += ax * (by * cz - bz * cy) + ay * (bz * cx - bx * cz) + az * (bx * cy - by * cx);
  }
  return volume;
}

/** Twice the area. */
export function measureArea(points: Float64Array, triangles: Uint32Array): number {
  let area = 0;
  for (let i = 0; i < triangles.length; i += 3) {
    const a = 3 * triangles[i];
    const b = 3 * triangles[i + 1];
    const c = 3 * triangles[i + 2];
    const ax = points[b] - points[a];
    const ay = points[b + 1] - points[a + 1];
    const az = points[b + 2] - points[a + 2];
    const bx = points[c] - points[a];
    const by = points[c + 1] - points[a + 1];
    const bz = points[c + 2] - points[a + 2];
    const x = ay * bz - az * by;
    const y = az * bx - ax * bz;
    const z = ax * by - ay * bx;
    // As long as the engine hasn't optimized this, `**` takes several times as long.
    area += Math.sqrt(x * x + y * y + z * z);
  }
  return area;
}

/** Relative to the first point, so that 32 bits are enough. */
export function toFloats(points: Float64Array): Float32Array {
  const floats = briefArrays.createSingles(points.length);
  for (let i = 0; i < points.length; i += 3) {
    floats[i] = points[i] - points[0];
    floats[i + 1] = points[i + 1] - points[1];
    floats[i + 2] = points[i + 2] - points[2];
  }
  return floats;
}

/** The triangles with those points alone that they use. */
export function takeUsedPoints(points: Float64Array, triangles: Uint32Array): Pick<Surface, "points" | "triangles"> {
  const numbers = briefArrays.createIndices(points.length / 3);
  const renumbered = keptArrays.createIndices(triangles.length);
  let count = 0;
  for (let i = 0; i < triangles.length; i++) {
    const point = triangles[i];
    if (numbers[point] === 0) numbers[point] = ++count;
    renumbered[i] = numbers[point] - 1;
  }
  const taken = keptArrays.createFloats(3 * count);
  for (let i = 0; i < triangles.length; i++) {
    const [from, to] = [3 * triangles[i], 3 * renumbered[i]];
    taken[to] = points[from];
    taken[to + 1] = points[from + 1];
    taken[to + 2] = points[from + 2];
  }
  return { points: taken, triangles: renumbered };
}
