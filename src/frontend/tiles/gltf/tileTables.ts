/*
 * Decodes the binary columns of a batch table into plain lists, one value per batch.
 * `readBatchTable` offers each property to `readColumn`, which follows a reference into the binary
 * part by offset, component type and vector type; whatever isn't such a reference keeps its JSON
 * value. Numbers are read through a `DataView`, so they are little-endian on any machine and need
 * no alignment.
 */
import { isRecord } from "#core/json/isRecord.ts";

/** Reads numbers of the types that tables of tiles have. */
export const numberReaders = {
  BYTE: { size: 1, read: (view: DataView, at: number) => view.getInt8(at) },
  UNSIGNED_BYTE: { size: 1, read: (view: DataView, at: number) => view.getUint8(at) },
  SHORT: { size: 2, read: (view: DataView, at: number) => view.getInt16(at, true) },
  UNSIGNED_SHORT: { size: 2, read: (view: DataView, at: number) => view.getUint16(at, true) },
  INT: { size: 4, read: (view: DataView, at: number) => view.getInt32(at, true) },
  UNSIGNED_INT: { size: 4, read: (view: DataView, at: number) => view.getUint32(at, true) },
  FLOAT: { size: 4, read: (view: DataView, at: number) => view.getFloat32(at, true) },
  DOUBLE: { size: 8, read: (view: DataView, at: number) => view.getFloat64(at, true) },
} as const;

/**
 * A type that isn't listed has no size here, and its property then stays as it is in the JSON.
 */
const vectorSizes: Readonly<Record<string, number>> = { SCALAR: 1, VEC2: 2, VEC3: 3, VEC4: 4 };

/** Returns a batch table in which each property has a list of values. Numbers may stand in its binary part, `data`. */
export function readBatchTable(
  json: Readonly<Record<string, unknown>>,
  data: Uint8Array,
  numBatches: number,
): Readonly<Record<string, unknown>> {
  // `data` may be a window into a larger buffer, so its own offset has to be passed on.
  const view = new DataView(data.buffer, data.byteOffset, data.length);
  const entries = Object.entries(json).map(([name, value]) => [name, readColumn(value, view, numBatches) ?? value]);
  return Object.fromEntries(entries);
}

function readColumn(property: unknown, view: DataView, numBatches: number): unknown[] | undefined {
  if (!isRecord(property)) return undefined;
  const { byteOffset, componentType, type } = property;
  // The cast to `BYTE` only gives the readers one common signature; the name comes from JSON and
  // may match none.
  const reader = numberReaders[componentType as keyof typeof numberReaders] as typeof numberReaders.BYTE | undefined;
  const numParts = vectorSizes[String(type)];
  if (!reader || !numParts || typeof byteOffset !== "number" || !(byteOffset >= 0)) return undefined;
  const size = reader.size * numParts;
  // Only whole values that are there count: 10 batches of `VEC3` floats at offset 8 of 100 bytes
  // give floor(92 / 12) = 7. An offset past the end gives an empty list.
  const count = Math.max(0, Math.min(numBatches, Math.floor((view.byteLength - byteOffset) / size)));
  return Array.from({ length: count }, (_, i) => {
    const parts = Array.from({ length: numParts }, (_, k) =>
      reader.read(view, byteOffset + i * size + k * reader.size),
    );
    return numParts === 1 ? parts[0] : parts;
  });
}
