/*
 * Streams the rows of a query as parsed values, one for each request of the consumer.
 */
import type {
  EntoSqlQueryDef,
  EntoSqlQueryExecutor,
  EntoSqlQueryReaderOptions,
  EntoSqlQueryRow,
} from "./EntoSqlQueryExecutor.ts";
import { createMainThreadReleaseOnTimePassedHandler } from "./releaseMainThread.ts";

export interface GenericExecuteQueryProps<T> {
  readonly queryExecutor: EntoSqlQueryExecutor;
  readonly query: EntoSqlQueryDef;
  readonly config?: EntoSqlQueryReaderOptions;
  readonly parseQueryRow: (row: EntoSqlQueryRow) => T;
}

/** Reads the rows of a query without holding up the page. */
export async function* genericExecuteQuery<T>({
  queryExecutor,
  query,
  config,
  parseQueryRow,
}: GenericExecuteQueryProps<T>): AsyncGenerator<T, void, undefined> {
  const release = createMainThreadReleaseOnTimePassedHandler();
  for await (const row of queryExecutor.createQueryReader(query, config)) {
    yield parseQueryRow(row);
    // Runs only when the consumer asks for the next row, so the pause falls between rows and never
    // delays one already read.
    await release();
  }
}
