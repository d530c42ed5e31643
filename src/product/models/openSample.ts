import { sampleModelName } from "#common/host/sampleModelName.ts";
import { UiFramework } from "#ui/framework/UiFramework.ts";
import { closeConnection } from "./closeConnection.ts";
import { openBriefcase } from "./openBriefcase.ts";
import { readOpenModelRecord } from "./openModelRecord.ts";

/**
 * Opens the building that comes with the host, unless it is open. One that could only be viewed is opened anew: people may be
 * able to change it now. It needs neither a network nor a user.
 */
export async function openSample(): Promise<void> {
  const connection = UiFramework.getVarnixConnection();
  const isOpen = connection?.isOpen && !connection.isReadonly && readOpenModelRecord()?.fileName === sampleModelName;
  if (!isOpen && (await closeConnection("changingVarnix"))) await openBriefcase({ fileName: sampleModelName });
}
