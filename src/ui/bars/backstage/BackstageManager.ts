/*
 * Keeps in one variable of the module whether the menu is open, and tells listeners when that
 * changes. Opening, closing and toggling share one setter, so buttons and the menu itself agree.
 */
import { QoUiEvent } from "#core/events/QoUiEvent.ts";
import { CommandItemDef } from "#ui/bars/tools/ItemDef.ts";
import type { IconSpec } from "#ui/kit/icons/IconSpec.ts";

let isOpen = false;

function setOpen(next: boolean): void {
  // Closing what is closed tells nobody.
  if (isOpen === next) return;
  // Set before the event, since listeners read `isOpen`.
  isOpen = next;
  BackstageManager.onToggled.emit({ isOpen });
}

/** Opens and closes the application's menu. */
export const BackstageManager = {
  onToggled: new QoUiEvent<{ readonly isOpen: boolean }>(),

  get isOpen(): boolean {
    return isOpen;
  },

  open: () => setOpen(true),
  close: () => setOpen(false),
  toggle: () => setOpen(!isOpen),

  /** Returns a button for toolbars. */
  getBackstageToggleCommand(overrideIconSpec?: IconSpec): CommandItemDef {
    return new CommandItemDef({
      commandId: "UiFramework.openBackstage",
      iconSpec: overrideIconSpec ?? "icon-home",
      labelKey: "UiFramework:buttons.openBackstageMenu",
      execute: BackstageManager.toggle,
    });
  },
};
