import type { DbQueryRequest } from "#common/query/DbRequest.ts";
import { type DbQueryResponse, DbResponseKind, DbResponseStatus } from "#common/query/DbResponse.ts";
import { DbResult } from "#core/database/DbResult.ts";
import { describeColumns } from "#native/entosql/describeColumns.ts";
import type { QueriedFile } from "#native/entosql/QueriedFile.ts";
import { dbResultOf } from "#native/sqlite/errors.ts";
import type { KeptCursors } from "./KeptCursors.ts";
import { QueryCursor, rowOptionsOf } from "./QueryCursor.ts";
import { queryQuota } from "./queryQuota.ts";

/** One page of a query in the making. It runs in slices, and goes on where it was. */
export class QueryTask {
  readonly request: DbQueryRequest;
  /** Where the rows go on behind this page. */
  private cursor: QueryCursor | undefined;
  private readonly file: QueriedFile;
  private readonly offset: number;
  private readonly count: number;
  private readonly rows: unknown[][] = [];
  private readonly startTime = performance.now();
  private cpuTime = 0;
  private prepareTime = 0;
  private memoryUsed = 0;
  /** What a failure means at this moment. */
  private failure: DbResponseStatus = DbResponseStatus.Error;

  /** `cursor`: the rows behind the last page, when they are still open. */
  constructor(file: QueriedFile, request: DbQueryRequest, cursor: QueryCursor | undefined) {
    this.file = file;
    this.request = request;
    this.cursor = cursor;
    const { offset = 0, count = 0 } = request.limit ?? {};
    this.offset = Math.max(0, Math.trunc(offset));
    this.count = count >= 1 ? count : Number.POSITIVE_INFINITY;
  }

  /** The row behind those of this page. */
  private get nextOffset(): number {
    return this.offset + this.rows.length;
  }

  /** Works until a time of `performance.now()`. Returns `undefined` while the page is incomplete. */
  run(until: number): DbQueryResponse | undefined {
    const start = performance.now();
    if (!this.file.isOpen) return respondWithoutRows(DbResponseStatus.NotOpen);
    if (this.cpuTime === 0 && start - this.startTime > queryQuota.timeLimit) {
      return this.respond(DbResponseStatus.Timeout);
    }
    try {
      const cursor = this.openCursor(start);
      const status = this.readRows(cursor, start, until);
      this.cpuTime += performance.now() - start;
      return status && this.respond(status);
    } catch (error) {
      this.cpuTime += performance.now() - start;
      this.closeCursor();
      // Abandoned changes end the reads that had seen them; the rows can be read again.
      if (dbResultOf(error) === DbResult.QO_SQLITE_ABORT_ROLLBACK) return undefined;
      this.rows.length = 0;
      return this.respond(this.failure, error instanceof Error ? error.message : String(error));
    }
  }

  respond(status: DbResponseStatus, error?: string): DbQueryResponse {
    const { cursor, request, rows } = this;
    return {
      status,
      kind: DbResponseKind.EntoSql,
      data: rows,
      meta: cursor && request.includeMetaData ? describeColumns(cursor.query.columns, rowOptionsOf(request)) : [],
      rowCount: rows.length,
      stats: {
        cpuTime: this.cpuTime,
        totalTime: performance.now() - this.startTime,
        memUsed: this.memoryUsed,
        prepareTime: this.prepareTime,
        timeLimit: queryQuota.timeLimit,
        memLimit: queryQuota.memoryLimit,
      },
      ...(error !== undefined && { error }),
    };
  }

  /** The response when a newer request has taken the place of this one. */
  cancel(): DbQueryResponse {
    this.closeCursor();
    this.rows.length = 0;
    return this.respond(DbResponseStatus.Cancel, "A newer query took its place");
  }

  /** Keeps the rows behind the page for the next request, or closes them when there are none. */
  releaseCursor(status: DbResponseStatus, cursors: KeptCursors): void {
    if (this.cursor && status === DbResponseStatus.Partial) cursors.keep(this.request, this.nextOffset, this.cursor);
    else this.closeCursor();
  }

  closeCursor(): void {
    this.cursor?.close();
    this.cursor = undefined;
  }

  /** The rows may have been closed since the last slice: they are opened again behind those that were read. */
  private openCursor(start: number): QueryCursor {
    if (this.cursor?.isOpen) return this.cursor;
    this.failure = DbResponseStatus.Error_EntoSql_PreparedFailed;
    this.cursor = new QueryCursor(this.file, this.request);
    this.failure = DbResponseStatus.Error_EntoSql_BindingFailed;
    this.cursor.open(this.request, this.nextOffset);
    this.prepareTime += performance.now() - start;
    return this.cursor;
  }

  private readRows(cursor: QueryCursor, start: number, until: number): DbResponseStatus | undefined {
    const pageEnd = start + queryQuota.pageTime - this.cpuTime;
    const { rows } = this;
    while (rows.length < this.count) {
      this.failure = DbResponseStatus.Error_EntoSql_StepFailed;
      if (!cursor.step()) return DbResponseStatus.Done;
      this.failure = DbResponseStatus.Error_EntoSql_RowToJsonFailed;
      const row = cursor.readRow();
      rows.push(row);
      this.memoryUsed += sizeOf(row);
      if (this.memoryUsed >= queryQuota.memoryLimit) return DbResponseStatus.Partial;
      const now = performance.now();
      if (now >= pageEnd) return DbResponseStatus.Partial;
      if (now >= until) return undefined;
    }
    return DbResponseStatus.Done;
  }
}

/** A response without rows, for a request that never ran. */
export function respondWithoutRows(status: DbResponseStatus, error?: string): DbQueryResponse {
  return {
    status,
    kind: DbResponseKind.EntoSql,
    data: [],
    meta: [],
    rowCount: 0,
    stats: { cpuTime: 0, totalTime: 0, memUsed: 0, prepareTime: 0, timeLimit: 0, memLimit: 0 },
    ...(error !== undefined && { error }),
  };
}

/** About what a row takes: texts count, all else is small. */
function sizeOf(row: readonly unknown[]): number {
  let size = 16 * row.length;
  for (let i = 0; i < row.length; i++) {
    const value = row[i];
    if (typeof value === "string") size += value.length;
  }
  return size;
}
