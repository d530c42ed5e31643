import type { DbQueryRequest } from "#common/query/DbRequest.ts";
import { type DbQueryResponse, DbResponseStatus } from "#common/query/DbResponse.ts";
import type { QueriedFile } from "#native/entosql/QueriedFile.ts";
import type { QueryCursor } from "./QueryCursor.ts";
import { QueryTask } from "./QueryTask.ts";
import { queryQuota } from "./queryQuota.ts";

interface QueuedTask {
  readonly task: QueryTask;
  readonly finish: (response: DbQueryResponse) => void;
}

interface KeptCursor {
  readonly cursor: QueryCursor;
  readonly restartToken: string | undefined;
  readonly timer: NodeJS.Timeout;
}

/** The queries that a file is asked, which take turns in slices of time. */
export class QueryQueue {
  private readonly file: QueriedFile;
  private readonly tasks: QueuedTask[] = [];
  /** The rows behind pages that were answered, by what the next page will ask for. */
  private readonly kept = new Map<string, KeptCursor>();
  private isScheduled = false;

  constructor(file: QueriedFile) {
    this.file = file;
  }

  execute(request: DbQueryRequest): Promise<DbQueryResponse> {
    const cursor = this.takeCursor(keyOf(request, request.limit?.offset ?? 0));
    this.cancel(request.restartToken);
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
  private cancel(restartToken: string | undefined): void {
    if (restartToken === undefined) return;
    const index = this.tasks.findIndex(({ task }) => task.request.restartToken === restartToken);
    if (index >= 0) {
      const [{ task, finish }] = this.tasks.splice(index, 1);
      task.closeCursor();
      finish({ ...task.respond(DbResponseStatus.Cancel, "A newer query took its place"), data: [], rowCount: 0 });
    }
    for (const [key, kept] of this.kept) if (kept.restartToken === restartToken) this.takeCursor(key)?.close();
  }

  private schedule(): void {
    if (this.isScheduled || this.tasks.length === 0) return;
    this.isScheduled = true;
    setImmediate(() => {
      this.isScheduled = false;
      this.runSlice(performance.now() + queryQuota.slice);
      this.schedule();
    });
  }

  private runSlice(until: number): void {
    do {
      const next = this.tasks.shift();
      if (!next) return;
      const response = next.task.run(until);
      if (!response) {
        this.tasks.push(next);
        continue;
      }
      this.keepCursor(next.task, response.status);
      next.finish(response);
    } while (performance.now() < until);
  }

  private keepCursor({ request, cursor, nextOffset }: QueryTask, status: DbResponseStatus): void {
    if (!cursor) return;
    if (status !== DbResponseStatus.Partial) {
      cursor.close();
      return;
    }
    const key = keyOf(request, nextOffset);
    this.takeCursor(key)?.close();
    const [oldest] = this.kept.keys();
    if (this.kept.size >= queryQuota.keptCursors) this.takeCursor(oldest)?.close();
    const timer = setTimeout(() => this.takeCursor(key)?.close(), queryQuota.keepTime);
    // Nobody has to wait for rows that nobody asks for.
    timer.unref();
    this.kept.set(key, { cursor, restartToken: request.restartToken, timer });
  }

  private takeCursor(key: string): QueryCursor | undefined {
    const kept = this.kept.get(key);
    if (!kept) return undefined;
    this.kept.delete(key);
    clearTimeout(kept.timer);
    return kept.cursor;
  }
}

/** What the rows behind a page depend on. */
function keyOf({ limit: _, includeMetaData: __, ...request }: DbQueryRequest, offset: number): string {
  return `${offset} ${JSON.stringify(request)}`;
}
