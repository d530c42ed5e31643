import { createContext, useContext } from "react";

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
  /** Where whatever opens above the page is placed. `null` until it is in the document. */
  readonly portals: HTMLElement | null;
}

export const ThemeContext = createContext<ThemeContextValue | undefined>(undefined);

/** Returns the element of the nearest theme root that holds popups and dialogs; `null` until there is one. */
export function usePortals(): HTMLElement | null {
  return useContext(ThemeContext)?.portals ?? null;
}
