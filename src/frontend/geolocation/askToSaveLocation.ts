import { MessageBoxIconType, type MessageBoxType, MessageBoxValue } from "#frontend/services/messageBoxes.ts";
import { NotifyMessageDetails, OutputMessagePriority } from "#frontend/services/NotificationManager.ts";
import { ToolServices } from "#frontend/tools/input/ToolServices.ts";
import { translate } from "./editorTexts.ts";

/** Resolves to `false` when nothing was changed. */
type SaveLocation = () => Promise<boolean>;

/** Saves where a model is, and tells people. Resolves to `false` when the model can't be changed. */
export async function saveLocation(save: SaveLocation): Promise<boolean> {
  const tell = (priority: OutputMessagePriority, key: string, detail?: string) =>
    ToolServices.notifications.outputMessage(
      new NotifyMessageDetails(priority, translate(`ProjectLocation.Message.${key}`), detail),
    );
  try {
    if (await save()) tell(OutputMessagePriority.Success, "Saved");
    return true;
  } catch (error) {
    tell(OutputMessagePriority.Error, "NotSaved", error instanceof Error ? error.message : String(error));
    return false;
  }
}

/** Asks whether a changed place is to be saved. Resolves to `false` when it is neither saved nor given up. */
export async function askToSaveLocation(save: SaveLocation, type: MessageBoxType): Promise<boolean> {
  const question = translate("ProjectLocation.Message.Unsaved");
  const answer = await ToolServices.notifications.openMessageBox(type, question, MessageBoxIconType.Question);
  return answer === MessageBoxValue.Yes ? saveLocation(save) : answer === MessageBoxValue.No;
}
