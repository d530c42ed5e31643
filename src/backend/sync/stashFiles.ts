import { existsSync, mkdirSync, readdirSync, statSync } from "node:fs";
import { dirname, join } from "node:path";
import { StateDb } from "#backend/sqlite/StateDb.ts";
import { StashError } from "#common/errors/StashError.ts";
import { OpenMode } from "#core/database/OpenMode.ts";
import type { BriefcaseDb } from "./BriefcaseDb.ts";

const STASHES_ROOT_DIR_NAME = ".stashes";
export const stashExtension = ".stash";

/** The folder of a briefcase's stashes. Without `ensureExists`, it may not be there. */
export function getStashRootFolder(db: BriefcaseDb, ensureExists = false): string {
  if (!db.isOpen || db.isReadonly)
    StashError.throwError("readonly", { message: "Database is not open or is readonly" });
  if (!existsSync(db.pathName)) StashError.throwError("no-file", { message: "Database file does not exist" });
  const folder = join(dirname(db.pathName), STASHES_ROOT_DIR_NAME, String(db.briefcaseId));
  if (ensureExists) mkdirSync(folder, { recursive: true });
  return folder;
}

export function listStashFiles(db: BriefcaseDb): string[] {
  const folder = getStashRootFolder(db);
  if (!existsSync(folder)) return [];
  return readdirSync(folder)
    .filter((name) => name.endsWith(stashExtension))
    .map((name) => join(folder, name))
    .filter((path) => statSync(path).isFile());
}

/**
 * Makes all stashes begin at the changeset of a briefcase at the latest. For a history that has lost later ones: what
 * these changed is merged with a stash when it comes again.
 */
export function moveStashesBack(db: BriefcaseDb): void {
  const { id, index = 0 } = db.changeset;
  for (const path of listStashFiles(db))
    openStashFile(path, OpenMode.ReadWrite, (stashDb) =>
      stashDb.write(
        "can't write stash",
        `UPDATE qo_Local SET val=json_set(val,'$.parentChangeset',json(?1))
          WHERE name='$stash_info' AND json_extract(val,'$.parentChangeset.index')>?2`,
        JSON.stringify({ id, index }),
        index,
      ),
    );
}

/** Opens the file of a stash while `callback` runs. */
export function openStashFile<T>(path: string, openMode: OpenMode, callback: (stashDb: StateDb) => T): T {
  const stashDb = new StateDb(path, "", openMode);
  try {
    return callback(stashDb);
  } finally {
    stashDb.close();
  }
}
