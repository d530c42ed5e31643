import { ErrorFamily } from "./ErrorFamily.ts";

export type ServerBasedLocksErrorKey = "lock-database-problem" | "has-unsaved-changes";

/** Failures around the locks that a briefcase has from the hub. */
export const ServerBasedLocksError: ErrorFamily<ServerBasedLocksErrorKey> = new ErrorFamily("daxel-ServerBasedLocks");
