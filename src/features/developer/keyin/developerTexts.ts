import {
  NotifyMessageDetails,
  OutputMessagePriority,
  type OutputMessageType,
} from "#frontend/services/NotificationManager.ts";
import { ToolServices } from "#frontend/tools/input/ToolServices.ts";

/** Of the texts of all tools for those who develop. */
export const developerNamespace = "FrontendDevTools";

export const translate = (key: string): string =>
  ToolServices.localization.getLocalizedString(`${developerNamespace}:${key}`);

/** Tells people what a key-in has done or found. */
export function tell(text: string, details?: string): void {
  ToolServices.notifications.outputMessage(new NotifyMessageDetails(OutputMessagePriority.Info, text, details));
}

/** Tells people why a key-in has done nothing. */
export function tellError(text: string, details?: string, type?: OutputMessageType): void {
  ToolServices.notifications.outputMessage(new NotifyMessageDetails(OutputMessagePriority.Error, text, details, type));
}
