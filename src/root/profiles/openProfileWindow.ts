import { WINDOW_LAYOUT_PREFERENCE_NAME } from "#common/host/preferenceNames.ts";
import type { HostShell } from "#root/HostShell.ts";
import { UserPreferences } from "#root/preferences/UserPreferences.ts";
import { StartupError } from "#root/StartupError.ts";
import { createFrontendInitOptions } from "#root/windows/createFrontendInitOptions.ts";
import { openLink } from "#root/windows/openLink.ts";
import { ProfileBrowserWindow } from "#root/windows/ProfileBrowserWindow.ts";
import { fitScreen, keepOnScreen, readWindowPlace } from "#root/windows/windowPlace.ts";
import { getUserPreferences } from "#root/windows/windowSettings.ts";
import type { Bounds } from "#shell/ShellWindow.ts";
import { getWindowTitle } from "./getWindowTitle.ts";
import type { ProfileInvocation } from "./ProfileInvocation.ts";

/** Opens the main window of a profile and loads the page. It becomes the invocation's window. */
export async function openProfileWindow(
  invocation: ProfileInvocation,
  shell: HostShell,
  bounds: Bounds | undefined,
  onClosed: (window: ProfileBrowserWindow) => unknown,
): Promise<ProfileBrowserWindow> {
  const { initOptions } = invocation;
  const windowSettings = getUserPreferences();
  if (!windowSettings) throw new StartupError("The default settings of the product are missing: install it anew.");
  // A window that replaces another stands where that one did.
  const place = bounds ? undefined : await readWindowPlace(invocation.profileName);
  const renderer = await ProfileBrowserWindow.open(shell, {
    title: await getWindowTitle(invocation),
    initOptions,
    frontendInitOptions: await createFrontendInitOptions(initOptions, windowSettings),
    bounds: bounds ?? place?.bounds,
  });
  invocation.launchedRenderer = renderer;
  renderer.window.onClosed.addOnce(() => onClosed(renderer));
  const { origin } = shell.server;
  renderer.window.onLinkOpened.addListener((url) => openLink(url, origin, initOptions));
  try {
    await renderer.load(`${origin}/`);
    const isAlwaysMaximized = UserPreferences.userPreferences[WINDOW_LAYOUT_PREFERENCE_NAME] === "maximized";
    if (!bounds && (place?.isMaximized || isAlwaysMaximized)) await renderer.window.setState("maximized");
    else if (place) await keepOnScreen(renderer.window);
    else if (!bounds && !shell.app.isHeadless) await fitScreen(renderer.window);
  } catch (error) {
    // The user was quick to close it again.
    if (renderer.window.isClosed) return renderer;
    await renderer.window.destroy();
    throw error;
  }
  void renderer.setTheme(windowSettings.theme);
  return renderer;
}
