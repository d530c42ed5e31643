import { readFile } from "node:fs/promises";
import { type Entry, fromBufferPromise } from "yauzl";
import { getEntryName } from "./getEntryName.ts";

export interface ZipReader {
  /** The paths of all files in the archive. */
  entries(): string[];
  /** The archive itself. */
  buffer(): Buffer;
  read(entryPath: string): Promise<string>;
  readAsBuffer(entryPath: string): Promise<Buffer>;
}

/** More than any file that is read whole has. */
const maxEntryBytes = 64 * 2 ** 20;

/** Reads a whole archive into memory. */
export async function readZip(zipPath: string): Promise<ZipReader> {
  const archive = await readFile(zipPath);
  const zip = await fromBufferPromise(archive, { strictFileNames: true });
  const entries = new Map<string, Entry>();
  for await (const entry of zip.eachEntry()) if (!entry.fileName.endsWith("/")) entries.set(getEntryName(entry), entry);

  const readAsBuffer = async (entryPath: string): Promise<Buffer> => {
    const entry = entries.get(entryPath);
    if (!entry) throw new Error(`Entry not found in archive: "${entryPath}"`);
    if (entry.uncompressedSize > maxEntryBytes) throw new Error(`"${entryPath}" in the archive is too large`);
    const pieces: Buffer[] = [];
    for await (const piece of await zip.openReadStreamPromise(entry)) pieces.push(piece);
    return Buffer.concat(pieces);
  };
  return {
    entries: () => [...entries.keys()],
    buffer: () => archive,
    read: async (entryPath) => (await readAsBuffer(entryPath)).toString(),
    readAsBuffer,
  };
}
