import { DbResult } from "#core/database/DbResult.ts";
import { CorvaneError } from "#core/errors/CorvaneError.ts";
import type { SqliteValue } from "#native/sqlite/SqliteConnection.ts";

/** Reads a document that a file keeps as text. `name` says which one, should it be damaged. */
export function parseStoredJson<T>(text: SqliteValue | undefined, name: string): T {
  const value = tryParseJson(text);
  if (value) return value as T;
  throw new CorvaneError(DbResult.QO_SQLITE_CORRUPT, `${name} is damaged in the file`);
}

/** Like `parseStoredJson`, for a record that a model can do without: a damaged one counts as empty. */
export function parseOptionalJson(text: SqliteValue | undefined): object {
  return tryParseJson(text) ?? {};
}

/** Returns the object in a text; `undefined` when there is none. */
export function tryParseJson(text: unknown): object | undefined {
  try {
    const value: unknown = JSON.parse(String(text));
    return typeof value === "object" && value !== null ? value : undefined;
  } catch {
    return undefined;
  }
}
