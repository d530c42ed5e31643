import { nameFailedApp } from "#common/host/nameFailedApp.ts";
import { UnexpectedErrors } from "#core/errors/UnexpectedErrors.ts";
import { AppServices } from "#frontend/AppServices.ts";
import { NotifyMessageDetails, OutputMessagePriority } from "./NotificationManager.ts";

/** People have been told of these. They most likely fail in each frame. */
const failedParts = new WeakSet<object>();

/** Draws a part of a view. If that fails, the rest of the view is drawn all the same, and people are told once. */
export function drawPart(part: object, draw: () => void): void {
  try {
    draw();
  } catch (error) {
    if (failedParts.has(part)) return;
    failedParts.add(part);
    UnexpectedErrors.handle(error);
    const { localization, notifications } = AppServices;
    const brief = localization.getLocalizedString("VarnixJs:Errors.PartNotDrawn");
    const details = nameFailedApp(error, error instanceof Error ? error.message : String(error));
    notifications.outputMessage(new NotifyMessageDetails(OutputMessagePriority.Warning, brief, details));
  }
}
