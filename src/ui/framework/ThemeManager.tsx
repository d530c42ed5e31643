import { type ReactNode, useLayoutEffect } from "react";
import { Root } from "#ui/kit/theme/Root.tsx";
import type { ThemeRequest } from "#ui/kit/theme/ThemeContext.ts";
import { ThemeProvider } from "#ui/kit/theme/ThemeProvider.tsx";
import { useFrameworkState } from "#ui/stage/state/frameworkStore.ts";
import "./ThemeManager.css";

/** The colour themes of the framework. Applications may have others, which take the colours around them. */
export const ColorTheme = {
  System: "SYSTEM_PREFERRED",
  Light: "light",
  Dark: "dark",
  HighContrastLight: "high-contrast-light",
  HighContrastDark: "high-contrast-dark",
} as const;
export type ColorTheme = (typeof ColorTheme)[keyof typeof ColorTheme];

const kitThemes = new Map<string, ThemeRequest>([
  [ColorTheme.System, "os"],
  [ColorTheme.Light, "light"],
  [ColorTheme.Dark, "dark"],
  [ColorTheme.HighContrastLight, "light"],
  [ColorTheme.HighContrastDark, "dark"],
]);

const highContrastThemes: ReadonlySet<string> = new Set([ColorTheme.HighContrastLight, ColorTheme.HighContrastDark]);

export interface ThemeManagerProps {
  /** The theme to use; that of the shared state unless given, and otherwise the system's. */
  readonly theme?: string;
  readonly children?: ReactNode;
}

/** The outermost element of an application: fixes the colours of everything in it. */
export function ThemeManager({ theme: ownTheme, children }: ThemeManagerProps) {
  const sharedTheme = useFrameworkState(({ configurableUiState }) => configurableUiState.theme);
  const theme = ownTheme ?? sharedTheme ?? ColorTheme.System;
  useLayoutEffect(() => document.documentElement.setAttribute("data-theme", theme), [theme]);
  return (
    <ThemeProvider
      as={Root}
      theme={kitThemes.get(theme) ?? "inherit"}
      themeOptions={{
        // The system's colours come with its contrast.
        highContrast: theme === ColorTheme.System ? undefined : highContrastThemes.has(theme),
        applyBackground: true,
        synchronizeThemeToRoot: true,
      }}
      future={{ themeBridge: true }}
      includeCss
      className="uifw-root"
      data-root-container="ulvar-root-id"
    >
      {children}
    </ThemeProvider>
  );
}
