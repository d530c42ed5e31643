import { accessSync, existsSync, constants as fileAccess, statSync } from "node:fs";
import { dirname } from "node:path";
import {
  constants,
  DatabaseSync,
  type SQLInputValue,
  type StatementResultingChanges,
  type StatementSync,
} from "node:sqlite";
import { DbResult } from "#core/database/DbResult.ts";
import { CorvaneError } from "#core/errors/CorvaneError.ts";
import { Logger } from "#core/logging/Logger.ts";
import { dbResultOf, toDbError, withDbErrors } from "./errors.ts";

export type SqliteValue = null | number | bigint | string | Uint8Array;
export type SqliteRow = SqliteValue[];

/** Blanks and comments before the first word of a statement. */
const leadIn = /^(?:[\s;]|--.*|\/\*(?:[^*]|\*(?!\/))*\*\/)+/;
/** How a statement begins that changes rows or tables. */
const writes =
  /^(?:insert|update|delete|replace|create|drop|alter|savepoint|with\b[\s\S]*\b(?:into|delete\s+from|update\b[\s\S]+\bset))\b/i;
const reads = new Set<number>([
  constants.SQLITE_SELECT,
  constants.SQLITE_READ,
  constants.SQLITE_FUNCTION,
  constants.SQLITE_RECURSIVE,
]);

/** In bytes: what is recorded of a transaction at once, so that little is left to do at its end. */
const growthStep = 2 ** 23;
/** How long a statement waits for another process that writes to the file, in milliseconds. */
const lockTimeout = 2000;
/** The bytes of a row without large values, roughly. */
const smallRow = 200;

/** Follows the transactions of a connection. */
export interface TransactionListener {
  /** Before the first write. */
  onStarted(): void;
  /** Between two operations, after some 8 MB have been written since the last time. */
  onGrown(): void;
  /** Before the end, while there can be more writes. Throwing leaves the transaction open. */
  onSaving(): void;
  onEnded(isSaved: boolean): void;
}

/**
 * One open SQLite file, under every kind of database of this layer.
 * The first write opens a transaction that lasts until `save` or `abandon`.
 */
export class SqliteConnection {
  readonly db: DatabaseSync;
  readonly path: string;
  readonly isReadonly: boolean;
  listener: TransactionListener | undefined;
  /** Why writes are refused for now; `undefined` when they are allowed. */
  refusal: string | undefined;
  /** Another number in each transaction. */
  transactionNumber = 0;
  /** When the last transaction began, as `Date.now()`. */
  transactionStart = 0;
  /** Called when statements that are being read have to be finished: before tables change or the file closes. */
  readonly openReads = new Set<() => void>();
  /** Makes the derived tables of the file again within the transaction, when a write finds one damaged. */
  repair: (() => void) | undefined;
  private readonly statements = new Map<string, StatementSync>();
  private lastError = "";
  private usesLog = false;
  /** The number of the open file in its file system. Known where there is a log. */
  private fileNumber: number | undefined;
  /** The connections of this process whose reads share a transaction just now. */
  private static readonly sharing = new Set<SqliteConnection>();
  private hasReadNow = false;
  /** Whether another thread may save something at any moment: even the first read of a turn is in the transaction then. */
  isWrittenElsewhere = false;
  /** Bytes written since `onStarted` or `onGrown`. Counts what can be large, not each number. */
  private growth = 0;
  private savepoints = 0;
  /** Between the first write and `save` or `abandon`, also when SQLite has rolled the transaction back by itself. */
  private isWriting = false;

  /** Opens an existing file; `create` makes a new one and refuses a path that exists. ":memory:" works for tests. */
  constructor(path: string, options: { readonly?: boolean; create?: boolean } = {}) {
    this.path = path;
    this.isReadonly = options.readonly === true;
    this.db = withDbErrors(() => openFile(path, this.isReadonly, options.create === true));
  }

  get isOpen(): boolean {
    return this.db.isOpen;
  }

  get isInTransaction(): boolean {
    return this.isWriting || (this.db.isTransaction && !SqliteConnection.sharing.has(this));
  }

  /**
   * Writes to a log beside the file from now on: readers are never in the way, and a crash costs nothing that was
   * saved. `close` makes the file a single one again. Throws when the file can't be written to.
   */
  keepWriteAheadLog(): void {
    // SQLite itself opens such a file for reading only, and tells nobody before the first write.
    if (this.path !== ":memory:" && !isWritable(this.path))
      throw new CorvaneError(DbResult.QO_SQLITE_READONLY, `${this.path} can't be written to`);
    this.execute("PRAGMA journal_mode=WAL");
    this.usesLog = true;
    this.fileNumber = findFileNumber(this.path);
  }

  /** The text of the last failure, as the statements of this file report it. */
  getLastError(): string {
    return this.lastError;
  }

  /** Keeps the text of a failure and returns its result code. */
  noteError(error: unknown): DbResult {
    this.lastError = error instanceof Error ? error.message : String(error);
    return dbResultOf(error);
  }

  /**
   * Puts the reads of one turn of the event loop into one transaction, from the second read on: locking the file takes
   * longer than finding a row. Call this before a read by a prepared statement; `readRow` and `readRows` do it
   * themselves.
   */
  shareReads(): void {
    if (this.isWriting || SqliteConnection.sharing.has(this)) return;
    if (!this.hasReadNow) {
      this.hasReadNow = true;
      queueMicrotask(this.endSharedReads);
      if (!this.isWrittenElsewhere) return;
    }
    if (this.db.isTransaction) return;
    this.db.exec("BEGIN");
    SqliteConnection.sharing.add(this);
  }

  /** Call this before anything else than a read: the next reads see the file as it is then. */
  readonly endSharedReads = (): void => {
    this.hasReadNow = false;
    // Nothing was written. Unlike a commit, this also works in a damaged file.
    if (SqliteConnection.sharing.delete(this) && this.db.isOpen && this.db.isTransaction) this.db.exec("ROLLBACK");
  };

  /** Shows all connections of this process what has just been saved. */
  private static endAllSharedReads(): void {
    for (const connection of SqliteConnection.sharing) connection.endSharedReads();
  }

  /** A statement of its own for one owner. Rows come as arrays, integers as BigInt. */
  prepare(sql: string): StatementSync {
    const statement = withDbErrors(() => this.db.prepare(sql));
    statement.setReturnArrays(true);
    statement.setReadBigInts(true);
    return statement;
  }

  /** Runs SQL text, several statements too. */
  execute(sql: string): void {
    this.endSharedReads();
    withDbErrors(() => this.db.exec(sql));
  }

  /** Runs a write whose statement is kept for the next time. Returns the last inserted row id and the changed rows. */
  write(sql: string, ...values: SQLInputValue[]): { lastInsertRowid: number | bigint; changes: number | bigint } {
    for (const value of values) if (value instanceof Uint8Array) this.growth += value.length;
    const isFirst = !this.isWriting;
    this.startWriting();
    if (this.growth > growthStep) this.endGrowth();
    try {
      const result = this.run(sql, values);
      this.growth += smallRow * Number(result.changes);
      return result;
    } catch (error) {
      if (isFirst) this.abandon();
      throw toDbError(error);
    }
  }

  private run(sql: string, values: readonly SQLInputValue[]): StatementResultingChanges {
    try {
      return this.kept(sql).run(...values);
    } catch (error) {
      if (!this.repairAfter(error)) throw error;
      return this.kept(sql).run(...values);
    }
  }

  /** Repairs the file when a write has failed because a derived table is damaged. Returns whether to try it again. */
  repairAfter(error: unknown): boolean {
    if (!this.repair || dbResultOf(error) !== DbResult.QO_SQLITE_CORRUPT_VTAB) return false;
    Logger.logWarning("VarnixNative.Sqlite", `An index of ${this.path} was damaged, and is made anew`);
    this.repair();
    return true;
  }

  /** Call this before large values are deleted, with their bytes: they belong to what has changed. */
  noteGrowth(bytes: number): void {
    this.growth += bytes;
  }

  /** Runs something that writes, in the transaction. What fails as the first in it leaves no transaction behind. */
  runWrite<T>(write: () => T): T {
    const isFirst = !this.isInTransaction;
    this.startWriting();
    if (this.growth > growthStep) this.endGrowth();
    try {
      return write();
    } catch (error) {
      if (isFirst) this.abandon();
      throw error;
    }
  }

  private endGrowth(): void {
    if (this.savepoints > 0) return;
    this.growth = 0;
    this.listener?.onGrown();
  }

  /**
   * Runs a write to a table that belongs to this copy of the file alone. It opens no transaction: outside of one
   * it is kept at once, inside it shares the transaction's fate.
   */
  writeLocal(sql: string, ...values: SQLInputValue[]): void {
    this.checkWriteable();
    this.endSharedReads();
    withDbErrors(() => this.kept(sql).run(...values));
    SqliteConnection.endAllSharedReads();
  }

  /** The first row of a query whose statement is kept for the next time. */
  readRow(sql: string, ...values: SQLInputValue[]): SqliteRow | undefined {
    this.shareReads();
    try {
      return this.kept(sql).get(...values) as SqliteRow | undefined;
    } catch (error) {
      throw toDbError(error);
    }
  }

  readRows(sql: string, ...values: SQLInputValue[]): SqliteRow[] {
    this.shareReads();
    try {
      return this.kept(sql).all(...values) as unknown as SqliteRow[];
    } catch (error) {
      throw toDbError(error);
    }
  }

  /** Whether a statement reads rows and does nothing else. */
  static isRead(sql: string): boolean {
    return /^(?:select|values|with)\b/i.test(sql.replace(leadIn, "")) && !SqliteConnection.isWrite(sql);
  }

  static isWrite(sql: string): boolean {
    return writes.test(sql.replace(leadIn, ""));
  }

  /** A number that changes when another connection has saved something in the file. */
  get foreignChanges(): bigint {
    return this.readRow("PRAGMA data_version")?.[0] as bigint;
  }

  /** Opens the transaction that the coming write belongs to, unless it is open. */
  startWriting(): void {
    this.checkWriteable();
    if (this.refusal) throw new CorvaneError(DbResult.QO_SQLITE_LOCKED, this.refusal);
    this.checkNothingLost();
    if (this.isWriting) return;
    this.endSharedReads();
    if (!this.db.isTransaction) this.begin();
    this.isWriting = true;
    this.growth = 0;
    this.transactionNumber++;
    this.transactionStart = Date.now();
    this.listener?.onStarted();
  }

  /** Throws when the file is open for reading only. */
  checkWriteable(): void {
    if (this.isReadonly) throw new CorvaneError(DbResult.QO_SQLITE_READONLY, `${this.path} is open for reading only`);
  }

  /** Throws when the file was moved or deleted: what is saved in it would be gone when it closes. */
  checkInPlace(): void {
    // Without a log, SQLite itself refuses to write.
    if (this.usesLog && findFileNumber(this.path) !== this.fileNumber)
      throw new CorvaneError(
        DbResult.QO_SQLITE_READONLY_DBMOVED,
        `${this.path} was moved or deleted while it was open`,
      );
  }

  private begin(): void {
    this.checkInPlace();
    try {
      withDbErrors(() => this.db.exec("BEGIN IMMEDIATE"));
    } catch (error) {
      const result = dbResultOf(error);
      if (result === DbResult.QO_SQLITE_BUSY_SNAPSHOT && this.openReads.size > 0) {
        // Open reads see the file as it was before another connection's last save.
        this.endReads();
        this.begin();
        return;
      }
      if (result === DbResult.QO_SQLITE_BUSY_SNAPSHOT)
        throw new CorvaneError(result, `${this.path} has changed since a read began that is still open: end it first`);
      if (result !== DbResult.QO_SQLITE_BUSY) throw error;
      throw new CorvaneError(result, `Somebody else is writing ${this.path}`);
    }
  }

  /** Runs writes that belong together within the transaction: when one fails, none of them stays. */
  writeTogether<T>(writes: () => T): T {
    return this.runWrite(() => {
      withDbErrors(() => this.kept("SAVEPOINT together").run());
      let result: T;
      this.savepoints++;
      try {
        result = writes();
      } catch (error) {
        // A full disk and the like end the whole transaction by themselves.
        if (this.db.isTransaction) this.db.exec("ROLLBACK TO together; RELEASE together");
        throw error;
      } finally {
        this.savepoints--;
      }
      withDbErrors(() => this.kept("RELEASE together").run());
      return result;
    });
  }

  save(): void {
    this.endSharedReads();
    this.checkNothingLost();
    if (this.isWriting) this.listener?.onSaving();
    if (this.db.isTransaction) withDbErrors(() => this.db.exec("COMMIT"));
    SqliteConnection.endAllSharedReads();
    this.endWriting(true);
  }

  abandon(): void {
    this.endSharedReads();
    if (this.db.isTransaction) withDbErrors(() => this.db.exec("ROLLBACK"));
    this.endWriting(false);
  }

  /**
   * Drops all unsaved changes, when some of them can't be dropped alone. Writes and saves fail until `abandon`, so that the
   * caller notices.
   */
  loseChanges(): void {
    if (this.db.isTransaction) withDbErrors(() => this.db.exec("ROLLBACK"));
  }

  private endWriting(isSaved: boolean): void {
    if (!this.isWriting) return;
    this.isWriting = false;
    this.listener?.onEnded(isSaved);
  }

  /** A write that fails for want of space can cost the whole transaction. What comes after must not be half of it. */
  private checkNothingLost(): void {
    if (this.isWriting && !this.db.isTransaction)
      throw new CorvaneError(
        DbResult.QO_SQLITE_ABORT_ROLLBACK,
        `A write to ${this.path} failed, and all changes since the last save were lost with it: abandon them first`,
      );
  }

  /**
   * Runs an operation that prepares statements from texts of outside: whatever is not a plain read is refused,
   * with the code `QO_SQLITE_AUTH`.
   */
  withReadsOnly<T>(operation: () => T): T {
    this.db.setAuthorizer((action) => (reads.has(action) ? constants.SQLITE_OK : constants.SQLITE_DENY));
    try {
      return operation();
    } finally {
      this.db.setAuthorizer(null);
    }
  }

  /** Forgets the kept statements and ends open reads. Call this before a change of tables. */
  clearStatements(): void {
    this.endSharedReads();
    this.endReads();
    this.statements.clear();
  }

  private endReads(): void {
    for (const endRead of this.openReads) endRead();
    this.openReads.clear();
  }

  /**
   * Makes the file smaller when more than a tenth of it is free. Only files that were made with
   * `auto_vacuum=INCREMENTAL` can do that.
   */
  shrink(): void {
    const [free, all] = this.readRow("SELECT * FROM pragma_freelist_count,pragma_page_count") ?? [];
    if (Number(free) * 10 > Number(all)) this.execute("PRAGMA incremental_vacuum");
  }

  /** Closes the file; what was not saved is lost. */
  close(): void {
    this.clearStatements();
    if (!this.db.isOpen) return;
    this.endSharedReads();
    withDbErrors(() => this.db.close());
    if (this.usesLog) removeLog(this.path);
  }

  private kept(sql: string): StatementSync {
    let statement = this.statements.get(sql);
    if (!statement) {
      statement = this.prepare(sql);
      this.statements.set(sql, statement);
    }
    return statement;
  }
}

function openFile(path: string, readOnly: boolean, create: boolean): DatabaseSync {
  if (path !== ":memory:" && existsSync(path) === create)
    throw new CorvaneError(DbResult.QO_SQLITE_CANTOPEN, create ? `${path} exists already` : `There is no file ${path}`);
  if (create && path !== ":memory:" && !existsSync(dirname(path)))
    throw new CorvaneError(DbResult.QO_SQLITE_CANTOPEN, `There is no folder ${dirname(path)}`);
  const db = new DatabaseSync(path, { readOnly, timeout: lockTimeout, enableForeignKeyConstraints: false });
  try {
    // Reads the header, so that a file of another kind is refused here and not at the first query.
    db.exec("PRAGMA schema_version");
    // Each statement that changes the spatial index keeps a journal, which would be a file otherwise. Readers use files: they
    // may sort more than there is memory for.
    if (!readOnly) db.exec("PRAGMA temp_store=MEMORY");
    return db;
  } catch (error) {
    db.close();
    const result = dbResultOf(error);
    if (result === DbResult.QO_SQLITE_NOTADB) throw new CorvaneError(result, `${path} is not a database`);
    if (result === DbResult.QO_SQLITE_CORRUPT)
      throw new CorvaneError(result, `${path} is damaged: ${CorvaneError.getErrorMessage(error)}`);
    const isBlocked = result === DbResult.QO_SQLITE_CANTOPEN || result === DbResult.QO_SQLITE_READONLY_ROLLBACK;
    if (!isBlocked || isWritable(dirname(path))) throw error;
    const reason = "its last changes lie beside it, and can't be read in a folder that can't be written to";
    throw new CorvaneError(result, `Copy ${path} and the files beside it to another folder: ${reason}`);
  }
}

function findFileNumber(path: string): number | undefined {
  return statSync(path, { throwIfNoEntry: false })?.ino;
}

function isWritable(path: string): boolean {
  try {
    accessSync(path, fileAccess.W_OK);
    return true;
  } catch {
    return false;
  }
}

/** Ends the use of a log. That needs a connection without open statements, and no other connection. */
function removeLog(path: string): void {
  // SQLite would make a file that was deleted meanwhile again.
  if (!existsSync(path)) return;
  const db = new DatabaseSync(path, { timeout: 0 });
  try {
    // While another process has the file open, the log stays. The file itself is complete.
    db.exec("PRAGMA wal_checkpoint(TRUNCATE)");
    db.exec("PRAGMA journal_mode=DELETE");
  } catch (error) {
    // The next connection reads the log too.
    Logger.logInfo("VarnixNative.Sqlite", `${path} still needs the log beside it`, { error });
  } finally {
    db.close();
  }
}
