import { hash } from "node:crypto";
import { existsSync, mkdirSync } from "node:fs";
import { readdir, rm, stat } from "node:fs/promises";
import { join } from "node:path";
import { DbResult } from "#core/database/DbResult.ts";
import { CorvaneError } from "#core/errors/CorvaneError.ts";
import { SqliteConnection } from "#native/sqlite/SqliteConnection.ts";

export interface CloudCacheProps {
  readonly name: string;
  readonly rootDir: string;
  /** How much it may keep on the disk: a number with a unit letter, such as "50G". */
  readonly cacheSize?: string;
}

const units = new Map([
  ["K", 1024],
  ["M", 1024 ** 2],
  ["G", 1024 ** 3],
  ["T", 1024 ** 4],
]);

/** A folder with local copies of databases from containers. One process at a time has it. */
export class CloudCache {
  readonly name: string;
  readonly rootDir: string;
  /** In bytes. */
  readonly maxSize: number;
  /** Files that must stay, whatever the size: each user of the cache returns its own. */
  readonly users = new Set<() => Iterable<string>>();
  /** Files that are on their way from the cloud. */
  readonly transfers = new Map<string, Promise<void>>();
  private readonly claim: SqliteConnection;

  /** Throws with `QO_SQLITE_BUSY` when another process has the folder. */
  constructor({ name, rootDir, cacheSize = "10G" }: CloudCacheProps) {
    this.name = name;
    this.rootDir = rootDir;
    this.maxSize = parseSize(cacheSize);
    mkdirSync(rootDir, { recursive: true, mode: 0o700 });
    const path = join(rootDir, "cache.db");
    this.claim = new SqliteConnection(path, { create: !existsSync(path) });
    try {
      // The system drops a lock on a file together with its process.
      this.claim.execute("BEGIN EXCLUSIVE");
    } catch (error) {
      this.claim.close();
      throw error;
    }
  }

  /** Lets go of the folder; what is in it stays for the next time. */
  destroy(): void {
    this.claim.close();
  }

  /** The folder for the copies of one container. */
  folderOf(baseUri: string, containerId: string): string {
    const folder = join(this.rootDir, hash("sha256", JSON.stringify([baseUri, containerId])).slice(0, 32));
    mkdirSync(folder, { recursive: true });
    return folder;
  }

  /** Makes room, by removing what was unused for the longest time. */
  async trim(): Promise<void> {
    const files: { path: string; size: number; lastUse: number }[] = [];
    for (const name of await readdir(this.rootDir, { recursive: true })) {
      const path = join(this.rootDir, name);
      const found = await stat(path).catch(() => undefined);
      // A journal belongs to its database, which isn't whole without it.
      if (found?.isFile() && !name.endsWith("-journal")) files.push({ path, size: found.size, lastUse: found.mtimeMs });
    }
    let size = files.reduce((sum, file) => sum + file.size, 0);
    if (size <= this.maxSize) return;
    const needed = new Set([
      this.claim.path,
      ...this.transfers.keys(),
      ...[...this.users].flatMap((user) => [...user()]),
    ]);
    for (const file of files.sort((a, b) => a.lastUse - b.lastUse)) {
      if (size <= this.maxSize) return;
      if (needed.has(file.path)) continue;
      // One that is open can't be removed everywhere.
      await rm(file.path, { force: true }).then(
        () => (size -= file.size),
        () => {},
      );
    }
  }
}

function parseSize(text: string): number {
  const [, number, unit] = /^(\d+)([KMGT])$/.exec(text) ?? [];
  const factor = units.get(unit);
  if (!factor) throw new CorvaneError(DbResult.QO_SQLITE_MISUSE, `"${text}" is no cache size: expected one like "50G"`);
  return Number(number) * factor;
}
