import { SqliteError } from "#common/errors/SqliteError.ts";
import type { DbResult } from "#core/database/DbResult.ts";
import { OpenMode } from "#core/database/OpenMode.ts";
import type { SqliteStatement } from "#native/VarnixNative.ts";
import { type NativeBlobIO, type NativeCloudContainer, VarnixNative } from "#native/VarnixNative.ts";
import { SqliteStatements } from "./SqliteStatements.ts";

export interface OpenSQLiteDbArgs {
  readonly dbName: string;
  /** For a database that lies in one. */
  readonly container?: NativeCloudContainer;
  /** Reading only by default. */
  readonly openMode?: OpenMode;
}

/** Names and SQL of a table. They are the program's own, never outside input. */
export interface CreateTableArgs {
  readonly tableName: string;
  readonly columns: string;
  /** Adds a column `lastMod` with the Julian day of the last change. */
  readonly addTimestamp?: boolean;
  readonly constraints?: string;
}

/** A plain SQLite file with tables of the program's own. Writes are pending until they are saved. */
export class SQLiteDb {
  /** For what needs the open file itself: statements and readers of bytes. */
  readonly nativeDb = new VarnixNative.SQLiteDb();
  private readonly statements = new SqliteStatements(this.nativeDb);

  static createBlobIO(): NativeBlobIO {
    return new VarnixNative.BlobIO();
  }

  /** Makes a new file and leaves it open for writing. Refuses a path that exists. */
  createDb(path: string): void {
    this.nativeDb.createDb(path);
  }

  /** Opens a file, or a database of a container that was loaded or, for writing, prepared for editing. */
  openDb(dbName: string, openMode: OpenMode, container?: NativeCloudContainer): void {
    this.nativeDb.openDb(dbName, openMode, container);
  }

  /** Drops what was not saved, unless `saveChanges` says to save it first. */
  closeDb(saveChanges = false): void {
    if (!this.isOpen) return;
    if (saveChanges && !this.isReadonly) this.saveChanges();
    this.statements.clear();
    this.nativeDb.closeDb();
  }

  get isOpen(): boolean {
    return this.nativeDb.isOpen;
  }

  get isReadonly(): boolean {
    return this.nativeDb.isReadonly;
  }

  getFilePath(): string {
    return this.nativeDb.getFilePath();
  }

  saveChanges(): void {
    this.nativeDb.saveChanges();
  }

  abandonChanges(): void {
    this.nativeDb.abandonChanges();
  }

  /** A statement that the caller disposes. */
  prepareSqliteStatement(sql: string): SqliteStatement {
    return this.statements.prepare(sql);
  }

  /** Lends a statement that runs once. */
  withSqliteStatement<T>(sql: string, callback: (statement: SqliteStatement) => T): T {
    return this.statements.withStatement(sql, callback);
  }

  /** Lends a statement that runs often. */
  withPreparedSqliteStatement<T>(sql: string, callback: (statement: SqliteStatement) => T): T {
    return this.statements.withPrepared(sql, callback);
  }

  /** Returns the result of one step, whatever it is. */
  executeSQL(sql: string): DbResult {
    return this.withSqliteStatement(sql, (statement) => statement.step());
  }

  createTable({ tableName, columns, addTimestamp = false, constraints }: CreateTableArgs): void {
    const timestamp = addTimestamp ? ",lastMod TIMESTAMP NOT NULL DEFAULT(julianday('now'))" : "";
    this.runSQL(`CREATE TABLE ${tableName}(${columns}${timestamp}${constraints ? `,${constraints}` : ""})`);
    if (addTimestamp)
      this.runSQL(
        `CREATE TRIGGER ${tableName}_timestamp AFTER UPDATE ON ${tableName} ` +
          "WHEN old.lastMod=new.lastMod AND old.lastMod != julianday('now') " +
          `BEGIN UPDATE ${tableName} SET lastMod=julianday('now') WHERE rowid=new.rowid; END`,
      );
  }

  private runSQL(sql: string): void {
    this.withSqliteStatement(sql, (statement) => statement.stepForWrite());
  }

  /** Runs writes that belong together: when one fails, none of them stays. The name is the program's own. */
  withSavePoint(savePointName: string, operation: () => void): void {
    if (this.isReadonly) SqliteError.throwError("readonly", "database is readonly", this.getFilePath());
    this.runSQL(`SAVEPOINT ${savePointName}`);
    try {
      operation();
      this.runSQL(`RELEASE ${savePointName}`);
    } catch (error) {
      this.executeSQL(`ROLLBACK TO ${savePointName}`);
      this.executeSQL(`RELEASE ${savePointName}`);
      throw error;
    }
  }

  /** Opens the database for the operation, and closes it afterwards. Saves what it wrote, unless it fails. */
  withOpenDb<T>({ dbName, openMode = OpenMode.Readonly, container }: OpenSQLiteDbArgs, operation: () => T): T {
    if (this.isOpen) SqliteError.throwError("already-open", "database is already open", dbName);
    this.openDb(dbName, openMode, container);
    try {
      const result = operation();
      if (result instanceof Promise) return this.closeAfter(result) as T;
      this.closeDb(true);
      return result;
    } catch (error) {
      this.closeDb(false);
      throw error;
    }
  }

  private async closeAfter<T>(operation: Promise<T>): Promise<T> {
    try {
      const result = await operation;
      this.closeDb(true);
      return result;
    } catch (error) {
      this.closeDb(false);
      throw error;
    }
  }
}
