import { join } from "node:path";
import { type ProgressFunction, reportProgress } from "#backend/state/copyFile.ts";
import { VarnixError } from "#common/VarnixError.ts";
import { VarnixHubStatus } from "#core/errors/VarnixHubStatus.ts";
import type { BriefcaseDb } from "./BriefcaseDb.ts";
import { CheckpointManager } from "./CheckpointManager.ts";
import { getHub } from "./getHub.ts";
import { keepChangesets } from "./keptChangesets.ts";
import { pullAndApplyChangesets } from "./pullChanges.ts";
import { withTransferFolder } from "./withTransferFolder.ts";

export interface PushChangesArgs {
  readonly description: string;
  /** Reports the download of changesets that are merged before the push. It can cancel both until the upload begins. */
  readonly onProgress?: ProgressFunction;
}

/** How often a push is repeated because another briefcase has pushed first. */
const attempts = 20;

/**
 * Merges what others have pushed and adds the local changes to the history of the model. Their locks are free then. The
 * briefcase is open for writing.
 */
export async function pushChanges(briefcase: BriefcaseDb, { description, onProgress }: PushChangesArgs): Promise<void> {
  for (let attempt = 1; ; attempt++) {
    await pullAndApplyChangesets(briefcase, { onProgress });
    if (!briefcase.nativeDb.txns.hasPendingTxns) return;
    try {
      const isNoted = await briefcase.locks.duringPush(() => {
        // People may have cancelled while there was no answer, or nothing to download.
        reportProgress(0, onProgress)(0);
        return pushLocalChanges(briefcase, description);
      });
      // Transactions were undone during the upload: merge the changeset like those of others. With unsaved changes, the next
      // pull does that.
      if (!isNoted && !briefcase.nativeDb.hasUnsavedChanges()) await pullAndApplyChangesets(briefcase);
      break;
    } catch (error) {
      if (attempt === attempts || !VarnixError.isError(error, VarnixHubStatus.PullIsRequired)) throw error;
    }
  }
  CheckpointManager.uploadIfDue(briefcase);
}

/**
 * Returns whether the briefcase has noted that its changes are in the history. If not, it learns that from the next pull.
 */
async function pushLocalChanges(briefcase: BriefcaseDb, description: string): Promise<boolean> {
  const { nativeDb, largeChanges, locks, varnixId } = briefcase;
  const readTxns = () => nativeDb.txns.store.readAll(false);
  const pushed = await largeChanges.write(readTxns);
  // People may have undone them meanwhile.
  if (pushed.length === 0) return true;
  const changeset = await withTransferFolder(briefcase, async (folder) => {
    const created = await largeChanges.createChangeset(join(folder, "new"), description);
    locks.noteChangesetCreated(created.id);
    const file = { ...created, pushDate: "", userCreated: "" };
    const index = await getHub().pushChangeset({ varnixId, changeset: file });
    keepChangesets(briefcase.pathName, [file]);
    return { id: created.id, index };
  });
  const canNote = () => {
    const txns = readTxns();
    const isUnchanged = pushed.every(({ id, timestamp }, i) => txns[i]?.id === id && txns[i].timestamp === timestamp);
    return isUnchanged && !nativeDb.hasUnsavedChanges();
  };
  if (!canNote()) return false;
  // Release the locks first: if the process ends here, the next pull brings the changeset and completes the push.
  await locks.releaseForChangeset(changeset, largeChanges.isRunning || readTxns().length > pushed.length);
  return largeChanges.write(() => {
    if (!canNote()) return false;
    nativeDb.changesets.changesetPushed(changeset.index);
    briefcase.changeset = nativeDb.getCurrentChangeset();
    return true;
  });
}
