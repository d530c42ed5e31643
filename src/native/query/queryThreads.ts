import { availableParallelism } from "node:os";
import type { DbBlobRequest, DbQueryRequest } from "#common/query/DbRequest.ts";
import type { ElementMeshesRequest } from "#common/rpc/model/ElementMeshesRequest.ts";
import type { ElementsInAreaRequest } from "#common/rpc/model/ElementsInArea.ts";
import type { MassPropertiesRequestProps } from "#common/rpc/model/MassProperties.ts";
import type { CompressedId64Set } from "#core/ids/CompressedId64Set.ts";
import { largeHeap, ThreadPool } from "#native/threads/ThreadPool.ts";

/** What a thread is asked: one page of a query, the bytes of a property, or something about the geometry of elements. */
export type ThreadQuery = (
  | { readonly query: DbQueryRequest }
  | { readonly blob: DbBlobRequest }
  | { readonly mass: MassPropertiesRequestProps }
  | { readonly area: ElementsInAreaRequest }
  | { readonly rangeOf: CompressedId64Set }
  | { readonly meshes: ElementMeshesRequest }
) & {
  /** The files that are attached, by alias. */
  readonly attached: ReadonlyMap<string, string>;
  /** When the request came, as `Date.now()` has it. */
  readonly time: number;
  /** See `searchLimit`. */
  readonly longestSearch: number;
};

/** How many threads there are for queries. */
export const queryThreadCount = Math.max(2, Math.min(4, availableParallelism() - 1));

/**
 * The threads that run queries over all open models, each on a connection of its own. One that has a long search to do holds up
 * neither the process nor the others.
 */
export const queryThreads = new ThreadPool({
  script: { source: "native/query/queryThread.ts", bundle: "threads/queries.js" },
  size: queryThreadCount,
  maxHeap: largeHeap,
  // People may look at a view for minutes before they click, and what that asks first must not hold up the rest.
  lastingCount: 2,
});
