import { readdirSync, rmSync, statSync } from "node:fs";
import { join } from "node:path";
import { BackendLoggerCategory } from "#backend/state/BackendLoggerCategory.ts";
import { Logger } from "#core/logging/Logger.ts";

/**
 * Deletes what killed processes have left in a folder: files and folders that `isLeftover` names, unless something was
 * written to them in the last `days`. Another process may be at work on those. A failure is only logged.
 */
export function deleteLeftovers(folder: string, isLeftover: (name: string) => boolean, days = 1): void {
  const limit = Date.now() - days * 86_400_000;
  const isOld = (path: string): boolean => {
    const stats = statSync(path);
    return (
      stats.mtimeMs < limit && (!stats.isDirectory() || readdirSync(path).every((name) => isOld(join(path, name))))
    );
  };
  for (const name of readdirSync(folder).filter(isLeftover)) {
    const path = join(folder, name);
    try {
      if (isOld(path)) rmSync(path, { recursive: true, force: true });
    } catch (error) {
      Logger.logWarning(BackendLoggerCategory.VarnixDb, `${path} is of no use, but can't be deleted`, { error });
    }
  }
}
