import { homedir } from "node:os";
import { dirname, join } from "node:path";
import type { Command } from "commander";
import { FileHandlerError } from "#root/files/FileHandlerError.ts";
import { FileHandlerIO } from "#root/files/FileHandlerIO.ts";
import { knownPaths } from "#root/files/knownPaths.ts";
import { RootLocalization } from "#root/localization/RootLocalization.ts";

/** Marks the line that is ours. */
const mark = "# Daxel Lumaro";

/** Adds the commands `addPath` and `removePath`, with which users of macOS find the product in their terminals. */
export function addMacUserPath(program: Command): void {
  if (process.platform !== "darwin") return;
  const shellProfile = join(homedir(), ".zprofile");
  program
    .command("addPath")
    .description(RootLocalization.translateCli("cli.path.add"))
    .action(() => setUserPath(shellProfile, dirname(knownPaths.exeInstallPath)));
  program
    .command("removePath")
    .description(RootLocalization.translateCli("cli.path.remove"))
    .action(() => setUserPath(shellProfile, undefined));
}

/** Adds the folder to the search path of new terminals, or removes it. Everything else in the file stays. */
export async function setUserPath(shellProfile: string, folder: string | undefined): Promise<void> {
  const text = await FileHandlerIO.readFile(shellProfile).catch((error: unknown) => {
    if (FileHandlerError.isError(error, "file-not-found-error")) return "";
    throw error;
  });
  const lines = text.split("\n").filter((line) => !line.endsWith(mark));
  if (folder !== undefined) lines.splice(-1, 0, `export PATH="$PATH:${folder}" ${mark}`);
  await FileHandlerIO.writeFile(shellProfile, lines.join("\n"));
}
