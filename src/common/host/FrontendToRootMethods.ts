import type { AppUpdateDetails, HostUpdateState, PlannedAppUpdate, UpdateProgress } from "./AppUpdates.ts";
import type { DaxelCacheEntry, VarnixCacheEntry } from "./DaxelCacheEntry.ts";
import type { ThemePreference } from "./FrontendInitOptions.ts";
import type { HostStatus } from "./HostStatus.ts";
import type { LogRecordProps } from "./LogRecordProps.ts";
import type { NetworkReport } from "./NetworkReport.ts";
import type { PreferenceGroup } from "./PreferenceGroup.ts";
import type { AnalyticsEvent, TelemetryEvent } from "./telemetryRecords.ts";

export interface RestartRequest {
  /** Whether the user is asked first. */
  readonly showShellDialog?: boolean;
  /** Why the page asks. */
  readonly requestType?: string;
}

export interface SignedInUser {
  readonly id: string;
  readonly displayName?: string;
  readonly email?: string;
  readonly givenName?: string;
  readonly surname?: string;
  readonly organizationName?: string;
  /** The number of the customer that the user's organisation belongs to. */
  readonly ultimateSite?: string;
}

/** What the page may ask of the root. A failure reaches the page as an error. */
export interface FrontendToRootMethods {
  /** Starts backend and page again. Without a request the user is asked. */
  restartProfile(request?: RestartRequest): Promise<void>;
  /** Starts the host itself again. */
  relaunch(): Promise<void>;
  toggleWindowMaximized(): Promise<void>;
  /** Pastes into the text field that has the focus. The page itself may not read the clipboard. */
  paste(): Promise<void>;
  /** Does nothing unless developer support is on. */
  openDevTools(): Promise<void>;
  /** Over the window. Texts that are localization keys are translated. */
  showErrorBox(errorTitle: string, errorMessage: string): Promise<void>;
  /** The window follows the theme. */
  onThemeChanged(theme: ThemePreference): Promise<void>;
  /** Writes what the page has stored to the disk. */
  flushStorageData(): Promise<void>;
  getHostStatus(): Promise<HostStatus>;
  /** Returns values keyed by name, such as "General/theme". Preferences without a value and a default are absent. */
  getAllUserPreferences(): Promise<Readonly<Record<string, unknown>>>;
  /** Only those that the user has chosen, without any defaults. */
  getStoredUserPreferences(): Promise<Readonly<Record<string, unknown>>>;
  /** What there is to prefer, for dialogs that edit it. */
  getPreferenceGroups(): Promise<readonly PreferenceGroup[]>;
  /** Stores what has changed. `null` brings a preference back to its default. Fails, and stores nothing, when one is invalid. */
  saveUserPreferences(changes: Readonly<Record<string, unknown>>): Promise<void>;

  /** What the startup app may ask for, such as "camera", each with whether the user has granted it. */
  getUserPermissions(): Promise<Readonly<Record<string, boolean>>>;
  /** Grants permissions, or takes them back: then the app has to ask again. */
  saveUserPermissions(changes: Readonly<Record<string, boolean>>): Promise<void>;

  logMessage(record: LogRecordProps): Promise<void>;
  /** Asks where to save the logs as an archive, and writes it. */
  collectLogs(): Promise<{ readonly canceled: boolean; readonly filePath?: string }>;
  /** Asks for pictures that go into the next archive. */
  selectScreenshotsForLogs(): Promise<{ readonly canceled: boolean; readonly filePaths: readonly string[] }>;
  /** Forgets the pictures that were chosen for the next archive. */
  clearScreenshotsForLogs(): Promise<void>;
  /** Opens the log with the program that the system uses for it. Tells whether it could. */
  openLogFileInDevMode(): Promise<boolean>;
  /** Finds out which hosts of the product can't be reached, and why. */
  getNetworkReport(): Promise<NetworkReport>;
  /** Records an event, if this machine records any. */
  postTelemetry(event: TelemetryEvent): Promise<void>;
  trackInternalAnalyticsEvent(event: AnalyticsEvent): Promise<void>;
  /** Records what people do with an app. */
  trackAnalyticsEvent(appId: string, event: AnalyticsEvent): Promise<void>;
  /** A moment of the start, in seconds. */
  recordMetric(name: string, seconds: number, properties?: Readonly<Record<string, unknown>>): Promise<void>;
  /** Whether the page shows the errors that come on `unhandledBackendErrorChannel`. */
  notifyBackendErrorHandlerReady(ready: boolean): Promise<void>;

  /** The texts of a namespace in a language; an empty object when there are none. */
  getLocalizationNamespace(language: string, namespace: string): Promise<object>;
  /** Loads the texts of these apps, the startup app first. */
  registerAppLocalization(appIds: readonly string[]): Promise<void>;
  /** Signs the user in with the system's browser. Resolves when that is done. */
  signIn(): Promise<void>;
  /** Makes `signIn` reject: the user doesn't go on in the browser. */
  cancelSignIn(): Promise<void>;
  /** The address that `signIn` has opened, for a browser that shows nothing; `undefined` while nobody signs in. */
  getSignInAddress(): Promise<string | undefined>;
  /** Signs in with what the last run has kept, without asking anybody. Nothing happens when that fails. */
  signInSilent(): Promise<void>;
  signOut(): Promise<void>;
  /**
   * Returns the token with its type in front, as in "Bearer abc"; "" when no user is signed in. `refused` is a token that a
   * service doesn't take any more: then another one is got, or nobody is signed in any longer.
   */
  getAccessToken(refused?: string): Promise<string>;
  /** `undefined` when there is no access token. */
  getAccessTokenExpiry(): Promise<Date | undefined>;
  /** `undefined` when no user is signed in. */
  getUser(): Promise<SignedInUser | undefined>;
  /** Tests the internet access, and returns whether there is any. */
  checkConnection(): Promise<boolean>;
  /** What the feature-flag service says of a flag for the signed-in user; the default, else false, when it can't say. */
  getFlagValue(key: string, defaultValue?: unknown): Promise<unknown>;
  /** The address of a cloud service. */
  getRovaUrl(key: string, region?: string): Promise<string>;
  /**
   * Asks people whether the page may load from servers that a model names, unless they have agreed to it before. Returns the
   * path at which the page's own server fetches from them: the address follows as `?url=`. `undefined` when people refuse.
   */
  allowMapServers(origins: readonly string[]): Promise<string | undefined>;
  /**
   * Shows the sign-in page of a server of maps in the person's browser. Resolves to the address at which the browser
   * comes back.
   */
  signInAtMapServer(page: string): Promise<string>;
  /** The recent projects, the latest first. */
  getCachedDaxels(): Promise<DaxelCacheEntry[]>;
  /** The recent models of a project, the latest first. */
  getCachedVarnixs(daxelId: string): Promise<VarnixCacheEntry[]>;
  /** Remembers an opened model and its project as the latest ones. */
  addCachedVarnix(daxel: Omit<DaxelCacheEntry, "varnixs">, varnix: VarnixCacheEntry): Promise<void>;

  getAppTitle(appId: string): Promise<string>;
  /** As a data URL. */
  getAppIcon(appId: string, theme?: "light" | "dark"): Promise<string | undefined>;
  /** Called before a plugin starts, and when it has started or failed. */
  notifyPluginStart(appId: string, isStarting: boolean): Promise<void>;
  /** The startup app and its plugins are active. */
  notifyAppActivated(): Promise<void>;
  getAppUpdateInfo(appId: string): Promise<AppUpdateDetails | undefined>;
  /** The versions of host and apps that the next start runs. Those that are being downloaded are waited for on demand. */
  getPlannedAppUpdates(waitForDownloads?: boolean): Promise<PlannedAppUpdate[]>;
  /** Records that the user has dealt with the announcement of an app. */
  onUserInteractionWithAnnouncement(appId: string): Promise<void>;
  hasUserInteractedWithAnnouncement(appId: string): Promise<boolean>;

  /** The page shows its screens and the backend responds: this version of the host works. */
  notifyStarted(): Promise<void>;
  /** The page can't show its screens: if this version is new, the next start takes it back. */
  notifyStartFailed(): Promise<void>;
  /**
   * Gets what is newer. Returns what has become of the host's own update; `undefined` when it is up to date. With
   * `updateToBlacklisted` it may be a version that the user went back from. Fails when the host can't be updated.
   */
  checkForUpdates(options?: { readonly updateToBlacklisted?: boolean }): Promise<HostUpdateState | undefined>;
  getUpdateProgress(): Promise<UpdateProgress>;
  /** Notes what the host is about to close for, such as "lumaro_update_restart": the log says it when that happens. */
  startAppClose(source: string): Promise<void>;
  /** Forgets that, because somebody refuses to lose unsaved work. */
  cancelAppClose(): Promise<void>;
  /** Ends the host, puts the downloaded update in place and starts it again. */
  updateAndRestart(): Promise<void>;
  /** The versions of the host to which it can go back, the newest first. */
  getEarlierVersions(): Promise<string[]>;
  /** Ends the host, and starts an earlier version of it. The present one isn't offered again. */
  rollback(version: string): Promise<void>;
  /** Whether people know of a change already. */
  isWhatIsNewAnnounced(change: string): Promise<boolean>;
  /** This change isn't announced again. */
  markWhatIsNewAnnounced(change: string): Promise<void>;
}
