import { randomUUID } from "node:crypto";
import type { WebSocket } from "ws";
import { createMessageLink, type MessageLink, type MessageLinkEnd } from "#common/ipc/MessageLink.ts";
import { UnexpectedErrors } from "#core/errors/UnexpectedErrors.ts";
import { QoEvent } from "#core/events/QoEvent.ts";
import { type Bridge, bridgeScripts, shellChannels } from "./Bridge.ts";
import type { Cdp, CdpRecord } from "./Cdp.ts";
import type { PageServer } from "./PageServer.ts";
import { pasteAsKeyboard } from "./pasteAsKeyboard.ts";
import type { Session } from "./Session.ts";

/** In pixels of the desktop. */
export interface Bounds {
  readonly left: number;
  readonly top: number;
  readonly width: number;
  readonly height: number;
}

export type WindowState = "normal" | "minimized" | "maximized" | "fullscreen";

export interface WindowOptions {
  readonly bridge?: Bridge;
  readonly bounds?: Partial<Bounds>;
  readonly title?: string;
  /** Addresses that the page may open as real child windows (`window.open` returns them to the page). */
  readonly childWindows?: readonly string[];
  /** Whether people may open the browser's developer tools on the page. */
  readonly allowsDeveloperTools?: boolean;
}

/** What a window needs of the browser that shows it. */
export interface WindowHost {
  readonly cdp: Cdp;
  /** The browser's page, and our session with it. */
  readonly target: string;
  readonly session: string;
  readonly server: PageServer;
  readonly permissions: Session;
  readonly isHeadless: boolean;
  /** Resolves when pages have only the permissions that the app gives them. */
  readonly restricted: Promise<unknown>;
}

/** A page that crashes this often within this time isn't reloaded. */
const crashLimit = { count: 3, milliseconds: 30_000 };

/** A window of the app with one page of its server. `ShellApp.openWindow` makes it. */
export class ShellWindow {
  /** To the page. Handlers and listeners stay through reloads; what is sent before the page is there waits for it. */
  readonly messages: MessageLink;
  /** Asked when the user or `close` closes the window; false keeps it open. One question at a time. */
  closeGuard: (() => boolean | Promise<boolean>) | undefined;
  readonly onClosed = new QoEvent<() => void>();
  /**
   * The page's process died, and pending calls have failed. `isReloading` tells whether the page is reloaded. One that
   * crashes again and again isn't: the window stays, shows nothing, and waits for the listener to close it. When the browser
   * itself has died, the window closes right after this.
   */
  readonly onCrashed = new QoEvent<(isReloading: boolean) => void>();
  /** The document has ended: another one takes its place, or the page's process died. */
  readonly onDocumentGone = new QoEvent<() => void>();
  /** The page wanted another address, by navigation or as a new window. It was refused. */
  readonly onLinkOpened = new QoEvent<(url: string) => void>();

  private readonly host: WindowHost;
  private readonly options: WindowOptions;
  private readonly link: MessageLinkEnd;
  /** Ends what the window listens to. */
  private readonly listeners = new DisposableStack();
  private socket: WebSocket | undefined;
  /** Messages for a page that isn't there yet. */
  private waiting: string[] = [];
  /** Resolves when the wanted bounds are in force. */
  private placed: Promise<void> | undefined;
  /** Resolves when the browser gives documents all that they need. No document is fetched before. */
  private readonly prepared: Promise<unknown>;
  private icon: string | undefined;
  private crashes: number[] = [];
  private isNavigating = false;
  private mayClose = false;
  private closing: Promise<boolean> | undefined;
  private hasClosed = false;

  /** For `ShellApp`: takes over a page that shows nothing yet. */
  constructor(host: WindowHost, options: WindowOptions) {
    this.host = host;
    this.options = options;
    this.link = createMessageLink((text) => {
      if (this.hasClosed) throw new Error("The window is closed");
      if (this.socket) this.socket.send(text);
      else this.waiting.push(text);
    }, UnexpectedErrors.handle);
    this.messages = this.link;
    this.prepared = this.prepare();
    this.prepared.catch(() => {});
  }

  get isClosed(): boolean {
    return this.hasClosed;
  }

  /** Resolves when the document is loaded; rejects when it can't be. */
  async load(url: string): Promise<void> {
    if (new URL(url).origin !== this.host.server.origin)
      throw new Error(`A window shows pages of ${this.host.server.origin} only, not ${url}`);
    await this.untilLoaded(async () => {
      // The browser starts a process for the document while the window is still being prepared.
      const navigating = this.send<{ errorText?: string }>("Page.navigate", { url });
      const [{ errorText }] = await Promise.all([navigating, this.prepared]);
      if (errorText) throw new Error(`${url} can't be loaded: ${errorText}`);
      await this.placed;
    });
    // "Back" would lead to the empty page that the browser started with.
    await this.send("Page.resetNavigationHistory");
  }

  /** Reloads the page; policy, cookie, bridge and close guard stay. */
  async reload(): Promise<void> {
    await this.untilLoaded(() => this.send("Page.reload"));
  }

  /** The value of an expression in the page, awaited when it's a promise. */
  async evaluate(expression: string): Promise<unknown> {
    const { result, exceptionDetails } = await this.send<{
      result: { value?: unknown };
      exceptionDetails?: { text: string; exception?: { description?: string } };
    }>("Runtime.evaluate", { expression, awaitPromise: true, returnByValue: true, userGesture: true });
    if (exceptionDetails) throw new Error(exceptionDetails.exception?.description ?? exceptionDetails.text);
    return result.value;
  }

  /** What the page looks like, as PNG. */
  async capture(): Promise<Buffer> {
    return Buffer.from((await this.send<{ data: string }>("Page.captureScreenshot")).data, "base64");
  }

  async getBounds(): Promise<Bounds> {
    const { left, top, width, height } = (await this.getPlacement()).bounds;
    return { left, top, width, height };
  }

  /** Also brings a minimized, maximized or full-screen window back to its normal state. */
  async setBounds(bounds: Partial<Bounds>): Promise<void> {
    await this.setState("normal");
    await this.place(bounds);
  }

  async getState(): Promise<WindowState> {
    return (await this.getPlacement()).bounds.windowState;
  }

  async setState(state: WindowState): Promise<void> {
    const current = await this.getState();
    if (current === state) return;
    // The browser only changes between the normal state and another one.
    if (current !== "normal" && state !== "normal") await this.place({ windowState: "normal" });
    await this.place({ windowState: state });
  }

  async setIcon(png: Buffer): Promise<void> {
    this.icon = `data:image/png;base64,${png.toString("base64")}`;
    await this.decorate();
  }

  /** In front of other windows, restored when minimized. */
  async focus(): Promise<void> {
    if ((await this.getState()) === "minimized") await this.setState("normal");
    await this.send("Page.bringToFront");
  }

  async openDevTools(): Promise<void> {
    await this.host.cdp.send("Target.openDevTools", { targetId: this.host.target });
  }

  /** See `ShellApp.paste`. */
  paste(): Promise<void> {
    return pasteAsKeyboard(this.host.cdp, this.host.session);
  }

  /** Closes as the user would, and tells whether the window closed. */
  close(): Promise<boolean> {
    this.closing ??= this.askGuard().finally(() => {
      this.closing = undefined;
    });
    return this.closing;
  }

  /** Closes without asking. */
  async destroy(): Promise<void> {
    if (this.hasClosed) return;
    this.mayClose = true;
    const closed = new Promise<void>((resolve) => this.onClosed.addOnce(resolve));
    await this.host.cdp.send("Target.closeTarget", { targetId: this.host.target }).catch((error: unknown) => {
      // It may have closed by itself in the meantime.
      if (!this.hasClosed) throw error;
    });
    await closed;
  }

  /** Whether the page may open this address as a window of its own. For `ShellApp`. */
  allowsChild(url: string): boolean {
    const parsed = URL.parse(url);
    return parsed !== null && (this.options.childWindows ?? []).includes(parsed.origin + parsed.pathname);
  }

  /** For `ShellApp`: whether the browser's developer tools may show this page. */
  get allowsDeveloperTools(): boolean {
    return this.options.allowsDeveloperTools === true;
  }

  /**
   * Ends the window when the browser's page is gone, in a failure of the browser or as somebody wanted it. For
   * `ShellApp`.
   */
  end(hasFailed = false): void {
    if (this.hasClosed) return;
    this.hasClosed = true;
    if (hasFailed) this.onCrashed.raiseEvent(false);
    this.listeners.dispose();
    this.socket?.terminate();
    this.waiting = [];
    this.link.disconnect("The window is closed");
    this.onClosed.raiseEvent();
  }

  private async askGuard(): Promise<boolean> {
    let isAllowed = true;
    try {
      isAllowed = this.closeGuard === undefined || (await this.closeGuard());
    } catch (error) {
      // A guard that fails must not lock the user in.
      UnexpectedErrors.handle(error);
    }
    if (isAllowed) await this.destroy();
    return isAllowed;
  }

  private prepare(): Promise<unknown> {
    const { server, permissions } = this.host;
    const path = `/-shell/window/${randomUUID()}`;
    this.listeners.defer(server.onSocket(path, (upgrade) => this.connect(upgrade.accept())));
    this.link.on(shellChannels.link, (url) => this.refuseLink(String(url)));
    this.link.handle(shellChannels.permission, async (permission) => {
      const isPermitted = await permissions.isPermitted(String(permission));
      await this.host.cdp.send("Browser.setPermission", {
        permission: { name: permission },
        setting: isPermitted ? "granted" : "denied",
        origin: server.origin,
      });
    });
    const removers = [
      this.listen("Page.javascriptDialogOpening", (dialog) => this.answerDialog(dialog)),
      this.listen("Page.frameRequestedNavigation", (event) => this.setNavigating(event, true)),
      this.listen("Page.frameStartedNavigating", (event) => this.setNavigating(event, true)),
      this.listen("Page.frameStoppedLoading", (event) => this.setNavigating(event, false)),
      this.listen("Page.frameNavigated", ({ frame }) => {
        const { id } = frame as { id: string };
        this.setNavigating({ frameId: id }, false);
        if (id === this.host.target) this.onDocumentGone.raiseEvent();
        // A browser lets a page hold its window open only after a user's input: this makes the guard work from the start.
        this.send("Runtime.evaluate", { expression: "0", userGesture: true }).catch(() => {});
      }),
      this.listen("Page.domContentEventFired", () => void this.decorate().catch(() => {})),
      this.listen("Inspector.targetCrashed", () => this.recover()),
      this.listen("Fetch.requestPaused", (request) => this.checkDocument(request)),
    ];
    for (const remove of removers) this.listeners.defer(remove);

    const { bridge = {}, childWindows = [], allowsDeveloperTools = false, bounds } = this.options;
    // This takes the browser several steps. The page can be loaded meanwhile. `load` tells when it fails.
    this.placed = bounds && this.setBounds(bounds);
    this.placed?.catch(() => {});
    const eventName = randomUUID();
    const scripts = bridgeScripts(
      { origin: server.origin, eventName, bridge, childWindows, allowsDeveloperTools },
      path,
    );
    const { name, value } = server.cookie;
    return Promise.all([
      this.host.restricted,
      this.send("Page.enable"),
      this.send("Inspector.enable"),
      this.send("Fetch.enable", { patterns: [{ urlPattern: "*", resourceType: "Document" }] }),
      this.send("Network.setCookie", { name, value, url: server.origin, httpOnly: true, sameSite: "Strict" }),
      this.send("Page.addScriptToEvaluateOnNewDocument", { source: scripts.page }),
      this.send("Page.addScriptToEvaluateOnNewDocument", { source: scripts.relay, worldName: "shell" }),
    ]);
  }

  /** The bridge of a new document. */
  private connect(socket: WebSocket): void {
    if (this.socket) this.disconnect(this.socket);
    this.socket = socket;
    socket.on("message", (text) => {
      if (socket === this.socket) this.link.receive(String(text));
    });
    socket.on("close", () => this.disconnect(socket));
    for (const text of this.waiting.splice(0)) socket.send(text);
  }

  private disconnect(socket: WebSocket): void {
    if (socket !== this.socket) return;
    this.socket = undefined;
    this.link.disconnect("The page has gone");
  }

  private answerDialog({ type }: CdpRecord): void {
    const isLeaving = type === "beforeunload";
    const isClosing = isLeaving && !this.isNavigating;
    // A dialog of a page without a window can't be answered.
    if (!isLeaving && !this.host.isHeadless) return;
    const accept = isLeaving && (!isClosing || this.mayClose);
    this.send("Page.handleJavaScriptDialog", { accept }).catch(() => {});
    if (isClosing && !accept) this.close().catch(UnexpectedErrors.handle);
  }

  private setNavigating({ frameId }: CdpRecord, isNavigating: boolean): void {
    // The page's main frame has the id of the page itself.
    if (frameId === this.host.target) this.isNavigating = isNavigating;
  }

  /** Documents of other sites load in frames of the page, never in its place. */
  private checkDocument({ requestId, frameId, request }: CdpRecord): void {
    const { url } = request as { url: string };
    const isRefused = frameId === this.host.target && new URL(url).origin !== this.host.server.origin;
    const answer = isRefused
      ? this.send("Fetch.failRequest", { requestId, errorReason: "Aborted" })
      : this.prepared.then(() => this.send("Fetch.continueRequest", { requestId }));
    // A request that was given up meanwhile needs no answer.
    answer.catch(() => {});
    if (isRefused) this.refuseLink(url);
  }

  private refuseLink(url: string): void {
    this.onLinkOpened.raiseEvent(url);
  }

  private recover(): void {
    this.onDocumentGone.raiseEvent();
    if (this.socket) this.disconnect(this.socket);
    const now = Date.now();
    this.crashes = [...this.crashes.filter((time) => now - time < crashLimit.milliseconds), now];
    const isReloading = this.crashes.length < crashLimit.count;
    this.onCrashed.raiseEvent(isReloading);
    if (!isReloading) return;
    this.reload().catch((error: unknown) => {
      if (!this.hasClosed) UnexpectedErrors.handle(error);
    });
  }

  /** Title and icon belong to the document, so each new one gets them again. */
  private async decorate(): Promise<void> {
    const { icon } = this;
    const { title } = this.options;
    if (title === undefined && icon === undefined) return;
    const decorateDocument = `(({ title, icon }) => {
      if (title !== undefined) document.title = title;
      if (icon === undefined) return;
      for (const link of document.querySelectorAll("link[rel~=icon]")) link.remove();
      document.head.append(Object.assign(document.createElement("link"), { rel: "icon", href: icon }));
    })`;
    await this.evaluate(`${decorateDocument}(${JSON.stringify({ title, icon })})`);
  }

  private async untilLoaded(start: () => Promise<unknown>): Promise<void> {
    using listeners = new DisposableStack();
    const loaded = new Promise<void>((resolve, reject) => {
      let isNew = false;
      // The end of an earlier document's loading may still be on its way.
      const removeNavigated = this.listen("Page.frameNavigated", ({ frame }) => {
        const { id, url } = frame as { id: string; url: string };
        if (id === this.host.target) isNew = url.startsWith(this.host.server.origin);
      });
      listeners.defer(removeNavigated);
      listeners.defer(this.listen("Page.loadEventFired", () => isNew && resolve()));
      listeners.defer(this.onClosed.addOnce(() => reject(new Error("The window was closed while it loaded"))));
    });
    await Promise.all([start(), loaded]);
  }

  private getPlacement(): Promise<{ windowId: number; bounds: Bounds & { windowState: WindowState } }> {
    return this.host.cdp.send("Browser.getWindowForTarget", { targetId: this.host.target });
  }

  private async place(bounds: Partial<Bounds & { windowState: WindowState }>): Promise<void> {
    const { windowId } = await this.getPlacement();
    await this.host.cdp.send("Browser.setWindowBounds", { windowId, bounds });
  }

  private send<Result = CdpRecord>(method: string, params?: CdpRecord): Promise<Result> {
    return this.host.cdp.send(method, params, this.host.session);
  }

  private listen(event: string, listener: (params: CdpRecord) => void): () => void {
    return this.host.cdp.on(event, (params, session) => {
      if (session === this.host.session) listener(params);
    });
  }
}
