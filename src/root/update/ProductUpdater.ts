import { gt } from "semver";
import type { FrameworkProgress, HostUpdateState } from "#common/host/AppUpdates.ts";
import { LogCategory } from "#common/host/LogCategory.ts";
import { Logger } from "#core/logging/Logger.ts";
import { getLumaroVersion } from "#root/files/getLumaroVersion.ts";
import { getInstalledVersions, getNextVersion, switchVersion } from "#root/files/installedVersions.ts";
import { installVersion, NoRoomError } from "./installVersion.ts";
import { RollbackUtils } from "./RollbackUtils.ts";
import { readLatestVersion, type UpdateFeed } from "./updateFeed.ts";

export interface ProductUpdaterProps {
  readonly feed: UpdateFeed;
  onUpdate(state: HostUpdateState): void;
}

/** Keeps the product itself up to date: looks for a newer version, puts it beside the others, and has the next start run it. */
export class ProductUpdater {
  private readonly props: ProductUpdaterProps;
  private state: HostUpdateState | undefined;
  private pendingUpdatePromise: Promise<HostUpdateState | undefined> | undefined;
  private downloadedLumaroVersion: string | undefined;
  private updateToBlacklisted = false;
  private downloadedBytes = 0;
  private totalBytes = 0;
  private missingRoom: string | undefined;

  constructor(props: ProductUpdaterProps) {
    this.props = props;
  }

  /**
   * Gets a newer version if there is one. Callers at the same time share one run. Returns how it ended: `undefined` when this
   * version is the newest. With `updateToBlacklisted` it takes a version that was left before.
   */
  tryUpdate({ updateToBlacklisted = false } = {}): Promise<HostUpdateState | undefined> {
    const pending = this.pendingUpdatePromise;
    if (pending && updateToBlacklisted) {
      // The run that is under way may leave out what somebody has just chosen.
      const tryAgain = () => this.tryUpdate({ updateToBlacklisted });
      return pending.then(tryAgain, tryAgain);
    }
    this.pendingUpdatePromise ??= this.doTryUpdate(updateToBlacklisted).finally(() => {
      this.pendingUpdatePromise = undefined;
    });
    return this.pendingUpdatePromise;
  }

  getFrameworkProgress(): FrameworkProgress {
    switch (this.state) {
      case "checking-for-update":
        return { status: "checking" };
      case "update-available":
        return {
          status: "downloading",
          percent: Math.floor((100 * this.downloadedBytes) / Math.max(this.totalBytes, 1)),
          bytes: this.downloadedBytes,
        };
      case "update-downloaded":
        return { status: "downloaded", percent: 100 };
      default:
        return { status: "idle", missingRoom: this.missingRoom };
    }
  }

  /** The version that is in place for the next start, if this isn't the running one. */
  getPlannedVersion(): string | undefined {
    return this.downloadedLumaroVersion;
  }

  /** Makes the next start run the new version, unless another profile has decided otherwise in the meantime. */
  async finishUpdates(): Promise<void> {
    const version = this.downloadedLumaroVersion;
    if (!version || !gt(version, getNextVersion())) return;
    if (!this.updateToBlacklisted && (await RollbackUtils.isVersionBlacklisted(version))) return;
    switchVersion(version);
    Logger.logInfo(LogCategory.Root, `The next start runs version ${version}`);
  }

  /** The next start runs what it would run without this process. */
  forgetUpdate(): void {
    this.downloadedLumaroVersion = undefined;
  }

  private async doTryUpdate(updateToBlacklisted: boolean): Promise<HostUpdateState | undefined> {
    this.missingRoom = undefined;
    try {
      // A version that is there already stays offered meanwhile.
      if (!this.downloadedLumaroVersion) this.enter("checking-for-update");
      const latest = await readLatestVersion(this.props.feed);
      const { version } = latest;
      // What was offered before may have been taken back since.
      if (version !== this.downloadedLumaroVersion) this.forgetUpdate();
      if (!gt(version, getLumaroVersion())) return this.rest(undefined);
      if (!updateToBlacklisted && (await RollbackUtils.isVersionBlacklisted(version))) {
        Logger.logInfo(LogCategory.Root, `Available update is for a blacklisted ${version}, skipping update`);
        return this.rest("update-blacklisted");
      }
      if (!getInstalledVersions().includes(version)) {
        this.totalBytes = latest.size;
        await installVersion(this.props.feed.url, latest, (bytes) => {
          this.downloadedBytes = bytes;
          if (this.state !== "update-available") this.enter("update-available");
        });
      }
      this.downloadedLumaroVersion = version;
      this.updateToBlacklisted = updateToBlacklisted;
      return this.rest("update-downloaded");
    } catch (error) {
      if (error instanceof NoRoomError) this.missingRoom = error.message;
      this.rest(this.downloadedLumaroVersion ? "update-downloaded" : undefined);
      throw error;
    }
  }

  private enter(state: HostUpdateState): void {
    this.state = state;
    this.props.onUpdate(state);
  }

  private rest(state: HostUpdateState | undefined): HostUpdateState | undefined {
    if (state && state !== this.state) this.enter(state);
    this.state = state;
    return state;
  }
}
