import type { DbBlobRequest, DbQueryRequest } from "#common/query/DbRequest.ts";
import type { DbBlobResponse, DbQueryResponse } from "#common/query/DbResponse.ts";
import type { QueriedFile, SavedFile } from "#native/entosql/QueriedFile.ts";
import { QueryQueue } from "./QueryQueue.ts";
import { readBlob } from "./readBlob.ts";
import { SavedQueries } from "./SavedQueries.ts";

interface FileQueries {
  readonly saved: SavedQueries;
  readonly primary: QueryQueue;
}

const queries = new WeakMap<QueriedFile, FileQueries>();

/**
 * Queries that come from other processes, answered page by page. They run in threads, and see what is saved; with
 * `usePrimaryConn` on the file's own connection in slices of time, where they also see what isn't saved yet. Whatever
 * their text, they change nothing. Failures are part of the response.
 */
export const ConcurrentQuery = {
  executeQueryRequest(file: QueriedFile, request: DbQueryRequest): Promise<DbQueryResponse> {
    const { saved, primary } = queriesOf(file);
    const savedFile = findSavedFile(file, request);
    return savedFile && !isAboutSchemas(request) ? saved.execute(savedFile, request) : primary.execute(request);
  },

  async executeBlobRequest(file: QueriedFile, request: DbBlobRequest): Promise<DbBlobResponse> {
    const savedFile = findSavedFile(file, request);
    return savedFile ? queriesOf(file).saved.readBlob(savedFile, request) : readBlob(file, request);
  },
} as const;

function queriesOf(file: QueriedFile): FileQueries {
  let found = queries.get(file);
  if (!found) {
    found = { saved: new SavedQueries(file), primary: new QueryQueue(file) };
    queries.set(file, found);
  }
  return found;
}

function findSavedFile(file: QueriedFile, { usePrimaryConn }: DbQueryRequest | DbBlobRequest): SavedFile | undefined {
  return usePrimaryConn === true ? undefined : file.savedFile;
}

/** Each page asks for the view of all schemas. The file itself has that at hand. */
function isAboutSchemas({ query }: DbQueryRequest): boolean {
  return /^\s*pragma\s+schema_view/i.test(query);
}
