import { LogCategory } from "#common/host/LogCategory.ts";
import { Logger } from "#core/logging/Logger.ts";
import { DaxelLumaroLocalization } from "#localization/DaxelLumaroLocalization.ts";
import { promptUnfinishedProjects } from "#product/home/promptUnfinishedProjects.tsx";
import { LumaroIpcApp } from "#product/ipc/LumaroIpcApp.ts";
import { reportFailure } from "#product/logging/reportFailure.ts";
import { promptPushChanges } from "#product/models/promptPushChanges.tsx";
import { checkEventReady, unansweredApps } from "#product/state/applicationEvents.ts";
import { useShutdownState } from "#product/state/useShutdownState.ts";
import { modalDialogs } from "#ui/dialogs/DialogManager.ts";
import { focusLater } from "#ui/kit/foundation/focusLater.ts";
import { Button } from "#ui/kit/input/Button.tsx";
import { StandardDialog } from "#ui/kit/overlay/StandardDialog.tsx";
import { shutdown } from "./appActivator.ts";

const dialogId = "lumaro:appDoesNotAnswer";

/**
 * Handles the root's question whether the window may close: apps with unsaved work are asked first. When an app doesn't
 * respond, and people close the window once more, they decide. Returns a function that ends that.
 */
export function answerClose(): () => void {
  let closeAnyway: (() => void) | undefined;
  let ending = Promise.resolve();
  // The browser raises it each time that people close the window.
  const onClose = () => {
    const appId = unansweredApps.get("close");
    if (appId && closeAnyway) askToCloseAnyway(appId, closeAnyway).catch(reportFailure);
  };
  addEventListener("beforeunload", onClose);
  const removers = [
    LumaroIpcApp.onRootCall.cleanupForClose(async () => {
      const { promise, resolve } = Promise.withResolvers<boolean>();
      closeAnyway = () => resolve(true);
      checkEventReady("close")
        .then((isReady) => isReady && promptUnfinishedProjects())
        .then((isReady) => isReady && promptPushChanges())
        .then(resolve, (error: unknown) => {
          // Changes stay on this computer: the window may close.
          reportFailure(error);
          resolve(true);
        });
      const mayClose = await promise;
      closeAnyway = undefined;
      modalDialogs.closeById(dialogId);
      const message = mayClose ? "Proceeding with shutdown" : "Application cancelled shutdown";
      Logger.logTrace(LogCategory.Frontend, `onCleanupForClose: ${message}`);
      return mayClose;
    }),
    LumaroIpcApp.rootProcessEvents.onShutdown(() => {
      const { promise, resolve } = Promise.withResolvers<void>();
      useShutdownState.setState({ closeNow: resolve });
      ending = Promise.race([shutdown(), promise]);
    }),
    LumaroIpcApp.onRootCall.waitForShutdown(() => ending),
    () => removeEventListener("beforeunload", onClose),
  ];
  return () => {
    for (const remove of removers) remove();
  };
}

async function askToCloseAnyway(appId: string, closeAnyway: () => void): Promise<void> {
  const appName = (await LumaroIpcApp.callRoot.getAppTitle(appId)) || appId;
  const translate = (key: string) => DaxelLumaroLocalization.translate(`DaxelLumaro:appClosing.${key}`, { appName });
  const wait = () => modalDialogs.closeById(dialogId);
  modalDialogs.open(
    <StandardDialog
      opened
      role="alertdialog"
      width={440}
      title={translate("title")}
      onClose={wait}
      buttonCluster={
        <>
          <Button onClick={closeAnyway}>{translate("close")}</Button>
          <Button styleType="high-visibility" onClick={wait} ref={focusLater}>
            {translate("wait")}
          </Button>
        </>
      }
    >
      {translate("detail")}
    </StandardDialog>,
    dialogId,
  );
}
