/*
 * Starts real hosts and checks them from outside: through their page, output, exit codes, files
 * and process ids. One host and its folder are made before the tests and shared by the group "the
 * running host", whose order matters: the preference file and the connections are left by earlier
 * steps, and the test that closes the window comes last because it ends the host. Tests that kill
 * processes or move windows make a folder and host of their own, so that they can't disturb the
 * others. A local proxy that refuses every tunnel takes the place of the network.
 */
import { existsSync, mkdirSync, readdirSync, readFileSync, statSync, writeFileSync } from "node:fs";
import { createServer } from "node:http";
import type { AddressInfo } from "node:net";
import { join } from "node:path";
import { afterAll, beforeAll, describe, expect, test, vi } from "vitest";
import { HostFolder } from "#testing/HostFolder.ts";
import { HostUnderTest } from "#testing/HostUnderTest.ts";

/**
 * Shared by the common host and the refused starts; removed after all tests.
 */
const folder = new HostFolder();
const preferences = join(folder.path, "v99", "preferences");
const programs = join(folder.path, "programs");
const openedLinks = join(folder.path, "openedLinks");
/** Hosts that the proxy was asked to connect to; it refuses them all. */
const connections = new Set<string | undefined>();
const proxy = createServer().on("connect", ({ url }, socket) => {
  connections.add(url);
  socket.end("HTTP/1.1 502 Bad Gateway\r\n\r\n");
});
/** Each start of a host takes a second or more on a busy machine. */
const timeout = 60_000;
let host: HostUnderTest;

// The order counts: the build comes before the start, and the broken preferences and the fake
// program must be in place when the host looks for them. Port 0 lets the system choose a free
// port, which is known only once the proxy listens.
beforeAll(async () => {
  HostUnderTest.build();
  mkdirSync(preferences, { recursive: true });
  // The JSON breaks off within a text, so that parsing it must fail.
  writeFileSync(join(preferences, "userPreferences.json"), '{"General/theme": "da');
  mkdirSync(programs);
  // Writes down each link it is asked to open, one a line, where a real one would start a browser.
  writeFileSync(join(programs, "xdg-open"), `#!/bin/sh\necho "$1" >> "${openedLinks}"\n`, { mode: 0o755 });
  await new Promise<void>((resolve) => proxy.listen(0, "127.0.0.1", resolve));
  const proxyUrl = `http://127.0.0.1:${(proxy.address() as AddressInfo).port}`;
  // The test's own programs come first in PATH, so its xdg-open is found before the system's.
  const env = {
    PATH: `${programs}:${process.env.PATH}`,
    HTTPS_PROXY: proxyUrl,
    https_proxy: undefined,
    NO_PROXY: "",
    no_proxy: undefined,
  };
  host = await HostUnderTest.start({ folder, env });
});

// If the setup failed there may be no host, hence the question mark. The host ends before its
// folder is removed, since it still writes there.
afterAll(() => {
  host?.[Symbol.dispose]();
  proxy.close();
  folder[Symbol.dispose]();
});

describe("the running host", { timeout }, () => {
  test("page, root and backend know each other", async () => {
    expect(await host.callRoot("getHostStatus")).toMatchObject({
      title: "Daxel Lumaro (developer) (test run)",
      profileName: "default",
      environment: "production",
      logLevel: "Info",
    });
    expect(await host.page.evaluate("_rootProcess.initOptions.windowSettings")).toMatchObject({ theme: "os" });
    expect(await host.callRoot("getLocalizationNamespace", "ja", "DaxelLumaro")).toMatchObject({ devMode: "(開発者)" });
    expect(await host.callRoot("getUser")).toBeUndefined();
  });

  test("its files are for their owner alone", () => {
    // The mask drops the bits for the kind of file and leaves the permissions: 0o700 gives group
    // and others nothing.
    expect(statSync(join(folder.path, "v99")).mode & 0o777).toBe(0o700);
  });

  test("a half written preference file is kept beside the defaults, and logged", async () => {
    // The exact list also shows that the broken file no longer has its old name.
    expect(readdirSync(preferences)).toEqual(["userPreferences.json.bak"]);
    expect(getLog()).toContain("Failed to read user preferences");
  });

  test("behind a proxy that lets nothing through it asks the proxy, and is offline", async () => {
    expect(await host.callRoot("checkConnection")).toBe(false);
    // The check before has filled the set. Other addresses may be in it too, so only these two are
    // required.
    expect([...connections]).toEqual(expect.arrayContaining(["www.iana.org:443", "www.w3.org:443"]));
    expect(await host.callRoot("getHostStatus")).toMatchObject({ isOnline: false });
  });

  // The second column is source text that is put between the parentheses of the call. The page
  // evaluates it, so the 50 MB are made there and don't travel with the test's request.
  test.each([
    ["an unknown name", `"doMagic"`, /not found/],
    ["a name that every object has", `"constructor"`, /not available/],
    ["wrong arguments", `"getLocalizationNamespace", 5`, /must be a text/],
    ["no record", `"logMessage"`, /log record/],
    ["50 MB", `"showErrorBox", "x".repeat(50_000_000)`, /too long/],
  ])("a call with %s fails for its caller only", async (_, call, reason) => {
    // A call may fail by an answer with an error or by a rejection; both become the message.
    const outcome = `_rootProcess.invoke(${call}).then(({ error }) => error?.message, (error) => error.message)`;
    // The second call runs at the same time and must still get its answer, which shows that the
    // failure doesn't spread.
    const [message, user] = await Promise.all([host.page.evaluate(outcome), host.callRoot("getCachedDaxels")]);
    expect(message).toMatch(reason);
    expect(user).toEqual([]);
  });

  test("a reload keeps the policy", async () => {
    // The listener is added before the import, or the event could be missed. The import is bound
    // to fail, and its rejection is swallowed because only the violated directive matters.
    const runForeignScript = `new Promise((resolve) => {
      addEventListener("securitypolicyviolation", (event) => resolve(event.violatedDirective));
      import("https://elsewhere.example/script.js").catch(() => {});
    })`;
    expect(await host.page.evaluate(runForeignScript)).toBe("script-src-elem");
    await host.page.reload();
    // The reload has discarded the first listener with its page, so the whole script runs again.
    expect(await host.page.evaluate(runForeignScript)).toBe("script-src-elem");
  });

  test("other programs and sites get 403", async () => {
    const port = await getPagePort();
    expect((await fetch(`http://127.0.0.1:${port}/`)).status).toBe(403);
    // This request names the page's host, but says that another site caused it.
    const headers = { Host: "page.lumaro.localhost", "Sec-Fetch-Site": "cross-site" };
    expect((await fetch(`http://127.0.0.1:${port}/`, { headers })).status).toBe(403);
  });

  test("links open in the system's browser, but no file that the page names", async () => {
    // The second address contains "http:" without being one, so a search for that text anywhere
    // would let it pass. The 0 at the end gives the evaluation a plain result.
    await host.page.evaluate(
      `open("file:///bin/true"); open("file:///bin/true?http:"); open("https://elsewhere.example/"); open("/eula.pdf"); 0`,
    );
    // Every line ends with a line break, so two opened links split into three parts, the last one
    // empty.
    await vi.waitUntil(() => existsSync(openedLinks) && readFileSync(openedLinks, "utf8").split("\n").length > 2);
    // Sorting puts the empty part first, where it is cut off, and "file:" before "https:". The
    // links may thus open in either order, and a forbidden file would take one of the two places.
    const [first, second] = readFileSync(openedLinks, "utf8").split("\n").sort().slice(1);
    expect(first).toMatch(/^file:.*\/public\/eula\.pdf$/);
    expect(second).toBe("https://elsewhere.example/");
  });

  test("a second start brings the window to the front; another profile has a window of its own", async () => {
    // Only a window that isn't normal now can show that the second start brought it back.
    await host.page.minimizeWindow();
    const other = HostUnderTest.start({ folder }, "other");
    const second = new HostUnderTest({ folder });
    // The list is built from left to right, so the output is read after the process has ended and
    // is complete.
    expect([await second.exited, second.output]).toEqual([0, expect.stringContaining("running already")]);
    await vi.waitUntil(async () => (await host.page.getWindowState()) === "normal");

    const { profileName } = (await (await other).callRoot("getHostStatus")) as { profileName: string };
    expect(profileName).toBe("other");
    await (await other).page.closeWindow();
    expect(await (await other).exited).toBe(0);
  });

  // SIGSTOP freezes the backend, so it can't answer a request to end. The second round meets the
  // backend that replaced it; SIGCONT does nothing to a running process, so that is an ordinary
  // restart.
  test.each([
    ["also one that doesn't respond", "SIGSTOP"],
    ["once more", "SIGCONT"],
  ])("a restart of the profile replaces backend and window, %s", async (_, signal) => {
    process.kill((await host.getProcessIds()).backend, signal);
    const before = await host.getProcessIds();
    // The page may be gone before it gets the answer.
    await host.callRoot("restartProfile", { showShellDialog: false }).catch(() => {});
    await host.page.waitForNewWindow();
    const after = await host.getProcessIds();
    // Root and browser live on with the same ids; only the backend is a new process.
    expect(after).toMatchObject({ root: before.root, browser: before.browser });
    expect(after.backend).not.toBe(before.backend);
    expect(isRunning(before.backend)).toBe(false);
  });

  test("the page may object to closing; then everything ends", async () => {
    // Read now, because a host that has ended can't be asked for its ids.
    const ids = await host.getProcessIds();
    // The page's own answer comes with its apps. This one takes its place.
    await vi.waitUntil(() => host.page.evaluate("'getActiveApps' in (globalThis._exposedForE2eTest ?? {})"));
    // This answer refuses the closing, and the promise proves that the page was asked at all. The
    // root must still answer afterwards.
    await host.page.evaluate(`globalThis.asked = new Promise((resolve) => {
      globalThis.stop = _rootProcessCalls.cleanupForClose(() => { resolve(true); return false; });
    }); 0`);
    await host.page.closeWindow();
    expect(await host.page.evaluate("asked")).toBe(true);
    expect(await host.callRoot("getUser")).toBeUndefined();

    // Now the page agrees, so the same closing ends the host.
    await host.page.evaluate("_rootProcessCalls.cleanupForClose(async () => true); 0");
    await host.page.closeWindow();
    expect(await host.exited).toBe(0);
    await expectNothingLeft(ids, folder);
  });
});

test.concurrent("a window comes back where it was, but never beside the screen", { timeout }, async () => {
  using ownFolder = new HostFolder();
  const session = ownFolder.getSessionFolder("default");
  mkdirSync(session, { recursive: true });
  const place = join(session, "window.json");
  // Stores a place, lets a host open and close its window there, and returns the place that is
  // stored afterwards.
  const reopen = async (left: number) => {
    const bounds = { left, top: 20, width: 700, height: 500 };
    writeFileSync(place, JSON.stringify({ bounds }));
    using reopened = await HostUnderTest.start({ folder: ownFolder });
    // The place is stored on closing, so the window must first have its size and lie on the
    // screen.
    await vi.waitUntil(() => reopened.page.evaluate(`outerWidth === 700 && screenX < 1000`));
    await reopened.page.closeWindow();
    expect(await reopened.exited).toBe(0);
    return JSON.parse(readFileSync(place, "utf8")).bounds;
  };
  expect(await reopen(30)).toEqual({ left: 30, top: 20, width: 700, height: 500 });
  // A left edge of 9000 is beyond the screen: the window moves to the corner and keeps its size.
  expect(await reopen(9000)).toEqual({ left: 0, top: 0, width: 700, height: 500 });
});

describe.concurrent("a process is killed", { timeout }, () => {
  test.each(["root", "backend", "browser"] as const)("the %s: everything ends", async (name) => {
    // What is declared with "using" is disposed in reverse order: the host first, then the folder
    // it writes to.
    using ownFolder = new HostFolder();
    using victim = await HostUnderTest.start({ folder: ownFolder });
    // A browser that dies earlier is a start that has failed.
    const loaded =
      "document.readyState === 'complete' || new Promise((done) => addEventListener('load', () => done(true)))";
    await victim.page.evaluate(loaded);
    const ids = await victim.getProcessIds();
    process.kill(ids[name], "SIGKILL");
    // A process killed by a signal has no exit code, hence null for the root. When one of the
    // others dies, the root ends by itself with 1.
    expect(await victim.exited).toBe({ root: null, backend: 1, browser: 1 }[name]);
    await expectNothingLeft(ids, ownFolder);
  });

  test("one that can't start ends: the backend without a folder for models", async () => {
    using ownFolder = new HostFolder();
    const profileFolder = join(ownFolder.path, "v99", "backend", "profiles", "default");
    mkdirSync(profileFolder, { recursive: true });
    // A file lies where the folder should be, so the folder can't be made.
    writeFileSync(join(profileFolder, "Models"), "");
    using stuck = new HostUnderTest({ folder: ownFolder });
    expect(await stuck.exited).toBe(1);
  });

  test("that of the page: it comes back", async () => {
    using ownFolder = new HostFolder();
    using victim = await HostUnderTest.start({ folder: ownFolder });
    const before = await victim.getProcessIds();
    await victim.page.kill();
    // Root, backend and browser are the same as before; only the page's process was replaced.
    expect(await victim.getProcessIds()).toEqual(before);
    await victim.page.closeWindow();
    expect(await victim.exited).toBe(0);
  });

  test("the one that draws, and once more: pages can draw again", async () => {
    using ownFolder = new HostFolder();
    using victim = await HostUnderTest.start({ folder: ownFolder });
    // A lost context is restored only if the default action of its loss is prevented. The global
    // variables keep canvas and context for both rounds.
    await victim.page.evaluate(`globalThis.canvas = document.createElement("canvas");
      canvas.addEventListener("webglcontextlost", (event) => event.preventDefault());
      globalThis.context = canvas.getContext("webgl2"); 0`);
    for (let round = 0; round < 2; round++) {
      // The listener serves once, so each round needs a new promise, made before the kill so that
      // the event can't be missed.
      await victim.page.evaluate(`globalThis.restored = new Promise((resolve) =>
        canvas.addEventListener("webglcontextrestored", () => resolve(true), { once: true })); 0`);
      // Asked anew in each round, since the process killed in the first one has been replaced.
      const [graphics] = await victim.page.getProcessIds("GPU");
      process.kill(graphics, "SIGKILL");
      expect(await victim.page.evaluate("restored")).toBe(true);
    }
    await victim.page.closeWindow();
    expect(await victim.exited).toBe(0);
  });
});

// Each row has a name, the arguments, a part of the expected message and, if needed, changes to
// the environment.
test.concurrent.each<[string, string[], string, NodeJS.ProcessEnv?]>([
  ["an unknown option", ["--magic"], "unknown option '--magic'"],
  ["an unknown command", ["magic"], "neither a command nor"],
  ["a profile that is a path", ["--profile", "../x"], "letters, digits"],
  ["a project id that is none", ["--daxelId", "x"], '"x" is no project id'],
  ["a verbosity that is none", ["-v", "9"], "It must be 0"],
  ["no browser", ["--profile", "none"], "The browser didn't start", { CHROMIUM: "/missing" }],
  [
    "no display",
    [],
    "needs a desktop",
    { LUMARO_IN_E2E_TESTS: undefined, DISPLAY: undefined, WAYLAND_DISPLAY: undefined },
  ],
])("%s is refused with a message", { timeout }, async (_, args, message, env = {}) => {
  const refused = new HostUnderTest({ folder, args, env });
  expect(await refused.exited).toBe(1);
  expect(refused.output).toContain(message);
});

function getLog(): string {
  const logs = join(folder.path, "state", "DaxelLumaro", "Logs");
  const name = readdirSync(logs).find((file) => file.startsWith("default-")) ?? "";
  return readFileSync(join(logs, name), "utf8");
}

/** The port of the host's page server, which only its own browser may use. */
async function getPagePort(): Promise<string | undefined> {
  return /MAP \S+ 127\.0\.0\.1:(\d+)/.exec(await host.page.getCommandLine())?.[1];
}

/** No process, and no lock that would hinder the next start. */
async function expectNothingLeft(ids: Readonly<Record<string, number>>, { path }: HostFolder): Promise<void> {
  // Evaluated again on each try, because the processes need a moment to end. The files are looked
  // at after that, when nobody can still remove one.
  const running = () => Object.keys(ids).filter((name) => isRunning(ids[name]));
  await vi.waitFor(() => expect(running()).toEqual([]));
  const files = readdirSync(path, { recursive: true, encoding: "utf8" });
  // Chromium marks a profile in use by files whose names begin with "Singleton".
  expect(files.filter((file) => /\.(sock|lock)$|Singleton/.test(file))).toEqual([]);
}

function isRunning(pid: number): boolean {
  try {
    // Signal 0 isn't delivered; it only asks whether the process exists, and throws if it doesn't.
    return process.kill(pid, 0);
  } catch {
    return false;
  }
}
