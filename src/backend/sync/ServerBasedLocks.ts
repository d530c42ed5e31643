import { createHash } from "node:crypto";
import { setImmediate } from "node:timers/promises";
import {
  type LockControl,
  LockOrigin,
  type LockRecord,
  type LocksToAcquire,
  schemaLockId,
} from "#backend/db/access/LockControl.ts";
import { deleteDbFile } from "#backend/sqlite/deleteDbFile.ts";
import { openReplaceableDb } from "#backend/sqlite/openReplaceableDb.ts";
import type { SqlRow, StateDb } from "#backend/sqlite/StateDb.ts";
import { BackendLoggerCategory } from "#backend/state/BackendLoggerCategory.ts";
import { hostState } from "#backend/state/hostState.ts";
import { machine } from "#backend/state/machine.ts";
import { Turns } from "#backend/state/Turns.ts";
import { visitInSteps } from "#backend/state/visitInSteps.ts";
import type { BriefcaseCopy, HubAccess, LockingBriefcase, LockStates } from "#backend/sync/hub/HubAccess.ts";
import { ConflictingLocksError } from "#common/element/ConflictingLocksError.ts";
import { LockState } from "#common/element/LockState.ts";
import { Varnix } from "#common/element/Varnix.ts";
import { ServerBasedLocksError } from "#common/errors/ServerBasedLocksError.ts";
import { VarnixError } from "#common/VarnixError.ts";
import { DbOpcode } from "#core/database/DbOpcode.ts";
import { DbResult } from "#core/database/DbResult.ts";
import { CorvaneError } from "#core/errors/CorvaneError.ts";
import { VarnixHubStatus } from "#core/errors/VarnixHubStatus.ts";
import { VarnixStatus } from "#core/errors/VarnixStatus.ts";
import { CompressedId64Set } from "#core/ids/CompressedId64Set.ts";
import { Id64, type Id64Arg, type Id64String } from "#core/ids/Id64.ts";
import { Logger } from "#core/logging/Logger.ts";
import { idFromInteger, idToInteger } from "#native/VarnixNative.ts";
import type { BriefcaseDb } from "./BriefcaseDb.ts";

/**
 * `locks` are those that the briefcase has, `txn_locks` those that each transaction has brought. `returns` are locks that
 * the hub will get back once it can be reached: it still has them as `held`, and they will be lowered to `state`. `lost` are
 * those of local changes that the hub has lost, as when an older copy of it is put back.
 */
const tables = `
CREATE TABLE IF NOT EXISTS locks(id INTEGER PRIMARY KEY, state INT NOT NULL, origin INT NOT NULL);
CREATE TABLE IF NOT EXISTS txn_locks(txnId TEXT NOT NULL, elementId INT NOT NULL, state INT NOT NULL, origin INT NOT NULL,
  abandoned INT NOT NULL DEFAULT FALSE, PRIMARY KEY(txnId,elementId)) WITHOUT ROWID;
CREATE TABLE IF NOT EXISTS metadata(key TEXT PRIMARY KEY, value) WITHOUT ROWID;
CREATE TABLE IF NOT EXISTS returns(id INTEGER PRIMARY KEY, held INT NOT NULL, state INT NOT NULL);
CREATE TABLE IF NOT EXISTS lost(id INTEGER PRIMARY KEY, state INT NOT NULL)`;

const highWaterLocalId = "highWaterLocalId";
/** Followed by the id of a changeset: the high-water mark that applies once the changeset is pushed. */
const changesetKey = "changeset:";
/** Which copy of the briefcase has used the database last, as JSON. */
const copyKey = "copy";

/** The copy of a briefcase that has sent the last request. */
interface UsedCopy extends BriefcaseCopy {
  /** Whether the hub has answered it. */
  readonly isKnown?: boolean;
}

/** The hub may have missed all that a copy has asked for, as when people were offline: then it knows the one before. */
function toOrigin({ id, request, origin, isKnown }: UsedCopy): BriefcaseCopy {
  return { id, request, origin: isKnown ? undefined : origin };
}

/** For locks that were acquired for no known transaction. The ids of transactions have eight digits, so texts compare like numbers. */
const beforeAllTxns = "0x0";

/** How many locks are written at once. */
const stepSize = 1000;

const { None, Shared, Exclusive } = LockState;

/** The locks of a briefcase whose model is shared through a hub, with the transactions that they were acquired for. */
export class ServerBasedLocks implements LockControl {
  readonly isServerBased = true;
  /** The local value that tells which locks a briefcase has from the hub: on "elements" too, or on the "schema" alone. */
  static readonly localValue = "hubLocks";
  /** Is the id of the transaction that is still being written. */
  static readonly _unsavedChangesTxnId = "0xffffffff";
  private readonly briefcase: BriefcaseDb;
  private readonly lockDb: StateDb;
  readonly locksElements: boolean;
  /** Elements of this briefcase with a higher local id are in no changeset yet, so other briefcases don't have them. */
  private _highWaterLocalId: number;
  /** Like `_highWaterLocalId`, for a changeset that may be in the history: the hub's answer to its push got lost. */
  private doubtfulLocalId: number;
  /** Requests run one after the other, so that the records here follow those of the hub. */
  private readonly requests = new Turns();
  /** The locks that a change will put back if it fails. Nobody else has asked for them since. */
  private revocable = new Map<Id64String, LockState>();
  private _lostToOthers: ReadonlySet<Id64String> = new Set();

  constructor(briefcase: BriefcaseDb) {
    this.briefcase = briefcase;
    this.locksElements = briefcase.nativeDb.queryLocalValue(ServerBasedLocks.localValue) !== "schema";
    this.lockDb = openLockDb(ServerBasedLocks.fileOf(briefcase.pathName));
    // After a power cut, the hub's records replace lost ones.
    this.lockDb.keepLog("NORMAL");
    const mark = this.lockDb.readRow("SELECT value FROM metadata WHERE key=?", highWaterLocalId)?.[0];
    this._highWaterLocalId = Number(mark ?? 0);
    if (mark === undefined) this.updateHighWaterMark();
    this.doubtfulLocalId = this.readDoubtfulLocalId();
  }

  /** The database of a briefcase's locks lies beside it. */
  static fileOf(briefcasePath: string): string {
    return `${briefcasePath}.locks`;
  }

  close(): void {
    this.lockDb.close();
  }

  private get hub(): HubAccess {
    if (!hostState.hubAccess)
      throw new VarnixError(VarnixHubStatus.LockNotHeld, "This host has no hub to ask for locks");
    return hostState.hubAccess;
  }

  /** Asks the hub for something. Each request has a number of its own. */
  private async ask<T>(request: (briefcase: LockingBriefcase) => Promise<T>): Promise<T> {
    const { varnixId, briefcaseId, changeset } = this.briefcase;
    const copy = this.nextRequest();
    const answer = await request({ varnixId, briefcaseId, changeset, copy });
    const last = this.readCopy();
    if (last && !last.isKnown && last.id === copy.id)
      this.saveMetadata(copyKey, JSON.stringify({ ...last, isKnown: true }));
    return answer;
  }

  /**
   * A briefcase in another place than before, or on a machine that has started again, may have been copied there. The hub
   * finds that out.
   */
  private nextRequest(): BriefcaseCopy {
    const id = createHash("sha256").update(`${machine.id} ${this.briefcase.pathName}`).digest("hex");
    const last = this.readCopy();
    // The time goes on where the database is lost.
    const request = Math.max(Date.now(), (last?.request ?? 0) + 1);
    const copy = last?.id === id ? { ...last, request } : { id, request, origin: last && toOrigin(last) };
    this.saveMetadata(copyKey, JSON.stringify(copy));
    return copy;
  }

  private readCopy(): UsedCopy | undefined {
    const json = this.lockDb.readRow("SELECT value FROM metadata WHERE key=?", copyKey)?.[0];
    return json ? JSON.parse(String(json)) : undefined;
  }

  /** Writes to the lock database. `action` says in an error what can't be done. */
  private write(action: string, sql: string, ...values: (string | number | bigint)[]): void {
    const failure = (result: DbResult) =>
      ServerBasedLocksError.create("lock-database-problem", { message: `can't ${action} (error code ${result})` });
    this.lockDb.write(failure, sql, ...values);
  }

  // Looking at locks

  holdsExclusiveLock(id: Id64String): boolean {
    if (!this.locksElements || this.isNewElement(id)) return true;
    return this.getLockState(id) === Exclusive || this.ownerHoldsExclusiveLock(id);
  }

  holdsSharedLock(id: Id64String): boolean {
    if (!this.locksElements || this.isNewElement(id)) return true;
    return (this.getLockState(id) ?? None) !== None || this.ownerHoldsExclusiveLock(id);
  }

  checkExclusiveLock(id: Id64String, type: string, operation: string): void {
    if (!this.isFollowing && !this.holdsExclusiveLock(id)) refuse("exclusive", id, type, operation);
  }

  checkSharedLock(id: Id64String, type: string, operation: string): void {
    if (!this.isFollowing && !this.holdsSharedLock(id)) refuse("shared", id, type, operation);
  }

  /** Elements follow what drives them without a lock: a merge has them follow again, and keeps what others have written. */
  private get isFollowing(): boolean {
    return this.briefcase.txns.indirectTxn.isOpen;
  }

  /** `undefined` for an element without a record of its own. */
  getLockState(id: Id64String | undefined): LockState | undefined {
    if (id === undefined || !Id64.isValidId64(id)) return undefined;
    const state = this.lockDb.readRow("SELECT state FROM locks WHERE id=?", idToInteger(id))?.[0];
    return state === undefined ? undefined : (Number(state) as LockState);
  }

  /** Whether the element was made by this briefcase after its last push. */
  private isNewElement(id: Id64String): boolean {
    const briefcaseId = Id64.getUpperUint32(id) >>> 8;
    return briefcaseId === this.briefcase.briefcaseId && Id64.getLocalId(id) > this.lastSharedLocalId;
  }

  private get lastSharedLocalId(): number {
    return Math.max(this._highWaterLocalId, this.doubtfulLocalId);
  }

  /** The model and the parent of an element. */
  private getOwners(id: Id64String): { readonly model: Id64String; readonly parent: Id64String | undefined } {
    const sql = "SELECT ModelId,ParentId FROM fundo_Element WHERE id=?";
    const row = this.briefcase.nativeDb.connection.readRow(sql, idToInteger(id));
    if (!row) throw new VarnixError(DbResult.QO_SQLITE_DONE, `element ${id} not found`);
    const [model, parent] = row as [bigint, bigint | null];
    return { model: idFromInteger(model), parent: parent === null ? undefined : idFromInteger(parent) };
  }

  private ownerHoldsExclusiveLock(id: Id64String | undefined): boolean {
    if (id === undefined || id === schemaLockId || id === Varnix.rootSubjectId) return false;
    const { model, parent } = this.getOwners(id);
    if (this.getLockState(model) === Exclusive || this.getLockState(parent) === Exclusive) return true;
    for (const owner of [model, parent]) {
      if (owner === undefined || !this.ownerHoldsExclusiveLock(owner)) continue;
      // Shortens the next check.
      const sql = "INSERT INTO locks(id,state,origin) VALUES(?,?,?) ON CONFLICT DO NOTHING";
      this.lockDb.write("can't insert lock into database", sql, idToInteger(owner), Exclusive, LockOrigin.Discovered);
      return true;
    }
    return false;
  }

  /** Call it when a lock is released: discovered locks may depend on it. */
  clearDiscoveredLocks(): void {
    this.write("delete discovered locks from database", "DELETE FROM locks WHERE origin=?", LockOrigin.Discovered);
  }

  queryLocks(): LockRecord[] {
    const made = this.queryNewElements().map(([id]) => idFromInteger(id as bigint));
    // While a push was in doubt, they may have got locks like others.
    const others = this.queryStoredLocks().filter(({ id }) => !this.isNewElement(id));
    return [...others, ...made.map((id) => ({ id, state: Exclusive, origin: LockOrigin.NewElement }))];
  }

  /** The ids of the elements that no other briefcase has. */
  private queryNewElements(limit = -1): SqlRow[] {
    const { briefcaseId, nativeDb } = this.briefcase;
    const first = Id64.fromLocalAndBriefcaseIds(this.lastSharedLocalId + 1, briefcaseId);
    const last = Id64.fromLocalAndBriefcaseIds(2 ** 40 - 1, briefcaseId);
    const sql = "SELECT Id FROM fundo_Element WHERE Id BETWEEN ? AND ? LIMIT ?";
    return nativeDb.connection.readRows(sql, idToInteger(first), idToInteger(last), limit);
  }

  private queryStoredLocks(): LockRecord[] {
    const sql = "SELECT id,state,origin FROM locks WHERE origin<>? ORDER BY id";
    return this.lockDb.readRows(sql, LockOrigin.Discovered).map(toLockRecord);
  }

  // Getting locks

  acquireLocks({ shared = [], exclusive = [], before }: LocksToAcquire): Promise<void> {
    return this.requests.run(async () => {
      const locks = new Map<Id64String, LockState>();
      await this.addMissing(locks, shared, exclusive);
      if (before) {
        await visitInSteps(locks.keys(), (id) => before.set(id, this.getLockState(id) ?? None));
        this.revocable = before;
      }
      if (locks.size > 0) await this.request(locks);
    });
  }

  /** Also adds shared locks on all owners, which keep others from deleting them. */
  private async addMissing(locks: Map<Id64String, LockState>, shared: Id64Arg, exclusive: Id64Arg): Promise<void> {
    const asked: bigint[] = [];
    await visitInSteps(Id64.iterable(shared), (id) => {
      asked.push(idToInteger(id));
      if (!this.holdsSharedLock(id)) locks.set(id, Shared);
    });
    await visitInSteps(Id64.iterable(exclusive), (id) => {
      asked.push(idToInteger(id));
      if (!this.holdsExclusiveLock(id)) locks.set(id, Exclusive);
    });
    // The lock of an owner may be what covers an element.
    const revocable = Array.from(this.revocable.keys(), idToInteger);
    if (revocable.length > 0)
      for (const id of this.findAbove(asked, revocable)) this.revocable.delete(idFromInteger(id));
    const owners = new Set<Id64String>();
    await visitInSteps(locks.keys(), (id) => this.addOwnerSharedLocks(id, owners));
    for (const id of owners) if (!locks.has(id)) locks.set(id, Shared);
  }

  acquireSchemaLock(): Promise<void> {
    return this.requests.run(async () => {
      if (this.getLockState(schemaLockId) !== Exclusive) await this.request(new Map([[schemaLockId, Exclusive]]));
    });
  }

  reacquireLocks(locks: LockStates): Promise<void> {
    return this.requests.run(async () => {
      const missing = [...locks].filter(
        ([id, state]) => !this.isNewElement(id) && state > (this.getLockState(id) ?? None),
      );
      if (missing.length > 0) await this.request(new Map(missing));
    });
  }

  /** Writes to the lock database for each item, some of them at a time. */
  private async transactInSteps<T>(items: readonly T[], write: (item: T) => void): Promise<void> {
    const firsts = Array.from({ length: Math.ceil(items.length / stepSize) }, (_, i) => i * stepSize);
    await visitInSteps(firsts, (first) =>
      this.lockDb.transact(() => {
        for (const item of items.slice(first, first + stepSize)) write(item);
      }),
    );
  }

  private addOwnerSharedLocks(id: Id64String, owners: Set<Id64String>): void {
    if (id === Varnix.rootSubjectId) return;
    const { model, parent } = this.getOwners(id);
    this.addSharedLock(parent, owners);
    this.addSharedLock(model, owners);
  }

  private addSharedLock(id: Id64String | undefined, owners: Set<Id64String>): void {
    // A briefcase with a shared lock also has the locks of its owners.
    if (id === undefined || !Id64.isValidId64(id) || owners.has(id) || this.holdsSharedLock(id)) return;
    owners.add(id);
    this.addOwnerSharedLocks(id, owners);
  }

  /** `txnId` is the transaction that needs the locks. */
  private async request(locks: LockStates, txnId?: Id64String): Promise<void> {
    await this.requestFromHub(locks);
    // If the process ends in between, the next one takes over what the hub has.
    await this.transactInSteps([...locks], ([id, state]) => this.noteLock(id, state, LockOrigin.Acquired, txnId));
  }

  /** Requests locks. Those that the hub hasn't got back yet are there without it too, as when people work offline. */
  private async requestFromHub(locks: LockStates): Promise<void> {
    if (locks.size === 0) return;
    const returned = new Map(
      this.lockDb
        .readRows("SELECT id,held FROM returns")
        .map(([id, held]) => [idFromInteger(id as bigint), Number(held)]),
    );
    try {
      const heldLock = this.findHeldLock();
      await this.ask((briefcase) => this.hub.acquireLocks({ ...briefcase, heldLock }, locks));
    } catch (error) {
      const isHeld = [...locks].every(([id, state]) => state <= (returned.get(id) ?? None));
      if (!isHeld || !VarnixError.isError(error, VarnixHubStatus.NoAnswer)) throw error;
    }
    if (returned.size > 0)
      this.lockDb.transact(() => {
        for (const id of locks.keys())
          this.write("delete lock from database", "DELETE FROM returns WHERE id=?", idToInteger(id));
      });
  }

  /** Returns one of the last locks that the briefcase has got: an older copy of the hub may have the others. */
  private findHeldLock(): Id64String | undefined {
    const sql = `SELECT elementId FROM txn_locks JOIN locks ON id=elementId WHERE locks.origin=? AND NOT abandoned
      AND id NOT IN (SELECT id FROM returns) ORDER BY txnId DESC LIMIT 1`;
    const id = this.lockDb.readRow(sql, LockOrigin.Acquired)?.[0];
    return typeof id === "bigint" ? idFromInteger(id) : undefined;
  }

  private noteLock(
    id: Id64String,
    state: LockState,
    origin: LockOrigin,
    txnId: Id64String = ServerBasedLocks._unsavedChangesTxnId,
  ): void {
    this.setLock(id, state, origin);
    this.write(
      "insert txn lock record into database",
      `INSERT INTO txn_locks(txnId,elementId,state,origin,abandoned) VALUES(?,?,?,?,FALSE)
        ON CONFLICT(txnId,elementId) DO UPDATE SET state=excluded.state,origin=excluded.origin,abandoned=FALSE`,
      txnId,
      idToInteger(id),
      state,
      origin,
    );
  }

  private setLock(id: Id64String, state: LockState, origin: LockOrigin): void {
    this.lockDb.write(
      "can't insert lock into database",
      "INSERT INTO locks(id,state,origin) VALUES (?,?,?) ON CONFLICT(id) DO UPDATE SET state=excluded.state,origin=excluded.origin",
      idToInteger(id),
      state,
      origin,
    );
  }

  _elementWasCreated(id: Id64String): void {
    if (this.isNewElement(id)) return;
    this.lockDb.transact(() => this.noteLock(id, Exclusive, LockOrigin.NewElement));
  }

  // Transactions

  _txnWasSaved(txnId: Id64String): void {
    const { _unsavedChangesTxnId } = ServerBasedLocks;
    this.revocable = new Map();
    if (!this.lockDb.readRow("SELECT 1 FROM txn_locks WHERE txnId>=? LIMIT 1", txnId)) return;
    this.lockDb.transact(() => {
      // It has the id of a transaction that was undone.
      this.clearTxnLockRecords(txnId);
      const sql = "UPDATE txn_locks SET txnId=? WHERE txnId=?";
      this.write("insert txn lock record into database", sql, txnId, _unsavedChangesTxnId);
    });
  }

  /** Deletes the lock records of a transaction and all after it. */
  clearTxnLockRecords(txnId: Id64String): void {
    const sql = "DELETE FROM txn_locks WHERE txnId!=? AND txnId>=?";
    this.write("delete txn lock records from database", sql, ServerBasedLocks._unsavedChangesTxnId, txnId);
  }

  /** When the hub can't be reached, it gets the locks back later. */
  abandonLocksForReversedTxn(txnId: Id64String): Promise<void> {
    return this.requests.run(async () => {
      if (!this.isStillReversed(txnId)) return;
      try {
        this.lockDb.transact(() => this.putReversedLocksBack(txnId));
      } catch (error) {
        // The disk may be full. The changes are undone all the same.
        Logger.logWarning(BackendLoggerCategory.VarnixDb, "The locks of undone changes are kept until the next push", {
          error,
        });
        return;
      }
      await this.returnLocks();
    });
  }

  /**
   * Whether nothing has been written since a transaction was undone. Changes that came meanwhile may need its locks, and may
   * have its id: all are kept until the next push then.
   */
  private isStillReversed(txnId: Id64String): boolean {
    const { largeChanges, nativeDb } = this.briefcase;
    if (largeChanges.isRunning || nativeDb.hasUnsavedChanges()) return false;
    return nativeDb.txns.getTxnProps(txnId)?.isReversed === true;
  }

  /** Puts back what a transaction has brought, and those after it up to the last one. */
  private putReversedLocksBack(txnId: Id64String, lastTxnId: Id64String = ServerBasedLocks._unsavedChangesTxnId): void {
    this.clearLowered();
    // Keeps the first record of each element in these transactions, and the last one before them. There may be 100,000s
    // of both.
    this.change(
      `INSERT INTO lowered
        WITH txn AS MATERIALIZED (SELECT elementId,origin,min(txnId) FROM txn_locks
          WHERE txnId BETWEEN ?1 AND ?2 AND NOT abandoned GROUP BY elementId),
        before AS MATERIALIZED (SELECT elementId,state,max(txnId) FROM txn_locks
          WHERE txnId<?1 AND NOT abandoned AND elementId IN (SELECT elementId FROM txn) GROUP BY elementId)
        SELECT txn.elementId,txn.origin=${LockOrigin.NewElement},coalesce(before.state,${None}),locks.state
          FROM txn LEFT JOIN before USING(elementId) LEFT JOIN locks ON locks.id=txn.elementId`,
      txnId,
      lastTxnId,
    );
    this.lowerLocks();
    if (lastTxnId === ServerBasedLocks._unsavedChangesTxnId)
      this.write("delete txn locks for unsaved changes in database", "DELETE FROM txn_locks WHERE txnId=?", lastTxnId);
    const sql = "UPDATE txn_locks SET abandoned=TRUE WHERE txnId BETWEEN ? AND ?";
    this.write("mark txn locks as abandoned in database", sql, txnId, lastTxnId);
    this.clearDiscoveredLocks();
  }

  private change(sql: string, ...values: (string | bigint)[]): void {
    this.write("update lock in database", sql, ...values);
  }

  /** Empties the list of what `lowerLocks` does: locks that the hub has as `held` get the other state. */
  private clearLowered(): void {
    this.change("CREATE TEMP TABLE IF NOT EXISTS lowered(id INTEGER PRIMARY KEY, isNew INT, state INT, held INT)");
    this.change("DELETE FROM lowered");
  }

  /** Lowers the locks of the table `lowered`, except those that others need. These are gone from the table then. */
  private lowerLocks(): void {
    this.change("DELETE FROM lowered WHERE id IN (SELECT value FROM json_each(?))", `[${this.findNeededOwners()}]`);
    this.change(`INSERT INTO returns(id,held,state) SELECT id,held,state FROM lowered WHERE NOT isNew AND held IS NOT NULL
      ON CONFLICT(id) DO UPDATE SET state=excluded.state`);
    this.change(`DELETE FROM locks WHERE id IN (SELECT id FROM lowered WHERE state=${None})`);
    this.change("UPDATE locks SET state=lowered.state FROM lowered WHERE lowered.id=locks.id");
  }

  /**
   * Returns the locks that are about to go, but are above elements that stay locked. With the lock of a parent or model,
   * others could change or delete all that is in it.
   */
  private findNeededOwners(): bigint[] {
    const { connection } = this.briefcase.nativeDb;
    const goingSql = `SELECT id FROM lowered WHERE state=${None}`;
    // Mostly all locks go at once, or only a few that own nothing. Then the staying ones needn't be read.
    const stayingSql = `SELECT id FROM locks WHERE origin<>${LockOrigin.Discovered} AND id NOT IN (${goingSql})`;
    if (this.queryNewElements(1).length === 0 && !this.lockDb.readRow(stayingSql)) return [];
    const owners = connection.readRows(
      `SELECT value FROM json_each(?) WHERE EXISTS(SELECT 1 FROM fundo_Model WHERE Id=value)
        OR EXISTS(SELECT 1 FROM fundo_Element WHERE ParentId=value)`,
      `[${this.lockDb.readRows(goingSql).flat()}]`,
    );
    if (owners.length === 0) return [];
    const staying = [...this.lockDb.readRows(stayingSql), ...this.queryNewElements()];
    return this.findAbove(staying.flat() as bigint[], owners.flat() as bigint[]);
  }

  /** Returns the candidates that are among the elements, or are parents or models above them. */
  private findAbove(elements: readonly bigint[], candidates: readonly bigint[]): bigint[] {
    const rows = this.briefcase.nativeDb.connection.readRows(
      `WITH RECURSIVE above(Id) AS (SELECT value FROM json_each(?)
          UNION SELECT ModelId FROM above JOIN fundo_Element USING(Id)
          UNION SELECT ParentId FROM above JOIN fundo_Element USING(Id) WHERE ParentId IS NOT NULL)
        SELECT Id FROM above WHERE Id IN (SELECT value FROM json_each(?))`,
      `[${elements}]`,
      `[${candidates}]`,
    );
    return rows.flat() as bigint[];
  }

  /** Returns the locks of the table `returns` to the hub. Answers false when it can't be reached: they stay in the table. */
  private async returnLocks(): Promise<boolean> {
    // With 100,000s of locks, others have waited for what was written just now.
    await setImmediate();
    const rows = this.lockDb.readRows("SELECT id,state FROM returns");
    if (rows.length === 0) return true;
    const locks = new Map(rows.map(([id, state]) => [idFromInteger(id as bigint), Number(state) as LockState]));
    try {
      await this.ask((briefcase) => this.hub.abandonLocks(briefcase, locks));
    } catch (error) {
      Logger.logWarning(BackendLoggerCategory.VarnixDb, "Locks will be given back later: the hub can't be reached", {
        error,
      });
      return false;
    }
    this.write("delete lock from database", "DELETE FROM returns");
    return true;
  }

  /** The locks that were abandoned with transactions up to this one. */
  getAbandonedLocksForTxn(txnId: Id64String): {
    readonly newElementLocks: Map<Id64String, LockState>;
    readonly locksToAcquire: Map<Id64String, LockState>;
  } {
    const newElementLocks = new Map<Id64String, LockState>();
    const locksToAcquire = new Map<Id64String, LockState>();
    const sql = "SELECT elementId, state, origin FROM txn_locks WHERE txnId<=? AND abandoned=TRUE ORDER BY txnId";
    for (const { id, state, origin } of this.lockDb.readRows(sql, txnId).map(toLockRecord))
      (origin === LockOrigin.NewElement ? newElementLocks : locksToAcquire).set(id, state);
    return { newElementLocks, locksToAcquire };
  }

  reacquireLocksForTxn(txnId: Id64String): Promise<void> {
    return this.requests.run(async () => {
      const { newElementLocks, locksToAcquire } = this.getAbandonedLocksForTxn(txnId);
      await this.requestFromHub(locksToAcquire);
      await this.transactInSteps([...locksToAcquire], ([id, state]) => this.setLock(id, state, LockOrigin.Acquired));
      await this.transactInSteps([...newElementLocks], ([id, state]) => this.setLock(id, state, LockOrigin.NewElement));
      const sql = "UPDATE txn_locks SET abandoned=FALSE WHERE txnId<=? AND abandoned";
      this.write("update lock in database", sql, txnId);
      try {
        await this.acquireNeededLocks(txnId);
      } catch (error) {
        this.lockDb.transact(() => this.putReversedLocksBack(txnId, txnId));
        await this.returnLocks();
        throw error;
      }
    });
  }

  /**
   * Gets what the records say nothing of: an earlier transaction may have brought the lock, and a push or `abandonAllLocks`
   * clears them.
   */
  private async acquireNeededLocks(txnId: Id64String): Promise<void> {
    const { txns } = this.briefcase.nativeDb;
    const { exclusive, shared, hasFonts } = txns.findNeededLocks(txnId);
    const locks = new Map<Id64String, LockState>();
    await this.addMissing(locks, shared, exclusive);
    if (locks.size > 0) await this.request(locks, txnId);
    const needsSchemaLock = hasFonts || txns.getTxnProps(txnId)?.type === "Schema";
    if (needsSchemaLock && this.getLockState(schemaLockId) !== Exclusive)
      await this.request(new Map([[schemaLockId, Exclusive]]), txnId);
  }

  // Giving locks back

  /** Lowers locks that a change has asked for and then not used. Those that others have used meanwhile stay as they are. */
  abandonLocks(asked: LockStates): Promise<void> {
    return this.requests.run(async () => {
      this.revocable = new Map();
      this.clearLowered();
      await this.transactInSteps([...asked], ([id, state]) =>
        this.change(`INSERT INTO lowered VALUES(?,FALSE,${state},${None})`, idToInteger(id)),
      );
      if (this.briefcase.nativeDb.hasUnsavedChanges()) return;
      // At once, so that nobody writes with a lock that the hub has given to others.
      this.lockDb.transact(() => this.putAskedLocksBack());
      await this.returnLocks();
    });
  }

  private putAskedLocksBack(): void {
    // Others have used what went with a saved transaction.
    const unsaved = `txnId='${ServerBasedLocks._unsavedChangesTxnId}'`;
    const selectOf = (condition: string) => `SELECT elementId FROM txn_locks WHERE ${condition} AND NOT abandoned`;
    this.change(`DELETE FROM lowered WHERE id IN (${selectOf(`NOT ${unsaved}`)}) AND id NOT IN (${selectOf(unsaved)})`);
    // Before `returns` is filled: the hub doesn't have these, so it can't hold them for later.
    this.clearDiscoveredLocks();
    this.change("UPDATE lowered SET held=locks.state FROM locks WHERE locks.id=lowered.id");
    this.lowerLocks();
    // Redoing a transaction takes the records of its own.
    this.change(`DELETE FROM txn_locks WHERE ${unsaved} AND elementId IN (SELECT id FROM lowered)`);
  }

  /** At once, since each search goes through all records. */
  private deleteTxnLocks(elements: Iterable<Id64String>): void {
    const sql = "DELETE FROM txn_locks WHERE elementId IN (SELECT value FROM json_each(?))";
    this.write("delete txn lock records from database", sql, `[${Array.from(elements, idToInteger)}]`);
  }

  abandonAllLocks(): Promise<void> {
    return this.requests.run(async () => {
      const { largeChanges, nativeDb } = this.briefcase;
      if (largeChanges.isRunning || nativeDb.hasUnsavedChanges() || nativeDb.txns.hasPendingTxns)
        ServerBasedLocksError.throwError("has-unsaved-changes", {
          message: "Locks cannot be abandoned while the briefcase contains local changes",
        });
      // First here: the hub may give them to others before its answer arrives, or without one.
      this.clearAllLocks();
      await this.ask((briefcase) => this.hub.abandonAllLocks(briefcase));
    });
  }

  async revokeFromCopies(): Promise<void> {
    await this.requests.run(() => this.ask((briefcase) => this.hub.revokeLocks(briefcase)));
    await this.refresh();
  }

  private clearAllLocks(): void {
    this.lockDb.transact(() => {
      this.write("delete lock from database", "DELETE FROM locks");
      this.write("delete txn lock records from database", "DELETE FROM txn_locks");
      this.write("delete lock from database", "DELETE FROM returns");
    });
  }

  duringPush<T>(push: () => Promise<T>): Promise<T> {
    return this.requests.run(async () => {
      try {
        return await push();
      } catch (error) {
        const isRefused = CorvaneError.isError(error) && !VarnixError.isError(error, VarnixHubStatus.NoAnswer);
        if (isRefused) this.forgetCreatedChangesets();
        else this.doubtfulLocalId = this.readDoubtfulLocalId();
        throw error;
      }
    });
  }

  private readDoubtfulLocalId(): number {
    const sql = "SELECT max(value) FROM metadata WHERE key GLOB ?";
    return Number(this.lockDb.readRow(sql, `${changesetKey}*`)?.[0] ?? 0);
  }

  forgetCreatedChangesets(): void {
    this.write("update lock in database", "DELETE FROM metadata WHERE key GLOB ?", `${changesetKey}*`);
    this.doubtfulLocalId = 0;
  }

  noteChangesetCreated(changesetId: string, hasNewElements: boolean): void {
    const mark = hasNewElements ? this.briefcase.nativeDb.getCurrentLocalId() : this._highWaterLocalId;
    this.saveMetadata(changesetKey + changesetId, mark);
  }

  async releaseForChangeset(
    changeset: { readonly id: string; readonly index: number },
    keepLocks: boolean,
  ): Promise<void> {
    // First here, as in `abandonAllLocks`.
    this.lockDb.transact(() => {
      if (!keepLocks) this.clearAllLocks();
      const key = changesetKey + changeset.id;
      const mark = this.lockDb.readRow("SELECT value FROM metadata WHERE key=?", key)?.[0];
      // A copy of this briefcase has made it: its elements are among those that nobody else has.
      if (mark === undefined) this.noteMadeElements();
      this.updateHighWaterMark(mark === undefined ? undefined : Number(mark));
      this.forgetCreatedChangesets();
    });
    if (!keepLocks) await this.ask((briefcase) => this.hub.releaseAllLocks({ ...briefcase, changeset }));
  }

  /** Notes the elements that were made here as locked, so that they stay so when the high-water mark goes over them. */
  private noteMadeElements(): void {
    for (const { opcode, ids } of this.briefcase.nativeDb.txns.listPendingElements())
      if (opcode === DbOpcode.Insert)
        for (const id of CompressedId64Set.iterable(ids))
          this.noteLock(id, Exclusive, LockOrigin.NewElement, beforeAllTxns);
  }

  /** Marks the elements up to a local id as pushed. */
  updateHighWaterMark(localId = this.briefcase.nativeDb.getCurrentLocalId()): void {
    this.saveMetadata(highWaterLocalId, localId);
    this._highWaterLocalId = localId;
  }

  private saveMetadata(key: string, value: number | string): void {
    const sql = "INSERT INTO metadata(key,value) VALUES(?,?) ON CONFLICT(key) DO UPDATE SET value=excluded.value";
    this.write("update lock in database", sql, key, value);
  }

  get lostToOthers(): ReadonlySet<Id64String> {
    return this._lostToOthers;
  }

  /** Replaces the local records by those of the hub. They can differ after an interrupted request. */
  refresh(): Promise<boolean> {
    return this.requests.run(async () => {
      // Requests for locks wait for this.
      if (!(await this.returnLocks())) return false;
      let locks: LockStates;
      try {
        locks = await this.queryHub();
        if (await this.regainLocks(locks)) locks = await this.queryHub();
      } catch (error) {
        Logger.logWarning(BackendLoggerCategory.VarnixDb, "The hub can't be asked for the locks of a briefcase", {
          error,
        });
        return false;
      }
      this.lockDb.transact(() => this.takeOver(locks));
      return true;
    });
  }

  private async queryHub(): Promise<LockStates> {
    const query = () => this.ask((briefcase) => this.hub.queryAllLocks(briefcase));
    try {
      return await query();
    } catch (error) {
      if (!VarnixError.isError(error, VarnixStatus.NotFound)) throw error;
      // An older copy of the hub may have been put back.
      await this.ask((briefcase) => this.hub.restoreBriefcase(briefcase));
      return query();
    }
  }

  /**
   * Asks again for the locks of local changes that the hub has lost, before others change the same: for those that nobody else
   * has by now. Returns whether it has got some.
   */
  private async regainLocks(locks: LockStates): Promise<boolean> {
    const lost = this.noteLost(locks);
    const free = new Map(lost);
    const taken = new Set<Id64String>();
    this._lostToOthers = taken;
    while (free.size > 0)
      try {
        await this.ask((briefcase) => this.hub.acquireLocks(briefcase, free));
        this.lockDb.transact(() => {
          for (const id of free.keys()) this.change("DELETE FROM lost WHERE id=?", idToInteger(id));
        });
        return true;
      } catch (error) {
        // Others have gone on: the next pull tries again.
        if (VarnixError.isError(error, VarnixHubStatus.PullIsRequired)) break;
        const others = ConflictingLocksError.isError(error) ? error.conflictingLocks : undefined;
        if (!others?.length) throw error;
        for (const { objectId } of others) {
          free.delete(objectId);
          taken.add(objectId);
        }
      }
    return false;
  }

  /** Returns the locks of local changes that the hub doesn't have. */
  private noteLost(locks: LockStates): LockStates {
    this.lockDb.transact(() => {
      for (const { id, state, origin } of this.queryStoredLocks())
        if (origin === LockOrigin.Acquired && !locks.has(id))
          this.change(`INSERT OR REPLACE INTO lost VALUES(?,${state})`, idToInteger(id));
      if (!this.briefcase.nativeDb.txns.hasPendingTxns) this.change("DELETE FROM lost");
    });
    const rows = this.lockDb.readRows("SELECT id,state FROM lost");
    return new Map(rows.map(([id, state]) => [idFromInteger(id as bigint), Number(state) as LockState]));
  }

  private takeOver(locks: LockStates): void {
    const returned = new Set(this.lockDb.readRows("SELECT id FROM returns").map(([id]) => idFromInteger(id as bigint)));
    const known = new Map(this.queryStoredLocks().map((lock) => [lock.id, lock]));
    const lost = [...known.values()].filter(({ id, origin }) => origin === LockOrigin.Acquired && !locks.has(id));
    for (const { id } of lost) this.write("delete lock from database", "DELETE FROM locks WHERE id=?", idToInteger(id));
    if (lost.length > 0) this.deleteTxnLocks(lost.map(({ id }) => id));
    for (const [id, state] of locks)
      if (!returned.has(id) && known.get(id)?.state !== state)
        this.noteLock(id, state, LockOrigin.Acquired, beforeAllTxns);
    this.clearDiscoveredLocks();
  }
}

function openLockDb(path: string): StateDb {
  return openReplaceableDb(path, tables, (error) => {
    // The hub has the same records, and the briefcase may have changes that are nowhere else.
    Logger.logWarning(BackendLoggerCategory.VarnixDb, `${path} is damaged, and is made anew`, { error });
    deleteDbFile(path);
  });
}

function toLockRecord([id, state, origin]: SqlRow): LockRecord {
  return { id: idFromInteger(id as bigint), state: Number(state) as LockState, origin: Number(origin) as LockOrigin };
}

function refuse(kind: string, id: Id64String, type: string, operation: string): never {
  throw new VarnixError(
    VarnixHubStatus.LockNotHeld,
    `${kind} lock required to ${operation}: the ${type} ${id} is not locked. Get it with locks.acquireLocks({ ${kind}: "${id}" })`,
  );
}
