import { accessSync, constants, mkdtempSync, rmSync } from "node:fs";
import { tmpdir } from "node:os";
import { join } from "node:path";
import type { MessageBoxOptions } from "#common/host/MessageBoxOptions.ts";
import { knownPaths } from "#root/files/knownPaths.ts";
import { makePrivateFolder } from "#root/files/makePrivateFolder.ts";
import { HostShell } from "#root/HostShell.ts";

/** Shows a message box of a command, which runs without a profile. */
export async function showCommandDialog(options: MessageBoxOptions): Promise<{ response: number }> {
  const folder = makeSessionFolder();
  const shell = await HostShell.start(folder);
  try {
    return await shell.dialogs.showMessageBox(options);
  } finally {
    await shell.quit();
    if (folder !== usualFolder()) rmSync(folder, { recursive: true, force: true });
  }
}

const usualFolder = () => join(knownPaths.lumaroProfilesDir, "command");

/** The box may say that nothing can be written to the usual one. */
function makeSessionFolder(): string {
  const folder = usualFolder();
  try {
    makePrivateFolder(folder);
    accessSync(folder, constants.W_OK);
    return folder;
  } catch {
    return mkdtempSync(join(tmpdir(), "lumaro-"));
  }
}
