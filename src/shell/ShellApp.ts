import { type ChildProcess, spawn, spawnSync } from "node:child_process";
import { randomUUID } from "node:crypto";
import { mkdirSync, readlinkSync, rmSync, statfsSync } from "node:fs";
import { hostname } from "node:os";
import { basename, dirname, join } from "node:path";
import type { Readable, Writable } from "node:stream";
import { setTimeout as wait } from "node:timers/promises";
import { UnexpectedErrors } from "#core/errors/UnexpectedErrors.ts";
import { Cdp } from "./Cdp.ts";
import { ChildWindow } from "./ChildWindow.ts";
import { findChromium } from "./findChromium.ts";
import { forbidPasswordStore } from "./forbidPasswordStore.ts";
import type { PageServer } from "./PageServer.ts";
import { Session } from "./Session.ts";
import { ShellWindow, type WindowOptions } from "./ShellWindow.ts";

export interface ShellAppOptions {
  /** Session data of the profile: cookies, caches, page storage. Made when missing. */
  readonly dataFolder: string;
  readonly server: PageServer;
  readonly headless?: boolean;
  /** The browser's binary; else `findChromium()`. */
  readonly chromium?: string;
  /** Further browser switches. */
  readonly switches?: readonly string[];
}

interface Browser {
  readonly cdp: Cdp;
  readonly restricted: Promise<unknown>;
  readonly exited: Promise<void>;
}

interface AttachedPage {
  readonly target: string;
  readonly session: string;
}

/** A page on its way. */
interface ExpectedPage {
  /** What it starts with. */
  readonly address: string;
  readonly attached: Promise<AttachedPage>;
}

interface TargetInfo {
  readonly targetId: string;
  readonly type: string;
  readonly url: string;
  readonly openerId?: string;
}

const windowClass = "lumaro";
/** How long the browser may take to start, in milliseconds. */
const startTimeout = 20_000;
/** How long the browser may take to end by itself. */
const quitTimeout = 2_000;

/** Browsers write the rest of an address in their own way. */
const getPageId = (address: string) => address.slice(address.lastIndexOf("#") + 1);

/** See `expectPage`. */
const nameFirstDocument = `if (location.protocol === "data:") addEventListener("DOMContentLoaded", () => {
  document.title = decodeURIComponent(location.pathname.slice(0, -1));
});`;

/** What no page gets unless the root grants it. */
const permissions = [
  "geolocation",
  "notifications",
  "camera",
  "microphone",
  "clipboard-read",
  "midi",
  "local-fonts",
  "window-management",
  "idle-detection",
  "storage-access",
];

/** The browser of one profile and its windows. It runs while there are windows. */
export class ShellApp {
  readonly session = new Session();
  readonly server: PageServer;
  private readonly options: ShellAppOptions;
  private readonly openWindows = new Map<string, ShellWindow>();
  /** Who waits for pages on their way, by what follows "#" in the address they start with. */
  private readonly awaited = new Map<string, (page: AttachedPage) => void>();
  /** The page that the browser opens at its start, until a window takes it. */
  private firstPage: ExpectedPage | undefined;
  private readonly children = new Map<string, ChildWindow>();
  private browser: Promise<Browser> | undefined;
  private process: ChildProcess | undefined;
  /** The browser ends by itself after its last real window. */
  private isEnding = false;
  private isQuitting = false;

  /** Starts nothing yet. */
  constructor(options: ShellAppOptions) {
    this.options = options;
    this.server = options.server;
  }

  get isHeadless(): boolean {
    return this.options.headless === true;
  }

  /** The browser's process, while it runs. */
  get pid(): number | undefined {
    return this.process?.pid;
  }

  get windows(): ReadonlySet<ShellWindow> {
    return new Set(this.openWindows.values());
  }

  /** Starts the browser ahead of the first window, which is there the sooner. Until then `title` is all it shows. */
  start(title?: string): void {
    // Opening the window reports a failure.
    this.getBrowser(title).catch(() => {});
  }

  /** Starts the browser when it isn't running. The window shows nothing until `load`. */
  async openWindow(options: WindowOptions = {}): Promise<ShellWindow> {
    if (this.isEnding) await this.quit();
    const { cdp, exited, restricted } = await this.getBrowser(options.title);
    const { firstPage } = this;
    this.firstPage = undefined;
    const { address, attached } = firstPage ?? this.expectPage(options.title);
    try {
      if (!firstPage) await this.openAnother(cdp, address, exited);
      const ended = exited.then(() => Promise.reject(new Error("The browser ended before its window was there")));
      const page = await Promise.race([attached, ended, rejectLater("The browser opened no window")]);
      const { server, session: permissions, isHeadless } = this;
      const window = new ShellWindow({ ...page, cdp, server, permissions, isHeadless, restricted }, options);
      this.openWindows.set(page.target, window);
      // What it has opened is dead without it. The next document opens its own.
      window.onDocumentGone.addListener(() => this.closeChildren(window));
      return window;
    } finally {
      this.awaited.delete(getPageId(address));
    }
  }

  /** Pastes into what has the focus, in whichever window that is. */
  async paste(): Promise<void> {
    const windows = [...this.openWindows.values(), ...this.children.values()];
    await Promise.all(windows.map((window) => window.paste()));
  }

  /** Ends the browser and all windows without asking any close guard; within 3 s in any case. */
  async quit(): Promise<void> {
    this.isQuitting = this.browser !== undefined;
    const timer = setTimeout(() => this.process && kill(this.process), quitTimeout);
    try {
      // One that is just starting may never get so far.
      const browser = await this.browser?.catch(() => undefined);
      browser?.cdp.send("Browser.close").catch(() => {});
      await browser?.exited;
    } finally {
      clearTimeout(timer);
    }
  }

  private getBrowser(title: string | undefined): Promise<Browser> {
    if (!this.browser) {
      this.firstPage = this.expectPage(title);
      this.browser = this.launch(this.firstPage.address).catch((error: unknown) => {
        this.browser = undefined;
        throw error;
      });
    }
    return this.browser;
  }

  private expectPage(title = ""): ExpectedPage {
    // Until a document is there, the browser calls the window "_" and what stands between "data:" and "#".
    const address = `data:${title.replace(/[^\w .()-]/gu, encodeURIComponent)},#${randomUUID()}`;
    return { address, attached: new Promise((resolve) => this.awaited.set(getPageId(address), resolve)) };
  }

  private async launch(address: string): Promise<Browser> {
    const { dataFolder } = this.options;
    // Nothing is awaited before the browser starts: it would wait until the root has loaded all of its code.
    mkdirSync(dataFolder, { recursive: true });
    removeLocksOfOtherComputer(dataFolder);
    forbidPasswordStore(dataFolder);
    const child = this.spawn(
      ["--remote-debugging-pipe", `--app=${address}`],
      ["ignore", "ignore", "pipe", "pipe", "pipe"],
    );
    this.process = child;
    let lastWords = "";
    child.stderr?.on("data", (text: Buffer) => {
      lastWords = (lastWords + text).slice(-2000);
    });
    const exited = new Promise<void>((resolve) => {
      child.once("error", (error) => {
        lastWords = error.message;
        resolve();
      });
      child.once("exit", () => resolve());
    }).then(() => this.cleanUp(child));
    const cdp = new Cdp(child.stdio[3] as Writable, child.stdio[4] as Readable);
    this.listen(cdp);
    const attach = { autoAttach: true, waitForDebuggerOnStart: true, flatten: true };
    const ready = cdp.send("Target.setAutoAttach", attach);
    const denied = permissions.map((name) =>
      // Each version of the browser knows some of them only.
      cdp.send("Browser.setPermission", { permission: { name }, setting: "denied" }).catch(() => {}),
    );
    try {
      await Promise.race([ready, rejectLater("The browser doesn't answer")]);
    } catch (error) {
      kill(child);
      await exited;
      // What it wrote last may arrive after its end.
      if (lastWords === "") await Promise.race([new Promise((resolve) => child.once("close", resolve)), wait(1000)]);
      throw new Error(`The browser didn't start: ${lastWords.trim() || String(error)}`, { cause: error });
    }
    return { cdp, exited, restricted: Promise.all(denied) };
  }

  private spawn(switches: readonly string[], stdio: ("ignore" | "pipe")[]): ChildProcess {
    const chromium = this.options.chromium ?? findChromium();
    if (!chromium) throw new Error("Chromium wasn't found: install it, or set CHROMIUM to its path");
    const all = [
      ...switches,
      `--user-data-dir=${this.options.dataFolder}`,
      this.server.resolverSwitch,
      // Desktops group windows by this name, and find their launcher.
      `--class=${windowClass}`,
      "--test-type",
      "--no-first-run",
      "--no-default-browser-check",
      "--disable-sync",
      "--disable-background-networking",
      "--disable-component-update",
      "--disable-extensions",
      "--disable-breakpad",
      "--password-store=basic",
      // The browser asks its maker's servers for accounts, updates and the time, unless their addresses are unreachable.
      "--gaia-url=http://127.0.0.1:1",
      "--component-updater=url-source=http://127.0.0.1:1",
      // With its background fetches the browser compiles the page's scripts again at each start. It also keeps a spare
      // process for a next window, which there rarely is.
      "--disable-features=NetworkTimeServiceQuerying,BackgroundResourceFetch,SpareRendererForSitePerProcess",
      // The layout opens the windows of panels by itself when it comes back. `Bridge.ts` refuses all others.
      "--disable-popup-blocking",
      // They are drawn by the main window's page, which goes on while that window is minimized.
      "--disable-background-timer-throttling",
      // WebGL 2 without a graphics card.
      "--enable-unsafe-swiftshader",
      // Otherwise a page whose graphics are lost twice within two minutes gets none any more, and its views stay empty.
      "--disable-domain-blocking-for-3d-apis",
      // Chromium's sandbox refuses to run for the root user.
      ...(process.getuid?.() === 0 ? ["--no-sandbox"] : []),
      ...(this.options.headless ? ["--headless"] : []),
      ...this.session.browserSwitches,
      ...(this.options.switches ?? []),
    ];
    // A group of its own: an interrupt in the terminal reaches the root only, which then ends the browser.
    return spawn(chromium, all, {
      stdio,
      detached: process.platform !== "win32",
      env: getBrowserEnvironment(this.options.dataFolder),
    });
  }

  private async openAnother(cdp: Cdp, address: string, exited: Promise<void>): Promise<void> {
    if (this.options.headless) {
      await cdp.send("Target.createTarget", { url: address, newWindow: true });
      return;
    }
    // A second start on the same folder has the running browser open a window without tabs, and ends.
    const helper = this.spawn([`--app=${address}`], ["ignore", "ignore", "ignore"]).once(
      "error",
      UnexpectedErrors.handle,
    );
    // Where it finds no running browser, it would become one that the shell doesn't control.
    exited.then(() => kill(helper));
  }

  private listen(cdp: Cdp): void {
    cdp.on("Target.attachedToTarget", ({ sessionId, targetInfo }) => {
      const session = String(sessionId);
      const { targetId: target, url, type, openerId = "" } = targetInfo as TargetInfo;
      const expected = this.awaited.get(getPageId(url));
      if (expected) {
        const send = (method: string, params = {}) => cdp.send(method, params, session).catch(() => {});
        send("Page.enable");
        send("Page.addScriptToEvaluateOnNewDocument", { source: nameFirstDocument });
        expected({ target, session });
      } else if (url.startsWith("devtools:")) this.checkDeveloperTools(cdp, target);
      else if (type === "page")
        this.children.set(target, new ChildWindow(cdp, target, session, this.findOpener(openerId)));
      cdp.send("Runtime.runIfWaitingForDebugger", {}, session).catch(() => {});
    });
    cdp.on("Target.detachedFromTarget", ({ targetId }) => {
      const target = String(targetId);
      this.children.get(target)?.end();
      this.children.delete(target);
      const window = this.openWindows.get(target);
      if (!window) return;
      this.openWindows.delete(target);
      this.closeChildren(window);
      this.isEnding = !this.options.headless && this.openWindows.size === 0;
      window.end();
    });
  }

  /** Returns the window that a page belongs to: also for what a panel's window opens. */
  private findOpener(target: string): ShellWindow | undefined {
    return this.openWindows.get(target) ?? this.children.get(target)?.opener;
  }

  private closeChildren(window: ShellWindow): void {
    for (const child of this.children.values()) if (child.opener === window) child.close();
  }

  /** Closes the developer tools, which a menu of the browser opens too, unless a window allows them. */
  private checkDeveloperTools(cdp: Cdp, target: string): void {
    if ([...this.openWindows.values()].some((window) => window.allowsDeveloperTools)) return;
    cdp.send("Target.closeTarget", { targetId: target }).catch(() => {});
  }

  /** After the browser's end, however it came. */
  private cleanUp({ pid, exitCode }: ChildProcess): void {
    this.browser = undefined;
    this.process = undefined;
    this.isEnding = false;
    // It ends in order after its last window, which may be known here before the window's own end is.
    const hasFailed = !this.isQuitting && exitCode !== 0;
    this.isQuitting = false;
    const windows = [...this.openWindows.values()];
    this.openWindows.clear();
    this.children.clear();
    resumeStopped(pid);
    removeLocks(this.options.dataFolder, pid);
    for (const window of windows) window.end(hasFailed);
  }
}

function kill(child: ChildProcess): void {
  if (child.pid === undefined || child.exitCode !== null || child.signalCode !== null) return;
  try {
    process.kill(process.platform === "win32" ? child.pid : -child.pid, "SIGKILL");
  } catch {
    // It has ended meanwhile.
  }
}

/** A page whose process is stopped can't end by itself, and would outlive its browser. */
function resumeStopped(pid: number | undefined): void {
  if (pid === undefined || process.platform === "win32") return;
  try {
    process.kill(-pid, "SIGCONT");
  } catch {
    // All have ended, as they should.
  }
}

function rejectLater(message: string): Promise<never> {
  return new Promise((_, reject) => {
    setTimeout(() => reject(new Error(`${message} within ${startTimeout / 1000} s`)), startTimeout).unref();
  });
}

/** A killed browser leaves the links with which it guards its folder. */
function removeLocks(folder: string, pid: number | undefined): void {
  if (pid === undefined || !readLink(folder, "SingletonLock").endsWith(`-${pid}`)) return;
  const socket = readLink(folder, "SingletonSocket");
  const socketFolder = dirname(socket);
  if (basename(socket) === "SingletonSocket" && socketFolder !== folder)
    rmSync(socketFolder, { recursive: true, force: true });
  removeLinks(folder);
}

/** Keyed by the numbers that Linux gives them: ext2 to ext4, XFS, Btrfs, ZFS, F2FS, eCryptfs, tmpfs and overlays. */
const localFileSystems = new Set([
  0xef53, 0x58465342, 0x9123683e, 0x2fc12fc1, 0xf2f52010, 0xf15f, 0x01021994, 0x794c7630,
]);

/**
 * The browser refuses a folder that it has locked on a computer of another name. On a disk of this one, that can only be a
 * lock left by a killed browser: the folder was copied since, or the computer renamed.
 */
function removeLocksOfOtherComputer(folder: string): void {
  if (process.platform !== "linux") return;
  const owner = readLink(folder, "SingletonLock");
  if (owner === "" || owner.replace(/-\d+$/, "") === hostname()) return;
  if (localFileSystems.has(statfsSync(folder).type)) removeLinks(folder);
}

/** Where a link leads; empty when there is none. "SingletonLock" names the computer and the process that use the folder. */
function readLink(folder: string, name: string): string {
  try {
    return readlinkSync(join(folder, name));
  } catch {
    return "";
  }
}

function removeLinks(folder: string): void {
  for (const name of ["SingletonSocket", "SingletonCookie", "SingletonLock"])
    rmSync(join(folder, name), { force: true });
}

/** In other locales than those of UTF-8, the browser hangs when a folder has letters beyond ASCII in its name. */
function getBrowserEnvironment(dataFolder: string, env: NodeJS.ProcessEnv = process.env): NodeJS.ProcessEnv {
  if (process.platform !== "linux") return env;
  const { LC_ALL, LC_CTYPE, LANG } = env;
  const isUtf8 = /utf-?8/i.test(LC_ALL || LC_CTYPE || LANG || "");
  // The language stays: only the encoding changes.
  const chosen = isUtf8 ? env : { ...env, LC_ALL: "", LANG: LC_ALL || LANG, LC_CTYPE: "C.UTF-8" };
  // One that isn't installed counts as ASCII, whatever its name says. Asking takes some milliseconds.
  const isAscii = Buffer.byteLength(dataFolder) === dataFolder.length;
  if (isAscii || !spawnSync("locale", ["charmap"], { env: chosen }).stderr?.length) return chosen;
  return { ...chosen, LC_ALL: "C.UTF-8" };
}
