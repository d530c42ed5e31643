import { getHostBridge } from "#common/host/HostBridge.ts";
import { VarnixApp } from "#frontend/app/VarnixApp.ts";
import { NotifyMessageDetails, OutputMessagePriority } from "#frontend/services/NotificationManager.ts";
import { getCloudClients } from "#product/account/cloudClients.ts";
import { LumaroIpcApp } from "#product/ipc/LumaroIpcApp.ts";
import { tellOfFailure } from "#product/logging/tellOfFailure.ts";
import { DaxelService } from "#product/models/DaxelService.ts";
import { useAuthorizationState } from "#product/state/useAuthorizationState.ts";
import { UiFramework } from "#ui/framework/UiFramework.ts";
import { showHome } from "./showHome.ts";
import { text } from "./texts.ts";

/** The browser forgets it with the window: a page that is reloaded stays where people have gone since. */
const openedKey = "lumaro:openedDaxel";
let wanted: string | undefined;

/** Opens the project that the host is started with, or once more while it runs. People may have to sign in first. */
export function followWantedDaxel(): void {
  const { daxelId } = getHostBridge()._rootProcess.initOptions;
  if (daxelId && sessionStorage.getItem(openedKey) !== daxelId) wanted = daxelId;
  LumaroIpcApp.rootProcessEvents.onDaxelRequested((requested) => {
    wanted = requested;
    if (useAuthorizationState.getState().accessToken) void openWantedDaxel();
  });
}

/** Does nothing when no project is wanted, or it was opened before. */
export async function openWantedDaxel(): Promise<void> {
  const daxelId = wanted;
  const api = getCloudClients()?.api;
  if (!daxelId || !api) return;
  wanted = undefined;
  try {
    const daxel = await api.fetchDaxel(daxelId);
    sessionStorage.setItem(openedKey, daxelId);
    if (!daxel)
      VarnixApp.notifications.outputMessage(
        new NotifyMessageDetails(OutputMessagePriority.Warning, text("noSuchProject")),
      );
    else if (await DaxelService.setDaxel(daxel)) {
      // The settings may lie over it.
      UiFramework.frontstages.closeModalFrontstage();
      showHome();
    }
  } catch (error) {
    tellOfFailure(text("projectNotOpened"), error);
  }
}
