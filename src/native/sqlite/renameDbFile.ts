import { renameSync, rmSync } from "node:fs";

/**
 * Gives a closed SQLite file the name that it keeps. Deletes the log of an earlier file of that name, which a killed process has
 * left: SQLite would write it into this one.
 */
export function renameDbFile(from: string, to: string): void {
  for (const end of ["-wal", "-shm", "-journal"]) rmSync(to + end, { force: true });
  renameSync(from, to);
}
