import { BackendLoggerCategory } from "#backend/state/BackendLoggerCategory.ts";
import { pageConnection } from "#backend/state/pageConnection.ts";
import type { ChangesetIdWithIndex } from "#common/element/ChangesetProps.ts";
import type { EntityChanges } from "#common/element/EntityChanges.ts";
import type { ModelGeometryChangesProps } from "#common/element/ModelGeometryChangesProps.ts";
import { VarnixError } from "#common/VarnixError.ts";
import { using } from "#core/disposal/using.ts";
import { memberName } from "#core/errors/memberName.ts";
import { VarnixStatus } from "#core/errors/VarnixStatus.ts";
import { QoEvent } from "#core/events/QoEvent.ts";
import type { Id64String } from "#core/ids/Id64.ts";
import { Logger } from "#core/logging/Logger.ts";
import type { ChangeReport, NativeQvfDb, TxnListener, TxnProps } from "#native/VarnixNative.ts";
import type { BriefcaseDb } from "./BriefcaseDb.ts";
import { ChangedEntitiesProc } from "./ChangedEntitiesProc.ts";
import { IndirectTxn } from "./IndirectTxn.ts";
import { RebaseManager } from "./RebaseManager.ts";

export interface ReverseTxnArgs {
  /** Keeps the locks that the transactions have brought, instead of giving them back. */
  readonly retainLocks?: boolean;
}

/** Follows the transactions of an open model file. */
export class TxnManager implements TxnListener {
  /** Elements or models that a transaction, undo, redo or pull has changed, 1,000 at a time. */
  readonly onElementsChanged = new QoEvent<(changes: EntityChanges) => void>();
  readonly onModelsChanged = new QoEvent<(changes: EntityChanges) => void>();
  /** After undo, redo or a changeset have changed the model. */
  readonly onChangesApplied = new QoEvent();
  /** While changes are being saved. Throwing refuses them. */
  readonly onCommit = new QoEvent();
  readonly onCommitted = new QoEvent();
  /** With whether it is an undo. */
  readonly onBeforeUndoRedo = new QoEvent<(isUndo: boolean) => void>();
  readonly onAfterUndoRedo = new QoEvent<(isUndo: boolean) => void>();
  /** With the changeset that the briefcase is at now. */
  readonly onChangesPulled = new QoEvent<(changeset: ChangesetIdWithIndex) => void>();
  readonly onChangesPushed = new QoEvent<(changeset: ChangesetIdWithIndex) => void>();
  readonly rebaser: RebaseManager;
  /** Takes what elements change that are driven by others, while these are being saved. */
  readonly indirectTxn: IndirectTxn;
  private readonly varnix: BriefcaseDb;
  private indirectScopes = 0;
  /** The id of the transaction that is being saved. */
  private savedTxnId: Id64String | undefined;

  constructor(varnix: BriefcaseDb) {
    this.varnix = varnix;
    this.rebaser = new RebaseManager(varnix);
    this.indirectTxn = new IndirectTxn(varnix);
  }

  /** Whether what is written now follows from other changes. */
  get isIndirectChanges(): boolean {
    return this.indirectScopes > 0;
  }

  /** Runs changes that follow from others. */
  withIndirectTxnMode<T>(callback: () => T): T {
    this.beginIndirectScope();
    return using({ dispose: () => this.endIndirectScope() }, callback);
  }

  async withIndirectTxnModeAsync<T>(callback: () => Promise<T>): Promise<T> {
    this.beginIndirectScope();
    try {
      return await callback();
    } finally {
      this.endIndirectScope();
    }
  }

  private beginIndirectScope(): void {
    if (this.indirectScopes === 0) this.varnix.nativeDb.setTxnMode("indirect");
    this.indirectScopes++;
  }

  private endIndirectScope(): void {
    this.indirectScopes--;
    if (this.indirectScopes === 0 && this.varnix.isOpen) this.varnix.nativeDb.setTxnMode("direct");
  }

  // Undo and redo. Locks go with the changes that they were taken for.

  /** The id that the next transaction gets, for `reverseTo`; after an undo, that of the earliest one taken back. */
  getCurrentTxnId(): Id64String {
    return this.varnix.nativeDb.txns.currentTxnId;
  }

  /** `undefined` when there is no such transaction, or a changeset has it by now. */
  getTxnProps(txnId: Id64String): TxnProps | undefined {
    return this.varnix.nativeDb.txns.getTxnProps(txnId);
  }

  /** Undoes the last transactions, as many as wanted or as there are. */
  reverseTxns(count: number, args?: ReverseTxnArgs): Promise<void> {
    return this.withLockAbandonment(args, () => this.replay((txns) => txns.findLast(count), true));
  }

  /** Undoes a transaction and all after it. */
  reverseTo(txnId: Id64String, args?: ReverseTxnArgs): Promise<void> {
    return this.withLockAbandonment(args, () => this.replay((txns) => txns.findFrom(txnId), true));
  }

  /** Undoes all that no changeset has yet. */
  reverseAll(args?: ReverseTxnArgs): Promise<void> {
    return this.withLockAbandonment(args, () => this.replay((txns) => txns.findAll(), true));
  }

  /**
   * Runs an operation that undoes transactions, and gives the locks back that these have brought. What is undone stays
   * undone, also when the hub gets the locks only later.
   */
  async withLockAbandonment(
    { retainLocks = false }: ReverseTxnArgs = {},
    reverse: () => VarnixStatus | Promise<VarnixStatus>,
  ): Promise<void> {
    expectSuccess(await reverse());
    if (!retainLocks) await this.varnix.locks.abandonLocksForReversedTxn(this.getCurrentTxnId());
  }

  /** Redoes the transaction that was undone last. Refused when others have locked what it changes. */
  async reinstateTxn(): Promise<void> {
    const txnId = this.getCurrentTxnId();
    if (!this.getTxnProps(txnId)?.isReversed) expectSuccess(VarnixStatus.NotFound);
    await this.varnix.locks.reacquireLocksForTxn(txnId);
    expectSuccess(await this.replay((txns) => txns.findReversed(), false));
  }

  /** Undoes or redoes transactions: few changes at once, many in a thread. */
  private replay(
    find: (txns: NativeQvfDb["txns"]) => readonly TxnProps[],
    isUndo: boolean,
  ): VarnixStatus | Promise<VarnixStatus> {
    const { largeChanges, nativeDb } = this.varnix;
    if (largeChanges.isRunning) return largeChanges.write(() => this.replay(find, isUndo));
    const txns = find(nativeDb.txns);
    if (!largeChanges.isWorthThread(txns)) {
      // Schemas may go or come too.
      this.varnix.clearCaches();
      return nativeDb.txns.replayTxns(txns, isUndo);
    }
    return largeChanges
      .run(() => largeChanges.replay(txns, isUndo))
      .then(
        () => VarnixStatus.Success,
        (error: unknown) => {
          // Something was saved before the thread could begin: it is what has to be undone now.
          const isLate = VarnixError.isError(error, VarnixStatus.BadRequest) && !nativeDb.txns.areNext(txns, isUndo);
          if (!isLate) throw error;
          return this.replay(find, isUndo);
        },
      );
  }

  // What the file tells

  _onCommit(): void {
    this.onCommit.raiseEvent();
    this.savedTxnId = this.getCurrentTxnId();
    pageConnection.notifyTxns(this.varnix, "notifyCommit");
  }

  _onCommitted(): void {
    const { savedTxnId, varnix } = this;
    this.savedTxnId = undefined;
    if (savedTxnId !== undefined) this.assignLocks(savedTxnId);
    ChangedEntitiesProc.process(varnix, this);
    this.onCommitted.raiseEvent();
    pageConnection.notifyTxns(varnix, "notifyCommitted");
  }

  private assignLocks(txnId: Id64String): void {
    try {
      this.varnix.locks._txnWasSaved(txnId);
    } catch (error) {
      // The changes are saved, so the save must not fail. The lock records are assigned to the next transaction.
      Logger.logException(BackendLoggerCategory.VarnixDb, error);
    }
  }

  /** Tells of what a thread has saved, undone or redone. */
  async _onThreadChange(report: ChangeReport): Promise<void> {
    const { varnix } = this;
    const { txnId, geometry } = report;
    varnix.clearCaches({ instanceCachesOnly: true });
    if (txnId === undefined) varnix.initializeVarnixDb();
    else {
      this.assignLocks(txnId);
      pageConnection.notifyTxns(varnix, "notifyCommit");
    }
    await ChangedEntitiesProc.processReport(varnix, this, report);
    const [event, notice] =
      txnId === undefined ? [this.onChangesApplied, "notifyChangesApplied"] : [this.onCommitted, "notifyCommitted"];
    event.raiseEvent();
    pageConnection.notifyTxns(varnix, notice);
    if (geometry && geometry.length > 0) this._onGeometryChanged(geometry);
  }

  _onBeforeUndoRedo(isUndo: boolean): void {
    this.onBeforeUndoRedo.raiseEvent(isUndo);
    pageConnection.notifyTxns(this.varnix, "notifyBeforeUndoRedo", isUndo);
  }

  _onAfterUndoRedo(isUndo: boolean): void {
    this.onAfterUndoRedo.raiseEvent(isUndo);
    pageConnection.notifyTxns(this.varnix, "notifyAfterUndoRedo", isUndo);
  }

  _onChangesApplied(): void {
    this.varnix.clearCaches({ instanceCachesOnly: true });
    this.varnix.initializeVarnixDb();
    ChangedEntitiesProc.process(this.varnix, this);
    this.onChangesApplied.raiseEvent();
    pageConnection.notifyTxns(this.varnix, "notifyChangesApplied");
  }

  _onGeometryChanged(models: ModelGeometryChangesProps[]): void {
    pageConnection.notifyTxns(this.varnix, "notifyGeometryChanged", models);
  }

  _onRebaseTxnBegin(txn: TxnProps): void {
    this.rebaser.throwIfAborting();
    this.rebaser.raise("onRebaseTxnBegin", txn);
  }

  _isTxnKept(txn: TxnProps): boolean {
    return this.rebaser.keepsChanges(txn);
  }

  _onTxnMade(txn: TxnProps): void {
    this.rebaser.recompute(txn);
  }

  _onRebaseTxnEnd(txn: TxnProps): void {
    this.rebaser.purgeSchemaFolderForNoopSchemaChange(txn);
    this.rebaser.raise("onRebaseTxnEnd", txn);
    this.rebaser.throwIfAborting();
  }

  _onChangesPulled(changeset: ChangesetIdWithIndex): void {
    this.onChangesPulled.raiseEvent(changeset);
    pageConnection.notifyTxns(this.varnix, "notifyChangesPulled", toStep(changeset));
  }

  _onChangesPushed(changeset: ChangesetIdWithIndex): void {
    this.onChangesPushed.raiseEvent(changeset);
    pageConnection.notifyTxns(this.varnix, "notifyChangesPushed", toStep(changeset));
  }

  _onBeforeOutputsHandled(classFullName: string, elId: Id64String): void {
    this.updateDependent("onBeforeOutputsHandledArg", classFullName, elId);
  }

  _onAllInputsHandled(classFullName: string, elId: Id64String): void {
    this.updateDependent("onAllInputsHandledArg", classFullName, elId);
  }

  private updateDependent(
    hook: "onBeforeOutputsHandledArg" | "onAllInputsHandledArg",
    classFullName: string,
    elId: Id64String,
  ): void {
    const { varnix, indirectTxn } = this;
    const elementClass = varnix.getJsClass(classFullName);
    indirectTxn.open(() => elementClass[hook]?.({ elId, varnix, indirectEditTxn: indirectTxn }));
  }
}

const failures: { readonly [status: number]: string } = {
  [VarnixStatus.NotFound]: "There is nothing to undo or redo",
  [VarnixStatus.BadRequest]: "Nothing can be undone or redone while there are unsaved changes",
};

function expectSuccess(status: VarnixStatus): void {
  if (status !== VarnixStatus.Success)
    throw new VarnixError(status, failures[status] ?? memberName(VarnixStatus, status));
}

/** Returns the part of a changeset that the page gets. */
function toStep({ id, index }: ChangesetIdWithIndex): object {
  return { parentChangeSetIndex: index, parentChangesetId: id };
}
