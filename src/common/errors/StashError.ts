import { ErrorFamily } from "./ErrorFamily.ts";

export type StashErrorKey = "readonly" | "no-file" | "no-stashes" | "invalid-stash";

/** Failures around local changes that were set aside. */
export const StashError: ErrorFamily<StashErrorKey> = new ErrorFamily("daxel-Stash");
