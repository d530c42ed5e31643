import { randomUUID } from "node:crypto";
import { existsSync } from "node:fs";
import { mkdir, readdir, readlink, realpath, rename, rm, stat, utimes } from "node:fs/promises";
import { dirname, join, resolve } from "node:path";
import { gt, lt } from "semver";
import { LogCategory } from "#common/host/LogCategory.ts";
import { CorvaneError } from "#core/errors/CorvaneError.ts";
import { Logger } from "#core/logging/Logger.ts";
import { exchangeLink } from "#root/files/exchangeLink.ts";
import { getLumaroVersion } from "#root/files/getLumaroVersion.ts";
import { knownPaths } from "#root/files/knownPaths.ts";
import { withFileLock } from "#root/files/withFileLock.ts";
import { type AppDetails, getAppDetailsFromDirectory, getAppDetailsFromZip } from "./appDetails.ts";
import { resolveIncrementalUpdatePolicy, syncDirectoryPreservingIdentity } from "./syncDirectory.ts";
import { unpackArchive } from "./unpackArchive.ts";

export interface InstallOptions {
  /** The path of the archive. */
  readonly from: string;
  /** Installs the app also in place of the same version or a newer one. */
  readonly overwrite?: boolean;
  /** Installs also what needs a newer host. */
  readonly ignoreLumaroCompatibility?: boolean;
  /** What was asked for. An archive that holds something else is refused. */
  readonly expected?: { readonly appId: string; readonly version?: string };
}

export interface InstallResult {
  readonly appId: string;
  readonly version: string;
  /** Absent when the app wasn't installed before. */
  readonly previousVersion?: string;
}

/** How long one profile waits for another that installs the same app. */
const patienceMs = 10_000;

/** What no link has named for so long isn't run by any profile. */
const keptMs = 7 * 24 * 3600 * 1000;

/**
 * The installed apps of this user. Each is a link to the folder of one version, in `.versions/`. A profile follows the links
 * at its start only: installing another version changes nothing for those that run.
 */
export const InstalledApps = {
  /** Unpacks an archive next to the installed versions of the app, and points the app's link to it. */
  async install(options: InstallOptions): Promise<InstallResult> {
    const { from, expected } = options;
    const details = await getAppDetailsFromZip(from);
    const { appId, version } = details;
    if (expected) checkExpected(details, expected);
    await InstalledApps.findReplacedVersion(details, options);
    const link = getLink(appId);
    const onLost = (message: string, error: unknown) =>
      Logger.logWarning(LogCategory.Root, message, { appId, error: CorvaneError.getErrorMessage(error) });
    await mkdir(getVersionsFolder(appId), { recursive: true });
    return withFileLock(getVersionsFolder(appId), { patienceMs, onLost }, async () => {
      // Another process may have installed it meanwhile.
      const previousVersion = await InstalledApps.findReplacedVersion(details, options);
      const folder = await unpackVersion(from, details);
      const left = await findTarget(link);
      // A folder of an earlier kind of installation becomes a version like any other.
      if (existsSync(link) && !left)
        await rename(link, join(getVersionsFolder(appId), `${previousVersion}-${randomUUID()}`));
      const policy = process.platform === "win32" ? resolveIncrementalUpdatePolicy(details) : undefined;
      if (left && policy) {
        await syncDirectoryPreservingIdentity(folder, left, policy);
      } else {
        exchangeLink(link, folder);
        if (left) await markAsLeft(left);
      }
      await removeOldVersions();
      return { appId, version, previousVersion };
    });
  },

  /**
   * Removes an app for all profiles from their next start on, and returns its id. `name` is the id in any letter case. Works
   * also for an app whose files are damaged.
   */
  async remove(name: string): Promise<string> {
    const ids = [...new Set((await Promise.all(installDirs().map(readAppNames))).flat())];
    const appId = ids.find((id) => id === name) ?? ids.find((id) => id.toLowerCase() === name.toLowerCase());
    if (appId === undefined)
      throw new Error(`No app "${name}" is installed. Installed apps: ${ids.join(", ") || "none"}`);
    for (const installDir of installDirs()) {
      const link = join(installDir, appId);
      const left = await findTarget(link);
      await rm(link, { recursive: true, force: true });
      if (left) await markAsLeft(left);
    }
    await removeOldVersions();
    return appId;
  },

  /** The version in whose place the app would be installed. Throws when it can't be installed here. */
  async findReplacedVersion(
    details: AppDetails,
    { overwrite, ignoreLumaroCompatibility }: Pick<InstallOptions, "overwrite" | "ignoreLumaroCompatibility">,
  ): Promise<string | undefined> {
    if (!ignoreLumaroCompatibility) checkCompatibility(details);
    const { appId, version } = details;
    const previousVersion = await findLocalVersion(appId);
    if (previousVersion && !overwrite && !gt(version, previousVersion))
      throw new Error(`${appId} ${previousVersion} is installed already. Use --overwrite to replace it by ${version}.`);
    return previousVersion;
  },

  /** The details of all installed apps, with their folders. One that can't be read is left out. */
  async list(): Promise<(AppDetails & { readonly folder: string })[]> {
    const apps = new Map<string, AppDetails & { readonly folder: string }>();
    for (const installDir of installDirs()) {
      for (const name of await readAppNames(installDir)) {
        if (apps.has(name)) continue;
        const details = await readInstalled(join(installDir, name));
        if (details?.appId === name) apps.set(name, details);
      }
    }
    return [...apps.values()];
  },
};

/** The version of an installed app; `undefined` when it isn't installed. */
export async function findLocalVersion(appId: string): Promise<string | undefined> {
  for (const installDir of installDirs()) {
    const details = await readInstalled(join(installDir, appId));
    if (details) return details.version;
  }
  return undefined;
}

/** An app in the first one hides its namesake in the second. */
function installDirs(): readonly string[] {
  return [knownPaths.appInstallDir, knownPaths.oldAppInstallDir];
}

async function readAppNames(installDir: string): Promise<string[]> {
  const names = await readdir(installDir).catch(() => []);
  return names.filter((name) => !name.startsWith(".")).sort();
}

async function readInstalled(path: string): Promise<(AppDetails & { readonly folder: string }) | undefined> {
  try {
    const folder = await realpath(path);
    return { ...(await getAppDetailsFromDirectory(folder)), folder };
  } catch (error) {
    if (existsSync(path)) {
      const details = { path, error: CorvaneError.getErrorMessage(error) };
      Logger.logWarning(LogCategory.Root, "An installed app can't be read", details);
    }
    return undefined;
  }
}

function checkExpected({ appId, version }: AppDetails, expected: { appId: string; version?: string }): void {
  if (appId === expected.appId && version === (expected.version ?? version)) return;
  const asked = [expected.appId, expected.version].filter(Boolean).join(" ");
  throw new Error(`The archive holds ${appId} ${version} instead of ${asked}`);
}

function checkCompatibility({ appId, version, minLumaroVersion }: AppDetails): void {
  if (!minLumaroVersion || !lt(getLumaroVersion(), minLumaroVersion)) return;
  throw new Error(`${appId} ${version} needs Lumaro ${minLumaroVersion} or later, and this is ${getLumaroVersion()}`);
}

function getLink(appId: string): string {
  return join(knownPaths.appInstallDir, appId);
}

function getVersionsFolder(appId: string): string {
  return join(knownPaths.appInstallDir, ".versions", appId);
}

/** The folder of a version that is there already may be in use: the new one gets a name of its own. */
async function unpackVersion(archive: string, { appId, version }: AppDetails): Promise<string> {
  const folder = join(getVersionsFolder(appId), version);
  const unpacked = `${folder}-${randomUUID()}`;
  await unpackArchive(archive, unpacked);
  if (existsSync(folder)) return unpacked;
  await rename(unpacked, folder);
  return folder;
}

/** Where a link leads; `undefined` when there is no link. */
async function findTarget(link: string): Promise<string | undefined> {
  const target = await readlink(link).catch(() => undefined);
  return target && resolve(dirname(link), target);
}

/** Notes the time at which the folder was left: from now on it gets old. */
async function markAsLeft(folder: string): Promise<void> {
  const now = new Date();
  await utimes(folder, now, now).catch(() => {});
}

/** Removes what all apps have left, also those that aren't installed any more. */
async function removeOldVersions(): Promise<void> {
  for (const appId of await readAppNames(join(knownPaths.appInstallDir, ".versions"))) {
    // The same folder can have several paths.
    const current = await realpath(getLink(appId)).catch(() => undefined);
    const folder = getVersionsFolder(appId);
    // Locks of other processes lie there too, and go at any moment.
    for (const name of await readdir(folder).catch(() => [])) {
      const path = join(folder, name);
      try {
        if ((await realpath(path)) === current || Date.now() - (await stat(path)).mtimeMs < keptMs) continue;
        await rm(path, { recursive: true });
      } catch (error) {
        const details = { path, error: CorvaneError.getErrorMessage(error) };
        Logger.logWarning(LogCategory.Root, "An old version of an app could not be removed", details);
      }
    }
  }
}
