import { type ReactNode, useEffect } from "react";
import { lumaroAppId, type UpdateProgress } from "#common/host/AppUpdates.ts";
import { getHostBridge } from "#common/host/HostBridge.ts";
import { showPendingUpdateNotification } from "#product/apps/updateNotices.ts";
import { LumaroIpcApp } from "#product/ipc/LumaroIpcApp.ts";
import { reportFailure } from "#product/logging/reportFailure.ts";
import { createPlannedUpdatesStore } from "#product/state/createPlannedUpdatesStore.ts";
import { type ToasterActions, type ToastHandle, useToaster } from "#ui/kit/overlay/Toaster.tsx";
import { forgetFailure, tellOfMissingRoom } from "./askForUpdates.tsx";
import { LiveLumaroUpdateToaster } from "./LumaroUpdateToaster.tsx";
import { announceWhatIsNew } from "./showWhatIsNew.tsx";
import { offerDowngrade } from "./UpdateReady.tsx";

const { callRoot, ipcCall, rootProcessEvents } = LumaroIpcApp;
/** How often to look how far an update is. */
const refreshMs = 500;

/** Tells people of updates, wherever they are in the host. */
export function LumaroUpdateWrapper({ children }: { readonly children: ReactNode }) {
  const toaster = useToaster();
  useEffect(() => {
    tellOfStart().catch(reportFailure);
    return followDownloads(toaster);
  }, [toaster]);
  return children;
}

/** Reports that the page shows its screens and the backend responds: this version of the host works. */
async function tellOfStart(): Promise<void> {
  await ipcCall.getSessionPlugins();
  await callRoot.notifyStarted();
  await showPendingUpdateNotification(lumaroAppId);
  const { appIsPackaged, isDevModeEnabled } = getHostBridge()._rootProcess.initOptions;
  if (appIsPackaged && isDevModeEnabled) await announceWhatIsNew("devModeExperimental");
}

/** Shows one toast for as long as something is downloaded, unless people close it. Returns a function that ends that. */
function followDownloads(toaster: ToasterActions): () => void {
  const store = createPlannedUpdatesStore<UpdateProgress | undefined>(undefined);
  let toast: ToastHandle | undefined;
  let isDismissed = false;
  let timer: ReturnType<typeof setTimeout> | undefined;

  const refresh = async (): Promise<void> => {
    clearTimeout(timer);
    const progress = await callRoot.getUpdateProgress();
    if (progress.framework.status !== "downloading" && progress.marketplace.status !== "downloading") {
      store.setSnapshot(undefined);
      isDismissed = false;
      toast?.close();
      return;
    }
    store.setSnapshot(progress);
    if (!isDismissed) toast ??= show();
    clearTimeout(timer);
    timer = setTimeout(() => refresh().catch(reportFailure), refreshMs);
  };
  const show = (): ToastHandle =>
    toaster.informational(<LiveLumaroUpdateToaster store={store} />, {
      type: "persisting",
      hasCloseButton: true,
      onRemove: () => {
        toast = undefined;
        // What is closed while it still has something to tell, people have closed.
        isDismissed = store.getSnapshot() !== undefined;
      },
    });
  const stopListening = rootProcessEvents.onUpdate((state) => {
    if (state === "update-available" || state === "update-downloaded") refresh().catch(reportFailure);
    if (state === "update-available") forgetFailure();
    if (state === "update-without-room") tellOfMissingRoom().catch(reportFailure);
  });
  const stopDowngrades = rootProcessEvents.onAppDowngrade(() => {
    offerDowngrade().catch(reportFailure);
  });
  return () => {
    stopListening();
    stopDowngrades();
    clearTimeout(timer);
    toast?.close();
  };
}
