import { lt } from "semver";
import { type HostUpdateState, lumaroAppId, type PlannedAppUpdate } from "#common/host/AppUpdates.ts";
import type { BackendInitOptions } from "#common/host/BackendInitOptions.ts";
import { LogCategory } from "#common/host/LogCategory.ts";
import { CorvaneError } from "#core/errors/CorvaneError.ts";
import { Logger } from "#core/logging/Logger.ts";
import { migrateShortcuts } from "#root/apps/install/createDesktopShortcut.ts";
import type { AppUpdater } from "#root/apps/updates/AppUpdater.ts";
import { recordFailedAppUpdate, takeAppUpdateInfo } from "#root/apps/updates/updateRecords.ts";
import { getLumaroVersion, isPackaged } from "#root/files/getLumaroVersion.ts";
import {
  endTrial,
  getInstalledVersions,
  removeOldVersions,
  switchVersion,
  takeFailedVersion,
} from "#root/files/installedVersions.ts";
import type { UpdateService } from "#root/HostServices.ts";
import { RootLocalization } from "#root/localization/RootLocalization.ts";
import { ProfilesHandler } from "#root/profiles/ProfilesHandler.ts";
import { requestRelaunch } from "#root/quit/relaunch.ts";
import { NoRoomError } from "#root/update/installVersion.ts";
import { ProductUpdater } from "#root/update/ProductUpdater.ts";
import { RollbackUtils } from "#root/update/RollbackUtils.ts";
import { isUpdateConfigFilePresent, readUpdateFeed } from "#root/update/updateFeed.ts";

/** How often to check for a new version while the host runs. */
const checkAgainMs = 4 * 3600 * 1000;
const noApps = { status: "idle", totalItems: 0, completedItems: 0, failedItems: 0 } as const;

/** Updates the host itself, if this build can do that, and the profile's apps, if there are any. */
export async function createUpdateService(
  options: BackendInitOptions,
  apps: AppUpdater | undefined,
): Promise<UpdateService> {
  const { profileName = "default" } = options;
  const product = await createProductUpdater();
  let hasStarted = false;
  /** What the page wants the host to close for, once nobody objects. */
  let closeSource: string | undefined;

  const restart = (reason: string): void => {
    requestRelaunch();
    void ProfilesHandler.terminateProfile({ reason });
  };
  const checkInBackground = () =>
    product?.tryUpdate().catch((error: unknown) => {
      // The server may be out of reach. The next check tries again.
      const details = { error: CorvaneError.getErrorMessage(error) };
      Logger.logWarning(LogCategory.Root, "The host couldn't be updated", details);
      // That doesn't pass by itself.
      if (error instanceof NoRoomError) tellPage("update-without-room");
    });
  const getPlannedProductUpdate = (): PlannedAppUpdate[] => {
    const newVersion = product?.getPlannedVersion();
    const installedVersion = getLumaroVersion();
    return newVersion ? [{ appId: lumaroAppId, appName: "Lumaro", newVersion, installedVersion }] : [];
  };

  return {
    /** Only now, so that looking for updates takes nothing from the start. */
    async notifyStarted() {
      // The page says so again when it is reloaded.
      if (!isPackaged() || hasStarted) return;
      hasStarted = true;
      try {
        endTrial();
        await refuseFailedVersion();
        const { latestVersion } = await RollbackUtils.readRollbackInfo();
        await RollbackUtils.saveCurrentInstallation();
        if (latestVersion !== getLumaroVersion()) await migrateShortcuts();
        removeOldVersions(await RollbackUtils.getBlacklistedVersions());
      } catch (error) {
        // Somebody else may own the folder. The host runs all the same.
        Logger.logError(LogCategory.Root, error);
      }
      void checkInBackground();
      setInterval(checkInBackground, checkAgainMs).unref();
    },
    async checkForUpdates(checkOptions) {
      await apps?.checkForUpdates();
      return product?.tryUpdate(checkOptions);
    },
    getUpdateProgress: () => ({
      framework: product?.getFrameworkProgress() ?? { status: "idle" },
      marketplace: apps?.getMarketplaceProgress() ?? noApps,
    }),
    async getPlannedAppUpdates(waitForDownloads) {
      if (waitForDownloads) await apps?.finishDownloadingUpdates();
      return [...getPlannedProductUpdate(), ...(apps?.getScheduledUpdates() ?? [])];
    },
    async getAppUpdateInfo(appId) {
      if (appId === lumaroAppId) return takeAppUpdateInfo(profileName, appId, getLumaroVersion());
      const running = options.apps?.find(({ id }) => id === appId);
      return running && takeAppUpdateInfo(profileName, appId, running.version);
    },
    startAppClose(source) {
      closeSource = source;
    },
    cancelAppClose() {
      closeSource = undefined;
    },
    updateAndRestart() {
      restart(closeSource ?? "update");
    },
    getEarlierVersions,
    async rollback(version) {
      if (!getEarlierVersions().includes(version)) throw new Error(`There is no version ${version} to go back to`);
      // The present version is refused only once the other one is in place.
      switchVersion(version);
      product?.forgetUpdate();
      await RollbackUtils.blacklistVersion(getLumaroVersion());
      restart("rollback");
    },
    async finishUpdates() {
      await product?.finishUpdates();
      await apps?.finishUpdates();
    },
  };
}

/** `undefined` for a build that doesn't update itself. */
async function createProductUpdater(): Promise<ProductUpdater | undefined> {
  if (!isPackaged()) return undefined;
  try {
    if (await isUpdateConfigFilePresent()) {
      return new ProductUpdater({ feed: readUpdateFeed(), onUpdate: tellPage });
    }
    Logger.logTrace(LogCategory.Root, "Lumaro updater: app-update.yml not found.");
  } catch (error) {
    // Without updates the host is of use, too.
    Logger.logError(LogCategory.Root, error);
  }
  return undefined;
}

function tellPage(state: HostUpdateState): void {
  ProfilesHandler.getProfileRenderer()?.launchedRenderer.send.onUpdate(state);
}

function getEarlierVersions(): string[] {
  const running = getLumaroVersion();
  if (!isPackaged()) return [];
  return getInstalledVersions().filter((version) => lt(version, running) && RollbackUtils.isVersionSupported(version));
}

/** Marks a version that didn't start, so that it isn't tried again by itself, and shows that to people. */
async function refuseFailedVersion(): Promise<void> {
  const failed = takeFailedVersion();
  if (!failed) return;
  Logger.logError(LogCategory.Root, `Version ${failed} didn't start, and was taken back`);
  await RollbackUtils.blacklistVersion(failed);
  const reason = RootLocalization.translate("appUpdates.didNotStart", { version: failed });
  await recordFailedAppUpdate(lumaroAppId, failed, reason);
}
