import { ErrorFamily } from "./ErrorFamily.ts";

export type SqliteErrorKey = "already-open" | "readonly";

const family: ErrorFamily<SqliteErrorKey> = new ErrorFamily("daxel-Sqlite");

/** Refusals of plain SQLite databases. */
export const SqliteError = {
  /** `dbName` is the name or the path of the database. */
  throwError: (key: SqliteErrorKey, message: string, dbName: string): never =>
    family.throwError(key, { message, dbName }),
  isError: (error: unknown, key?: SqliteErrorKey): boolean => family.isError(error, key),
} as const;
