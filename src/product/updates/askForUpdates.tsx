import { VarnixApp } from "#frontend/app/VarnixApp.ts";
import { NotifyMessageDetails, OutputMessagePriority } from "#frontend/services/NotificationManager.ts";
import { DaxelLumaroLocalization } from "#localization/DaxelLumaroLocalization.ts";
import { LumaroIpcApp } from "#product/ipc/LumaroIpcApp.ts";
import { reportFailure } from "#product/logging/reportFailure.ts";
import { trackInternalAnalyticsEvent } from "#product/logging/trackInternalAnalyticsEvent.ts";
import { modalDialogs } from "#ui/dialogs/DialogManager.ts";
import { Button } from "#ui/kit/input/Button.tsx";
import { StandardDialog } from "#ui/kit/overlay/StandardDialog.tsx";

const { callRoot } = LumaroIpcApp;
const translate = (key: string) => DaxelLumaroLocalization.translate(`DaxelLumaro:lumaroUpdate.${key}`);

/** Looks for updates because somebody wants to know, and says what came of it. Never rejects. */
export async function askForUpdates(updateToBlacklisted = false): Promise<void> {
  trackInternalAnalyticsEvent({ event_name: "Update check" });
  try {
    const state = await callRoot.checkForUpdates({ updateToBlacklisted });
    if (state === "update-blacklisted") offerLeftVersion();
    // What is downloaded or ready is on the screen already.
    else if (!state) show(OutputMessagePriority.Success, translate("upToDate"));
  } catch (error) {
    show(OutputMessagePriority.Error, translate("failed"), reportFailure(error));
  }
}

function show(priority: OutputMessagePriority, message: string, detail?: string): void {
  VarnixApp.notifications.outputMessage(new NotifyMessageDetails(priority, message, detail));
}

/** The only newer version is one that people went back from. */
function offerLeftVersion(): void {
  const close = () => modalDialogs.closeById(id);
  const id = modalDialogs.open(
    <StandardDialog
      opened
      width={440}
      title={translate("left.title")}
      onClose={close}
      buttonCluster={
        <>
          <Button
            onClick={() => {
              close();
              void askForUpdates(true);
            }}
          >
            {translate("left.update")}
          </Button>
          <Button styleType="high-visibility" onClick={close}>
            {translate("left.stay")}
          </Button>
        </>
      }
    >
      {translate("left.detail")}
    </StandardDialog>,
  );
}
