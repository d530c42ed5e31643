/*
 * Brings up one profile in the root process and connects its parts. The apps are looked up first,
 * then the shell shows whether this process gets the profile at all; only after that are
 * networking, preferences, permissions, cloud services and updates prepared. They meet in
 * hostServices and in the options that the backend receives, and the window opens last, when all
 * of this is in place. Later starts of the same profile reach the running process through an event
 * of the shell.
 */
import type { BackendInitOptions } from "#common/host/BackendInitOptions.ts";
import { LogCategory } from "#common/host/LogCategory.ts";
import { FORCE_HIGH_PERFORMANCE_GPU_PREFERENCE_NAME } from "#common/host/preferenceNames.ts";
import type { LoggerLevelsConfig } from "#core/logging/Logger.ts";
import { Logger } from "#core/logging/Logger.ts";
import { createAppResources } from "#root/apps/createAppResources.ts";
import { findSessionApps } from "#root/apps/findSessionApps.ts";
import { serveApps } from "#root/apps/serveApps.ts";
import { getPlainMessage } from "#root/cli/cliOutput.ts";
import { type AdditionalCliArgs, parseDaxelIdFromArgv } from "#root/cli/launchArguments.ts";
import { getLumaroVersion } from "#root/files/getLumaroVersion.ts";
import { knownPaths } from "#root/files/knownPaths.ts";
import { hostServices } from "#root/HostServices.ts";
import { registerRootHandlers } from "#root/ipc/registerRootHandlers.ts";
import { knownLocalizationNamespaces, RootLocalization } from "#root/localization/RootLocalization.ts";
import { logCollection } from "#root/logging/collectLogs.ts";
import { logVersion } from "#root/logging/logVersion.ts";
import { polyfillNetworkingModules } from "#root/network/PolyfillNetworking.ts";
import { injectCsp } from "#root/pages/injectCsp.ts";
import { UserPreferences } from "#root/preferences/UserPreferences.ts";
import { encodeBackendOpts } from "#root/profiles/ProfileBackend.ts";
import { ProfilesHandler } from "#root/profiles/ProfilesHandler.ts";
import { requestRelaunch } from "#root/quit/relaunch.ts";
import { StartupError } from "#root/StartupError.ts";
import { createPermissionQuestion } from "#root/settings/createPermissionQuestion.ts";
import { UserPermissions } from "#root/settings/UserPermissions.ts";
import { createUpdateService } from "./createUpdateService.ts";
import { startAppUpdates } from "./startAppUpdates.ts";
import { startCloudServices } from "./startCloudServices.ts";
import { startProfileShell } from "./startProfileShell.ts";

export interface LaunchArgs extends AdditionalCliArgs {
  readonly profileName: string;
  readonly loggerLevels: LoggerLevelsConfig;
}

/**
 * Starts the profile with its backend and its window. Returns false when it runs already: then the running one has
 * come to the front. Every failure is a `StartupError`.
 */
export async function tryInitializeRootProcess(launchArgs: LaunchArgs): Promise<boolean> {
  try {
    await RootLocalization.initializeSingleton();
    await RootLocalization.instance?.initialize(knownLocalizationNamespaces);
    // The await matters: a promise returned without it would fail outside this try, and its error
    // would not become a StartupError.
    return await initializeRootProcess(launchArgs);
  } catch (error) {
    if (error instanceof StartupError) throw error;
    throw new StartupError(getPlainMessage(error), { cause: error });
  }
}

async function initializeRootProcess(launchArgs: LaunchArgs): Promise<boolean> {
  const { profileName, loggerLevels, daxelId, app, loadLocalApp } = launchArgs;
  // Comes before the shell, so that an app that can't be found fails the start before anything is
  // opened.
  const sessionApps = await findSessionApps(app, loadLocalApp);
  const shell = await startProfileShell(profileName);
  if (!shell) return false;
  logVersion();
  shell.instance?.onSecondStart.addListener(handleSecondStart);
  const { session } = shell.app;
  // Set before the cloud services start, with the proxies looked up for each address as it is
  // requested.
  polyfillNetworkingModules("root", {}, { resolveProxyWithRequest: (url) => session.resolveProxy(url) });
  UserPreferences.initialize();
  if (UserPreferences.userPreferences[FORCE_HIGH_PERFORMANCE_GPU_PREFERENCE_NAME] === true)
    shell.switches.push("--force_high_performance_gpu");
  // A function, because the profile is assigned only further down; a value read here would miss
  // it.
  const getProfile = () => ProfilesHandler.profileBasedInvocation;
  const askUser = createPermissionQuestion(
    (options) => shell.dialogs.showMessageBox(options),
    RootLocalization.translate,
  );
  const permissions = new UserPermissions({ getProfile, askUser });
  permissions.addHandler(session);
  hostServices.permissions = permissions;
  // Settles at the first paint or after five seconds, whichever comes first; the later call has no
  // effect. The local services and the app updates wait for it, so they don't compete with the
  // first page. The timer doesn't keep the process alive.
  const painted = Promise.withResolvers<void>();
  // A page that shows nothing keeps nobody from signing in.
  setTimeout(painted.resolve, 5000).unref();
  const pageOrigin = shell.server.origin;
  // Without any service addresses this is undefined, and the profile starts without cloud
  // services.
  const cloud = await startCloudServices({
    pageOrigin,
    loggerLevels,
    startupApp: sessionApps.applicationConfig,
    mayStart: painted.promise,
  });
  // Registered before the window opens, so that its first paint finds the handler.
  registerRootHandlers({ cloud, onFirstPaint: painted.resolve });
  endOnSignals();

  const initOptions: BackendInitOptions = {
    versions: { lumaro: getLumaroVersion() },
    loggerLevels,
    profileName,
    cacheDir: knownPaths.backendCacheDir,
    daxelId,
    services: cloud?.addresses,
    ...sessionApps,
  };
  hostServices.apps = createAppResources(initOptions);
  hostServices.logCollection = logCollection;
  // Read only now, because startCloudServices is what sets it. Without it no app updater is made,
  // and the update service gets undefined in its place.
  const { signIn } = hostServices;
  hostServices.updates = await createUpdateService(
    initOptions,
    signIn && startAppUpdates(initOptions, signIn, painted.promise),
  );
  // Set before the backend and the window exist, as the permissions and the service keys look the
  // profile up here.
  ProfilesHandler.profileBasedInvocation = { profileName, initOptions };
  ProfilesHandler.createBackend(profileName, encodeBackendOpts(initOptions));
  // The policy and the apps are given to the server before the window opens and asks it for a
  // page.
  injectCsp(profileName, shell.server);
  serveApps(shell.server, initOptions.apps);
  await ProfilesHandler.openRenderer();
  return true;
}

/** This profile was started again: its window comes to the front, and opens the project that was asked for. */
async function handleSecondStart(args: unknown): Promise<void> {
  Logger.logInfo(LogCategory.Root, "The profile was started again", { args });
  // Too late to come to the front: a new process shows the window as soon as this one has ended.
  const texts = Array.isArray(args) ? args.map(String) : [];
  if (ProfilesHandler.isTerminating) {
    requestRelaunch(texts);
    return;
  }
  // While no window is there, both the project and the focus are skipped silently.
  const renderer = ProfilesHandler.getProfileRenderer()?.launchedRenderer;
  const daxelId = parseDaxelIdFromArgv(texts);
  if (daxelId) renderer?.send.onDaxelRequested(daxelId);
  await renderer?.window.focus();
}

/** An interrupt in the terminal ends the profile in order; a second one ends it at once. */
function endOnSignals(): void {
  // Each signal has its own listener, which is gone after one use. A second SIGINT thus meets
  // Node's default and ends the process, while a SIGTERM after a SIGINT still asks for an orderly
  // end.
  for (const signal of ["SIGINT", "SIGTERM", "SIGHUP"] as const)
    process.once(signal, () => ProfilesHandler.terminateProfile({ reason: signal }));
}
