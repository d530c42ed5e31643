import { useEffect } from "react";
import { getHostBridge } from "#common/host/HostBridge.ts";
import { useLatestRef } from "#ui/kit/foundation/lifecycleHooks.ts";

type Keys = Pick<KeyboardEvent, "key" | "ctrlKey" | "metaKey" | "shiftKey" | "altKey">;

/** The keys that do something on the whole page. */
export interface Keybinding {
  /** As people read it. */
  readonly shortcut: string;
  /** Whether an event has just these keys. */
  check(event: Keys): boolean;
}

const modifiers: Readonly<Record<string, "ctrlKey" | "metaKey" | "shiftKey" | "altKey">> = {
  Control: "ctrlKey",
  Command: "metaKey",
  Shift: "shiftKey",
  Alt: "altKey",
  Option: "altKey",
};

/** Reads a shortcut such as "CmdOrCtrl+Shift+S". `platform` is as Node names it. */
export function createKeybinding(
  shortcut: string,
  platform = getHostBridge()._rootProcess.initOptions.platform,
): Keybinding {
  const shown = shortcut.replace("CmdOrCtrl", platform === "darwin" ? "Command" : "Control");
  const parts = shown.split("+");
  const wanted = new Set(parts.map((part) => modifiers[part]));
  const key = parts.find((part) => !(part in modifiers))?.toLowerCase();
  return {
    shortcut: shown,
    check: (event) =>
      event.key.toLowerCase() === key &&
      Object.values(modifiers).every((modifier) => event[modifier] === wanted.has(modifier)),
  };
}

const shortcuts = {
  /** Goes to the field that finds a project. */
  find: "CmdOrCtrl+F",
} as const;

/** Calls back when people press the keys of an action, as long as the component is there. Returns the keys. */
export function useAction(action: keyof typeof shortcuts, callback: () => void): string {
  const latest = useLatestRef(callback);
  const keybinding = createKeybinding(shortcuts[action]);
  const { shortcut } = keybinding;
  // biome-ignore lint/correctness/useExhaustiveDependencies: the same shortcut is the same binding
  useEffect(() => {
    const onKeyDown = (event: KeyboardEvent) => {
      if (event.defaultPrevented || !keybinding.check(event)) return;
      event.preventDefault();
      latest.current();
    };
    document.addEventListener("keydown", onKeyDown);
    return () => document.removeEventListener("keydown", onKeyDown);
  }, [shortcut]);
  return shortcut;
}
