import { postponeTrial } from "#root/files/installedVersions.ts";
import { configureSafeStorageForE2ETests, HostShell } from "#root/HostShell.ts";
import { QuitHandler } from "#root/quit/QuitHandler.ts";
import { LocalizedStartupError } from "#root/StartupError.ts";
import { recordStartupMetric } from "#root/telemetry/recordStartupMetric.ts";
import { handleCli } from "./handleCli.ts";
import { RootExceptionHandler } from "./RootExceptionHandler.ts";
import { startTelemetry } from "./startTelemetry.ts";

/** Does what the command line asks for. A failure is shown to the user, and ends the process. */
export async function runCommandLine(): Promise<void> {
  try {
    configureSafeStorageForE2ETests();
    await startTelemetry();
    recordStartupMetric("RootProcess.ShellReady");
    await handleCli();
  } catch (error) {
    // Without a display, or with a wrong argument, no version starts.
    if (error instanceof LocalizedStartupError) postponeTrial();
    await RootExceptionHandler.handle(error);
    await HostShell.current?.quit();
    QuitHandler.exitImmediately(1);
  }
}
