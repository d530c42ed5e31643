import { mkdirSync, readdirSync, renameSync, writeFileSync } from "node:fs";
import { basename, dirname, join } from "node:path";
import { firstTiles } from "#backend/db/firstTiles.ts";
import { VarnixDb } from "#backend/db/VarnixDb.ts";
import { deleteDbFile } from "#backend/sqlite/deleteDbFile.ts";
import { BackendLoggerCategory } from "#backend/state/BackendLoggerCategory.ts";
import type { ProgressFunction } from "#backend/state/copyFile.ts";
import { hostState } from "#backend/state/hostState.ts";
import type { ChangesetFileProps } from "#common/element/ChangesetProps.ts";
import type { LocalBriefcaseProps } from "#common/host/FrontendToBackendMethods.ts";
import { VarnixError } from "#common/VarnixError.ts";
import { OpenMode } from "#core/database/OpenMode.ts";
import { CorvaneError } from "#core/errors/CorvaneError.ts";
import { VarnixStatus } from "#core/errors/VarnixStatus.ts";
import { Guid, type GuidString } from "#core/ids/Guid.ts";
import { Logger } from "#core/logging/Logger.ts";
import { type CopyState, readCopyState, VarnixNative } from "#native/VarnixNative.ts";
import type { BriefcaseDb } from "./BriefcaseDb.ts";
import { CheckpointManager } from "./CheckpointManager.ts";
import { deleteFolderAndContents, deleteFolderContents, deleteFolderIfEmpty } from "./deleteFolders.ts";
import { getHub } from "./getHub.ts";
import { forgetChangesets, keepChangesets } from "./keptChangesets.ts";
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
const extension = ".qvf";
/** Of a briefcase that isn't complete yet. */
const unfinishedExtension = ".new";
const makeRestorePointKey = (name: string) => `restore_point/${name}`;

/** The downloads under way, by model. */
const downloads = new Map<GuidString, Promise<LocalBriefcaseProps>>();

/** Looks after the copies of shared models in this profile: one of each model, in a folder of its own. */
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

  /** `undefined` when this profile has no briefcase of the model. */
  getBriefcaseProps(varnixId: GuidString): LocalBriefcaseProps | undefined {
    const folder = BriefcaseManager.getVarnixPath(varnixId);
    const name = list(folder).find((entry) => entry.endsWith(extension));
    return name === undefined
      ? undefined
      : { varnixId, fileName: join(folder, name), briefcaseId: Number(basename(name, extension)) };
  },

  /** What all briefcases of this profile say of themselves. One that can't be read is left out. */
  readBriefcaseStates(): CopyState[] {
    return list(hostState.modelDir)
      .filter((name) => Guid.isGuid(name))
      .flatMap((varnixId) => {
        const props = BriefcaseManager.getBriefcaseProps(varnixId);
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

  /** Returns the briefcase that is there, or makes one at the latest changeset. */
  downloadBriefcase(args: DownloadBriefcaseArgs): Promise<LocalBriefcaseProps> {
    const known = BriefcaseManager.getBriefcaseProps(args.varnixId);
    if (known) return Promise.resolve(known);
    let download = downloads.get(args.varnixId);
    if (!download) {
      download = createBriefcase(args).finally(() => downloads.delete(args.varnixId));
      downloads.set(args.varnixId, download);
    }
    return download;
  },

  /** Deletes the briefcase of a model with all changes that were never pushed, and gives its locks back. */
  async deleteBriefcase(varnixId: GuidString): Promise<void> {
    const briefcase = BriefcaseManager.getBriefcaseProps(varnixId);
    if (!briefcase) return;
    VarnixDb.findByFilename(briefcase.fileName)?.close();
    firstTiles.forget(briefcase.fileName);
    try {
      await getHub().releaseBriefcaseId(briefcase);
    } catch (error) {
      // The hub has no record of a deleted model.
      if (!VarnixError.isError(error, VarnixStatus.NotFound)) throw error;
    }
    deleteFolderAndContents(dirname(briefcase.fileName));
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

function list(folder: string): string[] {
  try {
    return readdirSync(folder);
  } catch {
    return []; // There is no briefcase of this model.
  }
}

async function createBriefcase({ varnixId, alias, onProgress }: DownloadBriefcaseArgs): Promise<LocalBriefcaseProps> {
  const hub = getHub();
  const { daxelId, usesLocks } = await hub.getVarnix({ varnixId });
  const folder = BriefcaseManager.getVarnixPath(varnixId);
  mkdirSync(folder, { recursive: true });
  const discard = async (briefcaseId: number) => {
    await hub.releaseBriefcaseId({ varnixId, briefcaseId });
    deleteDbFile(join(folder, briefcaseId + unfinishedExtension));
    forgetChangesets(join(folder, briefcaseId + extension));
  };
  // A process may have ended during a download.
  for (const name of list(folder)) if (name.endsWith(unfinishedExtension)) await discard(Number.parseInt(name, 10));

  const briefcaseId = await hub.acquireNewBriefcaseId({ varnixId, alias });
  const localFile = join(folder, briefcaseId + unfinishedExtension);
  const fileName = join(folder, briefcaseId + extension);
  try {
    writeFileSync(localFile, "");
    const checkpoint = await CheckpointManager.toCheckpointProps({ varnixId, daxelId });
    const onChangesets = (changesets: readonly ChangesetFileProps[]) => keepChangesets(fileName, changesets);
    await CheckpointManager.downloadCheckpoint({ checkpoint, localFile, onProgress, onChangesets });
    becomeBriefcase(localFile, briefcaseId, usesLocks);
    renameSync(localFile, fileName);
    firstTiles.prepareLater(fileName);
  } catch (error) {
    // Where the hub can't be reached, the next download does it.
    await discard(briefcaseId).catch((reason: unknown) => logTrace(category, CorvaneError.getErrorMessage(reason)));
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
