import { createHash } from "node:crypto";
import { createReadStream, readFileSync, renameSync, rmSync, statSync, writeFileSync } from "node:fs";
import { pipeline } from "node:stream/promises";
import { brotliDecompressSync, zstdCompressSync, zstdDecompressSync } from "node:zlib";
import { ChangesetType } from "#common/element/ChangesetProps.ts";
import { CorvaneError } from "#core/errors/CorvaneError.ts";
import { VarnixStatus } from "#core/errors/VarnixStatus.ts";
import { isTableChange, type TableChange } from "#native/schema/tableChanges.ts";

/** What a changeset file says of its changes. */
export interface ChangesetHeader {
  readonly parentId: string;
  readonly changesType: ChangesetType;
  readonly description: string;
  readonly briefcaseId: number;
  /** The marks of the transactions that it was made of. Older changesets list none. */
  readonly txns?: readonly string[];
  /** Made before the rows change. */
  readonly tableChanges: readonly TableChange[];
  /** Bytes of the changes, unpacked. */
  readonly uncompressedSize: number;
}

export interface ChangesetContent extends ChangesetHeader {
  readonly id: string;
  /** Bytes of the file. */
  readonly size: number;
  readonly changes: Uint8Array;
}

// "QVFC", the length of the header as 32 bits (low byte first), the header as JSON, the changes packed by Zstandard.
const magic = Buffer.from("QVFC");
const zstdMagic = Buffer.of(0x28, 0xb5, 0x2f, 0xfd);
const headerStart = 8;
const idHash = "sha256";
/** Hexadecimal digits. */
const idLength = 40;
/** Files with fewer bytes are read at once to compute their ids. */
const smallFile = 2 ** 20;
/** Bytes of unpacked changes for each byte of the file, at most: a small file must not fill the memory of all who read it. */
const maxRatio = 100;
/** Bytes that any file may unpack to. */
const alwaysUnpacked = 2 ** 26;

/** Writes a changeset file and returns its id, which follows from all that is in the file, and its size. */
export function writeChangesetFile(
  path: string,
  header: Omit<ChangesetHeader, "uncompressedSize">,
  changes: Uint8Array,
): { readonly id: string; readonly size: number } {
  // Brotli takes eight times as long for the same size.
  const packed = zstdCompressSync(changes);
  const text = JSON.stringify({ ...header, uncompressedSize: changes.length });
  // Blanks after the header make up for what is packed too well: see `maxRatio`.
  const blanks = changes.length > alwaysUnpacked ? Math.ceil(changes.length / maxRatio) - packed.length : 0;
  const json = Buffer.from(text.padEnd(text.length + Math.max(blanks, 0)));
  const length = Buffer.alloc(4);
  length.writeUInt32LE(json.length);
  const bytes = Buffer.concat([magic, length, json, packed]);
  // Under its name there is never half a file.
  const unfinished = `${path}.new`;
  try {
    writeFileSync(unfinished, bytes);
    renameSync(unfinished, path);
  } catch (error) {
    rmSync(unfinished, { force: true });
    throw error;
  }
  return { id: idOf(bytes), size: bytes.length };
}

/** Reads a changeset file. Throws, naming the file, when anything in it is not as it was written. */
export function readChangesetFile(path: string): ChangesetContent {
  return readFile(path, (bytes, header, packed) => {
    if (header.uncompressedSize > Math.max(alwaysUnpacked, bytes.length * maxRatio))
      throw new Error(`its ${bytes.length} bytes would unpack to ${header.uncompressedSize}`);
    // Older hubs have changesets that Brotli packed.
    const unpack = packed.subarray(0, zstdMagic.length).equals(zstdMagic) ? zstdDecompressSync : brotliDecompressSync;
    const changes = unpack(packed, { maxOutputLength: Math.max(header.uncompressedSize, 1) });
    return { ...header, id: idOf(bytes), size: bytes.length, changes };
  });
}

/** Reads what a changeset file says of its changes, without unpacking them. */
export function readChangesetHeader(path: string): ChangesetHeader {
  return readFile(path, (_, header) => header);
}

/** Returns the id that follows from all that is in a changeset file now, whatever it was when it was written. */
export async function readChangesetId(path: string): Promise<string> {
  // Most are small: reading one at once takes a tenth of the time.
  if (statSync(path).size < smallFile) return idOf(readFileSync(path));
  const hash = createHash(idHash);
  await pipeline(createReadStream(path), hash);
  return hash.digest("hex").slice(0, idLength);
}

function readFile<T>(path: string, read: (bytes: Buffer, header: ChangesetHeader, packed: Buffer) => T): T {
  const bytes = readFileSync(path);
  try {
    if (!bytes.subarray(0, magic.length).equals(magic)) throw new Error("it is no changeset file");
    const headerEnd = headerStart + bytes.readUInt32LE(magic.length);
    return read(bytes, readHeader(bytes.toString("utf8", headerStart, headerEnd)), bytes.subarray(headerEnd));
  } catch (error) {
    const reason = error instanceof Error ? error.message : String(error);
    throw new CorvaneError(VarnixStatus.ValidationFailed, `The changeset file ${path} can't be read: ${reason}`);
  }
}

function readHeader(json: string): ChangesetHeader {
  const header: Partial<ChangesetHeader> = JSON.parse(json);
  const { parentId, changesType, description, briefcaseId, txns = [], tableChanges, uncompressedSize } = header;
  if (
    typeof parentId !== "string" ||
    typeof description !== "string" ||
    typeof briefcaseId !== "number" ||
    !Number.isSafeInteger(uncompressedSize) ||
    !Array.isArray(txns) ||
    !Array.isArray(tableChanges) ||
    !tableChanges.every(isTableChange) ||
    !Object.values(ChangesetType).some((type) => type === changesType)
  )
    throw new Error("its header is incomplete");
  return header as ChangesetHeader;
}

function idOf(bytes: Uint8Array): string {
  return createHash(idHash).update(bytes).digest("hex").slice(0, idLength);
}
