/*
 * Sorts failed statements by result code into a few keys, so that callers can tell a duplicate or
 * a value in use from other failures.
 */
import { VarnixError } from "#common/VarnixError.ts";
import { DbResult } from "#core/database/DbResult.ts";

/**
 * Codes that are not listed here get the key "SqlLogicError".
 */
const keys = new Map<DbResult, DbErrorKey>([
  [DbResult.QO_SQLITE_CONSTRAINT_FOREIGNKEY, "ValueIsInUse"],
  [DbResult.QO_SQLITE_CONSTRAINT_UNIQUE, "DuplicateValue"],
  [DbResult.QO_SQLITE_CONSTRAINT_PRIMARYKEY, "DuplicateValue"],
]);

export type DbErrorKey = "ValueIsInUse" | "DuplicateValue" | "SqlLogicError";

/** A statement that failed while it was running. */
export class DbError extends VarnixError {
  readonly key: DbErrorKey;

  constructor(result: DbResult, lastError: string) {
    super(result, `SQL error: ${lastError}`);
    this.key = keys.get(result) ?? "SqlLogicError";
  }
}
