import { AUTO_HIDE_UI_PREFERENCE_NAME } from "#common/host/preferenceNames.ts";
import { UiFramework } from "#ui/framework/UiFramework.ts";
import { UiShowHideManager } from "#ui/stage/visibility/UiShowHideManager.ts";
import { savePreference } from "./preferences.ts";

/** Hides toolbars as people prefer, and stores each new choice. */
export function followToolbarPreference(autoHideUi: boolean): void {
  let known: boolean | undefined;
  UiFramework.registerUserSettingsProvider({
    providerId: "lumaro:toolbars",
    // The framework has loaded what the page remembers. The preference counts, which people may have changed elsewhere.
    async loadUserSettings() {
      if (known !== undefined) return;
      known = autoHideUi;
      UiShowHideManager.autoHideUi = autoHideUi;
      UiShowHideManager.onUiVisibilityChanged.addListener(() => {
        if (UiShowHideManager.autoHideUi === known) return;
        known = UiShowHideManager.autoHideUi;
        savePreference(AUTO_HIDE_UI_PREFERENCE_NAME, known);
      });
    },
  });
}
