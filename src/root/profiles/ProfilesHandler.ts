import { dirname, extname, join } from "node:path";
import { LogCategory } from "#common/host/LogCategory.ts";
import { CorvaneError } from "#core/errors/CorvaneError.ts";
import { Logger } from "#core/logging/Logger.ts";
import { isLumaroInE2E } from "#root/files/getLumaroVersion.ts";
import { HostShell } from "#root/HostShell.ts";
import { getPreferredLanguage, RootLocalization } from "#root/localization/RootLocalization.ts";
import { QuitHandler } from "#root/quit/QuitHandler.ts";
import { requestRelaunch } from "#root/quit/relaunch.ts";
import { hungPlugins } from "#root/windows/hungPlugins.ts";
import type { ProfileBrowserWindow } from "#root/windows/ProfileBrowserWindow.ts";
import type { Bounds } from "#shell/ShellWindow.ts";
import { openProfileWindow } from "./openProfileWindow.ts";
import { encodeBackendOpts, ProfileBackend } from "./ProfileBackend.ts";
import type { ProfileInvocation } from "./ProfileInvocation.ts";

/** A backend that needs longer to end is killed, so that the host is gone within five seconds. */
const terminationTimeoutMs = 4000;

/** Its end is not the end of the product. */
let replacedBackend: ProfileBackend | undefined;

/** The one profile of this process, with its backend and its window. */
export const ProfilesHandler = {
  /** Absent until the start has registered it. */
  profileBasedInvocation: undefined as ProfileInvocation | undefined,
  /** The profile is ending. */
  isTerminating: false,
  /** What the backend couldn't handle last: where it ends, the likely reason. */
  lastBackendError: undefined as string | undefined,
  /** Backend and window are being replaced. */
  isRestarting: false,

  /** The invocation when it has a window. */
  getProfileRenderer(): (ProfileInvocation & { readonly launchedRenderer: ProfileBrowserWindow }) | undefined {
    const invocation = ProfilesHandler.profileBasedInvocation;
    const renderer = invocation?.launchedRenderer;
    if (!invocation || !renderer || renderer.window.isClosed) return undefined;
    return Object.assign(invocation, { launchedRenderer: renderer });
  },

  createBackend(profileName: string, argsForBackendOpts: readonly string[], isHeadless = false): ProfileBackend {
    const invocation = ProfilesHandler.profileBasedInvocation;
    if (!invocation) throw new Error(RootLocalization.translate("errors.profileContextLost"));
    const backend = new ProfileBackend({
      filePath: getBackendPath(),
      args: argsForBackendOpts,
      profileName,
      instance: HostShell.current?.instance,
    });
    invocation.launchedBackend = backend;
    const { pid } = backend.connection;
    Logger.logInfo(LogCategory.Root, `Backend process for profile ${profileName} started`, { pid });
    backend.onConnectionExit.addOnce((code) => {
      const hasFailed = code !== 0 && !ProfilesHandler.isTerminating && backend !== replacedBackend;
      const log = hasFailed ? Logger.logError : Logger.logInfo;
      log(LogCategory.Root, `Backend process for profile ${profileName} exited`, { code });
      if (backend === replacedBackend) return undefined;
      const reason = code === null ? "killed" : (ProfilesHandler.lastBackendError ?? `exit code ${code}`);
      if (hasFailed) return endAfterFailure("backend", isHeadless, reason);
      // The code that ends the profile also ends the product, with its own exit code.
      if (ProfilesHandler.isTerminating) return undefined;
      ProfilesHandler.isTerminating = true;
      return QuitHandler.quit({ exitImmediately: isHeadless });
    });
    return backend;
  },

  /** Asks the backend to end. Rejects when it hasn't after the time. */
  async killBackendAndWait(applyAppUpdates = true, timeoutMs = 5000): Promise<void> {
    Logger.logTrace(LogCategory.Root, "Killing backend");
    const backend = ProfilesHandler.profileBasedInvocation?.launchedBackend;
    if (!backend || backend.connection.hasExited) return;
    await new Promise<void>((resolve, reject) => {
      const timer = setTimeout(() => {
        removeListener();
        reject(new Error(`The backend has not exited after ${timeoutMs} ms`));
      }, timeoutMs);
      const removeListener = backend.onConnectionExit.addOnce(() => {
        clearTimeout(timer);
        Logger.logTrace(LogCategory.Root, "Backend exited");
        resolve();
      });
      backend.send.onQuitRequest(applyAppUpdates);
    });
  },

  async handleWindowClosed(
    windowBeingClosed: ProfileBrowserWindow,
    launchedForSignIn = false,
    reason = "window_close",
  ): Promise<void> {
    const invocation = ProfilesHandler.profileBasedInvocation;
    const wasReplaced = invocation?.launchedRenderer !== windowBeingClosed;
    if (ProfilesHandler.isTerminating || !invocation || wasReplaced) return;
    if (!launchedForSignIn) return ProfilesHandler.terminateProfile({ reason });
    Logger.logInfo(LogCategory.Root, "Sign-in window closed");
    if (!invocation.launchedBackend) {
      const message = `Backend process for profile ${invocation.profileName} not found`;
      Logger.logWarning(LogCategory.Root, message);
      return;
    }
    invocation.launchedBackend.send.onSignInWindowClosed();
    invocation.launchedRenderer = undefined;
  },

  /** Starts backend and window again, with the same start options. */
  async restartProfile({ requestType = "unknown" }: { requestType?: string } = {}): Promise<void> {
    const invocation = ProfilesHandler.profileBasedInvocation;
    if (!invocation || ProfilesHandler.isRestarting || ProfilesHandler.isTerminating) return;
    Logger.logInfo(LogCategory.Root, "Restarting the profile", { requestType });
    ProfilesHandler.isRestarting = true;
    replacedBackend = invocation.launchedBackend;
    try {
      // The user may have chosen another one.
      await RootLocalization.instance?.changeLanguage(getPreferredLanguage());
      await endBackend(false);
      const { profileName, initOptions, launchedRenderer } = invocation;
      if (requestType === "silence") hungPlugins.mark("backend");
      const apps = initOptions.apps?.map((app) => ({ ...app, hasHung: hungPlugins.has(app.folder) }));
      ProfilesHandler.createBackend(profileName, encodeBackendOpts({ ...initOptions, apps }), !launchedRenderer);
      if (!launchedRenderer) return;
      // The new one first: without any window the browser ends.
      await ProfilesHandler.openRenderer(await launchedRenderer.window.getBounds());
      await launchedRenderer.window.destroy();
    } finally {
      ProfilesHandler.isRestarting = false;
    }
  },

  /** Opens the window of the profile, with the size and place of an earlier one if need be. */
  async openRenderer(bounds?: Bounds): Promise<void> {
    const invocation = ProfilesHandler.profileBasedInvocation;
    if (!invocation || !HostShell.current) throw new Error(RootLocalization.translate("errors.noProfileInvocation"));
    const renderer = await openProfileWindow(invocation, HostShell.current, bounds, ProfilesHandler.handleWindowClosed);
    renderer.window.onCrashed.addListener((isReloading) => (isReloading ? undefined : endAfterFailure("window")));
  },

  /** Ends window and backend, and with them the product. */
  async terminateProfile({ reason }: { readonly reason: string }): Promise<void> {
    if (ProfilesHandler.isTerminating) return;
    ProfilesHandler.isTerminating = true;
    Logger.logInfo(LogCategory.Root, "Terminating the profile", { reason });
    // The user needn't look at it while the rest ends. If it can't be closed, the browser's end takes it along.
    ProfilesHandler.profileBasedInvocation?.launchedRenderer?.window.destroy().catch(() => {});
    await endBackend(true);
    await QuitHandler.quit();
  },
};

/** Tells the user what has failed, and offers to start again. Ends the product with an exit code that tells it too. */
async function endAfterFailure(failed: "window" | "backend", isHeadless = false, reason = ""): Promise<void> {
  if (ProfilesHandler.isTerminating) return;
  ProfilesHandler.isTerminating = true;
  const translate = RootLocalization.safeTranslate;
  const message = translate(`crashDialog.${failed}`, { reason });
  // A message box would block a test.
  if (!isHeadless && !isLumaroInE2E()) {
    // Its page could offer another way out, which leads nowhere.
    await ProfilesHandler.profileBasedInvocation?.launchedRenderer?.window.destroy().catch(() => {});
    const question = {
      type: "error" as const,
      title: translate("crashDialog.title"),
      message,
      detail: translate("crashDialog.detail"),
      buttons: [translate("restartDialog.restart"), translate("notRespondingDialog.close")],
      defaultId: 0,
      cancelId: 1,
    };
    try {
      const answer = await HostShell.current?.dialogs.showMessageBox(question);
      if (answer?.response === 0) requestRelaunch();
    } catch (error) {
      Logger.logError(LogCategory.Root, error);
    }
  }
  if (failed === "window") await endBackend(true);
  await QuitHandler.quit({ exitImmediately: isHeadless, exitCode: 1 });
}

/** Waits for the backend's end, and kills one that doesn't respond. */
async function endBackend(applyAppUpdates: boolean): Promise<void> {
  try {
    await ProfilesHandler.killBackendAndWait(applyAppUpdates, terminationTimeoutMs);
  } catch (error) {
    Logger.logWarning(LogCategory.Root, CorvaneError.getErrorMessage(error));
    ProfilesHandler.profileBasedInvocation?.launchedBackend?.connection.kill();
    await ProfilesHandler.killBackendAndWait(false);
  }
}

/** What the backend's processes begin with. */
export function getBackendPath(name: "main" | "sandbox" = "main"): string {
  const rootMain = process.argv[1];
  return join(dirname(rootMain), "..", "backend", `${name}${extname(rootMain)}`);
}
