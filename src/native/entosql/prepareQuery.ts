import type { SerializedQueryArgs } from "#common/query/QueryBinder.ts";
import { EntoSqlError } from "#native/entosql/syntax/EntoSqlError.ts";
import type { Pragma } from "#native/entosql/syntax/SyntaxTree.ts";
import { withDbErrors } from "#native/sqlite/errors.ts";
import type { SqliteRow } from "#native/sqlite/SqliteConnection.ts";
import { addFunctions } from "./addFunctions.ts";
import { bindParameters } from "./bindParameters.ts";
import { InstanceReader } from "./InstanceReader.ts";
import { type QueriedFile, schemaFinderOf } from "./QueriedFile.ts";
import { type RowOptions, RowReader } from "./RowReader.ts";
import { runPragma } from "./runPragma.ts";
import type { SelectedColumn } from "./SelectTranslator.ts";
import { isLimited, LimitedRows } from "./searchLimit.ts";
import { type TranslatedQuery, translateEntoSql } from "./translateEntoSql.ts";

/** A query that is ready to run. Only one run of it can be open at a time. */
export interface PreparedQuery {
  readonly columns: readonly SelectedColumn[];
  /** Binds the parameters and starts at the first row after `skipped` ones. Throws when they don't fit. */
  open(args?: SerializedQueryArgs, skipped?: number): Iterator<SqliteRow>;
  createRowReader(options: RowOptions): RowReader;
}

interface QueryLimits {
  /** SQLite itself refuses all but reads, for texts that come from other processes. */
  readonly isGuarded?: boolean;
  /** Rows only say how long bytes are that are longer than this. */
  readonly largestBytes?: number;
}

/** Prepares a query. A text that isn't one, or that names what the file doesn't have, throws. */
export function prepareQuery(
  file: QueriedFile,
  text: string,
  { isGuarded = false, largestBytes }: QueryLimits = {},
): PreparedQuery {
  const schemasOf = schemaFinderOf(file);
  addFunctions(file.connection, schemasOf);
  const statement = translateEntoSql(text, schemasOf, largestBytes);
  if (statement.kind === "insert") throw EntoSqlError.at(statement.at, "A query can't insert");
  const { columns, open } =
    statement.kind === "pragma" ? preparePragma(file, statement) : prepareSelect(file, statement, isGuarded);
  return {
    columns,
    open,
    createRowReader(options) {
      const instances = new InstanceReader(file.connection, schemasOf, options, largestBytes);
      return new RowReader(columns, options, {
        schemasOf,
        readInstance: (id, classId, space) => instances.read(id, classId, space),
      });
    },
  };
}

type Opened = Pick<PreparedQuery, "columns" | "open">;

function prepareSelect({ connection }: QueriedFile, query: TranslatedQuery, isGuarded: boolean): Opened {
  const { parameters, columns, hasLimit } = query;
  const sql = hasLimit ? query.sql : `${query.sql} LIMIT -1 OFFSET ?`;
  const hasLimitedSearch = isLimited(sql);
  // The SQL is all of our own making: the guard holds even where that should have a fault.
  const prepare = () => connection.prepare(sql);
  const statement = isGuarded ? connection.withReadsOnly(prepare) : prepare();
  return {
    columns,
    open(args, skipped = 0) {
      const values = bindParameters(parameters, args);
      if (!hasLimit) values.push(BigInt(skipped));
      connection.shareReads();
      // The typings know rows as objects only; the connection has them as arrays.
      const rows = withDbErrors(() => statement.iterate(...values)) as unknown as Iterator<SqliteRow>;
      const found = hasLimitedSearch ? new LimitedRows(rows) : rows;
      if (hasLimit) skip(found, skipped);
      return found;
    },
  };
}

function preparePragma(file: QueriedFile, pragma: Pragma): Opened {
  const { columns, rows } = runPragma(pragma, file);
  return {
    columns,
    open(args, skipped = 0) {
      bindParameters([], args);
      const all = rows();
      skip(all, skipped);
      return all;
    },
  };
}

function skip(rows: Iterator<SqliteRow>, count: number): void {
  for (let i = 0; i < count; i++) if (rows.next().done) return;
}
