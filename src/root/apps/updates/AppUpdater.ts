import { rm } from "node:fs/promises";
import { lt } from "semver";
import { DowngradeState, type MarketplaceProgress, type PlannedAppUpdate } from "#common/host/AppUpdates.ts";
import { LogCategory } from "#common/host/LogCategory.ts";
import { CorvaneError } from "#core/errors/CorvaneError.ts";
import { Logger } from "#core/logging/Logger.ts";
import { timeoutResolve } from "#core/time/timeoutResolve.ts";
import { resolveEnglishAppTitle } from "#root/apps/createAppResources.ts";
import type { DaxelExtensionMarketplace, ExtensionVersionInfo } from "#root/apps/install/DaxelExtensionMarketplace.ts";
import { findLocalVersion, InstalledApps } from "#root/apps/install/InstalledApps.ts";
import { postInstallTelemetry } from "#root/apps/install/postInstallTelemetry.ts";
import { knownPaths } from "#root/files/knownPaths.ts";
import { clearFailedAppUpdate, recordFailedAppUpdate, recordInstalledUpdate } from "./updateRecords.ts";

interface ScheduledApp {
  readonly versionInfo: ExtensionVersionInfo;
  status: "downloading" | "downloaded" | "failed";
  /** In whose place the new version is. */
  previousVersion?: string;
  /** Resolves in any case, once the version is in place or has failed. */
  readonly done: Promise<void>;
}

export interface AppUpdaterProps {
  readonly marketplace: DaxelExtensionMarketplace;
  /** Returns the token with its type in front; "" while nobody is signed in. */
  getAccessToken(): Promise<string>;
  /** The apps to keep up to date. */
  getAppIds(): readonly string[];
  /** The download of a version begins. */
  onDownloading(): void;
  /** The next start runs another version. */
  onUpdated(): void;
  /** Older versions are in place, which the next start runs. */
  onAppDowngrade(state: DowngradeState): void;
}

/** What a host that ends waits for at most. The next one goes on with what has come. */
const maxWaitAtQuitMs = 3000;

/**
 * Keeps the installed apps up to date. A new version is put in place as soon as it is there: running profiles keep theirs,
 * and have the new one from their next start.
 */
export class AppUpdater {
  /** Keyed by app id. They stay until the host ends, since the running profile has the version before. */
  private readonly scheduledApps = new Map<string, ScheduledApp>();
  private readonly props: AppUpdaterProps;

  constructor(props: AppUpdaterProps) {
    this.props = props;
  }

  /** Begins to download what is newer, and what takes the place of deprecated versions. Never rejects. */
  async checkForUpdates(): Promise<void> {
    const { marketplace, getAccessToken, getAppIds } = this.props;
    const accessToken = await getAccessToken();
    if (!accessToken) return;
    for (const appId of getAppIds()) {
      const versionInfo = await marketplace.queryUpdateVersion(accessToken, appId);
      if (!versionInfo || this.isScheduled(versionInfo)) continue;
      const app: ScheduledApp = {
        versionInfo,
        status: "downloading",
        done: this.update(versionInfo).then(
          (previousVersion) => {
            app.status = "downloaded";
            app.previousVersion = previousVersion;
            if (previousVersion) this.tellOfUpdate(versionInfo.version, previousVersion);
          },
          () => {
            app.status = "failed";
          },
        ),
      };
      this.scheduledApps.set(appId, app);
      this.props.onDownloading();
    }
  }

  /** The versions that the next start runs. */
  getScheduledUpdates(): PlannedAppUpdate[] {
    return [...this.scheduledApps.values()]
      .filter(({ status }) => status === "downloaded")
      .map(({ previousVersion, versionInfo: { appId, version, displayVersion, releaseDate, releaseNotesUrl } }) => ({
        appId,
        appName: resolveEnglishAppTitle(appId),
        installedVersion: previousVersion,
        newVersion: version,
        newDisplayVersion: displayVersion ?? undefined,
        releaseDate: releaseDate ?? undefined,
        releaseNotesUrl: releaseNotesUrl ?? undefined,
      }));
  }

  getMarketplaceProgress(): MarketplaceProgress {
    const apps = [...this.scheduledApps.values()];
    const count = (wanted: ScheduledApp["status"]) => apps.filter(({ status }) => status === wanted).length;
    const [totalItems, completedItems, failedItems] = [apps.length, count("downloaded"), count("failed")];
    const isDone = completedItems + failedItems === totalItems;
    const status = totalItems === 0 ? "idle" : isDone ? "downloaded" : "downloading";
    return { status, totalItems, completedItems, failedItems };
  }

  /** Waits for the downloads that have begun. */
  async finishDownloadingUpdates(): Promise<void> {
    await Promise.all(Array.from(this.scheduledApps.values(), ({ done }) => done));
  }

  /** Waits for them a moment. */
  async finishUpdates(): Promise<void> {
    await timeoutResolve(this.finishDownloadingUpdates(), maxWaitAtQuitMs, undefined);
  }

  private isScheduled({ appId, version }: ExtensionVersionInfo): boolean {
    const scheduled = this.scheduledApps.get(appId);
    return scheduled !== undefined && scheduled.status !== "failed" && scheduled.versionInfo.version === version;
  }

  private tellOfUpdate(version: string, previousVersion: string): void {
    if (lt(version, previousVersion)) this.props.onAppDowngrade(DowngradeState.Done);
    this.props.onUpdated();
  }

  /** Returns the version in whose place the new one is; `undefined` when there was nothing to do. Its failures are logged. */
  private async update(versionInfo: ExtensionVersionInfo): Promise<string | undefined> {
    const { appId, version, displayVersion, releaseNotesUrl } = versionInfo;
    let archive: string;
    try {
      archive = await this.props.marketplace.downloadVersion(versionInfo, knownPaths.appUpdateStagingDir);
    } catch (error) {
      // The connection may be gone. The next check tries again.
      logFailure(`Failed to finish download for app '${appId}'`, error);
      throw error;
    }
    try {
      const previousVersion = await findLocalVersion(appId);
      // Somebody may have removed the app, or another profile been quicker.
      if (!previousVersion || previousVersion === version) return undefined;
      const result = await InstalledApps.install({ from: archive, overwrite: true, expected: { appId, version } });
      await recordInstalledUpdate(appId, {
        version,
        displayVersion: displayVersion ?? undefined,
        releaseNotesUrl: releaseNotesUrl ?? undefined,
      });
      await clearFailedAppUpdate(appId);
      await postInstallTelemetry(result, "update");
      Logger.logInfo(LogCategory.Common, `Updated '${appId}'`, { previousVersion, version });
      return previousVersion;
    } catch (error) {
      // Another profile was quicker, and has removed the archive.
      if ((await findLocalVersion(appId)) === version) return undefined;
      logFailure(`Failed to update '${appId}' to ${version}`, error);
      await recordFailedAppUpdate(appId, version, CorvaneError.getErrorMessage(error));
      throw error;
    } finally {
      await rm(archive, { force: true });
    }
  }
}

function logFailure(message: string, error: unknown): void {
  Logger.logError(LogCategory.Common, message, { error: CorvaneError.getErrorMessage(error) });
}
