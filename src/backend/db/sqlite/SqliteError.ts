import { DaxelError } from "#core/errors/DaxelError.ts";

export type SqliteErrorKey = "already-open" | "readonly";

/** Refusals of plain SQLite databases. */
export const SqliteError = {
  scope: "daxel-Sqlite",
  /** `dbName` is the name or the path of the database. */
  throwError(key: SqliteErrorKey, message: string, dbName: string): never {
    DaxelError.throwError({ daxelErrorId: { scope: SqliteError.scope, key }, message, metadata: { dbName } });
  },
  isError: (error: unknown, key?: SqliteErrorKey): boolean => DaxelError.isError(error, SqliteError.scope, key),
} as const;
