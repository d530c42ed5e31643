import type { VarnixRecord } from "#clients/models/hubRecords.ts";
import { LumaroIpcApp } from "#product/ipc/LumaroIpcApp.ts";
import { tellOfFailure } from "#product/logging/tellOfFailure.ts";
import { deleteBriefcase } from "#product/models/deleteBriefcase.ts";
import { refreshLocalModels } from "#product/models/refreshLocalModels.ts";
import { useDownloads } from "#product/models/useDownloads.ts";
import { varnixList } from "./lists.ts";
import { text } from "./texts.ts";

/** Takes a model off this computer. People are asked first if they would lose changes that were never sent. */
export async function removeLocalCopy({ id, name }: VarnixRecord): Promise<void> {
  if (!(await LumaroIpcApp.ipcCall.confirmBriefcaseDeletion(id, name))) return;
  const current = useDownloads.getState()[id];
  // Somebody has just opened it, or removes it already.
  if (current && current.failure === undefined) return;
  useDownloads.setState({ [id]: { isRemoval: true } });
  try {
    await deleteBriefcase(id);
  } catch (error) {
    tellOfFailure(text("removeCopy.failed", { name }), error);
  }
  await refreshLocalModels();
  useDownloads.setState({ [id]: undefined });
  // The list has some only for the changes that were in them.
  await varnixList.refresh();
}
