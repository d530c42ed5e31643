import { existsSync, mkdirSync, readdirSync, renameSync, rmSync, statSync } from "node:fs";
import { basename, dirname, join } from "node:path";
import { LockOrigin } from "#backend/db/access/LockControl.ts";
import { BackendLoggerCategory } from "#backend/db/BackendLoggerCategory.ts";
import type { BriefcaseDb } from "#backend/db/BriefcaseDb.ts";
import type { ChangesetIdWithIndex } from "#common/element/ChangesetProps.ts";
import { LockState } from "#common/element/LockState.ts";
import { StashError } from "#common/errors/StashError.ts";
import { OpenMode } from "#core/database/OpenMode.ts";
import { Guid, type GuidString } from "#core/ids/Guid.ts";
import type { Id64Array } from "#core/ids/Id64.ts";
import { Logger } from "#core/logging/Logger.ts";
import { copyTxnsToStash, idToInteger, type TxnProps, withStashFile } from "#native/VarnixNative.ts";
import { getHub } from "./getHub.ts";
import { refuseUnsavedChanges } from "./refuseUnsavedChanges.ts";
import { StateDb } from "./StateDb.ts";
import { withTransferFolder } from "./withTransferFolder.ts";

const STASHES_ROOT_DIR_NAME = ".stashes";
const extension = ".stash";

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
  /** The folder of a briefcase's stashes. Without `ensureExists`, it may not be there. */
  getStashRootFolder(db: BriefcaseDb, ensureExists = false): string {
    if (!db.isOpen || db.isReadonly)
      StashError.throwError("readonly", { message: "Database is not open or is readonly" });
    if (!existsSync(db.pathName)) StashError.throwError("no-file", { message: "Database file does not exist" });
    const folder = join(dirname(db.pathName), STASHES_ROOT_DIR_NAME, String(db.briefcaseId));
    if (ensureExists) mkdirSync(folder, { recursive: true });
    return folder;
  },

  getStashFilePath({ db, stash }: StashArgs): string {
    const folder = StashManager.getStashRootFolder(db);
    if (!existsSync(folder)) StashError.throwError("no-stashes", { message: "No stashes exist for this briefcase" });
    const path = join(folder, basename(getStashId(stash)) + extension);
    if (!existsSync(path)) throw invalidStash();
    return path;
  },

  /** Has the file of a stash open while `callback` runs. */
  withStash<T>(args: StashArgs, callback: (stashDb: StateDb) => T): T {
    return openStashFile(StashManager.getStashFilePath(args), OpenMode.Readonly, callback);
  },

  getStash(args: StashArgs): StashProps {
    return StashManager.withStash(args, readProps);
  },

  /** Whether the file of a stash is there, readable or not. */
  hasStash({ db, stash }: StashArgs): boolean {
    return existsSync(join(StashManager.getStashRootFolder(db), getStashId(stash) + extension));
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
      .map((path) => StashManager.tryGetStash({ db, stash: basename(path, extension) }))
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

  async acquireLocks(args: StashArgs): Promise<void> {
    const { locks } = args.db;
    for (const state of [LockState.Shared, LockState.Exclusive]) {
      const ids = StashManager.queryLocks(args, state, LockOrigin.Acquired);
      await locks.reacquireLocks(new Map(ids.map((id) => [id, state])));
    }
    // New elements are stored with the state Shared, because they may have been pushed since.
    for (const id of StashManager.queryLocks(args, LockState.Shared, LockOrigin.NewElement))
      locks._elementWasCreated(id);
  },

  /** Returns whether the file was deleted. */
  dropStash(args: StashArgs): boolean {
    try {
      rmSync(StashManager.getStashFilePath(args));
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
    try {
      const stashDb = new StateDb(unfinished, tables);
      try {
        stashDb.transact(() => writeProps(stashDb, stash, db));
      } finally {
        stashDb.close();
      }
      copyTxnsToStash(db.nativeDb.connection, unfinished);
      renameSync(unfinished, join(folder, id + extension));
    } catch (error) {
      rmSync(unfinished, { force: true });
      throw error;
    }
    return stash;
  },

  /**
   * Replaces the local changes by those of a stash, on top of all that was pulled since. When that fails, for want of a lock
   * too, the briefcase stays as it is.
   */
  async restore(args: StashArgs): Promise<void> {
    const { db } = args;
    refuseUnsavedChanges(db);
    const { parentChangeset } = StashManager.getStash(args);
    await StashManager.acquireLocks(args);
    await withTransferFolder(db, async (targetDir) => {
      const { varnixId, changeset } = db;
      const [first, end] = [(parentChangeset.index ?? 0) + 1, changeset.index ?? 0];
      const changesets =
        first > end ? [] : await getHub().downloadChangesets({ varnixId, range: { first, end }, targetDir });
      const { nativeDb, txns } = db;
      const merger = nativeDb.changesets;
      db.clearCaches();
      withStashFile(nativeDb.connection, StashManager.getStashFilePath(args), () =>
        txns.rebaser.merge(() => {
          // Go back to the changeset that the stash was made on, so that all later ones are merged with it.
          merger.beginMerge();
          for (const file of changesets.toReversed()) merger.reverseChangeset(file);
          merger.replaceLocalTxns();
          for (const file of changesets) nativeDb.applyChangeset(file);
          merger.endMerge();
        }),
      );
      db.clearCaches();
    });
  },

  /** Deletes transactions from all stashes of a briefcase. Call it after they were pushed. */
  forgetTxns(db: BriefcaseDb, txns: readonly TxnProps[]): void {
    for (const path of listStashFiles(db))
      openStashFile(path, OpenMode.ReadWrite, (stashDb) =>
        stashDb.transact(() => {
          for (const { id, timestamp } of txns) {
            const sql = "DELETE FROM qvf_Txn WHERE Id=? AND strftime('%Y-%m-%dT%H:%M:%fZ',Time)=?";
            stashDb.write("can't delete transaction from stash", sql, idToInteger(id), timestamp);
          }
        }),
      );
  },
} as const;

function getStashId(stash: GuidString | StashProps): GuidString {
  return typeof stash === "string" ? stash : stash.id;
}

function invalidStash(): Error {
  return StashError.create("invalid-stash", { message: "Invalid stash" });
}

function openStashFile<T>(path: string, openMode: OpenMode, callback: (stashDb: StateDb) => T): T {
  const stashDb = new StateDb(path, "", openMode);
  try {
    return callback(stashDb);
  } finally {
    stashDb.close();
  }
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

function listStashFiles(db: BriefcaseDb): string[] {
  const folder = StashManager.getStashRootFolder(db);
  if (!existsSync(folder)) return [];
  return readdirSync(folder)
    .filter((name) => name.endsWith(extension))
    .map((name) => join(folder, name))
    .filter((path) => statSync(path).isFile());
}
