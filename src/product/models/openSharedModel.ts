import type { VarnixRecord } from "#clients/models/hubRecords.ts";
import { LumaroIpcApp } from "#product/ipc/LumaroIpcApp.ts";
import { closeConnection } from "./closeConnection.ts";
import { openBriefcase } from "./openBriefcase.ts";
import { runOpening } from "./useOpening.ts";

export function openSharedModel({ id, name }: VarnixRecord): Promise<void> {
  return runOpening(name, async () => {
    const props = await LumaroIpcApp.ipcCall.downloadBriefcase(id, { enableCancellation: true });
    if (await closeConnection("changingVarnix")) await openBriefcase(props);
  });
}
