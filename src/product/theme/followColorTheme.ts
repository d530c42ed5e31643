import type { ThemePreference } from "#common/host/FrontendInitOptions.ts";
import { UnexpectedErrors } from "#core/errors/UnexpectedErrors.ts";
import { ColorTheme } from "#ui/framework/ThemeManager.tsx";
import { UiFramework } from "#ui/framework/UiFramework.ts";
import { ConfigurableUiActionId } from "#ui/stage/state/frameworkReducer.ts";
import { updateFrameworkState } from "#ui/stage/state/frameworkStore.ts";
import { getUiStateStorage } from "#ui/stage/state/uiStateStorage.ts";
import { SyncUiEventDispatcher } from "#ui/stage/sync/SyncUiEventDispatcher.ts";
import { ThemeService } from "./ThemeService.ts";

/** The theme that the window itself uses for each theme. */
const preferences = new Map<string, ThemePreference>([
  [ColorTheme.System, "os"],
  [ColorTheme.Light, "light"],
  [ColorTheme.Dark, "dark"],
  [ColorTheme.HighContrastLight, "light"],
  [ColorTheme.HighContrastDark, "dark"],
]);
const settingNamespace = "lumaro";
const settingName = "colorTheme";

/**
 * Shows the screens in the colours that people chose, and remembers each new choice.
 * The root keeps what a window begins with; high contrast is kept by the page.
 */
export function followColorTheme(): void {
  const { preference } = ThemeService;
  let known = [...preferences.keys()].find((theme) => preferences.get(theme) === preference);
  const show = (theme: string | undefined) => {
    known = theme;
    updateFrameworkState(ConfigurableUiActionId.SetTheme, theme);
  };
  show(known);
  UiFramework.registerUserSettingsProvider({
    providerId: "lumaro:colorTheme",
    async loadUserSettings(storage) {
      const { setting } = await storage.getSetting(settingNamespace, settingName);
      if (typeof setting === "string" && preferences.get(setting) === ThemeService.preference) show(setting);
    },
  });
  SyncUiEventDispatcher.onSyncUiEvent.addListener(({ eventIds }) => {
    if (!eventIds.has(ConfigurableUiActionId.SetTheme)) return;
    const chosen = UiFramework.frameworkState.configurableUiState.theme ?? ColorTheme.System;
    if (chosen === known) return;
    known = chosen;
    ThemeService.theme = preferences.get(chosen) ?? "os";
    getUiStateStorage().saveSetting(settingNamespace, settingName, chosen).catch(UnexpectedErrors.handle);
  });
}
