import { AppServices } from "#frontend/AppServices.ts";
import { NotifyMessageDetails, OutputMessagePriority } from "#frontend/services/NotificationManager.ts";
import { reportFailure } from "./reportFailure.ts";

/** Logs an error, and tells people what didn't work and why. */
export function tellOfFailure(brief: string, error: unknown): void {
  const message = new NotifyMessageDetails(OutputMessagePriority.Error, brief, reportFailure(error));
  AppServices.notifications.outputMessage(message);
}
