import { sampleModelName } from "#common/host/sampleModelName.ts";
import { closeConnection } from "./closeConnection.ts";
import { openBriefcase } from "./openBriefcase.ts";

/** Opens the building that comes with the host. It needs neither a network nor a user. */
export async function openSample(): Promise<void> {
  if (await closeConnection("changingVarnix")) await openBriefcase({ fileName: sampleModelName });
}
