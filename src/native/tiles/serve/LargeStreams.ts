import { crc32 } from "node:zlib";
import { CorvaneError } from "#core/errors/CorvaneError.ts";
import { VarnixStatus } from "#core/errors/VarnixStatus.ts";
import type { Id64String } from "#core/ids/Id64.ts";
import type { TextFonts } from "#native/fonts/ModelFonts.ts";
import type { BoxFilter } from "#native/geometry/SnapView.ts";
import type { UnsavedStream } from "#native/geometry/unsavedElements.ts";
import { listPrimitives, readPrimitives } from "#native/geometry/walkElement.ts";
import { type StreamPiece, walkPieces } from "#native/geometry/walkGeometry.ts";
import { idFromInteger } from "#native/sqlite/ids.ts";
import type { SqliteConnection } from "#native/sqlite/SqliteConnection.ts";
import type { StreamContent } from "#native/tiles/bodies/Body.ts";
import {
  type DividedStream,
  isPrepared,
  type LargeStream,
  type MeshStore,
  openMeshes,
  prepareDrafts,
  prepareLargeStream,
  prepareSpan,
  readDrafts,
  readLargeStream,
  type SharedWork,
} from "#native/tiles/bodies/LargeMesh.ts";
import { MeshMemory } from "#native/tiles/bodies/MeshMemory.ts";
import type { StageShare } from "#native/tiles/bodies/MeshStage.ts";
import { readGeometry } from "#native/tiles/bodies/readGeometry.ts";
import type { PieceSpan, StreamWork } from "#native/tiles/bodies/StreamWork.ts";

/** Streams with more bytes are read by `LargeStreams`. */
export const largeStreamSize = 200_000;
/** Streams with more bytes aren't shown: to read them takes up to four times as much memory. */
const longestStream = 512 * 2 ** 20;
/** How many are kept in memory. Their meshes are on the disk. */
const maxKept = 32;

/** The store keeps the version of an element's stream as a part with this number. */
const versionPart = -2;

/** The large geometry streams of a file, as the saved state of their elements has them. */
export class LargeStreams {
  /** Keeps what is made of large meshes. */
  store: MeshStore = new MeshMemory();
  /** Whether drafts of large meshes do: where there is nothing else yet, or everywhere. */
  takesDrafts: "never" | "missing" | "always" = "never";
  /**
   * Set when something of `begun` was wanted that isn't there yet: what shows it has to be made again when `hasLevels` says yes
   * for this tolerance.
   */
  missingTolerance: number | undefined;
  private _begun: ReadonlyMap<Id64String, StreamWork> | undefined;
  private readonly unsaved = new MeshMemory();
  private readonly connection: SqliteConnection;
  private readonly fonts: TextFonts;
  /** When elements were changed last, and which versions of their streams they have since. */
  private readonly versions = new Map<bigint, { readonly changed: number; readonly version: number }>();
  /** The streams that were used last, keyed by element. */
  private readonly kept = new Map<bigint, { readonly version: number; readonly content: StreamContent }>();

  /** The stream whose version was asked for last: often it is read next. */
  private lastRead: { readonly id: bigint; readonly bytes: WeakRef<Uint8Array> } | undefined;

  constructor(connection: SqliteConnection, fonts: TextFonts) {
    this.connection = connection;
    this.fonts = fonts;
  }

  /** Streams whose large meshes are still being prepared. */
  set begun(begun: ReadonlyMap<Id64String, StreamWork> | undefined) {
    this._begun = begun;
    this.missingTolerance = undefined;
  }

  /**
   * Reads the stream of an element or a part.
   * @param readOther reads streams that have no large meshes
   */
  read(id: bigint, readOther: (bytes: Uint8Array) => StreamContent): StreamContent {
    const version = this.readVersion(id);
    const source = this.findSource(id, version);
    const begun = this.openBegun(id, source);
    if (begun) return readGeometry(begun.stream, this.fonts, begun.largeMeshes);
    const drafted =
      this.takesDrafts === "always" || (this.takesDrafts === "missing" && !isPrepared(source))
        ? readDrafts(source)
        : undefined;
    if (drafted) return readGeometry(drafted.stream, this.fonts, drafted.largeMeshes);
    return this.keep(id, version, () => this.readSource(source, readOther));
  }

  /** `undefined` for a stream that isn't in `begun`, or has changed since. */
  private openBegun(id: bigint, source: LargeStream): DividedStream | undefined {
    const begun = this._begun?.get(idFromInteger(id));
    if (begun?.version !== source.version) return undefined;
    const onMissing = (tolerance: number) => {
      this.missingTolerance = Math.max(this.missingTolerance ?? 0, tolerance);
    };
    return openMeshes({ ...source, onMissing }, begun);
  }

  /**
   * Like `read`, for a stream that may not be saved yet. What was made of the same bytes before is used again; else it is kept
   * in memory alone.
   */
  readGiven(id: bigint, bytes: Uint8Array, readOther: (bytes: Uint8Array) => StreamContent): StreamContent {
    const version = computeVersion(bytes);
    return this.keep(id, version, () => this.readSource(this.findGivenSource(id, version, bytes), readOther));
  }

  private findGivenSource(id: bigint, version: number, bytes: Uint8Array): LargeStream {
    const source = this.findSource(id, version);
    return isPrepared(source) ? source : { ...source, store: this.unsaved, readBytes: () => bytes };
  }

  private keep(id: bigint, version: number, read: () => StreamContent): StreamContent {
    const known = this.kept.get(id);
    this.kept.delete(id);
    const content = known?.version === version ? known.content : read();
    this.kept.set(id, { version, content });
    if (this.kept.size > maxKept) for (const oldest of this.kept.keys().take(1)) this.kept.delete(oldest);
    return content;
  }

  /** Fonts have changed: texts beside meshes look different. */
  clear(): void {
    this.kept.clear();
  }

  /** See `prepareLargeStream`. What can't be read is named when a tile wants it. */
  prepare(id: bigint, begun?: StreamWork, shares?: readonly StageShare[]): SharedWork | undefined {
    try {
      return prepareLargeStream(this.findSource(id, begun?.version ?? this.readVersion(id)), begun, shares);
    } catch {
      return undefined;
    }
  }

  /** See `prepareDrafts`. */
  prepareDrafts(id: bigint, tolerance: number, onDrafted?: () => void): SharedWork | undefined {
    try {
      return prepareDrafts(this.findSource(id, this.readVersion(id)), tolerance, onDrafted);
    } catch {
      return undefined;
    }
  }

  prepareSpan(id: bigint, work: StreamWork, span: PieceSpan): StageShare {
    return prepareSpan(this.findSource(id, work.version), work, span);
  }

  /**
   * The pieces of geometry of a stream; of its large meshes only the facets whose boxes are near.
   * @param unsaved the stream, if it isn't saved yet
   */
  *readNear(id: bigint, isNear: BoxFilter, unsaved?: UnsavedStream): Generator<StreamPiece> {
    const source = unsaved ? this.findLargeGiven(id, unsaved) : this.findLarge(id);
    const divided = source && (this.openBegun(id, source) ?? readLargeStream(source));
    if (!divided) {
      yield* unsaved ? listPrimitives(unsaved.bytes) : readPrimitives(this.connection, id);
      return;
    }
    yield* walkPieces({ geom: divided.stream });
    for (const mesh of divided.largeMeshes) yield { type: "geometryQuery", geometry: mesh.readNearFacets(isNear) };
  }

  private findLarge(id: bigint): LargeStream | undefined {
    const isLarge = this.connection.readRow(
      `SELECT 1 FROM fundo_Geometry WHERE Id=? AND length(Stream)>${largeStreamSize}`,
      id,
    );
    return isLarge && this.findSource(id, this.readVersion(id));
  }

  private findLargeGiven(id: bigint, { changed, bytes }: UnsavedStream): LargeStream | undefined {
    if (bytes.length <= largeStreamSize) return undefined;
    const known = this.versions.get(id);
    const version = known?.changed === changed ? known.version : computeVersion(bytes);
    this.versions.set(id, { changed, version });
    return this.findGivenSource(id, version, bytes);
  }

  /** Changes with the bytes of a stream, not when its element is moved or renamed. */
  private readVersion(id: bigint): number {
    const changed = Number(this.connection.readRow("SELECT LastMod FROM fundo_Element WHERE Id=?", id)?.[0]);
    const known = this.versions.get(id);
    if (known?.changed === changed) return known.version;
    this.lastRead = undefined;
    const owner = String(id);
    const stored = this.store.readMesh(owner, changed, versionPart, 0);
    let version = Number(stored && Buffer.from(stored).toString());
    if (!stored) {
      version = computeVersion(this.readBytes(id));
      this.store.writeMeshes(owner, changed, versionPart, new Map([[0, Buffer.from(String(version))]]));
    }
    this.versions.set(id, { changed, version });
    return version;
  }

  private findSource(id: bigint, version: number): LargeStream {
    const readBytes = () => {
      const bytes = this.readBytes(id);
      checkLength(bytes.length);
      return bytes;
    };
    return { owner: String(id), version, store: this.store, readBytes };
  }

  private readBytes(id: bigint): Uint8Array {
    const known = this.lastRead?.id === id ? this.lastRead.bytes.deref() : undefined;
    if (known) return known;
    const bytes = this.connection.readRow("SELECT Stream FROM fundo_Geometry WHERE Id=?", id)?.[0] as Uint8Array;
    this.lastRead = { id, bytes: new WeakRef(bytes) };
    return bytes;
  }

  private readSource(source: LargeStream, readOther: (bytes: Uint8Array) => StreamContent): StreamContent {
    try {
      const divided = readLargeStream(source);
      return divided ? readGeometry(divided.stream, this.fonts, divided.largeMeshes) : readOther(source.readBytes());
    } catch (error) {
      return { bodies: [], parts: [], unreadable: [String(error)] };
    }
  }
}

function computeVersion(bytes: Uint8Array): number {
  return crc32(bytes) * 2 ** 20 + (bytes.length % 2 ** 20);
}

function checkLength(length: number): void {
  if (length <= longestStream) return;
  const [size, limit] = [length, longestStream].map((bytes) => (bytes / 2 ** 20).toFixed(1));
  throw new CorvaneError(VarnixStatus.NoGeometry, `The geometry takes ${size} MB; up to ${limit} MB can be shown`);
}
