import type { ThemePreference } from "#common/host/FrontendInitOptions.ts";
import { AsyncQoEvent } from "#core/events/AsyncQoEvent.ts";

export type Theme = "light" | "dark";

const darkQuery = "(prefers-color-scheme: dark)";
let preference: ThemePreference = "os";
let tellRoot: (theme: ThemePreference) => void = () => {};

/** Holds which theme the user prefers. "os" follows the system. */
export const ThemeService = {
  /** Raised with the theme that is to be shown. */
  onThemeChanged: new AsyncQoEvent<(theme: Theme) => void>(),

  /** Begins with the stored preference. `onPreferenceChanged` is called with each new one. */
  initialize(theme: ThemePreference, onPreferenceChanged: (theme: ThemePreference) => void): void {
    preference = theme;
    tellRoot = onPreferenceChanged;
    matchMedia(darkQuery).addEventListener("change", () => {
      if (preference === "os") ThemeService.onThemeChanged.raiseEvent(ThemeService.theme);
    });
  },

  get preference(): ThemePreference {
    return preference;
  },

  /** The theme that is to be shown. */
  get theme(): Theme {
    return ThemeService.getCorrectTheme(preference);
  },

  set theme(theme: ThemePreference) {
    if (theme === preference) return;
    preference = theme;
    ThemeService.onThemeChanged.raiseEvent(ThemeService.theme);
    tellRoot(theme);
  },

  getCorrectTheme(theme: ThemePreference): Theme {
    return theme === "os" ? (matchMedia(darkQuery).matches ? "dark" : "light") : theme;
  },
};
