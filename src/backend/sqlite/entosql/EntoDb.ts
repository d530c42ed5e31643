import { SqliteStatements } from "#backend/sqlite/SqliteStatements.ts";
import { BackendLoggerCategory } from "#backend/state/BackendLoggerCategory.ts";
import type { QueryOptions } from "#common/query/DbRequest.ts";
import type { EntoSqlReader } from "#common/query/EntoSqlReader.ts";
import type { QueryBinder } from "#common/query/QueryBinder.ts";
import { VarnixError } from "#common/VarnixError.ts";
import { DbResult } from "#core/database/DbResult.ts";
import { OpenMode } from "#core/database/OpenMode.ts";
import { CorvaneError } from "#core/errors/CorvaneError.ts";
import { Logger } from "#core/logging/Logger.ts";
import type { SqliteStatement } from "#native/VarnixNative.ts";
import { VarnixNative } from "#native/VarnixNative.ts";
import type { SchemaProps } from "#schema/json/SchemaProps.ts";
import { checkAttachAlias } from "./checkAttachAlias.ts";
import { EntoSqlStatements } from "./EntoSqlStatements.ts";
import type { EntoSqlSyncReader } from "./EntoSqlSyncReader.ts";
import { EntoWriteStatement } from "./EntoWriteStatement.ts";
import { type CSVImport, importCSV } from "./importCSV.ts";
import { readSchemaFiles } from "./readSchemaFiles.ts";

export const EntoDbOpenMode = {
  Readonly: 0,
  ReadWrite: 1,
  /** For writing, and the file may be upgraded on the way. */
  FileUpgrade: 2,
} as const;
export type EntoDbOpenMode = (typeof EntoDbOpenMode)[keyof typeof EntoDbOpenMode];

const logCategory = BackendLoggerCategory.EntoDb;

/** A file with schemas and their instances that is no model. Writes are pending until they are saved. */
export class EntoDb {
  /** The file itself. Only code of the backend's library uses it. */
  readonly nativeDb = new VarnixNative.EntoDb();
  private readonly sqliteStatements = new SqliteStatements(this.nativeDb);
  private readonly entoSqlStatements = new EntoSqlStatements(this.nativeDb, logCategory);

  /** Makes a new file and leaves it open for writing. Refuses a path that exists. */
  createDb(path: string): void {
    check(this.nativeDb.createDb(path), `Failed to create EntoDb ${path}`);
  }

  openDb(path: string, mode: EntoDbOpenMode = EntoDbOpenMode.Readonly): void {
    const nativeMode = mode === EntoDbOpenMode.Readonly ? OpenMode.Readonly : OpenMode.ReadWrite;
    check(this.nativeDb.openDb(path, nativeMode, mode === EntoDbOpenMode.FileUpgrade), "Failed to open EntoDb");
  }

  /** What was not saved is lost. */
  closeDb(): void {
    this.clearCaches();
    this.nativeDb.closeDb();
  }

  get isOpen(): boolean {
    return this.nativeDb.isOpen;
  }

  /**
   * Opens another file of this kind, or a model, in addition to this one: queries reach its classes as "alias.Schema.Class".
   */
  attachDb(fileName: string, alias: string): void {
    checkAttachAlias(alias);
    this.nativeDb.attachDb(fileName, alias);
  }

  detachDb(alias: string): void {
    checkAttachAlias(alias);
    this.clearCaches();
    this.nativeDb.detachDb(alias);
  }

  /** Imports the schema of a file and saves it. */
  importSchema(path: string): void {
    // Statements that are open keep the tables as they are.
    this.clearCaches();
    let result: DbResult = DbResult.QO_SQLITE_ERROR;
    let reason: unknown;
    try {
      const schemas = readSchemaFiles([path], (name) => VarnixNative.getSchemaProps(this.nativeDb, name));
      result = this.nativeDb.importSchemas(schemas);
      if (result === DbResult.QO_SQLITE_OK) return;
      reason = this.nativeDb.connection.getLastError();
    } catch (error) {
      reason = CorvaneError.getErrorMessage(error);
    }
    const message = `Failed to import schema from '${path}'.`;
    Logger.logError(logCategory, message, { reason });
    throw new VarnixError(result, message, { reason });
  }

  /** Imports a schema and saves it. */
  importSchemaProps(schema: SchemaProps): void {
    this.clearCaches();
    check(this.nativeDb.importSchemas([schema]), `Failed to import schema ${schema.name}`);
  }

  /** Either all of the schemas go or none. */
  dropSchemas(schemaNames: readonly string[]): void {
    if (schemaNames.length === 0) return;
    if (VarnixNative.isSchemaSyncEnabled(this.nativeDb))
      throw new VarnixError(DbResult.QO_SQLITE_ERROR, "Cannot drop schemas when schema sync is enabled");
    this.clearCaches();
    try {
      this.nativeDb.dropSchemas(schemaNames);
      this.nativeDb.saveChanges();
    } catch (error) {
      const message = `Failed to drop schemas: ${error instanceof Error ? error.message : error}`;
      Logger.logError(logCategory, message);
      this.nativeDb.abandonChanges();
      throw new VarnixError(DbResult.QO_SQLITE_ERROR, message);
    } finally {
      this.clearCaches();
    }
  }

  /** Inserts an instance for each record of a CSV file, or none when one of them has a fault. Returns how many. */
  importCSV(source: CSVImport): number {
    return importCSV(this.nativeDb, source);
  }

  saveChanges(): void {
    this.nativeDb.saveChanges();
  }

  abandonChanges(): void {
    this.nativeDb.abandonChanges();
  }

  clearCaches(): void {
    this.entoSqlStatements.clear();
    this.sqliteStatements.clear();
  }

  /** Lends a reader of a query's rows, which returns them at once. */
  withQueryReader<T>(entoSql: string, callback: (reader: EntoSqlSyncReader) => T, params?: QueryBinder): T {
    return this.entoSqlStatements.withReader(entoSql, callback, params);
  }

  /** Reads rows page by page, with all else going on in between. */
  createQueryReader(entoSql: string, params?: QueryBinder, options?: QueryOptions): EntoSqlReader {
    return this.entoSqlStatements.createReader(entoSql, params, options);
  }

  /** Lends a statement that inserts instances, for once. */
  withWriteStatement<T>(entoSql: string, callback: (statement: EntoWriteStatement) => T, logErrors = true): T {
    return this.entoSqlStatements.withStatement(
      entoSql,
      (statement) => callback(new EntoWriteStatement(statement)),
      logErrors,
    );
  }

  /** Lends a statement that inserts instances often. */
  withCachedWriteStatement<T>(entoSql: string, callback: (statement: EntoWriteStatement) => T): T {
    return this.entoSqlStatements.withPrepared(entoSql, (statement) => callback(new EntoWriteStatement(statement)));
  }

  /** Lends an SQL statement that runs once. */
  withSqliteStatement<T>(sql: string, callback: (statement: SqliteStatement) => T, logErrors = true): T {
    return this.sqliteStatements.withStatement(sql, callback, logErrors);
  }

  /** Lends an SQL statement that runs often. */
  withPreparedSqliteStatement<T>(sql: string, callback: (statement: SqliteStatement) => T): T {
    return this.sqliteStatements.withPrepared(sql, callback);
  }
}

function check(result: DbResult, message: string): void {
  if (result !== DbResult.QO_SQLITE_OK) throw new VarnixError(result, message);
}
