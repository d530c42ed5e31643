import { copyFileSync, existsSync, lstatSync, mkdirSync, readdirSync, rmdirSync, rmSync } from "node:fs";
import { open } from "node:fs/promises";

/** What a path is. Times are in milliseconds since 1970. */
export interface VarnixJsFsStats {
  /** In bytes. */
  readonly size: number;
  readonly atimeMs: number;
  readonly mtimeMs: number;
  readonly birthtimeMs: number;
  readonly isDirectory: boolean;
  readonly isFile: boolean;
  readonly isSocket: boolean;
  readonly isSymbolicLink: boolean;
  /** Its owner may not write to it. */
  readonly isReadOnly: boolean;
}

/** The file system, as the apps of the backend see it. */
export const VarnixJsFs = {
  existsSync: (path: string): boolean => existsSync(path),
  /** A folder goes with all that is in it. */
  removeSync: (path: string): void => rmSync(path, { recursive: true }),
  /** The names of what is in a folder. */
  readdirSync: (path: string): string[] => readdirSync(path),
  /** Removes an empty folder. */
  rmdirSync: (path: string): void => rmdirSync(path),
  /** Makes a folder, with those that it is in. */
  recursiveMkDirSync: (path: string): void => void mkdirSync(path, { recursive: true }),
  copySync: (from: string, to: string): void => copyFileSync(from, to),

  /** `undefined` when there is nothing. Describes a link itself, not where it leads. */
  lstatSync(path: string): VarnixJsFsStats | undefined {
    const stats = lstatSync(path, { throwIfNoEntry: false });
    if (!stats) return undefined;
    const { size, atimeMs, mtimeMs, birthtimeMs, mode } = stats;
    return {
      size,
      atimeMs,
      mtimeMs,
      birthtimeMs,
      isDirectory: stats.isDirectory(),
      isFile: stats.isFile(),
      isSocket: stats.isSocket(),
      isSymbolicLink: stats.isSymbolicLink(),
      isReadOnly: (mode & 0o200) === 0,
    };
  },

  /** The lines of a text, read as they are asked for. */
  async *readLines(path: string): AsyncGenerator<string> {
    const file = await open(path);
    yield* file.readLines();
  },
} as const;
