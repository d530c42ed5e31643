/** A key that runs something while no field and no tool wants it. */
export interface KeyboardShortcut {
  /** As in `KeyboardEvent.key`: "m", "F2", "ArrowUp". Upper and lower case are the same. */
  readonly key: string;
  readonly isAltKeyRequired?: boolean;
  readonly isCtrlKeyRequired?: boolean;
  readonly isShiftKeyRequired?: boolean;
  readonly execute: () => void;
  readonly isDisabled?: () => boolean;
}

const shortcuts = new Map<string, KeyboardShortcut>();

function getName(key: string, altKey = false, ctrlKey = false, shiftKey = false): string {
  return `${altKey ? "Alt+" : ""}${ctrlKey ? "Ctrl+" : ""}${shiftKey ? "Shift+" : ""}${key.toLowerCase()}`;
}

/** The keys of the framework's screens. */
export const KeyboardShortcutManager = {
  shortcutContainer: {
    /** Takes the place of an earlier one for the same keys. Returns what removes it. */
    add(shortcut: KeyboardShortcut): () => void {
      const { key, isAltKeyRequired, isCtrlKeyRequired, isShiftKeyRequired } = shortcut;
      const name = getName(key, isAltKeyRequired, isCtrlKeyRequired, isShiftKeyRequired);
      shortcuts.set(name, shortcut);
      return () => {
        if (shortcuts.get(name) === shortcut) shortcuts.delete(name);
      };
    },

    emptyData(): void {
      shortcuts.clear();
    },
  },

  /** Runs the shortcut of the keys: modifiers match exactly. Returns whether there was such a shortcut. */
  processKey(key: string, altKey = false, ctrlKey = false, shiftKey = false): boolean {
    const shortcut = shortcuts.get(getName(key, altKey, ctrlKey, shiftKey));
    if (!shortcut || shortcut.isDisabled?.()) return false;
    shortcut.execute();
    return true;
  },
};
