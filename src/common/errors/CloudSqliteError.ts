/*
 * Ties one error scope to a closed set of keys, so the compiler rejects any other.
 */
import { ErrorFamily } from "./ErrorFamily.ts";

type CloudSqliteErrorKey =
  "invalid-name" | "no-version-available" | "copy-error" | "no-service" | "wrong-store" | "write-lock-not-held";

/** Refusals of databases in containers. */
export const CloudSqliteError: ErrorFamily<CloudSqliteErrorKey> = new ErrorFamily("daxel-CloudSqlite");
