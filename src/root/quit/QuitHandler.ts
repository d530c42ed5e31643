import { LogCategory } from "#common/host/LogCategory.ts";
import { Logger } from "#core/logging/Logger.ts";
import { postponeTrialWhenClosedAtOnce } from "#root/files/installedVersions.ts";
import { VarnixCache } from "#root/files/VarnixCache.ts";
import { hostServices } from "#root/HostServices.ts";
import { HostShell } from "#root/HostShell.ts";
import { relaunchIfRequested } from "./relaunch.ts";

export interface QuitOptions {
  /** Leaves updates for another time. */
  readonly skipUpdate?: boolean;
  /** Doesn't wait for the shell: without a window there is nothing to close. */
  readonly exitImmediately?: boolean;
  readonly exitCode?: number;
}

let quitting: Promise<void> | undefined;

/** The ways the root process ends, besides the exit codes of commands. */
export const QuitHandler = {
  /** Writes what is cached, puts updates in place and ends the process. */
  quit(options: QuitOptions = {}): Promise<void> {
    quitting ??= finish(options);
    return quitting;
  },

  /** Ends the process at once. */
  exitImmediately(exitCode = 0): void {
    process.exit(exitCode);
  },
};

async function finish({ skipUpdate = false, exitImmediately = false, exitCode }: QuitOptions): Promise<void> {
  await VarnixCache.flushCache();
  if (!exitCode) postponeTrialWhenClosedAtOnce();
  if (!skipUpdate) await putUpdatesInPlace(exitImmediately);
  if (!exitImmediately) await HostShell.current?.quit();
  relaunchIfRequested();
  QuitHandler.exitImmediately(exitCode);
}

/** A failure mustn't keep the process alive: without a window it couldn't be ended. */
async function putUpdatesInPlace(exitImmediately: boolean): Promise<void> {
  try {
    await hostServices.updates?.finishUpdates({ exitImmediately });
  } catch (error) {
    Logger.logError(LogCategory.Root, error);
  }
}
