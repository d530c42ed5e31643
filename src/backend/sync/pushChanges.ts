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

/** How often a push is tried again, without people noticing, because another briefcase has pushed first. */
const attempts = 20;

/**
 * Merges what others have pushed and adds the local changes to the history of the model. Their locks are free then. The
 * briefcase is open for writing.
 */
export async function pushChanges(briefcase: BriefcaseDb, { description, onProgress }: PushChangesArgs): Promise<void> {
  const { locks, nativeDb } = briefcase;
  const { store } = nativeDb.txns;
  let isPushed = false;
  for (let attempt = 1; !isPushed; attempt++) {
    await pullAndApplyChangesets(briefcase, { onProgress });
    if (!nativeDb.txns.hasPendingTxns) return;
    try {
      const isNoted = await locks.duringPush(async () => {
        // People may have cancelled while there was no answer, or nothing to download.
        reportProgress(0, onProgress)(0);
        while (store.hasAny && store.hasRecovered) if (!(await pushTxns(briefcase))) return false;
        isPushed = true;
        return pushTxns(briefcase, description);
      });
      // Transactions were undone during the upload: merge the changeset like those of others. With unsaved changes, the next
      // pull does that.
      if (!isNoted && !nativeDb.hasUnsavedChanges()) await pullAndApplyChangesets(briefcase);
    } catch (error) {
      if (attempt === attempts || !VarnixError.isError(error, VarnixHubStatus.PullIsRequired)) throw error;
      isPushed = false;
    }
  }
  CheckpointManager.uploadIfDue(briefcase);
}

/**
 * Pushes all local transactions. Without a description, it is only the first one, which the hub had before: others may have
 * locked since what it changes, and it comes before what they do.
 *
 * Returns whether the briefcase has noted that its changes are in the history. If not, it learns that from the next pull.
 */
async function pushTxns(briefcase: BriefcaseDb, description?: string): Promise<boolean> {
  const { nativeDb, largeChanges, locks, varnixId } = briefcase;
  const isNew = description !== undefined;
  const readTxns = () => nativeDb.txns.store.readAll(false);
  const pushed = (await largeChanges.write(readTxns)).slice(0, isNew ? undefined : 1);
  // People may have undone them meanwhile.
  if (pushed.length === 0) return true;
  const changeset = await withTransferFolder(briefcase, async (folder) => {
    const text = description ?? pushed[0].description;
    const created = await largeChanges.createChangeset(join(folder, "new"), text, isNew ? undefined : 1);
    locks.noteChangesetCreated(created.id, isNew);
    const file = { ...created, pushDate: "", userCreated: "" };
    const hub = getHub();
    const arg = { varnixId, changeset: file };
    const index = await (isNew ? hub.pushChangeset(arg) : hub.returnChangeset(arg));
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
