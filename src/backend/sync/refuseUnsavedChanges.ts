import { VarnixError } from "#common/VarnixError.ts";
import { ChangeSetStatus } from "#core/errors/ChangeSetStatus.ts";
import type { BriefcaseDb } from "./BriefcaseDb.ts";

/** A merge would refuse them too, but only after the download. */
export function refuseUnsavedChanges({ nativeDb, pathName }: BriefcaseDb): void {
  if (nativeDb.hasUnsavedChanges())
    throw new VarnixError(ChangeSetStatus.HasUncommittedChanges, `${pathName} has unsaved changes`);
}
