import { getHeapStatistics } from "node:v8";
import type {
  ElementGeometryBuilderParams,
  ElementGeometryDataEntry,
  GeometryStreamProps,
} from "#common/element/GeometryStreamProps.ts";
import { CorvaneError } from "#core/errors/CorvaneError.ts";
import { VarnixStatus } from "#core/errors/VarnixStatus.ts";
import { GeometryQuery } from "#geometry/curves/GeometryQuery.ts";
import type { StoredFacets } from "#geometry/serialization/CGFBReader.ts";
import { parseStoredJson } from "#native/schema/storedJson.ts";
import { divideEntries } from "./divideEntries.ts";
import { hasOnlyNumbers } from "./hasOnlyNumbers.ts";
import { packLists, readPackedStream, takePackedMeshes, unpackLists, writePackedStream } from "./packedLists.ts";
import { takeLargeMeshes } from "./takeLargeMeshes.ts";

// Stored geometry opens with a byte that says what follows:
// 1: a stream as UTF-8 JSON;
// 2: entries, each the opcode and the length of its bytes as little-endian 32-bit numbers, then the bytes;
// 3: a stream as JSON, and the long lists of its meshes as numbers, see `packedLists.ts`.
const jsonMark = 1;
const entriesMark = 2;
const listsMark = 3;

/** Geometry as records carry it, in one of its two forms. */
export interface StoredGeometry {
  readonly geom?: GeometryStreamProps;
  readonly elementGeometryBuilderParams?: ElementGeometryBuilderParams;
}

/** The bytes to store; `undefined` when the stream is empty. */
export function packGeometry({ geom, elementGeometryBuilderParams }: StoredGeometry): Uint8Array | undefined {
  if (elementGeometryBuilderParams) return packEntries(elementGeometryBuilderParams.entryArray);
  if (!Array.isArray(geom) || !geom.every((entry) => typeof entry === "object" && entry !== null))
    throw new CorvaneError(VarnixStatus.BadArg, "A geometry stream is a list of entries");
  if (geom.some((entry) => entry instanceof GeometryQuery))
    throw new CorvaneError(VarnixStatus.BadArg, "Add shapes to a geometry stream with a GeometryStreamBuilder");
  const packed = packLists(geom);
  if (!hasOnlyNumbers(packed?.stream ?? geom))
    throw new CorvaneError(VarnixStatus.BadArg, "The geometry stream has a coordinate that is no number");
  if (packed) {
    const bytes = writePackedStream(packed);
    bytes[0] = listsMark;
    return bytes;
  }
  if (geom.length === 0) return undefined;
  const json = Buffer.from(` ${JSON.stringify(geom)}`);
  json[0] = jsonMark;
  return json;
}

function packEntries(entries: readonly ElementGeometryDataEntry[]): Uint8Array | undefined {
  if (!Array.isArray(entries) || !entries.every(({ opcode, data }) => opcode >= 0 && data instanceof Uint8Array))
    throw new CorvaneError(VarnixStatus.BadArg, "Geometry entries have an opcode and bytes");
  if (entries.length === 0) return undefined;
  const bytes = new Uint8Array(entries.reduce((size, { data }) => size + 8 + data.length, 1));
  const view = new DataView(bytes.buffer);
  bytes[0] = entriesMark;
  let at = 1;
  for (const { opcode, data } of entries) {
    view.setUint32(at, opcode, true);
    view.setUint32(at + 4, data.length, true);
    bytes.set(data, at + 8);
    at += 8 + data.length;
  }
  return bytes;
}

/** How much memory it takes to show a stream, in multiples of its size. */
const memoryOfJson = 20;
const memoryOfEntries = 40;
const memoryOfLists = 15;

/**
 * Throws for a stream that is too large to be shown or measured with the memory of this thread. To try it would end the whole
 * process: V8 doesn't always end the thread alone.
 */
export function checkMemoryFor(bytes: Uint8Array): void {
  const { heap_size_limit: memory } = getHeapStatistics();
  const [mark] = bytes;
  const longest = memory / (mark === jsonMark ? memoryOfJson : mark === listsMark ? memoryOfLists : memoryOfEntries);
  if (bytes.length <= longest) return;
  const [size, limit] = [bytes.length, longest].map((length) => (length / 2 ** 20).toFixed(1));
  throw new CorvaneError(VarnixStatus.NoGeometry, `The geometry takes ${size} MB; there is memory for ${limit} MB`);
}

/** What a stream consists of: entries, some of which are `{ largeMesh: index }`, and those meshes. */
export interface DividedGeometry {
  readonly stream: GeometryStreamProps;
  readonly meshes: readonly StoredFacets[];
}

/**
 * Reads a stream with large meshes without an object for each of their points.
 * @param minSize the bytes that a mesh has at least to be taken out of the stream
 * @returns `undefined` for a stream without such meshes
 */
export function divideGeometry(bytes: Uint8Array, minSize: number): DividedGeometry | undefined {
  if (bytes[0] === listsMark) {
    const { stream, meshes } = takePackedMeshes(readPackedStream(bytes), minSize);
    return meshes.length > 0 ? { stream, meshes } : undefined;
  }
  if (bytes[0] === entriesMark) return divideEntries(readEntryArray(bytes, false), minSize);
  if (bytes[0] !== jsonMark) return undefined;
  const { meshes, rest } = takeLargeMeshes(Buffer.from(bytes.buffer, bytes.byteOffset + 1, bytes.length - 1), minSize);
  return meshes.length > 0 ? { stream: parseStream(rest.toString()), meshes } : undefined;
}

/** An SQL expression for a column with streams: those in JSON come as text for `parseStream`, all others as they are. */
export function selectJsonText(column: string): string {
  return `CASE WHEN substr(${column},1,1)=x'0${jsonMark}' THEN CAST(substr(${column},2) AS TEXT) ELSE ${column} END`;
}

/** Reads the JSON of a stream. */
export function parseStream(text: string): GeometryStreamProps {
  return parseStoredJson(text, "The geometry of an element");
}

/** Geometry in the form in which it was written. Bytes that can't be read throw. */
export function unpackGeometry(bytes: Uint8Array): StoredGeometry {
  if (bytes[0] === jsonMark) return { geom: parseStream(Buffer.from(bytes.subarray(1)).toString()) };
  if (bytes[0] === listsMark) return { geom: unpackLists(readPackedStream(bytes)) };
  return { elementGeometryBuilderParams: { entryArray: readEntryArray(bytes) } };
}

/** @param isCopied whether the entries have buffers of their own, as those that are handed out do */
function readEntryArray(bytes: Uint8Array, isCopied = true): ElementGeometryDataEntry[] {
  const entryArray: ElementGeometryDataEntry[] = [];
  const view = new DataView(bytes.buffer, bytes.byteOffset, bytes.length);
  let at = bytes[0] === entriesMark ? 1 : bytes.length + 1;
  while (at + 8 <= bytes.length) {
    const end = at + 8 + view.getUint32(at + 4, true);
    if (end > bytes.length) break;
    const data = isCopied ? bytes.slice(at + 8, end) : bytes.subarray(at + 8, end);
    entryArray.push({ opcode: view.getUint32(at, true), data });
    at = end;
  }
  if (at !== bytes.length) throw new CorvaneError(VarnixStatus.NoGeometry, "The stored geometry is damaged");
  return entryArray;
}
