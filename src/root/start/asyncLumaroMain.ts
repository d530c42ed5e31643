import { handleCli } from "#root/cli/handleCli.ts";
import { configureSafeStorageForE2ETests } from "#root/HostShell.ts";
import { recordStartupMetric } from "./recordStartupMetric.ts";

/** The root process, from its first moment until the command line is handled. */
export async function asyncLumaroMain(): Promise<void> {
  configureSafeStorageForE2ETests();
  recordStartupMetric("RootProcess.ShellReady");
  await handleCli();
}
