import type { SqliteConnection } from "#native/sqlite/SqliteConnection.ts";

// Values of this very copy of a file. They are in no changeset and never count as unsaved changes.

export function queryLocalValue(connection: SqliteConnection, name: string): string | undefined {
  const value = connection.readRow("SELECT val FROM qo_Local WHERE name=?", name)?.[0];
  return value === undefined || value === null ? undefined : String(value);
}

export function saveLocalValue(connection: SqliteConnection, name: string, value: string): void {
  connection.writeLocal(
    "INSERT INTO qo_Local(name,val) VALUES(?,?) ON CONFLICT(name) DO UPDATE SET val=excluded.val",
    name,
    value,
  );
}

/** A name that isn't there is no error. */
export function deleteLocalValue(connection: SqliteConnection, name: string): void {
  connection.writeLocal("DELETE FROM qo_Local WHERE name=?", name);
}
