import { join } from "node:path";
import { getCommandName } from "#common/host/getCommandName.ts";
import { isLumaroInE2E, isPackaged } from "#root/files/getLumaroVersion.ts";
import { initializeLumaroDataDirs } from "#root/files/knownPaths.ts";
import { LocalizedStartupError } from "#root/StartupError.ts";
import { Dialogs } from "#shell/Dialogs.ts";
import { PageServer } from "#shell/PageServer.ts";
import { SafeStorage } from "#shell/SafeStorage.ts";
import { ShellApp } from "#shell/ShellApp.ts";
import type { SingleInstance } from "#shell/SingleInstance.ts";

let safeStorage: SafeStorage | undefined;

/** The desktop shell of this process, with the browser that draws its windows. */
export class HostShell {
  /** Absent until `start`. */
  static current: HostShell | undefined;

  /** The lock of the profile, held as long as the shell runs. */
  instance: SingleInstance | undefined;
  readonly server: PageServer;
  readonly app: ShellApp;
  readonly dialogs: Dialogs;
  /** Command-line switches of the browser, which starts with the first window. Until then, more can be added. */
  readonly switches: string[] = isLumaroInE2E() ? ["--remote-debugging-port=0"] : [];

  private constructor(server: PageServer, sessionFolder: string) {
    this.server = server;
    this.app = new ShellApp({
      dataFolder: sessionFolder,
      server,
      // Tests control the page from outside, without a visible window.
      headless: isLumaroInE2E(),
      switches: this.switches,
    });
    this.dialogs = new Dialogs(this.app);
  }

  /** `sessionFolder` keeps the browser's cookies, caches and page storage. */
  static async start(sessionFolder: string): Promise<HostShell> {
    const shell = new HostShell(await PageServer.listen(), sessionFolder);
    HostShell.current = shell;
    return shell;
  }

  static get safeStorage(): SafeStorage {
    const { versionedLumaroBaseDataDir } = initializeLumaroDataDirs();
    safeStorage ??= new SafeStorage(join(versionedLumaroBaseDataDir, "safeStorage.key"));
    return safeStorage;
  }

  /** Closes the windows without asking, and gives the profile free. */
  async quit(): Promise<void> {
    await this.app.quit();
    await this.server.close();
    // Last: the profile's folder is free for the next start.
    await this.instance?.release();
    HostShell.current = undefined;
  }
}

/** Whether there is something to open a window on. */
export function hasDisplay(): boolean {
  return process.platform !== "linux" || isLumaroInE2E() || Boolean(process.env.DISPLAY || process.env.WAYLAND_DISPLAY);
}

export function expectDisplay(): void {
  if (!hasDisplay()) throw new LocalizedStartupError("errors.noDisplay", { command: getCommandName(isPackaged()) });
}

/** End-to-end tests encrypt with a key of the process, wherever they run: except for those in which people sign in. */
export function configureSafeStorageForE2ETests(): void {
  // biome-ignore lint/correctness/useHookAtTopLevel: it only sounds like a hook of the user interface.
  if (isLumaroInE2E() && !process.env.LUMARO_E2E_SERVICES) HostShell.safeStorage.useMemoryKey();
}
