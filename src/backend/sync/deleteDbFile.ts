import { rmSync } from "node:fs";

/**
 * Deletes an SQLite file that isn't open, if there is one, and the log beside it: SQLite would apply the log to the next file of
 * that name.
 */
export function deleteDbFile(path: string): void {
  for (const end of ["", "-wal", "-shm"]) rmSync(path + end, { force: true });
}
