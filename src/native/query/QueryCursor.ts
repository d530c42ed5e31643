import type { DbQueryRequest } from "#common/query/DbRequest.ts";
import { DbValueFormat } from "#common/query/DbRequest.ts";
import { type PreparedQuery, prepareQuery } from "#native/entosql/prepareQuery.ts";
import type { QueriedFile } from "#native/entosql/QueriedFile.ts";
import type { RowOptions, RowReader } from "#native/entosql/RowReader.ts";
import type { SqliteConnection, SqliteRow } from "#native/sqlite/SqliteConnection.ts";
import { queryQuota } from "./queryQuota.ts";

/** How the rows of a request are written: they leave the process. */
export function rowOptionsOf(request: DbQueryRequest): RowOptions {
  return {
    bytesAsText: true,
    useJsName: request.valueFormat === DbValueFormat.JsNames,
    abbreviateBlobs: request.abbreviateBlobs === true,
    classIdsToClassNames: request.convertClassIdsToClassNames === true,
  };
}

/**
 * The open rows of a query. They can be read page by page, and are closed from outside when tables change or the
 * file closes.
 */
export class QueryCursor {
  readonly query: PreparedQuery;
  private readonly connection: SqliteConnection;
  private readonly reader: RowReader;
  private rows: Iterator<SqliteRow> | undefined;
  private row: SqliteRow | undefined;

  /** Throws when the text is no query of this file. */
  constructor(file: QueriedFile, request: DbQueryRequest) {
    this.connection = file.connection;
    const largestBytes = request.abbreviateBlobs === true ? 0 : queryQuota.largestValue;
    this.query = prepareQuery(file, request.query, { isGuarded: true, largestBytes });
    this.reader = this.query.createRowReader(rowOptionsOf(request));
  }

  get isOpen(): boolean {
    return this.rows !== undefined;
  }

  /** Goes before the first row behind `skipped` ones. Throws when the parameters don't fit. */
  open({ args }: DbQueryRequest, skipped: number): void {
    this.rows = this.query.open(args, skipped);
    this.connection.openReads.add(this.close);
  }

  /** Moves to the next row; false when there is none. */
  step(): boolean {
    const next = this.rows?.next();
    this.row = next?.done ? undefined : next?.value;
    return this.row !== undefined;
  }

  readRow(): unknown[] {
    return this.row ? this.reader.read(this.row) : [];
  }

  readonly close = (): void => {
    this.connection.openReads.delete(this.close);
    this.rows?.return?.();
    this.rows = undefined;
  };
}
