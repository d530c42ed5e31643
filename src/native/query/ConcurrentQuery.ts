import type { DbBlobRequest, DbQueryRequest } from "#common/query/DbRequest.ts";
import type { DbBlobResponse, DbQueryResponse } from "#common/query/DbResponse.ts";
import type { QueriedFile } from "#native/entosql/QueriedFile.ts";
import { QueryQueue } from "./QueryQueue.ts";
import { readBlob } from "./readBlob.ts";

const queues = new WeakMap<QueriedFile, QueryQueue>();

/**
 * Queries that come from other processes, answered page by page. However long they take, the process goes on with
 * all else in between; whatever their text, they change nothing. Failures are part of the response.
 */
export const ConcurrentQuery = {
  executeQueryRequest(file: QueriedFile, request: DbQueryRequest): Promise<DbQueryResponse> {
    let queue = queues.get(file);
    if (!queue) {
      queue = new QueryQueue(file);
      queues.set(file, queue);
    }
    return queue.execute(request);
  },

  async executeBlobRequest(file: QueriedFile, request: DbBlobRequest): Promise<DbBlobResponse> {
    return readBlob(file, request);
  },
} as const;
