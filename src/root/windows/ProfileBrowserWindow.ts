import type { BackendInitOptions } from "#common/host/BackendInitOptions.ts";
import { createSender } from "#common/host/createSender.ts";
import type { FrontendInitOptions, ThemePreference } from "#common/host/FrontendInitOptions.ts";
import { getCommandName } from "#common/host/getCommandName.ts";
import { LogCategory } from "#common/host/LogCategory.ts";
import type { RootEvents, RootToFrontendMethods } from "#common/host/RootToFrontend.ts";
import { QoEvent } from "#core/events/QoEvent.ts";
import { Logger } from "#core/logging/Logger.ts";
import { timeoutResolve } from "#core/time/timeoutResolve.ts";
import { isPackaged } from "#root/files/getLumaroVersion.ts";
import { HostShell } from "#root/HostShell.ts";
import { RootLocalization } from "#root/localization/RootLocalization.ts";
import { hungPlugins } from "#root/windows/hungPlugins.ts";
import type { Bounds, ShellWindow } from "#shell/ShellWindow.ts";
import { createHostBridge, handshakeChannel } from "./createHostBridge.ts";
import { WindowIcon } from "./WindowIcon.ts";
import { watchForHang } from "./watchForHang.ts";
import { saveWindowPlace } from "./windowPlace.ts";

export interface ProfileWindowOptions {
  readonly title: string;
  readonly frontendInitOptions: FrontendInitOptions;
  readonly initOptions: BackendInitOptions;
  readonly bounds?: Partial<Bounds>;
}

/** How long a page may take to respond to a handshake: longer, and it hangs. */
const handshakeTimeoutMs = 3000;

/** How long apps may take to end before the window closes anyway. */
const shutdownTimeoutMs = 30_000;

const defaultBounds = { width: 1280, height: 800 };

/** The main window of a profile. */
export class ProfileBrowserWindow {
  /** Raised with each new window, before its page can say anything. */
  static readonly onNewWindow = new QoEvent<(window: ProfileBrowserWindow) => void>();

  readonly window: ShellWindow;
  readonly send: RootEvents;
  readonly invokeOnFrontend: RootToFrontendMethods;
  readonly icon: WindowIcon;
  /** Whether the page was loaded or has said something, so that it can answer. */
  isFrontendIpcReady = false;

  private readonly profileName: string;

  private constructor(window: ShellWindow, initOptions: BackendInitOptions) {
    this.window = window;
    this.profileName = initOptions.profileName ?? "default";
    this.icon = new WindowIcon(window, initOptions);
    this.send = createSender((channel, ...args) => {
      if (!window.isClosed) window.messages.send(channel, ...args);
    });
    this.invokeOnFrontend = {
      cleanupForClose: async () => (await window.messages.invoke("cleanupForClose")) === true,
      waitForShutdown: () => window.messages.invoke("waitForShutdown"),
    };
    window.closeGuard = () => this.prepareToClose();
    window.onCrashed.addListener((isReloading) => {
      this.isFrontendIpcReady = false;
      Logger.logError(LogCategory.Root, "The window's page crashed", { isReloading });
    });
  }

  /** Opens a window that shows nothing yet. */
  static async open(shell: HostShell, options: ProfileWindowOptions): Promise<ProfileBrowserWindow> {
    const window = await shell.app.openWindow({
      title: options.title,
      bounds: { ...defaultBounds, ...options.bounds },
      bridge: createHostBridge(options.frontendInitOptions),
      childWindows: [`${shell.server.origin}/DaxelPopup.html`],
      allowsDeveloperTools: options.frontendInitOptions.isDevModeEnabled,
    });
    const profileWindow = new ProfileBrowserWindow(window, options.initOptions);
    profileWindow.closeWhenHung(shell, options.initOptions);
    ProfileBrowserWindow.onNewWindow.raiseEvent(profileWindow);
    return profileWindow;
  }

  /** Makes the icon and the dialogs of the shell follow the theme of the page. */
  async setTheme(theme: ThemePreference): Promise<void> {
    if (HostShell.current) HostShell.current.dialogs.theme = theme;
    await this.icon.update(theme);
  }

  async load(url: string): Promise<void> {
    await this.window.load(url);
    this.isFrontendIpcReady = true;
  }

  /** Whether the page has given a sign of life. */
  async initiateHandshake(): Promise<boolean> {
    const answer = this.window.messages.invoke(handshakeChannel).then(
      () => true,
      () => false,
    );
    return timeoutResolve(answer, handshakeTimeoutMs, false);
  }

  /** Whether the window may close. The page may ask the user; one that doesn't respond isn't asked. */
  async shouldProceedWithShutdown(): Promise<boolean> {
    try {
      if (!this.isFrontendIpcReady || !(await this.initiateHandshake())) {
        Logger.logTrace(LogCategory.Root, "Renderer is not ready or not responding, closing window.");
        this.isFrontendIpcReady = false;
        return true;
      }
      Logger.logTrace(LogCategory.Root, "checking if renderer is ok with closing");
      const isReady = await this.invokeOnFrontend.cleanupForClose();
      Logger.logTrace(LogCategory.Root, `renderer ${isReady ? "is ready to shutdown" : "cancelled shutdown"}`);
      return isReady;
    } catch (error) {
      Logger.logError(LogCategory.Root, error);
      return true;
    }
  }

  /** Offers to close a page that hangs. It can't hear the click on the window's own button any more. */
  private closeWhenHung(shell: HostShell, { apps = [], localAppOverrides = [] }: BackendInitOptions): void {
    const closed = new AbortController();
    this.window.onClosed.addOnce(() => closed.abort());
    const translate = (key: string) => RootLocalization.safeTranslate(`notRespondingDialog.${key}`);
    const installed = apps.filter(({ folder }) => !localAppOverrides.includes(folder));
    const removal = installed.map(({ id }) => `${getCommandName(isPackaged())} apps remove ${id}`);
    const options = {
      isAlive: async () => !this.isFrontendIpcReady || (await this.initiateHandshake()),
      onHung: async (responds: AbortSignal) => {
        Logger.logError(LogCategory.Root, "The window's page doesn't respond");
        responds.addEventListener("abort", hungPlugins.mark("page"));
        // Nobody would see the question.
        if (shell.app.isHeadless) return;
        const question = {
          type: "warning" as const,
          title: translate("title"),
          message: translate("message"),
          detail: [translate("detail"), ...(removal.length > 0 ? ["", translate("apps"), ...removal] : [])].join("\n"),
          buttons: [translate("wait"), translate("close")],
          defaultId: 0,
          cancelId: 0,
        };
        const { response } = await shell.dialogs.showMessageBox(question, this.window, responds);
        if (response === 1) await this.window.destroy();
      },
    };
    watchForHang(options, closed.signal).catch((error: unknown) => Logger.logError(LogCategory.Root, error));
  }

  private async prepareToClose(): Promise<boolean> {
    const mayClose = await this.shouldProceedWithShutdown();
    if (mayClose) await saveWindowPlace(this.profileName, this.window);
    if (mayClose && this.isFrontendIpcReady) {
      this.send.onShutdown();
      // Apps may be saving something. Messages arrive in order: the page knows of the end before it responds.
      const ended = this.invokeOnFrontend.waitForShutdown().catch(() => {});
      await timeoutResolve(ended, shutdownTimeoutMs, undefined);
    }
    return mayClose;
  }
}
