import type { EditTxn } from "#backend/db/txn/EditTxn.ts";
import { BackendLoggerCategory } from "#backend/state/BackendLoggerCategory.ts";
import { pageConnection } from "#backend/state/pageConnection.ts";
import type { ChangesetProps } from "#common/element/ChangesetProps.ts";
import { VarnixError } from "#common/VarnixError.ts";
import type { DbConflictResolution } from "#core/database/DbConflictResolution.ts";
import { DbResult } from "#core/database/DbResult.ts";
import { ChangeSetStatus } from "#core/errors/ChangeSetStatus.ts";
import { QoEvent } from "#core/events/QoEvent.ts";
import type { Id64String } from "#core/ids/Id64.ts";
import { Logger } from "#core/logging/Logger.ts";
import type { ChangesetConflict, TxnProps, UnkeptChange } from "#native/VarnixNative.ts";
import type { BriefcaseDb } from "./BriefcaseDb.ts";
import { deleteTxnSchemaFolder } from "./rebaseFolders.ts";

/** A changed row that doesn't fit what the model holds, with the reason in words. */
export interface RebaseConflict extends Omit<ChangesetConflict, "cause"> {
  readonly cause: "data" | "not found" | "conflict" | "constraint" | "foreign key";
}

export interface ConflictHandler {
  /** Unique among the handlers of a briefcase. */
  readonly id: string;
  /** Decides, or leaves it to the handlers before this one by returning `undefined`. */
  readonly handler: (conflict: RebaseConflict) => DbConflictResolution | undefined;
}

/** Where in the history a briefcase stood before a pull, and what of its own changes the pull couldn't keep. */
export interface PullStep {
  readonly parentChangeSetIndex?: number;
  readonly parentChangesetId: string;
  readonly unkeptChanges?: readonly UnkeptChange[];
}

/** Recomputes what an application derives from the model, for local transactions that are made again during a pull. */
export interface RebaseHandler {
  /**
   * Whether a transaction changes again what it changed; it does unless this returns false. Then `recompute` has to do
   * all of its work.
   */
  keepsChanges?(txn: TxnProps): boolean;
  /**
   * Called for each transaction once it has been made again on top of what others did. What is written through `edit`
   * belongs to the transaction. Throwing ends the pull and leaves the briefcase as it was. Don't start another pull here.
   */
  recompute(txn: TxnProps, edit: EditTxn): void;
  /** Called when the briefcase closes, or another handler takes the place of this one. */
  dispose?(): void;
}

type EventName = Exclude<Extract<keyof RebaseManager, `on${string}`>, "onConflict">;
type ArgsOf<Event> = Event extends QoEvent<(...args: infer Args) => void> ? Args : never;

/**
 * Follows the pulls of one briefcase, and decides where its changes and those of others clash:
 *
 *     const { rebaser } = briefcase.txns;
 *     rebaser.addConflictHandler({ id: "mine", handler: () => DbConflictResolution.Replace });
 *     rebaser.onRebaseTxnEnd.addListener((txn) => console.log(`made again: ${txn.id}`));
 */
export class RebaseManager {
  // What happens in a pull, in this order. Local transactions are taken back, then made again on top of what others did.
  readonly onDownloadChangesetsBegin = new QoEvent();
  readonly onDownloadChangesetsEnd = new QoEvent();
  readonly onPullMergeBegin = new QoEvent<(step: PullStep) => void>();
  readonly onReverseLocalChangesBegin = new QoEvent();
  readonly onReverseLocalChangesEnd = new QoEvent<(txns: readonly TxnProps[]) => void>();
  readonly onApplyIncomingChangesBegin = new QoEvent<(changesets: readonly ChangesetProps[]) => void>();
  readonly onApplyIncomingChangesEnd = new QoEvent<(changesets: readonly ChangesetProps[]) => void>();
  readonly onRebaseBegin = new QoEvent<(txnIds: readonly Id64String[]) => void>();
  readonly onRebaseTxnBegin = new QoEvent<(txn: TxnProps) => void>();
  readonly onRebaseTxnEnd = new QoEvent<(txn: TxnProps) => void>();
  readonly onRebaseEnd = new QoEvent();
  readonly onPullMergeEnd = new QoEvent<(step: PullStep) => void>();
  /** The hub had lost changesets, and they count as local changes now. */
  readonly onChangesRecovered = new QoEvent();
  private readonly varnix: BriefcaseDb;
  /** The last one added comes first. */
  private handlers: ConflictHandler[] = [];
  private customHandler: RebaseHandler | undefined;
  private state: "idle" | "merging" | "aborting" = "idle";

  constructor(varnix: BriefcaseDb) {
    this.varnix = varnix;
  }

  dispose(): void {
    this.setCustomHandler(undefined);
    for (const event of Object.values(this)) if (event instanceof QoEvent) event.clear();
  }

  /** Tells the listeners here and the page. */
  raise<Name extends EventName>(name: Name, ...args: ArgsOf<RebaseManager[Name]>): void {
    const event = this[name] as unknown as QoEvent<(...values: unknown[]) => void>;
    event.raiseEvent(...args);
    pageConnection.notifyTxns(this.varnix, name.replace(/^on/, "notify"), ...args);
  }

  /** Whether somebody follows how local transactions are made again, or has a say in it. */
  get isFollowed(): boolean {
    const events = [
      this.onReverseLocalChangesBegin,
      this.onReverseLocalChangesEnd,
      this.onRebaseBegin,
      this.onRebaseTxnBegin,
      this.onRebaseTxnEnd,
      this.onRebaseEnd,
    ];
    return (
      this.handlers.length > 0 ||
      this.customHandler !== undefined ||
      events.some(({ numberOfListeners }) => numberOfListeners > 0)
    );
  }

  // Conflicts

  addConflictHandler(added: ConflictHandler): void {
    if (this.handlers.some(({ id }) => id === added.id))
      throw new VarnixError(DbResult.QO_SQLITE_ERROR, `Conflict handler with id ${added.id} already exists`);
    this.handlers.unshift(added);
  }

  removeConflictHandler(id: string): void {
    this.handlers = this.handlers.filter((handler) => handler.id !== id);
  }

  /** Asks the handlers, the newest first. With `undefined`, the last change stays. */
  onConflict(conflict: RebaseConflict): DbConflictResolution | undefined {
    for (const { id, handler } of this.handlers) {
      const resolution = handler(conflict);
      if (resolution === undefined) continue;
      Logger.logTrace(BackendLoggerCategory.VarnixDb, `Conflict handler ${id} resolved conflict`);
      return resolution;
    }
    return undefined;
  }

  // Local transactions that are made again

  /** Takes the place of an earlier handler. */
  setCustomHandler(handler: RebaseHandler | undefined): void {
    if (handler === this.customHandler) return;
    this.customHandler?.dispose?.();
    this.customHandler = handler;
  }

  keepsChanges(txn: TxnProps): boolean {
    return this.customHandler?.keepsChanges?.(txn) ?? true;
  }

  recompute(txn: TxnProps): void {
    const { customHandler: handler, varnix } = this;
    if (!handler) return;
    // It has to see what others have changed.
    varnix.clearCaches({ instanceCachesOnly: txn.type !== "Schema" });
    const { indirectTxn } = varnix.txns;
    indirectTxn.open(() => handler.recompute(txn, indirectTxn));
  }

  /**
   * Deletes the schema folder of a transaction if the transaction is gone: others may have imported the same schemas.
   * Call this after a transaction was made again.
   */
  purgeSchemaFolderForNoopSchemaChange({ id, type }: TxnProps): void {
    if (type === "Schema" && !this.varnix.nativeDb.txns.getTxnProps(id)) deleteTxnSchemaFolder(this.varnix, id);
  }

  // The merge under way

  /** Whether local transactions are being made again on top of what others did. */
  get isRebasing(): boolean {
    return this.state !== "idle";
  }

  /** Runs a merge, which `abort` can end. */
  merge<T>(operation: () => T): T {
    this.state = "merging";
    try {
      return operation();
    } finally {
      this.state = "idle";
    }
  }

  canAbort(): boolean {
    return this.isRebasing;
  }

  /**
   * Ends the merge under way, and leaves the briefcase as it was before. Listeners and conflict handlers may call this.
   */
  async abort(): Promise<void> {
    if (!this.canAbort()) throw new Error("No restore point to abort to");
    this.state = "aborting";
  }

  /** Call this between the steps of a merge. Throws when somebody is aborting it. */
  throwIfAborting(): void {
    if (this.state === "aborting") throw new VarnixError(ChangeSetStatus.DownloadCancelled, "The merge was aborted");
  }
}
