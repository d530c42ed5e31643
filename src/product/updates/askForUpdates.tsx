import { VarnixApp } from "#frontend/app/VarnixApp.ts";
import { NotifyMessageDetails, OutputMessagePriority } from "#frontend/services/NotificationManager.ts";
import { DaxelLumaroLocalization } from "#localization/DaxelLumaroLocalization.ts";
import { LumaroIpcApp } from "#product/ipc/LumaroIpcApp.ts";
import { reportFailure } from "#product/logging/reportFailure.ts";
import { trackInternalAnalyticsEvent } from "#product/logging/trackInternalAnalyticsEvent.ts";
import { MessageManager } from "#ui/bars/messages/MessageManager.ts";
import { modalDialogs } from "#ui/dialogs/DialogManager.ts";
import { Button } from "#ui/kit/input/Button.tsx";
import { StandardDialog } from "#ui/kit/overlay/StandardDialog.tsx";
import { offerReadyUpdates } from "./UpdateReady.tsx";

const { callRoot } = LumaroIpcApp;
const translate = (key: string) => DaxelLumaroLocalization.translate(`DaxelLumaro:lumaroUpdate.${key}`);

/** Says why the last attempt has failed, until the next one begins. */
let failure: ReturnType<typeof MessageManager.displayMessage>;

/** Looks for updates because somebody wants to know, and says what came of it. Never rejects. */
export async function askForUpdates(updateToBlacklisted = false): Promise<void> {
  trackInternalAnalyticsEvent({ event_name: "Update check" });
  forgetFailure();
  try {
    if (await offerReadyUpdates()) return;
    const state = await callRoot.checkForUpdates({ updateToBlacklisted });
    if (state === "update-blacklisted") offerLeftVersion();
    // What has been downloaded meanwhile is on the screen already.
    else if (!state) {
      const message = new NotifyMessageDetails(OutputMessagePriority.Success, translate("upToDate"));
      VarnixApp.notifications.outputMessage(message);
    }
  } catch (error) {
    showFailure(OutputMessagePriority.Error, reportFailure(error));
  }
}

/** Says that the newer version, which nobody has asked for, has no room on the disk. */
export async function tellOfMissingRoom(): Promise<void> {
  const { framework } = await callRoot.getUpdateProgress();
  if (framework.missingRoom) showFailure(OutputMessagePriority.Warning, framework.missingRoom);
}

/** Takes the reason of the last failure away: the next attempt has begun. */
export function forgetFailure(): void {
  failure?.close();
}

function showFailure(priority: OutputMessagePriority, reason: string): void {
  forgetFailure();
  failure = MessageManager.displayMessage(new NotifyMessageDetails(priority, translate("failed"), reason));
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
