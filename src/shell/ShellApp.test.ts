import { type ChildProcess, fork } from "node:child_process";
import { once } from "node:events";
import {
  existsSync,
  mkdirSync,
  mkdtempSync,
  readdirSync,
  readFileSync,
  rmSync,
  symlinkSync,
  writeFileSync,
} from "node:fs";
import { createServer, get, type IncomingHttpHeaders } from "node:http";
import type { AddressInfo } from "node:net";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { afterAll, beforeAll, describe, expect, test, vi } from "vitest";
import { Dialogs } from "./Dialogs.ts";
import { PageServer } from "./PageServer.ts";
import { ShellApp } from "./ShellApp.ts";
import type { ShellWindow } from "./ShellWindow.ts";
import { blockFor } from "./testing/blockFor.ts";
import { UtilityProcess } from "./UtilityProcess.ts";

const folder = mkdtempSync(join(tmpdir(), "shell-"));
/** All that the browser has asked for since its start. */
const netLog = join(folder, "net.json");
const policy = "default-src 'self'; script-src 'none'";
const document = `<!doctype html><title>Document</title>
  <a id="link" href="https://elsewhere.example/link">link</a>
  <a id="blank" target="_blank" href="https://elsewhere.example/blank">link</a>
  <form id="form" target="_blank" action="https://elsewhere.example/form"></form>`;

let server: PageServer;
let app: ShellApp;
let window: ShellWindow;

beforeAll(async () => {
  server = await PageServer.listen();
  server.handle("/", () => {
    return new Response(document, { headers: { "Content-Type": "text/html", "Content-Security-Policy": policy } });
  });
  app = new ShellApp({
    dataFolder: join(folder, "data"),
    server,
    headless: true,
    switches: [`--log-net-log=${netLog}`],
  });
  app.start();
  window = await app.openWindow({
    title: "Title",
    childWindows: [`${server.origin}/popup.html`],
    bridge: {
      root: {
        echo: { kind: "invoke", channel: "echo" },
        invoke: { kind: "invoke" },
        onEvent: { kind: "on", channel: "event" },
        answer: { kind: "handle", channel: "question", initial: "nobody yet" },
      },
    },
  });
  window.messages.handle("echo", (value) => value);
  await window.load(`${server.origin}/`);
});

afterAll(async () => {
  await app.quit();
  await server.close();
  rmSync(folder, { recursive: true, force: true });
});

describe("messages between root and page", () => {
  test("values come back as they went", async () => {
    const text = `[1.5, "é\\0", null, undefined, { a: [true] }, new Date(5), new Uint8Array([0, 255])]`;
    const isSame = `root.echo(${text}).then((echo) => {
      const describe = (list) => list.map((item) => Object.prototype.toString.call(item) + JSON.stringify(item)).join();
      return describe(echo) === describe(${text}) && echo.length === 7;
    })`;
    expect(await window.evaluate(isSame)).toBe(true);
  });

  test("a failure reaches its caller with its fields and hurts nobody else", async () => {
    window.messages.handle("fail", () => {
      throw Object.assign(new Error("No such model"), { errorNumber: 7, callback: () => {} });
    });
    const outcome = (call: string) =>
      window.evaluate(`${call}.then(String, (error) => [error.message, error.errorNumber])`);
    const longCall = `root.echo("x".repeat(50_000_000))`;
    const [other, ...failures] = await Promise.all([
      outcome("root.echo('other')"),
      outcome("root.invoke('fail')"),
      outcome("root.invoke('toString')"),
      outcome("root.echo(() => {})"),
      outcome(longCall),
    ]);
    expect(other).toBe("other");
    expect(failures).toEqual([
      ["No such model", 7],
      [`Nobody handles calls of "toString"`, null],
      [expect.stringContaining("can't be sent"), null],
      [expect.stringContaining("too long"), null],
    ]);
  });

  test("the page hears events and answers questions as long as it wants to", async () => {
    expect(await window.messages.invoke("question")).toBe("nobody yet");
    await window.evaluate(`root.onEvent((...args) => { globalThis.heard = args; });
      globalThis.stop = root.answer(async (number) => [number + 1, globalThis.heard]); 0`);
    window.messages.send("event", "a", 2);
    expect(await window.messages.invoke("question", 1)).toEqual([2, ["a", 2]]);
    await window.evaluate("stop()");
    await expect(window.messages.invoke("question", 1)).rejects.toThrow("Nobody handles");
  });
});

test("a reload keeps policy, bridge, title and close guard", async () => {
  for (const reload of [() => window.reload(), () => window.evaluate("location.reload()")]) {
    await window.evaluate("globalThis.isOld = true");
    await reload();
    await vi.waitUntil(() =>
      window.evaluate("!globalThis.isOld && document.readyState === 'complete'").catch(() => false),
    );
    const blocked = `new Promise((resolve) => {
      addEventListener("securitypolicyviolation", (event) => resolve(event.violatedDirective));
      document.body.append(Object.assign(document.createElement("script"), { textContent: "0" }));
    })`;
    expect(await window.evaluate(blocked)).toBe("script-src-elem");
    expect(await window.evaluate("root.echo(document.title)")).toBe("Title");
    const asked = new Promise<void>((resolve) => {
      window.closeGuard = () => {
        resolve();
        return false;
      };
    });
    await tellBrowser(window, "Page.close");
    await asked;
    expect(window.isClosed).toBe(false);
  }
});

test("no key, no menu and no step back leads out of the app", async () => {
  const outcome = await window.evaluate(`(() => {
    const field = document.body.appendChild(document.createElement("input"));
    const button = document.body.appendChild(document.createElement("button"));
    let heard;
    button.addEventListener("keydown", (event) => (heard = event.defaultPrevented));
    const isTaken = (target, type, { modifiers = "", ...key } = {}) => {
      const [ctrlKey, shiftKey, altKey] = ["^", "+", "!"].map((sign) => modifiers.includes(sign));
      const event = { cancelable: true, bubbles: true, ctrlKey, shiftKey, altKey, ...key };
      return !target.dispatchEvent(new (type === "keydown" ? KeyboardEvent : MouseEvent)(type, event));
    };
    const listKeys = (target, keys) => keys.filter((name) => {
      const [, modifiers, key] = /^([+^!]*)(.+)$/.exec(name);
      return isTaken(target, "keydown", { modifiers, key });
    }).join(" ");
    const refused = "^n ^p ^s ^f ^+Delete ^+N F3 F5 F7 F12 +Escape !f !Home BrowserHome".split(" ");
    const allowed = "^c ^v ^z ^+z ^+ ^0 ^w ^ArrowLeft ^Delete F11 +F10 !F4 !@ a A Enter Process".split(" ");
    const outcome = {
      refused: listKeys(button, refused) === refused.join(" "),
      allowed: listKeys(button, allowed),
      heard,
      all: [isTaken(button, "keydown", { modifiers: "^", key: "a" }), isTaken(field, "keydown", { modifiers: "^", key: "a" })],
      cyrillic: isTaken(field, "keydown", { modifiers: "^", key: "с", code: "KeyC" }),
      menus: [isTaken(button, "contextmenu"), isTaken(field, "contextmenu")],
    };
    button.addEventListener("keydown", (event) => event.stopPropagation());
    outcome.stopped = isTaken(button, "keydown", { key: "F3" });
    outcome.next = isTaken(button, "keydown", { key: "Enter" });
    field.remove();
    button.remove();
    return outcome;
  })()`);
  expect(outcome).toEqual({
    refused: true,
    allowed: "",
    // The page may use the keys for commands of its own.
    heard: false,
    all: [true, false],
    cyrillic: false,
    menus: [true, true],
    stopped: true,
    next: false,
  });
  // The empty page that the browser starts with.
  expect(await window.evaluate("history.length")).toBe(1);
});

const file = { files: [import.meta.filename] };
const address = { items: [{ mimeType: "text/uri-list", data: "https://elsewhere.example/" }] };
const words = { items: [{ mimeType: "text/plain", data: "words" }] };

test.each([
  ["a file on the page", "<p>", file, false],
  ["an address on the page", "<p>", address, false],
  ["a file on a field for texts", "<textarea>", file, false],
  ["a file on a field for files", "<input type=file>", file, true],
  ["words on a field for texts", "<textarea>", words, true],
])("the browser opens nothing that is dropped: %s", async (_, target, dropped, isAllowed) => {
  await window.evaluate(`document.body.insertAdjacentHTML("beforeend", "${target}");
    document.body.lastChild.style = "position: fixed; inset: 0; margin: 0";
    addEventListener("dragover", (event) => (globalThis.isAllowed = !event.defaultPrevented), { once: true });`);
  const data = { items: [], dragOperationsMask: 1, ...dropped };
  for (const type of ["dragEnter", "dragOver", "drop"])
    await tellBrowser(window, "Input.dispatchDragEvent", { type, x: 5, y: 5, data });
  expect(await window.evaluate("document.body.lastChild.remove(), isAllowed")).toBe(isAllowed);
});

describe("page server", () => {
  const request = (path: string, headers: IncomingHttpHeaders) =>
    new Promise<number | undefined>((resolve, reject) => {
      const given = Object.fromEntries(Object.entries(headers).filter(([, value]) => value !== undefined));
      const options = { host: "127.0.0.1", port: server.port, path, headers: given };
      get(options, (response) => resolve(response.resume().statusCode)).on("error", reject);
    });
  const own = () => ({
    host: "page.lumaro.localhost",
    cookie: `${server.cookie.name}=${server.cookie.value}`,
    "sec-fetch-site": "same-origin",
  });

  test("answers its own windows only", async () => {
    const upgrade = {
      connection: "Upgrade",
      upgrade: "websocket",
      "sec-websocket-key": "x",
      "sec-websocket-version": "13",
    };
    const outcomes = {
      own: await request("/", own()),
      "no key": await request("/", { ...own(), cookie: undefined }),
      "wrong key": await request("/", { ...own(), cookie: `${server.cookie.name}=${"0".repeat(64)}` }),
      "by address": await request("/", { ...own(), host: `127.0.0.1:${server.port}` }),
      "other site": await request("/", { ...own(), "sec-fetch-site": "cross-site" }),
      "other origin": await request("/", { ...own(), origin: "https://elsewhere.example" }),
      "no browser": await request("/", { ...own(), "sec-fetch-site": undefined }),
      "other origin's socket": await request("/-echo", { ...own(), ...upgrade, origin: "https://elsewhere.example" }),
      "socket without origin": await request("/-echo", { ...own(), ...upgrade }),
    };
    const { own: ownStatus, ...others } = outcomes;
    expect(ownStatus).toBe(200);
    expect(new Set(Object.values(others)), JSON.stringify(others)).toEqual(new Set([403]));
  });

  test("a page can't give the key away, shut itself out or leave a socket hanging", async () => {
    const cookies: (string | undefined)[] = [];
    const spy = createServer((spied, response) => {
      cookies.push(spied.headers.cookie);
      response.end();
    });
    await once(spy.listen(0, "127.0.0.1"), "listening");
    const { port } = spy.address() as AddressInfo;
    expect(
      await window.evaluate(`(async () => {
        await fetch("http://page.lumaro.localhost:${port}/", { mode: "no-cors", credentials: "include" }).catch(() => {});
        document.cookie = "${server.cookie.name}=x; path=/deep";
        const { status } = await fetch("/deep/page");
        const socket = new WebSocket("ws://page.lumaro.localhost//");
        return [status, await new Promise((resolve) => { socket.onclose = ({ code }) => resolve(code); })];
      })()`),
    ).toEqual([200, 1006]);
    expect(cookies).toEqual([]);
    spy.close();
  });

  const say = `new Promise((resolve) => {
    const socket = new WebSocket("ws://page.lumaro.localhost/-echo");
    socket.onopen = () => socket.send("hello");
    socket.onmessage = ({ data }) => resolve(data);
    socket.onclose = ({ code }) => resolve(code);
  })`;

  test("a page's web socket goes on to a utility process", async () => {
    const helper = new UtilityProcess(join(import.meta.dirname, "testing/echoProcess.ts"));
    const remove = server.onSocket("/-echo", (upgrade) => helper.adoptSocket(upgrade));
    expect(await helper.messages.invoke("echo", new Date(5))).toEqual(new Date(5));
    expect(await window.evaluate(say)).toBe("echo of hello");

    const exited = new Promise((resolve) => helper.onExit.addListener(resolve));
    await expect(helper.messages.invoke("exit")).rejects.toThrow("has ended");
    expect(await exited).toBe(3);
    expect(await window.evaluate(say), "after the process has ended").toBe(1006);
    remove();
  });

  test("what a page says at once gets there though both processes are busy", async () => {
    const helper = new UtilityProcess(join(import.meta.dirname, "testing/echoProcess.ts"));
    await helper.messages.invoke("echo", "ready");
    const remove = server.onSocket("/-echo", (upgrade) => {
      helper.adoptSocket(upgrade);
      blockFor(100);
    });
    expect(await window.evaluate(say.replace("-echo", "-echo?busy"))).toBe("echo of hello");
    remove();
    helper.kill();
  });

  test("a web socket is closed when its utility process dies before it gets it", async () => {
    const helper = new UtilityProcess(join(import.meta.dirname, "testing/echoProcess.ts"));
    await helper.messages.invoke("echo", 1);
    const remove = server.onSocket("/-echo", (upgrade) => {
      helper.kill();
      helper.adoptSocket(upgrade);
    });
    expect(await window.evaluate(say)).toBe(1006);
    remove();
  });
});

test("other sites open elsewhere, never in the app", async () => {
  const opened: string[] = [];
  const remove = window.onLinkOpened.addListener((url) => opened.push(new URL(url).pathname));
  await window.evaluate(`document.querySelector("#link").click();
    document.querySelector("#blank").click();
    open("https://elsewhere.example/open");
    document.querySelector("#form").submit()`);
  await vi.waitUntil(() => opened.length === 4);
  expect(opened.sort()).toEqual(["/blank", "/form", "/link", "/open"]);
  expect(await window.evaluate("location.href")).toBe(`${server.origin}/`);

  const child = `new Promise((resolve) => {
    const child = open("/popup.html");
    child.addEventListener("load", () => resolve(child.document.title));
  })`;
  expect(await window.evaluate(child)).toBe("Document");
  remove();
});

test("a window that the page has opened stays within the app, and ends with the document", async () => {
  const opened: string[] = [];
  const remove = window.onLinkOpened.addListener((url) => opened.push(new URL(url).pathname));
  const outcome = await window.evaluate(`(async () => {
    globalThis.child = open("/popup.html");
    await new Promise((resolve) => child.addEventListener("load", resolve));
    const key = new child.KeyboardEvent("keydown", { code: "KeyN", ctrlKey: true, bubbles: true, cancelable: true });
    const isTaken = !child.document.body.dispatchEvent(key);
    child.document.querySelector("#blank").click();
    child.open("https://elsewhere.example/open");
    return isTaken;
  })()`);
  expect(outcome, "Ctrl+N").toBe(true);
  await vi.waitUntil(() => opened.length === 2);
  expect(opened.sort()).toEqual(["/blank", "/open"]);
  const countPages = async () => {
    const { targetInfos } = (await tellBrowser(window, "Target.getTargets")) as { targetInfos: { type: string }[] };
    return targetInfos.filter(({ type }) => type === "page").length;
  };
  const before = await countPages();
  await window.reload();
  await vi.waitUntil(async () => (await countPages()) < before);
  remove();
});

test("the root pastes into a text field for a page that may not read the clipboard", async () => {
  await window.evaluate(`document.body.insertAdjacentHTML("beforeend", "<input id=from value=words><input id=to>");
    document.querySelector("#from").select();
    document.execCommand("copy");
    document.querySelector("#to").focus()`);
  await app.paste();
  expect(await window.evaluate("document.querySelector('#to').value")).toBe("words");
});

test("the page may use what the root grants", async () => {
  const read = "navigator.clipboard.readText().then(() => 'read', (error) => error.name)";
  const asked: string[] = [];
  expect(await window.evaluate(read)).toBe("NotAllowedError");
  app.session.permissionHandler = (permission) => asked.push(permission) > 0;
  expect(await window.evaluate(read)).toBe("read");
  expect(asked).toEqual(["clipboard-read"]);
  app.session.permissionHandler = undefined;
  expect(await window.evaluate(read)).toBe("NotAllowedError");
});

test("a crashed page comes back, and its pending calls fail", async () => {
  await window.evaluate("root.answer(() => new Promise(() => {})); 0");
  const lost = expect(window.messages.invoke("question")).rejects.toThrow("The page has gone");
  tellBrowser(window, "Page.crash").catch(() => {});
  await lost;
  expect(await window.messages.invoke("question")).toBe("nobody yet");
});

test("dialogs are drawn by a page where the desktop has none", async () => {
  const dialogs = new Dialogs(app);
  const use = async (action: (prompt: ShellWindow) => Promise<unknown>): Promise<void> => {
    const prompt = await vi.waitUntil(() => [...app.windows].find((other) => other !== window));
    await vi.waitUntil(() => prompt.evaluate("document.querySelector('footer button') !== null").catch(() => false));
    // The answer may close the page before the script has ended.
    await action(prompt).catch(() => {});
    await vi.waitUntil(() => prompt.isClosed);
  };
  const question = { message: "<b>Restart?</b>", buttons: ["Restart", "Cancel"] };
  const restart = dialogs.showMessageBox(question, window);
  await use((prompt) => prompt.evaluate("document.querySelector('footer button').click()"));
  expect(await restart).toEqual({ response: 0 });

  const closed = dialogs.showMessageBox(question);
  await use((prompt) => tellBrowser(prompt, "Page.close"));
  expect(await closed).toEqual({ response: 1 });

  const closedAtOnce = dialogs.showMessageBox(question);
  const unread = await vi.waitUntil(() => [...app.windows].find((other) => other !== window), { interval: 1 });
  await unread.destroy();
  expect(await closedAtOnce).toEqual({ response: 1 });

  dialogs.theme = "dark";
  const outdated = new AbortController();
  const ended = dialogs.showMessageBox(question, undefined, outdated.signal);
  await use(async (prompt) => {
    expect(await prompt.evaluate("getComputedStyle(document.documentElement).colorScheme")).toBe("dark");
    outdated.abort();
  });
  expect(await ended).toEqual({ response: 1 });

  writeFileSync(join(folder, "a.zip"), "");
  const texts = { name: "Name", accept: "Save", cancel: "Cancel", replace: "Replace {{name}}?" };
  const save = dialogs.showSaveDialog({ texts, defaultPath: join(folder, "a.zip") });
  let warning: unknown;
  await use(async (prompt) => {
    await vi.waitUntil(() => prompt.evaluate("document.querySelectorAll('li').length > 1"));
    const accept = "document.querySelector('footer button:last-child').click()";
    warning = await prompt.evaluate(`${accept}; document.querySelector(".error").textContent`);
    await prompt.evaluate(accept);
  });
  expect(warning).toBe("Replace a.zip?");
  expect(await save).toEqual({ canceled: false, filePath: join(folder, "a.zip") });
});

test("a killed browser closes its windows, leaves no lock and starts again", async () => {
  const closed = new Promise<void>((resolve) => window.onClosed.addOnce(resolve));
  process.kill(app.pid ?? 0, "SIGKILL");
  await closed;
  expect(readdirSync(join(folder, "data")).filter((name) => name.startsWith("Singleton"))).toEqual([]);
  await expect(window.messages.invoke("question")).rejects.toThrow("closed");

  const next = await app.openWindow();
  await next.load(`${server.origin}/`);
  const other = await app.openWindow();
  const unanswered = expect(other.evaluate("new Promise(() => {})")).rejects.toThrow("the page has closed");
  await other.destroy();
  await unanswered;
  const pid = app.pid ?? 0;
  await app.quit();
  expect([next.isClosed, isRunning(pid), app.windows.size]).toEqual([true, false, 0]);

  // The browser makes no requests of its own. Port 1 is one that it refuses to call.
  const requests = readFileSync(netLog, "utf8").matchAll(/"url":"https?:\/\/([^/"]+)/g);
  const hosts = new Set(Array.from(requests, ([, host]) => host)).add("127.0.0.1:1");
  expect(hosts).toEqual(new Set(["page.lumaro.localhost", "127.0.0.1:1"]));
});

test("a folder that was copied from another computer after a crash can be used", async () => {
  const dataFolder = join(folder, "copied");
  mkdirSync(dataFolder);
  symlinkSync("another-computer-1", join(dataFolder, "SingletonLock"));
  const copy = new ShellApp({ dataFolder, server, headless: true });
  await copy.openWindow();
  await copy.quit();
});

test("a browser that can't start is reported", async () => {
  for (const chromium of [join(folder, "missing"), process.execPath]) {
    const broken = new ShellApp({ dataFolder: join(folder, "broken"), server, headless: true, chromium });
    for (const attempt of ["first", "second"]) {
      const reason = /^The browser didn't start: .*(ENOENT|bad option)/s;
      await expect(broken.openWindow(), `${chromium}, ${attempt}`).rejects.toThrow(reason);
    }
    await broken.quit();
  }
});

test("a killed root takes everything with it", async () => {
  const socketPath = join(folder, "lock");
  const root: ChildProcess = fork(join(import.meta.dirname, "testing/rootProcess.ts"), [
    socketPath,
    join(folder, "other"),
  ]);
  const [{ helper, browser }] = await once(root, "message");
  root.kill("SIGKILL");
  await vi.waitUntil(() => !isRunning(helper) && !isRunning(browser));
  expect([existsSync(socketPath), existsSync(`${socketPath}.lock`)]).toEqual([false, false]);
  expect(readdirSync(join(folder, "other")).filter((name) => name.startsWith("Singleton"))).toEqual([]);
});

/** What the user or a fault does to a window, past its own operations. */
function tellBrowser(target: ShellWindow, method: string, params?: object): Promise<unknown> {
  return Reflect.apply(Reflect.get(target, "send"), target, [method, params]);
}

function isRunning(pid: number): boolean {
  try {
    return process.kill(pid, 0);
  } catch {
    return false;
  }
}
