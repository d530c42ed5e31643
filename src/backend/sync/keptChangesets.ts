import { constants, copyFileSync, existsSync, linkSync, mkdirSync, statSync } from "node:fs";
import { join } from "node:path";
import { BackendLoggerCategory } from "#backend/state/BackendLoggerCategory.ts";
import { Logger } from "#core/logging/Logger.ts";
import { deleteLeftovers } from "./hub/deleteLeftovers.ts";

interface ChangesetFile {
  readonly id: string;
  readonly pathname: string;
}

/** About as long as copies of a hub are of use: work goes on. */
const days = 30;

/**
 * Keeps the changesets that a briefcase has merged or pushed for some weeks, in a folder beside it: the hub may lose them.
 * The files themselves can be deleted then. A failure is only logged.
 */
export function keepChangesets(briefcasePath: string, files: readonly ChangesetFile[]): void {
  const folder = folderOf(briefcasePath);
  try {
    mkdirSync(folder, { recursive: true });
    for (const { id, pathname } of files) {
      const target = join(folder, id);
      if (existsSync(target)) continue;
      // A file of a hub on this machine would be damaged together with the one that is kept.
      if (statSync(pathname).nlink > 1) copyFileSync(pathname, target, constants.COPYFILE_FICLONE);
      else linkSync(pathname, target);
    }
    deleteLeftovers(folder, () => true, days);
  } catch (error) {
    Logger.logWarning(BackendLoggerCategory.BriefcaseManager, `Changesets can't be kept in ${folder}`, { error });
  }
}

/** Returns the path of a changeset; `undefined` when it isn't kept, or no longer. */
export function findKeptChangeset(briefcasePath: string, id: string): string | undefined {
  const path = join(folderOf(briefcasePath), id);
  return existsSync(path) ? path : undefined;
}

function folderOf(briefcasePath: string): string {
  return `${briefcasePath}.history`;
}
