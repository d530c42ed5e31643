import { IndirectTxn } from "#backend/db/txn/IndirectTxn.ts";
import { pageConnection } from "#backend/host/pageConnection.ts";
import type { ModelGeometryChangesProps } from "#common/element/ModelGeometryChangesProps.ts";
import { using } from "#core/disposal/using.ts";
import { QoEvent } from "#core/events/QoEvent.ts";
import type { Id64String } from "#core/ids/Id64.ts";
import type { TxnListener } from "#native/VarnixNative.ts";
import type { VarnixDb } from "./VarnixDb.ts";

/** Follows the transactions of an open model file. */
export class TxnManager implements TxnListener {
  /** After undo, redo or a changeset have changed the model. */
  readonly onChangesApplied = new QoEvent();
  /** Takes what elements change that are driven by others, while these are being saved. */
  readonly indirectTxn: IndirectTxn;
  private readonly varnix: VarnixDb;
  private indirectScopes = 0;

  constructor(varnix: VarnixDb) {
    this.varnix = varnix;
    this.indirectTxn = new IndirectTxn(varnix);
  }

  /** Whether what is written now follows from other changes. */
  get isIndirectChanges(): boolean {
    return this.indirectScopes > 0;
  }

  /** Runs changes that follow from others. */
  withIndirectTxnMode<T>(callback: () => T): T {
    if (this.indirectScopes === 0) this.varnix.nativeDb.setTxnMode("indirect");
    this.indirectScopes++;
    return using({ dispose: () => this.endIndirectScope() }, callback);
  }

  private endIndirectScope(): void {
    this.indirectScopes--;
    if (this.indirectScopes === 0) this.varnix.nativeDb.setTxnMode("direct");
  }

  _onCommit(): void {
    pageConnection.notifyTxns(this.varnix, "notifyCommit");
  }

  _onCommitted(): void {
    pageConnection.notifyTxns(this.varnix, "notifyCommitted");
  }

  _onBeforeUndoRedo(isUndo: boolean): void {
    pageConnection.notifyTxns(this.varnix, "notifyBeforeUndoRedo", isUndo);
  }

  _onAfterUndoRedo(isUndo: boolean): void {
    pageConnection.notifyTxns(this.varnix, "notifyAfterUndoRedo", isUndo);
  }

  _onChangesApplied(): void {
    this.varnix.clearCaches({ instanceCachesOnly: true });
    this.varnix.initializeVarnixDb();
    this.onChangesApplied.raiseEvent();
    pageConnection.notifyTxns(this.varnix, "notifyChangesApplied");
  }

  _onGeometryChanged(models: ModelGeometryChangesProps[]): void {
    pageConnection.notifyTxns(this.varnix, "notifyGeometryChanged", models);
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
