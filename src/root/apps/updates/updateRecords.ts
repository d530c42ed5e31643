import { lt } from "semver";
import type { AppUpdateDetails } from "#common/host/AppUpdates.ts";
import { LogCategory } from "#common/host/LogCategory.ts";
import { CorvaneError } from "#core/errors/CorvaneError.ts";
import { Logger } from "#core/logging/Logger.ts";
import { getMembers, readSharedState, updateSharedState } from "#root/settings/SharedState.ts";

/** Entries of the state that all profiles share, each by the ids of apps. */
const failedEntry = "failedAppUpdates";
const installedEntry = "installedAppUpdates";
const seenEntry = "seenAppVersions";

/** What the marketplace says of an installed version. */
export interface InstalledUpdate {
  readonly version: string;
  readonly displayVersion?: string;
  readonly releaseNotesUrl?: string;
}

/** The update that failed to install, by app id. */
export async function readFailedAppUpdates(): Promise<Readonly<Record<string, unknown>>> {
  return getMembers((await readSharedState())?.[failedEntry]);
}

/** Records that an app stays at its version, and why. People see it at the next start. Never rejects. */
export async function recordFailedAppUpdate(appId: string, version: string, reason: string): Promise<void> {
  const message = `Failed to record failed update for '${appId}'`;
  await tryToWrite(message, failedEntry, (failed) => ({ ...failed, [appId]: { version, reason } }));
  Logger.logInfo(LogCategory.Common, `Recorded failed update for '${appId}'`, { version, reason });
}

/** Never rejects. */
export async function clearFailedAppUpdate(appId: string): Promise<void> {
  if (!Object.hasOwn(await readFailedAppUpdates().catch(() => ({})), appId)) return;
  const message = `Failed to clear failed update record for '${appId}'`;
  await tryToWrite(message, failedEntry, ({ [appId]: _, ...others }) => others);
}

/** Keeps what people may want to know of a new version once they have it. */
export async function recordInstalledUpdate(appId: string, update: InstalledUpdate): Promise<void> {
  const message = `Failed to record the update of '${appId}'`;
  await tryToWrite(message, installedEntry, (installed) => ({ ...installed, [appId]: update }));
}

/**
 * What has changed since the profile ran an app for the last time: another version, or an update that failed. Says so once.
 * `version` is the one that the profile runs now.
 */
export async function takeAppUpdateInfo(
  profileName: string,
  appId: string,
  version: string,
): Promise<AppUpdateDetails | undefined> {
  const state = (await readSharedState()) ?? {};
  const seenByProfile = getMembers(getMembers(state[seenEntry])[profileName]);
  const seen = seenByProfile[appId];
  if (seen !== version)
    await tryToWrite(`Failed to note the version of '${appId}'`, seenEntry, (profiles) => ({
      ...profiles,
      [profileName]: { ...getMembers(profiles[profileName]), [appId]: version },
    }));
  const { reason } = getMembers(getMembers(state[failedEntry])[appId]);
  if (typeof reason === "string") {
    await clearFailedAppUpdate(appId);
    return { hasUpdated: true, rolledBack: true, rollbackReason: reason, version };
  }
  if (typeof seen !== "string" || !lt(seen, version)) return undefined;
  const installed = getMembers(getMembers(state[installedEntry])[appId]);
  const getText = (name: string) => {
    const text = installed.version === version ? installed[name] : undefined;
    return typeof text === "string" ? text : undefined;
  };
  return {
    hasUpdated: true,
    rolledBack: false,
    version,
    displayVersion: getText("displayVersion"),
    releaseNotesUrl: getText("releaseNotesUrl"),
  };
}

async function tryToWrite(
  message: string,
  entry: string,
  change: (members: Readonly<Record<string, unknown>>) => object,
): Promise<void> {
  try {
    await updateSharedState((state) => ({ ...state, [entry]: change(getMembers(state[entry])) }));
  } catch (error) {
    Logger.logWarning(LogCategory.Common, message, { error: CorvaneError.getErrorMessage(error) });
  }
}
