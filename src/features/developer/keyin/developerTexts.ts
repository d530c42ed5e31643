import { CorvaneError } from "#core/errors/CorvaneError.ts";
import {
  NotifyMessageDetails,
  OutputMessagePriority,
  type OutputMessageType,
} from "#frontend/services/NotificationManager.ts";
import { ToolServices } from "#frontend/tools/input/ToolServices.ts";
import english from "#locales/en/FrontendDevTools.json" with { type: "json" };
import { PackageTexts, type TextKey } from "#ui/kit/foundation/PackageTexts.ts";

/** The texts of all tools for those who develop. */
export const developerTexts = new PackageTexts("FrontendDevTools", english);

/** Returns a text with values in it, which may hold anything: it is no markup. */
export function translate(key: TextKey<typeof english>, values?: Readonly<Record<string, unknown>>): string {
  return developerTexts.translate(key, { ...values, interpolation: { escapeValue: false } });
}

/** Tells people what a key-in has done or found. */
export function tell(text: string, details?: string): void {
  output(new NotifyMessageDetails(OutputMessagePriority.Info, text, details));
}

/** Tells people why a key-in has done nothing. */
export function tellError(text: string, details?: string, type?: OutputMessageType): void {
  output(new NotifyMessageDetails(OutputMessagePriority.Error, text, details, type));
}

/** Returns what a failure says of itself. */
export function describeFailure(error: unknown): string {
  const message = error instanceof Error ? error.message : CorvaneError.getErrorMessage(error);
  return message || translate("messages.unknownError");
}

/** Returns an address for messages, which are also logged: without the parts that may be passwords and keys. */
export function hideSecrets(address: string): string {
  return address.replace(/\/\/[^/?#]*@/, "//").replace(/[?#].*/s, "");
}

function output(message: NotifyMessageDetails): void {
  // What was asked for may come when the app has ended.
  if (ToolServices.isRunning) ToolServices.notifications.outputMessage(message);
}
