/*
 * Opens, closes, changes and synchronizes models for the page, which calls the methods by name
 * over IPC. Opening prefers a model that is already open, and the key in its answer is what later
 * calls use to find it. Undo, redo and changes of location go through the model's
 * `largeChanges.requests` and wait there for a running save, so they follow one another. Pull and
 * push first let that queue run empty and then exchange changesets. A close waits for unfinished
 * changes and can be called off by opening the same model again.
 */
import { withEditTxn } from "#backend/db/txn/withEditTxn.ts";
import { VarnixDb } from "#backend/db/VarnixDb.ts";
import { BackendLoggerCategory } from "#backend/state/BackendLoggerCategory.ts";
import { BriefcaseDb } from "#backend/sync/BriefcaseDb.ts";
import { RpcBriefcaseUtility, SyncMode } from "#backend/sync/RpcBriefcaseUtility.ts";
import { SnapshotDb } from "#backend/sync/SnapshotDb.ts";
import { getBaseHeight } from "#common/display/moveGround.ts";
import type { ChangesetIdWithIndex } from "#common/element/ChangesetProps.ts";
import type { VarnixRpcProps } from "#common/element/VarnixRpcProps.ts";
import { EcefLocation } from "#common/geo/EcefLocation.ts";
import type {
  IpcAppFunctions,
  LocationChange,
  OpenBriefcaseProps,
  OpenCheckpointProps,
  OpenedBriefcaseProps,
  OpenedModelProps,
  OpenSnapshotOptions,
  PullOptions,
  PushChangesOptions,
  TxnState,
} from "#common/ipc/IpcAppFunctions.ts";
import { getPullChangesIpcChannel, getPushChangesIpcChannel, ipcAppStrings } from "#common/ipc/ipcChannels.ts";
import type { TileTreeContentIds } from "#common/tile/TileProps.ts";
import { VarnixError } from "#common/VarnixError.ts";
import type { LoggingMetaData } from "#core/errors/LoggingMetaData.ts";
import { VarnixStatus } from "#core/errors/VarnixStatus.ts";
import { Logger } from "#core/logging/Logger.ts";
import { LogLevel } from "#core/logging/LogLevel.ts";
import { PageDownloads } from "./downloadProgress.ts";
import { IpcHandler } from "./IpcHandler.ts";
import { moveSavedGround } from "./moveSavedGround.ts";
import { findBriefcase, resolveFileName } from "./openedByPages.ts";
import { readFirstView } from "./readFirstView.ts";
import { cancelTileContentRequests } from "./tiles/tileRequests.ts";
import { waitForEdit, waitForSave } from "./waitForApps.ts";

const rootSubjectId = "0x1";

/** The library's application interface for the page. */
export class IpcAppHandler extends IpcHandler implements IpcAppFunctions {
  readonly channelName = ipcAppStrings.functionChannel;
  /** Models that close once their changes are saved, unless a page opens them again before. */
  private readonly closing = new Set<VarnixDb>();
  /**
   * Pulls and pushes are both kept by the model's key, so they need an object each: otherwise
   * cancelling one could hit the other.
   */
  private readonly pulls = new PageDownloads(getPullChangesIpcChannel);
  private readonly pushes = new PageDownloads(getPushChangesIpcChannel);

  async log(_timestamp: number, level: LogLevel, category: string, message: string, metaData?: unknown): Promise<void> {
    // A level that isn't in the map is dropped without an error. `typeof null` is "object" too,
    // hence the `??`; metadata of other types, such as a string, is left out.
    writeLog.get(level)?.(category, message, typeof metaData === "object" ? (metaData ?? undefined) : undefined);
  }

  async openSnapshot(fileName: string, { key }: OpenSnapshotOptions = {}): Promise<OpenedModelProps> {
    const path = resolveFileName(fileName);
    const db = findOpen(path, key, (open) => open instanceof SnapshotDb) ?? SnapshotDb.openFile(path, { key });
    return describeOpened(db);
  }

  async openCheckpoint({ varnixId, changeset }: OpenCheckpointProps): Promise<OpenedModelProps> {
    const tokenProps = { varnixId, changeset };
    const db = await RpcBriefcaseUtility.openBriefcase({ tokenProps, syncMode: SyncMode.FixedVersion });
    return describeOpened(db);
  }

  async openBriefcase({ fileName, key, readonly = false }: OpenBriefcaseProps): Promise<OpenedBriefcaseProps> {
    const path = resolveFileName(fileName);
    // The access has to match as well: a copy that is open for reading only isn't handed to a page
    // that wants to edit.
    const isSame = (open: VarnixDb) => open instanceof BriefcaseDb && open.isReadonly === readonly;
    const db = findOpen(path, key, isSame) ?? BriefcaseDb.open(path, { key, readonly });
    // Calls off a close that still waits in closeVarnix. This has to come before the first await
    // here, or the model could be closed while it is being described.
    this.closing.delete(db);
    // The hub may take minutes, or not answer at all. Only who wants a lock has to wait for it.
    db.locks.refresh().catch((error: unknown) => {
      // After a close, a failed refresh is of no interest to anyone.
      if (db.isOpen) Logger.logError(BackendLoggerCategory.VarnixDb, error);
    });
    const opened = await describeOpened(db);
    return { ...opened, briefcaseId: db.nativeDb.ids.briefcaseId, txnState: await this.getTxnState(db.key) };
  }

  async closeVarnix(key: string): Promise<void> {
    // Closing a model that isn't open any more is no error.
    const db = VarnixDb.tryFindByKey(key);
    if (!db) return;
    this.closing.add(db);
    if (db.isBriefcaseDb()) await db.largeChanges.finish();
    // `delete` is true only if the model is still in the set. When openBriefcase has taken it out
    // during the wait, the model stays open. When two closes wait at once, the first to go on
    // closes it and the second finds nothing to do.
    if (this.closing.delete(db)) db.close();
  }

  async toggleGraphicalEditingScope(key: string, startSession: boolean): Promise<boolean> {
    return VarnixDb.findByKey(key).nativeDb.setGeometricModelTrackingEnabled(startSession).result;
  }

  async getTxnState(key: string): Promise<TxnState> {
    const { hasPendingTxns, isUndoPossible, store } = VarnixDb.findByKey(key).nativeDb.txns;
    return { hasPendingTxns, isUndoPossible, isRedoPossible: store.readAll(true).length > 0 };
  }

  async reverseTxns(key: string, count: number): Promise<void> {
    await changeInOrder(key, ({ txns }) => expectDone(txns.reverseTxns(count), "The last changes could not be undone"));
  }

  async reinstateTxn(key: string): Promise<void> {
    await changeInOrder(key, ({ txns }) => expectDone(txns.reinstateTxn(), "The last changes could not be redone"));
  }

  async reverseAllTxn(key: string): Promise<void> {
    await changeInOrder(key, ({ txns }) => expectDone(txns.reverseAll(), "The local changes could not be undone"));
  }

  async updateLocation(key: string, { ecefLocation, projectExtents }: LocationChange): Promise<void> {
    const db = findBriefcase(key);
    const location = ecefLocation && new EcefLocation(ecefLocation);
    // Checked before the change is queued, so a bad location fails at once and takes no lock.
    // Without a location only the extents are changed.
    if (location && !location.isValid) throw new VarnixError(VarnixStatus.BadRequest, "No place on the earth");
    await changeInOrder(key, async () => {
      await waitForEdit(db);
      // The location belongs to the whole model, so the lock is on the root subject: two people
      // can't move the model at the same time.
      await db.locks.acquireLocks({ exclusive: rootSubjectId });
      await db.largeChanges.write(() =>
        withEditTxn(db, "Change location", (txn) => {
          if (location) {
            // Has to be read before the new location is set, since moveSavedGround needs the
            // height that applied until then.
            const before = getBaseHeight(db);
            db.ecefLocation = location;
            moveSavedGround(txn, db, before);
            // It says where the model was.
            db.geographicCoordinateSystem = undefined;
          }
          if (projectExtents) txn.updateProjectExtents(projectExtents);
          else txn.updateVarnixProps();
        }),
      );
    });
  }

  async pullChanges(key: string, toIndex?: number, options: PullOptions = {}): Promise<ChangesetIdWithIndex> {
    const db = findBriefcase(key);
    const { keepsTheirs } = options;
    await this.pulls.run(key, options, async (onProgress) => {
      // Runs inside the pull, so the wait for earlier changes belongs to the operation that is
      // reported and can be cancelled.
      await finishChanges(db);
      await db.pullChanges({ toIndex, keepsTheirs, onProgress });
    });
    // Read only after the pull, so it is the changeset that the model has reached.
    return db.changeset;
  }

  async pushChanges(key: string, description: string, options: PushChangesOptions = {}): Promise<ChangesetIdWithIndex> {
    const db = findBriefcase(key);
    const { reportDownloadProgress, downloadProgressInterval, enableCancellation } = options;
    // The push options have their own names for progress, which are mapped here to those that
    // PageDownloads takes.
    await this.pushes.run(
      key,
      { reportProgress: reportDownloadProgress, progressInterval: downloadProgressInterval, enableCancellation },
      async (onProgress) => {
        await finishChanges(db);
        await db.pushChanges({ description, onProgress });
      },
    );
    return db.changeset;
  }

  async cancelPullChangesRequest(key: string): Promise<void> {
    this.pulls.cancel(key);
  }

  async cancelPushChangesRequest(key: string): Promise<void> {
    this.pushes.cancel(key);
  }

  async cancelTileContentRequests(model: VarnixRpcProps, requests: readonly TileTreeContentIds[]): Promise<void> {
    cancelTileContentRequests(model, requests);
  }

  async cancelElementGraphicsRequests(key: string, requestIds: readonly string[]): Promise<void> {
    VarnixDb.findByKey(key).tiles.cancelElementGraphicsRequests(requestIds);
  }
}

/** Runs a change of a model after those that were asked for before. */
function changeInOrder(key: string, change: (db: BriefcaseDb) => Promise<void>): Promise<void> {
  const db = findBriefcase(key);
  return db.largeChanges.requests.run(async () => {
    // Waits within its turn and not before it, so that a save begun by an earlier request is over
    // too.
    await waitForSave(db);
    await change(db);
  });
}

/** What people have changed before they exchange changes is a part of these. */
function finishChanges(db: BriefcaseDb): Promise<void> {
  // The task changes nothing itself. Its turn comes after the requests made before it, so its end
  // means that they are done.
  return db.largeChanges.requests.run(() => waitForSave(db));
}

/** Nothing to undo or redo is no error. */
async function expectDone(operation: Promise<void>, message: string): Promise<void> {
  try {
    await operation;
  } catch (error) {
    // With nothing to undo, NotFound ends the call quietly. BadRequest gets the caller's message
    // in place of its own, and other errors pass unchanged.
    if (VarnixError.isError(error, VarnixStatus.NotFound)) return;
    if (VarnixError.isError(error, VarnixStatus.BadRequest)) throw new VarnixError(VarnixStatus.BadRequest, message);
    throw error;
  }
}

const writeLog = new Map<LogLevel, (category: string, message: string, metaData?: LoggingMetaData) => void>([
  [LogLevel.Error, Logger.logError],
  [LogLevel.Warning, Logger.logWarning],
  [LogLevel.Info, Logger.logInfo],
  [LogLevel.Trace, Logger.logTrace],
]);

/** A page that was reloaded goes on with the models that the one before had opened. */
function findOpen(path: string, key: string | undefined, isWanted: (db: VarnixDb) => boolean): VarnixDb | undefined {
  const db = key === undefined ? VarnixDb.findByFilename(path) : VarnixDb.tryFindByKey(key);
  // The path is compared even when the model was found by its key, so a key that belongs to
  // another file doesn't bring up the wrong model.
  return db?.isOpen && db.pathName === path && isWanted(db) ? db : undefined;
}

/** Starts what the page needs next: it will show the default view, and ask for the tiles of its models. */
async function describeOpened(db: VarnixDb): Promise<OpenedModelProps> {
  db.nativeDb.startThreads();
  const firstView = await readFirstView(db);
  return { ...db.getConnectionProps(), ...(firstView && { firstView }) };
}
