/*
 * Uses a subclass that collects messages instead of logging them to check how severity and type
 * are converted, then takes an activity from its setup to its cancelled end.
 */
import { expect, test } from "vitest";
import { MessageSeverity } from "#common/MessageSeverity.ts";
import { EmptyLocalization } from "#localization/EmptyLocalization.ts";
import { ActivityMessageDetails } from "./ActivityMessageDetails.ts";
import {
  DisplayMessageType,
  NotificationManager,
  type NotifyMessageDetails,
  OutputMessagePriority,
  OutputMessageType,
} from "./NotificationManager.ts";

test("messages keep their severity and place, and an activity learns that people have cancelled it", () => {
  const shown: NotifyMessageDetails[] = [];
  class Screen extends NotificationManager {
    override outputMessage(message: NotifyMessageDetails): void {
      shown.push(message);
    }
  }
  const notifications = new Screen(new EmptyLocalization());
  notifications.displayMessage(MessageSeverity.Success, "Saved", "3 changes", DisplayMessageType.Alert);
  // Question has no entry among the priorities and falls back to None; without a type the
  // constructor's default applies, which is Toast.
  notifications.displayMessage(MessageSeverity.Question, "Really?");
  const { None, Success } = OutputMessagePriority;
  expect(shown).toMatchObject([
    { priority: Success, briefMessage: "Saved", detailedMessage: "3 changes", msgType: OutputMessageType.Alert },
    { priority: None, msgType: OutputMessageType.Toast },
  ]);

  const pull = new ActivityMessageDetails(true, true, true);
  notifications.setupActivityMessage(pull);
  // Ending with false marks the details as cancelled and forgets the activity, so the progress
  // report that follows returns false.
  notifications.endActivityMessage(false);
  expect([pull.wasCancelled, notifications.outputActivityMessage("Pulling", 50)]).toEqual([true, false]);
});
