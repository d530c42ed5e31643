import { clusterSurface } from "#native/tiles/shapes/clusterSurface.ts";
import { type DividedSurface, divideSurface, takePieces } from "#native/tiles/shapes/divideSurface.ts";
import {
  appendStrips,
  findFewerTriangles,
  findFinestError,
  measureSize,
  type Surface,
  simplifySurface,
} from "#native/tiles/shapes/Surface.ts";
import { thinOutParts } from "#native/tiles/shapes/thinOutParts.ts";
import type { PackedSurface } from "./packedSurfaces.ts";

/** A level with fewer triangles is small enough to make all coarser ones of it when they are needed. */
const maxLastTriangles = 50_000;
/** Larger surfaces are simplified block by block: all at once, the time grows faster than their size. */
const maxTrianglesAtOnce = 150_000;
/** How many pieces are simplified together. */
export const piecesPerBlock = 4;
/** Levels with more than this share of the triangles of the one before aren't kept. */
const maxShare = 0.8;
/** A surface whose next level has more than this share of its triangles is rough. Its levels are farther apart. */
const maxRoughShare = 0.5;

/** One level of detail of a large mesh, in pieces. */
export interface MeshLevel {
  /** How coarse it is, in metres; 0 for the whole mesh. */
  readonly tolerance: number;
  /** For each piece the low and high x, low and high y, low and high z. */
  readonly boxes: readonly (readonly number[])[];
  /** Has the pieces as long as they aren't stored. */
  readonly surface?: DividedSurface;
}

/**
 * A large mesh while its levels of detail are made, each of the one before. Several threads can share the work of a stage:
 * each takes some of the pieces.
 */
export interface MeshStage {
  /** The level before, which isn't always kept. */
  readonly surface: DividedSurface;
  /** The longest side of the box around the mesh. */
  readonly size: number;
  /** The tolerance of the level that is made. */
  readonly tolerance: number;
  /** Whether the pieces of `surface` were cut elsewhere than those of the stage before. */
  readonly isShifted: boolean;
}

/** What a stage begins with, or ends with: the level that it has made, if that is kept, and the next stage, if there is one. */
export interface StageResult {
  readonly level?: MeshLevel;
  readonly next?: MeshStage;
}

/** What comes of some of a stage's pieces. */
export interface StageShare {
  /** The triangles of the next level, between points of the stage; none where that is made all at once. */
  readonly triangles: Uint32Array;
  readonly deviation: number;
}

export function beginStages(whole: Surface): StageResult {
  const size = measureSize(whole.points);
  const surface = divideSurface(whole);
  const tolerance = findFirstTolerance(surface, size);
  return {
    level: { tolerance: 0, boxes: measurePieces(surface), surface },
    next: { surface, size, tolerance, isShifted: false },
  };
}

/**
 * Returns the tolerance of the first level of detail, in metres: the finest one that has far fewer triangles than the mesh.
 * Smooth ground has finer ones than rough surfaces, such as scans of quarries. A sample of two blocks tells it.
 */
function findFirstTolerance(surface: DividedSurface, size: number): number {
  const pieceCount = surface.starts.length - 1;
  const numbers = new Uint32Array(surface.points.length / 3);
  const blocks = [1 / 4, 3 / 4].map((place) => {
    const first = Math.floor(place * pieceCount);
    return takePieces(surface, first, Math.min(first + piecesPerBlock, pieceCount), numbers);
  });
  const coarsest = 2 ** Math.round(Math.log2(size / 2000));
  let tolerance = coarsest / 8;
  for (; tolerance < coarsest; tolerance *= 2) {
    const error = findFinestError(size / tolerance, tolerance);
    const isSimpler = ({ points, triangles }: Surface) => {
      const fewer = findFewerTriangles(points, triangles, { error, leastIndices: 24, keepsBorder: true });
      return fewer !== undefined && fewer.triangles.length <= maxRoughShare * triangles.length;
    };
    if (blocks.every(isSimpler)) break;
  }
  return tolerance;
}

/** Drafts have at most one triangle for this many of their mesh. */
const draftShare = 32;
/** How many square pixels each triangle of a draft has, about. */
const pixelsPerTriangle = 6;

/** How far drafts may be off, in tolerances: that is a pixel. Ground with steep faces is, however many triangles it gets. */
const maxDraftError = 2;

/** What represents a mesh until its levels are made. */
export interface MeshDraft {
  readonly surface: Surface;
  /** Around what will be the pieces of the whole mesh, about. */
  readonly boxes: readonly (readonly number[])[];
}

/**
 * Makes the draft of a mesh; `undefined` when it would be too coarse.
 * @param area see `measureArea`
 * @param tolerance in metres
 */
export function draftMesh(whole: Surface, area: number, tolerance: number): MeshDraft | undefined {
  const pixels = measureSize(whole.points) / tolerance;
  const count = Math.ceil(Math.min(whole.triangles.length / 3 / draftShare, pixels ** 2 / pixelsPerTriangle));
  const clustered = clusterSurface(whole, area, count, maxDraftError * tolerance);
  if (!clustered) return undefined;
  const draft = clustered.triangles.length > 6 * count ? simplifySurface(clustered, tolerance) : clustered;
  const surface = divideSurface(draft, false, whole.triangles.length);
  const { deviation = 0 } = draft;
  const boxes = measurePieces(surface).map((box) =>
    box.map((value, side) => value + (side % 2 === 0 ? -deviation : deviation)),
  );
  return { surface, boxes };
}

export function countPieces(surface: DividedSurface): number {
  return surface.starts.length - 1;
}

/** Whether the pieces of a surface are simplified one by one, so that threads can share them. */
export function isLargeSurface(surface: DividedSurface): boolean {
  return surface.triangles.length > 3 * maxTrianglesAtOnce;
}

/**
 * Simplifies the pieces from `first` up to but not including `end`, where threads share them.
 * @param first a multiple of `piecesPerBlock`, as is `end` unless it is the last one
 */
export function simplifyPieces({ surface, size, tolerance }: MeshStage, first: number, end: number): StageShare {
  const triangles = new Uint32Array(surface.starts[end] - surface.starts[first]);
  const numbers = new Uint32Array(surface.points.length / 3);
  const allowed = findFinestError(size / tolerance, tolerance);
  // What represents thin parts may be off by more than that already.
  const error = Math.max(allowed - (surface.deviation ?? 0), allowed / 2);
  let length = 0;
  let deviation = 0;
  for (let i = first; i < end; i += piecesPerBlock) {
    const block = takePieces(surface, i, Math.min(i + piecesPerBlock, end), numbers);
    const fewer = findFewerTriangles(block.points, block.triangles, { error, leastIndices: 24, keepsBorder: true });
    const kept = fewer?.triangles ?? block.triangles;
    deviation = Math.max(deviation, fewer?.deviation ?? 0);
    for (let corner = 0; corner < kept.length; corner++) triangles[length++] = block.sources[kept[corner]];
  }
  return { triangles: triangles.slice(0, length), deviation };
}

/** Returns what `unpackSurface` makes of a piece that was kept. See `takePieces`. */
export function takePiece(surface: DividedSurface, index: number, numbers: Uint32Array): PackedSurface {
  const piece = takePieces(surface, index, index + 1, numbers);
  const { sources } = piece;
  const seams: number[] = [];
  for (let i = 0; i < sources.length; i++) if (surface.seams[sources[i]]) seams.push(i, sources[i]);
  return { ...piece, seams: Uint32Array.from(seams) };
}

/** @param shares of all pieces, where threads share them */
export function endStage(
  { surface, size, tolerance, isShifted }: MeshStage,
  shares: readonly StageShare[],
): StageResult {
  const coarser = isLargeSurface(surface)
    ? joinShares(surface, shares, tolerance)
    : simplifySurface(surface, tolerance);
  const isKept = coarser.triangles.length <= maxShare * surface.triangles.length;
  const isLast = coarser.triangles.length <= 3 * maxLastTriangles || tolerance >= size / 32;
  // As this level is off already, the next one could hardly be off by more, and would be as large.
  const isRough = coarser.triangles.length > maxRoughShare * surface.triangles.length;
  const divided = divideSurface(coarser, !isShifted);
  return {
    level: isKept || isLast ? { tolerance, boxes: measurePieces(divided), surface: divided } : undefined,
    next: isLast
      ? undefined
      : { surface: divided, size, tolerance: (isRough ? 4 : 2) * tolerance, isShifted: !isShifted },
  };
}

function joinShares(surface: DividedSurface, shares: readonly StageShare[], tolerance: number): Surface {
  const triangles = new Uint32Array(shares.reduce((sum, share) => sum + share.triangles.length, 0));
  let at = 0;
  for (const share of shares) {
    triangles.set(share.triangles, at);
    at += share.triangles.length;
  }
  const deviation = Math.max(...shares.map((share) => share.deviation)) + (surface.deviation ?? 0);
  const joined = { points: surface.points, triangles, isClosed: surface.isClosed, deviation };
  const thinned = thinOutParts(joined, tolerance);
  if (!thinned) return joined;
  // The others aren't as coarse as what represents thin parts.
  return thinned.rest ? { ...appendStrips(thinned.rest, thinned.strips), deviation } : thinned.strips;
}

/** The low and high x, low and high y, low and high z of each piece. */
function measurePieces({ points, triangles, starts }: DividedSurface): number[][] {
  const boxes: number[][] = [];
  for (let piece = 0; piece + 1 < starts.length; piece++) {
    const box = [1, -1, 1, -1, 1, -1].map((sign) => sign * Number.POSITIVE_INFINITY);
    for (let i = starts[piece]; i < starts[piece + 1]; i++)
      for (let axis = 0; axis < 3; axis++) {
        const value = points[3 * triangles[i] + axis];
        if (value < box[2 * axis]) box[2 * axis] = value;
        if (value > box[2 * axis + 1]) box[2 * axis + 1] = value;
      }
    boxes.push(box);
  }
  return boxes;
}
