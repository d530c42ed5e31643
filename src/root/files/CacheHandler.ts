import { readdir, rm, stat } from "node:fs/promises";
import { dirname, join } from "node:path";
import { LogCategory } from "#common/host/LogCategory.ts";
import { CorvaneError } from "#core/errors/CorvaneError.ts";
import { Logger } from "#core/logging/Logger.ts";
import { FileHandlerError } from "./FileHandlerError.ts";
import { isTemporaryNameOf } from "./FileHandlerIO.ts";
import { JSONFileHandler } from "./JSONFileHandler.ts";
import { abandonedAfterMs, withFileLock } from "./withFileLock.ts";

/** How soon changes are written to the disk. */
const flushDelayMs = 2000;

/** Gives the new contents from the present ones. It may run again after a failed write, so it changes nothing else. */
export type CacheUpdate<T> = (contents: T) => T;

export type CacheAction = "Read" | "Write";

export interface CachePerformanceTracking<T> {
  send(action: CacheAction, durationMs: number, metadata: object): void | Promise<void>;
  getMetadata?(action: CacheAction, contents: T): object;
}

export interface CacheHandlerOptions<T> {
  /** The contents when there is no usable file. */
  getDefaultValue(): T;
  /** Whether a file's contents have the expected form; without it any JSON is taken. */
  validate?(contents: unknown): boolean;
  /** Called with the times that the first read and the first write took. */
  readonly performanceTracking?: CachePerformanceTracking<T>;
  /** How long to wait for another process that uses the file; a second unless given. */
  readonly patienceMs?: number;
}

/**
 * A JSON cache file that several processes update. An update is a function; updates that come close together
 * share one write, and a lock beside the file lets one process at a time read, change and replace it.
 * Nothing here fails its caller: a cache that can't be used counts as empty.
 */
export class CacheHandler<T> {
  readonly path: string;
  /** Updates that aren't in the file yet, oldest first. */
  readonly pendingUpdates: CacheUpdate<T>[] = [];
  private readonly options: CacheHandlerOptions<T>;
  private readonly file: JSONFileHandler;
  private readonly tracked = new Set<CacheAction>();
  private flushing: Promise<T | undefined> | undefined;
  private timer: NodeJS.Timeout | undefined;

  constructor(path: string, options: CacheHandlerOptions<T>) {
    this.path = path;
    this.options = options;
    this.file = new JSONFileHandler(path);
    void this.deleteAbandonedFiles();
  }

  /** Whether updates wait to be written, or are being written. */
  get hasUnwrittenUpdates(): boolean {
    return this.pendingUpdates.length > 0 || this.flushing !== undefined;
  }

  /** Queues an update and writes it soon. */
  update(update: CacheUpdate<T>): void {
    this.pendingUpdates.push(update);
    this.scheduleFlush();
  }

  /** Writes the queued updates after two seconds, together with those that come meanwhile. */
  scheduleFlush(): void {
    this.timer ??= setTimeout(() => {
      this.timer = undefined;
      void this.flushCache();
    }, flushDelayMs).unref();
  }

  /** Writes all queued updates now. Returns the file's new contents; `undefined` when it failed and the updates wait on. */
  async flushCache(): Promise<T | undefined> {
    if (this.flushing) {
      await this.flushing;
      return this.flushCache();
    }
    clearTimeout(this.timer);
    this.timer = undefined;
    this.flushing = this.flush(this.pendingUpdates.splice(0)).finally(() => {
      this.flushing = undefined;
    });
    return this.flushing;
  }

  /** The contents with all queued updates, or the default value when they can't be read. */
  async getCached(): Promise<T> {
    if (this.pendingUpdates.length > 0) {
      const flushed = await this.flushCache();
      if (flushed !== undefined) return flushed;
    }
    try {
      return await this.withLock(() => this.readContents());
    } catch (error) {
      this.logError("Failed to read cache", error);
      return this.options.getDefaultValue();
    }
  }

  private async flush(updates: readonly CacheUpdate<T>[]): Promise<T | undefined> {
    try {
      return await this.withLock(async () => {
        const contents = this.applyUpdates(await this.readContents(), updates);
        if (updates.length > 0) await this.writeContents(contents);
        return contents;
      });
    } catch (error) {
      this.pendingUpdates.unshift(...updates);
      this.logError("Failed to write cache", error);
      return undefined;
    }
  }

  /** An update that throws is skipped: kept, it would block all later ones for good. */
  private applyUpdates(contents: T, updates: readonly CacheUpdate<T>[]): T {
    for (const update of updates) {
      try {
        contents = update(contents);
      } catch (error) {
        this.logError("Skipped a faulty cache update", error);
      }
    }
    return contents;
  }

  private withLock<R>(action: () => Promise<R>): Promise<R> {
    const onLost = (message: string, error: unknown) => this.logError(message, error);
    return withFileLock(this.path, { patienceMs: this.options.patienceMs, onLost }, action);
  }

  private async readContents(): Promise<T> {
    const start = performance.now();
    const contents = await this.readFile();
    await this.track("Read", performance.now() - start, contents);
    return contents;
  }

  private async readFile(): Promise<T> {
    if ((await this.getFileSize()) === 0) return this.options.getDefaultValue();
    try {
      const contents = await this.file.read({ writeOnRecover: false });
      // The owner of the cache has checked the form, or trusts its own file.
      if (this.options.validate?.(contents) ?? true) return contents as T;
      await this.drop("Cache file contents don't match the expected format, dropping it");
    } catch (error) {
      if (!FileHandlerError.isError(error, ["file-recover-error", "file-transform-error"])) throw error;
      await this.drop("Cache file is corrupted beyond recovery, dropping it", error);
    }
    return this.options.getDefaultValue();
  }

  private async writeContents(contents: T): Promise<void> {
    const start = performance.now();
    await this.file.write(contents);
    await this.track("Write", performance.now() - start, contents);
  }

  private async drop(reason: string, cause?: unknown): Promise<void> {
    Logger.logWarning(LogCategory.RootCache, reason, this.describe(cause));
    try {
      await rm(this.path, { force: true });
    } catch (error) {
      const message = "Failed to delete the dropped cache file, it may be retried on the next write";
      Logger.logWarning(LogCategory.RootCache, message, this.describe(error));
    }
  }

  private async track(action: CacheAction, durationMs: number, contents: T): Promise<void> {
    const tracking = this.options.performanceTracking;
    if (!tracking || this.tracked.has(action)) return;
    this.tracked.add(action);
    try {
      const fileSizeBytes = await this.getFileSize();
      await tracking.send(action, durationMs, { fileSizeBytes, ...tracking.getMetadata?.(action, contents) });
    } catch (error) {
      this.tracked.delete(action);
      const message = "Failed to report cache performance telemetry";
      Logger.logWarning(LogCategory.RootCache, message, { ...this.describe(error), action });
    }
  }

  /** In bytes; 0 when there is no file. */
  private async getFileSize(): Promise<number> {
    try {
      return (await stat(this.path)).size;
    } catch (error) {
      if (error instanceof Error && "code" in error && error.code === "ENOENT") return 0;
      throw error;
    }
  }

  private async deleteAbandonedFiles(): Promise<void> {
    const folder = dirname(this.path);
    const names = await readdir(folder).catch(() => []);
    for (const name of names) {
      if (!isTemporaryNameOf(this.path, name)) continue;
      try {
        const path = join(folder, name);
        if ((await stat(path)).mtimeMs < Date.now() - abandonedAfterMs) await rm(path);
      } catch {
        // Its writer was alive after all, or the next start tries again.
      }
    }
  }

  private logError(message: string, error: unknown): void {
    Logger.logError(LogCategory.RootCache, message, this.describe(error));
  }

  private describe(error: unknown): object {
    return { path: this.path, error: CorvaneError.getErrorMessage(error) };
  }
}
