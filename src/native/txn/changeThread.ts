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
import { Changesets } from "./Changesets.ts";
import type { EntityKind } from "./changedEntities.ts";
import type { ChangeReport, ThreadChange, ThreadMerge, ThreadTask } from "./changeThreads.ts";
import type { TxnListener } from "./TxnListener.ts";
import type { TxnProps } from "./TxnStore.ts";
import { Txns } from "./Txns.ts";

/** How many entities one piece of a report has. */
const pieceSize = 1000;

/** Notes what a change has done, for listeners in the main thread. */
class Reporter implements TxnListener {
  checkCancelled: (() => void) | undefined;
  private readonly txns: Txns;
  private readonly elements: string[] = [];
  private readonly models: string[] = [];
  private txnId: Id64String | undefined;
  private geometry: ModelGeometryChangesProps[] | undefined;

  constructor(txns: Txns, isTrackingGeometry: boolean, onChangesetConflict?: () => undefined) {
    this.txns = txns;
    txns.database = { txns: this, onChangesetConflict };
    txns.isTrackingGeometry = isTrackingGeometry;
  }

  get report(): ChangeReport {
    const { txnId, elements, models, geometry } = this;
    return { txnId, elements, models, geometry };
  }

  /** People can cancel the change until the end of this. */
  _onCommit(): void {
    this.txnId = this.txns.currentTxnId;
    this._onChangesApplied();
    this.checkCancelled?.();
  }

  _onChangesApplied(): void {
    this.noteEntities("Element", this.elements);
    this.noteEntities("Model", this.models);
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

/** Lends a file with its transactions. What isn't saved is dropped. */
function withFile<T>(path: string, operation: (file: EntoFile, txns: Txns) => T): T {
  const connection = new SqliteConnection(path);
  try {
    // People may be saving something just now.
    connection.execute("PRAGMA busy_timeout=60000");
    const file = new EntoFile(connection);
    return operation(file, new Txns(file));
  } finally {
    if (connection.isInTransaction) connection.abandon();
    connection.close();
  }
}

/** Changes a file as a whole: when anything fails, or people cancel it, the file stays as it was. */
function change(path: string, { work, done, isTrackingGeometry }: ThreadChange, token: CancelToken): ChangeReport {
  const note = (size: number) => {
    if (token.isCanceled) throw new CorvaneError(ChangeSetStatus.DownloadCancelled, "The change was cancelled");
    done[0] += size;
  };
  return withFile(path, (file, txns) => {
    const reporter = new Reporter(txns, isTrackingGeometry);
    if ("isUndo" in work) {
      txns.replayTxns(work.txns, work.isUndo, ({ start, end }) => note(end - start));
      return reporter.report;
    }
    const elements = new Elements(new InstanceStore(file));
    for (const { ids, row } of work.updates)
      for (const id of ids) {
        note(1);
        elements.update({ ...row, id: idFromInteger(id) });
      }
    reporter.checkCancelled = () => note(0);
    txns.saveChanges(work.description);
    return reporter.report;
  });
}

/** See `mergeInThread`. */
function merge(path: string, { changesets, local, isTrackingGeometry }: ThreadMerge): ChangeReport | undefined {
  const db = new QvfDb();
  db.openVarnix(path, OpenMode.ReadWrite);
  const { txns } = db;
  let hasClash = false;
  try {
    const reporter = new Reporter(txns, isTrackingGeometry, () => {
      if (local.length === 0) return undefined;
      hasClash = true;
      throw new Error("A local transaction clashes with a changeset");
    });
    // Nobody else can write from here on.
    db.changesets.beginMerge();
    const isSame = ({ id, timestamp }: TxnProps, i: number) => local[i]?.id === id && local[i].timestamp === timestamp;
    const isKnown = txns.store.readAll(false).every(isSame);
    for (const changeset of isKnown ? changesets : []) db.applyChangeset(changeset);
    if (!isKnown || (local.length > 0 && txns.hasDrivenElements)) return undefined;
    const unkeptChanges = db.changesets.endMerge();
    return { ...reporter.report, unkeptChanges };
  } catch (error) {
    if (hasClash) return undefined;
    throw error;
  } finally {
    db.closeFile();
  }
}

function run(path: string, task: ThreadTask, token: CancelToken): unknown {
  if ("work" in task) return change(path, task, token);
  if ("changesets" in task) return merge(path, task);
  return withFile(path, (file, txns) => {
    if ("listsPending" in task) return txns.listPendingElements();
    const changesets = new Changesets(file, txns, new InstanceStore(file));
    return changesets.createChangeset(task.changesetPath, task.description);
  });
}

// The script of a thread that works on large changes. It has a file open during a task only.
serveThread({
  open: (path) => path,
  close: () => {},
  run: (path, request, token) => ({ result: run(path, request as ThreadTask, token) }),
});
