import { createSend } from "#clients/request/createSend.ts";
import type { BackendInitOptions } from "#common/host/BackendInitOptions.ts";
import { UnexpectedErrors } from "#core/errors/UnexpectedErrors.ts";
import { excludeLocalOverrideApps } from "#root/apps/appPaths.ts";
import { DaxelExtensionMarketplace } from "#root/apps/install/DaxelExtensionMarketplace.ts";
import { AppUpdater } from "#root/apps/updates/AppUpdater.ts";
import { takeAppUpdateInfo } from "#root/apps/updates/updateRecords.ts";
import { getLumaroVersion } from "#root/files/getLumaroVersion.ts";
import { hostServices, type SignInService, type UpdateService } from "#root/HostServices.ts";
import { ProfilesHandler } from "#root/profiles/ProfilesHandler.ts";
import { requestRelaunch } from "#root/quit/relaunch.ts";
import { DesktopMainAuthorization } from "#root/signin/DesktopMainAuthorization.ts";

const checkAgainMs = 4 * 3600 * 1000;

/** Keeps the profile's apps up to date from now on, whenever somebody is signed in. */
export function startAppUpdates(options: BackendInitOptions, signIn: SignInService, painted: Promise<unknown>): void {
  const { services, apps = [], profileName = "default" } = options;
  if (!services) return;
  const { getAccessToken } = signIn;
  const getSender = () => ProfilesHandler.getProfileRenderer()?.launchedRenderer.send;
  const appIds = excludeLocalOverrideApps(
    options,
    apps.map(({ id }) => id),
  );
  const updater = new AppUpdater({
    marketplace: new DaxelExtensionMarketplace(createSend({ addresses: services, getAccessToken }), getLumaroVersion()),
    getAccessToken,
    getAppIds: () => appIds,
    onUpdated: () => getSender()?.onUpdate("update-downloaded"),
    onAppDowngrade: (state) => getSender()?.onAppDowngrade(state),
  });
  hostServices.updates = createUpdateService(updater, async (appId) => {
    const running = apps.find(({ id }) => id === appId);
    return running && takeAppUpdateInfo(profileName, appId, running.version);
  });
  if (appIds.length === 0) return;
  const check = () => painted.then(() => updater.checkForUpdates()).catch(UnexpectedErrors.handle);
  void check();
  setInterval(check, checkAgainMs).unref();
  DesktopMainAuthorization.onUserStateChanged.addListener((accessToken) => {
    if (accessToken) void check();
  });
}

function createUpdateService(updater: AppUpdater, getAppUpdateInfo: UpdateService["getAppUpdateInfo"]): UpdateService {
  return {
    checkForUpdates: () => updater.checkForUpdates(),
    async getPlannedAppUpdates(waitForDownloads) {
      if (waitForDownloads) await updater.finishDownloadingUpdates();
      return updater.getScheduledUpdates();
    },
    getAppUpdateInfo,
    async startAppClose() {},
    async cancelAppClose() {},
    async updateAndRestart() {
      requestRelaunch();
      void ProfilesHandler.terminateProfile({ reason: "update" });
    },
    async rollback(version) {
      throw new Error(`This build can't go back to version ${version}`);
    },
    // Older versions are in place as soon as they are there, like newer ones.
    async finishDowngrades() {},
    finishUpdates: () => updater.finishUpdates(),
  };
}
