import { EntoSchemaError, EntoSchemaStatus } from "#schema/EntoSchemaError.ts";

/** What a model returns when it is asked for a view of its schemas. */
export interface SchemaViewBlob {
  /** Schemas as `writeSchemaViewBlob` writes them. */
  readonly data: Uint8Array;
  /** Stays the same as long as the model's schemas do. */
  readonly schemaToken: string;
}

/**
 * The lists of whole numbers of a blob, in the order in which they are stored. Texts stand there by their position in
 * the blob's list of texts, ids as they are, and each list holds its records one after the other without any mark.
 */
const listNames = [
  "schemas",
  "enumerations",
  "enumerators",
  "koqs",
  "presentations",
  "propCategories",
  "classNames",
  "classes",
  "mixins",
  "relConstraints",
  "constraintClasses",
  "propDefs",
  "propertyRefs",
] as const;
type ListName = (typeof listNames)[number];

/** Opens every blob: "SVB1" in the order of its bytes. */
const mark = 0x31425653;
const headerLength = 3 + listNames.length;

/**
 * The bytes: the mark, how many texts there are and the length of each list, then the lists and the length of each
 * text in UTF-16 units, all of them as 32-bit integers, the low byte first; then the texts in UTF-8 without a gap.
 */
export function writeSchemaViewBlob(
  lists: Readonly<Record<ListName, readonly number[]>>,
  strings: readonly string[],
): Uint8Array {
  const lengths = listNames.map((name) => lists[name].length);
  const text = new TextEncoder().encode(strings.join(""));
  const wordCount = lengths.reduce((sum, length) => sum + length, headerLength + strings.length);
  const words = new Int32Array(wordCount);
  words.set([mark, wordCount, strings.length, ...lengths]);
  let at = headerLength;
  for (const name of listNames) {
    words.set(lists[name], at);
    at += lists[name].length;
  }
  for (const { length } of strings) words[at++] = length;
  const blob = new Uint8Array(words.byteLength + text.length);
  blob.set(new Uint8Array(words.buffer));
  blob.set(text, words.byteLength);
  return blob;
}

/** Takes apart what `writeSchemaViewBlob` wrote. */
export function readSchemaViewBlob(blob: Uint8Array): {
  readonly lists: Readonly<Record<ListName, NumberReader>>;
  readonly strings: string[];
} {
  // Numbers have to lie at a multiple of their size. (`slice` would not copy the bytes of a `Buffer`.)
  const { buffer, byteOffset, byteLength } = blob.byteOffset % 4 === 0 ? blob : new Uint8Array(blob);
  const words = new Int32Array(buffer, byteOffset, byteLength >> 2);
  const [foundMark, wordCount, stringCount] = words;
  if (foundMark !== mark || wordCount > words.length || wordCount < headerLength + stringCount) throw invalidBlob();

  let at = headerLength;
  const lists = {} as Record<ListName, NumberReader>;
  for (const [index, name] of listNames.entries()) {
    const end = at + words[3 + index];
    lists[name] = new NumberReader(words, at, end);
    at = end;
  }
  if (at + stringCount !== wordCount) throw invalidBlob();

  const text = new TextDecoder("utf-8", { ignoreBOM: true }).decode(blob.subarray(wordCount * 4));
  const strings: string[] = [];
  let start = 0;
  while (at < wordCount) {
    const end = start + words[at++];
    strings.push(text.slice(start, end));
    start = end;
  }
  if (start !== text.length) throw invalidBlob();
  return { lists, strings };
}

function invalidBlob(): EntoSchemaError {
  return new EntoSchemaError(EntoSchemaStatus.InvalidType, "SchemaView blob: the bytes are damaged or of another form");
}

/** Reads a list from its start to its end. */
export class NumberReader {
  private readonly words: Int32Array;
  private readonly end: number;
  private at: number;

  constructor(words: Int32Array, start: number, end: number) {
    this.words = words;
    this.at = start;
    this.end = end;
  }

  get isAtEnd(): boolean {
    return this.at >= this.end;
  }

  next(): number {
    return this.words[this.at++];
  }
}
