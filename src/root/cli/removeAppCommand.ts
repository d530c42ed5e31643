import { removeDesktopShortcut } from "#root/apps/install/createDesktopShortcut.ts";
import { InstalledApps } from "#root/apps/install/InstalledApps.ts";
import { RootLocalization } from "#root/localization/RootLocalization.ts";
import { QuitHandler } from "#root/quit/QuitHandler.ts";
import { logCLIException, logCLIMessage } from "./cliOutput.ts";

/** Removes an installed app, also one with which no window responds. The exit code is 1 when that fails. */
export async function runRemoveAppCommand(name: string): Promise<void> {
  try {
    const appId = await InstalledApps.remove(name);
    await removeDesktopShortcut(appId);
    logCLIMessage(RootLocalization.translateCli("cli.apps.removed", { appId }));
    QuitHandler.exitImmediately(0);
  } catch (error) {
    logCLIException(error);
    QuitHandler.exitImmediately(1);
  }
}
