import { VarnixApp } from "#frontend/app/VarnixApp.ts";
import { MarkupApp } from "#frontend/markup/MarkupApp.ts";
import { MessageBoxIconType, MessageBoxType, MessageBoxValue } from "#frontend/services/messageBoxes.ts";

/** Asks whether what people have drawn over the view may be lost. Returns whether it may; nothing drawn is lost easily. */
export async function confirmMarkupLoss(): Promise<boolean> {
  const { markup } = MarkupApp;
  return !markup || markup.isEmpty || askWhetherToLose();
}

/** Asks whether a drawing may be lost. */
export async function askWhetherToLose(): Promise<boolean> {
  const answer = await VarnixApp.notifications.openMessageBox(
    MessageBoxType.YesNo,
    VarnixApp.localization.getLocalizedString("MarkupTools:confirmLoss"),
    MessageBoxIconType.Warning,
  );
  return answer === MessageBoxValue.Yes;
}
