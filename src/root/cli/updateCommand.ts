/*
 * Runs one update from the check of the feed to the exit code. The updater reports its progress
 * through a callback and its outcome as a state, and only a finished download leads on to the
 * installation.
 */
import { LogCategory } from "#common/host/LogCategory.ts";
import { Logger } from "#core/logging/Logger.ts";
import { RootLocalization } from "#root/localization/RootLocalization.ts";
import { QuitHandler } from "#root/quit/QuitHandler.ts";
import { ProductUpdater } from "#root/update/ProductUpdater.ts";
import { isUpdateConfigFilePresent, readUpdateFeed } from "#root/update/updateFeed.ts";
import { logCLIException, logCLIMessage } from "./cliOutput.ts";

/** Scripts tell them apart: a feed that can't be reached doesn't mean that there is nothing new. */
const exitCodes = { updated: 0, noUpdate: 1, failed: 2 } as const;

/** Puts a newer version of the product in place, which the next start runs. */
export async function runUpdateCommand(): Promise<void> {
  const translate = RootLocalization.translateCli;
  try {
    // Must come before the feed is read. A missing configuration counts as a failure, 2, and not
    // as "nothing new", 1.
    if (!(await isUpdateConfigFilePresent())) throw new Error(translate("cli.update.noFeed"));
    const updater = new ProductUpdater({
      feed: readUpdateFeed(),
      onUpdate(state) {
        if (state === "update-available") logCLIMessage(translate("cli.update.downloading"));
      },
    });
    const state = await updater.tryUpdate();
    // Every state but a finished download ends here with 1; a refused version differs only in its
    // message.
    if (state !== "update-downloaded") {
      Logger.logInfo(LogCategory.Root, "Update not found, quitting.", { state });
      logCLIMessage(translate(state === "update-blacklisted" ? "cli.update.isRefused" : "cli.update.isLatest"));
      return QuitHandler.exitImmediately(exitCodes.noUpdate);
    }
    // Awaited before the success is printed, so that an error in this step still ends with 2.
    await updater.finishUpdates();
    logCLIMessage(translate("cli.update.done", { version: updater.getPlannedVersion() }));
    QuitHandler.exitImmediately(exitCodes.updated);
  } catch (error) {
    logCLIException(error);
    QuitHandler.exitImmediately(exitCodes.failed);
  }
}
