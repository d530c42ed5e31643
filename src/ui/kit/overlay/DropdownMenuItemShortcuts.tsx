import type { ComponentPropsWithRef } from "react";
import { joinClasses } from "#ui/kit/foundation/joinClasses.ts";
import { VisuallyHidden } from "#ui/kit/frame/Text.tsx";

/** Keys that are drawn as a symbol, and how they are read out. */
const symbols: Readonly<Record<string, string>> = {
  Enter: "↵",
  Shift: "⇧",
  Backspace: "⌫",
  Up: "↑",
  Down: "↓",
  Left: "←",
  Right: "→",
  Command: "⌘",
  Option: "⌥",
  Control: "⌃",
};

export interface DropdownMenuItemShortcutsProps extends ComponentPropsWithRef<"span"> {
  /** Names of keys with plus signs between them, as in "Ctrl+Shift+P". */
  readonly shortcuts: string;
}

/** The key caps at the end of a menu item. */
export function DropdownMenuItemShortcuts({ shortcuts, className, ...attributes }: DropdownMenuItemShortcutsProps) {
  const keys = shortcuts.split("+").map((key) => key.trim());
  return (
    <span {...attributes} className={joinClasses("✨DropdownMenuItemShortcuts", className)}>
      {keys.map((key) => (
        <kbd key={key} data-_gm-variant="ghost">
          {symbols[key] ? (
            <>
              <span aria-hidden>{symbols[key]}</span>
              <VisuallyHidden>{key}</VisuallyHidden>
            </>
          ) : (
            key
          )}
        </kbd>
      ))}
    </span>
  );
}
