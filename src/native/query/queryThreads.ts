import { availableParallelism } from "node:os";
import type { DbBlobRequest, DbQueryRequest } from "#common/query/DbRequest.ts";
import { ThreadPool } from "#native/threads/ThreadPool.ts";

/** What a thread is asked: one page of a query, or the bytes of a property. */
export type ThreadQuery = ({ readonly query: DbQueryRequest } | { readonly blob: DbBlobRequest }) & {
  /** The files that are attached, by alias. */
  readonly attached: ReadonlyMap<string, string>;
  /** When the request came, as `Date.now()` has it. */
  readonly time: number;
  /** See `searchLimit`. */
  readonly longestSearch: number;
};

/**
 * The threads that run queries over all open models, each on a connection of its own. One that has a long search to do holds up
 * neither the process nor the others.
 */
export const queryThreads = new ThreadPool({
  script: { source: "native/query/queryThread.ts", bundle: "threads/queries.js" },
  size: Math.max(2, Math.min(4, availableParallelism() - 1)),
  maxHeap: 256,
});
