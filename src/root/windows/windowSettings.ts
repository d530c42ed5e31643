/*
 * Reads the window's settings from the user's preferences and checks each value before it is
 * passed on as typed. One value that is absent or of the wrong type makes the whole result
 * `undefined`, so callers get either complete settings or none.
 */
import type { ThemePreference, WindowSettings } from "#common/host/FrontendInitOptions.ts";
import { LogCategory } from "#common/host/LogCategory.ts";
import {
  AUTO_COLLAPSE_PANELS_PREFERENCE_NAME,
  AUTO_HIDE_UI_PREFERENCE_NAME,
  THEME_PREFERENCE_NAME,
  UNIT_SYSTEM_PREFERENCE_NAME,
} from "#common/host/preferenceNames.ts";
import { Logger } from "#core/logging/Logger.ts";
import { getPreferredLanguage } from "#root/localization/RootLocalization.ts";
import { UserPreferences } from "#root/preferences/UserPreferences.ts";

export function isThemePreference(value: unknown): value is ThemePreference {
  return value === "os" || value === "light" || value === "dark";
}

/** What the user prefers of the window; `undefined` when the defaults of the product are missing. */
export function getUserPreferences(): WindowSettings | undefined {
  // The values are checked below with `typeof` and not for truth, as `false` is a valid choice for
  // both switches. Any text passes as unit system, while the theme has to be one of three. The
  // language comes from the localization, not from these four preferences.
  const preferences = UserPreferences.userPreferences;
  const theme = preferences[THEME_PREFERENCE_NAME];
  const autoHideUi = preferences[AUTO_HIDE_UI_PREFERENCE_NAME];
  const autoCollapseUnpinnedPanels = preferences[AUTO_COLLAPSE_PANELS_PREFERENCE_NAME];
  const unitSystem = preferences[UNIT_SYSTEM_PREFERENCE_NAME];
  if (
    isThemePreference(theme) &&
    typeof autoHideUi === "boolean" &&
    typeof autoCollapseUnpinnedPanels === "boolean" &&
    typeof unitSystem === "string"
  )
    return { theme, autoHideUi, autoCollapseUnpinnedPanels, unitSystem, language: getPreferredLanguage() };
  const message = "Request to create a renderer: default settings are missing.";
  Logger.logError(LogCategory.Root, message, UserPreferences.storedUserPreferences);
  return undefined;
}
