import type { LockState } from "#common/element/LockState.ts";
import type { Id64Arg, Id64String } from "#core/ids/Id64.ts";

/** Stands for the lock that is needed to add schemas and fonts. No element has the id. */
export const schemaLockId: Id64String = "0xffffffffffffffff";

export interface LocksToAcquire {
  readonly shared?: Id64Arg;
  readonly exclusive?: Id64Arg;
  /**
   * Filled with the earlier states of locks that are raised, those of owners too: `abandonLocks` takes them to undo that. A lock
   * that somebody else asks for until then is taken out.
   */
  readonly before?: Map<Id64String, LockState>;
}

/** Says what may be written while others work on copies of the same model. */
export interface LockControl {
  /** Whether a server keeps the locks. */
  readonly isServerBased: boolean;
  /** With false, elements need no locks; only the schema lock may be used. */
  readonly locksElements: boolean;
  holdsExclusiveLock(id: Id64String): boolean;
  holdsSharedLock(id: Id64String): boolean;
  /** Throws without the lock. `type` and `operation` say in words what it is needed for. */
  checkExclusiveLock(id: Id64String, type: string, operation: string): void;
  checkSharedLock(id: Id64String, type: string, operation: string): void;

  /** Gets those that aren't held yet, all or none. Throws `ConflictingLocksError` when others have them. */
  acquireLocks(locks: LocksToAcquire): Promise<void>;
  /** Gets the lock under which schemas, fonts and the like are added. */
  acquireSchemaLock(): Promise<void>;
  /** Lowers locks under which nothing has changed. */
  abandonLocks(locks: ReadonlyMap<Id64String, LockState>): Promise<void>;
  /** Gives all locks back. Throws while there are local changes. */
  abandonAllLocks(): Promise<void>;
  /**
   * Takes all locks from the other copies of this briefcase, and gets those that local changes lack. After a backup is put back,
   * what it has replaced counts as such a copy.
   */
  revokeFromCopies(): Promise<void>;

  // What happens to transactions. They are named by their ids.

  /** A transaction was saved. */
  _txnWasSaved(txnId: Id64String): void;
  /** A transaction and all after it have been undone. */
  abandonLocksForReversedTxn(txnId: Id64String): Promise<void>;
  /** A transaction is about to be made again. */
  reacquireLocksForTxn(txnId: Id64String): Promise<void>;
  /** An element was made by this briefcase, whatever its id says. */
  _elementWasCreated(id: Id64String): void;
  /** The locks that local changes need, for a stash: those of elements that were made here too. */
  queryLocks(): readonly LockRecord[];
  /** Gets locks that a stash needs. Their elements may not be there yet. */
  reacquireLocks(locks: ReadonlyMap<Id64String, LockState>): Promise<void>;

  // What happens between the briefcase and its hub

  /** Replaces the local lock records by those of the hub. Returns whether that has told them. */
  refresh(): Promise<boolean>;
  /** Elements with local changes whose locks the last `refresh` has found lost, and in others' hands. */
  readonly lostToOthers: ReadonlySet<Id64String>;
  /** Runs a push; locks are neither acquired nor abandoned meanwhile. */
  duringPush<T>(push: () => Promise<T>): Promise<T>;
  /** A changeset was created. With `hasNewElements`, it contains all that exist now; else none that others haven't had. */
  noteChangesetCreated(changesetId: string, hasNewElements: boolean): void;
  /** None of the changesets that were created is in the history. */
  forgetCreatedChangesets(): void;
  /** A changeset of this briefcase is in the history. With `keepLocks`, there are other local changes that need them. */
  releaseForChangeset(changeset: { readonly id: string; readonly index: number }, keepLocks: boolean): Promise<void>;
  close(): void;
}

/** How a briefcase has got a lock. */
export const LockOrigin = {
  /** From the hub. */
  Acquired: 0,
  /** The element was created in this briefcase, so its lock is already held. */
  NewElement: 1,
  /** It follows from the exclusive lock of an owner. */
  Discovered: 2,
} as const;
export type LockOrigin = (typeof LockOrigin)[keyof typeof LockOrigin];

export interface LockRecord {
  readonly id: Id64String;
  readonly state: LockState;
  readonly origin: LockOrigin;
}

/** For a file that isn't shared: every lock counts as held. */
export class NoLocks implements LockControl {
  readonly isServerBased = false;
  readonly locksElements = false;

  holdsExclusiveLock(): boolean {
    return true;
  }

  holdsSharedLock(): boolean {
    return true;
  }

  queryLocks(): readonly LockRecord[] {
    return [];
  }

  duringPush<T>(push: () => Promise<T>): Promise<T> {
    return push();
  }

  checkExclusiveLock(): void {}
  checkSharedLock(): void {}
  async acquireLocks(): Promise<void> {}
  async acquireSchemaLock(): Promise<void> {}
  async abandonLocks(): Promise<void> {}
  async abandonAllLocks(): Promise<void> {}
  async revokeFromCopies(): Promise<void> {}
  _txnWasSaved(): void {}
  async abandonLocksForReversedTxn(): Promise<void> {}
  async reacquireLocksForTxn(): Promise<void> {}
  _elementWasCreated(): void {}
  async reacquireLocks(): Promise<void> {}
  async refresh(): Promise<boolean> {
    return false;
  }
  readonly lostToOthers: ReadonlySet<Id64String> = new Set();
  noteChangesetCreated(): void {}
  forgetCreatedChangesets(): void {}
  async releaseForChangeset(): Promise<void> {}
  close(): void {}
}
