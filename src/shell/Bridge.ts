import { createMessageLink, type MessageLinkEnd } from "#common/ipc/MessageLink.ts";

/** One member of an object that the page sees. Without a `channel` its first argument names the channel. */
export type BridgeMember =
  /** `(...args) => Promise`: calls the root. */
  | { readonly kind: "invoke"; readonly channel?: string }
  /** `(...args) => void`: tells the root. */
  | { readonly kind: "send"; readonly channel?: string }
  /** `(listener) => remover`: listens to the root. */
  | { readonly kind: "on"; readonly channel?: string }
  /** `(handler) => remover`: handles calls of the root. `initial` is the result until the page sets a handler. */
  | { readonly kind: "handle"; readonly channel?: string; readonly initial?: unknown }
  /** Plain JSON. */
  | { readonly kind: "value"; readonly value: unknown };

/** Named, frozen objects on the page's `window`. */
export type Bridge = Readonly<Record<string, Readonly<Record<string, BridgeMember>>>>;

/** Channels on which the page's scripts talk to the shell itself. */
export const shellChannels = { link: "-shell/link", permission: "-shell/permission" } as const;

interface PageSettings {
  readonly origin: string;
  /** Known to the two scripts only. */
  readonly eventName: string;
  readonly bridge: Bridge;
  readonly childWindows: readonly string[];
  readonly allowsDeveloperTools: boolean;
  readonly channels: typeof shellChannels;
}

/**
 * The scripts that run in each document before its own: first `page` in the page's world, then `relay` in a world of
 * its own, which owns the web socket and hands a message port over. They are sent as source text, so neither uses
 * anything from outside its body.
 */
export function bridgeScripts(
  settings: Omit<PageSettings, "channels">,
  socketPath: string,
): { page: string; relay: string } {
  const socketUrl = `${settings.origin.replace("http", "ws")}${socketPath}`;
  const page = JSON.stringify({ ...settings, channels: shellChannels });
  return {
    page: `(${definePage})(${page}, ${createMessageLink});`,
    relay: `(${relayMessages})(${JSON.stringify([settings.origin, settings.eventName, socketUrl])});`,
  };
}

/** What the scripts use of a page; the root's code is checked without the browser's types. */
interface PageWindow extends EventTarget {
  readonly top: unknown;
  readonly location: { readonly origin: string };
  readonly document: { readonly baseURI: string; querySelector(selector: string): unknown };
  readonly navigation: EventTarget;
  readonly CSS: { escape(text: string): string };
  readonly navigator: Readonly<Record<string, object | undefined>>;
  readonly Notification?: object;
  open(url?: string | URL, target?: string, features?: string): unknown;
}

interface PagePort {
  onmessage: ((event: { readonly data: string | null }) => void) | null;
  postMessage(text: string | null): void;
}

interface NavigateEvent extends Event {
  readonly destination: { readonly url: string };
  readonly downloadRequest: string | null;
}

interface ClickEvent extends Event {
  readonly button: number;
  readonly ctrlKey: boolean;
  readonly metaKey: boolean;
  readonly shiftKey: boolean;
}

interface DragOverEvent extends Event {
  readonly dataTransfer: { readonly types: readonly string[]; dropEffect: string };
}

interface KeyEvent extends Event {
  readonly key: string;
  readonly code: string;
  readonly ctrlKey: boolean;
  readonly metaKey: boolean;
  readonly altKey: boolean;
  readonly shiftKey: boolean;
}

function relayMessages([origin, eventName, socketUrl]: readonly [string, string, string]): void {
  const page = globalThis as unknown as PageWindow;
  if (page.top !== page || page.location.origin !== origin) return;
  const { port1, port2 } = new MessageChannel() as unknown as Record<"port1" | "port2", PagePort>;
  const socket = new WebSocket(socketUrl);
  const waiting: string[] = [];
  socket.onopen = () => {
    for (const text of waiting.splice(0)) socket.send(text);
  };
  socket.onmessage = ({ data }) => port1.postMessage(data);
  const end = (): void => port1.postMessage(null);
  socket.onclose = end;
  // A policy that forbids the connection reports no close.
  socket.onerror = end;
  port1.onmessage = ({ data }) => {
    if (data === null) return;
    if (socket.readyState === WebSocket.CONNECTING) waiting.push(data);
    else socket.send(data);
  };
  page.dispatchEvent(new MessageEvent(eventName, { ports: [port2 as never] }));
}

function definePage(settings: PageSettings, createLink: typeof createMessageLink): void {
  const page = globalThis as unknown as PageWindow;
  const { origin, eventName, bridge, childWindows, allowsDeveloperTools, channels } = settings;
  if (page.top !== page || page.location.origin !== origin) return;

  let port: PagePort | undefined;
  let isRootGone = false;
  const link: MessageLinkEnd = createLink((text) => {
    if (isRootGone || !port) throw new Error("The host has ended");
    port.postMessage(text);
  }, console.error);
  const connect = (event: Event): void => {
    event.stopImmediatePropagation();
    [port] = (event as Event & { readonly ports: readonly PagePort[] }).ports;
    port.onmessage = ({ data }) => {
      isRootGone = data === null;
      if (data === null) link.disconnect("The host has ended");
      else link.receive(data);
    };
  };
  page.addEventListener(eventName, connect, { once: true });

  const defineMember = (member: BridgeMember): unknown => {
    if (member.kind === "value") return member.value;
    const operation = link[member.kind] as (channel: string, ...args: unknown[]) => unknown;
    const { channel } = member;
    if (channel === undefined) return operation;
    if (member.kind === "handle" && "initial" in member) link.handle(channel, () => member.initial);
    return (...args: unknown[]) => operation(channel, ...args);
  };
  for (const [name, members] of Object.entries(bridge)) {
    const entries = Object.entries(members).map(([key, member]) => [key, defineMember(member)]);
    Object.defineProperty(page, name, { value: Object.freeze(Object.fromEntries(entries)), enumerable: true });
  }

  // The root turns this into its close guard. Without a root nothing may hold the window open.
  page.addEventListener("beforeunload", (event) => {
    if (!isRootGone) event.preventDefault();
  });

  // What goes with Ctrl or Command to the browser: editing, moving in texts, zoom and closing the window.
  const editingKeys = "c v x z w q + = - 0 arrowleft arrowright arrowup arrowdown home end insert backspace enter";
  const commandKeys = new Set(`${editingKeys} y delete`.split(" "));
  const shiftedCommandKeys = new Set(editingKeys.replace("c ", "").split(" "));
  const getTarget = (event: Event) =>
    event.composedPath()[0] as { matches?(selector: string): boolean; isContentEditable?: boolean } | undefined;
  const isFileField = (event: Event): boolean => getTarget(event)?.matches?.("input[type=file]") === true;
  const isText = (event: Event): boolean => {
    const target = getTarget(event);
    const noText = ["button", "checkbox", "color", "file", "image", "radio", "range", "reset", "submit"];
    const selector = `textarea, input:not(${noText.map((type) => `[type=${type}]`)})`;
    return target?.isContentEditable === true || target?.matches?.(selector) === true;
  };
  const isForBrowser = (event: KeyEvent): boolean => {
    const { code, altKey, shiftKey } = event;
    const isCommand = event.ctrlKey || event.metaKey;
    // Keyboards with other letters use the places of the Latin ones.
    const isLatin = /^[!-~]+$/.test(event.key);
    const key = (isLatin ? event.key : code.replace(/^(Key|Digit)/, "")).toLowerCase();
    const isDeveloperKey = key === "f12" || (isCommand && shiftKey && /^[ijc]$/.test(key));
    if (isDeveloperKey && !altKey) return allowsDeveloperTools;
    // With both keys people type characters.
    if (altKey) return isCommand || !/^([a-z]|home|enter|f([1-35-9]|1\d))$/.test(key);
    if (isCommand) return (shiftKey ? shiftedCommandKeys : commandKeys).has(key) || (key === "a" && isText(event));
    if (shiftKey && (key === "escape" || key === "f10")) return key === "f10";
    return key === "f11" || !/^(f\d+|browser.*|launch.*|find|help|new|open|print|save)$/.test(key);
  };
  /** Refuses what the browser would do, after the page has had the event: it may have a use for it. */
  const refuseAtEnd = (event: Event): void => {
    for (const name of ["stopPropagation", "stopImmediatePropagation"] as const) {
      const stop = event[name].bind(event);
      event[name] = () => {
        event.preventDefault();
        stop();
      };
    }
    const refuse = (last: Event): void => {
      // An earlier event may never have come so far.
      if (last === event) event.preventDefault();
    };
    event.currentTarget?.addEventListener(event.type, refuse, { once: true });
  };
  // The browser's menus, windows, history, search and tools are no part of the app.
  const keepFromBrowser = (view: EventTarget): void => {
    const onKey = (event: Event): void => {
      if (!isForBrowser(event as KeyEvent)) refuseAtEnd(event);
    };
    view.addEventListener("keydown", onKey, { capture: true });
    // Even the menu of a text field searches the web and opens the developer tools.
    view.addEventListener("contextmenu", refuseAtEnd, { capture: true });
    // It would open files and addresses that the page has no use for.
    view.addEventListener("dragover", (event) => {
      const { dataTransfer } = event as DragOverEvent;
      const hasFiles = dataTransfer.types.includes("Files");
      if (event.defaultPrevented || (hasFiles ? isFileField(event) : isText(event))) return;
      event.preventDefault();
      dataTransfer.dropEffect = "none";
    });
  };
  const guarded = Symbol("guarded");
  /** Keeps what people do in a window within the app: in the page's own, and in those that it opens. */
  const guard = (view: PageWindow): void => {
    if (guarded in view) return;
    Object.defineProperty(view, guarded, { value: true });
    keepFromBrowser(view);
    // Other sites never load in the window: the root decides what becomes of their addresses.
    view.navigation.addEventListener("navigate", (event) => {
      const { destination, downloadRequest } = event as NavigateEvent;
      const url = new URL(destination.url);
      if (!/^https?:$/.test(url.protocol) || url.origin === origin || downloadRequest !== null) return;
      event.preventDefault();
      link.send(channels.link, url.href);
    });
    const isFrame = (target: string): boolean =>
      /^_(self|parent|top)$/i.test(target) ||
      (target !== "" && view.document.querySelector(`iframe[name="${page.CSS.escape(target)}"]`) !== null);
    const openNatively = view.open.bind(view);
    view.open = (address = "", target = "", features = "") => {
      const url = new URL(address, view.document.baseURI);
      if (isFrame(target)) return openNatively(url, target, features);
      if (!childWindows.includes(url.origin + url.pathname)) {
        link.send(channels.link, url.href);
        return null;
      }
      const child = openNatively(url, target, features) as PageWindow | null;
      if (child) guard(child);
      // The browser may have made another window for the document.
      child?.addEventListener("load", () => guard(child));
      return child;
    };
    const openAnchor = (event: Event): void => {
      const { button, ctrlKey, metaKey, shiftKey } = event as ClickEvent;
      const isAnchor = (node?: object): node is EventTarget & { href: string; target: string } =>
        node !== undefined && "href" in node && typeof node.href === "string" && node.href !== "" && "target" in node;
      const anchor = event.composedPath().find(isAnchor);
      if (!anchor || event.defaultPrevented || button > 1) return;
      const asksForWindow = button === 1 || ctrlKey || metaKey || shiftKey;
      if (!asksForWindow && (anchor.target === "" || isFrame(anchor.target))) return;
      event.preventDefault();
      view.open(anchor.href, "_blank");
    };
    view.addEventListener("click", openAnchor);
    view.addEventListener("auxclick", openAnchor);
  };
  guard(page);

  // The browser itself refuses everything until the root has granted it.
  const askFirst = (owner: object | undefined, method: string, permissions: (options: unknown) => string[]): void => {
    const native: unknown = owner && Reflect.get(owner, method);
    if (!owner || typeof native !== "function") return;
    Reflect.set(owner, method, async (...args: unknown[]) => {
      for (const permission of permissions(args[0])) await link.invoke(channels.permission, permission);
      return Reflect.apply(native, owner, args);
    });
  };
  const { geolocation, mediaDevices, clipboard } = page.navigator;
  askFirst(geolocation, "getCurrentPosition", () => ["geolocation"]);
  askFirst(clipboard, "read", () => ["clipboard-read"]);
  askFirst(clipboard, "readText", () => ["clipboard-read"]);
  askFirst(page.Notification, "requestPermission", () => ["notifications"]);
  askFirst(mediaDevices, "getUserMedia", (options) =>
    ["audio", "video"]
      .filter((kind) => typeof options === "object" && options !== null && Reflect.get(options, kind))
      .map((kind) => (kind === "audio" ? "microphone" : "camera")),
  );
}
