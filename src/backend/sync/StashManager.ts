import { existsSync, renameSync, rmSync } from "node:fs";
import { basename, join } from "node:path";
import { LockOrigin } from "#backend/db/access/LockControl.ts";
import { StateDb } from "#backend/sqlite/StateDb.ts";
import { BackendLoggerCategory } from "#backend/state/BackendLoggerCategory.ts";
import type { ChangesetIdWithIndex } from "#common/element/ChangesetProps.ts";
import { LockState } from "#common/element/LockState.ts";
import { StashError } from "#common/errors/StashError.ts";
import { VarnixError } from "#common/VarnixError.ts";
import { OpenMode } from "#core/database/OpenMode.ts";
import { VarnixStatus } from "#core/errors/VarnixStatus.ts";
import { Guid, type GuidString } from "#core/ids/Guid.ts";
import type { Id64Array, Id64String } from "#core/ids/Id64.ts";
import { Logger } from "#core/logging/Logger.ts";
import { copyTxnsToStash, hasNewTxns, idToInteger, TxnArchive, withStashFile } from "#native/VarnixNative.ts";
import type { BriefcaseDb } from "./BriefcaseDb.ts";
import { getHub } from "./getHub.ts";
import { findIndex, finishPush } from "./pullChanges.ts";
import { refuseUnsavedChanges } from "./refuseUnsavedChanges.ts";
import { getStashRootFolder, listStashFiles, openStashFile, stashExtension } from "./stashFiles.ts";
import { withTransferFolder } from "./withTransferFolder.ts";

/** The extension of the folder that says what the transactions of a stash have done. */
const archiveExtension = ".txns";

export interface StashProps {
  readonly id: GuidString;
  readonly description: string;
  /** ISO time. */
  readonly timestamp: string;
  readonly varnixId: GuidString;
  readonly briefcaseId: number;
  /** The changeset that the changes were made on. */
  readonly parentChangeset: ChangesetIdWithIndex;
}

export interface StashArgs {
  readonly db: BriefcaseDb;
  /** The stash itself, or its id. */
  readonly stash: GuidString | StashProps;
}

const tables = `
CREATE TABLE IF NOT EXISTS qo_Local(name TEXT PRIMARY KEY, val) WITHOUT ROWID;
CREATE TABLE IF NOT EXISTS locks(Id INTEGER PRIMARY KEY, State INT NOT NULL, origin INT NOT NULL)`;

/** Saves the local changes of a briefcase in stash files, and restores them. */
export const StashManager = {
  getStashRootFolder,

  getStashFilePath({ db, stash }: StashArgs): string {
    const folder = StashManager.getStashRootFolder(db);
    if (!existsSync(folder)) StashError.throwError("no-stashes", { message: "No stashes exist for this briefcase" });
    const path = join(folder, basename(getStashId(stash)) + stashExtension);
    if (!existsSync(path)) throw invalidStash();
    return path;
  },

  /** Opens the file of a stash while `callback` runs. */
  withStash<T>(args: StashArgs, callback: (stashDb: StateDb) => T): T {
    return openStashFile(StashManager.getStashFilePath(args), OpenMode.Readonly, callback);
  },

  getStash(args: StashArgs): StashProps {
    return StashManager.withStash(args, readProps);
  },

  /** Whether the file of a stash is there, readable or not. */
  hasStash({ db, stash }: StashArgs): boolean {
    return existsSync(join(StashManager.getStashRootFolder(db), getStashId(stash) + stashExtension));
  },

  /** `undefined` when there is no such stash, or it can't be read. */
  tryGetStash(args: StashArgs): StashProps | undefined {
    try {
      return StashManager.getStash(args);
    } catch {
      return undefined;
    }
  },

  /** The newest first. */
  getStashes(db: BriefcaseDb): StashProps[] {
    return listStashFiles(db)
      .map((path) => StashManager.tryGetStash({ db, stash: basename(path, stashExtension) }))
      .filter((stash) => stash !== undefined)
      .sort((a, b) => Date.parse(b.timestamp) - Date.parse(a.timestamp));
  },

  /** The elements that the changes in a stash need a lock on, of one state and origin. */
  queryLocks(args: StashArgs, state: LockState, origin: LockOrigin): Id64Array {
    return StashManager.withStash(args, (stashDb) => {
      const sql = "SELECT JSON_GROUP_ARRAY(FORMAT('0x%x', Id)) FROM [locks] WHERE State = ? AND origin = ?";
      return JSON.parse(String(stashDb.readRow(sql, state, origin)?.[0] ?? "[]"));
    });
  },

  /** Elements that were made in the stash and have been pushed since need a lock as long as other changes are left in it. */
  async acquireLocks(args: StashArgs, hasChanges = true): Promise<void> {
    const { locks, nativeDb } = args.db;
    for (const state of [LockState.Shared, LockState.Exclusive]) {
      const ids = StashManager.queryLocks(args, state, LockOrigin.Acquired);
      await locks.reacquireLocks(new Map(ids.map((id) => [id, state])));
    }
    const isThere = (id: Id64String) =>
      nativeDb.connection.readRow("SELECT 1 FROM fundo_Element WHERE Id=?", idToInteger(id)) !== undefined;
    const pushed = new Map<Id64String, LockState>();
    for (const id of StashManager.queryLocks(args, LockState.Shared, LockOrigin.NewElement)) {
      if (!isThere(id)) locks._elementWasCreated(id);
      // It has been pushed since, so others can change it too.
      else if (!locks.holdsExclusiveLock(id)) pushed.set(id, LockState.Exclusive);
    }
    if (hasChanges) await locks.reacquireLocks(pushed);
  },

  /** Returns whether the file was deleted. */
  dropStash(args: StashArgs): boolean {
    try {
      const path = StashManager.getStashFilePath(args);
      rmSync(path);
      rmSync(archiveOf(path).folder, { recursive: true, force: true });
      return true;
    } catch (error) {
      Logger.logError(BackendLoggerCategory.Stash, `Error dropping stash: ${error}`);
      return false;
    }
  },

  /** Copies the local changes, which stay as they are. */
  async stash({ db, description }: { readonly db: BriefcaseDb; readonly description: string }): Promise<StashProps> {
    const folder = StashManager.getStashRootFolder(db, true);
    refuseUnsavedChanges(db);
    const { varnixId, briefcaseId, changeset } = db;
    const id = Guid.createValue();
    const timestamp = new Date().toISOString();
    const stash: StashProps = { id, description, timestamp, varnixId, briefcaseId, parentChangeset: changeset };
    // Under its name there is never half a stash.
    const unfinished = join(folder, `${id}.new`);
    const finished = join(folder, id + stashExtension);
    try {
      const stashDb = new StateDb(unfinished, tables);
      try {
        stashDb.transact(() => writeProps(stashDb, stash, db));
      } finally {
        stashDb.close();
      }
      copyTxnsToStash(db.nativeDb.connection, unfinished);
      db.clearCaches();
      db.nativeDb.changesets.archiveLocalTxns(archiveOf(finished));
      renameSync(unfinished, finished);
    } catch (error) {
      rmSync(unfinished, { force: true });
      rmSync(archiveOf(finished).folder, { recursive: true, force: true });
      throw error;
    }
    return stash;
  },

  /**
   * Replaces the local changes by those of a stash, on top of all that was pulled since. When that fails, for want of a lock
   * too, the briefcase stays as it is.
   */
  restore(args: StashArgs): Promise<void> {
    return args.db.transfers.run(() => restore(args));
  },
} as const;

async function restore(args: StashArgs): Promise<void> {
  const { db } = args;
  refuseUnsavedChanges(db);
  await findIndex(db);
  if (db.nativeDb.txns.store.hasRecovered)
    throw new VarnixError(
      VarnixStatus.BadRequest,
      "The hub lacks changes that it had before, and only the local ones have them: push these before you replace them",
    );
  await finishPush(db);
  const { parentChangeset } = StashManager.getStash(args);
  await withTransferFolder(db, async (targetDir) => {
    const { varnixId, changeset } = db;
    const [first, end] = [(parentChangeset.index ?? 0) + 1, changeset.index ?? 0];
    const changesets =
      first > end ? [] : await getHub().downloadChangesets({ varnixId, range: { first, end }, targetDir });
    const { nativeDb, txns } = db;
    const merger = nativeDb.changesets;
    db.clearCaches();
    const path = StashManager.getStashFilePath(args);
    const files = changesets.map(({ pathname }) => pathname);
    // What was pushed since is no longer a part of the stash.
    const hasChanges = withStashFile(nativeDb.connection, path, () => hasNewTxns(nativeDb.connection, files));
    await StashManager.acquireLocks(args, hasChanges);
    withStashFile(nativeDb.connection, path, () =>
      txns.rebaser.merge(() => {
        // Go back to the changeset that the stash was made on, so that all later ones are merged with it.
        merger.beginMerge();
        for (const file of changesets.toReversed()) merger.reverseChangeset(file);
        merger.replaceLocalTxns(archiveOf(path));
        for (const file of changesets) nativeDb.applyChangeset(file);
        merger.endMerge();
      }),
    );
    db.clearCaches();
    // All of them need the locks: these go with the first one.
    const [firstTxn] = nativeDb.txns.store.readAll(false);
    if (firstTxn) db.locks._txnWasSaved(firstTxn.id);
  });
}

function getStashId(stash: GuidString | StashProps): GuidString {
  return typeof stash === "string" ? stash : stash.id;
}

function archiveOf(stashPath: string): TxnArchive {
  return new TxnArchive(stashPath.slice(0, -stashExtension.length) + archiveExtension);
}

function invalidStash(): Error {
  return StashError.create("invalid-stash", { message: "Invalid stash" });
}

function readProps(stashDb: StateDb): StashProps {
  const row = stashDb.readRow("SELECT [val] FROM [qo_Local] WHERE [name]='$stash_info'");
  if (!row) throw invalidStash();
  return JSON.parse(String(row[0]));
}

function writeProps(stashDb: StateDb, stash: StashProps, { locks }: BriefcaseDb): void {
  const failure = "can't write stash";
  stashDb.write(failure, "INSERT INTO qo_Local(name,val) VALUES('$stash_info',?)", JSON.stringify(stash));
  for (const { id, state, origin } of locks.queryLocks()) {
    const kept = origin === LockOrigin.NewElement ? LockState.Shared : state;
    stashDb.write(failure, "INSERT INTO locks(Id,State,origin) VALUES(?,?,?)", idToInteger(id), kept, origin);
  }
}
