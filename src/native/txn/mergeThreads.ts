import type { ChangesetFileProps } from "#common/element/ChangesetProps.ts";
import type { SqliteConnection } from "#native/sqlite/SqliteConnection.ts";
import { ThreadPool } from "#native/threads/ThreadPool.ts";

/** The thread that merges large changesets. */
export const mergeThreads = new ThreadPool({
  script: { source: "native/txn/mergeThread.ts", bundle: "threads/merges.js" },
  size: 1,
});

/** In milliseconds: how long a write waits for a merge. */
const patience = 10 * 60_000;

/**
 * Merges changesets without new schemas into a file that has no local transactions. The process can read the file as it was
 * meanwhile, and a write waits. Returns false, with the file as it was, when there is a local transaction by now.
 */
export async function mergeInThread(
  connection: SqliteConnection,
  changesets: readonly ChangesetFileProps[],
): Promise<boolean> {
  const [usual] = connection.readRow("PRAGMA busy_timeout") ?? [];
  connection.execute(`PRAGMA busy_timeout=${patience}`);
  try {
    return await mergeThreads.run<boolean>(connection.path, changesets);
  } finally {
    if (connection.isOpen) connection.execute(`PRAGMA busy_timeout=${usual}`);
  }
}
