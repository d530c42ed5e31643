import { fromUint32Pair, type Id64String, invalidId64 } from "./id64Text.ts";
import type { OrderedId64Iterable } from "./OrderedId64Iterable.ts";
import { sortWordPairs } from "./sortWordPairs.ts";

/**
 * A set of ids as a short text. Each id is written as its distance from the one before it, the first from 0, and equal
 * distances in a row once: the distance, "." and how often, when that is more than once.
 *
 * Numbers are in base 32 with the lowest digit first. A digit has two signs, one where more follow and one where it is
 * the last, so nothing is needed between numbers: 0x1, 0x2, 0x3 and 0x7 give "B.DE". The signs of ids are among
 * those after which more must follow, so an id can't be taken for a set. All signs may stand in an address as they are.
 */
export type CompressedId64Set = string;

const lastDigits = "ABCDEFGHIJKLMNOPQRSTUVWXYZvwyz-_";
const innerDigits = "0123456789abcdefghijklmnopqrstux";
/** The code of ".", which stands before the number of times that a distance is repeated. */
const repeatSign = 46;

export const CompressedId64Set = {
  /** The text of ids in ascending order; a text is taken as compressed already. Invalid ids are skipped. */
  compressIds: (ids: CompressedId64Set | OrderedId64Iterable): CompressedId64Set =>
    typeof ids === "string" ? ids : compressAscending(ids),
  compressArray: compressAscending,
  compressSet: compress,
  /** The text of ids in any order, which stay as they are. */
  sortAndCompress: compress,
  /** The ids in ascending order. Throws where the text is damaged. */
  iterable: (text: CompressedId64Set): OrderedId64Iterable => ({ [Symbol.iterator]: () => new IdReader(text) }),
  decompressSet,
  /** The ids as numbers, many times faster than as texts; `undefined` where one is too large for that. */
  toNumbers: (text: CompressedId64Set): Float64Array<ArrayBuffer> | undefined => new IdReader(text).readNumbers(),
  /** The text of ids given as safe integers above 0, in any order. */
  compressNumbers,
  /** How many ids there are, without reading them one by one. Throws where the text is damaged. */
  count: (text: CompressedId64Set): number => new IdReader(text).countRest(),
} as const;

function compressAscending(ids: OrderedId64Iterable): CompressedId64Set {
  const text = writeRuns(readWords(ids));
  if (text === undefined) throw new Error("CompressedId64Set.compressArray requires a sorted array as input");
  return text;
}

function compress(ids: Iterable<Id64String>): CompressedId64Set {
  return compressWords(readWords(ids));
}

function compressNumbers(ids: ArrayLike<number>): CompressedId64Set {
  const words = new Uint32Array(ids.length * 2);
  for (let i = 0; i < ids.length; i++) {
    words[2 * i] = ids[i];
    words[2 * i + 1] = ids[i] / 0x100000000;
  }
  return compressWords(words);
}

function compressWords(words: Uint32Array<ArrayBuffer>): CompressedId64Set {
  return writeRuns(words) ?? writeRuns(sortWordPairs(words)) ?? "";
}

function decompressSet(text: CompressedId64Set): Set<Id64String> {
  const ids = new Set<Id64String>();
  for (const id of CompressedId64Set.iterable(text)) ids.add(id);
  return ids;
}

/** The value of each hexadecimal digit by its character code; above 15 for any other character. */
const hexValues = new Uint8Array(0x10000).fill(16);
for (let value = 0; value < 16; value++) hexValues[value.toString(16).charCodeAt(0)] = value;

/** The low and high word of each valid id. */
function readWords(ids: Iterable<Id64String>): Uint32Array<ArrayBuffer> {
  const list: readonly Id64String[] = Array.isArray(ids) ? ids : [...ids];
  const words = new Uint32Array(list.length * 2);
  let length = 0;
  // Neighbours mostly differ in their last digits alone: the others of a long id are compared with those of the one
  // before it, which is faster than reading them. V8 compares up to 12 characters without a detour.
  let head = "";
  /** No id has this length while no head is known. */
  let headedLength = -1;
  let headLower = 0;
  let headUpper = 0;
  let upper = 0;
  for (let i = 0; i < list.length; i++) {
    const id = list[i];
    const end = id.length;
    const headEnd = end < 15 ? end - 3 : 12;
    const isHeadKnown = end === headedLength && id.slice(0, headEnd) === head;
    let at = headEnd;
    let lower = headLower;
    let digits = 0;
    if (!isHeadKnown) {
      headedLength = -1;
      if (end < 3 || end > 18 || id.charCodeAt(0) !== 48 || id.charCodeAt(1) !== 120 || id.charCodeAt(2) === 48)
        continue;
      lower = 0;
      upper = 0;
      for (at = 2; at < end - 8; at++) {
        const digit = hexValues[id.charCodeAt(at)];
        digits |= digit;
        upper = (upper << 4) | digit;
      }
    }
    for (; at < end; at++) {
      const digit = hexValues[id.charCodeAt(at)];
      digits |= digit;
      lower = (lower << 4) | digit;
    }
    if (digits > 15 || (lower | (upper & 0xff)) === 0) continue;
    words[length++] = lower;
    words[length++] = upper;
    if (!isHeadKnown && end > 12) {
      const ownHeadLower = lower >>> (4 * (end - headEnd));
      // Where ids lie far apart no head comes twice, and taking one would be in vain.
      if (ownHeadLower === headLower && upper === headUpper) {
        headedLength = end;
        head = id.slice(0, headEnd);
      }
      headLower = ownHeadLower;
      headUpper = upper;
    }
  }
  return words.subarray(0, length);
}

const digitSigns = new TextEncoder().encode(lastDigits + innerDigits);
const asciiDecoder = new TextDecoder();
/** The longest run: 13 digits for a 64-bit distance, the sign, 7 digits for a 32-bit count. */
const longestRun = 21;

/** The text of ids in ascending order; `undefined` for any other. */
function writeRuns(words: Uint32Array): CompressedId64Set | undefined {
  let signs = new Uint8Array(words.length + longestRun);
  let length = 0;
  let previousLower = 0;
  let previousUpper = 0;
  let lower = 0;
  let upper = 0;
  let count = 0;
  for (let i = 0; i < words.length; i += 2) {
    const idLower = words[i];
    const idUpper = words[i + 1];
    let upperStep = 0;
    if (idUpper !== previousUpper || idLower < previousLower) {
      upperStep = idUpper - previousUpper - (idLower < previousLower ? 1 : 0);
      if (upperStep < 0) return undefined;
    }
    const lowerStep = (idLower - previousLower) >>> 0;
    if (lowerStep === 0 && upperStep === 0) continue;
    previousLower = idLower;
    previousUpper = idUpper;
    if (lowerStep === lower && upperStep === upper) {
      count++;
      continue;
    }
    if (length + 2 * longestRun > signs.length) signs = enlarged(signs);
    length = writeRun(signs, length, lower, upper, count);
    lower = lowerStep;
    upper = upperStep;
    count = 1;
  }
  length = writeRun(signs, length, lower, upper, count);
  return asciiDecoder.decode(signs.subarray(0, length));
}

function enlarged(signs: Uint8Array<ArrayBuffer>): Uint8Array<ArrayBuffer> {
  const larger = new Uint8Array(signs.length * 2 + 2 * longestRun);
  larger.set(signs);
  return larger;
}

function writeRun(signs: Uint8Array, length: number, lower: number, upper: number, count: number): number {
  if (count === 0) return length;
  const end = writeNumber(signs, length, lower, upper);
  if (count === 1) return end;
  signs[end] = repeatSign;
  return writeNumber(signs, end + 1, count, 0);
}

function writeNumber(signs: Uint8Array, length: number, lower: number, upper: number): number {
  for (; upper !== 0; upper >>>= 5) {
    signs[length++] = digitSigns[32 + (lower & 31)];
    lower = (lower >>> 5) | (upper << 27);
  }
  for (; lower >>> 5 !== 0; lower >>>= 5) signs[length++] = digitSigns[32 + (lower & 31)];
  signs[length++] = digitSigns[lower];
  return length;
}

/** The value of each digit by its character code: 0 to 31 for a last one, 32 to 63 for an inner one, else 255. */
const digitValues = new Uint8Array(0x10000).fill(255);
for (let value = 0; value < digitSigns.length; value++) digitValues[digitSigns[value]] = value;

/** The last three digits of an id: neighbours share all others. */
const tails = Array.from({ length: 0x1000 }, (_, value) => value.toString(16).padStart(3, "0"));

/** Reads the ids of a text one by one, without keeping them all in memory. */
class IdReader extends Iterator<Id64String, undefined> {
  private readonly text: CompressedId64Set;
  private position = 0;
  /** The present distance, how many ids are still to come at it, and what it adds to the last three digits. */
  private stepLower = 0;
  private stepUpper = 0;
  private count = 0;
  private tailStep = 0;
  /** The last id: its text without the last three digits, the value of those digits, and both words without them. */
  private head = "";
  private tail = 0;
  private headLower = 0;
  private upper = 0;
  /** The head without its last three digits, where an id has more than six. */
  private farHead = "";

  constructor(text: CompressedId64Set) {
    super();
    this.text = text === invalidId64 ? "" : text;
  }

  next(): IteratorResult<Id64String, undefined> {
    if (this.count === 0) {
      if (this.position === this.text.length) return { value: undefined, done: true };
      this.readRun();
    }
    this.count--;
    const tail = this.tail + this.tailStep;
    if (tail < 0x1000) this.tail = tail;
    else this.moveHead();
    return { value: this.head === "" ? fromUint32Pair(this.tail, 0) : this.head + tails[this.tail], done: false };
  }

  countRest(): number {
    let total = this.count;
    while (this.position < this.text.length) {
      this.readRun();
      total += this.count;
    }
    return total;
  }

  readNumbers(): Float64Array<ArrayBuffer> | undefined {
    const numbers = new Float64Array(new IdReader(this.text).countRest());
    let length = 0;
    let last = 0;
    while (this.position < this.text.length) {
      this.readRun();
      const step = this.stepUpper * 0x100000000 + this.stepLower;
      if (last + step * this.count > Number.MAX_SAFE_INTEGER) return undefined;
      for (let i = this.count; i > 0; i--) {
        last += step;
        numbers[length++] = last;
      }
    }
    return numbers;
  }

  /** Reads the next distance and how often it comes. */
  private readRun(): void {
    this.readNumber();
    const lower = this.stepLower;
    const upper = this.stepUpper;
    let count = 1;
    if (this.text.charCodeAt(this.position) === repeatSign) {
      this.position++;
      this.readNumber();
      count = this.stepLower;
      if (this.stepUpper !== 0) throw this.damaged();
    }
    if ((lower | upper) === 0 || count === 0) throw this.damaged();
    this.stepLower = lower;
    this.stepUpper = upper;
    this.count = count;
    // Any sum of 0x1000 and more moves the other digits.
    this.tailStep = upper === 0 && lower < 0x1000 ? lower : 0x1000;
  }

  /** Reads the number at the position into the two words of the distance. */
  private readNumber(): void {
    let lower = 0;
    let upper = 0;
    for (let shift = 0; ; shift += 5) {
      if (this.position === this.text.length || shift > 60) throw this.damaged();
      const digit = digitValues[this.text.charCodeAt(this.position++)];
      const bits = digit & 31;
      if (digit > 63 || (shift === 60 && bits > 15)) throw this.damaged();
      if (shift < 32) lower |= bits << shift;
      if (shift > 27) upper |= shift < 32 ? bits >>> (32 - shift) : bits << (shift - 32);
      if (digit < 32) break;
    }
    this.stepLower = lower >>> 0;
    this.stepUpper = upper >>> 0;
  }

  /** Takes a step to an id whose other digits differ. */
  private moveHead(): void {
    const sum = this.headLower + this.tail + this.stepLower;
    const lower = sum >>> 0;
    const upper = this.upper + this.stepUpper + (sum > lower ? 1 : 0);
    if (upper > 0xffffffff) throw this.damaged();

    // The first digits change seldom, even where ids lie far apart.
    if (upper !== this.upper || lower >>> 24 !== this.headLower >>> 24) {
      const byte = lower >>> 24;
      this.farHead = upper === 0 ? `0x${byte.toString(16)}` : `0x${upper.toString(16)}${tails[byte].slice(1)}`;
    }
    const middle = (lower >>> 12) & 0xfff;
    this.head = upper === 0 && lower < 0x1000000 ? `0x${middle.toString(16)}` : this.farHead + tails[middle];
    this.tail = lower & 0xfff;
    this.headLower = lower - this.tail;
    this.upper = upper;
  }

  private damaged(): Error {
    return new Error(`Damaged set of ids: "${this.text.slice(0, 40)}" can't be read at character ${this.position}`);
  }
}
