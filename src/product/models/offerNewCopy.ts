import type { VarnixRecord } from "#clients/models/hubRecords.ts";
import { DbResult } from "#core/database/DbResult.ts";
import { CorvaneError } from "#core/errors/CorvaneError.ts";
import { LumaroIpcApp } from "#product/ipc/LumaroIpcApp.ts";
import { reportFailure } from "#product/logging/reportFailure.ts";
import { deleteBriefcase } from "./deleteBriefcase.ts";

/**
 * Asks people whether the local copy of a model may go that is too damaged to be opened. `error` says why it can't be.
 * Returns whether the copy is gone, so that the model can be downloaded again.
 */
export async function offerNewCopy({ id, name }: VarnixRecord, error: unknown): Promise<boolean> {
  const { QO_SQLITE_CORRUPT, QO_SQLITE_NOTADB } = DbResult;
  if (![QO_SQLITE_CORRUPT, QO_SQLITE_NOTADB].some((result) => CorvaneError.isError(error, result))) return false;
  try {
    // It may be the hub's own file that is damaged.
    if (!(await LumaroIpcApp.ipcCall.getBriefcaseProps(id)).isCached) return false;
    return (await LumaroIpcApp.ipcCall.confirmBriefcaseDeletion(id, name)) && (await deleteBriefcase(id));
  } catch (failure) {
    reportFailure(failure);
    return false;
  }
}
