import type { GeometryStreamProps } from "#common/element/GeometryStreamProps.ts";
import type { IndexedPolyface } from "#geometry/mesh/IndexedPolyface.ts";
import { createTriangleMesh } from "#native/tiles/shapes/changeShape.ts";
import { createSurfaceShape } from "#native/tiles/shapes/createSurfaceShape.ts";
import { identityMatrix, type Shape } from "#native/tiles/shapes/Shape.ts";
import { type Surface, simplifySurface } from "#native/tiles/shapes/Surface.ts";
import { takeNearTriangles } from "#native/tiles/shapes/takeNearTriangles.ts";
import type { Body, Look } from "./Body.ts";
import { type MeshLevel, type StageShare, takePiece } from "./MeshStage.ts";
import { joinSurfaces, type PackedSurface, packSurface, unpackSurface } from "./packedSurfaces.ts";
import {
  beginStream,
  continueStream,
  draftKey,
  draftStream,
  endStreamStep,
  isRead,
  type KeepPieces,
  type MeshDescription,
  type PieceSpan,
  readStream,
  type StreamWork,
  shareStream,
  shareSurfaces,
  toPieceKey,
  workOnStream,
} from "./StreamWork.ts";
import { keepByTolerance } from "./simpleBodies.ts";

/** The part of a stream that isn't a large mesh. */
const restPart = -1;
/** Like `restPart`, where the store has only drafts of the meshes. */
const draftPart = -3;
/** With more pieces, a coarser level is shown: the thread might lack the memory, and the tile would be too large to be sent. */
const maxNearPieces = 96;
const maxWholePieces = 64;
/** This many pieces become one shape: more would have too many vertices for one table. */
const piecesPerShape = 50;
/** Facets that are smaller than this many times the tolerance look smooth, and their edges would cover them. */
const minGrain = 12;
/** Facets of smooth meshes share their normals up to this angle, in degrees. */
const smoothAngle = 40;

/** Where meshes are kept. All of it can be made again. */
export interface MeshStore {
  /** @param version of the stream that has the mesh */
  readMesh(owner: string, version: number, part: number, level: number): Uint8Array | undefined;
  writeMeshes(owner: string, version: number, part: number, levels: ReadonlyMap<number, Uint8Array>): void;
}

/** The stream of an element or part that has large meshes. */
export interface LargeStream {
  readonly owner: string;
  readonly version: number;
  readonly store: MeshStore;
  /** The bytes of the stream; called when the store doesn't have all that is wanted. */
  readBytes(): Uint8Array;
  /**
   * Called when a level of detail is wanted that isn't made yet. The mesh isn't shown then, or not as it should be.
   * @param tolerance see `hasLevels`
   */
  onMissing?(tolerance: number): void;
}

/** One large mesh of a stream. Tiles get those pieces of a level of detail that they meet. */
export class LargeMesh {
  private readonly stream: LargeStream;
  private readonly part: number;
  private readonly description: MeshDescription;
  /** What the store couldn't keep. */
  private lost: ReadonlyMap<number, Uint8Array> | undefined;
  /** For `takePiece`. */
  private numbers = new Uint32Array();

  constructor(stream: LargeStream, part: number, description: MeshDescription) {
    this.stream = stream;
    this.part = part;
    this.description = description;
  }

  createBody(look: Look): Body {
    const { breadth, isClosed, levels, stage } = this.description;
    const box = [0, 1, 2, 3, 4, 5].map((side) => {
      const ends = levels[0].boxes.map((piece) => piece[side]);
      return side % 2 === 0 ? Math.min(...ends) : Math.max(...ends);
    });
    const finestWhole = levels.findIndex((level, i) => i === levels.length - 1 || level.boxes.length <= maxWholePieces);
    const getCoarse = keepByTolerance((tolerance) => this.createShape(this.readCoarse(tolerance), tolerance));
    const getWhole = keepLast((level: number) => this.createShape(this.readAll(level), levels[level].tolerance));
    const getShape = (tolerance: number): Shape => {
      if (stage) {
        this.stream.onMissing?.(Infinity);
        return this.createShape(this.readPiece(0, 0), tolerance);
      }
      const level = this.findLevel(tolerance);
      return level < 0 ? getCoarse(tolerance) : getWhole(Math.max(level, finestWhole));
    };
    return {
      look,
      matrix: identityMatrix,
      breadth,
      isCurved: false,
      isClosed,
      getFullShape: () => getShape(0),
      getShape,
      pieceBoxes: levels[0].boxes,
      getNearShapes: (tolerance, isNear, range) => {
        const coarsest = Math.SQRT2 * tolerance;
        // One of the levels that are still to be made is fine enough.
        if (stage && stage.tolerance <= coarsest) {
          this.stream.onMissing?.(coarsest);
          return [];
        }
        const level = this.findLevel(tolerance);
        if (level < 0) return isNear(box) ? [getCoarse(tolerance)] : [];
        return this.createNearShapes(level, tolerance, isNear, range);
      },
    };
  }

  /** The coarsest level that is fine enough; -1 if the last level is too fine: simplify it further. */
  private findLevel(tolerance: number): number {
    const { levels, stage } = this.description;
    const level = levels.findLastIndex((found) => found.tolerance <= Math.SQRT2 * tolerance);
    const isLast = level === levels.length - 1 && !stage;
    return isLast && tolerance > Math.SQRT2 * levels[level].tolerance ? -1 : level;
  }

  private *createNearShapes(
    level: number,
    tolerance: number,
    isNear: (box: readonly number[]) => boolean,
    range: Float64Array | undefined,
  ): Generator<Shape> {
    const { levels, stage } = this.description;
    const findNear = ({ boxes }: MeshLevel) => [...boxes.keys()].filter((piece) => isNear(boxes[piece]));
    let near = findNear(levels[level]);
    while (near.length > maxNearPieces && level + 1 < levels.length) near = findNear(levels[++level]);
    if (near.length > maxNearPieces && stage) {
      this.stream.onMissing?.(Infinity);
      return;
    }
    for (let i = 0; i < near.length; i += piecesPerShape) {
      const pieces = near.slice(i, i + piecesPerShape).map((piece) => this.readPiece(level, piece));
      const surface = joinSurfaces(pieces, pieces.length === levels[level].boxes.length);
      yield this.createShape(range ? takeNearTriangles(surface, range) : surface, tolerance);
    }
  }

  /** The facets whose boxes are near. */
  readNearFacets(isNear: (box: readonly number[]) => boolean): IndexedPolyface {
    const { boxes } = this.description.levels[0];
    const near = [...boxes.keys()].filter((piece) => isNear(boxes[piece]));
    const { points, triangles, shownEdges } = joinSurfaces(near.map((piece) => this.readPiece(0, piece)));
    const box = new Array<number>(6);
    const isFacetNear = (first: number) => {
      for (let axis = 0; axis < 3; axis++) {
        const a = points[3 * triangles[first] + axis];
        const b = points[3 * triangles[first + 1] + axis];
        const c = points[3 * triangles[first + 2] + axis];
        box[2 * axis] = Math.min(a, b, c);
        box[2 * axis + 1] = Math.max(a, b, c);
      }
      return isNear(box);
    };
    const corners: number[] = [];
    const edges: number[] = [];
    for (let i = 0; i < triangles.length; i += 3) {
      if (!isFacetNear(i)) continue;
      corners.push(triangles[i], triangles[i + 1], triangles[i + 2]);
      for (let corner = i; corner < i + 3; corner++) edges.push(shownEdges?.[corner] ?? 1);
    }
    return createTriangleMesh(points, Int32Array.from(corners), Uint8Array.from(edges));
  }

  private createShape(surface: Surface, tolerance: number): Shape {
    const { isSmooth, grain, hasNet } = this.description;
    if (surface.deviation !== undefined) return createSurfaceShape(surface, smoothAngle, { hasNet });
    const isPlain = grain < minGrain * tolerance;
    if (!isPlain) return createSurfaceShape(surface, isSmooth ? smoothAngle : 0, { hasNet });
    return {
      ...createSurfaceShape(surface, smoothAngle, {
        hasCreasesOnly: true,
        hasNet,
        thinHeight: surface.isClosed ? 0 : tolerance,
      }),
      isPlain,
    };
  }

  private readAll(level: number): Surface {
    return joinSurfaces(
      this.description.levels[level].boxes.map((_, piece) => this.readPiece(level, piece)),
      true,
    );
  }

  private readCoarse(tolerance: number): Surface {
    const key = toCoarseKey(tolerance);
    const kept = this.read(key);
    if (kept) return unpackSurface(kept);
    const { draftTolerance = Infinity } = this.description;
    const draft = Math.SQRT2 * tolerance >= draftTolerance && this.read(draftKey);
    if (draft) return unpackSurface(draft);
    const surface = simplifySurface(this.readAll(this.description.levels.length - 1), tolerance);
    const { store, owner, version } = this.stream;
    store.writeMeshes(owner, version, this.part, new Map([[key, packSurface(surface)]]));
    return surface;
  }

  private readPiece(level: number, piece: number): PackedSurface {
    const { surface } = this.description.levels[level];
    if (surface) {
      const pointCount = surface.points.length / 3;
      if (this.numbers.length < pointCount) this.numbers = new Uint32Array(pointCount);
      return takePiece(surface, piece, this.numbers);
    }
    const key = toPieceKey(level, piece);
    const kept = this.lost?.get(key) ?? this.read(key);
    if (kept) return unpackSurface(kept);
    const made = this.makeAnew();
    const found = made.get(key);
    if (!found) throw new Error("The mesh has changed while it was read");
    // There may be no room for it.
    if (!this.read(key)) this.lost = made;
    return unpackSurface(found);
  }

  private read(key: number): Uint8Array | undefined {
    const { store, owner, version } = this.stream;
    return store.readMesh(owner, version, this.part, key);
  }

  private makeAnew(): ReadonlyMap<number, Uint8Array> {
    const work = openStream(this.stream);
    const made: (readonly [number, Uint8Array])[] = [];
    const keep = keepIn(this.stream);
    if (work)
      continueStream(work, (part, pieces) => {
        keep(part, pieces);
        if (part === this.part) made.push(...pieces);
      });
    return new Map(made);
  }
}

/** Keeps the last result: tiles that are made one after the other want the same. */
function keepLast<T>(create: (level: number) => T): (level: number) => T {
  let last: { readonly level: number; readonly value: T } | undefined;
  return (level) => {
    if (last?.level !== level) last = { level, value: create(level) };
    return last.value;
  };
}

/** What a stream consists of: entries, some of which are `{ largeMesh: index }`, and those meshes. */
export interface DividedStream {
  readonly stream: GeometryStreamProps;
  readonly largeMeshes: readonly LargeMesh[];
}

/** Reads a stream with large meshes, or what is kept of it; `undefined` for one that has none. */
export function readLargeStream(source: LargeStream): DividedStream | undefined {
  const divided = readRest(source) ?? divideStream(source);
  return divided && openMeshes(source, divided);
}

/** Reads a stream of which the store has drafts; `undefined` for others. */
export function readDrafts(source: LargeStream): DividedStream | undefined {
  const drafted = readRest(source, draftPart);
  return drafted && openMeshes(source, drafted);
}

/** Opens a stream of whose meshes only some levels of detail are made. */
export function openMeshes(source: LargeStream, { stream, meshes }: StreamWork): DividedStream {
  return { stream, largeMeshes: meshes.map((description, part) => new LargeMesh(source, part, description)) };
}

/** Whether the store has the meshes of a stream. */
export function isPrepared({ store, owner, version }: LargeStream): boolean {
  return store.readMesh(owner, version, restPart, 0) !== undefined;
}

function readRest({ store, owner, version }: LargeStream, part = restPart): StreamWork | undefined {
  const kept = store.readMesh(owner, version, part, 0);
  return kept && JSON.parse(Buffer.from(kept).toString());
}

function openStream(source: LargeStream): StreamWork | undefined {
  const read = readStream(source.readBytes(), source.version);
  return read && beginStream(read);
}

function divideStream(source: LargeStream): StreamWork | undefined {
  const work = openStream(source);
  return work && storeRest(source, continueStream(work, keepIn(source)));
}

/** What is left to do for a stream, and how threads can share the next step of it; no spans where one thread does it. */
export interface SharedWork {
  readonly work: StreamWork;
  readonly spans: readonly PieceSpan[];
  /** Whether there are drafts of the meshes, so that tiles from afar needn't wait for the rest. */
  readonly isDrafted?: boolean;
}

/**
 * Stores the large meshes of a stream. Returns what is left to do where several threads should share it: each takes a span with
 * `prepareSpan`, and one goes on here with all that they return.
 */
export function prepareLargeStream(
  source: LargeStream,
  begun?: StreamWork,
  shares?: readonly StageShare[],
): SharedWork | undefined {
  if (!begun && isPrepared(source)) return undefined;
  const work = begun && isRead(begun) ? beginStream(begun) : (begun ?? openStream(source));
  const next = work && shares ? endStreamStep(work, shares) : work;
  if (!next) return undefined;
  const left = continueStream(next, keepIn(source), true);
  const spans = shareStream(left);
  if (spans.length > 0) return { work: left, spans };
  storeRest(source, left);
  return undefined;
}

/**
 * Stores drafts of the large meshes of a stream, unless the store has all of them.
 * @param tolerance in metres, that of a tile which shows them from afar
 * @param onDrafted called when they are there. The rest is begun then; otherwise nothing else is done.
 * @returns what is left to do: before such a tile where drafts aren't enough, else after it
 */
export function prepareDrafts(source: LargeStream, tolerance: number, onDrafted?: () => void): SharedWork | undefined {
  const read = isPrepared(source) ? undefined : readStream(source.readBytes(), source.version);
  if (!read) return undefined;
  const drafted = draftStream(read, tolerance, keepIn(source));
  if (drafted) {
    storeRest(source, drafted, draftPart);
    if (!onDrafted) return { work: shareSurfaces(read), spans: [], isDrafted: true };
    onDrafted();
  }
  const work = beginStream(read);
  return { work, spans: shareStream(work), isDrafted: drafted !== undefined };
}

export function prepareSpan(source: LargeStream, work: StreamWork, span: PieceSpan): StageShare {
  return workOnStream(work, span, keepIn(source));
}

function keepIn({ owner, version, store }: LargeStream): KeepPieces {
  return (part, pieces) => store.writeMeshes(owner, version, part, pieces);
}

/** Stores what a stream has in addition to the pieces of the meshes, last: where it is, all is. */
function storeRest({ owner, version, store }: LargeStream, done: StreamWork, part = restPart): StreamWork {
  store.writeMeshes(owner, version, part, new Map([[0, Buffer.from(JSON.stringify(done))]]));
  return done;
}

/** The number by which a level that was made of the last one is kept: two steps in a power of two, as `keepByTolerance` has them. */
function toCoarseKey(tolerance: number): number {
  return 1000 + Math.round(2 * Math.log2(tolerance));
}
