import { accessSync, constants, existsSync, statfsSync } from "node:fs";
import { join } from "node:path";
import { copyProfileState } from "#root/files/copyProfileState.ts";
import { getSocketPath } from "#root/files/getSocketPath.ts";
import { initializeLumaroDataDirs, knownPaths } from "#root/files/knownPaths.ts";
import { makePrivateFolder } from "#root/files/makePrivateFolder.ts";
import { expectDisplay, HostShell } from "#root/HostShell.ts";
import { LocalizedStartupError } from "#root/StartupError.ts";
import { SingleInstance } from "#shell/SingleInstance.ts";

/** How much room on the disk the start needs, in bytes. */
const minimalRoom = 16e6;
const started = new Map<string, Promise<HostShell | undefined>>();

/**
 * Locks a profile and starts its browser, once however often it is called. `undefined` when the profile runs already: then
 * the running one has come to the front.
 */
export function startProfileShell(profileName: string): Promise<HostShell | undefined> {
  const shell = started.get(profileName) ?? start(profileName);
  started.set(profileName, shell);
  return shell;
}

/**
 * Does so before the command line is read, if that only names a profile: the browser takes longer to start than all else.
 * Any other command line has to be checked first.
 */
export async function startProfileShellAhead(args: readonly string[]): Promise<void> {
  const [option, profileName = "default"] = args;
  const namesProfile = option === "--profile" && args.length === 2 && /^[\w-]{1,64}$/.test(profileName);
  // Code that awaits the shell gets the failure.
  if (args.length === 0 || namesProfile) await startProfileShell(profileName).catch(() => {});
}

/** Models, tokens and the session's data all lie in them. */
function preparePrivateFolders(profileFolder: string): void {
  const { versionedLumaroBaseDataDir } = initializeLumaroDataDirs();
  for (const folder of [versionedLumaroBaseDataDir, profileFolder]) {
    try {
      if (folder === profileFolder) copyProfileState(folder);
      makePrivateFolder(folder);
      accessSync(folder, constants.W_OK);
      if (folder === profileFolder) expectRoomForBrowser(folder);
    } catch (error) {
      throw Object.assign(new LocalizedStartupError("errors.cantWrite", { folder }), { cause: error });
    }
  }
}

/** The browser needs some megabytes for a new profile. Without them it opens a dialog of its own, which helps nobody. */
function expectRoomForBrowser(folder: string): void {
  if (existsSync(join(folder, "Local State"))) return;
  const { bavail, bsize } = statfsSync(folder);
  if (bavail * bsize < minimalRoom) throw new Error(`Only ${bavail * bsize} bytes are free`);
}

async function start(profileName: string): Promise<HostShell | undefined> {
  expectDisplay();
  // A profile has a folder of its own for the browser's session data.
  const folder = join(knownPaths.lumaroProfilesDir, profileName);
  const instance = await SingleInstance.acquire(getSocketPath(`${profileName}-lock`), process.argv.slice(2));
  if (!instance) return undefined;
  try {
    preparePrivateFolders(folder);
  } catch (error) {
    // Another start must get to hear the reason, too.
    await instance.release();
    throw error;
  }
  const shell = await HostShell.start(folder);
  shell.instance = instance;
  shell.app.start("Daxel Lumaro");
  return shell;
}
