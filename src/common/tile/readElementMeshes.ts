import { ByteStream } from "#core/bytes/ByteStream.ts";
import { IndexedPolyface } from "#geometry/mesh/IndexedPolyface.ts";
import { CorvaneGeometryFlatBuffer } from "#geometry/serialization/CorvaneGeometryFlatBuffer.ts";

/** A stretch of element mesh data: its type in four capital letters, its length, then the data. */
export interface ElementMeshChunk {
  readonly type: string;
  /** `undefined` for a chunk of length 0. */
  readonly data: Uint8Array | undefined;
}

/**
 * Reads the meshes of an element's geometry: a chunk "LMSH", then one "PLFC" for each mesh. Never throws: meshes that
 * are damaged, and chunks of other types, are left out.
 */
export function readElementMeshes(bytes: Uint8Array): IndexedPolyface[] {
  const meshes: IndexedPolyface[] = [];
  const stream = ByteStream.fromUint8Array(bytes);
  if (nextChunk(stream)?.type !== "LMSH") return meshes;
  while (stream.remainingLength > 0) {
    const chunk = nextChunk(stream);
    const mesh = chunk?.type === "PLFC" && chunk.data ? readMesh(chunk.data) : undefined;
    if (mesh) meshes.push(mesh);
  }
  return meshes;
}

/**
 * Moves behind the next chunk and returns it. `undefined` for bytes that don't begin a chunk, of which it passes four,
 * and at the end of the data, also for a chunk that is cut short.
 */
export function nextChunk(stream: ByteStream): ElementMeshChunk | undefined {
  if (stream.remainingLength < 8) {
    stream.curPos = stream.length;
    return undefined;
  }
  const type = String.fromCharCode(...stream.nextBytes(4));
  if (!/^[A-Z]{4}$/.test(type)) return undefined;
  const length = stream.readUint32();
  if (length > stream.remainingLength) {
    stream.curPos = stream.length;
    return undefined;
  }
  return { type, data: length > 0 ? stream.nextBytes(length) : undefined };
}

function readMesh(data: Uint8Array): IndexedPolyface | undefined {
  try {
    const geometry = CorvaneGeometryFlatBuffer.bytesToGeometry(data, true);
    return geometry instanceof IndexedPolyface ? geometry : undefined;
  } catch {
    return undefined;
  }
}
