import { VarnixApp } from "#frontend/app/VarnixApp.ts";
import { NotifyMessageDetails, OutputMessagePriority } from "#frontend/services/NotificationManager.ts";
import { reportFailure } from "#product/logging/reportFailure.ts";
import { answerClose } from "./answerClose.tsx";
import { StartupAppActivationError, startup } from "./appActivator.ts";

/** Starts the apps of the profile, and has them asked before the window closes. */
export async function startApps(): Promise<void> {
  answerClose();
  try {
    await startup();
  } catch (error) {
    const message = reportFailure(error);
    // The host is of use without its startup app.
    if (error instanceof StartupAppActivationError)
      VarnixApp.notifications.outputMessage(new NotifyMessageDetails(OutputMessagePriority.Error, message));
  }
}
