import type { PropertyMetaData } from "#common/query/PropertyMetaDataMap.ts";
import type { SerializedQueryArgs } from "#common/query/QueryBinder.ts";
import { DbResult } from "#core/database/DbResult.ts";
import { CorvaneError } from "#core/errors/CorvaneError.ts";
import type { Id64String } from "#core/ids/Id64.ts";
import { Logger } from "#core/logging/Logger.ts";
import { dbResultOf } from "#native/sqlite/errors.ts";
import { idFromInteger } from "#native/sqlite/ids.ts";
import type { SqliteRow } from "#native/sqlite/SqliteConnection.ts";
import { describeColumns } from "./describeColumns.ts";
import { EntoSqlValueIterator } from "./EntoSqlValueIterator.ts";
import { type PreparedInsert, prepareInsert } from "./prepareInsert.ts";
import { type PreparedQuery, prepareQuery } from "./prepareQuery.ts";
import type { QueriedFile } from "./QueriedFile.ts";
import type { RowOptions, RowReader } from "./RowReader.ts";

/** How an operation ended, and the text of its failure. */
export interface StatementStatus {
  readonly status: DbResult;
  readonly message: string;
}

const loggerCategory = "VarnixNative.EntoSql";
const success: StatementStatus = { status: DbResult.QO_SQLITE_OK, message: "" };

/** One prepared EntoSql statement that is stepped row by row, or that inserts an instance each time it is stepped. */
export class EntoSqlStatement {
  private file: QueriedFile | undefined;
  private query: PreparedQuery | undefined;
  private insert: PreparedInsert | undefined;
  private args: SerializedQueryArgs = {};
  private rows: Iterator<SqliteRow> | undefined;
  private row: SqliteRow | undefined;
  /** The reader for the options that `toRow` had last: callers pass the same ones for all rows. */
  private reader: { readonly options: RowOptions; readonly reader: RowReader } | undefined;

  get isPrepared(): boolean {
    return this.query !== undefined || this.insert !== undefined;
  }

  /** Returns what is wrong with the text; `logErrors` also writes it to the log. */
  prepare(file: QueriedFile, text: string, logErrors = false): StatementStatus {
    this.dispose();
    try {
      if (/^\s*insert\b/i.test(text)) this.insert = prepareInsert(file, text);
      else this.query = prepareQuery(file, text);
      this.file = file;
      return success;
    } catch (error) {
      const status = file.connection.noteError(error);
      const message = file.connection.getLastError();
      if (logErrors) Logger.logError(loggerCategory, message, { entoSql: text });
      return { status, message };
    }
  }

  /** The columns as rows have them with the same options. */
  getMetadata(options: RowOptions = {}): PropertyMetaData[] {
    return describeColumns(this.query?.columns ?? [], options);
  }

  /** Binds all parameters for the coming rows, in place of those bound before. */
  bindParams(args: SerializedQueryArgs): StatementStatus {
    this.reset();
    this.args = args;
    try {
      // Binding early, so that a value that doesn't fit is refused here and not at the first row.
      this.rows = this.query?.open(args);
      this.insert?.check(args);
      return success;
    } catch (error) {
      this.args = {};
      return { status: dbResultOf(error), message: messageOf(error) };
    }
  }

  /** `QO_SQLITE_ROW` while there are rows, then `QO_SQLITE_DONE`; any other result is a failure. */
  step(): DbResult {
    if (this.insert) return this.stepForInsert().status;
    const { file, query } = this;
    if (!file || !query) throw new CorvaneError(DbResult.QO_SQLITE_MISUSE, "The statement is not prepared");
    try {
      this.rows ??= query.open(this.args);
      const next = this.rows.next();
      this.row = next.done ? undefined : next.value;
      return next.done ? DbResult.QO_SQLITE_DONE : DbResult.QO_SQLITE_ROW;
    } catch (error) {
      this.reset();
      return file.connection.noteError(error);
    }
  }

  /** Inserts an instance. `QO_SQLITE_DONE` and its id, or what went wrong. */
  stepForInsert(): { readonly status: DbResult; readonly id?: Id64String } {
    const { file, insert } = this;
    if (!file || !insert) throw new CorvaneError(DbResult.QO_SQLITE_MISUSE, "The statement doesn't insert");
    try {
      return { status: DbResult.QO_SQLITE_DONE, id: idFromInteger(insert.run(this.args)) };
    } catch (error) {
      return { status: file.connection.noteError(error) };
    }
  }

  /** The values of the current row in the order of the columns. Passing the same options each time is fastest. */
  toRow(options: RowOptions): { readonly data: unknown[] } {
    const { query, row } = this;
    if (!query || !row) return { data: [] };
    if (this.reader?.options !== options) this.reader = { options, reader: query.createRowReader(options) };
    return { data: this.reader.reader.read(row) };
  }

  /** Walks over the members or elements of a value of the current row. */
  getValueIterator(column: number, options: RowOptions = {}): EntoSqlValueIterator {
    return new EntoSqlValueIterator(this.toRow(options).data[column]);
  }

  /** Back to before the first row; the parameters stay. */
  reset(): void {
    this.rows?.return?.();
    this.rows = undefined;
    this.row = undefined;
  }

  clearBindings(): void {
    this.reset();
    this.args = {};
  }

  dispose(): void {
    this.clearBindings();
    this.file = undefined;
    this.query = undefined;
    this.insert = undefined;
    this.reader = undefined;
  }
}

function messageOf(error: unknown): string {
  return error instanceof Error ? error.message : String(error);
}
