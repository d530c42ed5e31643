import type { ChangesetFileProps } from "#common/element/ChangesetProps.ts";
import type { ModelGeometryChangesProps } from "#common/element/ModelGeometryChangesProps.ts";
import { OpenMode } from "#core/database/OpenMode.ts";
import { ChangeSetStatus } from "#core/errors/ChangeSetStatus.ts";
import { CorvaneError } from "#core/errors/CorvaneError.ts";
import type { Id64String } from "#core/ids/Id64.ts";
import { QvfDb } from "#native/QvfDb.ts";
import { Elements } from "#native/qvf/instances/Elements.ts";
import { InstanceStore } from "#native/qvf/instances/InstanceStore.ts";
import { EntoFile } from "#native/schema/EntoFile.ts";
import { idFromInteger } from "#native/sqlite/ids.ts";
import { SqliteConnection } from "#native/sqlite/SqliteConnection.ts";
import type { CancelToken } from "#native/threads/CancelToken.ts";
import { serveThread } from "#native/threads/serveThread.ts";
import type { EntityKind } from "./changedEntities.ts";
import type { ThreadChange, ThreadChangeReport } from "./changeThreads.ts";
import type { TxnListener } from "./TxnListener.ts";
import { Txns } from "./Txns.ts";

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

/** How many entities one piece of a report has. */
const pieceSize = 1000;

/** Notes what a change has done, for listeners in the main thread. */
class Reporter implements TxnListener {
  readonly elements: string[] = [];
  readonly models: string[] = [];
  txnId: Id64String | undefined;
  geometry: ModelGeometryChangesProps[] | undefined;
  private readonly txns: Txns;

  constructor(txns: Txns) {
    this.txns = txns;
  }

  _onCommit(): void {
    this.txnId = this.txns.currentTxnId;
  }

  _onCommitted(): void {
    this.noteEntities("Element", this.elements);
    this.noteEntities("Model", this.models);
  }

  _onChangesApplied(): void {
    this._onCommitted();
  }

  _onGeometryChanged(models: ModelGeometryChangesProps[]): void {
    this.geometry = models;
  }

  private noteEntities(kind: EntityKind, pieces: string[]): void {
    const entities = this.txns.readChangedEntities(kind);
    for (let first = 0; first < entities.length; first += pieceSize)
      pieces.push(JSON.stringify(entities.slice(first, first + pieceSize)));
  }
}

/** Changes a file as a whole: when anything fails, or people cancel it, the file stays as it was. */
function change(
  path: string,
  { work, done, isTrackingGeometry }: ThreadChange,
  token: CancelToken,
): ThreadChangeReport {
  const connection = new SqliteConnection(path);
  try {
    // People may be saving something just now.
    connection.execute("PRAGMA busy_timeout=60000");
    const file = new EntoFile(connection);
    const txns = new Txns(file);
    const reporter = new Reporter(txns);
    txns.database = { txns: reporter };
    txns.isTrackingGeometry = isTrackingGeometry;
    const note = (size: number) => {
      if (token.isCanceled) throw new CorvaneError(ChangeSetStatus.DownloadCancelled, "The change was cancelled");
      done[0] += size;
    };
    if ("isUndo" in work) {
      const { txns: replayed, isUndo } = work;
      txns.replayTxns(replayed, isUndo, ({ start, end }) => note(end - start));
    } else {
      const store = new InstanceStore(file);
      const elements = new Elements(store);
      for (const { ids, row } of work.updates)
        for (const id of ids) {
          note(1);
          elements.update({ ...row, id: idFromInteger(id) });
        }
      txns.saveChanges(work.description);
    }
    const { txnId, geometry, elements, models } = reporter;
    return { txnId, geometry, elements, models };
  } finally {
    if (connection.isInTransaction) connection.abandon();
    connection.close();
  }
}

// The script of a thread that makes large changes. It has a file open during a change only.
serveThread({
  open: (path) => path,
  close: () => {},
  run: (path, request, token) => ({
    result: Array.isArray(request) ? merge(path, request) : change(path, request as ThreadChange, token),
  }),
});
