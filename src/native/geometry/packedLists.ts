import type { GeometryStreamEntryProps, GeometryStreamProps } from "#common/element/GeometryStreamProps.ts";
import { CorvaneError } from "#core/errors/CorvaneError.ts";
import { VarnixStatus } from "#core/errors/VarnixStatus.ts";
import { isRecord } from "#core/json/isRecord.ts";
import type { StoredFacets } from "#geometry/serialization/CGFBReader.ts";

/** Lists with fewer entries stay as they are. */
const minEntries = 5000;

/** A long list of numbers, or of points with as many numbers each. */
export interface PackedList {
  /** How many numbers an entry has; 0 for a list of plain numbers. */
  readonly width: number;
  readonly numbers: Float64Array | Int32Array;
}

/** What a stream has in place of a packed list: its index. */
export interface ListReference {
  readonly list: number;
}

/** A stream without the long lists of its meshes, and those lists. */
export interface PackedStream {
  readonly stream: GeometryStreamProps;
  readonly lists: readonly PackedList[];
}

/** `undefined` for a stream without long lists. */
export function packLists(stream: GeometryStreamProps): PackedStream | undefined {
  const lists: PackedList[] = [];
  // Normals often have the same indices as the points.
  const indexOf = new Map<unknown, number>();
  const pack = (value: unknown): unknown => {
    if (!Array.isArray(value) || value.length < minEntries) return value;
    const known = indexOf.get(value);
    const packed = known === undefined ? packList(value) : undefined;
    if (known === undefined && !packed) return value;
    const same = known ?? lists.findIndex((other) => packed && isSameList(other, packed));
    const list = packed && same < 0 ? lists.push(packed) - 1 : same;
    indexOf.set(value, list);
    return { list } satisfies ListReference;
  };
  // An entry that looks like a reference couldn't be told from one.
  if (stream.some(({ indexedMesh: mesh }) => isRecord(mesh) && Object.values(mesh).some(isListReference)))
    return undefined;
  const rest = stream.map((entry) => changeMesh(entry, pack));
  return lists.length > 0 ? { stream: rest, lists } : undefined;
}

/** The stream that was packed. */
export function unpackLists({ stream, lists }: PackedStream): GeometryStreamProps {
  return stream.map((entry) =>
    changeMesh(entry, (value) => (isListReference(value) ? toArray(lists[value.list]) : value)),
  );
}

/** Takes meshes with long lists out of a stream, as `takeLargeMeshes` does. Others are unpacked. */
export function takePackedMeshes(
  { stream, lists }: PackedStream,
  minSize: number,
): { readonly stream: GeometryStreamProps; readonly meshes: readonly StoredFacets[] } {
  const meshes: StoredFacets[] = [];
  const rest = stream.map((entry) => {
    const mesh = readMesh(entry.indexedMesh, lists);
    if (!mesh || mesh.points.byteLength + mesh.pointIndex.byteLength < minSize)
      return unpackLists({ stream: [entry], lists })[0];
    return { largeMesh: meshes.push(mesh) - 1 };
  });
  return { stream: rest, meshes };
}

/** `undefined` for a mesh without long lists, or with results of an analysis. */
function readMesh(mesh: unknown, lists: readonly PackedList[]): StoredFacets | undefined {
  if (!isRecord(mesh) || !isListReference(mesh.point) || !isListReference(mesh.pointIndex) || mesh.auxData)
    return undefined;
  const [points, indices] = [lists[mesh.point.list], lists[mesh.pointIndex.list]];
  if (points?.width !== 3 || !(points.numbers instanceof Float64Array)) return undefined;
  if (!(indices?.numbers instanceof Int32Array)) return undefined;
  return { points: points.numbers, pointIndex: indices.numbers, hasNormals: mesh.normal !== undefined };
}

function isListReference(value: unknown): value is ListReference {
  return isRecord(value) && typeof value.list === "number";
}

function changeMesh(entry: GeometryStreamEntryProps, change: (value: unknown) => unknown): GeometryStreamEntryProps {
  const mesh: unknown = entry.indexedMesh;
  if (!isRecord(mesh)) return entry;
  const changed = Object.fromEntries(Object.entries(mesh).map(([key, value]) => [key, change(value)]));
  return { ...entry, indexedMesh: changed } as GeometryStreamEntryProps;
}

/** `undefined` for a list with anything but finite numbers, or points of different sizes. */
function packList(list: readonly unknown[]): PackedList | undefined {
  const [first] = list;
  const width = Array.isArray(first) ? first.length : 0;
  if (width > 4 || (Array.isArray(first) && width === 0)) return undefined;
  if (width === 0) return packNumbers(list);
  const numbers = new Float64Array(width * list.length);
  for (let i = 0, at = 0; i < list.length; i++) {
    const point = list[i];
    if (!Array.isArray(point) || point.length !== width) return undefined;
    for (let axis = 0; axis < width; axis++) {
      const value: unknown = point[axis];
      if (typeof value !== "number" || !Number.isFinite(value)) return undefined;
      numbers[at++] = value;
    }
  }
  return { width, numbers };
}

function packNumbers(list: readonly unknown[]): PackedList | undefined {
  const integers = new Int32Array(list.length);
  for (let i = 0; i < list.length; i++) {
    const value = list[i];
    if (typeof value !== "number" || !Number.isFinite(value)) return undefined;
    integers[i] = value;
    if (integers[i] !== value)
      return list.every(Number.isFinite) ? { width: 0, numbers: Float64Array.from(list as number[]) } : undefined;
  }
  return { width: 0, numbers: integers };
}

function isSameList(a: PackedList, b: PackedList): boolean {
  if (a.width !== b.width || a.numbers.length !== b.numbers.length) return false;
  for (let i = 0; i < a.numbers.length; i++) if (a.numbers[i] !== b.numbers[i]) return false;
  return true;
}

function toArray({ width, numbers }: PackedList): unknown[] {
  const list = new Array<unknown>(width === 0 ? numbers.length : numbers.length / width);
  for (let i = 0; i < list.length; i++)
    list[i] =
      width === 3
        ? [numbers[3 * i], numbers[3 * i + 1], numbers[3 * i + 2]]
        : width === 0
          ? numbers[i]
          : Array.from(numbers.subarray(i * width, (i + 1) * width));
  return list;
}

const [integerKind, doubleKind] = [0, 1];
/** The width, the kind and the length of a list lie before its numbers. */
const listHead = 16;

/** Writes JSON and lists, each aligned to 8 bytes. The first 4 bytes are left to the caller. */
export function writePackedStream({ stream, lists }: PackedStream): Uint8Array {
  const text = Buffer.from(JSON.stringify(stream));
  let size = 8 + roundUp(text.length);
  for (const { numbers } of lists) size += listHead + roundUp(numbers.byteLength);
  const bytes = new Uint8Array(size);
  const view = new DataView(bytes.buffer);
  view.setUint32(4, text.length, true);
  bytes.set(text, 8);
  let at = 8 + roundUp(text.length);
  for (const { width, numbers } of lists) {
    view.setUint32(at, width, true);
    view.setUint32(at + 4, numbers instanceof Int32Array ? integerKind : doubleKind, true);
    view.setUint32(at + 8, numbers.length, true);
    bytes.set(new Uint8Array(numbers.buffer, numbers.byteOffset, numbers.byteLength), at + listHead);
    at += listHead + roundUp(numbers.byteLength);
  }
  return bytes;
}

/** Reads what `writePackedStream` wrote. The lists stay where they are. Throws for bytes that are damaged. */
export function readPackedStream(stored: Uint8Array): PackedStream {
  try {
    const { text, lists } = readParts(stored);
    const stream = JSON.parse(text) as GeometryStreamProps;
    const isWhole = stream.every(
      ({ indexedMesh: mesh }) =>
        !isRecord(mesh) || Object.values(mesh).every((value) => !isListReference(value) || lists[value.list]),
    );
    if (isWhole) return { stream, lists };
  } catch {
    // Lengths lead out of the bytes, or the text is no JSON.
  }
  throw new CorvaneError(VarnixStatus.NoGeometry, "The stored geometry is damaged");
}

function readParts(stored: Uint8Array): { readonly text: string; readonly lists: readonly PackedList[] } {
  const bytes = stored.byteOffset % 8 === 0 ? stored : stored.slice();
  const { buffer, byteOffset: start, length: size } = bytes;
  const view = new DataView(buffer, start, size);
  const textLength = view.getUint32(4, true);
  const text = Buffer.from(buffer, start + 8, textLength).toString();
  const lists: PackedList[] = [];
  for (let at = 8 + roundUp(textLength); at < size; ) {
    const [width, kind, length] = [
      view.getUint32(at, true),
      view.getUint32(at + 4, true),
      view.getUint32(at + 8, true),
    ];
    const Numbers = kind === integerKind ? Int32Array : Float64Array;
    const numbers = new Numbers(buffer as ArrayBuffer, start + at + listHead, length);
    lists.push({ width, numbers });
    at += listHead + roundUp(numbers.byteLength);
  }
  return { text, lists };
}

const roundUp = (size: number) => 8 * Math.ceil(size / 8);
