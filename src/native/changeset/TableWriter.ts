import type { StatementSync } from "node:sqlite";
import { DbOpcode } from "#core/database/DbOpcode.ts";
import { DbResult } from "#core/database/DbResult.ts";
import { CorvaneError } from "#core/errors/CorvaneError.ts";
import { quote } from "#native/sqlite/quote.ts";
import type { SqliteConnection, SqliteRow, SqliteValue } from "#native/sqlite/SqliteConnection.ts";
import type { NamedValues } from "./ChangesetConflict.ts";
import { type ChangedTable, type ChangesetCursor, ValueType } from "./ChangesetCursor.ts";
import { isTrackedTable } from "./isTrackedTable.ts";

interface Update {
  readonly columns: readonly number[];
  readonly checked: StatementSync;
  readonly forced: StatementSync;
}

/** Makes the changes of one table of a changeset, one row at a time. */
export class TableWriter {
  readonly table: ChangedTable;
  readonly connection: SqliteConnection;
  private readonly columnNames: readonly string[];
  private readonly keyColumns: readonly number[];
  private readonly otherColumns: readonly number[];
  private readonly statements = new Map<string, StatementSync>();
  private readonly updates = new Map<string, Update>();
  private lastUpdate: Update | undefined;

  /** Throws when the file has no such table. It may have more columns than the changeset knows of. */
  constructor(connection: SqliteConnection, table: ChangedTable) {
    this.connection = connection;
    this.table = table;
    const columns = connection.readRows("SELECT name,pk FROM pragma_table_info(?) ORDER BY cid", table.name);
    const isKey = columns.map((_, column) => (table.keyFlags[column] ?? 0) !== 0);
    if (
      !isTrackedTable(table.name) ||
      columns.length < table.columnCount ||
      !isKey.includes(true) ||
      columns.some(([, key], column) => (key !== 0n) !== isKey[column])
    )
      throw new CorvaneError(
        DbResult.QO_SQLITE_SCHEMA,
        `${connection.path} has no table "${table.name}" with the columns that the changeset wants`,
      );
    this.columnNames = columns.map(([name]) => String(name));
    const own = [...isKey.keys()].slice(0, table.columnCount);
    this.keyColumns = own.filter((column) => isKey[column]);
    this.otherColumns = own.filter((column) => !isKey[column]);
  }

  /**
   * Makes the change at the cursor and returns whether there was a row for it. Unless it is forced, the row has to
   * hold the values that the change was made from.
   */
  write(cursor: ChangesetCursor, isForced: boolean): boolean {
    if (cursor.opcode === DbOpcode.Update) return this.update(cursor, isForced);
    const values: SqliteValue[] = [];
    if (cursor.opcode === DbOpcode.Insert) {
      for (let column = 0; column < this.table.columnCount; column++) values.push(cursor.newValue(column) ?? null);
      return run(isForced ? this.replacing : this.inserting(values.length), values);
    }
    for (const column of this.keyColumns) values.push(cursor.keyValue(column));
    if (isForced) return run(this.deleting, values);
    for (const column of this.otherColumns) values.push(cursor.oldValue(column) ?? null);
    return run(this.checkedDeleting, values);
  }

  private update(cursor: ChangesetCursor, isForced: boolean): boolean {
    const { columns, checked, forced } = this.findUpdate(cursor);
    const values: SqliteValue[] = [];
    for (const column of columns) values.push(cursor.newValue(column) ?? null);
    for (const column of this.keyColumns) values.push(cursor.keyValue(column));
    if (isForced) return run(forced, values);
    for (const column of columns) values.push(cursor.oldValue(column) ?? null);
    return run(checked, values);
  }

  /** The whole row of the file that the change is about. */
  readRow(cursor: ChangesetCursor): SqliteRow | undefined {
    const reading = this.prepare("read", () => `SELECT * FROM ${this.name} WHERE ${this.isKey}`);
    return reading.get(...this.readKey(cursor)) as SqliteRow | undefined;
  }

  /** Adds a row. Columns that it lacks at the end stay empty. */
  insertRow(row: SqliteRow): void {
    run(this.inserting(row.length), row);
  }

  /** Removes the row that the change is about, whatever it holds. */
  deleteRow(cursor: ChangesetCursor): void {
    run(this.deleting, this.readKey(cursor));
  }

  /** Values by the names of their columns; those that aren't known are left out. */
  nameValues(read: (column: number) => SqliteValue | undefined): NamedValues {
    const named: Record<string, SqliteValue> = {};
    for (let column = 0; column < this.table.columnCount; column++) {
      const value = read(column);
      if (value !== undefined) named[this.columnNames[column]] = value;
    }
    return named;
  }

  /** What tells the row apart, and the short texts that the change gives it, by which people may know it. */
  describe(cursor: ChangesetCursor): string {
    const keys = this.keyColumns.map((column) => `${this.columnNames[column]} ${cursor.keyValue(column)}`);
    const texts = this.otherColumns.flatMap((column) => {
      const value = cursor.newValue(column);
      return typeof value === "string" && value.length <= 100 ? `${this.columnNames[column]} "${value}"` : [];
    });
    return texts.length > 0 ? `${keys.join(", ")} (${texts.join(", ")})` : keys.join(", ");
  }

  private readKey(cursor: ChangesetCursor): SqliteValue[] {
    return this.keyColumns.map((column) => cursor.keyValue(column));
  }

  private inserting(columnCount: number): StatementSync {
    return this.prepare(`insert ${columnCount}`, () => this.insertSql(columnCount));
  }

  /** Inserts a row, or writes it over the one that has its key. */
  private get replacing(): StatementSync {
    return this.prepare("replace", () => {
      const assignments = this.otherColumns.map((column) => `${this.nameOf(column)}=excluded.${this.nameOf(column)}`);
      const action = assignments.length > 0 ? `UPDATE SET ${assignments}` : "NOTHING";
      const keys = this.keyColumns.map((column) => this.nameOf(column));
      return `${this.insertSql(this.table.columnCount)} ON CONFLICT(${keys}) DO ${action}`;
    });
  }

  private get deleting(): StatementSync {
    return this.prepare("delete", () => `DELETE FROM ${this.name} WHERE ${this.isKey}`);
  }

  private get checkedDeleting(): StatementSync {
    return this.prepare(
      "delete as it was",
      () => `DELETE FROM ${this.name} WHERE ${this.isKey}${this.hold(this.otherColumns)}`,
    );
  }

  /** The statements for the columns that the change at the cursor is about: mostly those of the row before. */
  private findUpdate({ bytes, newAt }: ChangesetCursor): Update {
    const columns = this.otherColumns.filter((column) => bytes[newAt[column]] !== ValueType.None);
    const last = this.lastUpdate;
    if (last?.columns.length === columns.length && columns.every((column, i) => column === last.columns[i]))
      return last;
    const key = columns.join();
    let update = this.updates.get(key);
    if (!update) {
      const assignments = columns.map((column) => `${this.nameOf(column)}=?`);
      const sql = `UPDATE ${this.name} SET ${assignments} WHERE ${this.isKey}`;
      const { connection } = this;
      update = { columns, checked: connection.prepare(sql + this.hold(columns)), forced: connection.prepare(sql) };
      this.updates.set(key, update);
    }
    this.lastUpdate = update;
    return update;
  }

  private get name(): string {
    return quote(this.table.name);
  }

  private nameOf(column: number): string {
    return quote(this.columnNames[column]);
  }

  private get isKey(): string {
    return this.keyColumns.map((column) => `${this.nameOf(column)}=?`).join(" AND ");
  }

  private hold(columns: readonly number[]): string {
    return columns.map((column) => ` AND ${this.nameOf(column)} IS ?`).join("");
  }

  private insertSql(columnCount: number): string {
    const names = this.columnNames.slice(0, columnCount).map(quote);
    return `INSERT INTO ${this.name}(${names}) VALUES(${names.map(() => "?")})`;
  }

  private prepare(task: string, sql: () => string): StatementSync {
    let statement = this.statements.get(task);
    if (!statement) {
      statement = this.connection.prepare(sql());
      this.statements.set(task, statement);
    }
    return statement;
  }
}

function run(statement: StatementSync, values: readonly SqliteValue[]): boolean {
  return Number(statement.run(...values).changes) > 0;
}
