import { LogCategory } from "#common/host/LogCategory.ts";
import { Logger } from "#core/logging/Logger.ts";
import { LumaroIpcApp } from "#product/ipc/LumaroIpcApp.ts";
import { UiFramework } from "#ui/framework/UiFramework.ts";
import { closeConnection } from "./closeConnection.ts";

/**
 * Deletes the local copy of a model, with all changes that were never sent: ask people first. Returns whether it is gone;
 * it stays when somebody objects to closing the model.
 */
export async function deleteBriefcase(varnixId: string): Promise<boolean> {
  const { ipcCall } = LumaroIpcApp;
  const props = await ipcCall.getBriefcaseProps(varnixId);
  if (!props.isCached) {
    Logger.logWarning(LogCategory.Frontend, `no-op: tried to delete briefcase that does not exist: ${varnixId}`, props);
    return true;
  }
  const isOpen = UiFramework.getVarnixConnection()?.varnixId === varnixId;
  if (isOpen && !(await closeConnection("deletingBriefcase"))) return false;
  await ipcCall.deleteBriefcase(varnixId);
  return true;
}
