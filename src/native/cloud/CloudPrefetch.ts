import type { CloudContainer } from "./CloudContainer.ts";
import type { TransferProgress } from "./databaseBlocks.ts";

export interface PrefetchOptions {
  readonly onProgress?: TransferProgress;
}

/** Brings a database of a container to this machine while all else goes on. */
export class CloudPrefetch {
  /** Whether all of it is here; false after `cancel`. */
  readonly promise: Promise<boolean>;
  private isCancelled = false;

  constructor(container: CloudContainer, dbName: string, { onProgress }: PrefetchOptions = {}) {
    this.promise = this.run(container, dbName, onProgress);
    // Not awaited: opening the database reports a failure.
    this.promise.catch(() => {});
  }

  private async run(container: CloudContainer, dbName: string, onProgress?: TransferProgress): Promise<boolean> {
    try {
      await container.load(dbName, (loaded, total) => (this.isCancelled ? 1 : onProgress?.(loaded, total)));
      return true;
    } catch (error) {
      if (this.isCancelled) return false;
      throw error;
    }
  }

  /** What has arrived is there for the next time. */
  cancel(): void {
    this.isCancelled = true;
  }
}
