import { BackendLoggerCategory } from "#backend/state/BackendLoggerCategory.ts";
import { runCancellable } from "#backend/state/cancellation.ts";
import { ProgressStatus } from "#backend/state/copyFile.ts";
import { pageConnection } from "#backend/state/pageConnection.ts";
import { Turns } from "#backend/state/Turns.ts";
import { visitInSteps } from "#backend/state/visitInSteps.ts";
import type { ElementProps } from "#common/element/ElementProps.ts";
import { VarnixError } from "#common/VarnixError.ts";
import { ChangeSetStatus } from "#core/errors/ChangeSetStatus.ts";
import { VarnixStatus } from "#core/errors/VarnixStatus.ts";
import { Logger } from "#core/logging/Logger.ts";
import { timeoutResolve } from "#core/time/timeoutResolve.ts";
import {
  CancelToken,
  changeInThread,
  createChangesetInThread,
  listPendingInThread,
  type NewChangesetProps,
  type PendingElementGroup,
  startChangeThread,
  type ThreadChange,
  type TxnProps,
} from "#native/VarnixNative.ts";
import type { BriefcaseDb } from "./BriefcaseDb.ts";

/** From this many elements or bytes on, a change would keep the process from answering for longer than people notice. */
export const worthThread = { elements: 5000, bytes: 2 ** 20 };
/** In milliseconds: when people are told how far a change is, and how often from then on. */
const firstReport = 1000;
const reportInterval = 250;
/** In milliseconds: how long a hub that doesn't answer keeps people from leaving a model. */
const patience = 2000;

/** The models in which people follow a change. */
const busy = new Set<LargeChanges>();

/** Waits for what people have changed in all models, before these close. */
export async function finishLargeChanges(): Promise<void> {
  await Promise.all(Array.from(busy, (changes) => changes.finish()));
}

/** A large change that people can follow and cancel. */
export class ChangeActivity implements Disposable {
  readonly token = new CancelToken();
  /** Shared with the thread: how much is done. */
  readonly done = new Float64Array(new SharedArrayBuffer(8));
  private readonly stop: () => void;

  /** @param total what `done` is in the end */
  constructor(total: number, { key }: BriefcaseDb) {
    const tell = (...progress: { readonly loaded: number; readonly total: number }[]) =>
      pageConnection.notifyTxns({ key }, "notifyChangeProgress", ...progress);
    let isShown = false;
    const report = () => {
      isShown = true;
      tell({ loaded: Math.min(this.done[0], total), total });
      timer = setTimeout(report, reportInterval);
    };
    let timer = setTimeout(report, firstReport);
    this.stop = () => {
      clearTimeout(timer);
      if (isShown) tell();
    };
  }

  [Symbol.dispose](): void {
    this.stop();
  }

  /** Notes that another step is done. Throws when people have cancelled the change. */
  readonly step = (): void => {
    this.throwIfCancelled();
    this.done[0]++;
  };

  throwIfCancelled(): void {
    if (this.token.isCanceled) throw new VarnixError(ChangeSetStatus.DownloadCancelled, "The change was cancelled");
  }
}

/**
 * Makes the large changes of a briefcase in a thread, one after the other. The process answers others meanwhile, who see the
 * model as it was before.
 */
export class LargeChanges {
  private readonly briefcase: BriefcaseDb;
  private running: Promise<unknown> | undefined;
  /** `foreignChanges` of the file before the thread began. */
  private knownChanges = 0n;
  private readonly activities = new Set<ChangeActivity>();
  /**
   * What pages ask for: each change begins when those before it are over. Getting locks is a part of it, so nothing that holds
   * locks may wait here.
   */
  readonly requests = new Turns();

  constructor(briefcase: BriefcaseDb) {
    this.briefcase = briefcase;
  }

  /** Whether a write would have to wait for a thread, and the whole process with it. */
  get isRunning(): boolean {
    return this.running !== undefined;
  }

  /**
   * Call this before a write that belongs to no started transaction. Waits for the thread, and throws when that has changed the
   * file: what was read just before must not be written back over it.
   */
  refuseOldValues(): void {
    const { briefcase } = this;
    const { connection } = briefcase.nativeDb;
    if (!this.running || connection.isInTransaction) return;
    connection.startWriting();
    const { foreignChanges } = connection;
    if (foreignChanges === this.knownChanges) return;
    this.knownChanges = foreignChanges;
    briefcase.abandonChanges();
    throw new VarnixError(VarnixStatus.BadRequest, "The model has just changed: read again what is to be written");
  }

  /** Runs an operation that writes in this process, once no thread changes the file: otherwise, the whole process would wait. */
  async write<T>(operation: () => T): Promise<Awaited<T>> {
    while (this.running) await this.running;
    return await operation();
  }

  /** Runs an operation that writes in a thread, after those that have begun before. */
  run<T>(operation: () => Promise<T>): Promise<T> {
    return this.write(async () => {
      const { promise, resolve } = Promise.withResolvers<void>();
      const { connection } = this.briefcase.nativeDb;
      this.knownChanges = connection.foreignChanges;
      connection.isWrittenElsewhere = true;
      this.running = promise;
      try {
        return await operation();
      } finally {
        connection.isWrittenElsewhere = false;
        this.running = undefined;
        resolve();
      }
    });
  }

  /** Cancels the change that people see the progress of. The model stays as it was before. */
  cancel(): void {
    const [first] = this.activities;
    first?.token.cancel();
  }

  /** Waits for what people have changed, before the model closes: that would cancel it. */
  async finish(): Promise<void> {
    await timeoutResolve(
      this.requests.run(async () => {}),
      patience,
      undefined,
    );
    while (this.activities.size > 0 && this.running) await this.running;
  }

  /** Runs an operation that people can follow and cancel, also while the hub doesn't answer. */
  async follow<T>(total: number, operation: (activity: ChangeActivity) => Promise<T>): Promise<T> {
    if (total >= worthThread.elements) startChangeThread();
    using activity = new ChangeActivity(total, this.briefcase);
    this.activities.add(activity);
    busy.add(this);
    const getStatus = () => (activity.token.isCanceled ? ProgressStatus.Abort : ProgressStatus.Continue);
    try {
      return await runCancellable(getStatus, () => operation(activity));
    } finally {
      this.activities.delete(activity);
      if (this.activities.size === 0) busy.delete(this);
    }
  }

  /**
   * Changes elements in one transaction, in two steps each. Returns false, with nothing changed, when they are few, or when a
   * thread can't do it: other elements follow them, or listeners and classes have a say in it.
   */
  async updateElements(
    changes: readonly Partial<ElementProps>[],
    description: string,
    activity: ChangeActivity,
  ): Promise<boolean> {
    if (changes.length < worthThread.elements) return false;
    return this.run(async () => {
      const { activeTxn, nativeDb, txns } = this.briefcase;
      const hasListeners = txns.onCommit.numberOfListeners > 0;
      if (activeTxn || nativeDb.hasUnsavedChanges() || txns.isIndirectChanges || hasListeners) return false;
      const updates = nativeDb.createElementUpdates();
      let isPlain = true;
      await visitInSteps(changes, (change) => {
        activity.step();
        isPlain &&= updates.add(change);
      });
      return isPlain && this.changeInThread({ updates: updates.toList(), description }, activity);
    });
  }

  /**
   * Whether a thread should undo or redo transactions. It can't when there are schemas in them. An edit that has begun could
   * write back what it read just before.
   */
  isWorthThread(replayed: readonly TxnProps[]): boolean {
    const { activeTxn, nativeDb } = this.briefcase;
    return (
      !activeTxn &&
      !nativeDb.hasUnsavedChanges() &&
      replayed.every(({ type }) => type === "Data") &&
      this.sumSizes(replayed) >= worthThread.bytes
    );
  }

  private sumSizes(txns: readonly TxnProps[]): number {
    const { store } = this.briefcase.nativeDb.txns;
    return txns.reduce((sum, { id }) => sum + store.readSize(id), 0);
  }

  /** Writes local transactions into a changeset file: the first `count`, all unless given. */
  async createChangeset(changesetPath: string, description: string, count?: number): Promise<NewChangesetProps> {
    const { changesets, connection } = this.briefcase.nativeDb;
    if (!this.hasManyPending) return changesets.createChangeset(changesetPath, description, count);
    return this.run(() => createChangesetInThread(connection, { changesetPath, description, count }));
  }

  /** The elements that local transactions have changed. */
  async listPending(): Promise<PendingElementGroup[]> {
    const { connection, txns } = this.briefcase.nativeDb;
    return this.hasManyPending ? listPendingInThread(connection) : txns.listPendingElements();
  }

  private get hasManyPending(): boolean {
    return this.sumSizes(this.briefcase.nativeDb.txns.store.readAll(false)) >= worthThread.bytes;
  }

  /** Undoes or redoes transactions, in this order. */
  async replay(replayed: readonly TxnProps[], isUndo: boolean): Promise<void> {
    const { txns } = this.briefcase;
    txns._onBeforeUndoRedo(isUndo);
    await this.follow(this.sumSizes(replayed), (activity) => this.changeInThread({ txns: replayed, isUndo }, activity));
    txns._onAfterUndoRedo(isUndo);
  }

  /** Returns false, with nothing changed, when a thread can't do it. */
  private async changeInThread(work: ThreadChange["work"], activity: ChangeActivity): Promise<boolean> {
    const { connection, txns } = this.briefcase.nativeDb;
    const { isTrackingGeometry } = txns;
    const change = { work, done: activity.done, isTrackingGeometry };
    const report = await changeInThread(connection, change, activity.token).catch((error: unknown) => {
      activity.throwIfCancelled();
      throw error;
    });
    if (!report) return false;
    try {
      await this.briefcase.txns._onThreadChange(report);
    } catch (error) {
      // The change is saved, whatever listeners make of it.
      Logger.logException(BackendLoggerCategory.VarnixDb, error);
    }
    return true;
  }
}
