/*
 * Opens a message box with a text and a button that copies it. The text is set as plain text and
 * not as markup, so records that contain tags are shown literally.
 */
import { copyStringToClipboard } from "#features/developer/keyin/copyStringToClipboard.ts";
import { describeFailure, tell, tellError, translate } from "#features/developer/keyin/developerTexts.ts";
import { createButton } from "#features/developer/panels/controls.ts";
import { MessageBoxIconType, MessageBoxType } from "#frontend/services/messageBoxes.ts";
import { makeHTMLElement } from "#frontend/services/pageElements.ts";
import { ToolServices } from "#frontend/tools/input/ToolServices.ts";

/** Shows a long text, such as JSON, and offers to copy it. Resolves when people have closed it. */
export async function showText(text: string): Promise<void> {
  const content = makeHTMLElement("div");
  createButton({ value: translate("panel.copy"), parent: content, handler: () => copy(text) });
  const lines = makeHTMLElement("pre", { innerText: text, parent: content });
  // Keeps the line breaks and indentation of JSON, yet wraps long lines, even within a word, so
  // they stay inside the box.
  Object.assign(lines.style, { margin: "0.75rem 0 0", overflowWrap: "anywhere", whiteSpace: "pre-wrap" });
  const { LargeOk } = MessageBoxType;
  await ToolServices.notifications.openMessageBox(LargeOk, content, MessageBoxIconType.Information);
}

/**
 * The button doesn't wait for the clipboard, so both outcomes are handled here; a failure is told
 * to people instead of becoming an unhandled rejection.
 */
function copy(text: string): void {
  copyStringToClipboard(text).then(
    () => tell(translate("messages.copied")),
    (error) => tellError(describeFailure(error)),
  );
}
