import { type ChildProcess, execFileSync, spawn } from "node:child_process";
import { once } from "node:events";
import { join } from "node:path";
import { vi } from "vitest";
import type { FrontendToRootMethods } from "#common/host/FrontendToRootMethods.ts";
import type { HostStatus } from "#common/host/HostStatus.ts";
import { expectDefined } from "#core/expectDefined.ts";
import { BrowserPage } from "./BrowserPage.ts";
import type { HostFolder } from "./HostFolder.ts";

const projectFolder = join(import.meta.dirname, "../..");

export interface HostOptions {
  readonly folder: HostFolder;
  readonly args?: readonly string[];
  readonly env?: NodeJS.ProcessEnv;
}

/** The host as `npm start` runs it, but with a window that nobody sees: the test looks into its page from outside. */
export class HostUnderTest {
  readonly process: ChildProcess;
  /** What it has written to the terminal. */
  output = "";
  /** The exit code; `undefined` when it was killed. */
  readonly exited: Promise<number | null>;
  private openedPage: BrowserPage | undefined;

  /** For starts that open no window; `start` waits for one. */
  constructor({ folder, args = [], env }: HostOptions) {
    this.process = spawn(process.execPath, ["scripts/start.js", ...args], {
      cwd: projectFolder,
      env: { ...folder.env, ...env },
      stdio: ["ignore", "pipe", "pipe"],
    });
    for (const stream of [this.process.stdout, this.process.stderr])
      stream?.on("data", (text) => {
        this.output += text;
      });
    this.exited = once(this.process, "close").then(([code]) => code);
  }

  /** Bundles what is out of date. Call it before the first start, whose time it would take. */
  static build(): void {
    execFileSync(process.execPath, ["scripts/build.js"], { cwd: projectFolder, stdio: "inherit" });
  }

  static async start(options: HostOptions, profile = "default"): Promise<HostUnderTest> {
    const host = new HostUnderTest({ ...options, args: ["--profile", profile, ...(options.args ?? [])] });
    host.openedPage = await BrowserPage.find(options.folder.getSessionFolder(profile));
    return host;
  }

  get page(): BrowserPage {
    return expectDefined(this.openedPage, "This host has no window");
  }

  /** What the page gets when it calls the root. Rejects with the error's message when the call fails. */
  callRoot(methodName: keyof FrontendToRootMethods, ...args: unknown[]): Promise<unknown> {
    return this.page.callRoot(methodName, ...args);
  }

  /** Opens the building that comes with the host, as a click on its tile does. */
  async openSample(): Promise<void> {
    await vi.waitUntil(() => this.page.evaluate("'_exposedForE2eTest' in globalThis"));
    await this.page.evaluate("_exposedForE2eTest.openSample()");
  }

  async getProcessIds(): Promise<{ root: number; backend: number; browser: number }> {
    const [browser] = await this.page.getProcessIds("browser");
    const { logRecords } = (await this.callRoot("getHostStatus")) as HostStatus;
    const started = logRecords.findLast(({ message }) => /^Backend process .* started$/.test(message));
    const { pid: backend } = JSON.parse(started?.metadata ?? "{}");
    return { root: this.process.pid ?? 0, backend, browser };
  }

  /** Ends a host that a failed test has left running. */
  [Symbol.dispose](): void {
    this.process.kill("SIGKILL");
  }
}
