import { createHash } from "node:crypto";
import { mkdirSync, readdirSync, readFileSync, rmSync, statSync, writeFileSync } from "node:fs";
import { join } from "node:path";
import { ContentFlags } from "#common/tile/TileOptions.ts";
import { Logger } from "#core/logging/Logger.ts";

/** Where tiles of one model file are kept on the disk, and how many bytes they may take. */
export interface TileStoreProps {
  readonly path: string;
  readonly maxSize: number;
}

/** Changes with the form of tiles and of what is stored: files of other versions are of no use. */
const tileCacheVersion = 97;

const suffix = `.${tileCacheVersion}.tiles`;

let folder: string | undefined;
let maxSize = 0;

/**
 * Keeps tiles on the disk from now on, those of each model in a file.
 * @param bytes for all files together; with 0, none are kept
 */
export function setMaxTileCacheSize(bytes: number, cacheFolder: string): void {
  folder = bytes > 0 ? cacheFolder : undefined;
  maxSize = bytes;
  if (!folder) return;
  try {
    mkdirSync(folder, { recursive: true });
    removeOldest(folder, bytes);
  } catch (error) {
    // Without them, views only take longer to appear.
    Logger.logWarning("VarnixNative.Tiles", `The tile caches in ${folder} can't be used`, { error: String(error) });
  }
}

/** `undefined` when no tiles are kept. */
export function findTileStore(modelPath: string): TileStoreProps | undefined {
  if (!folder || modelPath === ":memory:") return undefined;
  const name = createHash("sha1").update(modelPath).digest("hex").slice(0, 20);
  return { path: join(folder, `${name}${suffix}`), maxSize };
}

let pageFlags: number | undefined;

/** Notes the flags of a tile that a page has asked for: they depend on its graphics card. */
export function notePageFlags(flags: number): void {
  if (!folder || flags === pageFlags) return;
  pageFlags = flags;
  try {
    writeFileSync(join(folder, flagsName), String(flags));
  } catch {
    // The next process prepares tiles for other pages.
  }
}

/** Whether pages on this machine ask for tiles with instances. */
export function doPagesDrawInstances(): boolean {
  if (folder && pageFlags === undefined)
    try {
      pageFlags = Number(readFileSync(join(folder, flagsName), "utf8"));
    } catch {
      // No page has asked for a tile yet.
    }
  return pageFlags === undefined || (pageFlags & ContentFlags.AllowInstancing) !== 0;
}

const flagsName = "pageFlags";

/**
 * Removes the files that weren't written for longest, until the others are small enough together. Those of other versions go
 * a day after they were written last: a host of such a version may run beside this one.
 */
function removeOldest(folder: string, bytes: number): void {
  const files = readdirSync(folder)
    .filter((name) => name.endsWith(".tiles"))
    .flatMap((name) => {
      const path = join(folder, name);
      // Another host may have removed it meanwhile.
      const status = statSync(path, { throwIfNoEntry: false });
      return status ? [{ path, size: status.size, time: status.mtimeMs }] : [];
    })
    .sort((a, b) => b.time - a.time);
  const yesterday = Date.now() - 86_400_000;
  let sum = 0;
  for (const { path, size, time } of files) {
    sum += size;
    const isOutdated = !path.endsWith(suffix) && time < yesterday;
    if (sum > bytes || isOutdated) for (const end of ["", "-wal", "-shm"]) rmSync(path + end, { force: true });
  }
}
