import { CorvaneError } from "#core/CorvaneError.ts";
import { logCLIMessage } from "#root/cli/cliOutput.ts";
import { isLumaroInE2E } from "#root/files/getLumaroVersion.ts";
import { HostShell } from "#root/HostShell.ts";
import { knownLocalizationNamespaces, RootLocalization } from "#root/localization/RootLocalization.ts";
import { ProfilesHandler } from "#root/profiles/ProfilesHandler.ts";
import type { ShellWindow } from "#shell/ShellWindow.ts";
import { LocalizedStartupError } from "./StartupError.ts";

/** Tells the user why the root process failed. */
export const RootExceptionHandler = {
  async getErrorMessage(error: unknown): Promise<string> {
    if (!(error instanceof LocalizedStartupError)) return CorvaneError.getErrorMessage(error);
    await RootLocalization.initializeSingleton();
    await RootLocalization.instance?.initialize(knownLocalizationNamespaces);
    return RootLocalization.safeTranslate(error.localizationKey, error.replacements);
  },

  /** Over the window of the profile unless told otherwise. */
  async showErrorDialog(
    options: { readonly title: string; readonly message: string },
    parentWindow: ShellWindow | undefined = ProfilesHandler.profileBasedInvocation?.launchedRenderer?.window,
  ): Promise<void> {
    await HostShell.current?.dialogs.showErrorBox(options.title, options.message, parentWindow);
  },

  /** Prints the reason; where no terminal shows it, because a shortcut or a link has started the host, also as a dialog. */
  async handle(error: unknown): Promise<void> {
    const message = await RootExceptionHandler.getErrorMessage(error);
    logCLIMessage(message, "error");
    if (process.stdin.isTTY || process.stderr.isTTY || isLumaroInE2E()) return;
    const title = RootLocalization.safeTranslate("about.DaxelLumaro");
    await RootExceptionHandler.showErrorDialog({ title, message });
  },
};
