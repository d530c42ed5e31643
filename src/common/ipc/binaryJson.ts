/**
 * JSON that also holds bytes, typed arrays and the empty places of lists.
 *
 * What JSON has no form for stands in the text as an object with the one key `$wire`:
 * a number is the index of a part beside the text, a text is bytes in base64, `null` is `undefined` in a list, and an
 * object is one that has a key `$wire` of its own. `type` names the typed array, unless it is a `Uint8Array`.
 */
const mark = "$wire";
const markInText = `"${mark}":`;

/** Bytes that a web socket and a form take as they are. */
export type Bytes = Uint8Array<ArrayBuffer>;

type Wire = Readonly<Record<string, unknown>>;

interface Target {
  readonly parts: Bytes[];
  /** Byte values up to this size stay in the text. */
  readonly inlineLimit: number;
}

/**
 * The JSON text of a value; `undefined` when it has none (a function, say). Byte values longer than `inlineLimit` are
 * appended to `parts`, not copied: they must not change until they are sent.
 */
export function stringifyBinaryJson(value: unknown, parts: Bytes[], inlineLimit: number): string | undefined {
  let plain: unknown;
  try {
    plain = toPlain(value, "", { parts, inlineLimit });
  } catch (error) {
    if (!(error instanceof RangeError)) throw error;
    plain = value; // It contains itself, which `stringify` explains better.
  }
  return JSON.stringify(plain);
}

/** The value that `stringifyBinaryJson` made the text and the parts of. */
export function parseBinaryJson(text: string, parts: readonly Uint8Array[]): unknown {
  const value: unknown = JSON.parse(text);
  return text.includes(markInText) ? fromPlain(value, parts) : value;
}

/** The same bytes; a copy only when they are in memory shared with other threads. */
export function toBytes(view: ArrayBufferView): Bytes {
  const { buffer, byteOffset, byteLength } = view;
  if (buffer instanceof ArrayBuffer) return new Uint8Array(buffer, byteOffset, byteLength);
  return new Uint8Array(new Uint8Array(buffer, byteOffset, byteLength));
}

/** Answers the value itself where JSON can hold all of it, so that a large one without bytes isn't copied. */
function toPlain(value: unknown, key: string, target: Target): unknown {
  if (typeof value !== "object" || value === null) return value;
  if (Array.isArray(value)) return listToPlain(value, target);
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

function fromPlain(value: unknown, parts: readonly Uint8Array[]): unknown {
  if (typeof value !== "object" || value === null) return value;
  if (Array.isArray(value)) {
    for (let i = 0; i < value.length; i++) value[i] = fromPlain(value[i], parts);
    return value;
  }
  const record = value as Record<string, unknown>;
  if (!Object.hasOwn(record, mark)) return membersFromPlain(record, parts);
  const content = record[mark];
  if (content === null) return undefined;
  if (typeof content === "object") return membersFromPlain(content as Record<string, unknown>, parts);
  const bytes = typeof content === "string" ? fromBase64(content) : parts[Number(content)];
  if (!bytes) throw new RangeError(`Bytes number ${content} are missing: the message has ${parts.length}`);
  return toTyped(bytes, record.type);
}

function membersFromPlain(record: Record<string, unknown>, parts: readonly Uint8Array[]): unknown {
  for (const key of Object.keys(record)) {
    const member = record[key];
    if (typeof member !== "object" || member === null) continue;
    const restored = fromPlain(member, parts);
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
