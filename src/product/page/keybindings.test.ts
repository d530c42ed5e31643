/*
 * Checks which key events a shortcut accepts, on Linux and on a Mac.
 */
import { expect, test } from "vitest";
import { createKeybinding } from "./keybindings.ts";

const none = { ctrlKey: false, metaKey: false, shiftKey: false, altKey: false };

// In the second row, "S" still equals the key once it is in lower case, so Shift alone makes it
// fail.
test.each([
  ["the keys themselves", "linux", { key: "s", ctrlKey: true }, true],
  ["with a further key", "linux", { key: "S", ctrlKey: true, shiftKey: true }, false],
  ["another modifier", "linux", { key: "s", altKey: true }, false],
  ["another key", "linux", { key: "a", ctrlKey: true }, false],
  ["the command key of a Mac", "darwin", { key: "s", metaKey: true }, true],
])("a shortcut takes just its keys: %s", (_, platform, keys, isMeant) => {
  expect(createKeybinding("CmdOrCtrl+S", platform).check({ ...none, ...keys })).toBe(isMeant);
});
