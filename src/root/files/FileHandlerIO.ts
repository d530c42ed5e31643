import { createHash, randomUUID } from "node:crypto";
import {
  cpSync,
  createReadStream,
  createWriteStream,
  existsSync,
  mkdirSync,
  promises,
  readFileSync,
  renameSync,
  rmSync,
  writeFileSync,
} from "node:fs";
import { basename, dirname, join } from "node:path";
import { Readable } from "node:stream";
import { pipeline } from "node:stream/promises";
import { FileHandlerError } from "./FileHandlerError.ts";

export { readdirSync } from "node:fs";
export { readdir } from "node:fs/promises";

interface AssertOptions {
  /** Whether a missing path is an error; true unless given. */
  readonly throws?: boolean;
}

/**
 * File operations that fail with a `FileHandlerError`.
 * Files are written whole: under a temporary name first, then renamed, so a file is never seen half written.
 */
export const FileHandlerIO = {
  async assertPathExists(path: string, { throws = true }: AssertOptions = {}): Promise<boolean> {
    const exists = await fileExists(path);
    if (!exists && throws) throw new FileHandlerError("file-not-found-error", { path });
    return exists;
  },

  assertPathExistsSync(path: string, { throws = true }: AssertOptions = {}): boolean {
    const exists = existsSync(path);
    if (!exists && throws) throw new FileHandlerError("file-not-found-error", { path });
    return exists;
  },

  /** Reads a text file. */
  async readFile(path: string, encoding: BufferEncoding = "utf8"): Promise<string> {
    try {
      return await promises.readFile(path, encoding);
    } catch (cause) {
      throw accessError(path, cause);
    }
  },

  readFileSync(path: string, encoding: BufferEncoding = "utf8"): string {
    try {
      return readFileSync(path, encoding);
    } catch (cause) {
      throw accessError(path, cause);
    }
  },

  /** Writes a file and the folders it needs. `mode` limits who may read it. */
  async writeFile(
    path: string,
    data: string | Uint8Array,
    encoding: BufferEncoding = "utf8",
    mode?: number,
  ): Promise<void> {
    const temporary = getTemporaryPath(path);
    try {
      await promises.mkdir(dirname(path), { recursive: true });
      await promises.writeFile(temporary, data, { encoding, mode, flush: true });
      await promises.rename(temporary, path);
    } catch (cause) {
      await promises.rm(temporary, { force: true }).catch(() => {});
      throw accessError(path, cause);
    }
  },

  writeFileSync(path: string, data: string | Uint8Array, encoding: BufferEncoding = "utf8", mode?: number): void {
    const temporary = getTemporaryPath(path);
    try {
      mkdirSync(dirname(path), { recursive: true });
      writeFileSync(temporary, data, { encoding, mode, flush: true });
      renameSync(temporary, path);
    } catch (cause) {
      removeSync(temporary);
      throw accessError(path, cause);
    }
  },

  /** Deletes a file; one that is already gone is no error. */
  async deleteFile(path: string): Promise<void> {
    try {
      await promises.rm(path, { force: true });
    } catch (cause) {
      throw accessError(path, cause);
    }
  },

  deleteFileSync(path: string): void {
    try {
      rmSync(path, { force: true });
    } catch (cause) {
      throw accessError(path, cause);
    }
  },

  /** Moves a file or folder, also to another disk. What lies at the destination is replaced, or kept on failure. */
  async move(source: string, destination: string): Promise<void> {
    await FileHandlerIO.assertPathExists(source);
    const staged = getTemporaryPath(destination);
    const replaced = getTemporaryPath(destination);
    try {
      await promises.mkdir(dirname(destination), { recursive: true });
      let from = source;
      try {
        await promises.rename(source, destination);
        return;
      } catch (error) {
        if (getCode(error) === "EXDEV") {
          await promises.cp(source, staged, copyOptions);
          from = staged;
        }
      }
      const replaces = await fileExists(destination);
      if (replaces) await promises.rename(destination, replaced);
      try {
        await promises.rename(from, destination);
      } catch (error) {
        if (replaces) await promises.rename(replaced, destination);
        throw error;
      }
      // What was replaced is hidden rubbish now, even if something holds on to it.
      await promises.rm(replaced, { recursive: true, force: true }).catch(() => {});
      if (from === staged) await promises.rm(source, { recursive: true });
    } catch (cause) {
      await promises.rm(staged, { recursive: true, force: true }).catch(() => {});
      throw new FileHandlerError("file-move-error", { source, destination, cause });
    }
  },

  moveSync(source: string, destination: string): void {
    FileHandlerIO.assertPathExistsSync(source);
    const staged = getTemporaryPath(destination);
    const replaced = getTemporaryPath(destination);
    try {
      mkdirSync(dirname(destination), { recursive: true });
      let from = source;
      try {
        renameSync(source, destination);
        return;
      } catch (error) {
        if (getCode(error) === "EXDEV") {
          cpSync(source, staged, copyOptions);
          from = staged;
        }
      }
      const replaces = existsSync(destination);
      if (replaces) renameSync(destination, replaced);
      try {
        renameSync(from, destination);
      } catch (error) {
        if (replaces) renameSync(replaced, destination);
        throw error;
      }
      removeSync(replaced);
      if (from === staged) rmSync(source, { recursive: true });
    } catch (cause) {
      removeSync(staged);
      throw new FileHandlerError("file-move-error", { source, destination, cause });
    }
  },

  /**
   * Saves the body of a response as a file, which appears under its name only when its checksum is right.
   * `algorithm` names a hash, such as "sha256"; `expectedChecksum` is hexadecimal. What has come before a download breaks off
   * stays in `part`, if one is given: a response with status 206 goes on with it.
   */
  async handleDownloadWithChecksum(
    response: Response,
    path: string,
    expectedChecksum: string,
    algorithm: string,
    part?: string,
  ): Promise<void> {
    const hash = createHash(algorithm);
    const temporary = part ?? getTemporaryPath(path);
    const isContinued = part !== undefined && response.status === 206;
    let isWhole = false;
    try {
      await promises.mkdir(dirname(path), { recursive: true });
      if (isContinued) for await (const chunk of createReadStream(part)) hash.update(chunk);
      await pipeline(
        response.body ? Readable.fromWeb(response.body) : Readable.from([]),
        async function* (chunks: AsyncIterable<Uint8Array>) {
          for await (const chunk of chunks) {
            hash.update(chunk);
            yield chunk;
          }
        },
        createWriteStream(temporary, { flags: isContinued ? "a" : "w", flush: true }),
      );
      isWhole = true;
      const expected = expectedChecksum.toLowerCase();
      const actual = hash.digest("hex");
      if (actual !== expected) throw new FileHandlerError("file-checksum-mismatch-error", { expected, actual });
      await promises.rename(temporary, path);
    } catch (error) {
      if (isWhole || part === undefined) await promises.rm(temporary, { force: true }).catch(() => {});
      throw error;
    }
  },
};

const copyOptions = { recursive: true, preserveTimestamps: true, verbatimSymlinks: true };

export async function fileExists(path: string): Promise<boolean> {
  return promises.access(path).then(
    () => true,
    () => false,
  );
}

/** A new name beside `path` for what isn't finished yet: hidden, and recognised by `isTemporaryNameOf`. */
export function getTemporaryPath(path: string): string {
  return join(dirname(path), `.${basename(path)}.${randomUUID()}.tmp`);
}

/** Whether a name in the folder of `path` was made by `getTemporaryPath` for it. */
export function isTemporaryNameOf(path: string, name: string): boolean {
  const start = `.${basename(path)}.`;
  return name.startsWith(start) && /^[0-9a-f-]{36}\.tmp$/.test(name.slice(start.length));
}

/** Removes what is of no use any more, if it can be. */
function removeSync(path: string): void {
  try {
    rmSync(path, { recursive: true, force: true });
  } catch {
    // It is hidden, and harmless where it lies.
  }
}

function accessError(path: string, cause: unknown): FileHandlerError {
  if (getCode(cause) === "ENOENT") return new FileHandlerError("file-not-found-error", { path });
  return new FileHandlerError("file-access-error", { path, cause });
}

function getCode(error: unknown): unknown {
  return error instanceof Error && "code" in error ? error.code : undefined;
}
