import type { AppUpdateDetails, HostUpdateState, PlannedAppUpdate, UpdateProgress } from "#common/host/AppUpdates.ts";
import type { BackendInitOptions } from "#common/host/BackendInitOptions.ts";
import type { FrontendToRootMethods } from "#common/host/FrontendToRootMethods.ts";
import type { ShellWindow } from "#shell/ShellWindow.ts";

/** Who uses the host, and where the cloud services are. */
export interface SignInService
  extends Pick<
    FrontendToRootMethods,
    | "signIn"
    | "cancelSignIn"
    | "getSignInAddress"
    | "signInSilent"
    | "signOut"
    | "getAccessToken"
    | "getAccessTokenExpiry"
    | "getUser"
    | "getRovaUrl"
  > {}

/** What the root shows of apps. Each operation fails for an app that isn't there. */
export interface AppResources {
  resolveAppTitle(initOptions: BackendInitOptions, appId: string): Promise<string>;
  /** What the window of a startup app is called. */
  resolveInstanceTitle(initOptions: BackendInitOptions, appId: string): Promise<string>;
  /** As a data URL. */
  resolveAppIcon(initOptions: BackendInitOptions, appId: string, theme?: string): Promise<string | undefined>;
  /** The PNG file of the app's icon, if it has one. */
  resolveThemedIconPath(
    initOptions: BackendInitOptions,
    appId: string,
    theme: "light" | "dark",
  ): Promise<string | undefined>;
  /** The file behind a "lumaro-app:" address. */
  resolveLumaroAppUrl(url: string, initOptions: BackendInitOptions): string;
  registerAppLocalization(appIds: readonly string[]): Promise<void>;
}

/** Updates of the apps and of the host itself. */
export interface UpdateService {
  notifyStarted(): Promise<void>;
  checkForUpdates(options: { readonly updateToBlacklisted: boolean }): Promise<HostUpdateState | undefined>;
  getUpdateProgress(): UpdateProgress;
  getPlannedAppUpdates(waitForDownloads: boolean): Promise<PlannedAppUpdate[]>;
  getAppUpdateInfo(appId: string): Promise<AppUpdateDetails | undefined>;
  startAppClose(source: string): void;
  cancelAppClose(): void;
  updateAndRestart(): void;
  getEarlierVersions(): string[];
  rollback(version: string): Promise<void>;
  /** Puts the versions of apps and host in place that were downloaded. */
  finishUpdates(options: { readonly exitImmediately: boolean }): Promise<void>;
}

/** What the startup app may use of the machine, such as its camera. */
export interface PermissionService {
  getUserPermissions(): Promise<Readonly<Record<string, boolean>>>;
  store(changes: Readonly<Record<string, boolean>>): Promise<void>;
}

/** The archive of a profile's logs. */
export interface LogCollection {
  collectLogs(
    profileName: string,
    initOptions: BackendInitOptions,
    parentWindow: ShellWindow | undefined,
  ): Promise<{ readonly canceled: boolean; readonly filePath?: string }>;
  selectScreenshots(parentWindow: ShellWindow | undefined): Promise<{ canceled: boolean; filePaths: string[] }>;
  clearScreenshots(): void;
}

/**
 * Services that have a life of their own. Each is there once its owner has set it; without it the host runs too:
 * no user is signed in, there are no apps, and nothing is updated.
 */
export const hostServices: {
  signIn?: SignInService;
  apps?: AppResources;
  updates?: UpdateService;
  logCollection?: LogCollection;
  permissions?: PermissionService;
} = {};

export function expectSignIn(): SignInService {
  if (!hostServices.signIn) throw new Error("Nobody can sign in: this build has no cloud services");
  return hostServices.signIn;
}
