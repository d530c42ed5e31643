import type { StatementSync } from "node:sqlite";
import { EntoJsNames } from "#common/query/EntoJsNames.ts";
import { VarnixError } from "#common/VarnixError.ts";
import { DbResult } from "#core/database/DbResult.ts";
import { CorvaneError } from "#core/errors/CorvaneError.ts";
import { VarnixStatus } from "#core/errors/VarnixStatus.ts";
import { Guid, type GuidString } from "#core/ids/Guid.ts";
import type { Id64String } from "#core/ids/Id64.ts";
import { DbError } from "./DbError.ts";
import { guidFromBytes, guidToBytes, idFromInteger, idToInteger, toPlainInteger } from "./ids.ts";
import { SqliteConnection, type SqliteRow, type SqliteValue } from "./SqliteConnection.ts";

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

/** One prepared SQL statement. Columns are addressed by their 0-based index. Parameters that aren't bound are NULL. */
export class SqliteStatement {
  readonly sql: string;
  private connection: SqliteConnection | undefined;
  private statement: StatementSync | undefined;
  private isWrite = false;
  private isRead = false;
  private positional: SqliteValue[] = [];
  private named: Record<string, SqliteValue> | undefined;
  private rows: Iterator<SqliteRow, undefined> | undefined;
  private row: SqliteRow | undefined;

  constructor(sql: string) {
    this.sql = sql;
  }

  get isPrepared(): boolean {
    return this.statement !== undefined;
  }

  /** Throws with the result code when the text is wrong; nothing is prepared then. */
  prepare(connection: SqliteConnection): void {
    if (this.isPrepared) throw new Error("SqliteStatement is already prepared");
    this.statement = connection.prepare(this.sql);
    this.statement.setAllowUnknownNamedParameters(false);
    this.connection = connection;
    this.isWrite = SqliteConnection.isWrite(this.sql);
    this.isRead = SqliteConnection.isRead(this.sql);
  }

  dispose(): void {
    this.reset();
    this.clearBindings();
    this.statement = undefined;
    this.connection = undefined;
  }

  // Binding

  private bind(parameter: SqlParameter, value: SqliteValue): void {
    if (typeof parameter === "string") {
      this.named ??= {};
      this.named[parameter] = value;
      return;
    }
    if (!(parameter >= 1)) throw new CorvaneError(DbResult.QO_SQLITE_RANGE, `There is no parameter ${parameter}`);
    while (this.positional.length < parameter) this.positional.push(null);
    this.positional[parameter - 1] = value;
  }

  bindInteger(parameter: SqlParameter, value: number): void {
    if (!Number.isSafeInteger(value)) throw new VarnixError(VarnixStatus.BadArg, `${value} is no integer`);
    this.bind(parameter, BigInt(value));
  }

  bindString(parameter: SqlParameter, value: string): void {
    this.bind(parameter, value);
  }

  bindBoolean(parameter: SqlParameter, value: boolean): void {
    this.bind(parameter, value ? 1n : 0n);
  }

  bindBlob(parameter: SqlParameter, value: Uint8Array): void {
    this.bind(parameter, value);
  }

  bindId(parameter: SqlParameter, id: Id64String): void {
    this.bind(parameter, idToInteger(id));
  }

  bindGuid(parameter: SqlParameter, guid: GuidString): void {
    if (!Guid.isGuid(guid)) throw new VarnixError(VarnixStatus.BadArg, `"${guid}" is not a GUID`);
    this.bind(parameter, guidToBytes(guid));
  }

  maybeBindString(parameter: SqlParameter, value: string | undefined): void {
    if (value !== undefined) this.bindString(parameter, value);
  }

  maybeBindInteger(parameter: SqlParameter, value: number | undefined): void {
    if (value !== undefined) this.bindInteger(parameter, value);
  }

  /** Binds a value by its type; whole numbers as integers. */
  bindValue(parameter: SqlParameter, value: SqlValue): void {
    if (typeof value === "boolean") this.bindBoolean(parameter, value);
    else if (typeof value === "number" && Number.isSafeInteger(value)) this.bindInteger(parameter, value);
    else this.bind(parameter, value ?? null);
  }

  /** Binds all parameters: a list by index, an object by name. Parameters without a value are NULL. */
  bindValues(values: readonly SqlValue[] | Readonly<Record<string, SqlValue>>): void {
    this.clearBindings();
    const entries: Iterable<[SqlParameter, SqlValue]> = Array.isArray(values)
      ? values.map((value: SqlValue, index) => [index + 1, value])
      : Object.entries(values);
    for (const [parameter, value] of entries) if (value !== undefined) this.bindValue(parameter, value);
  }

  clearBindings(): void {
    this.positional = [];
    this.named = undefined;
  }

  // Stepping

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
    throw new DbError(result, this.connection?.getLastError() ?? "");
  }

  /** Goes back to before the first row. The parameters stay. */
  reset(): void {
    this.rows?.return?.();
    this.rows = undefined;
    this.row = undefined;
  }

  // The current row

  private getColumnNames(): string[] {
    return this.statement?.columns().map((column) => column.name) ?? [];
  }

  private getRawValue(column: number): SqliteValue {
    return this.row?.[column] ?? null;
  }

  getValue(column: number): SqliteColumnValue {
    return {
      columnName: this.getColumnNames()[column] ?? "",
      isNull: this.getRawValue(column) === null,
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

  /** 0 for anything that isn't a number. */
  getValueDouble(column: number): number {
    const value = this.getRawValue(column);
    return value instanceof Uint8Array ? 0 : Number(value) || 0;
  }

  getValueString(column: number): string {
    const value = this.getRawValue(column);
    return value instanceof Uint8Array ? new TextDecoder().decode(value) : String(value ?? "");
  }

  getValueBoolean(column: number): boolean {
    return this.getValueDouble(column) !== 0;
  }

  /** Empty for what is not bytes. */
  getValueBlob(column: number): Uint8Array {
    const value = this.getRawValue(column);
    return value instanceof Uint8Array ? value : new Uint8Array();
  }

  getValueId(column: number): Id64String {
    const value = this.getRawValue(column);
    return typeof value === "bigint" ? idFromInteger(value) : "0";
  }

  getValueGuid(column: number): GuidString {
    const value = this.getRawValue(column);
    return value instanceof Uint8Array && value.length === 16 ? guidFromBytes(value) : "";
  }

  getValueStringMaybe(column: number): string | undefined {
    return this.getRawValue(column) === null ? undefined : this.getValueString(column);
  }

  getValueIntegerMaybe(column: number): number | undefined {
    return this.getRawValue(column) === null ? undefined : this.getValueInteger(column);
  }

  /** The current row as an object, by the names that its columns have in records. NULL is left out. */
  getRow(): Record<string, unknown> {
    const row: Record<string, unknown> = {};
    const counts = new Map<string, number>();
    for (const [column, columnName] of this.getColumnNames().entries()) {
      const name = SqliteStatement.determineResultRowPropertyName(counts, columnName);
      const value = this.getRawValue(column);
      if (value !== null) row[name] = typeof value === "bigint" ? toPlainInteger(value) : value;
    }
    return row;
  }

  /** The name that a column has in row objects. `counts` is shared by the columns of a row, so that names are unique. */
  static determineResultRowPropertyName(counts: Map<string, number>, columnName: string): string {
    const name = EntoJsNames.toJsName(columnName);
    const count = counts.get(name);
    counts.set(name, count === undefined ? 0 : count + 1);
    return count === undefined ? name : `${name}_${count + 1}`;
  }
}
