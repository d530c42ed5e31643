import type { GeometryStreamProps } from "#common/element/GeometryStreamProps.ts";
import { parseStoredJson } from "#native/schema/storedJson.ts";
import { createSurfaceShape } from "#native/tiles/shapes/createSurfaceShape.ts";
import { divideSurface, type SurfacePiece } from "#native/tiles/shapes/divideSurface.ts";
import { identityMatrix, type Shape } from "#native/tiles/shapes/Shape.ts";
import { measureSize, type Surface, simplifySurface } from "#native/tiles/shapes/Surface.ts";
import type { Body, BodyPiece, Look } from "./Body.ts";
import { measureBreadth } from "./meshBodies.ts";
import { joinSurfaces, packSurface, unpackSurface } from "./packedSurfaces.ts";
import { readSurface } from "./readSurface.ts";
import { keepByTolerance } from "./simpleBodies.ts";
import { type MeshLists, takeLargeMeshes } from "./takeLargeMeshes.ts";

/** Meshes with more bytes in their stream are kept with their levels of detail. */
const minMeshSize = 150_000;
/** The part of a stream that isn't a large mesh. */
const restPart = -1;
/** The level of the first piece of a whole mesh; the others have lower ones. */
const firstPiece = -1000;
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
  /** The tolerance of the level that all coarser ones are made of: it has much fewer triangles than the mesh. */
  readonly baseTolerance: number;
  /** The boxes of the pieces, as `BodyPiece` has them. */
  readonly boxes: readonly (readonly number[])[];
}

interface StoredRest {
  readonly stream: GeometryStreamProps;
  readonly meshes: readonly MeshDescription[];
}

/**
 * One large mesh of a stream. Close views get those of its pieces that they meet, others a level of detail, which is made
 * once, whichever thread needs it first.
 */
export class LargeMesh {
  private readonly stream: LargeStream;
  private readonly part: number;
  private readonly description: MeshDescription;
  /** What the store has lost or couldn't keep. */
  private pieces: readonly SurfacePiece[] | undefined;

  constructor(stream: LargeStream, part: number, description: MeshDescription) {
    this.stream = stream;
    this.part = part;
    this.description = description;
  }

  createBody(look: Look): Body {
    const { breadth, boxes, baseTolerance, isSmooth } = this.description;
    const wholeAngle = isSmooth ? smoothAngle : 0;
    const isWhole = (tolerance: number) => tolerance < 0.9 * baseTolerance;
    const getLevel = keepByTolerance((tolerance): Shape => {
      const surface = this.readLevel(tolerance);
      return createSurfaceShape(surface, surface.deviation === undefined ? wholeAngle : smoothAngle);
    });
    let pieces: readonly BodyPiece[] | undefined;
    return {
      look,
      matrix: identityMatrix,
      breadth,
      isCurved: false,
      getFullShape: () => createSurfaceShape(this.readWhole(), wholeAngle),
      getShape: (tolerance) =>
        isWhole(tolerance) ? createSurfaceShape(this.readWhole(), wholeAngle) : getLevel(tolerance),
      getPieces: (tolerance) => {
        if (!isWhole(tolerance)) return undefined;
        pieces ??= boxes.map((box, index) => ({
          box,
          getShape: () => createSurfaceShape(this.readPiece(index), wholeAngle),
        }));
        return pieces;
      },
    };
  }

  private readWhole(): Surface {
    return joinSurfaces(this.description.boxes.map((_, index) => this.readPiece(index)));
  }

  private readPiece(index: number): Surface {
    const kept = this.pieces ? undefined : this.read(firstPiece - index);
    if (kept) return kept;
    this.pieces ??= this.readPieces();
    if (!this.pieces[index]) throw new Error("The mesh has changed while it was read");
    return this.pieces[index].surface;
  }

  private readPieces(): readonly SurfacePiece[] {
    const text = this.stream.readText();
    const mesh = text && takeLargeMeshes(text, minMeshSize).meshes[this.part];
    const surface = mesh && readSurface(mesh.points, mesh.pointIndex);
    return surface ? divideSurface(surface) : [];
  }

  private readLevel(tolerance: number): Surface {
    const level = toLevel(tolerance);
    const kept = this.read(level);
    if (kept) return kept;
    const { baseTolerance } = this.description;
    const base = tolerance >= 1.9 * baseTolerance ? this.readLevel(baseTolerance) : this.readWhole();
    const surface = simplifySurface(base, tolerance);
    this.write(new Map([[level, packSurface(surface)]]));
    return surface;
  }

  private read(level: number): Surface | undefined {
    const { store, owner, version } = this.stream;
    const bytes = store?.readMesh(owner, version, this.part, level);
    return bytes && unpackSurface(bytes);
  }

  private write(levels: ReadonlyMap<number, Uint8Array>): void {
    const { store, owner, version } = this.stream;
    store?.writeMeshes(owner, version, this.part, levels);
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
  const descriptions = meshes.map((mesh, part) => {
    const [description, levels] = prepareMesh(mesh);
    store?.writeMeshes(owner, version, part, levels);
    return description;
  });
  const stored: StoredRest = { stream, meshes: descriptions };
  store?.writeMeshes(owner, version, restPart, new Map([[0, Buffer.from(JSON.stringify(stored))]]));
  return stored;
}

function prepareMesh({ points, pointIndex, hasNormals }: MeshLists): [MeshDescription, Map<number, Uint8Array>] {
  const surface = readSurface(points, pointIndex);
  if (!surface) throw new Error("A mesh has indices that lead nowhere");
  const pieces = divideSurface(surface);
  const baseTolerance = 2 ** Math.round(Math.log2(measureSize(surface.points) / 2000));
  const levels = new Map(pieces.map((piece, index) => [firstPiece - index, packSurface(piece.surface)]));
  levels.set(toLevel(baseTolerance), packSurface(simplifySurface(surface, baseTolerance)));
  const description = {
    breadth: measureBreadth(surface.points),
    isSmooth: hasNormals,
    baseTolerance,
    boxes: pieces.map(({ box }) => box),
  };
  return [description, levels];
}

/** As `keepByTolerance` has them: two steps in a power of two. */
function toLevel(tolerance: number): number {
  return Math.round(2 * Math.log2(tolerance));
}
