import { rmSync } from "node:fs";
import { BackendLoggerCategory } from "#backend/state/BackendLoggerCategory.ts";
import { runCancellable } from "#backend/state/cancellation.ts";
import type { ProgressFunction } from "#backend/state/copyFile.ts";
import { type ChangesetFileProps, ChangesetType } from "#common/element/ChangesetProps.ts";
import { Logger } from "#core/logging/Logger.ts";
import { mergeInThread, type TxnProps, type UnkeptChange } from "#native/VarnixNative.ts";
import type { BriefcaseDb } from "./BriefcaseDb.ts";
import { getHub } from "./getHub.ts";
import { keepChangesets } from "./keptChangesets.ts";
import { worthThread } from "./LargeChanges.ts";
import type { PullStep } from "./RebaseManager.ts";
import { deleteRebaseFolders, openTxnArchive } from "./rebaseFolders.ts";
import { refuseUnsavedChanges } from "./refuseUnsavedChanges.ts";
import { rejoinHistory, returnLostFiles } from "./returnChangesets.ts";
import { withTransferFolder } from "./withTransferFolder.ts";

export interface PullChangesArgs {
  /** The last changeset that is wanted; the latest unless given. */
  readonly toIndex?: number;
  /**
   * Gives up local changes of elements that others have changed too, after their locks got lost here, and codes that others have
   * used, with the elements that were to have them. Without it, the pull fails then. Where nothing of that kind comes, it gives up
   * changes of elements that others have locked since, which keep the next push from working.
   */
  readonly keepsTheirs?: boolean;
  /** Reports the download, and can cancel it. */
  readonly onProgress?: ProgressFunction;
}

/**
 * Downloads the changesets that a briefcase lacks and merges them. All of them are kept or none, and local changes stay on
 * top. The briefcase is open for writing.
 */
export async function pullAndApplyChangesets(
  briefcase: BriefcaseDb,
  { toIndex, onProgress }: PullChangesArgs = {},
): Promise<void> {
  refuseUnsavedChanges(briefcase);
  const { nativeDb, locks } = briefcase;
  const { rebaser } = briefcase.txns;
  const { createdIds } = nativeDb.changesets;
  const changesets = await withTransferFolder(briefcase, async (targetDir) => {
    const { varnixId } = briefcase;
    rebaser.raise("onDownloadChangesetsBegin");
    const files = await runCancellable(onProgress, async () => {
      const range = { first: (await findIndex(briefcase)) + 1, end: toIndex };
      await returnLostFiles(briefcase);
      return getHub().downloadChangesets({ varnixId, range, targetDir, onProgress });
    });
    if (files.length > 0) keepChangesets(briefcase.pathName, files);
    rebaser.raise("onDownloadChangesetsEnd");
    const isCopied = files.some(
      ({ id, briefcaseId }) => briefcaseId === briefcase.briefcaseId && !createdIds.includes(id),
    );
    // Locks of what was undone without the hub go back now.
    briefcase.areLocksCertain = (await locks.refresh()) && !isCopied;
    const { largeChanges } = briefcase;
    if (files.length > 0 && !(await largeChanges.run(() => mergeApart(briefcase, files))))
      await largeChanges.write(() => mergeChangesets(briefcase, files));
    return files;
  });
  const own = changesets.findLast(({ briefcaseId }) => briefcaseId === briefcase.briefcaseId);
  if (!own) {
    if (toIndex === undefined) locks.forgetCreatedChangesets();
    return;
  }
  // A changeset that was made here only comes back when its push was interrupted: complete the push now. Another one comes
  // from a copy of the file, which may still need the locks.
  const isPush = createdIds.includes(own.id);
  const isInUse = briefcase.largeChanges.isRunning || nativeDb.hasUnsavedChanges() || nativeDb.txns.hasPendingTxns;
  await locks.releaseForChangeset(own, !isPush || isInUse);
}

/**
 * Completes a push that was cut off after the hub had taken the changeset. Does nothing when there was none; others'
 * changesets are left for the next pull.
 */
export async function finishPush(briefcase: BriefcaseDb): Promise<void> {
  const { nativeDb, varnixId, briefcaseId } = briefcase;
  if (nativeDb.changesets.createdIds.length === 0) return;
  const index = (await findIndex(briefcase)) + 1;
  const [next] = await getHub().queryChangesets({ varnixId, range: { first: index, end: index } });
  if (next?.briefcaseId === briefcaseId) await pullAndApplyChangesets(briefcase, { toIndex: index });
}

/**
 * Gives up local changes of elements that others have locked since the locks got lost. Where two people have each locked what the
 * other has changed, neither could send otherwise.
 */
export async function giveUpLocked(briefcase: BriefcaseDb): Promise<void> {
  const { largeChanges, locks } = briefcase;
  if (!(await locks.refresh()) || locks.lostToOthers.size === 0) return;
  briefcase.givenUp = locks.lostToOthers;
  try {
    await largeChanges.write(() => mergeChangesets(briefcase, []));
  } finally {
    briefcase.givenUp = new Set();
  }
}

/** Returns the index of the last changeset of a briefcase. When the hub has lost it, see `rejoinHistory`. */
export async function findIndex(briefcase: BriefcaseDb): Promise<number> {
  const { varnixId, changeset } = briefcase;
  const { id, index } = changeset;
  // Files of older versions only know the id of their changeset.
  if (index === undefined) return (await getHub().queryChangeset({ varnixId, changeset: { id } })).index;
  if (index === 0) return index;
  const [known] = await getHub().queryChangesets({ varnixId, range: { first: index, end: index } });
  return known?.id === id ? index : rejoinHistory(briefcase);
}

/**
 * Merges many changes in a thread, so that the backend goes on answering. Returns false when there is more to it: new schemas,
 * clashes with local transactions, listeners that follow these, or an edit that has begun. Nothing has changed then.
 */
async function mergeApart(briefcase: BriefcaseDb, changesets: readonly ChangesetFileProps[]): Promise<boolean> {
  const { activeTxn, nativeDb, changeset, txns } = briefcase;
  // It could write back what it read just before.
  if (activeTxn) return false;
  const { rebaser } = txns;
  const { store, isTrackingGeometry } = nativeDb.txns;
  const local = store.readAll(false);
  const sizes = [...changesets.map((file) => file.uncompressedSize ?? 0), ...local.map(({ id }) => store.readSize(id))];
  if (sizes.reduce((sum, size) => sum + size, 0) < worthThread.bytes || changesets.some(hasSchemas)) return false;
  const isPlain = ({ id, type }: TxnProps) => type === "Data" && !store.isRecovered(id);
  if (local.length > 0 && (rebaser.isFollowed || !local.every(isPlain))) return false;
  const props = changesets.map(({ pathname: _, ...others }) => others);
  const step = { parentChangeSetIndex: changeset.index, parentChangesetId: changeset.id };
  rebaser.raise("onPullMergeBegin", step);
  rebaser.raise("onReverseLocalChangesBegin");
  rebaser.raise("onReverseLocalChangesEnd", local);
  rebaser.raise("onApplyIncomingChangesBegin", props);
  const report = await mergeInThread(nativeDb.connection, { changesets, local, isTrackingGeometry });
  if (!report) return false;
  briefcase.changeset = nativeDb.getCurrentChangeset();
  await txns._onThreadChange(report);
  rebaser.raise("onApplyIncomingChangesEnd", props);
  const txnIds = local.map(({ id }) => id);
  rebaser.raise("onRebaseBegin", txnIds);
  rebaser.raise("onRebaseEnd");
  tellOfMerge(briefcase, step, report.unkeptChanges ?? []);
  return true;
}

/** Tells of the end of a merge, with the local changes that it couldn't keep. */
function tellOfMerge({ txns }: BriefcaseDb, step: PullStep, unkeptChanges: readonly UnkeptChange[]): void {
  if (unkeptChanges.length > 0)
    Logger.logWarning(BackendLoggerCategory.BriefcaseManager, "Local changes couldn't be kept beside those of others", {
      unkeptChanges,
    });
  txns.rebaser.raise("onPullMergeEnd", { ...step, unkeptChanges });
}

function mergeChangesets(briefcase: BriefcaseDb, changesets: readonly ChangesetFileProps[]): void {
  const { nativeDb, changeset, txns } = briefcase;
  const { rebaser } = txns;
  const step = { parentChangeSetIndex: changeset.index, parentChangesetId: changeset.id };
  const local = nativeDb.txns.store.readAll(false);
  const hasNewSchemas = changesets.some(hasSchemas) || local.some(({ type }) => type === "Schema");
  const archive = hasNewSchemas && local.length > 0 ? openTxnArchive(briefcase) : undefined;
  let unkeptChanges: UnkeptChange[] = [];
  rebaser.raise("onPullMergeBegin", step);
  try {
    rebaser.merge(() => {
      rebaser.raise("onReverseLocalChangesBegin");
      // Open statements keep tables from being changed.
      if (hasNewSchemas) briefcase.clearCaches();
      nativeDb.changesets.beginMerge(archive);
      rebaser.raise("onReverseLocalChangesEnd", local);
      const props = changesets.map(({ pathname: _, ...others }) => others);
      rebaser.raise("onApplyIncomingChangesBegin", props);
      for (const file of changesets) {
        rebaser.throwIfAborting();
        applySingleChangeset(briefcase, file);
      }
      rebaser.raise("onApplyIncomingChangesEnd", props);
      rebaser.throwIfAborting();
      const txnIds = local.map(({ id }) => id);
      rebaser.raise("onRebaseBegin", txnIds);
      unkeptChanges = nativeDb.changesets.endMerge();
      rebaser.raise("onRebaseEnd");
    });
  } catch (error) {
    if (nativeDb.hasUnsavedChanges()) nativeDb.abandonChanges();
    throw error;
  } finally {
    briefcase.changeset = nativeDb.getCurrentChangeset();
    briefcase.clearCaches({ instanceCachesOnly: !hasNewSchemas });
    deleteRebaseFolders(briefcase);
  }
  tellOfMerge(briefcase, step, unkeptChanges);
}

function hasSchemas({ changesType }: ChangesetFileProps): boolean {
  return (changesType & ChangesetType.Schema) !== 0;
}

/** Applies a downloaded changeset to an open briefcase and deletes its file. */
export function applySingleChangeset(
  briefcase: Pick<BriefcaseDb, "clearCaches" | "nativeDb" | "changeset">,
  changeset: ChangesetFileProps,
  fastForward = false,
  noUpdateLoop = false,
): void {
  // Open statements keep tables from being changed.
  if (hasSchemas(changeset)) briefcase.clearCaches();
  briefcase.nativeDb.applyChangeset(changeset, fastForward, noUpdateLoop);
  briefcase.changeset = briefcase.nativeDb.getCurrentChangeset();
  rmSync(changeset.pathname, { force: true });
}
