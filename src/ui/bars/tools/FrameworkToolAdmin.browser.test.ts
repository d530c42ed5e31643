/*
 * Sends key events through `FrameworkToolAdmin` to a registered shortcut and checks the answer and
 * the number of runs. The targets are in a frame, whose elements belong to another window with
 * classes of its own.
 */
import { afterEach, expect, test, vi } from "vitest";
import { KeyboardShortcutManager } from "#ui/stage/shortcuts/KeyboardShortcutManager.ts";
import { FrameworkToolAdmin } from "./FrameworkToolAdmin.ts";

afterEach(() => KeyboardShortcutManager.shortcutContainer.emptyData());

test("a shortcut runs for its very keys, unless it is disabled or people type, in other windows too", async () => {
  const [execute, isDisabled] = [vi.fn(), vi.fn(() => false)];
  KeyboardShortcutManager.shortcutContainer.add({ key: "m", isCtrlKeyRequired: true, execute, isDisabled });
  const frame = document.body.appendChild(document.createElement("iframe"));
  const other = frame.contentDocument ?? document;
  const field = other.body.appendChild(other.createElement("input"));
  const toolAdmin = new FrameworkToolAdmin();
  const press = async (target: Element, init: KeyboardEventInit) => {
    const event = new KeyboardEvent("keydown", { key: "M", ctrlKey: true, ...init });
    // The event has no target until it is dispatched, and `processShortcutKey` reads the target to
    // see whether people type.
    target.dispatchEvent(event);
    return toolAdmin.processShortcutKey(event, true);
  };
  expect(await press(other.body, {})).toBe(true);
  expect(execute).toHaveBeenCalledTimes(1);
  expect(await press(other.body, { shiftKey: true })).toBe(false);
  expect(await press(field, {})).toBe(false);
  isDisabled.mockReturnValue(true);
  expect(await press(other.body, {})).toBe(false);
  // Still one run: the presses with Shift, in the field and while disabled ran nothing.
  expect(execute).toHaveBeenCalledTimes(1);
  frame.remove();
});
