/*
 * Carries out what the page asks of the root process, from window and preferences to sign-in,
 * telemetry, cached models and updates, by checking arguments and handing the work to the module
 * concerned. The declared types don't bind a page at run time, so many methods test their
 * arguments first and reject the call if one doesn't fit. Parts of hostServices can be missing in
 * a build: some methods then give an empty answer, others throw because the caller can't go on
 * without a result. Calls that end the page start their work without waiting for it.
 */
import type { AppUpdateDetails, HostUpdateState, PlannedAppUpdate, UpdateProgress } from "#common/host/AppUpdates.ts";
import type { DaxelCacheEntry, VarnixCacheEntry } from "#common/host/DaxelCacheEntry.ts";
import type { ThemePreference } from "#common/host/FrontendInitOptions.ts";
import type { FrontendToRootMethods, RestartRequest, SignedInUser } from "#common/host/FrontendToRootMethods.ts";
import type { HostStatus } from "#common/host/HostStatus.ts";
import { LogCategory } from "#common/host/LogCategory.ts";
import type { LogRecordProps } from "#common/host/LogRecordProps.ts";
import type { NetworkReport } from "#common/host/NetworkReport.ts";
import type { PreferenceGroup } from "#common/host/PreferenceGroup.ts";
import type { AnalyticsEvent, TelemetryEvent } from "#common/host/telemetryRecords.ts";
import { isRecord } from "#core/json/isRecord.ts";
import { Logger } from "#core/logging/Logger.ts";
import { readAppConfig, resolvePaths } from "#root/apps/appPaths.ts";
import { isDevToolsEnabled } from "#root/developer/DeveloperSupport.ts";
import { isPackaged } from "#root/files/getLumaroVersion.ts";
import { failTrial } from "#root/files/installedVersions.ts";
import { isVarnixEntry, VarnixCache } from "#root/files/VarnixCache.ts";
import { type AppResources, expectSignIn, hostServices, type UpdateService } from "#root/HostServices.ts";
import { HostShell } from "#root/HostShell.ts";
import { RootLocalization } from "#root/localization/RootLocalization.ts";
import { RootLogger } from "#root/logging/RootLogger.ts";
import type { ConnectivityMonitor } from "#root/network/ConnectivityMonitor.ts";
import { UserPreferences } from "#root/preferences/UserPreferences.ts";
import type { ProfileInvocation } from "#root/profiles/ProfileInvocation.ts";
import { ProfilesHandler } from "#root/profiles/ProfilesHandler.ts";
import { requestRelaunch } from "#root/quit/relaunch.ts";
import { isAnnounced, markAnnounced } from "#root/settings/announcements.ts";
import { getFlagValue } from "#root/settings/featureFlags.ts";
import { signInAtMapServer } from "#root/signin/signInAtMapServer.ts";
import { recordStartupMetric } from "#root/telemetry/recordStartupMetric.ts";
import { postTelemetry, trackAnalyticsEvent, trackInternalAnalyticsEvent } from "#root/telemetry/TelemetrySink.ts";
import { hungPlugins } from "#root/windows/hungPlugins.ts";
import { isThemePreference } from "#root/windows/windowSettings.ts";
import { openWithSystem } from "#shell/openWithSystem.ts";
import { allowMapServers } from "./allowMapServers.ts";
import { expectLogRecord, expectText } from "./checkArguments.ts";
import { createNetworkReport } from "./createNetworkReport.ts";
import { getHostStatus } from "./getHostStatus.ts";
import { askToRestart, showErrorBox } from "./messageBoxes.ts";
import type { UnhandledBackendErrors } from "./UnhandledBackendErrors.ts";

/**
 * What the handlers need from the running host and can't reach through a module of their own.
 */
export interface FrontendToRootServices {
  readonly connectivityMonitor: ConnectivityMonitor;
  readonly backendErrors: UnhandledBackendErrors;
  /**
   * Called by recordMetric when the page reports its first contentful paint.
   */
  onFirstPaint(): void;
}

/** Handles the calls of the page. The profile may change or end at any time: each call looks at it again. */
export class FrontendToRootHandlers implements FrontendToRootMethods {
  private readonly services: FrontendToRootServices;

  constructor(services: FrontendToRootServices) {
    this.services = services;
  }

  /**
   * Without an argument the user is asked first; a request that leaves showShellDialog out
   * restarts at once. If there is no page to restart, or the user declines, the call ends quietly.
   */
  async restartProfile(request: RestartRequest = { showShellDialog: true }): Promise<void> {
    const { showShellDialog = false, requestType = "unknown" } = request;
    if (!ProfilesHandler.getProfileRenderer()) return;
    if (showShellDialog && !(await askToRestart())) return;
    // The answer would come to a page that is gone.
    void ProfilesHandler.restartProfile({ requestType });
  }

  async relaunch(): Promise<void> {
    // The wish is noted before the profile ends, so that it is known by the time the ending leads
    // to the host's own. The ending isn't awaited, because the page that called goes with it.
    requestRelaunch();
    void ProfilesHandler.terminateProfile({ reason: "relaunch" });
  }

  async toggleWindowMaximized(): Promise<void> {
    const window = ProfilesHandler.getProfileRenderer()?.launchedRenderer.window;
    if (!window) return;
    // Every state but "maximized" leads to "maximized", so a minimized window is maximized too.
    await window.setState((await window.getState()) === "maximized" ? "normal" : "maximized");
  }

  async paste(): Promise<void> {
    await HostShell.current?.app.paste();
  }

  async openDevTools(): Promise<void> {
    const renderer = ProfilesHandler.getProfileRenderer();
    // The page's wish isn't enough: the tools open only where they are enabled.
    if (renderer && (await isDevToolsEnabled())) await renderer.launchedRenderer.window.openDevTools();
  }

  showErrorBox(errorTitle: string, errorMessage: string): Promise<void> {
    return showErrorBox(expectText("errorTitle", errorTitle), expectText("errorMessage", errorMessage));
  }

  async onThemeChanged(theme: ThemePreference): Promise<void> {
    // Refused before it reaches the window, with the value in the message. JSON shows a text in
    // quotes and so tells "1" from 1.
    if (!isThemePreference(theme)) throw new TypeError(`Unknown theme ${JSON.stringify(theme)}`);
    await ProfilesHandler.getProfileRenderer()?.launchedRenderer.setTheme(theme);
  }

  /** The browser writes by itself within seconds, and all the rest when it ends. */
  async flushStorageData(): Promise<void> {}

  getHostStatus(): Promise<HostStatus> {
    return getHostStatus(this.services.connectivityMonitor);
  }

  async getAllUserPreferences(): Promise<Readonly<Record<string, unknown>>> {
    return UserPreferences.userPreferences;
  }

  async getStoredUserPreferences(): Promise<Readonly<Record<string, unknown>>> {
    return UserPreferences.storedUserPreferences;
  }

  async getPreferenceGroups(): Promise<readonly PreferenceGroup[]> {
    return UserPreferences.preferenceGroups;
  }

  async saveUserPreferences(changes: Readonly<Record<string, unknown>>): Promise<void> {
    // Only the container is checked here; the values go on as they are.
    if (!isRecord(changes)) throw new TypeError("The changed preferences must be an object");
    UserPreferences.saveUserPreferences(changes);
  }

  async getUserPermissions(): Promise<Readonly<Record<string, boolean>>> {
    return (await hostServices.permissions?.getUserPermissions()) ?? {};
  }

  async saveUserPermissions(changes: Readonly<Record<string, boolean>>): Promise<void> {
    // A single value that isn't a boolean, such as "true" as a text, refuses the whole change, so
    // nothing is stored in part. An empty object passes.
    if (!isRecord(changes) || !Object.values(changes).every((isGranted) => typeof isGranted === "boolean"))
      throw new TypeError("The changed permissions must be an object of true and false");
    await hostServices.permissions?.store(changes);
  }

  async logMessage(record: LogRecordProps): Promise<void> {
    RootLogger.logMessage(expectLogRecord(record), "frontend");
  }

  async collectLogs(): Promise<{ readonly canceled: boolean; readonly filePath?: string }> {
    const invocation = ProfilesHandler.profileBasedInvocation;
    // Without a profile there is neither a name nor options to collect for, so this is an error,
    // unlike the selection of screenshots below. The window may be missing.
    if (!invocation) throw new Error("Couldn't find an active profile to collect logs for.");
    const { profileName, initOptions, launchedRenderer } = invocation;
    if (!hostServices.logCollection) throw new Error("Logs can't be collected by this build");
    return hostServices.logCollection.collectLogs(profileName, initOptions, launchedRenderer?.window);
  }

  async selectScreenshotsForLogs(): Promise<{ readonly canceled: boolean; readonly filePaths: readonly string[] }> {
    const window = ProfilesHandler.getProfileRenderer()?.launchedRenderer.window;
    // A build without log collection answers as if the user had cancelled, which the page has to
    // handle anyway.
    return (await hostServices.logCollection?.selectScreenshots(window)) ?? { canceled: true, filePaths: [] };
  }

  async clearScreenshotsForLogs(): Promise<void> {
    hostServices.logCollection?.clearScreenshots();
  }

  /**
   * True only if the system accepted the file. A packaged build, a missing profile and a failed
   * opening all give false, so the page needn't tell them apart.
   */
  async openLogFileInDevMode(): Promise<boolean> {
    const invocation = ProfilesHandler.profileBasedInvocation;
    if (!invocation || isPackaged()) return false;
    return openWithSystem(RootLogger.getLogPath(invocation.profileName)).then(
      () => true,
      () => false,
    );
  }

  getNetworkReport(): Promise<NetworkReport> {
    return createNetworkReport(ProfilesHandler.profileBasedInvocation?.initOptions.services);
  }

  async postTelemetry(event: TelemetryEvent): Promise<void> {
    // The properties are checked along with the event, since an event without them is of no use to
    // the sink.
    if (!isRecord(event) || !isRecord(event.additionalProperties)) throw new TypeError("An event needs its properties");
    // The checked name comes after the spread and so replaces the one in the event.
    postTelemetry({ ...event, eventName: expectText("eventName", event.eventName) }, "frontend");
  }

  async trackInternalAnalyticsEvent(event: AnalyticsEvent): Promise<void> {
    if (!isRecord(event)) throw new TypeError("An event must be an object");
    // This event counts for the profile's application as a whole. Without a profile or a
    // configuration the id is undefined and is passed on as such.
    const vrkId = ProfilesHandler.profileBasedInvocation?.initOptions.applicationConfig?.vrkId;
    trackInternalAnalyticsEvent({ ...event, event_name: expectText("event_name", event.event_name) }, vrkId);
  }

  /**
   * Unlike the internal event, this one belongs to a single app, whose id is read from the app's
   * own configuration. Without that id the event is dropped with a warning, and the call still
   * succeeds.
   */
  async trackAnalyticsEvent(appId: string, event: AnalyticsEvent): Promise<void> {
    if (!isRecord(event)) throw new TypeError("An event must be an object");
    const { appPath } = resolvePaths(ProfilesHandler.profileBasedInvocation?.initOptions ?? {}, appId);
    const { displayNameEnglish, vrkId } = readAppConfig(appPath) ?? {};
    if (vrkId) {
      // An English name of blanks only is trimmed to nothing, and then the app's id is used, as it
      // is when there is no name.
      const app = { app_name: displayNameEnglish?.trim() || appId, vrk_id: vrkId };
      trackAnalyticsEvent({ ...event, event_name: expectText("event_name", event.event_name) }, app);
      return;
    }
    const message = "VRK ID is not defined in app config. Event will not be tracked.";
    Logger.logWarning(LogCategory.Common, message, { appId });
  }

  async recordMetric(name: string, seconds: number, properties?: Readonly<Record<string, unknown>>): Promise<void> {
    // Number.isFinite doesn't convert, so the text "5" is refused as well as NaN and Infinity.
    if (!Number.isFinite(seconds)) throw new TypeError(`The metric needs a number of seconds, not ${seconds}`);
    recordStartupMetric(expectText("name", name), seconds, properties);
    // This one metric is also a signal. It is recorded first, so that its record doesn't depend on
    // what the signal sets off.
    if (name === "FrontendProcess.FirstContentfulPaint") this.services.onFirstPaint();
  }

  async notifyBackendErrorHandlerReady(ready: boolean): Promise<void> {
    // Only true itself counts as ready; any other value that the page sends, such as 1, counts as
    // not ready.
    this.services.backendErrors.setReady(ready === true);
  }

  getLocalizationNamespace(language: string, namespace: string): Promise<object> {
    return RootLocalization._getLocalizationNamespace(
      expectText("language", language),
      expectText("namespace", namespace),
    );
  }

  async registerAppLocalization(appIds: readonly string[]): Promise<void> {
    // An empty list needs no service and succeeds in every build. Otherwise the first id serves to
    // name an app in the error if there is none.
    if (appIds.length > 0) await getApps(appIds[0]).registerAppLocalization(appIds);
  }

  async signIn(): Promise<void> {
    // Throws where a build has no sign-in, since the user expects something to happen. The quieter
    // methods below do nothing then.
    await expectSignIn().signIn();
  }

  async cancelSignIn(): Promise<void> {
    await hostServices.signIn?.cancelSignIn();
  }

  async getSignInAddress(): Promise<string | undefined> {
    return hostServices.signIn?.getSignInAddress();
  }

  async signInSilent(): Promise<void> {
    await hostServices.signIn?.signInSilent();
  }

  async signOut(): Promise<void> {
    await hostServices.signIn?.signOut();
  }

  /**
   * The expiry is asked for after the token, because fetching the token may renew it and change
   * the time.
   */
  async getAccessToken(refused?: string): Promise<string> {
    if (!hostServices.signIn) return "";
    const accessToken = await hostServices.signIn.getAccessToken(refused);
    const expiry = await hostServices.signIn.getAccessTokenExpiry();
    // Messages arrive in order: the page knows it when it gets the token.
    ProfilesHandler.getProfileRenderer()?.launchedRenderer.send.onAccessTokenExpirationChanged(expiry);
    return accessToken;
  }

  async getAccessTokenExpiry(): Promise<Date | undefined> {
    return hostServices.signIn?.getAccessTokenExpiry();
  }

  async getUser(): Promise<SignedInUser | undefined> {
    return hostServices.signIn?.getUser();
  }

  checkConnection(): Promise<boolean> {
    return this.services.connectivityMonitor.checkConnectivity();
  }

  getFlagValue(key: string, defaultValue?: unknown): Promise<unknown> {
    return getFlagValue(expectText("key", key), defaultValue);
  }

  async getRovaUrl(key: string, region?: string): Promise<string> {
    // An empty address would only fail later and less clearly, so the missing service is an error
    // here.
    if (!hostServices.signIn) throw new Error(`The address of "${key}" is unknown: this build has no cloud services`);
    return hostServices.signIn.getRovaUrl(key, region);
  }

  async allowMapServers(origins: readonly string[]): Promise<string | undefined> {
    if (!Array.isArray(origins)) throw new TypeError("The servers must be a list of origins");
    // The whole list is checked before any server is allowed: one entry that isn't a text refuses
    // them all.
    return allowMapServers(origins.map((origin) => expectText("origin", origin)));
  }

  signInAtMapServer(page: string): Promise<string> {
    return signInAtMapServer(expectText("page", page));
  }

  getCachedDaxels(): Promise<DaxelCacheEntry[]> {
    return VarnixCache.getCachedDaxels();
  }

  getCachedVarnixs(daxelId: string): Promise<VarnixCacheEntry[]> {
    return VarnixCache.getCachedVarnixs(daxelId);
  }

  async addCachedVarnix(daxel: Omit<DaxelCacheEntry, "varnixs">, varnix: VarnixCacheEntry): Promise<void> {
    // Only these three members are passed on, so whatever else the page put into the object stays
    // out of the cache.
    const { daxelId, displayName, daxelNumber } = daxel;
    for (const text of [daxelId, displayName, daxelNumber]) expectText("daxel", text);
    // Checked before the cache is touched, so a bad record leaves it as it was.
    if (!isVarnixEntry(varnix)) throw new TypeError("The model needs a record as `getCachedVarnixs` returns them");
    VarnixCache.addVarnix({ daxelId, displayName, daxelNumber }, varnix);
  }

  async getAppTitle(appId: string): Promise<string> {
    // The words complete the sentence in getInvocation: "No active profile found to get app title
    // for."
    const { initOptions } = getInvocation("get app title for");
    return getApps(appId).resolveAppTitle(initOptions, appId);
  }

  async getAppIcon(appId: string, theme?: "light" | "dark"): Promise<string | undefined> {
    const { initOptions } = getInvocation("get app icon for");
    return getApps(appId).resolveAppIcon(initOptions, appId, theme);
  }

  /**
   * Keeps count of starts by the app's folder, not its id. An id that the profile doesn't list, or
   * an app without a folder, is ignored.
   */
  async notifyPluginStart(appId: string, isStarting: boolean): Promise<void> {
    const { apps, localAppOverrides } = getInvocation("note the start of").initOptions;
    const folder = apps?.find(({ id }) => id === appId)?.folder;
    // People who develop an app start it again on purpose.
    if (folder && !localAppOverrides?.includes(folder)) hungPlugins.noteStart(folder, isStarting);
  }

  async notifyAppActivated(): Promise<void> {
    Logger.logTrace(LogCategory.Root, "The startup app is active");
  }

  async getAppUpdateInfo(appId: string): Promise<AppUpdateDetails | undefined> {
    // Undefined stands both for a build without updates and for whatever the service itself
    // answers with it.
    return hostServices.updates?.getAppUpdateInfo(appId);
  }

  async getPlannedAppUpdates(waitForDownloads = false): Promise<PlannedAppUpdate[]> {
    // The flag must be exactly true to wait for downloads; without an update service the list is
    // empty.
    return (await hostServices.updates?.getPlannedAppUpdates(waitForDownloads === true)) ?? [];
  }

  /**
   * Shares the list "announcedApps" with the question below; the news about changes has a list of
   * its own, so an app and a change with the same name don't mix.
   */
  onUserInteractionWithAnnouncement(appId: string): Promise<void> {
    return markAnnounced("announcedApps", expectText("appId", appId));
  }

  hasUserInteractedWithAnnouncement(appId: string): Promise<boolean> {
    return isAnnounced("announcedApps", expectText("appId", appId));
  }

  async notifyStarted(): Promise<void> {
    await hostServices.updates?.notifyStarted();
  }

  async notifyStartFailed(): Promise<void> {
    failTrial();
  }

  async checkForUpdates(
    options: { readonly updateToBlacklisted?: boolean } = {},
  ): Promise<HostUpdateState | undefined> {
    // Anything but true, also a missing member, leaves blacklisted versions out. The options are
    // built anew, so nothing else from the page gets through.
    return getUpdates().checkForUpdates({ updateToBlacklisted: options.updateToBlacklisted === true });
  }

  async getUpdateProgress(): Promise<UpdateProgress> {
    return getUpdates().getUpdateProgress();
  }

  async getEarlierVersions(): Promise<string[]> {
    // A build that can't update has no earlier versions to offer, so this is an empty list,
    // whereas the methods that act on updates throw.
    return hostServices.updates?.getEarlierVersions() ?? [];
  }

  async startAppClose(source: string): Promise<void> {
    getUpdates().startAppClose(source);
  }

  async cancelAppClose(): Promise<void> {
    getUpdates().cancelAppClose();
  }

  async updateAndRestart(): Promise<void> {
    getUpdates().updateAndRestart();
  }

  async rollback(version: string): Promise<void> {
    // Awaited, so that a rollback that fails is reported to the page.
    await getUpdates().rollback(expectText("version", version));
  }

  isWhatIsNewAnnounced(change: string): Promise<boolean> {
    return isAnnounced("announcedChanges", expectText("change", change));
  }

  markWhatIsNewAnnounced(change: string): Promise<void> {
    return markAnnounced("announcedChanges", expectText("change", change));
  }
}

/**
 * For methods that can't work without a profile. It returns the profile of this moment, so call it
 * anew each time and don't keep the result across calls.
 */
function getInvocation(purpose: string): ProfileInvocation {
  const invocation = ProfilesHandler.profileBasedInvocation;
  if (!invocation) throw new Error(`No active profile found to ${purpose}.`);
  return invocation;
}

/**
 * Without the service no app can be found, so the error names the one that was asked for. Whether
 * the id exists is left to the service.
 */
function getApps(appId: string): AppResources {
  if (!hostServices.apps) throw new Error(`App "${appId}" not found.`);
  return hostServices.apps;
}

/**
 * Used where doing nothing would mislead the page, such as an update or a rollback that it has
 * asked for.
 */
function getUpdates(): UpdateService {
  if (!hostServices.updates) throw new Error("This build can't update itself");
  return hostServices.updates;
}
