import { isFocusFree } from "#ui/kit/overlay/keepFocus.ts";

let leftId: string | undefined;

/** Notes which model people go home from. Its tile gets the focus there. */
export function noteLeftModel(id: string | undefined): void {
  leftId = id;
}

export function isLeftModel(id: string): boolean {
  return id === leftId;
}

/** Focuses the tile of the model that people have left, once, unless they are at something else already. */
export function focusLeftModel(id: string, tile: HTMLElement | null): void {
  if (!tile || id !== leftId) return;
  leftId = undefined;
  if (isFocusFree(tile.ownerDocument)) tile.focus();
}
