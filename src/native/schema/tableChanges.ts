import { DbResult } from "#core/database/DbResult.ts";
import { CorvaneError } from "#core/errors/CorvaneError.ts";
import { isRecord } from "#core/json/isRecord.ts";
import { quote } from "#native/sqlite/quote.ts";
import type { SqliteConnection } from "#native/sqlite/SqliteConnection.ts";

export interface NewColumn {
  readonly name: string;
  readonly type: "INT" | "REAL" | "TEXT" | "BLOB";
  /** For columns by which instances are looked up. */
  readonly isIndexed?: boolean;
}

/**
 * What an import of schemas does to the tables. It travels as data with the changeset, so that no SQL text
 * of a file is ever run.
 */
export interface TableChange {
  readonly table: string;
  /** A new table has the columns `Id` and `EntoClassId` besides those listed. */
  readonly isNew: boolean;
  readonly columns: readonly NewColumn[];
}

/** Whether a record of a changeset file has all that a table change needs. */
export function isTableChange(change: unknown): change is TableChange {
  if (!isRecord(change) || typeof change.table !== "string" || !Array.isArray(change.columns)) return false;
  return change.columns.every((column) => isRecord(column) && typeof column.name === "string");
}

const types = new Set<string>(["INT", "REAL", "TEXT", "BLOB"]);

/** Makes the changes within the current transaction. Statements of this file must be at rest. */
export function applyTableChanges(connection: SqliteConnection, changes: readonly TableChange[]): void {
  if (changes.length === 0) return;
  connection.startWriting();
  connection.clearStatements();
  for (const { table, isNew, columns } of changes) {
    for (const { name, type } of columns) {
      if (!types.has(type) || !isPlainName(name) || !isPlainName(table))
        throw new CorvaneError(
          DbResult.QO_SQLITE_FORMAT,
          `"${table}" can't have the column "${name}" of type "${type}"`,
        );
    }
    // A changeset must not reach the tables that are about the file itself.
    if (!isNew && !connection.readRow("SELECT 1 FROM pragma_table_info(?) WHERE name='EntoClassId'", table))
      throw new CorvaneError(DbResult.QO_SQLITE_FORMAT, `"${table}" is no table of instances that could get columns`);
    const definitions = columns.map(({ name, type }) => `${quote(name)} ${type}`);
    if (isNew)
      connection.execute(
        `CREATE TABLE ${quote(table)}(${["Id INTEGER PRIMARY KEY", "EntoClassId INT NOT NULL", ...definitions].join()})`,
      );
    else
      for (const definition of definitions) connection.execute(`ALTER TABLE ${quote(table)} ADD COLUMN ${definition}`);
    for (const { name, isIndexed } of columns) {
      if (!isIndexed) continue;
      const index = quote(`ix_${table}_${name}`);
      connection.execute(`CREATE INDEX ${index} ON ${quote(table)}(${quote(name)}) WHERE ${quote(name)} IS NOT NULL`);
    }
  }
}

function isPlainName(name: string): boolean {
  return /^[A-Za-z_]\w*$/.test(name) && !/^sqlite_/i.test(name);
}
