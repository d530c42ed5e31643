import { using } from "#core/disposal/using.ts";
import { QoEvent } from "#core/events/QoEvent.ts";
import type { TxnListener } from "#native/VarnixNative.ts";
import type { VarnixDb } from "./VarnixDb.ts";

/** Follows the transactions of an open model file. */
export class TxnManager implements TxnListener {
  /** After undo, redo or a changeset have changed the model. */
  readonly onChangesApplied = new QoEvent();
  private readonly varnix: VarnixDb;
  private indirectScopes = 0;

  constructor(varnix: VarnixDb) {
    this.varnix = varnix;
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

  _onChangesApplied(): void {
    this.varnix.clearCaches({ instanceCachesOnly: true });
    this.varnix.initializeVarnixDb();
    this.onChangesApplied.raiseEvent();
  }
}
