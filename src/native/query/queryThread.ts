import type { DbQueryRequest } from "#common/query/DbRequest.ts";
import { type DbQueryResponse, DbResponseStatus } from "#common/query/DbResponse.ts";
import type { QueriedFile } from "#native/entosql/QueriedFile.ts";
import { searchLimit } from "#native/entosql/searchLimit.ts";
import { findInArea } from "#native/geometry/findInArea.ts";
import { findRange } from "#native/geometry/findRange.ts";
import { measureMass } from "#native/geometry/measureMass.ts";
import { meshElement } from "#native/geometry/meshElement.ts";
import { EntoFile } from "#native/schema/EntoFile.ts";
import { SqliteConnection } from "#native/sqlite/SqliteConnection.ts";
import type { CancelToken } from "#native/threads/CancelToken.ts";
import { serveThread } from "#native/threads/serveThread.ts";
import { KeptCursors } from "./KeptCursors.ts";
import { QueryTask, respondWithoutRows } from "./QueryTask.ts";
import { queryQuota } from "./queryQuota.ts";
import type { ThreadQuery } from "./queryThreads.ts";
import { readBlob } from "./readBlob.ts";

/**
 * How much of a file each thread keeps in memory, in KB. With 16 MB the first look at a large table takes five times as long,
 * as that memory has to be got first, and the later ones no less: the system has the file in memory, too.
 */
const pageCacheSize = 4 * 1024;

/** A file as one thread has it open, for reading what is saved. */
class ThreadFile extends EntoFile implements QueriedFile {
  private readonly cursors = new KeptCursors();

  constructor(path: string) {
    super(new SqliteConnection(path, { readonly: true }));
    this.connection.execute(`PRAGMA cache_size=-${pageCacheSize}`);
  }

  get isOpen(): boolean {
    return this.connection.isOpen;
  }

  close(): void {
    this.cursors.close();
    this.connection.close();
  }

  /** Attaches the files that the main connection has attached, and no others. */
  attachOnly(files: ReadonlyMap<string, string>): void {
    const { attached } = this;
    for (const [alias, path] of [...attached.paths]) if (files.get(alias) !== path) attached.detach(alias);
    for (const [alias, path] of files) if (!attached.paths.has(alias)) attached.attach(path, alias);
  }

  runQuery(request: DbQueryRequest, token: CancelToken): DbQueryResponse {
    const { cursors } = this;
    const task = new QueryTask(this, request, cursors.take(request));
    if (request.restartToken !== undefined) cursors.close(request.restartToken);
    let response: DbQueryResponse | undefined;
    while (!response && !token.isCanceled) response = task.run(performance.now() + queryQuota.slice);
    if (!response || token.isCanceled) return task.cancel();
    task.releaseCursor(response.status, cursors);
    return response;
  }
}

// The script of a thread that runs queries.
serveThread({
  open: (path) => new ThreadFile(path),
  close: (file) => file.close(),
  run(file, message, token) {
    const request = message as ThreadQuery;
    searchLimit.longest = request.longestSearch;
    searchLimit.isCanceled = () => token.isCanceled;
    file.attachOnly(request.attached);
    // Pictures and geometry may be larger: their bytes lie outside the thread's memory.
    file.connection.db.limits.length = "query" in request ? queryQuota.largestValue : Number.POSITIVE_INFINITY;
    if ("blob" in request) return { result: readBlob(file, request.blob) };
    if ("mass" in request) return { result: measureMass(file.connection, request.mass) };
    if ("meshes" in request) return { result: meshElement(file.connection, request.meshes) };
    if ("area" in request) return { result: findInArea(file.connection, request.area, token) };
    if ("rangeOf" in request) return { result: findRange(file.connection, request.rangeOf, token) };
    if (Date.now() - request.time > queryQuota.timeLimit)
      return { result: respondWithoutRows(DbResponseStatus.Timeout) };
    return { result: file.runQuery(request.query, token) };
  },
});
