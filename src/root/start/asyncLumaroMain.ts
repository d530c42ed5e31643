import { UnexpectedErrors } from "#core/errors/UnexpectedErrors.ts";
import { handleCli } from "#root/cli/handleCli.ts";
import { configureSafeStorageForE2ETests, HostShell } from "#root/HostShell.ts";
import { QuitHandler } from "#root/quit/QuitHandler.ts";
import { RootExceptionHandler } from "./RootExceptionHandler.ts";
import { recordStartupMetric } from "./recordStartupMetric.ts";

/** The root process, from its first moment until the command line is handled. */
export async function asyncLumaroMain(): Promise<void> {
  // What fails later, behind the user's back, mustn't take the window along.
  for (const event of ["uncaughtException", "unhandledRejection"]) {
    process.on(event, (error: unknown) => UnexpectedErrors.handle(error));
  }
  try {
    configureSafeStorageForE2ETests();
    recordStartupMetric("RootProcess.ShellReady");
    await handleCli();
  } catch (error) {
    await RootExceptionHandler.handle(error);
    await HostShell.current?.quit();
    QuitHandler.exitImmediately(1);
  }
}
