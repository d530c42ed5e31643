import type { Localization } from "#localization/Localization.ts";
import { MessageBoxIconType, MessageBoxType, MessageBoxValue } from "./messageBoxes.ts";
import { makeHTMLElement, makeModalDiv } from "./pageElements.ts";

/** The answers to each kind of question. The last one counts when people don't answer. */
const answers: Readonly<Record<MessageBoxType, readonly (keyof typeof MessageBoxValue)[]>> = {
  [MessageBoxType.OkCancel]: ["Ok", "Cancel"],
  [MessageBoxType.Ok]: ["Ok"],
  [MessageBoxType.LargeOk]: ["Ok"],
  [MessageBoxType.MediumAlert]: ["Ok"],
  [MessageBoxType.YesNoCancel]: ["Yes", "No", "Cancel"],
  [MessageBoxType.YesNo]: ["Yes", "No"],
};

const colors: Readonly<Record<MessageBoxIconType, string>> = {
  [MessageBoxIconType.NoSymbol]: "transparent",
  [MessageBoxIconType.Information]: "#3b82f6",
  [MessageBoxIconType.Question]: "#3b82f6",
  [MessageBoxIconType.Warning]: "#d97706",
  [MessageBoxIconType.Critical]: "#dc2626",
  [MessageBoxIconType.Success]: "#16a34a",
};

/** Returns the answer that leaves things as they are, for when nobody can be asked. */
export function getDefaultAnswer(type: MessageBoxType): MessageBoxValue {
  return MessageBoxValue[answers[type].at(-1) ?? "Cancel"];
}

/** Opens a box over the page, and resolves to the answer once it is closed. A text is plain, and keeps its lines. */
export function showMessageBox(
  type: MessageBoxType,
  message: HTMLElement | string,
  icon: MessageBoxIconType,
  localization: Localization,
): Promise<MessageBoxValue> {
  const width = type === MessageBoxType.LargeOk ? 640 : 420;
  const { top, modal, stop } = makeModalDiv({ rootDiv: document.body, width });
  top.role = "alertdialog";
  modal.style.maxWidth = "100%";
  const content = makeHTMLElement("div", { parent: modal });
  content.append(message);
  Object.assign(content.style, {
    borderLeft: `4px solid ${colors[icon]}`,
    maxHeight: "60vh",
    overflow: "auto",
    overflowWrap: "anywhere",
    paddingLeft: "12px",
    whiteSpace: typeof message === "string" ? "pre-wrap" : "",
  });
  const row = makeHTMLElement("div", { parent: modal });
  Object.assign(row.style, { display: "flex", gap: "8px", justifyContent: "flex-end", marginTop: "16px" });
  let answer = getDefaultAnswer(type);
  // As in all dialogs, the main button is the last one.
  for (const name of answers[type].toReversed()) {
    const innerText = localization.getLocalizedString(`VarnixJs:MessageBox.${name}`);
    const button = makeHTMLElement("button", { innerText, parent: row });
    button.type = "button";
    button.style.padding = "4px 16px";
    button.addEventListener("click", () => {
      answer = MessageBoxValue[name];
      stop();
    });
    if (name === answers[type][0]) button.focus();
  }
  return new Promise((resolve) => top.addEventListener("close", () => resolve(answer)));
}
