import { LogCategory } from "#common/host/LogCategory.ts";
import { Logger } from "#core/logging/Logger.ts";
import {
  type NotifyMessageDetails,
  OutputMessagePriority,
  OutputMessageType,
} from "#frontend/services/NotificationManager.ts";
import { LumaroIpcApp } from "#product/ipc/LumaroIpcApp.ts";
import { AppNotificationManager } from "#ui/bars/messages/AppNotificationManager.ts";

/** Lets the root show fatal alerts, so that people read them even if the page ends. */
export class LumaroNotificationManager extends AppNotificationManager {
  override outputMessage(message: NotifyMessageDetails): void {
    const { priority, msgType, briefMessage, detailedMessage } = message;
    const isFatalAlert = priority === OutputMessagePriority.Fatal && msgType === OutputMessageType.Alert;
    if (!isFatalAlert || typeof briefMessage !== "string" || typeof detailedMessage !== "string") {
      super.outputMessage(message);
      return;
    }
    Logger.logError(LogCategory.Frontend, `${briefMessage} ${detailedMessage}`);
    // Without a desktop, the page has to do.
    LumaroIpcApp.callRoot.showErrorBox(briefMessage, detailedMessage).catch(() => super.outputMessage(message));
  }
}
