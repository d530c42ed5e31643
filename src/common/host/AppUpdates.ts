/** How far an update of the host itself is. */
export type HostUpdateState =
  | "checking-for-update"
  | "update-available"
  | "update-downloaded"
  /** The only newer version is one that the user went back from. */
  | "update-blacklisted"
  /** There is a newer version, and no room for it on the disk. `FrameworkProgress` has the details. */
  | "update-without-room";

/** The id of the host itself in lists of apps. */
export const lumaroAppId = "DaxelLumaro";

export interface FrameworkProgress {
  readonly status: "idle" | "checking" | "downloading" | "downloaded";
  /** While it is being downloaded, and 100 afterwards. */
  readonly percent?: number;
  readonly bytes?: number;
  /** How much room the newer version lacks, in the language of the user. */
  readonly missingRoom?: string;
}

export interface MarketplaceProgress {
  readonly status: "idle" | "downloading" | "downloaded";
  readonly totalItems: number;
  readonly completedItems: number;
  readonly failedItems: number;
}

/** How far the updates of the host and those of its apps are. */
export interface UpdateProgress {
  readonly framework: FrameworkProgress;
  readonly marketplace: MarketplaceProgress;
}

/** `Done`: older versions of apps are downloaded, and a restart puts them in place. */
export const DowngradeState = { Done: "done" } as const;
export type DowngradeState = (typeof DowngradeState)[keyof typeof DowngradeState];

/** A newer version of an app, or of the host, that the next start runs. */
export interface PlannedAppUpdate {
  readonly appId: string;
  readonly appName: string;
  readonly newVersion: string;
  readonly installedVersion?: string;
  readonly newDisplayVersion?: string;
  readonly releaseDate?: string;
  readonly releaseNotesUrl?: string;
}

/** What has become of an update of an app, or of the host, since the profile ran for the last time. */
export interface AppUpdateDetails {
  readonly hasUpdated: boolean;
  readonly rolledBack: boolean;
  readonly rollbackReason?: string;
  readonly version?: string;
  readonly displayVersion?: string;
  readonly releaseNotesUrl?: string;
}
