/** How far an update of the host itself is. */
export type HostUpdateState =
  | "checking-for-update"
  | "update-available"
  | "update-downloaded"
  /** The only newer version is one that the user went back from. */
  | "update-blacklisted";

/** `Done`: older versions of apps are downloaded, and a restart puts them in place. */
export const DowngradeState = { Done: "done" } as const;
export type DowngradeState = (typeof DowngradeState)[keyof typeof DowngradeState];

/** A newer version of an app that is put in place when the host ends. */
export interface PlannedAppUpdate {
  readonly appId: string;
  readonly appName: string;
  readonly newVersion: string;
  readonly newDisplayVersion?: string;
  readonly releaseDate?: string;
  readonly releaseNotesUrl?: string;
}

/** What became of an app's update at the end of the last run. */
export interface AppUpdateDetails {
  readonly hasUpdated: boolean;
  readonly rolledBack: boolean;
  readonly rollbackReason?: string;
  readonly version?: string;
  readonly displayVersion?: string;
  readonly releaseNotesUrl?: string;
  readonly minLumaroVersion?: string;
  readonly currentLumaroVersion?: string;
}
