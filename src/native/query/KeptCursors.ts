import type { DbQueryRequest } from "#common/query/DbRequest.ts";
import type { QueryCursor } from "./QueryCursor.ts";
import { queryQuota } from "./queryQuota.ts";

interface KeptCursor {
  readonly cursor: QueryCursor;
  readonly restartToken: string | undefined;
  readonly timer: NodeJS.Timeout;
}

/** The rows behind pages that were returned, for the requests of the next pages. */
export class KeptCursors {
  /** Keyed by what the next request will be. */
  private readonly kept = new Map<string, KeptCursor>();

  /** `nextOffset` is the first row that the cursor hasn't read. */
  keep(request: DbQueryRequest, nextOffset: number, cursor: QueryCursor): void {
    const key = keyOf(request, nextOffset);
    this.takeByKey(key)?.close();
    const [oldest] = this.kept.keys();
    if (this.kept.size >= queryQuota.keptCursors) this.takeByKey(oldest)?.close();
    const timer = setTimeout(() => this.takeByKey(key)?.close(), queryQuota.keepTime);
    // The process may end while rows are kept.
    timer.unref();
    this.kept.set(key, { cursor, restartToken: request.restartToken, timer });
  }

  /** `undefined` when the rows aren't there any more: they have to be read again. */
  take(request: DbQueryRequest): QueryCursor | undefined {
    return this.takeByKey(keyOf(request, request.limit?.offset ?? 0));
  }

  /** Closes the rows of earlier requests with the same restart token, or all. */
  close(restartToken?: string): void {
    for (const [key, kept] of this.kept)
      if (restartToken === undefined || kept.restartToken === restartToken) this.takeByKey(key)?.close();
  }

  private takeByKey(key: string): QueryCursor | undefined {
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
