/*
 * Hands the queries and blob reads of one file to the thread pool. Queries are counted until they
 * settle, and those with a restart token are remembered so that a newer one can cancel them. A
 * query's failure, or the closing of the file meanwhile, becomes a response with a matching
 * status.
 */
import type { DbBlobRequest, DbQueryRequest } from "#common/query/DbRequest.ts";
import { type DbBlobResponse, type DbQueryResponse, DbResponseStatus } from "#common/query/DbResponse.ts";
import { AbandonedError } from "#core/time/AbandonedError.ts";
import type { QueriedFile, SavedFile } from "#native/entosql/QueriedFile.ts";
import { searchLimit } from "#native/entosql/searchLimit.ts";
import { CancelToken } from "#native/threads/CancelToken.ts";
import { respondWithoutRows } from "./QueryTask.ts";
import { queryQuota } from "./queryQuota.ts";
import { queryThreads, type ThreadQuery } from "./queryThreads.ts";

/** The queries over what is saved of one file, which run in threads. */
export class SavedQueries {
  private readonly file: QueriedFile;
  /** The requests that are running, by their restart tokens. */
  private readonly running = new Map<string, CancelToken>();
  private count = 0;

  constructor(file: QueriedFile) {
    this.file = file;
  }

  async execute(saved: SavedFile, query: DbQueryRequest): Promise<DbQueryResponse> {
    // A refused request returns before it touches `running`, so an earlier one with its token goes
    // on. There is no `await` between this check and the increment, so simultaneous calls can't
    // exceed the limit.
    if (this.count >= queryQuota.queueLength) return respondWithoutRows(DbResponseStatus.QueueFull);
    const { restartToken } = query;
    const token = new CancelToken();
    if (restartToken !== undefined) {
      this.running.get(restartToken)?.cancel();
      this.running.set(restartToken, token);
    }
    this.count++;
    try {
      const response = await run<DbQueryResponse>(saved, { query }, token, restartToken ?? query.query);
      // The file was closed meanwhile.
      return this.file.isOpen ? response : respondWithoutRows(DbResponseStatus.NotOpen);
    } catch (error) {
      // Tested first: once the file is closed, that is the answer, whatever the error says.
      if (!this.file.isOpen) return respondWithoutRows(DbResponseStatus.NotOpen);
      const isCanceled = token.isCanceled || error instanceof AbandonedError;
      const message = error instanceof Error ? error.message : String(error);
      return respondWithoutRows(isCanceled ? DbResponseStatus.Cancel : DbResponseStatus.Error, message);
    } finally {
      this.count--;
      // A cancelled request may settle after its successor has registered. Without the comparison
      // it would remove the successor's token, and a third request could no longer cancel that
      // one.
      if (restartToken !== undefined && this.running.get(restartToken) === token) this.running.delete(restartToken);
    }
  }

  readBlob(saved: SavedFile, blob: DbBlobRequest): Promise<DbBlobResponse> {
    return run(saved, { blob }, new CancelToken(), undefined);
  }
}

function run<T>(
  { path, attached }: SavedFile,
  request: { readonly query: DbQueryRequest } | { readonly blob: DbBlobRequest },
  token: CancelToken,
  group: string | undefined,
): Promise<T> {
  // The thread has its own `searchLimit`, so the value travels along. `time` lets it count the
  // wait for a free thread.
  const message: ThreadQuery = { ...request, attached, time: Date.now(), longestSearch: searchLimit.longest };
  return queryThreads.run(path, message, { token, ...(group !== undefined && { group }) });
}
