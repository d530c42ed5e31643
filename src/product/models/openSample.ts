import { sampleModelName } from "#common/host/sampleModelName.ts";
import { BriefcaseConnection } from "#frontend/connection/BriefcaseConnection.ts";
import type { VarnixConnection } from "#frontend/connection/VarnixConnection.ts";
import { UiFramework } from "#ui/framework/UiFramework.ts";
import { closeConnection } from "./closeConnection.ts";
import { openBriefcase } from "./openBriefcase.ts";

/** Whether a model is the building that comes with the host. Apps open others that belong to no project, either. */
export function isSample(connection: VarnixConnection | undefined): boolean {
  return connection instanceof BriefcaseConnection && connection.fileName === sampleModelName;
}

/**
 * Opens the building that comes with the host, unless it is open. One that could only be viewed is opened again: people may
 * be able to change it now. It needs neither a network nor a user.
 */
export async function openSample(): Promise<void> {
  const connection = UiFramework.getVarnixConnection();
  const isOpen = isSample(connection) && connection?.isOpen && !connection.isReadonly;
  if (!isOpen && (await closeConnection("changingVarnix"))) await openBriefcase({ fileName: sampleModelName });
}
