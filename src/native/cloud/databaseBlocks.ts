import { constants, existsSync, statSync } from "node:fs";
import { open, rename } from "node:fs/promises";
import { DbResult } from "#core/database/DbResult.ts";
import { CorvaneError } from "#core/errors/CorvaneError.ts";
import type { CloudStorage } from "./CloudStorage.ts";
import type { StoredDatabase } from "./ContainerManifest.ts";
import { hashBlock } from "./hashBlock.ts";

/** Called with the number of bytes that have arrived, and of all. Any result but nothing and 0 ends the transfer. */
export type TransferProgress = (loaded: number, total: number) => number | undefined;

/** How many blocks are on their way at the same time. */
const parallelBlocks = 8;

/** Writes a file to a container. Blocks that it is `known` to have stay at home. The caller then names the database. */
export async function uploadBlocks(
  storage: CloudStorage,
  path: string,
  blockSize: number,
  known: Set<string>,
  onProgress?: TransferProgress,
): Promise<StoredDatabase> {
  for (const log of [`${path}-wal`, `${path}-journal`])
    if (existsSync(log) && statSync(log).size > 0)
      throw new CorvaneError(DbResult.QO_SQLITE_BUSY, `${path} can't be uploaded while it is being written`);
  const file = await open(path);
  try {
    const { size } = await file.stat();
    const blocks = new Array<string>(Math.ceil(size / blockSize));
    const report = reporter(size, onProgress);
    await inParallel(blocks.length, async (index) => {
      const bytes = Buffer.allocUnsafeSlow(Math.min(blockSize, size - index * blockSize));
      const { bytesRead } = await file.read(bytes, 0, bytes.length, index * blockSize);
      if (bytesRead !== bytes.length)
        throw new CorvaneError(DbResult.QO_SQLITE_BUSY, `${path} became shorter while it was uploaded`);
      const name = hashBlock(bytes);
      blocks[index] = name;
      if (!known.has(name)) {
        known.add(name);
        await storage.writeBlock(name, bytes);
      }
      report(bytes.length);
    });
    return { size, blocks };
  } finally {
    await file.close();
  }
}

/**
 * Reads a database of a container into a file. What `target` has already plus ".part", from an attempt before or an
 * older state, isn't read again. The file appears when it is complete.
 */
export async function downloadBlocks(
  storage: CloudStorage,
  { size, blocks }: StoredDatabase,
  blockSize: number,
  target: string,
  onProgress?: TransferProgress,
): Promise<void> {
  const partial = `${target}.part`;
  const file = await open(partial, constants.O_RDWR | constants.O_CREAT, 0o600);
  try {
    const { size: oldSize } = await file.stat();
    const report = reporter(size, onProgress);
    await inParallel(blocks.length, async (index) => {
      const [name, offset] = [blocks[index], index * blockSize];
      const length = Math.min(blockSize, size - offset);
      if (offset + length <= oldSize) {
        const old = Buffer.allocUnsafeSlow(length);
        await file.read(old, 0, length, offset);
        if (hashBlock(old) === name) return report(length);
      }
      const bytes = await storage.readBlock(name);
      if (!bytes) throw new CorvaneError(DbResult.QO_SQLITE_NOTFOUND, `Block ${name} is no longer in its container`);
      if (bytes.length !== length || hashBlock(bytes) !== name)
        throw new CorvaneError(DbResult.QO_SQLITE_CORRUPT, `Block ${name} arrived damaged`);
      await file.write(bytes, 0, length, offset);
      report(length);
    });
    await file.truncate(size);
    await file.sync();
  } finally {
    await file.close();
  }
  await rename(partial, target);
}

function reporter(total: number, onProgress: TransferProgress | undefined): (bytes: number) => void {
  let loaded = 0;
  return (bytes) => {
    loaded += bytes;
    if (onProgress?.(loaded, total)) throw new CorvaneError(DbResult.QO_SQLITE_INTERRUPT, "The transfer was cancelled");
  };
}

/** Does some of the work at a time; after a failure, nothing new is begun. */
async function inParallel(count: number, work: (index: number) => Promise<void>): Promise<void> {
  let next = 0;
  const lane = async () => {
    while (next < count) {
      try {
        await work(next++);
      } catch (error) {
        next = count;
        throw error;
      }
    }
  };
  const lanes = Array.from({ length: Math.min(parallelBlocks, count) }, lane);
  const failure = (await Promise.allSettled(lanes)).find((result) => result.status === "rejected");
  if (failure) throw failure.reason;
}
