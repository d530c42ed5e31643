/*
 * Carries out what the page asks for its local copies of shared models, from download to edits and
 * locks. A request names its copy by the model's id, by a file name that is resolved first, or by
 * the key of an open briefcase, which findBriefcase turns into the database. Edits and the release
 * of all locks go through the briefcase's `largeChanges.requests`, which runs them in the order
 * they were asked for. An edit then gets its locks, writes, and gives back what it gained if it
 * fails.
 */
import { mkdtemp, rm } from "node:fs/promises";
import { tmpdir } from "node:os";
import { join } from "node:path";
import type { LocksToAcquire } from "#backend/db/access/LockControl.ts";
import { withEditTxn } from "#backend/db/txn/withEditTxn.ts";
import { saveSamplePicture } from "#backend/sample/saveSamplePicture.ts";
import { runCancellable } from "#backend/state/cancellation.ts";
import { hostState } from "#backend/state/hostState.ts";
import type { BriefcaseDb } from "#backend/sync/BriefcaseDb.ts";
import { BriefcaseManager } from "#backend/sync/BriefcaseManager.ts";
import { getHub } from "#backend/sync/getHub.ts";
import type { ChangeActivity } from "#backend/sync/LargeChanges.ts";
import { upgradeBriefcaseSchemas } from "#backend/sync/upgradeBriefcaseSchemas.ts";
import type { LockState } from "#common/element/LockState.ts";
import type { SchemaState } from "#common/element/SchemaState.ts";
import type {
  ElementChange,
  FrontendToBackendMethods,
  LocalBriefcaseProps,
} from "#common/host/FrontendToBackendMethods.ts";
import type { LocalChangeGroup, LocalCopyProps } from "#common/host/LocalChanges.ts";
import { LogCategory } from "#common/host/LogCategory.ts";
import type { SharedSettingsMethods } from "#common/host/SharedSettingsMethods.ts";
import { sampleModelName } from "#common/host/sampleModelName.ts";
import type { DownloadOptions, OpenBriefcaseProps } from "#common/ipc/IpcAppFunctions.ts";
import { getDownloadBriefcaseIpcChannel } from "#common/ipc/ipcChannels.ts";
import { VarnixError } from "#common/VarnixError.ts";
import { DbOpcode } from "#core/database/DbOpcode.ts";
import { VarnixHubStatus } from "#core/errors/VarnixHubStatus.ts";
import { Guid, type GuidString } from "#core/ids/Guid.ts";
import type { Id64String } from "#core/ids/Id64.ts";
import { Logger } from "#core/logging/Logger.ts";
import { createFirstVersion } from "#native/VarnixNative.ts";
import { PageDownloads } from "./downloadProgress.ts";
import { findBriefcase, resolveFileName } from "./openedByPages.ts";
import { waitForEdit } from "./waitForApps.ts";

/**
 * The class has to implement whatever isn't listed here, so a method added to
 * FrontendToBackendMethods is a compile error until the class has it or this list names it.
 */
type BriefcaseMethods = Omit<
  FrontendToBackendMethods,
  | keyof SharedSettingsMethods
  | "activateAppBackend"
  | "confirmBriefcaseDeletion"
  | "deactivateAppBackend"
  | "getFrontendInitData"
  | "getIsDaxelSelectionDisabled"
  | "getSessionPlugins"
  | "setFormatSet"
  | "getFileSizeFromUrl"
  | "findCoordinateSystem"
  | "getCoordinateReferenceSystems"
>;

const changeKinds = {
  [DbOpcode.Insert]: "added",
  [DbOpcode.Update]: "changed",
  [DbOpcode.Delete]: "deleted",
} as const;

/** Looks after the local copies of shared models for the page. */
export class BriefcaseHandler implements BriefcaseMethods {
  /**
   * Download and cancel share this one object and the varnixId as key, which is how a cancel finds
   * its download.
   */
  private readonly downloads = new PageDownloads(getDownloadBriefcaseIpcChannel);

  async getBriefcaseProps(
    varnixId: GuidString,
  ): Promise<(LocalBriefcaseProps & { readonly isCached: true }) | { readonly isCached: false }> {
    const props = await BriefcaseManager.getBriefcaseProps(varnixId);
    return props ? { ...props, isCached: true } : { isCached: false };
  }

  async getLocalCopies(): Promise<LocalCopyProps[]> {
    const states = await BriefcaseManager.readBriefcaseStates();
    return states.map(({ varnixId, daxelId, name, changeset, changedElementCount }) => ({
      varnixId,
      daxelId,
      name,
      changesetIndex: changeset.index ?? 0,
      changedElementCount,
    }));
  }

  async getLocalChanges(key: string): Promise<LocalChangeGroup[]> {
    const groups = await findBriefcase(key).largeChanges.listPending();
    return groups.map(({ opcode, ...group }) => ({ ...group, kind: changeKinds[opcode] }));
  }

  downloadBriefcase(varnixId: GuidString, options: DownloadOptions = {}): Promise<LocalBriefcaseProps> {
    return this.downloads.run(varnixId, options, (onProgress) =>
      BriefcaseManager.downloadBriefcase({ varnixId, onProgress }),
    );
  }

  async cancelDownloadBriefcase(varnixId: GuidString): Promise<void> {
    this.downloads.cancel(varnixId);
  }

  deleteBriefcase(varnixId: GuidString): Promise<void> {
    return BriefcaseManager.deleteBriefcase(varnixId);
  }

  async upgradeSchemas({ fileName }: OpenBriefcaseProps): Promise<SchemaState> {
    return upgradeBriefcaseSchemas(resolveFileName(fileName));
  }

  async copySampleToDaxel(daxelId: GuidString, varnixName: string): Promise<GuidString> {
    // Each call gets a folder with a random end to its name, so two copies made at once don't
    // write the same sample.qvf.
    const folder = await mkdtemp(join(tmpdir(), "sample-"));
    try {
      const version0 = join(folder, "sample.qvf");
      // With what people have changed in it, also while it is open.
      const source = resolveFileName(sampleModelName);
      createFirstVersion(version0, { source, varnixId: Guid.createValue(), daxelId: Guid.empty });
      saveSamplePicture(version0);
      // The await matters: if the bare promise were returned, the finally block would delete the
      // folder while version0 may still be needed for the upload.
      return await getHub().createVarnix({ daxelId, varnixName, version0 });
    } finally {
      await rm(folder, { recursive: true, force: true });
    }
  }

  async setBriefcase(key: string): Promise<void> {
    hostState.activeBriefcaseKey = findBriefcase(key).key;
  }

  async updateElements(key: string, changes: readonly ElementChange[]): Promise<void> {
    const db = findBriefcase(key);
    const { largeChanges } = db;
    await largeChanges.requests.run(() =>
      // Each is checked and written.
      largeChanges.follow(2 * changes.length, (activity) => updateElements(db, changes, activity)),
    );
  }

  async cancelChange(key: string): Promise<void> {
    // This doesn't go through `requests.run`, where it would wait behind the very change it is to
    // stop.
    findBriefcase(key).largeChanges.cancel();
  }

  releaseAllLocks(key: string): Promise<void> {
    const { largeChanges, locks } = findBriefcase(key);
    return largeChanges.requests.run(() => locks.abandonAllLocks());
  }

  revokeLocks(key: string, briefcaseId: number): Promise<void> {
    const db = findBriefcase(key);
    // The open briefcase revokes locks under its own id through its own lock control; for another
    // briefcase of the same model the hub is asked directly.
    if (briefcaseId === db.briefcaseId) return db.locks.revokeFromCopies();
    return getHub().revokeLocks({ varnixId: db.varnixId, briefcaseId });
  }
}

/**
 * Gets locks for people. The hub also wants a pull first when it has lost something, as when an older copy of it is put back.
 * There is nothing newer then that people could get.
 */
async function acquireLocks(db: BriefcaseDb, wanted: LocksToAcquire): Promise<void> {
  try {
    await db.locks.acquireLocks(wanted);
  } catch (error) {
    // With the copy at index 7 and the hub at 7 or lower, there is nothing newer, so the pull
    // happens unasked and the locks are tried once more. With the hub at 9 the error goes on to
    // the caller, as the pull would bring in other people's changes. The hub is asked for its
    // latest changeset only after PullIsRequired, and an error of the second try isn't caught
    // here.
    if (!VarnixError.isError(error, VarnixHubStatus.PullIsRequired) || (await hasNewer(db))) throw error;
    await db.pullChanges();
    await db.locks.acquireLocks(wanted);
  }
}

async function hasNewer(db: BriefcaseDb): Promise<boolean> {
  return (await getHub().getLatestChangeset(db)).index > (db.changeset.index ?? 0);
}

async function writeElements(
  db: BriefcaseDb,
  changes: readonly ElementChange[],
  activity: ChangeActivity,
): Promise<void> {
  const { largeChanges } = db;
  const description = "Change properties";
  // A true result means that the changes are written already; otherwise they are written below,
  // all in one transaction.
  if (await largeChanges.updateElements(changes, description, activity)) return;
  await largeChanges.write(() =>
    withEditTxn(db, description, (txn) => {
      for (const change of changes) txn.updateElement(change);
    }),
  );
}

async function updateElements(
  db: BriefcaseDb,
  changes: readonly ElementChange[],
  activity: ChangeActivity,
): Promise<void> {
  const { locks } = db;
  // The same map goes to acquireLocks in each round and to abandonLocks at the end, which tells
  // from it what to put back.
  const before = new Map<Id64String, LockState>();
  let hasLocks = false;
  try {
    await waitForEdit(db);
    // Another round is only for locks that were lost between getting them and writing. If a push
    // gave back the lock of one of two elements meanwhile, the write fails, `every` is false, and
    // both are asked for again. If both are still held, the error has another cause and ends the
    // loop. An empty list ends it too, since `every` is true for it.
    while (true) {
      await acquireLocks(db, { exclusive: changes.map(({ id }) => id), before });
      hasLocks = true;
      // One may have begun while the hub was asked.
      await waitForEdit(db);
      try {
        await writeElements(db, changes, activity);
        return;
      } catch (error) {
        // When people send changes, all locks go back in the end, also those that have just come.
        if (!db.isOpen || changes.every(({ id }) => locks.holdsExclusiveLock(id))) throw error;
      }
    }
  } catch (error) {
    // Others needn't wait for what has come to nothing. The hub may have given the locks while people cancelled the change.
    if (hasLocks || activity.token.isCanceled)
      await runCancellable(undefined, () => locks.abandonLocks(before)).catch((cause: unknown) => {
        // Only logged, so that the caller gets the error that stopped the edit and not this one.
        Logger.logWarning(LogCategory.Backend, `Locks are kept until the next push: ${cause}`);
      });
    throw error;
  }
}
