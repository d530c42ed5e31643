import { VarnixError } from "#common/VarnixError.ts";
import { DbResult } from "#core/database/DbResult.ts";
import { StateDb } from "./StateDb.ts";

/**
 * Opens records without which a program can go on. If the file is damaged, `takeAway` is called, and a new one made. Damage
 * far back in a file would show only later: all of it is read first.
 */
export function openReplaceableDb(path: string, tables: string, takeAway: (error: unknown) => void): StateDb {
  let db: StateDb | undefined;
  try {
    db = new StateDb(path, tables);
    const problem = db.readRow("PRAGMA quick_check(1)")?.[0];
    if (problem === "ok") return db;
    throw new VarnixError(DbResult.QO_SQLITE_CORRUPT, String(problem));
  } catch (error) {
    db?.close();
    const isDamaged = [DbResult.QO_SQLITE_NOTADB, DbResult.QO_SQLITE_CORRUPT].some((result) =>
      VarnixError.isError(error, result),
    );
    if (!isDamaged) throw error;
    takeAway(error);
    return new StateDb(path, tables);
  }
}
