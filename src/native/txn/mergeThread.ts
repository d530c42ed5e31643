import type { ChangesetFileProps } from "#common/element/ChangesetProps.ts";
import { OpenMode } from "#core/database/OpenMode.ts";
import { QvfDb } from "#native/QvfDb.ts";
import { serveThread } from "#native/threads/serveThread.ts";

/** Returns false, with the file as it was, when local transactions would have to be merged too. */
function merge(path: string, changesets: readonly ChangesetFileProps[]): boolean {
  const db = new QvfDb();
  db.openVarnix(path, OpenMode.ReadWrite);
  try {
    // Nobody else can write from here on.
    db.changesets.beginMerge();
    if (db.txns.hasPendingTxns) {
      db.abandonChanges();
      return false;
    }
    for (const changeset of changesets) db.applyChangeset(changeset);
    db.changesets.endMerge();
    return true;
  } finally {
    db.closeFile();
  }
}

// The script of a thread that merges changesets. It has a file open during a merge only.
serveThread({
  open: (path) => path,
  close: () => {},
  run: (path, changesets) => ({ result: merge(path, changesets as readonly ChangesetFileProps[]) }),
});
