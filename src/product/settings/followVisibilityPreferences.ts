import type { WindowSettings } from "#common/host/FrontendInitOptions.ts";
import { AUTO_COLLAPSE_PANELS_PREFERENCE_NAME, AUTO_HIDE_UI_PREFERENCE_NAME } from "#common/host/preferenceNames.ts";
import { UiFramework } from "#ui/framework/UiFramework.ts";
import { UiShowHideManager } from "#ui/stage/visibility/UiShowHideManager.ts";
import { savePreference } from "./preferences.ts";

const preferences = [
  ["autoHideUi", AUTO_HIDE_UI_PREFERENCE_NAME],
  ["autoCollapseUnpinnedPanels", AUTO_COLLAPSE_PANELS_PREFERENCE_NAME],
] as const;

/** Hides toolbars and folds panels as people prefer, and stores each new choice. */
export function followVisibilityPreferences(windowSettings: WindowSettings): void {
  const known = new Map<string, boolean>();
  UiFramework.registerUserSettingsProvider({
    providerId: "lumaro:visibility",
    // The framework has loaded what the page remembers. The preference counts, which people may have changed elsewhere.
    async loadUserSettings() {
      if (known.size > 0) return;
      for (const [setting] of preferences) {
        known.set(setting, windowSettings[setting]);
        UiShowHideManager[setting] = windowSettings[setting];
      }
      UiShowHideManager.onUiVisibilityChanged.addListener(() => {
        for (const [setting, preference] of preferences) {
          const value = UiShowHideManager[setting];
          if (value === known.get(setting)) continue;
          known.set(setting, value);
          savePreference(preference, value);
        }
      });
    },
  });
}
