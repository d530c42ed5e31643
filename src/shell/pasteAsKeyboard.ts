import type { Cdp } from "./Cdp.ts";

/**
 * Pastes into what has the focus, as the keyboard does, if that is in this page. A page may not read the clipboard by
 * itself.
 */
export async function pasteAsKeyboard(cdp: Cdp, session: string): Promise<void> {
  const question = { expression: "document.hasFocus()", returnByValue: true };
  const { result } = await cdp.send<{ result: { value?: unknown } }>("Runtime.evaluate", question, session);
  if (result.value !== true) return;
  const modifiers = process.platform === "darwin" ? 4 : 2;
  const key = { key: "v", code: "KeyV", windowsVirtualKeyCode: 86, modifiers };
  await cdp.send("Input.dispatchKeyEvent", { type: "rawKeyDown", commands: ["paste"], ...key }, session);
  await cdp.send("Input.dispatchKeyEvent", { type: "keyUp", ...key }, session);
}
