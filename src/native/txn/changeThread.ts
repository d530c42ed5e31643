import type { ModelGeometryChangesProps } from "#common/element/ModelGeometryChangesProps.ts";
import { OpenMode } from "#core/database/OpenMode.ts";
import { ChangeSetStatus } from "#core/errors/ChangeSetStatus.ts";
import { CorvaneError } from "#core/errors/CorvaneError.ts";
import type { Id64String } from "#core/ids/Id64.ts";
import { QvfDb } from "#native/QvfDb.ts";
import { Elements } from "#native/qvf/instances/Elements.ts";
import { InstanceStore } from "#native/qvf/instances/InstanceStore.ts";
import { runHubTask } from "#native/runHubTask.ts";
import { idFromInteger } from "#native/sqlite/ids.ts";
import type { CancelToken } from "#native/threads/CancelToken.ts";
import { serveThread } from "#native/threads/serveThread.ts";
import { Changesets } from "./Changesets.ts";
import type { EntityKind } from "./changedEntities.ts";
import type { ChangeReport, ThreadChange, ThreadMerge, ThreadTask } from "./changeThreads.ts";
import type { TxnListener } from "./TxnListener.ts";
import type { TxnProps } from "./TxnStore.ts";
import type { Txns } from "./Txns.ts";
import type { UnkeptChange } from "./UnkeptChange.ts";
import { withTxns } from "./withTxns.ts";

/** How many entities one piece of a report has. */
const pieceSize = 1000;

/** Notes what a change has done, for listeners in the main thread. It ends a change that needs them. */
class Reporter implements TxnListener {
  checkCancelled: (() => void) | undefined;
  private needsListeners = false;
  private readonly txns: Txns;
  private readonly isTrackingGeometry: boolean;
  private readonly elements: string[] = [];
  private readonly models: string[] = [];
  private txnId: Id64String | undefined;
  private geometry: ModelGeometryChangesProps[] | undefined;

  /** @param hasLocal whether listeners decide what becomes of local transactions that clash with a changeset */
  constructor(txns: Txns, isTrackingGeometry: boolean, hasLocal = false) {
    this.txns = txns;
    txns.database = { txns: this, onChangesetConflict: () => (hasLocal ? this.refuse() : undefined) };
    this.isTrackingGeometry = isTrackingGeometry;
  }

  /** Runs a change. Returns nothing when it needs listeners: the caller drops what was changed. */
  follow(change: () => UnkeptChange[] | undefined): ChangeReport | undefined {
    try {
      const unkeptChanges = change();
      const { txnId, elements, models, geometry } = this;
      return { txnId, elements, models, geometry, unkeptChanges };
    } catch (error) {
      if (this.needsListeners) return undefined;
      throw error;
    }
  }

  private refuse(): never {
    this.needsListeners = true;
    throw new Error("Listeners have a say in this change");
  }

  _onBeforeOutputsHandled(): void {
    this.refuse();
  }

  _onDriverChanged(): void {
    this.refuse();
  }

  /** People can cancel the change until the end of this. */
  _onCommit(): void {
    this.txnId = this.txns.currentTxnId;
    this._onChangesReady();
    this.checkCancelled?.();
  }

  /** All that can fail for want of memory has to be done before the change is saved. */
  _onChangesReady(): void {
    this.noteEntities("Element", this.elements);
    this.noteEntities("Model", this.models);
    if (this.isTrackingGeometry) this.geometry = this.txns.readChangedGeometry();
  }

  private noteEntities(kind: EntityKind, pieces: string[]): void {
    const entities = this.txns.readChangedEntities(kind);
    for (let first = 0; first < entities.length; first += pieceSize)
      pieces.push(JSON.stringify(entities.slice(first, first + pieceSize)));
  }
}

/** People may be saving something just now. */
const patience = 60_000;

/** See `changeInThread`. */
function change(
  path: string,
  { work, done, isTrackingGeometry }: ThreadChange,
  token: CancelToken,
): ChangeReport | undefined {
  const note = (size: number) => {
    if (token.isCanceled) throw new CorvaneError(ChangeSetStatus.DownloadCancelled, "The change was cancelled");
    done[0] += size;
  };
  return withTxns(path, patience, (file, txns) => {
    const reporter = new Reporter(txns, isTrackingGeometry);
    return reporter.follow(() => {
      if ("isUndo" in work) {
        txns.replayTxns(work.txns, work.isUndo, ({ start, end }) => note(end - start));
        return undefined;
      }
      const elements = new Elements(new InstanceStore(file));
      for (const { ids, row } of work.updates)
        for (const id of ids) {
          note(1);
          elements.update({ ...row, id: idFromInteger(id) });
        }
      reporter.checkCancelled = () => note(0);
      txns.saveChanges(work.description);
      return undefined;
    });
  });
}

/** See `mergeInThread`. */
function merge(path: string, { changesets, local, isTrackingGeometry }: ThreadMerge): ChangeReport | undefined {
  const db = new QvfDb();
  db.openVarnix(path, OpenMode.ReadWrite);
  try {
    const { txns } = db;
    const reporter = new Reporter(txns, isTrackingGeometry, local.length > 0);
    // Nobody else can write from here on.
    db.changesets.beginMerge();
    const isSame = ({ id, timestamp }: TxnProps, i: number) => local[i]?.id === id && local[i].timestamp === timestamp;
    if (!txns.store.readAll(false).every(isSame)) return undefined;
    return reporter.follow(() => {
      for (const changeset of changesets) db.applyChangeset(changeset);
      return db.changesets.endMerge();
    });
  } finally {
    db.closeFile();
  }
}

function run(path: string, task: ThreadTask, token: CancelToken): unknown {
  if ("work" in task) return change(path, task, token);
  if ("changesets" in task) return merge(path, task);
  if ("hubTask" in task) return runHubTask(path, task.hubTask);
  return withTxns(path, patience, (file, txns) => {
    if ("listsPending" in task) return txns.listPendingElements();
    const changesets = new Changesets(file, txns, new InstanceStore(file));
    return changesets.createChangeset(task.changesetPath, task.description, task.count);
  });
}

// The script of a thread that works on large changes. It has a file open during a task only.
serveThread({
  open: (path) => path,
  close: () => {},
  run: (path, request, token) => ({ result: run(path, request as ThreadTask, token) }),
});
