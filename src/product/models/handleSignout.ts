import { LogCategory } from "#common/host/LogCategory.ts";
import { Logger } from "#core/logging/Logger.ts";
import { useProjectRuns } from "#features/provisioning/projects/projectRuns.ts";
import { getAuthorizationClient } from "#product/account/getAuthorizationClient.ts";
import { checkEventReady } from "#product/state/applicationEvents.ts";
import { DaxelService } from "./DaxelService.ts";

/** Signs people out, unless somebody refuses because of unsaved work. Returns whether they are signed out. */
export async function handleSignout(): Promise<boolean> {
  if (!(await checkEventReady("signOut")) || !(await DaxelService.clearDaxel())) {
    Logger.logTrace(LogCategory.Frontend, "Application cancelled sign out");
    return false;
  }
  await getAuthorizationClient().signOut();
  // The service goes on with them, but nobody here may ask how far they are.
  useProjectRuns.setState({ runs: [] });
  return true;
}
