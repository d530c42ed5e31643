import { existsSync } from "node:fs";
import { VarnixError } from "#common/VarnixError.ts";
import { DbResult } from "#core/database/DbResult.ts";
import { OpenMode } from "#core/database/OpenMode.ts";
import { CorvaneError } from "#core/errors/CorvaneError.ts";
import { VarnixNative } from "#native/VarnixNative.ts";

type SqlValue = string | number | bigint | null;
export type SqlRow = readonly (SqlValue | Uint8Array)[];
/** What a failed statement is reported as: a text, or the error itself. */
type Failure = string | ((result: DbResult, cause: Error) => Error);

/** A small SQLite file with records of the program's own. What is written together is kept as a whole or not at all. */
export class StateDb {
  private readonly db = new VarnixNative.SQLiteDb();
  private hasLog = false;

  /** Opens a file for reading and writing; makes it when it isn't there. `tables` are those that it needs, as SQL. */
  constructor(path: string, tables = "", openMode: OpenMode = OpenMode.ReadWrite) {
    const failure = (result: DbResult, { message }: Error) =>
      new VarnixError(result, `The file ${path} can't be opened: ${message}`);
    report(failure, () => {
      if (openMode === OpenMode.Readonly || existsSync(path)) this.db.openDb(path, openMode);
      else this.db.createDb(path);
    });
    if (!tables) return;
    try {
      // A process may have ended between making the file and its tables.
      report(failure, () => this.db.connection.execute(`BEGIN IMMEDIATE;${tables};COMMIT`));
    } catch (error) {
      this.db.closeDb();
      throw error;
    }
  }

  /**
   * Writes to a log beside the file, which takes less time, and keeps readers from waiting. The log stays as long as the file
   * is open anywhere. With "NORMAL", a power cut can cost the last changes, but nothing else.
   */
  keepLog(synchronous: "FULL" | "NORMAL"): void {
    this.db.connection.execute(`PRAGMA journal_mode=WAL; PRAGMA synchronous=${synchronous}`);
    this.hasLog = true;
  }

  close(): void {
    this.db.closeDb();
  }

  /**
   * Runs reads and writes that belong together and saves them. No other process writes meanwhile. When anything fails,
   * nothing has changed. Within another such operation, it is a part of that one.
   */
  transact<T>(operation: () => T): T {
    const { connection } = this.db;
    if (connection.isInTransaction) return operation();
    connection.startWriting();
    try {
      const result = operation();
      connection.save();
      return result;
    } catch (error) {
      connection.abandon();
      throw error;
    }
  }

  /** Returns how many rows have changed. */
  write(failure: Failure, sql: string, ...values: SqlValue[]): number {
    return this.transact(() => report(failure, () => Number(this.db.connection.write(sql, ...values).changes)));
  }

  readRow(sql: string, ...values: SqlValue[]): SqlRow | undefined {
    return this.readRows(sql, ...values)[0];
  }

  readRows(sql: string, ...values: SqlValue[]): SqlRow[] {
    const { connection } = this.db;
    try {
      return connection.readRows(sql, ...values);
    } finally {
      // Without a log, an open read keeps others from saving.
      if (!this.hasLog && !connection.isInTransaction) connection.endSharedReads();
    }
  }
}

function report<T>(failure: Failure, operation: () => T): T {
  try {
    return operation();
  } catch (error) {
    const cause = error instanceof Error ? error : new Error(String(error));
    const result = (CorvaneError.isError(error) ? error.errorNumber : DbResult.QO_SQLITE_ERROR) as DbResult;
    const reported = typeof failure === "string" ? new VarnixError(result, failure) : failure(result, cause);
    throw Object.assign(reported, { cause });
  }
}
