import { LogCategory } from "#common/host/LogCategory.ts";
import { Logger } from "#core/logging/Logger.ts";
import { getPlainMessage, logCLIException, logCLIMessage } from "#root/cli/cliOutput.ts";
import { showCommandDialog } from "#root/cli/showCommandDialog.ts";
import { isLumaroInE2E } from "#root/files/getLumaroVersion.ts";
import { HostShell, hasDisplay } from "#root/HostShell.ts";
import { knownLocalizationNamespaces, RootLocalization } from "#root/localization/RootLocalization.ts";
import { ProfilesHandler } from "#root/profiles/ProfilesHandler.ts";
import { LocalizedStartupError } from "#root/StartupError.ts";
import type { ShellWindow } from "#shell/ShellWindow.ts";

/** Tells the user why the root process failed. */
export const RootExceptionHandler = {
  async getErrorMessage(error: unknown): Promise<string> {
    if (!(error instanceof LocalizedStartupError)) return getPlainMessage(error);
    await RootLocalization.initializeSingleton();
    await RootLocalization.instance?.initialize(knownLocalizationNamespaces);
    return RootLocalization.safeTranslate(error.localizationKey, error.replacements);
  },

  /** Shows the dialog over the window of the profile by default, and alone when there is none. */
  async showErrorDialog(
    { title, message }: { readonly title: string; readonly message: string },
    parentWindow: ShellWindow | undefined = ProfilesHandler.profileBasedInvocation?.launchedRenderer?.window,
  ): Promise<void> {
    const options = { type: "error", title, message } as const;
    try {
      if (HostShell.current) {
        await HostShell.current.dialogs.showMessageBox(options, parentWindow);
        return;
      }
    } catch (error) {
      // What keeps the profile from starting, such as a full disk, may keep its browser from it, too.
      logCLIException(error);
    }
    await showCommandDialog(options);
  },

  /** Prints the reason. Where no terminal shows it, because a shortcut or a link has started the host, it is a dialog too. */
  async handle(error: unknown): Promise<void> {
    const message = await RootExceptionHandler.getErrorMessage(error);
    logCLIMessage(message, "error");
    Logger.logError(LogCategory.Root, message);
    if (process.stdin.isTTY || process.stderr.isTTY || isLumaroInE2E() || !hasDisplay()) return;
    try {
      await RootExceptionHandler.showErrorDialog({
        title: RootLocalization.safeTranslate("about.DaxelLumaro"),
        message,
      });
    } catch (dialogError) {
      logCLIException(dialogError);
    }
  },
};
