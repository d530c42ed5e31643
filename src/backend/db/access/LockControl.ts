import type { Id64String } from "#core/ids/Id64.ts";

/** Says what may be written while others work on copies of the same model. */
export interface LockControl {
  /** Whether a server keeps the locks. */
  readonly isServerBased: boolean;
  holdsExclusiveLock(id: Id64String): boolean;
  holdsSharedLock(id: Id64String): boolean;
  /** Throws without the lock. `type` and `operation` say in words what it is needed for. */
  checkExclusiveLock(id: Id64String, type: string, operation: string): void;
  checkSharedLock(id: Id64String, type: string, operation: string): void;
  close(): void;
}

/** For a file that nobody shares: it is all its owner's. */
export class NoLocks implements LockControl {
  readonly isServerBased = false;

  holdsExclusiveLock(): boolean {
    return true;
  }

  holdsSharedLock(): boolean {
    return true;
  }

  checkExclusiveLock(): void {}
  checkSharedLock(): void {}
  close(): void {}
}
