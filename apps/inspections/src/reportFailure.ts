import { NotifyMessageDetails, OutputMessagePriority, VarnixApp, VarnixError, VarnixHubStatus } from "@lumaro/frontend";
import { text } from "./texts.ts";

/** Tells people that a note isn't saved, and why. */
export function reportFailure(error: unknown): void {
  VarnixApp.notifications.outputMessage(
    new NotifyMessageDetails(OutputMessagePriority.Error, text("failed"), explain(error)),
  );
}

function explain(error: unknown): string {
  // Somebody else has sent changes of the element. The status bar has the button that gets them.
  if (VarnixError.isError(error, VarnixHubStatus.PullIsRequired))
    return VarnixApp.localization.getLocalizedString("VarnixJs:Errors.PullIsRequired");
  return error instanceof Error ? error.message : String(error);
}
