import { spawn } from "node:child_process";
import { once } from "node:events";
import { findChromium } from "#shell/findChromium.ts";
import { openWithSystem } from "#shell/openWithSystem.ts";

/** Shows an address in the person's browser, or in the one that draws our windows when the system knows none. */
export async function openBrowser(address: string): Promise<void> {
  try {
    await openWithSystem(address);
  } catch (error) {
    const chromium = findChromium();
    if (!chromium) throw error;
    // Chromium's sandbox refuses the superuser.
    const switches = process.getuid?.() === 0 ? ["--no-sandbox"] : [];
    const child = spawn(chromium, [...switches, "--no-first-run", address], { stdio: "ignore", detached: true });
    await once(child, "spawn");
    child.unref();
  }
}
