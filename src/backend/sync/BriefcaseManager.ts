import { mkdirSync, renameSync, writeFileSync } from "node:fs";
import { dirname, join } from "node:path";
import { firstTiles } from "#backend/db/firstTiles.ts";
import { VarnixDb } from "#backend/db/VarnixDb.ts";
import { BackendLoggerCategory } from "#backend/state/BackendLoggerCategory.ts";
import { runCancellable } from "#backend/state/cancellation.ts";
import type { ProgressFunction } from "#backend/state/copyFile.ts";
import { hostState } from "#backend/state/hostState.ts";
import { getOnlineStatus } from "#backend/state/onlineStatus.ts";
import type { ChangesetFileProps } from "#common/element/ChangesetProps.ts";
import type { LocalBriefcaseProps } from "#common/host/FrontendToBackendMethods.ts";
import { VarnixError } from "#common/VarnixError.ts";
import { OpenMode } from "#core/database/OpenMode.ts";
import { CorvaneError } from "#core/errors/CorvaneError.ts";
import { VarnixHubStatus } from "#core/errors/VarnixHubStatus.ts";
import { VarnixStatus } from "#core/errors/VarnixStatus.ts";
import { Guid, type GuidString } from "#core/ids/Guid.ts";
import { Logger } from "#core/logging/Logger.ts";
import { timeoutResolve } from "#core/time/timeoutResolve.ts";
import { type CopyState, readCopyState, VarnixNative } from "#native/VarnixNative.ts";
import type { BriefcaseDb } from "./BriefcaseDb.ts";
import { CheckpointManager } from "./CheckpointManager.ts";
import { deleteFolderAndContents, deleteFolderContents, deleteFolderIfEmpty } from "./deleteFolders.ts";
import { getHub } from "./getHub.ts";
import { keepChangesets } from "./keptChangesets.ts";
import {
  briefcaseExtension,
  chooseFolder,
  deleteCopy,
  deleteUnusedFolder,
  findCopy,
  forgetRequest,
  listCopies,
  listModels,
  noteOwner,
  noteRequest,
  readOwner,
  removals,
  unfinishedExtension,
} from "./localCopies.ts";
import { applySingleChangeset, pullAndApplyChangesets } from "./pullChanges.ts";
import {
  cleanupRebaseFolders,
  deleteRebaseFolders,
  deleteTxnDataFolder,
  deleteTxnSchemaFolder,
  getBasePathForSemanticRebaseLocalFiles,
  getChangedInstancesDataForTxn,
  getSchemasForTxn,
} from "./rebaseFolders.ts";
import { ServerBasedLocks } from "./ServerBasedLocks.ts";
import { StashManager, type StashProps } from "./StashManager.ts";

export interface DownloadBriefcaseArgs {
  readonly varnixId: GuidString;
  /** What others see when the briefcase holds a lock. */
  readonly alias?: string;
  readonly onProgress?: ProgressFunction;
}

const { logTrace } = Logger;
const category = BackendLoggerCategory.BriefcaseManager;
/** People wait no longer to read why a download has failed. */
const maxCleanupMs = 1000;
const makeRestorePointKey = (name: string) => `restore_point/${name}`;

/** The downloads under way, by model and person. */
const downloads = new Map<string, Promise<LocalBriefcaseProps>>();

/**
 * Looks after the copies of shared models in this profile. Each person who signs in here has a copy of their own.
 */
export const BriefcaseManager = {
  /** The folder of a model's briefcases. */
  getVarnixPath(varnixId: GuidString): string {
    if (!Guid.isGuid(varnixId)) throw new VarnixError(VarnixStatus.BadArg, `"${varnixId}" is not the id of a model`);
    return join(hostState.modelDir, varnixId.toLowerCase());
  },

  /** The file that says what the changesets of a model have changed. */
  getChangeCachePathName(varnixId: GuidString): string {
    return join(BriefcaseManager.getVarnixPath(varnixId), "changes.ento");
  },

  /** The briefcase of the person who is signed in; `undefined` when there is none. */
  async getBriefcaseProps(varnixId: GuidString): Promise<LocalBriefcaseProps | undefined> {
    return findBriefcase(varnixId, await hostState.getUserId());
  },

  /** What all briefcases of the person who is signed in say of themselves. One that can't be read is left out. */
  async readBriefcaseStates(): Promise<CopyState[]> {
    const userId = await hostState.getUserId();
    return listModels(hostState.modelDir).flatMap((varnixId) => {
      const props = findBriefcase(varnixId, userId);
      try {
        return props ? readCopyState(props.fileName) : [];
      } catch (error) {
        Logger.logWarning(category, `${props?.fileName} can't be read`, {
          error: CorvaneError.getErrorMessage(error),
        });
        return [];
      }
    });
  },

  /** Returns the briefcase of the person who is signed in, or makes one at the latest changeset. */
  async downloadBriefcase(args: DownloadBriefcaseArgs): Promise<LocalBriefcaseProps> {
    const { varnixId } = args;
    const userId = await hostState.getUserId();
    let known = findBriefcase(varnixId, userId);
    const removal = known && removals.get(known.fileName);
    if (removal) {
      await runCancellable(args.onProgress, () => removal.catch(() => {}));
      known = findBriefcase(varnixId, userId);
    }
    if (known && (await checkOwner(known, userId))) return known;
    const key = `${varnixId} ${userId}`;
    let download = downloads.get(key);
    if (!download) {
      download = createBriefcase(args, userId).finally(() => downloads.delete(key));
      downloads.set(key, download);
    }
    return download;
  },

  /**
   * Deletes the briefcase that the person who is signed in has of a model, with all changes that were never pushed, and gives
   * its locks back. Nobody can open it meanwhile.
   */
  async deleteBriefcase(varnixId: GuidString): Promise<void> {
    const briefcase = await BriefcaseManager.getBriefcaseProps(varnixId);
    if (!briefcase) return;
    const { fileName } = briefcase;
    const removal = removals.get(fileName) ?? removeBriefcase(briefcase).finally(() => removals.delete(fileName));
    removals.set(fileName, removal);
    await removal;
  },

  deleteFolderIfEmpty,
  deleteFolderContents,
  deleteFolderAndContents,

  // Pulls. Most callers want `BriefcaseDb.pullChanges`.

  pullAndApplyChangesets,
  applySingleChangeset,

  // The files of local transactions while a pull makes them again

  getBasePathForSemanticRebaseLocalFiles,
  getSchemasForTxn,
  getChangedInstancesDataForTxn,
  deleteTxnSchemaFolder,
  deleteTxnDataFolder,
  deleteRebaseFolders,
  cleanupRebaseFolders,

  // Restore points: stashes that a briefcase knows by a name. Each can be returned to once.

  /** Replaces an earlier one of that name. */
  async createRestorePoint(db: BriefcaseDb, name: string): Promise<StashProps> {
    logTrace(category, `Creating restore point ${name}`);
    const key = makeRestorePointKey(name);
    const earlier = db.nativeDb.queryLocalValue(key);
    const stash = await StashManager.stash({ db, description: key });
    db.nativeDb.saveLocalValue(key, stash.id);
    if (earlier !== undefined) StashManager.dropStash({ db, stash: earlier });
    logTrace(category, `Created restore point ${name}`, stash);
    return stash;
  },

  dropRestorePoint(db: BriefcaseDb, name: string): void {
    logTrace(category, `Dropping restore point ${name}`);
    const key = makeRestorePointKey(name);
    const stash = db.nativeDb.queryLocalValue(key);
    if (stash === undefined) return;
    StashManager.dropStash({ db, stash });
    db.nativeDb.deleteLocalValue(key);
    logTrace(category, `Dropped restore point ${name}`);
  },

  containsRestorePoint(db: BriefcaseDb, name: string): boolean {
    logTrace(category, `Checking if restore point ${name} exists`);
    const key = makeRestorePointKey(name);
    const stash = db.nativeDb.queryLocalValue(key);
    if (stash === undefined) return false;
    if (StashManager.hasStash({ db, stash })) return true;
    logTrace(category, `Restore point ${name} does not exist. Deleting ${key}`);
    db.nativeDb.deleteLocalValue(key);
    return false;
  },

  /** Restores the local changes of that time, on top of all changesets that were pulled since. */
  async restorePoint(db: BriefcaseDb, name: string): Promise<void> {
    logTrace(category, `Restoring to restore point ${name}`);
    const stash = db.nativeDb.queryLocalValue(makeRestorePointKey(name));
    if (stash === undefined) throw new Error(`Restore point not found: ${name}`);
    await StashManager.restore({ db, stash });
    logTrace(category, `Restored to restore point ${name}`);
    BriefcaseManager.dropRestorePoint(db, name);
  },
} as const;

function findBriefcase(varnixId: GuidString, userId: string | undefined): LocalBriefcaseProps | undefined {
  const copy = findCopy(BriefcaseManager.getVarnixPath(varnixId), userId);
  return copy && { varnixId, fileName: copy.fileName, briefcaseId: copy.briefcaseId };
}

async function removeBriefcase(briefcase: LocalBriefcaseProps): Promise<void> {
  VarnixDb.findByFilename(briefcase.fileName)?.close();
  firstTiles.forget(briefcase.fileName);
  try {
    await getHub().releaseBriefcaseId(briefcase);
  } catch (error) {
    // The hub has no record of a deleted model.
    if (!VarnixError.isError(error, VarnixStatus.NotFound)) throw error;
  }
  const folder = dirname(briefcase.fileName);
  deleteCopy(folder, briefcase.briefcaseId);
  deleteUnusedFolder(folder);
}

/** Asks the hub whose briefcase this is, if that isn't noted here. Returns false for one of somebody else. */
async function checkOwner(briefcase: LocalBriefcaseProps, userId: string | undefined): Promise<boolean> {
  const folder = dirname(briefcase.fileName);
  const { briefcaseId } = briefcase;
  if (userId === undefined || readOwner(folder, briefcaseId) !== undefined || !getOnlineStatus()) return true;
  try {
    await getHub().queryAllLocks(briefcase);
    noteOwner(folder, briefcaseId, userId);
  } catch (error) {
    return !VarnixError.isError(error, VarnixHubStatus.ForeignBriefcase);
  }
  return true;
}

async function createBriefcase(
  { varnixId, alias, onProgress }: DownloadBriefcaseArgs,
  userId: string | undefined,
): Promise<LocalBriefcaseProps> {
  const hub = getHub();
  const { daxelId, usesLocks } = await runCancellable(onProgress, () => hub.getVarnix({ varnixId }));
  const modelFolder = BriefcaseManager.getVarnixPath(varnixId);
  const discard = async (briefcaseId: number, folder: string) => {
    try {
      await hub.releaseBriefcaseId({ varnixId, briefcaseId });
      deleteCopy(folder, briefcaseId);
    } catch (error) {
      // The hub can't be reached, or the briefcase is somebody else's: a later download does it.
      logTrace(category, CorvaneError.getErrorMessage(error));
    }
  };
  // A process may have ended during a download.
  for (const copy of listCopies(modelFolder, unfinishedExtension)) await discard(copy.briefcaseId, modelFolder);
  const folder = chooseFolder(modelFolder, userId);
  mkdirSync(folder, { recursive: true });
  for (const copy of listCopies(folder, unfinishedExtension)) await discard(copy.briefcaseId, folder);

  const requestId = noteRequest(folder, userId);
  const briefcaseId = await hub.acquireNewBriefcaseId({ varnixId, alias, requestId });
  const localFile = join(folder, briefcaseId + unfinishedExtension);
  const fileName = join(folder, briefcaseId + briefcaseExtension);
  try {
    noteOwner(folder, briefcaseId, userId);
    writeFileSync(localFile, "");
    forgetRequest(folder, userId);
    await runCancellable(onProgress, async () => {
      const checkpoint = await CheckpointManager.toCheckpointProps({ varnixId, daxelId });
      const onChangesets = (changesets: readonly ChangesetFileProps[]) => keepChangesets(fileName, changesets);
      await CheckpointManager.downloadCheckpoint({ checkpoint, localFile, onProgress, onChangesets });
    });
    becomeBriefcase(localFile, briefcaseId, usesLocks);
    renameSync(localFile, fileName);
    firstTiles.prepareLater(fileName);
  } catch (error) {
    await timeoutResolve(discard(briefcaseId, folder), maxCleanupMs, undefined);
    throw error;
  }
  return { varnixId, fileName, briefcaseId };
}

function becomeBriefcase(fileName: string, briefcaseId: number, usesLocks: boolean): void {
  const db = new VarnixNative.QvfDb();
  try {
    db.openVarnix(fileName, OpenMode.ReadWrite);
    db.resetBriefcaseId(briefcaseId);
    db.saveLocalValue(ServerBasedLocks.localValue, usesLocks ? "elements" : "schema");
  } finally {
    db.closeFile();
  }
}
