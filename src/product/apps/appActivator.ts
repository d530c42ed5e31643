import { getHostBridge } from "#common/host/HostBridge.ts";
import { LogCategory } from "#common/host/LogCategory.ts";
import type { SessionPlugin } from "#common/host/RootToBackend.ts";
import { CorvaneError } from "#core/errors/CorvaneError.ts";
import { Logger } from "#core/logging/Logger.ts";
import { VarnixApp } from "#frontend/app/VarnixApp.ts";
import { NotifyMessageDetails, OutputMessagePriority } from "#frontend/services/NotificationManager.ts";
import { DaxelLumaroLocalization } from "#localization/DaxelLumaroLocalization.ts";
import { exposeForE2eTest } from "#product/exposeForE2eTest.ts";
import { LumaroIpcApp } from "#product/ipc/LumaroIpcApp.ts";
import { clearStartupOptionsCache } from "#product/state/startupOptions.ts";
import { useShutdownState } from "#product/state/useShutdownState.ts";
import { useActivatingApps } from "./AppsActivating.tsx";
import { type AppPaths, resolveAppPaths } from "./appPaths.ts";
import { removeCssFromDocument, tryToAddCssToDocument } from "./appStyles.ts";
import { removeAppItems } from "./removeAppItems.ts";
import { showPendingUpdateNotification } from "./updateNotices.ts";

/** The startup app can't be activated. The message is for people; the log says why. */
export class StartupAppActivationError extends Error {
  override readonly name = "StartupAppActivationError";
}

/** A plugin that takes longer doesn't hold up the next one. */
const patienceMs = 10_000;

const { callRoot, ipcCall, rootProcessEvents } = LumaroIpcApp;

/** The apps whose page part is active, by their ids, in the order of their activation. */
export const appActivatorState = { activatedApps: new Map<string, AppPaths>() };

/** Activates the startup app, if there is one, then its plugins. Rejects when the startup app fails. */
export async function startup(): Promise<void> {
  exposeForE2eTest({ getActiveApps: () => [...appActivatorState.activatedApps.keys()] });
  const startupAppId = getStartupAppId();
  const plugins = (await ipcCall.getSessionPlugins()) ?? [];
  await callRoot.registerAppLocalization([...(startupAppId ? [startupAppId] : []), ...plugins.map(({ id }) => id)]);
  if (startupAppId) await registerStartupApp(startupAppId);
  await registerPlugins(plugins);
  callRoot.notifyAppActivated().catch(logFailure("The root wasn't told that the apps are active"));
}

async function registerStartupApp(appId: string): Promise<void> {
  Logger.logInfo(LogCategory.Frontend, `Activating startup app '${appId}'`);
  const start = performance.now();
  try {
    await showWhileStarting(await getTitle(appId), async () => {
      await ipcCall.activateAppBackend(appId);
      await activateAppFrontend(appId);
    });
    recordDuration("FrontendProcess.AppActivationTime", start);
  } catch (error) {
    logFailure(`Failed to activate startup app '${appId}'`)(error);
    const { appConfig } = getHostBridge()._rootProcess.initOptions;
    const { isOnline } = await callRoot.getHostStatus();
    if (!isOnline && !appConfig?.connectivity?.offlineModeSupported)
      throw new StartupAppActivationError(DaxelLumaroLocalization.translate("DaxelLumaro:appActivator.failedOffline"));
    const appName = await getTitle(appId);
    const message = DaxelLumaroLocalization.translate("DaxelLumaro:appActivator.failed", { appName });
    throw new StartupAppActivationError(message);
  }
}

/** Shows that an app is starting, until that is done. */
async function showWhileStarting(title: string, start: () => Promise<void>): Promise<void> {
  useActivatingApps.setState(({ titles }) => ({ titles: [...titles, title] }));
  try {
    await start();
  } finally {
    useActivatingApps.setState(({ titles }) => ({ titles: titles.toSpliced(titles.indexOf(title), 1) }));
  }
}

export async function activateAppFrontend(appId: string): Promise<void> {
  const paths = resolveAppPaths(appId);
  if (appActivatorState.activatedApps.has(appId)) {
    Logger.logInfo(LogCategory.Frontend, `App '${appId}' already active`);
    return;
  }
  await tryToAddCssToDocument(paths.frontendCssBundlePath);
  const tools = [...VarnixApp.tools.tools.values()];
  try {
    await loadModule(appId, paths.frontendBundlePath);
  } catch (error) {
    removeAppItems(appId);
    // It may have put its own in place of the host's.
    for (const tool of tools) VarnixApp.tools.register(tool);
    removeCssFromDocument(paths.frontendCssBundlePath);
    throw error;
  }
  appActivatorState.activatedApps.set(appId, paths);
  await showPendingUpdateNotification(appId);
  Logger.logInfo(LogCategory.Frontend, `Activated app '${appId}'`);
}

/** Also takes out of the page what the app has left there. */
export async function deactivateAppFrontend(appId: string): Promise<void> {
  if (appId === getStartupAppId()) clearStartupOptionsCache();
  const paths = appActivatorState.activatedApps.get(appId);
  if (!paths) {
    Logger.logInfo(LogCategory.Frontend, `App '${appId}' is not active`);
    return;
  }
  Logger.logInfo(LogCategory.Frontend, `Deactivating app '${appId}'`);
  await unloadModule(paths.frontendBundlePath);
  removeAppItems(appId);
  removeCssFromDocument(paths.frontendCssBundlePath);
  appActivatorState.activatedApps.delete(appId);
  Logger.logInfo(LogCategory.Frontend, `Deactivated app '${appId}'`);
}

/** Deactivates all apps. One that fails doesn't keep the others from ending in order. */
export async function shutdown({ deactivateBackend = false } = {}): Promise<void> {
  useShutdownState.setState({ isShuttingDown: true });
  for (const appId of [...appActivatorState.activatedApps.keys()]) {
    const logEndFailure = logFailure(`Failed to deactivate app '${appId}' during shutdown`);
    await deactivateAppFrontend(appId).catch(logEndFailure);
    if (deactivateBackend) await ipcCall.deactivateAppBackend(appId).catch(logEndFailure);
  }
  Logger.logInfo(LogCategory.Frontend, "All apps deactivated successfully.");
}

/** Activates plugins one after another. Those that need a connection wait for it. */
async function registerPlugins(plugins: readonly SessionPlugin[]): Promise<void> {
  if (plugins.length === 0) return;
  const { isOnline } = await callRoot.getHostStatus();
  for (const plugin of plugins) {
    if (plugin.hasHung) await tellOfFailure(plugin.id, "hung");
    else if (isOnline || plugin.offlineModeSupported)
      await Promise.race([activatePlugin(plugin), new Promise((resolve) => setTimeout(resolve, patienceMs))]);
    else activateWhenOnline(plugin);
  }
}

function activateWhenOnline(plugin: SessionPlugin): void {
  Logger.logInfo(LogCategory.Frontend, `Postponing plugin '${plugin.id}' activation until online.`);
  const remove = rootProcessEvents.onConnectionStatusChange((isOnline) => {
    const { isShuttingDown } = useShutdownState.getState();
    if (!isOnline && !isShuttingDown) return;
    remove();
    if (!isShuttingDown) void activatePlugin(plugin);
  });
}

/** Never rejects: a plugin that fails harms only itself. */
async function activatePlugin({ id }: SessionPlugin): Promise<void> {
  Logger.logTrace(LogCategory.Frontend, `Activating plugin: '${id}'`);
  try {
    const title = await getTitle(id);
    callRoot
      .postTelemetry({ eventName: "DaxelLumaro.PluginUsage", additionalProperties: { plugin: id, title } })
      .catch(logFailure("Unable to track telemetry"));
    await showWhileStarting(title, async () => {
      await callRoot.notifyPluginStart(id, true);
      try {
        await ipcCall.activateAppBackend(id);
        await activateAppFrontend(id);
      } finally {
        await callRoot.notifyPluginStart(id, false);
      }
    });
    Logger.logTrace(LogCategory.Frontend, `Activated plugin: '${id}' successfully.`);
  } catch (error) {
    logFailure(`Failed to activate plugin: '${id}'.`)(error);
    await tellOfFailure(id, "failed", error instanceof Error ? error.message : String(error));
    await ipcCall.deactivateAppBackend(id).catch(logFailure(`Failed to deactivate plugin: '${id}'.`));
  }
}

/** Returns the id of an app without a title. */
async function getTitle(appId: string): Promise<string> {
  return (await callRoot.getAppTitle(appId).catch(() => "")) || appId;
}

async function tellOfFailure(appId: string, key: "failed" | "hung", reason?: string): Promise<void> {
  const appName = await getTitle(appId);
  const message = DaxelLumaroLocalization.translate(`DaxelLumaro:appActivator.${key}`, { appName });
  VarnixApp.notifications.outputMessage(new NotifyMessageDetails(OutputMessagePriority.Error, message, reason));
}

async function loadModule(appId: string, path: string): Promise<void> {
  const importStart = performance.now();
  const { activateFrontend } = await importModule(path);
  recordDuration("FrontendProcess.AppBundleImportTime", importStart, { appId });
  if (typeof activateFrontend !== "function")
    throw new Error(`App frontend bundle '${path}' does not export a 'activateFrontend' function`);
  const start = performance.now();
  await activateFrontend();
  recordDuration("FrontendProcess.AppActivateFrontendTime", start, { appId });
}

async function unloadModule(path: string): Promise<void> {
  const { deactivateFrontend } = await importModule(path);
  if (typeof deactivateFrontend !== "function")
    throw new Error(`App frontend bundle '${path}' does not export a 'deactivateFrontend' function`);
  await deactivateFrontend();
}

/** The browser keeps what it has loaded. */
function importModule(path: string): Promise<Readonly<Record<string, unknown>>> {
  return import(/* @vite-ignore */ path);
}

function getStartupAppId(): string | undefined {
  return getHostBridge()._rootProcess.initOptions.appConfig?.appId;
}

function recordDuration(name: string, start: number, properties?: { readonly appId: string }): void {
  void callRoot.recordMetric(name, (performance.now() - start) / 1000, properties);
}

function logFailure(message: string): (error: unknown) => void {
  return (error) => Logger.logError(LogCategory.Frontend, message, { error: CorvaneError.getErrorMessage(error) });
}
