/*
 * Collects query options through chained setters. Each setter replaces the held object with a
 * merged copy, so neither the object given to the constructor nor one taken earlier from
 * `getOptions` changes.
 */
import type { QueryLimit, QueryOptions } from "./DbRequest.ts";
import type { QueryRowFormat } from "./QueryRowFormat.ts";

/** Puts the options of a query together. */
export class QueryOptionsBuilder {
  private options: QueryOptions;

  constructor(options: QueryOptions = {}) {
    this.options = options;
  }

  getOptions(): QueryOptions {
    return this.options;
  }

  setRowFormat(rowFormat: QueryRowFormat): this {
    return this.set({ rowFormat });
  }

  setLimit(limit: QueryLimit): this {
    return this.set({ limit });
  }

  setRestartToken(restartToken: string): this {
    return this.set({ restartToken });
  }

  setUsePrimaryConnection(usePrimaryConn: boolean): this {
    return this.set({ usePrimaryConn });
  }

  private set(options: QueryOptions): this {
    // The later spread wins, so setting an option again replaces its value whole.
    this.options = { ...this.options, ...options };
    return this;
  }
}
