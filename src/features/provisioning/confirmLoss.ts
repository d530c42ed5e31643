import { AppServices } from "#frontend/AppServices.ts";
import { MessageBoxIconType, MessageBoxType, MessageBoxValue } from "#frontend/services/messageBoxes.ts";

/** Asks people whether what they have made may be lost. Returns whether it may. */
export async function confirmLoss(question: string): Promise<boolean> {
  const { YesNo } = MessageBoxType;
  const answer = await AppServices.notifications.openMessageBox(YesNo, question, MessageBoxIconType.Warning);
  return answer === MessageBoxValue.Yes;
}
