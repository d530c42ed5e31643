import { DbResult } from "#core/database/DbResult.ts";
import { CorvaneError } from "#core/errors/CorvaneError.ts";

/** The result code behind an error that SQLite raised or that has one already; `QO_SQLITE_ERROR` for any other error. */
export function dbResultOf(error: unknown): DbResult {
  if (error instanceof CorvaneError) return error.errorNumber as DbResult;
  const code = error instanceof Error && "errcode" in error ? error.errcode : undefined;
  // A duplicate primary key or rowid is a duplicate value like any other.
  if (code === 1555 || code === 2579) return DbResult.QO_SQLITE_CONSTRAINT_UNIQUE;
  return typeof code === "number" ? (code as DbResult) : DbResult.QO_SQLITE_ERROR;
}

/** An error of SQLite with its result code as `errorNumber`. */
export function toDbError(error: unknown): CorvaneError {
  if (error instanceof CorvaneError) return error;
  return new CorvaneError(dbResultOf(error), error instanceof Error ? error.message : String(error));
}

/** Runs an operation on a database; what SQLite raises comes out as `toDbError` has it. */
export function withDbErrors<T>(operation: () => T): T {
  try {
    return operation();
  } catch (error) {
    throw toDbError(error);
  }
}
