/*
 * Connects an AppUpdater to the profile: the marketplace it asks, the apps it looks after and the
 * window that hears of its progress. Checks run after the first paint, at a fixed interval and
 * after each sign-in.
 */
import { createSend } from "#clients/request/createSend.ts";
import type { BackendInitOptions } from "#common/host/BackendInitOptions.ts";
import { UnexpectedErrors } from "#core/errors/UnexpectedErrors.ts";
import { excludeLocalOverrideApps } from "#root/apps/appPaths.ts";
import { DaxelExtensionMarketplace } from "#root/apps/install/DaxelExtensionMarketplace.ts";
import { AppUpdater } from "#root/apps/updates/AppUpdater.ts";
import { getLumaroVersion } from "#root/files/getLumaroVersion.ts";
import type { SignInService } from "#root/HostServices.ts";
import { ProfilesHandler } from "#root/profiles/ProfilesHandler.ts";
import { DesktopMainAuthorization } from "#root/signin/DesktopMainAuthorization.ts";

/** How often to check for new versions of apps while the host runs. */
const checkAgainMs = 4 * 3600 * 1000;

/** Keeps the profile's apps up to date from now on, whenever somebody is signed in. */
export function startAppUpdates(
  options: BackendInitOptions,
  signIn: SignInService,
  painted: Promise<unknown>,
): AppUpdater | undefined {
  const { services, apps = [] } = options;
  if (!services) return undefined;
  const { getAccessToken } = signIn;
  const getSender = () => ProfilesHandler.getProfileRenderer()?.launchedRenderer.send;
  // Worked out once, so the updater looks after the same apps as long as the host runs. Apps
  // overridden by local ones are left out.
  const appIds = excludeLocalOverrideApps(
    options,
    apps.map(({ id }) => id),
  );
  const updater = new AppUpdater({
    marketplace: new DaxelExtensionMarketplace(createSend({ addresses: services, getAccessToken }), getLumaroVersion()),
    getAccessToken,
    getAppIds: () => appIds,
    onDownloading: () => getSender()?.onUpdate("update-available"),
    onUpdated: () => getSender()?.onUpdate("update-downloaded"),
    onAppDowngrade: (state) => getSender()?.onAppDowngrade(state),
  });
  // With no apps nothing is scheduled, but the caller still gets an updater.
  if (appIds.length === 0) return updater;
  // Once `painted` has settled, later checks start without delay. A failed check is reported here
  // and doesn't stop the following ones.
  const check = () => painted.then(() => updater.checkForUpdates()).catch(UnexpectedErrors.handle);
  void check();
  setInterval(check, checkAgainMs).unref();
  // The event also comes without a token, and then there is nothing to check with.
  DesktopMainAuthorization.onUserStateChanged.addListener((accessToken) => {
    if (accessToken) void check();
  });
  return updater;
}
