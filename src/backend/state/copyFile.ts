import { constants, link, copyFile as nodeCopyFile, open, rename, rm } from "node:fs/promises";
import { crc32 } from "node:zlib";
import { VarnixError } from "#common/VarnixError.ts";
import { ChangeSetStatus } from "#core/errors/ChangeSetStatus.ts";
import { Guid } from "#core/ids/Guid.ts";

/** Whether a download goes on. */
export const ProgressStatus = { Continue: 0, Abort: 1 } as const;
export type ProgressStatus = (typeof ProgressStatus)[keyof typeof ProgressStatus];

/** Called with the bytes received so far and the total. Returns whether the download goes on. */
export type ProgressFunction = (loaded: number, total: number) => ProgressStatus;

/** Bytes that are copied at a time. A copy can be ended between them. */
const chunkSize = 2 ** 23;

/**
 * Copies a file that is to stay, and returns its checksum. Under its name there is never half a file: it is there once all of
 * it is on the disk. `onCopied` is called with the size of each piece; throwing ends the copy.
 */
export async function copyFile(source: string, target: string, onCopied?: (bytes: number) => void): Promise<number> {
  const unfinished = `${target}.${Guid.createValue()}.new`;
  let checksum = 0;
  try {
    await using from = await open(source);
    {
      await using to = await open(unfinished, "wx");
      const { size } = await from.stat();
      const buffer = Buffer.allocUnsafe(Math.max(Math.min(size, chunkSize), 1));
      for (;;) {
        const { bytesRead } = await from.read(buffer);
        if (bytesRead === 0) break;
        const piece = buffer.subarray(0, bytesRead);
        await to.writeFile(piece);
        checksum = crc32(piece, checksum);
        onCopied?.(bytesRead);
      }
      await to.sync();
    }
    await rename(unfinished, target);
    return checksum;
  } catch (error) {
    await rm(unfinished, { force: true });
    throw error;
  }
}

/** Returns the checksum of a file, as `copyFile` does. */
export async function readChecksum(path: string): Promise<number> {
  await using file = await open(path);
  let checksum = 0;
  const buffer = Buffer.allocUnsafe(chunkSize);
  for (;;) {
    const { bytesRead } = await file.read(buffer);
    if (bytesRead === 0) return checksum;
    checksum = crc32(buffer.subarray(0, bytesRead), checksum);
  }
}

/** How many files are copied at the same time. */
const filesAtOnce = 16;

/**
 * Puts many small files into a temporary folder too, for reading. Where possible they are the same files under a second
 * name, which takes a tenth of the time to make and to delete. After a failure, some of them may be incomplete.
 */
export async function shareFiles(
  files: readonly { readonly source: string; readonly target: string; readonly size: number }[],
  onCopied: (bytes: number) => void,
): Promise<void> {
  for (let first = 0; first < files.length; first += filesAtOnce)
    await Promise.all(
      files.slice(first, first + filesAtOnce).map(async ({ source, target, size }) => {
        // The folder may be on another disk.
        await link(source, target).catch(() => nodeCopyFile(source, target, constants.COPYFILE_FICLONE));
        onCopied(size);
      }),
    );
}

/** Returns a function that adds up received bytes and reports them. It throws when the download is cancelled. */
export function reportProgress(total: number, onProgress: ProgressFunction | undefined): (bytes: number) => void {
  let loaded = 0;
  return (bytes) => {
    loaded += bytes;
    if (onProgress?.(loaded, total) === ProgressStatus.Abort)
      throw new VarnixError(ChangeSetStatus.DownloadCancelled, "The download was cancelled");
  };
}
