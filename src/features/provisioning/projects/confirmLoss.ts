import { text } from "#features/provisioning/provisioningTexts.ts";
import { AppServices } from "#frontend/AppServices.ts";
import { MessageBoxIconType, MessageBoxType, MessageBoxValue } from "#frontend/services/messageBoxes.ts";

/** Asks whether what people have typed may be lost. Returns whether it may. */
export async function confirmLoss(): Promise<boolean> {
  const answer = await AppServices.notifications.openMessageBox(
    MessageBoxType.YesNo,
    text("common.confirmLoss"),
    MessageBoxIconType.Warning,
  );
  return answer === MessageBoxValue.Yes;
}
