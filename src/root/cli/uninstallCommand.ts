import { type StdioOptions, spawn } from "node:child_process";
import { once } from "node:events";
import { dirname, join } from "node:path";
import { LogCategory } from "#common/host/LogCategory.ts";
import { Logger } from "#core/logging/Logger.ts";
import { fileExists } from "#root/files/FileHandlerIO.ts";
import { knownPaths } from "#root/files/knownPaths.ts";
import { RootLocalization } from "#root/localization/RootLocalization.ts";
import { QuitHandler } from "#root/quit/QuitHandler.ts";
import { logCLIException, logCLIMessage } from "./cliOutput.ts";

export interface UninstallOptions {
  /** Shows nothing. */
  readonly quiet?: boolean;
  /** Shows progress and asks nothing. */
  readonly passive?: boolean;
  /** An administrator removes the product for all users: what a single user has installed stays. */
  readonly ranByMachineWideInstaller?: boolean;
}

/** The name under which this product is installed. */
const flavorBasedLumaroName = "Daxel Lumaro";

/** Runs the uninstaller. That of Windows needs this process to be gone: there it is only started. */
export async function runUninstallCommand({ quiet, passive }: UninstallOptions): Promise<void> {
  const ranByMachineWideInstaller = process.argv.includes("--ranByMachineWideInstaller");
  Logger.logTrace(LogCategory.Root, `Uninstalling ${flavorBasedLumaroName}...`);
  try {
    await uninstallLumaro(flavorBasedLumaroName, { quiet, passive, ranByMachineWideInstaller });
    if (process.platform === "win32")
      logCLIMessage(RootLocalization.translateCli("cli.general.uninstallerStarted", { name: flavorBasedLumaroName }));
    QuitHandler.exitImmediately(0);
  } catch (error) {
    logCLIException(error);
    QuitHandler.exitImmediately(1);
  }
}

/** The installation brings its uninstaller along, beside the program. */
async function uninstallLumaro(name: string, options: UninstallOptions): Promise<void> {
  const folder = dirname(knownPaths.exeInstallPath);
  const uninstaller = join(folder, process.platform === "win32" ? "Uninstall.exe" : "uninstall");
  if (!(await fileExists(uninstaller))) throw new Error(`${name} is not installed: there is no ${uninstaller}`);
  const args = [
    ...(options.quiet ? ["/quiet"] : []),
    ...(options.passive ? ["/passive"] : []),
    ...(options.ranByMachineWideInstaller ? ["/ranByMachineWideInstaller"] : []),
  ];
  const isDetached = process.platform === "win32";
  // It still says why it fails.
  const stdio: StdioOptions = isDetached ? "ignore" : ["inherit", options.quiet ? "ignore" : "inherit", "inherit"];
  const child = spawn(uninstaller, args, { detached: isDetached, stdio });
  await once(child, "spawn");
  if (isDetached) child.unref();
  // It has said why.
  else if ((await once(child, "exit"))[0] !== 0) QuitHandler.exitImmediately(1);
}
