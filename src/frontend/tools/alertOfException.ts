/*
 * Builds a block of headings in the page's DOM and opens it as a critical message box, whose
 * answer the caller gets back.
 */
import { Logger } from "#core/logging/Logger.ts";
import { MessageBoxIconType, MessageBoxType, type MessageBoxValue } from "#frontend/services/messageBoxes.ts";
import { ToolServices } from "./input/ToolServices.ts";

/** Tells people that the page has to be reloaded, with the error if they are to see details. */
export async function alertOfException(exception: unknown, showDetails: boolean): Promise<MessageBoxValue> {
  const { localization, notifications } = ToolServices;
  const block = document.createElement("div");
  const add = (level: string, text = "") => {
    const heading = document.createElement(level);
    heading.append(text);
    block.append(heading);
    return heading;
  };
  add("h2", localization.getLocalizedString("VarnixJs:Errors.ReloadPage"));
  if (showDetails) {
    add("h3", localization.getLocalizedString("VarnixJs:Errors.Details"));
    // The stack is used only if the exception is an `Error` that has one; any other thrown value
    // goes through the logger's text.
    const message = (exception instanceof Error && exception.stack) || Logger.getExceptionMessage(exception);
    const lines = add("h4");
    Object.assign(lines.style, { fontSize: "12px", fontWeight: "normal" });
    // Strings given to `append` become text nodes, so markup in a message shows literally, and
    // line breaks need their own elements.
    for (const line of message.split("\n")) lines.append(line, document.createElement("br"));
  }
  return notifications.openMessageBox(MessageBoxType.MediumAlert, block, MessageBoxIconType.Critical);
}
