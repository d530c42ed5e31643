import { DaxelError } from "#core/errors/DaxelError.ts";

export type CloudSqliteErrorKey = "invalid-name" | "no-version-available" | "copy-error" | "no-service" | "wrong-store";

/** Refusals of databases in containers. */
export const CloudSqliteError = {
  scope: "daxel-CloudSqlite",
  /** What stands beside the message goes to the log. */
  throwError(
    key: CloudSqliteErrorKey,
    { message, ...metadata }: { readonly message: string; readonly [x: string]: unknown },
  ): never {
    DaxelError.throwError({ daxelErrorId: { scope: CloudSqliteError.scope, key }, message, metadata });
  },
  isError: (error: unknown, key?: CloudSqliteErrorKey): boolean =>
    DaxelError.isError(error, CloudSqliteError.scope, key),
} as const;
