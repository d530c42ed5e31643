import { NotifyMessageDetails, OutputMessagePriority, VarnixApp } from "@lumaro/frontend";
import { text } from "./texts.ts";

/** Tells people that a note isn't saved, and why. */
export function reportFailure(error: unknown): void {
  const reason = error instanceof Error ? error.message : String(error);
  VarnixApp.notifications.outputMessage(new NotifyMessageDetails(OutputMessagePriority.Error, text("failed"), reason));
}
