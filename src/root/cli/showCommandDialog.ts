import { join } from "node:path";
import type { MessageBoxOptions } from "#common/host/MessageBoxOptions.ts";
import { knownPaths } from "#root/files/knownPaths.ts";
import { HostShell } from "#root/HostShell.ts";

/** Shows a message box of a command, which runs without a profile. */
export async function showCommandDialog(options: MessageBoxOptions): Promise<{ response: number }> {
  const shell = await HostShell.start(join(knownPaths.lumaroProfilesDir, "command"));
  try {
    return await shell.dialogs.showMessageBox(options);
  } finally {
    await shell.quit();
  }
}
