import { mkdtempSync, rmSync } from "node:fs";
import { tmpdir } from "node:os";
import { join } from "node:path";
import type { MessageBoxOptions } from "#common/host/MessageBoxOptions.ts";
import { expectDisplay, HostShell } from "#root/HostShell.ts";

/** Shows a message box of a command, which runs without a profile. */
export async function showCommandDialog(options: MessageBoxOptions): Promise<{ response: number }> {
  expectDisplay();
  // Several commands may ask at once, and a browser shares its folder with no other.
  const folder = mkdtempSync(join(tmpdir(), "lumaro-command-"));
  try {
    const shell = await HostShell.start(folder);
    try {
      return await shell.dialogs.showMessageBox(options);
    } finally {
      await shell.quit();
    }
  } finally {
    rmSync(folder, { recursive: true, force: true, maxRetries: 3 });
  }
}
