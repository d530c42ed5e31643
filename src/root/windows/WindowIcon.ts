/*
 * Chooses the image file for a window's icon and applies it when the theme changes. `update` turns
 * the preference into light or dark, asking the page only when it is "os", lets `getIcon` pick the
 * path, and then reads and sets the file. The last path is remembered, so an unchanged icon costs
 * no read.
 */
import { readFile } from "node:fs/promises";
import { join } from "node:path";
import type { BackendInitOptions } from "#common/host/BackendInitOptions.ts";
import type { ThemePreference } from "#common/host/FrontendInitOptions.ts";
import { LogCategory } from "#common/host/LogCategory.ts";
import { CorvaneError } from "#core/errors/CorvaneError.ts";
import { Logger } from "#core/logging/Logger.ts";
import { getProductFolder } from "#root/files/getProductFolder.ts";
import { hostServices } from "#root/HostServices.ts";
import type { ShellWindow } from "#shell/ShellWindow.ts";

/** The icon of the startup app for a theme, else that of the product. */
export async function getIcon(
  theme: "light" | "dark",
  initOptions: BackendInitOptions,
): Promise<{ readonly iconPath: string; readonly usedDefaultIcon: boolean }> {
  const appId = initOptions.applicationConfig?.appId;
  // A missing app id, host without apps or icon that can't be resolved all give a falsy value
  // here, and lead to the product's own image below.
  const appIcon = appId && (await hostServices.apps?.resolveThemedIconPath(initOptions, appId, theme));
  if (appIcon) return { iconPath: appIcon, usedDefaultIcon: false };
  return { iconPath: join(getProductFolder(), "src", "root", "windows", "lumaro.png"), usedDefaultIcon: true };
}

/** Keeps a window's icon in line with its theme. */
export class WindowIcon {
  private readonly window: ShellWindow;
  private readonly initOptions: BackendInitOptions;
  private appliedPath: string | undefined;

  constructor(window: ShellWindow, initOptions: BackendInitOptions) {
    this.window = window;
    this.initOptions = initOptions;
  }

  /** Never fails: the window is useful with any icon. */
  async update(theme: ThemePreference): Promise<void> {
    try {
      const { iconPath } = await getIcon(await this.resolveTheme(theme), this.initOptions);
      if (iconPath === this.appliedPath || this.window.isClosed) return;
      // Noted before the file is read, so that a second call for the same path in the meantime
      // returns early.
      this.appliedPath = iconPath;
      await this.window.setIcon(await readFile(iconPath));
    } catch (error) {
      // Closing the window during one of the awaits can make the calls on it fail, which isn't
      // worth an error in the log.
      if (this.window.isClosed) return;
      const details = { error: CorvaneError.getErrorMessage(error) };
      Logger.logError(LogCategory.Root, "Failed to update the window icon", details);
    }
  }

  /** Only the browser knows the theme of the system. */
  private async resolveTheme(theme: ThemePreference): Promise<"light" | "dark"> {
    if (theme !== "os") return theme;
    const isDark = await this.window.evaluate("matchMedia('(prefers-color-scheme: dark)').matches");
    // Any result other than `true` counts as light.
    return isDark === true ? "dark" : "light";
  }
}
