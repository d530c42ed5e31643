import { type ChildProcess, execFileSync, spawn } from "node:child_process";
import { once } from "node:events";
import { mkdtempSync, readFileSync, rmSync } from "node:fs";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { setTimeout } from "node:timers/promises";
import { WebSocket } from "ws";
import type { FrontendToRootMethods } from "#common/host/FrontendToRootMethods.ts";
import type { HostStatus } from "#common/host/HostStatus.ts";
import type { IpcAnswer } from "#common/ipc/ipcErrors.ts";

const projectFolder = join(import.meta.dirname, "../..");

interface ProcessInfo {
  readonly type: string;
  readonly id: number;
}

interface TargetInfo {
  readonly targetId: string;
  readonly type: string;
  readonly url: string;
}

/** Where the hosts of a test file keep their data and logs. Several profiles can share one. */
export class HostFolder {
  readonly path = mkdtempSync(join(tmpdir(), "lumaro-"));

  /** Has hosts and commands run as under end-to-end tests, with all their files in this folder. */
  get env(): NodeJS.ProcessEnv {
    return {
      ...process.env,
      LUMARO_IN_E2E_TESTS: "1",
      LUMARO_IN_E2E_TESTS_TEMP_DIR: this.path,
      XDG_STATE_HOME: join(this.path, "state"),
      XDG_RUNTIME_DIR: undefined,
      TMPDIR: this.path,
      VRNX_URL_PREFIX: undefined,
    };
  }

  [Symbol.dispose](): void {
    rmSync(this.path, { recursive: true, force: true, maxRetries: 3 });
  }
}

export interface HostOptions {
  readonly folder: HostFolder;
  readonly args?: readonly string[];
  readonly env?: NodeJS.ProcessEnv;
}

/** The host as people start it, but with a window that nobody sees. The test looks into it from outside. */
export class HostUnderTest {
  readonly process: ChildProcess;
  /** What the host has written to the terminal. */
  output = "";
  /** The exit code; nothing when the host was killed. */
  readonly exited: Promise<number | null>;
  private browser: WebSocket | undefined;
  private target = "";
  private session = "";
  private lastId = 0;

  /** Only starts it; `start` also waits for the page. */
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
    await host.connect(join(options.folder.path, "v99", "profiles", profile, "DevToolsActivePort"));
    return host;
  }

  /** The value of an expression in the page, awaited when it's a promise. */
  async evaluate(expression: string): Promise<unknown> {
    const { result, exceptionDetails } = await this.send<{
      result: { value?: unknown };
      exceptionDetails?: { text: string; exception?: { description?: string } };
    }>("Runtime.evaluate", { expression, awaitPromise: true, returnByValue: true, userGesture: true }, this.session);
    if (exceptionDetails) throw new Error(exceptionDetails.exception?.description ?? exceptionDetails.text);
    return result.value;
  }

  /** Closes the window as its user would. */
  async closeWindow(): Promise<void> {
    await this.send("Page.close", {}, this.session).catch(() => {}); // The page may be gone before it answers.
  }

  /** Ends a host that a failed test has left running. */
  [Symbol.dispose](): void {
    this.process.kill("SIGKILL");
  }

  async reload(): Promise<void> {
    await this.evaluate("globalThis.isOld = true");
    await this.evaluate("location.reload()");
    await poll(() => this.evaluate("!globalThis.isOld && document.readyState === 'complete'"));
  }

  async getWindowState(): Promise<string> {
    return (await this.getWindow()).bounds.windowState;
  }

  async setWindowState(windowState: "normal" | "minimized"): Promise<void> {
    const { windowId } = await this.getWindow();
    await this.send("Browser.setWindowBounds", { windowId, bounds: { windowState } });
  }

  /** The port of the host's page server, which only its own browser may use. */
  async getPagePort(): Promise<number> {
    const { commandLine } = await this.send<{ commandLine: string }>("SystemInfo.getInfo");
    return Number(/MAP \S+ 127\.0\.0\.1:(\d+)/.exec(commandLine)?.[1]);
  }

  async getProcessIds(): Promise<{ root: number; backend: number; browser: number }> {
    const [browser] = await this.getBrowserProcessIds("browser");
    const { logRecords } = (await this.callRoot("getHostStatus")) as HostStatus;
    const started = logRecords.findLast(
      ({ message }) => message.startsWith("Backend process") && message.endsWith("started"),
    );
    const { pid: backend } = JSON.parse(started?.metadata ?? "{}");
    return { root: this.process.pid ?? 0, backend, browser };
  }

  private async getBrowserProcessIds(type: "browser" | "renderer"): Promise<number[]> {
    const { processInfo } = await this.send<{ processInfo: ProcessInfo[] }>("SystemInfo.getProcessInfo");
    return processInfo.filter((info) => info.type === type).map(({ id }) => id);
  }

  /** What the page gets when it calls the root. Rejects with the error's message when the call fails. */
  async callRoot(methodName: keyof FrontendToRootMethods | (string & {}), ...args: unknown[]): Promise<unknown> {
    const call = JSON.stringify([methodName, ...args]).slice(1, -1);
    const answer = (await this.evaluate(`_rootProcess.invoke(${call})`)) as IpcAnswer;
    if ("error" in answer) throw new Error(answer.error.message);
    return answer.result;
  }

  /** Kills the page's process, and waits until the host has loaded the page again. */
  async killPage(): Promise<void> {
    await this.send("Inspector.enable", {}, this.session);
    const reloaded = new Promise<void>((resolve) => {
      this.browser?.on("message", (text) => {
        if (JSON.parse(String(text)).method === "Inspector.targetReloadedAfterCrash") resolve();
      });
    });
    // The browser keeps a spare one, and doesn't say which it is.
    for (const id of await this.getBrowserProcessIds("renderer")) process.kill(id, "SIGKILL");
    await reloaded;
    await poll(() => this.evaluate("document.readyState === 'complete'"));
  }

  /** Looks into the page of a new window, which replaces the one so far. */
  async reconnect(): Promise<void> {
    const isOther = ({ type, url, targetId }: TargetInfo): boolean =>
      type === "page" && url.startsWith("http:") && targetId !== this.target;
    this.target = await poll(async () => {
      const { targetInfos } = await this.send<{ targetInfos: TargetInfo[] }>("Target.getTargets");
      return targetInfos.find(isOther)?.targetId;
    });
    const attach = { targetId: this.target, flatten: true };
    this.session = (await this.send<{ sessionId: string }>("Target.attachToTarget", attach)).sessionId;
    await poll(() => this.evaluate("document.readyState === 'complete'"));
  }

  private async connect(portFile: string): Promise<void> {
    const address = await poll(() => {
      const [port, path] = readFileSync(portFile, "utf8").split("\n");
      return path && `ws://127.0.0.1:${port}${path}`;
    });
    this.browser = new WebSocket(address);
    await once(this.browser, "open");
    await this.reconnect();
  }

  private getWindow(): Promise<{ windowId: number; bounds: { windowState: string } }> {
    return this.send("Browser.getWindowForTarget", { targetId: this.target });
  }

  private send<Result = object>(method: string, params: object = {}, sessionId?: string): Promise<Result> {
    const { browser } = this;
    if (browser?.readyState !== WebSocket.OPEN) return Promise.reject(new Error(`${method}: the browser has ended`));
    const id = ++this.lastId;
    return new Promise((resolve, reject) => {
      const end = (): void => {
        browser.off("message", receive).off("close", fail);
      };
      const fail = (): void => {
        end();
        reject(new Error(`${method}: the browser has ended`));
      };
      const receive = (text: Buffer): void => {
        const answer = JSON.parse(String(text));
        if (answer.id !== id) return;
        end();
        if (answer.error) reject(new Error(`${method}: ${answer.error.message}`));
        else resolve(answer.result);
      };
      browser.on("message", receive).on("close", fail);
      browser.send(JSON.stringify({ id, method, params, sessionId }));
    });
  }
}

/** The first answer that is one. What fails may do better the next time, until the time is over. */
async function poll<T>(ask: () => T | Promise<T>): Promise<NonNullable<T>> {
  const end = performance.now() + 15_000;
  for (;;) {
    try {
      const answer = await ask();
      if (answer) return answer;
      if (performance.now() > end) throw new Error("Nothing came");
    } catch (error) {
      if (performance.now() > end) throw error;
    }
    await setTimeout(10);
  }
}
