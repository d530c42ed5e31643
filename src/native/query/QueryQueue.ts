/*
 * Runs queries on the file's own connection without blocking the process for long. A request
 * becomes a task at the end of a list, and its promise resolves once its page is complete. Slices
 * run from `setImmediate`, one pending at a time, and each ends by scheduling the next while tasks
 * remain.
 */
import type { DbQueryRequest } from "#common/query/DbRequest.ts";
import { type DbQueryResponse, DbResponseStatus } from "#common/query/DbResponse.ts";
import type { QueriedFile } from "#native/entosql/QueriedFile.ts";
import { searchLimit } from "#native/entosql/searchLimit.ts";
import { KeptCursors } from "./KeptCursors.ts";
import { QueryTask } from "./QueryTask.ts";
import { queryQuota } from "./queryQuota.ts";

interface QueuedTask {
  readonly task: QueryTask;
  readonly finish: (response: DbQueryResponse) => void;
}

/** The queries that run on a file's own connection, which take turns in slices of time. */
export class QueryQueue {
  private readonly file: QueriedFile;
  private readonly tasks: QueuedTask[] = [];
  private readonly cursors = new KeptCursors();
  private isScheduled = false;

  constructor(file: QueriedFile) {
    this.file = file;
  }

  execute(request: DbQueryRequest): Promise<DbQueryResponse> {
    // Taken before the cancelling below, which closes kept rows with the same restart token: a
    // request for the next page would otherwise lose its own.
    const cursor = this.cursors.take(request);
    if (request.restartToken !== undefined) this.cancel(request.restartToken);
    const task = new QueryTask(this.file, request, cursor);
    if (this.tasks.length >= queryQuota.queueLength) {
      task.closeCursor();
      return Promise.resolve(task.respond(DbResponseStatus.QueueFull));
    }
    return new Promise((finish) => {
      this.tasks.push({ task, finish });
      this.schedule();
    });
  }

  /** Ends what an earlier request with the token is still doing. */
  private cancel(restartToken: string): void {
    const index = this.tasks.findIndex(({ task }) => task.request.restartToken === restartToken);
    if (index >= 0) {
      const [{ task, finish }] = this.tasks.splice(index, 1);
      finish(task.cancel());
    }
    this.cursors.close(restartToken);
  }

  private schedule(): void {
    if (this.isScheduled || this.tasks.length === 0) return;
    this.isScheduled = true;
    setImmediate(() => {
      this.isScheduled = false;
      const { longest } = searchLimit;
      // The limit is shared by the whole process. The slice runs synchronously, so no other code
      // here sees the lowered value before it is restored.
      searchLimit.longest = Math.min(longest, queryQuota.longestPrimarySearch);
      this.runSlice(performance.now() + queryQuota.slice);
      searchLimit.longest = longest;
      this.schedule();
    });
  }

  private runSlice(until: number): void {
    do {
      const next = this.tasks.shift();
      if (!next) return;
      const response = next.task.run(until);
      if (!response) {
        // An incomplete page goes behind the others. `continue` still tests the time, so a spent
        // slice ends here.
        this.tasks.push(next);
        continue;
      }
      next.task.releaseCursor(response.status, this.cursors);
      next.finish(response);
    } while (performance.now() < until);
  }
}
