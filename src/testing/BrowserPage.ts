import { once } from "node:events";
import { readFileSync } from "node:fs";
import { join } from "node:path";
import { setTimeout } from "node:timers/promises";
import { WebSocket } from "ws";
import type { FrontendToRootMethods } from "#common/host/FrontendToRootMethods.ts";
import type { IpcAnswer } from "#common/ipc/ipcErrors.ts";

interface TargetInfo {
  readonly targetId: string;
  readonly type: string;
  readonly url: string;
}

/** The page of a running browser, seen from outside: what it shows, and what its user does. */
export class BrowserPage {
  private readonly browser: WebSocket;
  private target = "";
  private session = "";
  private lastId = 0;

  private constructor(browser: WebSocket) {
    this.browser = browser;
  }

  /** Waits for the browser that uses this data folder and lets itself be debugged, and for its page. */
  static async find(dataFolder: string): Promise<BrowserPage> {
    const browser = await poll(async () => {
      const [port, path] = readFileSync(join(dataFolder, "DevToolsActivePort"), "utf8").split("\n");
      const socket = new WebSocket(`ws://127.0.0.1:${port}${path}`);
      // The file may be that of an earlier browser.
      await once(socket, "open");
      return socket;
    });
    const page = new BrowserPage(browser);
    await page.waitForNewWindow();
    return page;
  }

  /** Goes on with the page of a new window, which replaces the one so far. */
  async waitForNewWindow(): Promise<void> {
    const isNew = ({ type, url, targetId }: TargetInfo): boolean =>
      type === "page" && url.startsWith("http:") && targetId !== this.target;
    this.target = await poll(async () => {
      const { targetInfos } = await this.send<{ targetInfos: TargetInfo[] }>("Target.getTargets");
      return targetInfos.find(isNew)?.targetId;
    });
    const attach = { targetId: this.target, flatten: true };
    this.session = (await this.send<{ sessionId: string }>("Target.attachToTarget", attach)).sessionId;
    await this.waitUntilLoaded();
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

  /** What the host's page gets when it calls the root. Rejects with the error's message when the call fails. */
  async callRoot(methodName: keyof FrontendToRootMethods, ...args: unknown[]): Promise<unknown> {
    const call = JSON.stringify([methodName, ...args]).slice(1, -1);
    const answer = (await this.evaluate(`_rootProcess.invoke(${call})`)) as IpcAnswer;
    if ("error" in answer) throw new Error(answer.error.message);
    return answer.result;
  }

  /** Moves the pointer to a point of the page and clicks there, as a hand with a mouse does. */
  async clickAt(x: number, y: number): Promise<void> {
    const button = { button: "left", clickCount: 1 };
    await this.send("Input.dispatchMouseEvent", { type: "mouseMoved", x, y }, this.session);
    await this.send("Input.dispatchMouseEvent", { type: "mousePressed", x, y, ...button }, this.session);
    await this.send("Input.dispatchMouseEvent", { type: "mouseReleased", x, y, ...button }, this.session);
  }

  /** Types into what has the focus. */
  async type(text: string): Promise<void> {
    await this.send("Input.insertText", { text }, this.session);
  }

  async pressEnter(): Promise<void> {
    const key = { key: "Enter", code: "Enter", windowsVirtualKeyCode: 13 };
    await this.send("Input.dispatchKeyEvent", { type: "keyDown", text: "\r", ...key }, this.session);
    await this.send("Input.dispatchKeyEvent", { type: "keyUp", ...key }, this.session);
  }

  /** When the page first showed something, in milliseconds since 1970. */
  async getFirstPaint(): Promise<number> {
    const time = await this.evaluate(`new Promise((resolve) => {
      const report = (list) => list.getEntriesByName("first-contentful-paint")
        .forEach(({ startTime }) => resolve(performance.timeOrigin + startTime));
      new PerformanceObserver(report).observe({ type: "paint", buffered: true });
    })`);
    return Number(time);
  }

  /** Waits for the end of the browser. */
  async waitUntilClosed(): Promise<void> {
    if (this.browser.readyState !== WebSocket.CLOSED) await once(this.browser, "close");
  }

  async reload(): Promise<void> {
    await this.evaluate("globalThis.isOld = true");
    await this.evaluate("location.reload()");
    await poll(() => this.evaluate("!globalThis.isOld"));
    await this.waitUntilLoaded();
  }

  async closeWindow(): Promise<void> {
    await this.send("Page.close", {}, this.session).catch(() => {}); // The page may be gone before it answers.
  }

  /** Waits until the page has opened other windows and filled them, and closes them as their user would. */
  async closeOtherWindows(): Promise<void> {
    for (const { targetId } of await this.findOtherWindows()) await this.send("Target.closeTarget", { targetId });
  }

  /** Waits until the host asks something in a window of its own, and clicks a button there. Returns what it has asked. */
  async answerQuestion(button: string): Promise<string> {
    const [{ targetId, sessionId, text }] = await this.findOtherWindows();
    const expression = `[...document.querySelectorAll("button")].find((one) => one.innerText === "${button}").click()`;
    // The window may be gone before it answers.
    await this.send("Runtime.evaluate", { expression }, sessionId).catch(() => {});
    await poll(async () => (await this.listOtherWindows()).every((other) => other.targetId !== targetId));
    return text;
  }

  private async listOtherWindows(): Promise<TargetInfo[]> {
    const { targetInfos } = await this.send<{ targetInfos: TargetInfo[] }>("Target.getTargets");
    return targetInfos.filter(({ type, targetId }) => type === "page" && targetId !== this.target);
  }

  /** Waits until there are other windows, and something is in them. */
  private async findOtherWindows(): Promise<{ targetId: string; sessionId: string; text: string }[]> {
    const others = await poll(async () => {
      const windows = await this.listOtherWindows();
      return windows.length > 0 ? windows : undefined;
    });
    return Promise.all(
      others.map(async ({ targetId }) => {
        const target = { targetId, flatten: true };
        const { sessionId } = await this.send<{ sessionId: string }>("Target.attachToTarget", target);
        const question = { expression: "document.body.innerText", returnByValue: true };
        const text = await poll(async () => {
          const { result } = await this.send<{ result: { value?: unknown } }>("Runtime.evaluate", question, sessionId);
          return result.value;
        });
        return { targetId, sessionId, text: String(text) };
      }),
    );
  }

  async getWindowState(): Promise<string> {
    return (await this.getWindow()).bounds.windowState;
  }

  async minimizeWindow(): Promise<void> {
    const { windowId } = await this.getWindow();
    await this.send("Browser.setWindowBounds", { windowId, bounds: { windowState: "minimized" } });
  }

  /** Kills the page's process, and waits until somebody has loaded the page again. */
  async kill(): Promise<void> {
    await this.send("Inspector.enable", {}, this.session);
    const reloaded = new Promise<void>((resolve) => {
      this.browser.on("message", (text) => {
        if (JSON.parse(String(text)).method === "Inspector.targetReloadedAfterCrash") resolve();
      });
    });
    // The browser keeps a spare process, and doesn't say which it is.
    for (const id of await this.getProcessIds("renderer")) process.kill(id, "SIGKILL");
    await reloaded;
    await this.waitUntilLoaded();
  }

  /** The browser's processes of a type: "browser" is the one that holds all others, "GPU" the one that draws. */
  async getProcessIds(type: "browser" | "renderer" | "GPU"): Promise<number[]> {
    const { processInfo } = await this.send<{ processInfo: { type: string; id: number }[] }>(
      "SystemInfo.getProcessInfo",
    );
    return processInfo.filter((info) => info.type === type).map(({ id }) => id);
  }

  /** With what the browser was started. */
  async getCommandLine(): Promise<string> {
    return (await this.send<{ commandLine: string }>("SystemInfo.getInfo")).commandLine;
  }

  private async waitUntilLoaded(): Promise<void> {
    // A new window begins with an empty document.
    await poll(() => this.evaluate("location.protocol === 'http:' && document.readyState === 'complete'"));
  }

  private getWindow(): Promise<{ windowId: number; bounds: { windowState: string } }> {
    return this.send("Browser.getWindowForTarget", { targetId: this.target });
  }

  private send<Result = object>(method: string, params: object = {}, sessionId?: string): Promise<Result> {
    const { browser } = this;
    if (browser.readyState !== WebSocket.OPEN) return Promise.reject(new Error(`${method}: the browser has ended`));
    const id = ++this.lastId;
    return new Promise((resolve, reject) => {
      const end = (): void => {
        browser.off("message", receive).off("close", onClose);
      };
      const fail = (reason = "the browser has ended"): void => {
        end();
        reject(new Error(`${method}: ${reason}`));
      };
      const onClose = () => fail();
      const receive = (text: Buffer): void => {
        const answer = JSON.parse(String(text));
        // What a page that closes hasn't answered it never will.
        const isGone = answer.method === "Target.detachedFromTarget" && answer.params.sessionId === sessionId;
        if (isGone) fail("the page has ended");
        if (answer.id !== id) return;
        end();
        if (answer.error) reject(new Error(`${method}: ${answer.error.message}`));
        else resolve(answer.result);
      };
      browser.on("message", receive).on("close", onClose);
      browser.send(JSON.stringify({ id, method, params, sessionId }));
    });
  }
}

/** The first answer that is one. What fails may do better the next time, until the time is over. */
async function poll<T>(ask: () => T | Promise<T>): Promise<NonNullable<T>> {
  const end = performance.now() + 60_000;
  for (;;) {
    try {
      const answer = await ask();
      if (answer) return answer;
      if (performance.now() > end) throw new Error(`Nothing came of ${ask}`);
    } catch (error) {
      if (performance.now() > end) throw error;
    }
    await setTimeout(10);
  }
}
