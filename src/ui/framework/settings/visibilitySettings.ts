/*
 * Keeps four show-and-hide options of `UiShowHideManager` across sessions, as one object under a
 * single setting. Loading copies the stored booleans into the manager; following listens to the
 * manager's event and writes the whole object back when its JSON text differs from the last one.
 */
import { UnexpectedErrors } from "#core/errors/UnexpectedErrors.ts";
import type { UserSettingsProvider } from "#ui/framework/UserSettingsProvider.ts";
import { getUiStateStorage } from "#ui/stage/state/uiStateStorage.ts";
import { UiShowHideManager } from "#ui/stage/visibility/UiShowHideManager.ts";

const settingNamespace = "UiFramework";
const settingName = "visibility";
const names = ["autoCollapseUnpinnedPanels", "autoHideUi", "useProximityOpacity", "snapWidgetOpacity"] as const;

/** Remembers how people want toolbars to hide and fade, and panels to fold. */
export const visibilitySettings: UserSettingsProvider = {
  providerId: "uifw:visibility",
  async loadUserSettings(storage) {
    const { setting } = await storage.getSetting(settingNamespace, settingName);
    if (typeof setting !== "object" || setting === null) return;
    const stored = new Map<string, unknown>(Object.entries(setting));
    for (const name of names) {
      const value = stored.get(name);
      // A missing entry or one that isn't a boolean leaves the current value as it is.
      if (typeof value === "boolean" && value !== UiShowHideManager[name]) UiShowHideManager[name] = value;
    }
  },
};

/** Saves each change. Returns a function that ends that. */
export function followVisibilitySettings(): () => void {
  const read = () => Object.fromEntries(names.map((name) => [name, UiShowHideManager[name]]));
  // The values at the time of the call count as saved, so following after loading doesn't write
  // the loaded values back.
  let saved = JSON.stringify(read());
  return UiShowHideManager.onUiVisibilityChanged.addListener(() => {
    const settings = read();
    const text = JSON.stringify(settings);
    // The event also tells that toolbars hide and show.
    if (text === saved) return;
    // Noted before the save ends, so that further events meanwhile don't save the same values
    // again.
    saved = text;
    getUiStateStorage().saveSetting(settingNamespace, settingName, settings).catch(UnexpectedErrors.handle);
  });
}
