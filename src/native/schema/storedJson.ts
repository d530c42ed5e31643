import { DbResult } from "#core/database/DbResult.ts";
import { CorvaneError } from "#core/errors/CorvaneError.ts";
import type { SqliteConnection, SqliteValue } from "#native/sqlite/SqliteConnection.ts";

/** Reads a document that a file keeps as text. `name` says which one, should it be damaged. */
export function parseStoredJson<T>(text: SqliteValue | undefined, name: string): T {
  const value = tryParse(text);
  if (value) return value as T;
  throw new CorvaneError(DbResult.QO_SQLITE_CORRUPT, `${name} is damaged in the file`);
}

/** The same for a record that a model can do without: a damaged one counts as empty. */
export function parseOptionalJson(text: SqliteValue | undefined): object {
  return tryParse(text) ?? {};
}

function tryParse(text: SqliteValue | undefined): object | undefined {
  try {
    const value: unknown = JSON.parse(String(text));
    return typeof value === "object" && value !== null ? value : undefined;
  } catch {
    return undefined;
  }
}

/** The document of a class or property, by its id. */
export function readDocument<T>(connection: SqliteConnection, table: "ento_Class" | "ento_Property", id: number): T {
  const text = connection.readRow(`SELECT Json FROM ${table} WHERE Id=?`, id)?.[0];
  return parseStoredJson(text, `The row ${id} of ${table}`);
}
