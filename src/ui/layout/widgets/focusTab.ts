import { getTabElementId } from "./tabIds.ts";

/** Gives the focus to a tab that has just gone elsewhere, and has taken the button that people had pressed with it. */
export function focusTab(tabId: string): void {
  // Once it is drawn there, and a menu that closes has looked for its button.
  setTimeout(() => document.getElementById(getTabElementId(tabId))?.focus({ preventScroll: true }));
}
