import { CorvaneError } from "#core/errors/CorvaneError.ts";
import { VarnixStatus } from "#core/errors/VarnixStatus.ts";
import { isTrackedTable } from "#native/changeset/isTrackedTable.ts";
import { quote } from "#native/sqlite/quote.ts";
import type { SqliteConnection } from "#native/sqlite/SqliteConnection.ts";
import type { VersionComparison } from "./changeThreads.ts";
import { bringForward } from "./tryChangeset.ts";
import { withTxns } from "./withTxns.ts";

/** Throws unless another file has the same content as a copy of the model that nobody uses, once that has the changesets. */
export function compareVersion(path: string, { other, ...history }: VersionComparison): void {
  withTxns(path, 2000, (file, txns) => {
    const { connection } = file;
    bringForward(file, txns, history);
    connection.execute(`ATTACH '${other.replaceAll("'", "''")}' AS other`);
    const table = findDifference(connection);
    if (table !== undefined)
      throw new CorvaneError(
        VarnixStatus.ValidationFailed,
        `${other} isn't the model as it was after that changeset: ${table} differs`,
      );
  });
}

/** Returns the name of a table that isn't the same in both files. What changesets don't record may differ. */
function findDifference(connection: SqliteConnection): string | undefined {
  const readTables = (file: string) =>
    connection
      .readRows(`SELECT name FROM ${file}.sqlite_schema WHERE type='table' ORDER BY name`)
      .map(([name]) => String(name))
      .filter((name) => isTrackedTable(name) && readColumns(connection, file, name).some(({ isKey }) => isKey));
  const tables = readTables("main");
  const others = new Set(readTables("other"));
  return tables.find((name) => !others.delete(name) || differs(connection, name)) ?? others.values().next().value;
}

function readColumns(connection: SqliteConnection, file: string, table: string) {
  const rows = connection.readRows("SELECT name,pk FROM pragma_table_info(?,?) ORDER BY name", table, file);
  return rows.map(([name, key]) => ({ name: String(name), isKey: key !== 0n }));
}

function differs(connection: SqliteConnection, table: string): boolean {
  const columns = readColumns(connection, "main", table);
  if (JSON.stringify(columns) !== JSON.stringify(readColumns(connection, "other", table))) return true;
  const name = quote(table);
  const [ours, theirs] = ["main", "other"].map((file) => `${file}.${name}`);
  // Rows are found by their keys, so that neither file has to be sorted.
  const isSame = columns.map((column) => `a.${quote(column.name)} IS b.${quote(column.name)}`).join(" AND ");
  const sql = `SELECT (SELECT count(*) FROM ${ours})<>(SELECT count(*) FROM ${theirs})
    OR EXISTS (SELECT 1 FROM ${ours} a WHERE NOT EXISTS (SELECT 1 FROM ${theirs} b WHERE ${isSame}))`;
  return connection.readRow(sql)?.[0] !== 0n;
}
