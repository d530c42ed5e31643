import type { GeometryStreamProps } from "#common/element/GeometryStreamProps.ts";
import { divideGeometry } from "#native/geometry/geometryStream.ts";
import type { DividedSurface } from "#native/tiles/shapes/divideSurface.ts";
import { measureArea, type Surface } from "#native/tiles/shapes/Surface.ts";
import {
  beginStages,
  countPieces,
  draftMesh,
  endStage,
  isLargeSurface,
  type MeshLevel,
  type MeshStage,
  piecesPerBlock,
  type StageResult,
  type StageShare,
  simplifyPieces,
  takePiece,
} from "./MeshStage.ts";
import { measureBreadth } from "./meshBodies.ts";
import { packSurface } from "./packedSurfaces.ts";
import { readSurface } from "./readSurface.ts";

/** Meshes with more bytes in their stream are kept with their levels of detail. */
const minMeshSize = 150_000;
/** More than there are threads, so that none waits long for the last one. */
const spansPerStep = 16;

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
  /** What makes the next level; absent when all are made. */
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
  return { ...read, meshes: meshes.map((mesh, part) => addLevel(mesh, beginStages(surfaces[part]))) };
}

function addLevel(mesh: MeshDescription, { level, next }: StageResult): MeshDescription {
  return { ...mesh, levels: level ? [...mesh.levels, level] : mesh.levels, stage: next };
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

/** What is to be done next: all levels are made before the first one is stored, as tiles wait for them. */
interface Step {
  readonly part: number;
  /** Set for a step that makes a level. */
  readonly stage?: MeshStage;
  /** The index of the level that is made or stored. */
  readonly level: number;
  /** Has the pieces that threads can share. */
  readonly surface: DividedSurface;
}

function findStep({ meshes }: StreamWork): Step | undefined {
  for (const [part, { stage, levels }] of meshes.entries())
    if (stage) return { part, stage, level: levels.length, surface: stage.surface };
  for (const [part, { levels }] of meshes.entries())
    for (const [level, { surface }] of levels.entries()) if (surface) return { part, level, surface };
  return undefined;
}

/** Whether all levels of detail are made that aren't coarser than a tolerance, in metres. Some may still have to be stored. */
export function hasLevels({ meshes }: StreamWork, tolerance = Infinity): boolean {
  return meshes.every(({ stage }) => !stage || stage.tolerance > tolerance);
}

/** From which piece up to but not including which other one a thread does the work of a step. */
export type PieceSpan = readonly [first: number, end: number];

/** Spans for `workOnStream` that take all threads about as long; none where one thread should do all of the next step. */
export function shareStream(work: StreamWork): PieceSpan[] {
  const step = findStep(work);
  if (!step || !isLargeSurface(step.surface)) return [];
  const count = countPieces(step.surface);
  const size = piecesPerBlock * Math.ceil(count / piecesPerBlock / spansPerStep);
  return Array.from({ length: Math.ceil(count / size) }, (_, i) => [i * size, Math.min((i + 1) * size, count)]);
}

/** Does some of the next step. */
export function workOnStream(work: StreamWork, [first, end]: PieceSpan, keep: KeepPieces): StageShare {
  const step = findStep(work);
  if (!step) throw new Error("All meshes are done");
  const { part, stage, level, surface } = step;
  if (stage) return isLargeSurface(surface) ? simplifyPieces(stage, first, end) : noShare;
  const pieces = new Map<number, Uint8Array>();
  const numbers = new Uint32Array(surface.points.length / 3);
  for (let i = first; i < end; i++) {
    const piece = takePiece(surface, i, numbers);
    pieces.set(toPieceKey(level, i), packSurface(piece, piece.seams));
  }
  keep(part, pieces);
  return noShare;
}

/** Of a step that needs nothing of what threads have done. */
const noShare: StageShare = { triangles: new Uint32Array(), deviation: 0 };

/** The stream after a step whose shares are done. */
export function endStreamStep(work: StreamWork, shares: readonly StageShare[]): StreamWork {
  const step = findStep(work);
  if (!step) return work;
  const { part, stage, level } = step;
  const mesh = work.meshes[part];
  const after = stage ? addLevel(mesh, endStage(stage, shares)) : releasePieces(mesh, level);
  return { ...work, meshes: work.meshes.with(part, after) };
}

function releasePieces(mesh: MeshDescription, level: number): MeshDescription {
  const { surface: _stored, ...kept } = mesh.levels[level];
  return { ...mesh, levels: mesh.levels.with(level, kept) };
}

/** Does all steps that are left; with `stopsAtLarge` only those before the next one that threads should share. */
export function continueStream(work: StreamWork, keep: KeepPieces, stopsAtLarge = false): StreamWork {
  for (let step = findStep(work); step; step = findStep(work)) {
    if (stopsAtLarge && isLargeSurface(step.surface)) break;
    work = endStreamStep(work, [workOnStream(work, [0, countPieces(step.surface)], keep)]);
  }
  return work;
}

/** The number by which a draft is kept. */
export const draftKey = 0;

/** The number by which a piece is kept. That of the whole mesh has level 0. */
export function toPieceKey(level: number, piece: number): number {
  return -1 - piece - level * 2 ** 24;
}
