import type { StatementSync } from "node:sqlite";
import { DbResult } from "#core/database/DbResult.ts";
import { CorvaneError } from "#core/errors/CorvaneError.ts";
import { guidFromBytes, guidToBytes, idFromInteger, idToInteger } from "./ids.ts";
import { SqliteConnection, type SqliteRow, type SqliteValue } from "./SqliteConnection.ts";

/**
 * One prepared SQL statement that is stepped row by row.
 * Parameters are addressed by a 1-based index or by name, columns by a 0-based index.
 */
export class SqliteStatement {
  private connection: SqliteConnection | undefined;
  private statement: StatementSync | undefined;
  private isWrite = false;
  private isRead = false;
  private positional: SqliteValue[] = [];
  private named: Record<string, SqliteValue> | undefined;
  private rows: Iterator<SqliteRow, undefined> | undefined;
  private row: SqliteRow | undefined;

  get isPrepared(): boolean {
    return this.statement !== undefined;
  }

  /** Throws with the result code when the text is wrong; nothing is prepared then. */
  prepare(connection: SqliteConnection, sql: string): void {
    this.statement = connection.prepare(sql);
    this.statement.setAllowUnknownNamedParameters(false);
    this.connection = connection;
    this.isWrite = SqliteConnection.isWrite(sql);
    this.isRead = SqliteConnection.isRead(sql);
  }

  bind(parameter: number | string, value: SqliteValue): void {
    if (typeof parameter === "string") {
      this.named ??= {};
      this.named[parameter] = value;
      return;
    }
    if (!(parameter >= 1)) throw new CorvaneError(DbResult.QO_SQLITE_RANGE, `There is no parameter ${parameter}`);
    while (this.positional.length < parameter) this.positional.push(null);
    this.positional[parameter - 1] = value;
  }

  bindId(parameter: number | string, id: string): void {
    this.bind(parameter, idToInteger(id));
  }

  bindGuid(parameter: number | string, guid: string): void {
    this.bind(parameter, guidToBytes(guid));
  }

  /** `QO_SQLITE_ROW` while there are rows, then `QO_SQLITE_DONE`; any other result is a failure. */
  step(): DbResult {
    const { connection, statement } = this;
    if (!connection || !statement) throw new CorvaneError(DbResult.QO_SQLITE_MISUSE, "The statement is not prepared");
    try {
      // Pragmas and the like may not fit into a transaction.
      if (!this.rows && this.isRead) connection.shareReads();
      else if (!this.rows) connection.endSharedReads();
      const next = this.isWrite && !this.rows ? connection.runWrite(() => this.next(statement)) : this.next(statement);
      this.row = next.done ? undefined : next.value;
      return next.done ? DbResult.QO_SQLITE_DONE : DbResult.QO_SQLITE_ROW;
    } catch (error) {
      this.reset();
      return connection.noteError(error);
    }
  }

  private next(statement: StatementSync): IteratorResult<SqliteRow, undefined> {
    // The typings know rows as objects only; the connection has them as arrays.
    this.rows ??= (this.named
      ? statement.iterate(this.named, ...this.positional)
      : statement.iterate(...this.positional)) as unknown as Iterator<SqliteRow, undefined>;
    return this.rows.next();
  }

  /** The names of the columns, as the text gives them. */
  getColumnNames(): string[] {
    return this.statement?.columns().map((column) => column.name) ?? [];
  }

  getValue(column: number): SqliteValue {
    return this.row?.[column] ?? null;
  }

  getValueId(column: number): string {
    const value = this.getValue(column);
    return typeof value === "bigint" ? idFromInteger(value) : "0";
  }

  getValueGuid(column: number): string {
    const value = this.getValue(column);
    return value instanceof Uint8Array && value.length === 16 ? guidFromBytes(value) : "";
  }

  /** Back to before the first row; the parameters stay. */
  reset(): void {
    this.rows?.return?.();
    this.rows = undefined;
    this.row = undefined;
  }

  clearBindings(): void {
    this.positional = [];
    this.named = undefined;
  }

  dispose(): void {
    this.reset();
    this.clearBindings();
    this.statement = undefined;
    this.connection = undefined;
  }
}
