import { Base64EncodedString } from "#common/Base64EncodedString.ts";
import { QoDuration } from "#core/time/QoDuration.ts";
import { DbQueryError } from "./DbQueryError.ts";
import { type DbQueryRequest, DbRequestKind, DbValueFormat, type QueryOptions } from "./DbRequest.ts";
import { type DbQueryResponse, DbResponseStatus } from "./DbResponse.ts";
import { EntoSqlReaderBase } from "./EntoSqlReaderBase.ts";
import type { EntoSqlRow } from "./EntoSqlRow.ts";
import { QueryBinder, type SerializedQueryArgs } from "./QueryBinder.ts";
import { QueryRowFormat } from "./QueryRowFormat.ts";

/** Returns one page of a query. */
export interface QueryExecutor {
  execute(request: DbQueryRequest): Promise<DbQueryResponse>;
}

/** How often a request is sent again while the other side is busy. The pauses between grow. */
const maxTries = 10;
const firstPause = 10;

/** Reads the rows of a query, which come page by page from wherever the model is open. */
export class EntoSqlReader extends EntoSqlReaderBase implements AsyncIterableIterator<EntoSqlRow> {
  readonly query: string;
  private readonly executor: QueryExecutor;
  private readonly args: SerializedQueryArgs;
  private options: QueryOptions = {};
  /** The current page. */
  private rows: readonly (readonly unknown[])[] = [];
  /** The current row in the page. */
  private position = -1;
  private isDone = false;
  /** Where the current page begins, and how many rows are still wanted with it; -1 for all. */
  private globalOffset = 0;
  private globalCount = -1;
  private isLastPage = false;

  constructor(executor: QueryExecutor, query: string, binder?: QueryBinder, options?: QueryOptions) {
    super();
    if (query.trim() === "") throw new Error("expecting non-empty entoSql statement");
    this.executor = executor;
    this.query = query;
    this.args = { ...(binder ?? new QueryBinder()).serialize() };
    this.reset(options);
  }

  /** Starts again from the first row, with other options when they are given. */
  reset(options?: QueryOptions): void {
    if (options) this.options = options;
    this.rowFormat = this.options.rowFormat ?? QueryRowFormat.UseEntoSqlPropertyIndexes;
    this.options = { ...this.options, rowFormat: this.rowFormat };
    this.setColumns([]);
    this.rows = [];
    this.position = -1;
    this.isDone = false;
    this.isLastPage = false;
    const { offset = 0, count = 0 } = this.options.limit ?? {};
    this.globalOffset = Math.max(offset, 0);
    this.globalCount = count > 0 ? count : -1;
  }

  /** Moves to the next row; false when there is none. */
  async step(): Promise<boolean> {
    if (this.isDone) return false;
    if (this.position < this.rows.length - 1) {
      this.position++;
      return true;
    }
    await this.readRows();
    this.position = 0;
    this.isDone = this.rows.length === 0;
    return !this.isDone;
  }

  /** Reads the next page, which `step` won't come to again; an empty one when all rows were read. */
  async readRows(): Promise<readonly (readonly unknown[])[]> {
    this.globalOffset += this.rows.length;
    this.globalCount -= this.rows.length;
    const isEnd = this.isLastPage || this.globalCount === 0;
    this.rows = [];
    if (!isEnd) this.rows = await this.requestPage();
    this.position = this.rows.length - 1;
    return this.rows;
  }

  async next(): Promise<IteratorResult<EntoSqlRow, undefined>> {
    return (await this.step()) ? { done: false, value: this.current } : { done: true, value: undefined };
  }

  [Symbol.asyncIterator](): this {
    return this;
  }

  /** All rows that are left, in the shape of the row format. */
  async toArray(): Promise<unknown[]> {
    const rows: unknown[] = [];
    while (await this.step()) {
      for (const values of this.rows.slice(this.position)) rows.push(this.formatRow(values));
      this.position = this.rows.length - 1;
    }
    return rows;
  }

  protected getRowValues(): readonly unknown[] | undefined {
    return this.rows[this.position];
  }

  private async requestPage(): Promise<readonly (readonly unknown[])[]> {
    const isJsNamed = this.rowFormat === QueryRowFormat.UseJsPropertyNames;
    const response = await this.execute({
      ...this.options,
      kind: DbRequestKind.EntoSql,
      valueFormat: isJsNamed ? DbValueFormat.JsNames : DbValueFormat.EntoSqlNames,
      query: this.query,
      ...(Object.keys(this.args).length > 0 && { args: this.args }),
      includeMetaData: this.metadata.length === 0,
      limit: { offset: this.globalOffset, count: this.globalCount < 1 ? -1 : this.globalCount },
    });
    this.isLastPage = response.status === DbResponseStatus.Done || response.status === DbResponseStatus.NotOpen;
    if (this.metadata.length === 0 && response.meta.length > 0) this.setColumns(response.meta);
    return response.data.map((row) => withAllColumns(restoreBytes(row), this.metadata.length));
  }

  /** Sends a request until there are rows, or the end; the other side may be busy for a while. */
  private async execute(request: DbQueryRequest): Promise<DbQueryResponse> {
    for (let tries = 1; ; tries++) {
      const response = await this.executor.execute(request);
      DbQueryError.throwIfError(response, request);
      const { status, data } = response;
      if (data.length > 0 || status === DbResponseStatus.Done || status === DbResponseStatus.NotOpen) return response;
      if (tries === maxTries) {
        const error = response.error ?? "The query takes too long, or there are too many of them";
        throw new DbQueryError({ ...response, error }, request);
      }
      await QoDuration.wait(firstPause * 2 ** (tries - 1));
    }
  }
}

/** The nulls at the end of a row may have been left out on the way. */
function withAllColumns(row: readonly unknown[], columnCount: number): readonly unknown[] {
  if (row.length >= columnCount) return row;
  return [...row, ...new Array<null>(columnCount - row.length).fill(null)];
}

/** Bytes travel as text, also within the values of a column. */
function restoreBytes(row: readonly unknown[]): readonly unknown[] {
  return row.some((value) => Base64EncodedString.isEncoded(value) || (typeof value === "object" && value !== null))
    ? row.map(restore)
    : row;
}

function restore(value: unknown): unknown {
  if (Base64EncodedString.isEncoded(value)) return Base64EncodedString.toUint8Array(value);
  if (typeof value !== "object" || value === null || value instanceof Uint8Array) return value;
  if (Array.isArray(value)) return value.map(restore);
  return Object.fromEntries(Object.entries(value).map(([name, member]) => [name, restore(member)]));
}
