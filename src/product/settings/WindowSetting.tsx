/*
 * Turns one of the reader's own preferences into a switch. It keeps no state: `savePreference`
 * changes the store before the root has answered, and the switch follows the store.
 */
import { WINDOW_LAYOUT_PREFERENCE_NAME } from "#common/host/preferenceNames.ts";
import { text } from "#product/texts.ts";
import { SettingsItem } from "#ui/framework/settings/SettingsItem.tsx";
import { ToggleSwitch } from "#ui/kit/input/Checkbox.tsx";
import { savePreference, useOwnPreferences } from "./preferences.ts";

/** Whether the window opens as it was closed, or always fills the screen. */
export function WindowSetting() {
  // Also `false` while the preferences haven't been loaded.
  const isMaximized = useOwnPreferences(({ values }) => values?.[WINDOW_LAYOUT_PREFERENCE_NAME] === "maximized");
  // Switching off stores `null` and not a second value, so it does the same as the reset.
  const change = (isChosen: boolean) => savePreference(WINDOW_LAYOUT_PREFERENCE_NAME, isChosen ? "maximized" : null);
  return (
    <SettingsItem
      title={text("window.title")}
      description={text("window.description")}
      onReset={isMaximized ? () => change(false) : undefined}
      settingUi={
        <ToggleSwitch
          label={text("window.maximized")}
          checked={isMaximized}
          onChange={({ target }) => change(target.checked)}
        />
      }
    />
  );
}
