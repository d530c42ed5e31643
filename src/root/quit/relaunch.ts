import { spawn } from "node:child_process";
import { isPackaged } from "#root/files/getLumaroVersion.ts";
import { knownPaths } from "#root/files/knownPaths.ts";

let relaunchArgs: readonly string[] | undefined;

/** Starts the host again with these arguments when it has ended. */
export function requestRelaunch(args: readonly string[] = process.argv.slice(2)): void {
  relaunchArgs = args;
}

/** The last thing that a process does: what it held is free by now. */
export function relaunchIfRequested(): void {
  if (!relaunchArgs) return;
  // The launcher knows whether another version is there by now.
  if (isPackaged()) {
    const env = { ...process.env, LUMARO_RESTARTS: "1" };
    spawn(knownPaths.exeInstallPath, relaunchArgs, { env, detached: true, stdio: "ignore" }).unref();
    return;
  }
  const script = process.argv.slice(1, 2);
  const command = [...process.execArgv, ...script, ...relaunchArgs];
  spawn(process.execPath, command, { detached: true, stdio: "ignore" }).unref();
}
