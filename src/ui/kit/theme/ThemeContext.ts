import { createContext } from "react";

/** "os" follows the system, "inherit" the theme root around this one. */
export type ThemeRequest = "light" | "dark" | "os" | "inherit";

export interface ThemeOptions {
  /** When absent, the system decides. */
  readonly highContrast?: boolean;
  /** Paints the background on the root element. */
  readonly applyBackground?: boolean;
  /** Marks the document's body with the same theme. */
  readonly synchronizeThemeToRoot?: boolean;
}

export interface ThemeContextValue {
  readonly theme: Exclude<ThemeRequest, "inherit">;
  readonly themeOptions: ThemeOptions;
}

export const ThemeContext = createContext<ThemeContextValue | undefined>(undefined);
