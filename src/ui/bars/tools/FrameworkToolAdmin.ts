import { ToolAdmin } from "#frontend/tools/ToolAdmin.ts";
import { isHtmlElement } from "#ui/kit/foundation/documents.ts";
import { KeyboardShortcutManager } from "#ui/stage/shortcuts/KeyboardShortcutManager.ts";
import { getFrameworkState } from "#ui/stage/state/frameworkStore.ts";

const editable = "input, textarea, select, [contenteditable]:not([contenteditable=false])";

/** Gives keys that the active tool has no use for to the shortcuts of the screens. */
export class FrameworkToolAdmin extends ToolAdmin {
  /** Resolves to whether there was such a shortcut. Others are left for what is typed into the aid for exact points. */
  override async processShortcutKey(event: KeyboardEvent, wentDown: boolean): Promise<boolean> {
    const { key, altKey, ctrlKey, shiftKey, target } = event;
    const isMenuOpen = getFrameworkState().sessionState.cursorMenuPayload !== undefined;
    if (!wentDown || isMenuOpen || key === "Escape") return false;
    if (isHtmlElement(target) && target.matches(editable)) return false;
    return KeyboardShortcutManager.processKey(key, altKey, ctrlKey, shiftKey);
  }
}
