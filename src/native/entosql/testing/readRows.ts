/*
 * Runs a query from its text to its rows in one call: it prepares the statement, binds the
 * parameters, steps until no row comes, and disposes of the statement.
 */
import { QueryBinder } from "#common/query/QueryBinder.ts";
import { DbResult } from "#core/database/DbResult.ts";
import { EntoSqlStatement } from "#native/entosql/EntoSqlStatement.ts";
import type { QueriedFile } from "#native/entosql/QueriedFile.ts";
import type { RowOptions } from "#native/entosql/RowReader.ts";

/** All rows of a query. Whatever goes wrong throws its message. */
export function readRows(
  file: QueriedFile,
  text: string,
  params: readonly unknown[] | object = [],
  options: RowOptions = {},
): unknown[][] {
  const statement = new EntoSqlStatement();
  const prepared = statement.prepare(file, text);
  if (prepared.status !== DbResult.QO_SQLITE_OK) throw new Error(prepared.message);
  // A ready binder is used as it is; a list or an object is turned into one first.
  const binder = params instanceof QueryBinder ? params : QueryBinder.from(params);
  const bound = statement.bindParams(binder.serialize());
  if (bound.status !== DbResult.QO_SQLITE_OK) throw new Error(bound.message);
  const rows: unknown[][] = [];
  let status = statement.step();
  for (; status === DbResult.QO_SQLITE_ROW; status = statement.step()) rows.push(statement.toRow(options).data);
  statement.dispose();
  // Only DONE means that the query ran to its end. After another status, the rows read so far are
  // dropped.
  if (status !== DbResult.QO_SQLITE_DONE) throw new Error(file.connection.getLastError());
  return rows;
}
