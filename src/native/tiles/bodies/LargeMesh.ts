import type { GeometryStreamProps } from "#common/element/GeometryStreamProps.ts";
import { parseStoredJson } from "#native/schema/storedJson.ts";
import { createSurfaceShape } from "#native/tiles/shapes/createSurfaceShape.ts";
import { identityMatrix, type Shape } from "#native/tiles/shapes/Shape.ts";
import { type Surface, simplifySurface } from "#native/tiles/shapes/Surface.ts";
import type { Body, Look } from "./Body.ts";
import { beginStages, countPieces, endStage, type MeshLevel, type MeshStage, workOnPieces } from "./MeshStage.ts";
import { measureBreadth } from "./meshBodies.ts";
import { joinSurfaces, type PackedSurface, packSurface, unpackSurface } from "./packedSurfaces.ts";
import { readSurface } from "./readSurface.ts";
import { keepByTolerance } from "./simpleBodies.ts";
import { type MeshLists, takeLargeMeshes } from "./takeLargeMeshes.ts";

/** Meshes with more bytes in their stream are kept with their levels of detail. */
const minMeshSize = 150_000;
/** The part of a stream that isn't a large mesh. */
const restPart = -1;
/** So many pieces become one shape: more would have too many vertices for one table. */
const piecesPerShape = 50;
/** Facets of smooth meshes share their normals up to this angle, in degrees. */
const smoothAngle = 40;

/** Where meshes are kept. All of it can be made again. */
export interface MeshStore {
  /** @param version of the element that owns the mesh */
  readMesh(owner: string, version: number, part: number, level: number): Uint8Array | undefined;
  writeMeshes(owner: string, version: number, part: number, levels: ReadonlyMap<number, Uint8Array>): void;
}

/** The stream of an element or part that has large meshes. */
export interface LargeStream {
  readonly owner: string;
  readonly version: number;
  /** Absent where nothing is kept. */
  readonly store: MeshStore | undefined;
  /** The text of the stream, if it has one; called when the store doesn't have all that is wanted. */
  readText(): Buffer | undefined;
}

interface MeshDescription {
  readonly breadth: number;
  readonly isSmooth: boolean;
  /** The whole mesh first. Those that are coarser than the last one are made of it when they are needed. */
  readonly levels: readonly MeshLevel[];
}

interface StoredRest {
  readonly stream: GeometryStreamProps;
  readonly meshes: readonly MeshDescription[];
}

/** One large mesh of a stream. Tiles get those pieces of a level of detail that they meet. */
export class LargeMesh {
  private readonly stream: LargeStream;
  private readonly part: number;
  private readonly description: MeshDescription;
  /** What the store has lost or couldn't keep. */
  private lost: ReadonlyMap<number, Uint8Array> | undefined;

  constructor(stream: LargeStream, part: number, description: MeshDescription) {
    this.stream = stream;
    this.part = part;
    this.description = description;
  }

  createBody(look: Look): Body {
    const { breadth, levels } = this.description;
    const getCoarse = keepByTolerance((tolerance) => this.createShape(this.readCoarse(tolerance)));
    const getShape = (tolerance: number): Shape => {
      const level = this.findLevel(tolerance);
      return level < 0 ? getCoarse(tolerance) : this.createShape(this.readAll(level));
    };
    return {
      look,
      matrix: identityMatrix,
      breadth,
      isCurved: false,
      getFullShape: () => getShape(0),
      getShape,
      pieceBoxes: levels[0].boxes,
      getNearShapes: (tolerance, isNear) => {
        const level = this.findLevel(tolerance);
        return level < 0 ? [getCoarse(tolerance)] : this.createNearShapes(level, isNear);
      },
    };
  }

  /** The coarsest level that is fine enough; -1 where a coarser one can be made of the last. */
  private findLevel(tolerance: number): number {
    const { levels } = this.description;
    const level = levels.findLastIndex((found) => found.tolerance <= Math.SQRT2 * tolerance);
    return level === levels.length - 1 && tolerance > Math.SQRT2 * levels[level].tolerance ? -1 : level;
  }

  private *createNearShapes(level: number, isNear: (box: readonly number[]) => boolean): Generator<Shape> {
    const { boxes } = this.description.levels[level];
    const near = [...boxes.keys()].filter((piece) => isNear(boxes[piece]));
    for (let i = 0; i < near.length; i += piecesPerShape)
      yield this.createShape(
        joinSurfaces(near.slice(i, i + piecesPerShape).map((piece) => this.readPiece(level, piece))),
      );
  }

  private createShape(surface: Surface): Shape {
    return createSurfaceShape(surface, surface.deviation !== undefined || this.description.isSmooth ? smoothAngle : 0);
  }

  private readAll(level: number): Surface {
    return joinSurfaces(this.description.levels[level].boxes.map((_, piece) => this.readPiece(level, piece)));
  }

  private readCoarse(tolerance: number): Surface {
    const key = toCoarseKey(tolerance);
    const kept = this.read(key);
    if (kept) return unpackSurface(kept);
    const surface = simplifySurface(this.readAll(this.description.levels.length - 1), tolerance);
    const { store, owner, version } = this.stream;
    store?.writeMeshes(owner, version, this.part, new Map([[key, packSurface(surface)]]));
    return surface;
  }

  private readPiece(level: number, piece: number): PackedSurface {
    const key = toPieceKey(level, piece);
    const kept = this.lost?.get(key) ?? this.read(key);
    if (kept) return unpackSurface(kept);
    this.lost = this.makeAnew();
    const made = this.lost.get(key);
    if (!made) throw new Error("The mesh has changed while it was read");
    return unpackSurface(made);
  }

  private read(key: number): Uint8Array | undefined {
    const { store, owner, version } = this.stream;
    return store?.readMesh(owner, version, this.part, key);
  }

  private makeAnew(): ReadonlyMap<number, Uint8Array> {
    const text = this.stream.readText();
    const mesh = text && takeLargeMeshes(text, minMeshSize).meshes[this.part];
    const made: (readonly [number, Uint8Array])[] = [];
    if (mesh) prepareMesh(mesh, (pieces) => made.push(...pieces));
    return new Map(made);
  }
}

/** What a stream consists of: entries, some of which are `{ largeMesh: index }`, and those meshes. */
export interface DividedStream {
  readonly stream: GeometryStreamProps;
  readonly largeMeshes: readonly LargeMesh[];
}

/** Reads a stream with large meshes, or what is kept of it; `undefined` for one that has none. */
export function readLargeStream(source: LargeStream): DividedStream | undefined {
  const { owner, version, store } = source;
  const kept = store?.readMesh(owner, version, restPart, 0);
  const divided = kept ? (JSON.parse(Buffer.from(kept).toString()) as StoredRest) : divideStream(source);
  if (!divided) return undefined;
  const { stream, meshes } = divided;
  return { stream, largeMeshes: meshes.map((description, part) => new LargeMesh(source, part, description)) };
}

function divideStream({ owner, version, store, readText }: LargeStream): StoredRest | undefined {
  const text = readText();
  const { meshes = [], rest } = text ? takeLargeMeshes(text, minMeshSize) : {};
  if (!rest || meshes.length === 0) return undefined;
  const stream = parseStoredJson<GeometryStreamProps>(rest.toString(), "The geometry of an element");
  const descriptions = meshes.map((mesh, part) =>
    prepareMesh(mesh, (pieces) => store?.writeMeshes(owner, version, part, pieces)),
  );
  const stored: StoredRest = { stream, meshes: descriptions };
  store?.writeMeshes(owner, version, restPart, new Map([[0, Buffer.from(JSON.stringify(stored))]]));
  return stored;
}

/** @param keep called with the bytes of the pieces of each level */
function prepareMesh(
  { points, pointIndex, hasNormals }: MeshLists,
  keep: (pieces: ReadonlyMap<number, Uint8Array>) => void,
): MeshDescription {
  const surface = readSurface(points, pointIndex);
  if (!surface) throw new Error("A mesh has indices that lead nowhere");
  let stage: MeshStage | readonly MeshLevel[] = beginStages(surface);
  while ("surface" in stage) {
    const pieces = new Map<number, Uint8Array>();
    const level = stage.levels.length;
    const share = workOnPieces(stage, 0, countPieces(stage), (piece, bytes) =>
      pieces.set(toPieceKey(level, piece), bytes),
    );
    keep(pieces);
    stage = endStage(stage, [share]);
  }
  return { breadth: measureBreadth(points), isSmooth: hasNormals, levels: stage };
}

/** The numbers by which the store knows the pieces of levels are negative, those of coarser ones that were made of the last level aren't. */
function toPieceKey(level: number, piece: number): number {
  return -1 - piece - level * 2 ** 24;
}

/** As `keepByTolerance` has them: two steps in a power of two. */
function toCoarseKey(tolerance: number): number {
  return 1000 + Math.round(2 * Math.log2(tolerance));
}
