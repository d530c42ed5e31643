import { sampleModelName } from "#common/host/sampleModelName.ts";
import { UiFramework } from "#ui/framework/UiFramework.ts";
import { closeConnection } from "./closeConnection.ts";
import { openBriefcase } from "./openBriefcase.ts";
import { readOpenModelRecord } from "./openModelRecord.ts";

/** Opens the building that comes with the host, unless it is open. It needs neither a network nor a user. */
export async function openSample(): Promise<void> {
  const isOpen = UiFramework.getVarnixConnection()?.isOpen && readOpenModelRecord()?.fileName === sampleModelName;
  if (!isOpen && (await closeConnection("changingVarnix"))) await openBriefcase({ fileName: sampleModelName });
}
