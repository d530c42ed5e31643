import type { StoredFacets } from "#geometry/serialization/CGFBReader.ts";

const meshStart = Buffer.from('{"indexedMesh":{');
const placeholder = (index: number) => Buffer.from(`{"largeMesh":${index}}`);

/**
 * Takes large meshes out of the text of a geometry stream, straight from its bytes: to parse them as JSON would take twenty
 * times their size. In place of the n-th one the rest has an entry `{"largeMesh":n}`.
 * @param minSize the bytes that a mesh has at least to be taken
 */
export function takeLargeMeshes(text: Buffer, minSize: number): { meshes: StoredFacets[]; rest: Buffer } {
  const meshes: StoredFacets[] = [];
  const kept: Buffer[] = [];
  let end = 0;
  // Within a text the quotes would have backslashes.
  for (let at = text.indexOf(meshStart); at >= 0; at = text.indexOf(meshStart, Math.max(end, at + 1))) {
    const reader = new ListReader(text, at + meshStart.length);
    const mesh = readMesh(reader);
    if (!mesh || reader.at - at < minSize) continue;
    kept.push(text.subarray(end, at), placeholder(meshes.length));
    meshes.push(mesh);
    end = reader.at;
  }
  kept.push(text.subarray(end));
  return { meshes, rest: meshes.length > 0 ? Buffer.concat(kept) : text };
}

/** `undefined` for meshes with anything but lists of numbers, flags and coordinates that are complete. */
function readMesh(reader: ListReader): StoredFacets | undefined {
  const lists = new Map<string, Float64Array>();
  do {
    const key = reader.readKey();
    if (key === undefined) return undefined;
    if (!isWanted(key)) {
      if (!reader.skipNumbers()) return undefined;
      lists.set(key, noNumbers);
      continue;
    }
    const numbers = reader.readNumbers(key === "point" ? 3 : 1);
    if (!numbers) return undefined;
    lists.set(key, numbers);
  } while (reader.skip(comma));
  const [points, indices] = [lists.get("point"), lists.get("pointIndex")];
  // The ends of the mesh and of its entry.
  if (!points || !indices || !reader.skip(closingBrace) || !reader.skip(closingBrace)) return undefined;
  return { points, pointIndex: new Int32Array(indices), hasNormals: lists.has("normal") };
}

const noNumbers = new Float64Array();
const isWanted = (key: string) => key === "point" || key === "pointIndex";

const [quote, comma, minus, point, openingBracket, closingBracket, closingBrace] = Buffer.from('",-.[]}');
const [zero, nine, smallE, largeE] = Buffer.from("09eE");

/** Reads lists of numbers from bytes of JSON without blanks. */
class ListReader {
  at: number;
  private readonly text: Buffer;

  constructor(text: Buffer, at: number) {
    this.text = text;
    this.at = at;
  }

  skip(byte: number): boolean {
    if (this.text[this.at] !== byte) return false;
    this.at++;
    return true;
  }

  readKey(): string | undefined {
    if (!this.skip(quote)) return undefined;
    const end = this.text.indexOf('":', this.at);
    if (end < 0 || end - this.at > 40) return undefined;
    const key = this.text.toString("latin1", this.at, end);
    this.at = end + 2;
    return key;
  }

  /** Skips a list of numbers, or lists of them; or a single number or flag. */
  skipNumbers(): boolean {
    let depth = 0;
    for (; this.at < this.text.length; this.at++) {
      const byte = this.text[this.at];
      if (byte === openingBracket) depth++;
      else if (byte === closingBracket) depth--;
      else if (depth === 0 && (byte === comma || byte === closingBrace)) return true;
      else if (byte === quote) return false;
    }
    return false;
  }

  /**
   * Reads a list of numbers.
   * @param size how many numbers each of the inner lists has; 1 for a list without others in it
   */
  readNumbers(size: number): Float64Array | undefined {
    const { text } = this;
    if (!this.skip(openingBracket)) return undefined;
    let numbers: Float64Array = new Float64Array(2 ** 14);
    let count = 0;
    // A member of this object would be written for each byte.
    let at = this.at;
    for (;;) {
      if (size > 1 && text[at++] !== openingBracket) return undefined;
      if (count + size > numbers.length) numbers = resize(numbers, text.length - at, at - this.at);
      for (let i = 0; i < size; i++) {
        if (i > 0 && text[at++] !== comma) return undefined;
        const start = at;
        const isNegative = text[at] === minus;
        if (isNegative) at++;
        const firstDigit = at;
        let value = 0;
        let byte = text[at];
        while (byte >= zero && byte <= nine) {
          value = 10 * value + byte - zero;
          byte = text[++at];
        }
        let digits = at - firstDigit;
        if (digits === 0) return undefined;
        if (byte === point) {
          const firstDecimal = at + 1;
          byte = text[++at];
          while (byte >= zero && byte <= nine) {
            value = 10 * value + byte - zero;
            byte = text[++at];
          }
          const decimals = at - firstDecimal;
          digits += decimals;
          // Up to here this is the only step that rounds.
          if (digits <= 15) value /= powersOfTen[decimals];
        }
        if (digits > 15 || byte === smallE || byte === largeE) {
          while (isPartOfNumber(text[at])) at++;
          value = Number(text.toString("latin1", start, at));
          if (!Number.isFinite(value)) return undefined;
        } else if (isNegative) value = -value;
        numbers[count++] = value;
      }
      if (size > 1 && text[at++] !== closingBracket) return undefined;
      if (text[at] !== comma) break;
      at++;
    }
    this.at = at;
    return this.skip(closingBracket) ? numbers.subarray(0, count) : undefined;
  }
}

/** Makes room for the numbers that the rest of the text has at most, if they are as long as those that were read. */
function resize(numbers: Float64Array, restLength: number, readLength: number): Float64Array {
  const wanted = numbers.length * (1 + Math.min(1.1 * (restLength / readLength), 64));
  const larger = new Float64Array(Math.ceil(wanted));
  larger.set(numbers);
  return larger;
}

const powersOfTen = Array.from({ length: 16 }, (_, power) => 10 ** power);

function isPartOfNumber(byte: number): boolean {
  if (byte >= zero && byte <= nine) return true;
  return byte === smallE || byte === largeE || byte === minus || byte === plus || byte === point;
}

const plus = "+".charCodeAt(0);
