import { BackendLoggerCategory } from "#backend/db/BackendLoggerCategory.ts";
import type { VarnixDb } from "#backend/db/VarnixDb.ts";
import { pageConnection } from "#backend/host/pageConnection.ts";
import type { ChangesetProps } from "#common/element/ChangesetProps.ts";
import { VarnixError } from "#common/VarnixError.ts";
import type { DbConflictResolution } from "#core/database/DbConflictResolution.ts";
import { DbResult } from "#core/database/DbResult.ts";
import { ChangeSetStatus } from "#core/errors/ChangeSetStatus.ts";
import { QoEvent } from "#core/events/QoEvent.ts";
import type { Id64String } from "#core/ids/Id64.ts";
import { Logger } from "#core/logging/Logger.ts";
import type { ChangesetConflict, TxnProps, UnkeptChange } from "#native/VarnixNative.ts";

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

/** What happens in a pull, in this order. Local transactions are taken back, then made again on top of what others did. */
function createEvents() {
  return {
    onDownloadChangesetsBegin: new QoEvent(),
    onDownloadChangesetsEnd: new QoEvent(),
    onPullMergeBegin: new QoEvent<(step: PullStep) => void>(),
    onReverseLocalChangesBegin: new QoEvent(),
    onReverseLocalChangesEnd: new QoEvent<(txns: readonly TxnProps[]) => void>(),
    onApplyIncomingChangesBegin: new QoEvent<(changesets: readonly ChangesetProps[]) => void>(),
    onApplyIncomingChangesEnd: new QoEvent<(changesets: readonly ChangesetProps[]) => void>(),
    onRebaseBegin: new QoEvent<(txnIds: readonly Id64String[]) => void>(),
    onRebaseTxnBegin: new QoEvent<(txn: TxnProps) => void>(),
    onRebaseTxnEnd: new QoEvent<(txn: TxnProps) => void>(),
    onRebaseEnd: new QoEvent(),
    onPullMergeEnd: new QoEvent<(step: PullStep) => void>(),
  } as const;
}
type RebaseEvents = ReturnType<typeof createEvents>;
type ArgsOf<Event> = Event extends QoEvent<(...args: infer Args) => void> ? Args : never;

/** Follows the pulls of one briefcase, and decides where its changes and those of others clash. */
export class RebaseManager {
  readonly events: RebaseEvents = createEvents();
  private readonly varnix: VarnixDb;
  /** The last one added comes first. */
  private handlers: ConflictHandler[] = [];
  private state: "idle" | "merging" | "aborting" = "idle";

  constructor(varnix: VarnixDb) {
    this.varnix = varnix;
  }

  dispose(): void {
    for (const event of Object.values(this.events)) event.clear();
  }

  /** Tells the listeners here and the page. */
  raise<Name extends keyof RebaseEvents>(name: Name, ...args: ArgsOf<RebaseEvents[Name]>): void {
    const event = this.events[name] as unknown as QoEvent<(...values: unknown[]) => void>;
    event.raiseEvent(...args);
    pageConnection.notifyTxns(this.varnix, name.replace(/^on/, "notify"), ...args);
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

  /** For listeners and conflict handlers: ends the merge under way, and leaves the briefcase as it was before. */
  async abort(): Promise<void> {
    if (!this.canAbort()) throw new Error("No restore point to abort to");
    this.state = "aborting";
  }

  /** Due between the steps of a merge. */
  throwIfAborting(): void {
    if (this.state === "aborting") throw new VarnixError(ChangeSetStatus.DownloadCancelled, "The merge was aborted");
  }
}
