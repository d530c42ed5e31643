/*
 * Turns meshes into one array of chunks: an empty "LMSH", which the reader demands even when no
 * mesh follows, then a "PLFC" for each mesh that can be serialized.
 */
import type { IndexedPolyface } from "#geometry/mesh/IndexedPolyface.ts";
import { CorvaneGeometryFlatBuffer } from "#geometry/serialization/CorvaneGeometryFlatBuffer.ts";

/** Writes meshes as `readElementMeshes` reads them. */
export function writeElementMeshes(meshes: Iterable<IndexedPolyface>): Uint8Array {
  const parts = [...writeChunk("LMSH", new Uint8Array())];
  for (const mesh of meshes) {
    const data = CorvaneGeometryFlatBuffer.geometryToBytes(mesh, true);
    if (data) parts.push(...writeChunk("PLFC", data));
  }
  const bytes = new Uint8Array(parts.reduce((length, part) => length + part.length, 0));
  let end = 0;
  for (const part of parts) {
    bytes.set(part, end);
    end += part.length;
  }
  return bytes;
}

function writeChunk(type: string, data: Uint8Array): Uint8Array[] {
  const header = new Uint8Array(8);
  header.set(new TextEncoder().encode(type));
  // Little-endian on every machine, as `ByteStream` reads it. The length counts the data without
  // these 8 bytes.
  new DataView(header.buffer).setUint32(4, data.length, true);
  return [header, data];
}
