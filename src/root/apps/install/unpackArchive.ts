import { createWriteStream } from "node:fs";
import { mkdir, rm } from "node:fs/promises";
import { dirname, join } from "node:path";
import { Transform } from "node:stream";
import { pipeline } from "node:stream/promises";
import { type Entry, openPromise } from "yauzl";
import { getEntryName } from "./getEntryName.ts";

/** How large an app may be once it is unpacked. */
const maxUnpackedBytes = 2 ** 31;

/**
 * Unpacks an archive into a new folder. It may hold plain files and folders only, and nothing that would lie outside.
 * Rejects otherwise, and leaves nothing behind.
 */
export async function unpackArchive(archive: string, folder: string, maxBytes = maxUnpackedBytes): Promise<void> {
  // It refuses "..", absolute paths and backslashes itself.
  const zip = await openPromise(archive, { strictFileNames: true, autoClose: false });
  const names = new Set<string>();
  let left = maxBytes;
  try {
    await mkdir(folder, { recursive: true });
    for await (const entry of zip.eachEntry()) {
      const fileName = getEntryName(entry);
      checkEntry(entry, fileName, names);
      const path = join(folder, fileName);
      if (fileName.endsWith("/")) {
        await mkdir(path, { recursive: true });
        continue;
      }
      await mkdir(dirname(path), { recursive: true });
      const count = new Transform({
        transform(piece: Uint8Array, _encoding, done) {
          left -= piece.length;
          done(left < 0 ? new Error(`The archive holds more than ${maxBytes} bytes`) : null, piece);
        },
      });
      await pipeline(await zip.openReadStreamPromise(entry), count, createWriteStream(path, { flags: "wx" }));
    }
  } catch (error) {
    await rm(folder, { recursive: true, force: true });
    throw error;
  } finally {
    zip.close();
  }
}

/** Unix archives tell the kind of a file in these bits of its attributes. */
const fileKindMask = 0o170000;
const plainKinds = [0, 0o100000, 0o040000];

function checkEntry({ externalFileAttributes, versionMadeBy }: Entry, fileName: string, names: Set<string>): void {
  const isFromUnix = versionMadeBy >> 8 === 3;
  const kind = isFromUnix ? (externalFileAttributes >>> 16) & fileKindMask : 0;
  if (!plainKinds.includes(kind)) throw new Error(`"${fileName}" in the archive is neither a file nor a folder`);
  // Some file systems take names for equal that differ only in case, or in how accents are written.
  const name = fileName.normalize("NFC").toLowerCase().replace(/\/$/, "");
  if (names.has(name)) throw new Error(`"${fileName}" is in the archive twice`);
  names.add(name);
}
