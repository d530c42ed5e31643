/**
 * JSON that also holds bytes, typed arrays and the empty places of lists.
 *
 * What JSON has no form for stands in the text as an object with the one key `$wire`:
 * a number is the index of a part beside the text, a text is bytes in base64, `null` is `undefined` in a list, an object
 * is one that has a key `$wire` of its own, and a list has the numbers of the pieces that a long list was sent in. `type`
 * names the typed array, unless it is a `Uint8Array`.
 */
const mark = "$wire";
/** Begins with a rare sign: to look for a frequent one takes ten times as long. */
const markInText = `${mark}":`;

/** Bytes that a web socket and a form take as they are. */
export type Bytes = Uint8Array<ArrayBuffer>;

/** Sends a stretch of a long list, as the JSON of a list, before the text is complete. Returns its number. */
export type SendPiece = (json: string) => number;

/** Elements in a piece of a long list. */
const pieceLength = 1000;

type Wire = Readonly<Record<string, unknown>>;

interface Target {
  readonly parts: Bytes[];
  /** Byte values up to this size stay in the text. */
  readonly inlineLimit: number;
  readonly sendPiece: SendPiece | undefined;
}

/** What stands beside the text. */
interface Source {
  readonly parts: readonly Uint8Array[];
  readonly pieces: readonly Piece[];
}

/** A stretch of a long list that has arrived before the text. */
export interface Piece {
  readonly list: readonly unknown[];
  /** Whether it holds only what JSON has a form for. */
  readonly isPlain: boolean;
}

/**
 * The JSON text of a value; `undefined` when it has none (a function, say). Byte values longer than `inlineLimit` are
 * appended to `parts`, not copied: they must not change until they are sent. With `sendPiece`, long lists go ahead in
 * pieces, so that the other end can read one while the next is written.
 */
export function stringifyBinaryJson(
  value: unknown,
  parts: Bytes[],
  inlineLimit: number,
  sendPiece?: SendPiece,
): string | undefined {
  let plain: unknown;
  try {
    plain = toPlain(value, "", { parts, inlineLimit, sendPiece });
  } catch (error) {
    if (!(error instanceof RangeError)) throw error;
    plain = value; // It contains itself, which `stringify` explains better.
  }
  return JSON.stringify(plain);
}

export function parsePiece(json: string): Piece {
  return { list: JSON.parse(json), isPlain: !json.includes(markInText) };
}

/** The value that `stringifyBinaryJson` made the text, the parts and the pieces of. */
export function parseBinaryJson(text: string, parts: readonly Uint8Array[], pieces: readonly Piece[] = []): unknown {
  const value: unknown = JSON.parse(text);
  return text.includes(markInText) ? fromPlain(value, { parts, pieces }) : value;
}

/** The same bytes; a copy only when they are in memory shared with other threads. */
export function toBytes(view: ArrayBufferView): Bytes {
  const { buffer, byteOffset, byteLength } = view;
  if (buffer instanceof ArrayBuffer) return new Uint8Array(buffer, byteOffset, byteLength);
  return new Uint8Array(new Uint8Array(buffer, byteOffset, byteLength));
}

/** Returns the value itself where JSON can hold all of it, so that a large one without bytes isn't copied. */
function toPlain(value: unknown, key: string, target: Target): unknown {
  if (typeof value !== "object" || value === null) return value;
  if (Array.isArray(value)) {
    const { sendPiece } = target;
    return sendPiece && value.length > pieceLength ? sendPieces(value, target, sendPiece) : listToPlain(value, target);
  }
  if (ArrayBuffer.isView(value)) return bytesToPlain(toBytes(value), typeName(value), target);
  if (value instanceof ArrayBuffer) return bytesToPlain(new Uint8Array(value), "ArrayBuffer", target);
  const source = value as Wire;
  if (typeof source.toJSON === "function") return toPlain(source.toJSON(key), key, target);
  return recordToPlain(source, target);
}

function listToPlain(list: readonly unknown[], target: Target): readonly unknown[] {
  let copy: unknown[] | undefined;
  for (let i = 0; i < list.length; i++) {
    const element = list[i];
    if (typeof element === "number" || typeof element === "string") continue;
    const plain = element === undefined ? { [mark]: null } : toPlain(element, "", target);
    if (plain === element) continue;
    copy ??= list.slice();
    copy[i] = plain;
  }
  return copy ?? list;
}

function sendPieces(list: readonly unknown[], target: Target, sendPiece: SendPiece): Wire {
  const numbers: number[] = [];
  for (let start = 0; start < list.length; start += pieceLength) {
    const piece = list.slice(start, start + pieceLength);
    numbers.push(sendPiece(JSON.stringify(listToPlain(piece, target))));
  }
  return { [mark]: numbers };
}

function recordToPlain(record: Wire, target: Target): Wire {
  let copy: Record<string, unknown> | undefined;
  let hasMark = false;
  for (const key in record) {
    if (key === mark) hasMark = true;
    const member = record[key];
    if (typeof member !== "object" || member === null) continue;
    const plain = toPlain(member, key, target);
    if (plain === member) continue;
    copy ??= { ...record };
    copy[key] = plain;
  }
  const plain = copy ?? record;
  return hasMark && Object.hasOwn(record, mark) ? { [mark]: plain } : plain;
}

function bytesToPlain(bytes: Bytes, type: string, target: Target): Wire {
  const content = bytes.length > target.inlineLimit ? target.parts.push(bytes) - 1 : toBase64(bytes);
  return type === "Uint8Array" ? { [mark]: content } : { [mark]: content, type };
}

function fromPlain(value: unknown, source: Source): unknown {
  if (typeof value !== "object" || value === null) return value;
  if (Array.isArray(value)) {
    for (let i = 0; i < value.length; i++) value[i] = fromPlain(value[i], source);
    return value;
  }
  const record = value as Record<string, unknown>;
  if (!Object.hasOwn(record, mark)) return membersFromPlain(record, source);
  const content = record[mark];
  if (content === null) return undefined;
  if (Array.isArray(content)) return content.flatMap((number) => restorePiece(Number(number), source));
  if (typeof content === "object") return membersFromPlain(content as Record<string, unknown>, source);
  const bytes = typeof content === "string" ? fromBase64(content) : source.parts[Number(content)];
  if (!bytes) throw new RangeError(`Bytes number ${content} are missing: the message has ${source.parts.length}`);
  return toTyped(bytes, record.type);
}

function restorePiece(number: number, source: Source): unknown {
  const piece = source.pieces[number];
  if (!piece) throw new RangeError(`Piece ${number} of a list is missing: ${source.pieces.length} have arrived`);
  return piece.isPlain ? piece.list : fromPlain(piece.list, source);
}

function membersFromPlain(record: Record<string, unknown>, source: Source): unknown {
  for (const key of Object.keys(record)) {
    const member = record[key];
    if (typeof member !== "object" || member === null) continue;
    const restored = fromPlain(member, source);
    // An assignment to `__proto__` would change the prototype.
    if (restored !== member && key !== "__proto__") record[key] = restored;
  }
  return record;
}

const typedArrays: Readonly<Record<string, new (buffer: ArrayBuffer) => ArrayBufferView>> = {
  Int8Array,
  Uint8ClampedArray,
  Int16Array,
  Uint16Array,
  Int32Array,
  Uint32Array,
  Float32Array,
  Float64Array,
  BigInt64Array,
  BigUint64Array,
  DataView,
};

/** Subclasses travel as plain bytes. */
function typeName(view: ArrayBufferView): string {
  const name = view.constructor.name;
  return Object.hasOwn(typedArrays, name) ? name : "Uint8Array";
}

function toTyped(bytes: Uint8Array, type: unknown): unknown {
  if (type === undefined) return bytes;
  // A typed array must begin at a multiple of its element's size.
  const { buffer } = bytes.slice();
  if (type === "ArrayBuffer") return buffer;
  if (typeof type !== "string" || !Object.hasOwn(typedArrays, type))
    throw new TypeError(`Unknown type of bytes "${type}"`);
  return new typedArrays[type](buffer);
}

export function toBase64(bytes: Uint8Array): string {
  const step = 0x8000; // Arguments that one call takes.
  let binary = "";
  for (let start = 0; start < bytes.length; start += step)
    binary += String.fromCharCode(...bytes.subarray(start, start + step));
  return btoa(binary);
}

export function fromBase64(text: string): Bytes {
  const binary = atob(text);
  const bytes = new Uint8Array(binary.length);
  for (let i = 0; i < binary.length; i++) bytes[i] = binary.charCodeAt(i);
  return bytes;
}
