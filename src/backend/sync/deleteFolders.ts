import { existsSync, lstatSync, readdirSync, rmdirSync, unlinkSync } from "node:fs";
import { join } from "node:path";
import { BackendLoggerCategory } from "#backend/state/BackendLoggerCategory.ts";
import { Logger } from "#core/logging/Logger.ts";

// What can't be deleted is logged, and all else is deleted. Links are deleted, not what they lead to.

export function deleteFolderIfEmpty(folder: string): boolean {
  return attempt(`Cannot delete folder: ${folder}`, () => {
    if (readdirSync(folder).length > 0) return false;
    rmdirSync(folder);
    return true;
  });
}

/** Returns whether all entries were deleted; false when there is no such folder. */
export function deleteFolderContents(folder: string): boolean {
  if (!existsSync(folder)) return false;
  const results = readdirSync(folder).map((name) => {
    const path = join(folder, name);
    return lstatSync(path).isDirectory() ? deleteFolderAndContents(path) : deleteFile(path);
  });
  return results.every(Boolean);
}

/** Returns whether the folder is gone. */
export function deleteFolderAndContents(folder: string): boolean {
  return !existsSync(folder) || (deleteFolderContents(folder) && deleteFolderIfEmpty(folder));
}

function deleteFile(path: string): boolean {
  return attempt(`Cannot delete file: ${path}`, () => {
    unlinkSync(path);
    return true;
  });
}

function attempt(failure: string, operation: () => boolean): boolean {
  try {
    return operation();
  } catch (error) {
    Logger.logError(BackendLoggerCategory.BriefcaseManager, failure, { error });
    return false;
  }
}
