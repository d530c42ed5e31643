import { BackendLoggerCategory } from "#backend/state/BackendLoggerCategory.ts";
import { EntoJsNames } from "#common/query/EntoJsNames.ts";
import { VarnixError } from "#common/VarnixError.ts";
import { DbResult } from "#core/database/DbResult.ts";
import { VarnixStatus } from "#core/errors/VarnixStatus.ts";
import { Guid, type GuidString } from "#core/ids/Guid.ts";
import type { Id64String } from "#core/ids/Id64.ts";
import { Logger } from "#core/logging/Logger.ts";
import { type SqlDatabase, VarnixNative } from "#native/VarnixNative.ts";
import { DbError } from "./DbError.ts";

/** The 1-based index of a parameter, or its name. */
export type SqlParameter = number | string;
export type SqlValue = number | string | boolean | Uint8Array | null | undefined;

/** One value of the current row, which can be read as one type or another. */
export interface SqliteColumnValue {
  readonly columnName: string;
  readonly isNull: boolean;
  getInteger(): number;
  getDouble(): number;
  getString(): string;
  getBoolean(): boolean;
  getBlob(): Uint8Array;
  getId(): Id64String;
  getGuid(): GuidString;
}

/** One prepared SQL statement. Columns are addressed by their 0-based index; what isn't bound is NULL. */
export class SqliteStatement {
  readonly sql: string;
  private readonly statement = new VarnixNative.SqliteStatement();
  private database: SqlDatabase | undefined;

  constructor(sql: string) {
    this.sql = sql;
  }

  get isPrepared(): boolean {
    return this.statement.isPrepared;
  }

  /** Throws when the text is wrong; `logErrors` also writes that to the log. */
  prepare(database: SqlDatabase, logErrors = true): void {
    if (this.isPrepared) throw new Error("SqliteStatement is already prepared");
    try {
      this.statement.prepare(database.connection, this.sql);
    } catch (error) {
      if (logErrors) Logger.logError(BackendLoggerCategory.VarnixDb, error, { sql: this.sql });
      throw error;
    }
    this.database = database;
  }

  dispose(): void {
    this.statement.dispose();
    this.database = undefined;
  }

  // Binding

  bindInteger(parameter: SqlParameter, value: number): void {
    if (!Number.isSafeInteger(value)) throw new VarnixError(VarnixStatus.BadArg, `${value} is no integer`);
    this.statement.bind(parameter, BigInt(value));
  }

  bindString(parameter: SqlParameter, value: string): void {
    this.statement.bind(parameter, value);
  }

  bindBoolean(parameter: SqlParameter, value: boolean): void {
    this.statement.bind(parameter, value ? 1n : 0n);
  }

  bindBlob(parameter: SqlParameter, value: Uint8Array): void {
    this.statement.bind(parameter, value);
  }

  bindId(parameter: SqlParameter, id: Id64String): void {
    this.statement.bindId(parameter, id);
  }

  bindGuid(parameter: SqlParameter, guid: GuidString): void {
    if (!Guid.isGuid(guid)) throw new VarnixError(VarnixStatus.BadArg, `"${guid}" is not a GUID`);
    this.statement.bindGuid(parameter, guid);
  }

  maybeBindString(parameter: SqlParameter, value: string | undefined): void {
    if (value !== undefined) this.bindString(parameter, value);
  }

  maybeBindInteger(parameter: SqlParameter, value: number | undefined): void {
    if (value !== undefined) this.bindInteger(parameter, value);
  }

  /** Binds a value as what it is; whole numbers as integers. */
  bindValue(parameter: SqlParameter, value: SqlValue): void {
    if (typeof value === "boolean") this.bindBoolean(parameter, value);
    else if (typeof value === "number" && Number.isSafeInteger(value)) this.bindInteger(parameter, value);
    else this.statement.bind(parameter, value ?? null);
  }

  /**
   * Binds all parameters: a list by their places, an object by their names. What it doesn't mention is NULL, whatever
   * was bound for the row before.
   */
  bindValues(values: readonly SqlValue[] | Readonly<Record<string, SqlValue>>): void {
    this.clearBindings();
    const entries: Iterable<[SqlParameter, SqlValue]> = Array.isArray(values)
      ? values.map((value: SqlValue, index) => [index + 1, value])
      : Object.entries(values);
    for (const [parameter, value] of entries) if (value !== undefined) this.bindValue(parameter, value);
  }

  clearBindings(): void {
    this.statement.clearBindings();
  }

  // Stepping

  /** `QO_SQLITE_ROW` while there are rows, then `QO_SQLITE_DONE`; any other result is a failure. */
  step(): DbResult {
    return this.statement.step();
  }

  /** Moves to the next row; false when there is none. */
  nextRow(): boolean {
    const result = this.step();
    if (result !== DbResult.QO_SQLITE_ROW && result !== DbResult.QO_SQLITE_DONE) this.throwStepError(result);
    return result === DbResult.QO_SQLITE_ROW;
  }

  /** Runs a statement that changes rows and returns none. */
  stepForWrite(): void {
    const result = this.step();
    if (result !== DbResult.QO_SQLITE_DONE) this.throwStepError(result);
  }

  private throwStepError(result: DbResult): never {
    throw new DbError(result, this.database?.connection.getLastError() ?? "");
  }

  /** Back to before the first row; the parameters stay. */
  reset(): void {
    this.statement.reset();
  }

  // The current row

  getValue(column: number): SqliteColumnValue {
    return {
      columnName: this.statement.getColumnNames()[column] ?? "",
      isNull: this.statement.getValue(column) === null,
      getInteger: () => this.getValueInteger(column),
      getDouble: () => this.getValueDouble(column),
      getString: () => this.getValueString(column),
      getBoolean: () => this.getValueBoolean(column),
      getBlob: () => this.getValueBlob(column),
      getId: () => this.getValueId(column),
      getGuid: () => this.getValueGuid(column),
    };
  }

  getValueInteger(column: number): number {
    return Math.trunc(this.getValueDouble(column));
  }

  /** 0 for what is no number. */
  getValueDouble(column: number): number {
    const value = this.statement.getValue(column);
    return value instanceof Uint8Array ? 0 : Number(value) || 0;
  }

  getValueString(column: number): string {
    const value = this.statement.getValue(column);
    return value instanceof Uint8Array ? new TextDecoder().decode(value) : String(value ?? "");
  }

  getValueBoolean(column: number): boolean {
    return this.getValueDouble(column) !== 0;
  }

  /** Empty for what is not bytes. */
  getValueBlob(column: number): Uint8Array {
    const value = this.statement.getValue(column);
    return value instanceof Uint8Array ? value : new Uint8Array();
  }

  getValueId(column: number): Id64String {
    return this.statement.getValueId(column);
  }

  getValueGuid(column: number): GuidString {
    return this.statement.getValueGuid(column);
  }

  getValueStringMaybe(column: number): string | undefined {
    return this.statement.getValue(column) === null ? undefined : this.getValueString(column);
  }

  getValueIntegerMaybe(column: number): number | undefined {
    return this.statement.getValue(column) === null ? undefined : this.getValueInteger(column);
  }

  /** The current row by the names of its columns, as records have them. NULL is left out. */
  getRow(): Record<string, unknown> {
    const row: Record<string, unknown> = {};
    const counts = new Map<string, number>();
    for (const [column, columnName] of this.statement.getColumnNames().entries()) {
      const name = SqliteStatement.determineResultRowPropertyName(counts, columnName);
      const value = this.statement.getValue(column);
      if (value !== null) row[name] = typeof value === "bigint" ? toPlainInteger(value) : value;
    }
    return row;
  }

  /** The name that a column has in row objects. `counts` is shared by the columns of a row: no name comes twice. */
  static determineResultRowPropertyName(counts: Map<string, number>, columnName: string): string {
    const name = EntoJsNames.toJsName(columnName);
    const count = counts.get(name);
    counts.set(name, count === undefined ? 0 : count + 1);
    return count === undefined ? name : `${name}_${count + 1}`;
  }
}

/** As text where a number can't hold it exactly. */
function toPlainInteger(value: bigint): number | string {
  const number = Number(value);
  return Number.isSafeInteger(number) ? number : String(value);
}
