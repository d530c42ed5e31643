import { LogCategory } from "#common/host/LogCategory.ts";
import { Logger } from "#core/logging/Logger.ts";
import { BriefcaseConnection } from "#frontend/connection/BriefcaseConnection.ts";
import { LumaroIpcApp } from "#product/ipc/LumaroIpcApp.ts";
import { UiFramework } from "#ui/framework/UiFramework.ts";
import { isShared } from "./openBriefcase.ts";

const { logTrace, logError } = Logger;
const category = LogCategory.Frontend;

export interface PendingChanges {
  /** Whether there are changes that others don't have. */
  readonly hasLocalChanges: boolean;
  /** Whether there are changes that can be undone. */
  readonly hasSessionChanges: boolean;
}

/** Says what of the open model would stay on this computer alone. */
export function hasPendingChanges(): PendingChanges {
  const connection = UiFramework.getVarnixConnection();
  if (!(connection instanceof BriefcaseConnection) || !isShared(connection))
    return { hasLocalChanges: false, hasSessionChanges: false };
  const { hasPendingTxns: hasLocalChanges, isUndoPossible: hasSessionChanges } = connection.txns;
  const pending = { hasLocalChanges, hasSessionChanges };
  logTrace(category, "hasPendingChanges", pending);
  return pending;
}

/** Gives back the locks of the open model, unless it has changes that need them. */
export async function maybeReleaseAllLocks(): Promise<void> {
  const connection = UiFramework.getVarnixConnection();
  if (!(connection instanceof BriefcaseConnection)) {
    logError(category, "maybeReleaseAllLocks called on non-briefcase connection");
    return;
  }
  const pending = hasPendingChanges();
  if (pending.hasLocalChanges || pending.hasSessionChanges) {
    logTrace(category, "maybeReleaseLocks skipping releasing locks, unpushed changes present", pending);
    return;
  }
  logTrace(category, "maybeReleaseLocks releasing locks");
  await LumaroIpcApp.ipcCall.releaseAllLocks(connection.key);
}
