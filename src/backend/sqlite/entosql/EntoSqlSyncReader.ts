import type { QueryBinder } from "#common/query/QueryBinder.ts";
import type { RowOptions } from "#native/VarnixNative.ts";
import type { EntoSqlRowExecutor } from "./EntoSqlRowExecutor.ts";

/** The values of a row in the order of the columns. */
export type EntoSqlValues = readonly unknown[];

const rowOptions: RowOptions = {};

/** Reads the rows of a query at once, without leaving the current task. */
export class EntoSqlSyncReader implements IterableIterator<EntoSqlValues> {
  private readonly executor: EntoSqlRowExecutor;
  private values: EntoSqlValues | undefined;
  private isDone = false;

  constructor(executor: EntoSqlRowExecutor, query: string, params?: QueryBinder) {
    this.executor = executor;
    executor.prepareAndBind(query, params?.serialize());
  }

  /** Moves to the next row; false when there is none. */
  step(): boolean {
    // A finished statement would start again.
    this.values = this.isDone ? undefined : this.executor.stepNextRow(rowOptions);
    this.isDone = this.values === undefined;
    return !this.isDone;
  }

  /** The row that the last step came to; empty when there is none. */
  get current(): EntoSqlValues {
    return this.values ?? [];
  }

  next(): IteratorResult<EntoSqlValues, undefined> {
    return this.step() ? { done: false, value: this.current } : { done: true, value: undefined };
  }

  [Symbol.iterator](): this {
    return this;
  }
}
