import { schemaLockId } from "#backend/db/access/LockControl.ts";
import type { SqlRow, StateDb } from "#backend/sqlite/StateDb.ts";
import { type ConflictingLock, ConflictingLocksError } from "#common/element/ConflictingLocksError.ts";
import { LockState } from "#common/element/LockState.ts";
import { VarnixError } from "#common/VarnixError.ts";
import { VarnixHubStatus } from "#core/errors/VarnixHubStatus.ts";
import type { Id64String } from "#core/ids/Id64.ts";
import { idFromInteger, idToInteger } from "#native/VarnixNative.ts";
import type { BriefcaseArg, LockStates } from "./HubAccess.ts";
import { copyTables, HubCopies, toBriefcaseId } from "./HubCopies.ts";

/** The tables of locks. Rows of released locks stay: they say which changesets the next holder needs. */
export const lockTables = `
CREATE TABLE IF NOT EXISTS locks(id INTEGER PRIMARY KEY, level INT NOT NULL, lastExclusiveReleaseChangesetIndex INT,
  lastSharedReleaseChangesetIndex INT, briefcaseId INT);
CREATE INDEX IF NOT EXISTS ix_locks ON locks(briefcaseId) WHERE briefcaseId IS NOT NULL;
CREATE TABLE IF NOT EXISTS sharedLocks(lockId INT NOT NULL, briefcaseId INT NOT NULL, PRIMARY KEY(lockId,briefcaseId)) WITHOUT ROWID;
CREATE INDEX IF NOT EXISTS ix_sharedLocks ON sharedLocks(briefcaseId);
${copyTables}`;

export interface LockRequest {
  readonly id: Id64String;
  readonly state: LockState;
}

/** A lock as it is before a request. */
export interface LockStatus {
  readonly state: LockState;
  /** The changeset with which it was last given back. */
  readonly lastExclusiveReleaseChangesetIndex?: number;
  readonly lastSharedReleaseChangesetIndex?: number;
}

/** What the rules need to know of the briefcase that asks. */
export interface LockHolder {
  readonly briefcaseId: number;
  readonly changesetIndex: number;
}

export interface LockRecord extends Omit<LockStatus, "state"> {
  readonly id: Id64String;
  readonly level: LockState;
  /** The briefcase that holds an exclusive lock. */
  readonly briefcaseId?: number;
}

/** Who has a briefcase, for error messages. */
export interface BriefcaseOwner {
  /** No other briefcase has the same. */
  readonly alias: string;
  readonly name: string;
  /** Whether it is the user who asks. */
  readonly isAsking: boolean;
}

/** The element locks of one model. Who holds one is the number of a copy of a briefcase: see `HubCopies`. */
export class HubLocks {
  readonly copies: HubCopies;
  private readonly db: StateDb;
  private readonly getOwner: (briefcaseId: number) => BriefcaseOwner;

  constructor(db: StateDb, getOwner: (briefcaseId: number) => BriefcaseOwner) {
    this.db = db;
    this.getOwner = getOwner;
    this.copies = new HubCopies(db);
  }

  /** Runs a request of a copy of a briefcase with the number that holds its locks. Returns false for one that arrives late. */
  runFor(copy: BriefcaseArg, request: (holder: number) => void): boolean {
    return this.db.transact(() => {
      if (this.copies.isLate(copy)) return false;
      request(this.copies.note(copy));
      return true;
    });
  }

  /** Grants all requests or none. */
  acquireLocks(locks: LockStates, briefcase: LockHolder): void {
    this.db.transact(() => {
      const conflicts: ConflictingLock[] = [];
      for (const [id, state] of locks) this.requestLock({ id, state }, briefcase, conflicts);
      if (conflicts.length > 0) throw this.refuse(conflicts);
    });
  }

  /** Adds those that are in the way to `conflicts`. */
  private requestLock(request: LockRequest, briefcase: LockHolder, conflicts: ConflictingLock[]): void {
    const { id: objectId, state } = request;
    const lock = this.readLock(objectId);
    const isMine = lock?.briefcaseId === briefcase.briefcaseId;
    if (lock?.briefcaseId !== undefined && !isMine) {
      conflicts.push({ objectId, state: LockState.Exclusive, briefcaseIds: [lock.briefcaseId] });
      return;
    }
    // An exclusive lock includes a shared one.
    if (isMine && state !== LockState.None) return;
    const others = this.querySharedLockHolders(objectId);
    others.delete(briefcase.briefcaseId);
    if (state === LockState.Exclusive && others.size > 0)
      conflicts.push({ objectId, state: LockState.Shared, briefcaseIds: [...others] });
    else this.reserveLock({ ...lock, state: lock?.level ?? LockState.None }, request, briefcase);
  }

  private refuse(held: readonly ConflictingLock[]): ConflictingLocksError {
    const conflicts = held.map((lock) => ({ ...lock, briefcaseIds: lock.briefcaseIds.map(toBriefcaseId) }));
    const briefcaseIds = new Set(conflicts.flatMap((conflict) => conflict.briefcaseIds));
    const owners = Array.from(briefcaseIds, this.getOwner);
    // No element has the id of the schemas, by which people could tell what is meant.
    const isOfSchemas = conflicts.every(({ objectId }) => objectId === schemaLockId);
    const what = isOfSchemas ? "The schemas of the model are locked" : "Locked";
    const message = `${what} by ${owners.map(({ alias }) => alias).join(", ")}`;
    const holders = [...new Set(owners.map(({ name }) => name))].join(", ");
    const areOwn = owners.every(({ isAsking }) => isAsking);
    return new ConflictingLocksError(message, { conflictingLocks: conflicts }, conflicts, holders, areOwn);
  }

  /**
   * Throws when others have locked one of the elements that a briefcase has changed. Its own copies don't count: all of them
   * have what was changed before they were made.
   */
  checkChanges(elements: ReadonlySet<Id64String>, briefcaseId: number): void {
    const sql = `SELECT id,briefcaseId FROM locks
      WHERE briefcaseId IS NOT NULL AND briefcaseId NOT IN (SELECT value FROM json_each(?))`;
    const conflicts = this.db.readRows(sql, this.listHolders(briefcaseId)).flatMap(([id, holder]) => {
      const objectId = idFromInteger(id as bigint);
      return elements.has(objectId) ? [{ objectId, state: LockState.Exclusive, briefcaseIds: [Number(holder)] }] : [];
    });
    if (conflicts.length > 0) throw this.refuse(conflicts);
  }

  /** Grants one request, unless the briefcase lacks changes that were made under the lock. */
  reserveLock(currentStatus: LockStatus, request: LockRequest, briefcase: LockHolder): void {
    const { id, state } = request;
    const { briefcaseId } = briefcase;
    if (state === LockState.None) {
      this.releaseLock(id, briefcaseId, 0);
      return;
    }
    if (this.doesBriefcaseRequirePullBeforeLock(currentStatus, request, briefcase))
      throw new VarnixError(VarnixHubStatus.PullIsRequired, "pull is required to obtain lock");
    if (state === LockState.Shared && currentStatus.state === LockState.Exclusive)
      throw new Error("cannot acquire shared lock because an exclusive lock is already held");
    this.db.write(
      "cannot insert lock",
      `INSERT INTO locks(id,level,briefcaseId) VALUES(?,?,?)
        ON CONFLICT(id) DO UPDATE SET level=excluded.level,briefcaseId=excluded.briefcaseId`,
      idToInteger(id),
      state,
      state === LockState.Exclusive ? briefcaseId : null,
    );
    if (state === LockState.Shared) this.addSharedLockRecord(id, briefcaseId);
    else this.removeSharedLock(id, briefcaseId);
  }

  doesBriefcaseRequirePullBeforeLock(
    { lastExclusiveReleaseChangesetIndex = 0, lastSharedReleaseChangesetIndex = 0 }: LockStatus,
    { state }: LockRequest,
    { changesetIndex }: LockHolder,
  ): boolean {
    if (state === LockState.None) return false;
    if (lastExclusiveReleaseChangesetIndex > changesetIndex) return true;
    return state === LockState.Exclusive && lastSharedReleaseChangesetIndex > changesetIndex;
  }

  /** Lowers locks to the given states. Those that the briefcase doesn't hold stay as they are. */
  abandonLocks(locks: LockStates, briefcaseId: number): void {
    this.db.transact(() => {
      for (const [id, state] of locks) {
        if (state === LockState.None) this.releaseLock(id, briefcaseId, 0);
        else if (state === LockState.Shared && this.readLock(id)?.briefcaseId === briefcaseId)
          this.downgradeExclusiveLockToShared(id, briefcaseId);
      }
    });
  }

  /**
   * Releases all locks of a briefcase and its copies, except those of the copy `spared`. With index 0, the next holders needn't
   * pull first.
   */
  releaseAllLocks(briefcaseId: number, changesetIndex: number, spared?: number): void {
    this.db.transact(() => {
      for (const holder of this.copies.findHolders(briefcaseId))
        if (holder !== spared) this.releaseLocksOf(holder, changesetIndex);
    });
  }

  /** Releases all locks of one copy of a briefcase. */
  releaseLocksOf(holder: number, changesetIndex: number): void {
    this.db.transact(() => {
      for (const { id } of this.queryAllLocks(holder)) this.releaseLock(id, holder, changesetIndex);
    });
  }

  /** As JSON. */
  private listHolders(briefcaseId: number): string {
    return JSON.stringify(this.copies.findHolders(briefcaseId));
  }

  /**
   * Makes the next holders of a briefcase's locks pull its changeset first, however the locks are released: the news
   * that the changeset has arrived may get lost.
   */
  noteChangeset(briefcaseId: number, changesetIndex: number): void {
    const holders = this.listHolders(briefcaseId);
    const note = (column: string, condition: string) =>
      this.db.write("can't update lock changeSetId", raise(column, condition), changesetIndex, holders);
    const isHolder = "briefcaseId IN (SELECT value FROM json_each(?))";
    note("lastExclusiveReleaseChangesetIndex", isHolder);
    note("lastSharedReleaseChangesetIndex", `id IN (SELECT lockId FROM sharedLocks WHERE ${isHolder})`);
  }

  /** Makes whoever locks one of these elements next pull a changeset first, even if nobody had a lock on it. */
  noteChanges(elements: ReadonlySet<Id64String>, changesetIndex: number): void {
    const sql = `INSERT INTO locks(id,level,lastExclusiveReleaseChangesetIndex) VALUES(?,${LockState.None},?)
      ON CONFLICT(id) DO UPDATE SET lastExclusiveReleaseChangesetIndex=excluded.lastExclusiveReleaseChangesetIndex`;
    for (const id of elements) this.db.write("can't update lock changeSetId", sql, idToInteger(id), changesetIndex);
  }

  private releaseLock(id: Id64String, briefcaseId: number, changesetIndex: number): void {
    if (this.readLock(id)?.briefcaseId === briefcaseId) {
      this.updateLockExclusiveChangeset(id, changesetIndex);
      this.clearLock(id);
      return;
    }
    if (!this.removeSharedLock(id, briefcaseId)) return;
    this.updateLockSharedChangeset(id, changesetIndex);
    if (this.querySharedLockHolders(id).size === 0) this.clearLock(id);
  }

  downgradeExclusiveLockToShared(lockId: Id64String, briefcaseId: number): void {
    const sql = "UPDATE locks SET level=?,briefcaseId=NULL WHERE id=? AND briefcaseId=? AND level=?";
    const { Shared, Exclusive } = LockState;
    if (this.db.write("can't downgrade lock", sql, Shared, idToInteger(lockId), briefcaseId, Exclusive) !== 1)
      throw new VarnixError(
        VarnixHubStatus.LockOwnedByAnotherBriefcase,
        "lock not held by this briefcase or lock is not exclusive",
      );
    this.addSharedLockRecord(lockId, briefcaseId);
  }

  addSharedLockRecord(lockId: Id64String, briefcaseId: number): void {
    const sql = "INSERT INTO sharedLocks(lockId,briefcaseId) VALUES(?,?) ON CONFLICT DO NOTHING";
    this.db.write("cannot insert shared lock", sql, idToInteger(lockId), briefcaseId);
  }

  /** Returns whether the briefcase shared the lock. */
  removeSharedLock(lockId: Id64String, briefcaseId: number): boolean {
    const sql = "DELETE FROM sharedLocks WHERE lockId=? AND briefcaseId=?";
    return this.db.write("can't remove shared lock", sql, idToInteger(lockId), briefcaseId) > 0;
  }

  clearLock(id: Id64String): void {
    const sql = "UPDATE locks SET level=?,briefcaseId=NULL WHERE id=?";
    this.db.write("can't release lock", sql, LockState.None, idToInteger(id));
  }

  updateLockExclusiveChangeset(id: Id64String, index: number): void {
    if (index <= 0) return;
    this.db.write(
      "can't update lock exclusive changeSetId",
      raise("lastExclusiveReleaseChangesetIndex"),
      index,
      idToInteger(id),
    );
  }

  updateLockSharedChangeset(id: Id64String, index: number): void {
    if (index <= 0) return;
    this.db.write(
      "can't update lock shared changeSetId",
      raise("lastSharedReleaseChangesetIndex"),
      index,
      idToInteger(id),
    );
  }

  querySharedLockHolders(elementId: Id64String): Set<number> {
    const rows = this.db.readRows("SELECT briefcaseId FROM sharedLocks WHERE lockId=?", idToInteger(elementId));
    return new Set(rows.map(([briefcaseId]) => Number(briefcaseId)));
  }

  /** Whether a briefcase has a lock on an element, shared or exclusive. */
  isHeld(id: Id64String, briefcaseId: number): boolean {
    return this.readLock(id)?.briefcaseId === briefcaseId || this.querySharedLockHolders(id).has(briefcaseId);
  }

  /** What a briefcase holds: exclusive locks first. */
  queryAllLocks(briefcaseId: number): LockRequest[] {
    const read = (sql: string, state: LockState) =>
      this.db.readRows(sql, briefcaseId).map(([id]) => ({ id: idFromInteger(id as bigint), state }));
    return [
      ...read("SELECT id FROM locks WHERE briefcaseId=?", LockState.Exclusive),
      ...read("SELECT lockId FROM sharedLocks WHERE briefcaseId=?", LockState.Shared),
    ];
  }

  /** All locks, released ones too, for diagnosis. */
  queryLocks(): LockRecord[] {
    return this.db.readRows(`${selectLocks} ORDER BY id`).map(toLockRecord);
  }

  /** Every holder of a shared lock, for diagnosis. */
  queryAllSharedLocks(): { readonly id: Id64String; readonly briefcaseId: number }[] {
    return this.db
      .readRows("SELECT lockId,briefcaseId FROM sharedLocks")
      .map(([id, briefcaseId]) => ({ id: idFromInteger(id as bigint), briefcaseId: Number(briefcaseId) }));
  }

  /** `undefined` for an element that was never locked. */
  private readLock(id: Id64String): LockRecord | undefined {
    const row = this.db.readRow(`${selectLocks} WHERE id=?`, idToInteger(id));
    return row && toLockRecord(row);
  }
}

const selectLocks =
  "SELECT id,level,briefcaseId,lastExclusiveReleaseChangesetIndex,lastSharedReleaseChangesetIndex FROM locks";

/**
 * Keeps the higher value: when two push one after the other, the first may be the last one to release its shared lock.
 */
function raise(column: string, condition = "id=?"): string {
  return `UPDATE locks SET ${column}=max(coalesce(${column},0),?) WHERE ${condition}`;
}

function toLockRecord([id, level, ...rest]: SqlRow): LockRecord {
  const [briefcaseId, exclusiveIndex, sharedIndex] = rest.map((value) => (value === null ? undefined : Number(value)));
  return {
    id: idFromInteger(id as bigint),
    level: Number(level) as LockState,
    ...(briefcaseId !== undefined && { briefcaseId }),
    ...(exclusiveIndex !== undefined && { lastExclusiveReleaseChangesetIndex: exclusiveIndex }),
    ...(sharedIndex !== undefined && { lastSharedReleaseChangesetIndex: sharedIndex }),
  };
}
