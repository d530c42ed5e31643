/*
 * Applies a stored transaction or changeset to a file, or takes it back, including the tables and
 * columns that it added. `makeChanges` alters tables before rows and `takeChangesBack` does it the
 * other way round, so the rows find their columns in both directions. After a schema change the
 * class hierarchy is rebuilt and the file's cache cleared.
 */
import { ChangeApplier, type ConflictRules } from "#native/changeset/ChangeApplier.ts";
import { invertChangeset } from "#native/changeset/invertChangeset.ts";
import { rebuildClassHierarchy } from "#native/schema/classHierarchy.ts";
import { createClassViews, dropClassViews } from "#native/schema/createClassViews.ts";
import type { EntoFile } from "#native/schema/EntoFile.ts";
import { applyTableChanges, type TableChange } from "#native/schema/tableChanges.ts";
import { quote } from "#native/sqlite/quote.ts";
import type { SqliteConnection } from "#native/sqlite/SqliteConnection.ts";
import type { TxnChanges, TxnProps } from "./TxnStore.ts";

/** The changes of a transaction or a changeset. */
type Replayed = TxnChanges & Pick<TxnProps, "type">;

// Both run within the current transaction of the file, and return the changes that they made to the rows.

export function makeChanges(
  file: EntoFile,
  { type, tableChanges, changes }: Replayed,
  rules?: ConflictRules,
): Uint8Array {
  const { connection } = file;
  applyTableChanges(connection, tableChanges);
  new ChangeApplier(connection, rules).apply(changes);
  if (type === "Schema") noteSchemaChange(file);
  return changes;
}

export function takeChangesBack(
  file: EntoFile,
  { type, tableChanges, changes }: Replayed,
  rules?: ConflictRules,
): Uint8Array {
  const { connection } = file;
  const inverted = invertChangeset(changes);
  new ChangeApplier(connection, rules).apply(inverted);
  if (type !== "Schema") return inverted;
  // SQLite drops no column that a view shows.
  const hadViews = dropClassViews(connection);
  takeTableChangesBack(connection, tableChanges);
  noteSchemaChange(file);
  // Comes after the cache is cleared, so that the views follow the schemas as they are now.
  if (hadViews) createClassViews(connection, file.schemas);
  return inverted;
}

/** Returns the changes that the tables of a file don't have yet. */
export function findMissingTableChanges(connection: SqliteConnection, changes: readonly TableChange[]): TableChange[] {
  const missing: TableChange[] = [];
  for (const change of changes) {
    // An unknown table yields no rows, so it counts as new with all its columns. For a table with
    // `Id` and `Width`, a change with `width` and `Lanes` is cut down to `Lanes`; SQLite ignores
    // case in names.
    const rows = connection.readRows("SELECT lower(name) FROM pragma_table_info(?)", change.table);
    const known = new Set(rows.map(([name]) => name));
    const columns = change.columns.filter(({ name }) => !known.has(name.toLowerCase()));
    if (known.size === 0 || columns.length > 0) missing.push({ ...change, columns, isNew: known.size === 0 });
  }
  return missing;
}

function noteSchemaChange(file: EntoFile): void {
  rebuildClassHierarchy(file.connection);
  file.clearCache();
}

function takeTableChangesBack(connection: SqliteConnection, changes: readonly TableChange[]): void {
  connection.clearStatements();
  // Goes backwards, as later changes may build on earlier ones.
  for (const { table, isNew, columns } of changes.toReversed()) {
    if (isNew) {
      connection.execute(`DROP TABLE ${quote(table)}`);
      continue;
    }
    for (const { name, isIndexed } of columns.toReversed()) {
      // SQLite refuses to drop a column that an index uses.
      if (isIndexed) connection.execute(`DROP INDEX ${quote(`ix_${table}_${name}`)}`);
      connection.execute(`ALTER TABLE ${quote(table)} DROP COLUMN ${quote(name)}`);
    }
  }
}
