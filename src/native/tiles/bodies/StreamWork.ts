import type { GeometryStreamProps } from "#common/element/GeometryStreamProps.ts";
import { divideGeometry } from "#native/geometry/geometryStream.ts";
import { measureArea, type Surface } from "#native/tiles/shapes/Surface.ts";
import {
  beginStages,
  countPieces,
  draftMesh,
  endStage,
  isStageLarge,
  type MeshLevel,
  type MeshStage,
  piecesPerBlock,
  type StageShare,
  workOnPieces,
} from "./MeshStage.ts";
import { measureBreadth } from "./meshBodies.ts";
import { packSurface } from "./packedSurfaces.ts";
import { readSurface } from "./readSurface.ts";

/** Meshes with more bytes in their stream are kept with their levels of detail. */
const minMeshSize = 150_000;
/** More than there are threads, so that none waits long for the last one. */
const spansPerStage = 16;

/** A large mesh with its levels of detail. */
export interface MeshDescription {
  readonly breadth: number;
  readonly isSmooth: boolean;
  readonly isClosed: boolean;
  /** See `Body`. */
  readonly hasNet: boolean;
  /** The side of a square as large as a facet is on average, in metres. */
  readonly grain: number;
  /** The whole mesh first. Those that are coarser than the last one are made of it when they are needed. */
  readonly levels: readonly MeshLevel[];
  /** Absent unless only a draft of the mesh is kept: its tolerance, in metres. The pieces of the level aren't there yet. */
  readonly draftTolerance?: number;
  /** What makes the next level; absent when all are there. */
  readonly stage?: MeshStage;
}

/** A stream whose large meshes are being prepared. Threads can hand it to each other, and share the work of a stage. */
export interface StreamWork {
  /** Changes with the bytes of the stream. */
  readonly version: number;
  /** The entries of the stream, with `{ largeMesh: index }` for each of the meshes. */
  readonly stream: GeometryStreamProps;
  readonly meshes: readonly MeshDescription[];
}

/** Called with the bytes of pieces that were made. */
export type KeepPieces = (part: number, pieces: ReadonlyMap<number, Uint8Array>) => void;

/** A stream whose large meshes were read, and nothing made of them yet. */
export interface ReadStream extends StreamWork {
  /** The surfaces of each mesh. */
  readonly surfaces: readonly Surface[];
  /** What `measureArea` returns for each. */
  readonly areas: readonly number[];
}

/** @returns `undefined` for a stream without large meshes */
export function readStream(bytes: Uint8Array, version: number): ReadStream | undefined {
  const divided = divideGeometry(bytes, minMeshSize);
  if (!divided) return undefined;
  const surfaces = divided.meshes.map(({ points, pointIndex }) => {
    const surface = readSurface(points, pointIndex);
    if (!surface) throw new Error("A mesh has indices that lead nowhere");
    return surface;
  });
  const areas = surfaces.map(({ points, triangles }) => measureArea(points, triangles));
  const meshes = surfaces.map(({ points, triangles, isClosed, shownEdges }, part) => ({
    breadth: measureBreadth(points),
    isSmooth: divided.meshes[part].hasNormals,
    isClosed,
    hasNet: !shownEdges,
    grain: Math.sqrt((1.5 * areas[part]) / triangles.length),
    levels: [],
  }));
  return { version, stream: divided.stream, meshes, surfaces, areas };
}

/** Returns the stream with surfaces that other threads can use, too. */
export function shareSurfaces({ surfaces, ...read }: ReadStream): ReadStream {
  const shared = surfaces.map(({ points, triangles, shownEdges, ...surface }) => ({
    ...surface,
    points: copyTo(new Float64Array(new SharedArrayBuffer(points.byteLength)), points),
    triangles: copyTo(new Uint32Array(new SharedArrayBuffer(triangles.byteLength)), triangles),
    shownEdges: shownEdges && copyTo(new Uint8Array(new SharedArrayBuffer(shownEdges.length)), shownEdges),
  }));
  return { ...read, surfaces: shared };
}

function copyTo<T extends Float64Array | Uint32Array | Uint8Array>(copy: T, values: T): T {
  copy.set(values);
  return copy;
}

export function isRead(work: StreamWork): work is ReadStream {
  return "surfaces" in work;
}

export function beginStream({ surfaces, areas: _areas, meshes, ...read }: ReadStream): StreamWork {
  return { ...read, meshes: meshes.map((mesh, part) => ({ ...mesh, stage: beginStages(surfaces[part]) })) };
}

/**
 * Makes what a tile needs that shows the meshes from afar, in a fraction of the time that all levels take.
 * @param tolerance that of the tile, in metres
 * @returns `undefined` when it takes more than drafts
 */
export function draftStream(
  { surfaces, areas, meshes, ...read }: ReadStream,
  tolerance: number,
  keep: KeepPieces,
): StreamWork | undefined {
  const drafted: MeshDescription[] = [];
  for (const [part, surface] of surfaces.entries()) {
    const draft = draftMesh(surface, areas[part], tolerance);
    if (!draft) return undefined;
    keep(part, new Map([[draftKey, packSurface(draft.surface)]]));
    const levels = [{ tolerance: 0, boxes: draft.boxes }];
    drafted.push({ ...meshes[part], levels, draftTolerance: tolerance });
  }
  return { ...read, meshes: drafted };
}

/** The first mesh that isn't done. */
function findUndone({ meshes }: StreamWork) {
  for (const [part, { stage, levels }] of meshes.entries()) if (stage) return { part, stage, levels };
  return undefined;
}

/** From which piece up to but not including which other one a thread does the work of a stage. */
export type PieceSpan = readonly [first: number, end: number];

/** Spans for `workOnStream` that take all threads about as long; none where one thread should do all of the next stage. */
export function shareStream(work: StreamWork): PieceSpan[] {
  const undone = findUndone(work);
  if (!undone || !isStageLarge(undone.stage)) return [];
  const count = countPieces(undone.stage);
  const size = piecesPerBlock * Math.ceil(count / piecesPerBlock / spansPerStage);
  return Array.from({ length: Math.ceil(count / size) }, (_, i) => [i * size, Math.min((i + 1) * size, count)]);
}

/** Does some of the next stage. */
export function workOnStream(work: StreamWork, [first, end]: PieceSpan, keep: KeepPieces): StageShare {
  const undone = findUndone(work);
  if (!undone) throw new Error("All meshes are done");
  const { part, stage, levels } = undone;
  const pieces = new Map<number, Uint8Array>();
  const share = workOnPieces(stage, first, end, (piece, bytes) => pieces.set(toPieceKey(levels.length, piece), bytes));
  if (pieces.size > 0) keep(part, pieces);
  return share;
}

/** The stream after a stage whose shares are done. */
export function endStreamStage(work: StreamWork, shares: readonly StageShare[]): StreamWork {
  const undone = findUndone(work);
  if (!undone) return work;
  const { part, stage, levels } = undone;
  const { level, next } = endStage(stage, shares);
  const mesh = { ...work.meshes[part], levels: level ? [...levels, level] : levels, stage: next };
  return { ...work, meshes: work.meshes.with(part, mesh) };
}

/** Does all stages that are left; with `stopsAtLarge` only those before the next one that threads should share. */
export function continueStream(work: StreamWork, keep: KeepPieces, stopsAtLarge = false): StreamWork {
  for (let undone = findUndone(work); undone; undone = findUndone(work)) {
    if (stopsAtLarge && isStageLarge(undone.stage)) break;
    work = endStreamStage(work, [workOnStream(work, [0, countPieces(undone.stage)], keep)]);
  }
  return work;
}

/** The number by which a draft is kept. */
export const draftKey = 0;

/** The number by which a piece is kept. That of the whole mesh has level 0. */
export function toPieceKey(level: number, piece: number): number {
  return -1 - piece - level * 2 ** 24;
}
