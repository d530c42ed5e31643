import { mkdirSync, readdirSync, writeFileSync } from "node:fs";
import { join } from "node:path";
import { afterAll, beforeAll, describe, expect, test, vi } from "vitest";
import { BrowserPage } from "#testing/BrowserPage.ts";
import { HostFolder } from "#testing/HostFolder.ts";
import { type HostOptions, HostUnderTest } from "#testing/HostUnderTest.ts";
import { signInAsLocalUser } from "#testing/PersonalBrowser.ts";
import { describeApp, packArchive } from "#testing/packArchive.ts";
import { readZip } from "./install/readZip.ts";

const timeout = 300_000;
const folder = new HostFolder();
const env = { BROWSER: "true", LUMARO_E2E_SERVICES: "1" };
const patience = { timeout: 60_000, interval: 100 };
let host: HostUnderTest;
/** Processes that a failed test leaves running are ended at last. */
const started = new DisposableStack();

beforeAll(() => HostUnderTest.build(), timeout);

afterAll(() => {
  started.dispose();
  folder[Symbol.dispose]();
});

async function start(options: Partial<HostOptions> = { env }, profile = "default"): Promise<HostUnderTest> {
  return started.use(await HostUnderTest.start({ folder, ...options }, profile));
}

const evaluate = (expression: string, { page } = host) => page.evaluate(expression);
const waitFor = (expression: string, page = host) =>
  vi.waitUntil(() => evaluate(`!!(${expression})`, page).catch(() => false), patience);
const findButton = (label: string) =>
  `[...document.querySelectorAll("button")].find((button) => button.textContent.trim() === ${JSON.stringify(label)})`;
const readVersion = async (page = host) =>
  evaluate(
    `fetch("/lumaro-app/inspections/package.json").then((file) => file.json()).then((json) => json.version)`,
    page,
  );

async function click(label: string): Promise<void> {
  await waitFor(findButton(label));
  await evaluate(`${findButton(label)}.click()`);
}

describe("Inspections", { timeout }, () => {
  test("is installed from the marketplace by its id", async () => {
    host = await start();
    await vi.waitUntil(() => host.callRoot("checkConnection"), patience);
    await signInAsLocalUser(host);
    const command = new HostUnderTest({ folder, env, args: ["install", "Inspections"] });
    expect([await command.exited, command.output]).toEqual([
      0,
      expect.stringContaining("inspections 1.0.0 is installed"),
    ]);
    await host.page.closeWindow();
    await host.exited;
  });

  test("keeps notes in the model, which a change can take back", async () => {
    host = await start();
    await waitFor(`_exposedForE2eTest.getActiveApps?.().includes("inspections")`);
    await evaluate("_exposedForE2eTest.openSample()");
    await waitFor("_exposedForE2eTest.VarnixApp.viewManager.selectedView");
    await click("Inspections");
    await waitFor(`document.querySelector(".inspections")`);
    await evaluate(`(async () => {
      const { varnix } = _exposedForE2eTest.VarnixApp.viewManager.selectedView;
      const [[id]] = await varnix.createQueryReader("SELECT EntoInstanceId FROM FundoCore.Element WHERE UserLabel='Wall 0.1'").toArray();
      varnix.selectionSet.replace(id);
    })()`);
    await waitFor(`document.querySelector(".inspections textarea")`);
    await evaluate(`document.querySelector(".inspections textarea").focus()`);
    await evaluate(`document.execCommand("insertText", false, "A crack")`);
    await waitFor(`${findButton("Save note")}?.disabled === false`);
    // A double click saves one note: a single step takes it back.
    await evaluate(`{ const save = ${findButton("Save note")}; save.click(); save.click(); }`);
    await waitFor(`document.querySelector(".inspections li")?.textContent.includes("A crack")`);
    await evaluate("_exposedForE2eTest.VarnixApp.viewManager.selectedView.varnix.txns.reverseSingleTxnAsync()");
    await waitFor(`!document.querySelector(".inspections li")`);
  });

  test("is updated at the next start of a profile, and others keep theirs", async () => {
    const other = await start({ env }, "other");
    await waitFor(`_exposedForE2eTest.getActiveApps?.().includes("inspections")`, other);
    await offerVersion("1.1.0");
    await host.callRoot("checkForUpdates");
    expect(await host.callRoot("getPlannedAppUpdates", true)).toMatchObject([{ newVersion: "1.1.0" }]);
    expect(await readVersion()).toBe("1.0.0");
    await host.page.closeWindow();
    expect(await host.exited).toBe(0);

    host = await start();
    // What appears on the screen goes after seconds. The list of messages keeps it.
    await waitFor(`_exposedForE2eTest.MessageManager.messageCenter.messages.some(
      ({ message }) => message.briefMessage === "Inspections is now version 1.1.0")`);
    expect([await readVersion(), await readVersion(other)]).toEqual(["1.1.0", "1.0.0"]);
    expect(await host.callRoot("getAppUpdateInfo", "inspections")).toBeUndefined();
    await other.page.closeWindow();
    expect(await other.exited).toBe(0);
    await host.page.closeWindow();
    expect(await host.exited).toBe(0);
  });

  test("takes the earlier version again when the marketplace withdraws one, and asks people to restart", async () => {
    host = await start();
    await waitFor(`_exposedForE2eTest.getActiveApps?.().includes("inspections")`);
    const [marketplace, authorization] = [
      await host.callRoot("getRovaUrl", "marketplace"),
      String(await host.callRoot("getAccessToken")),
    ];
    const response = await fetch(`${marketplace}/inspections/versions/1.1.0`, {
      method: "PATCH",
      headers: { authorization, "content-type": "application/json" },
      body: JSON.stringify({ deprecated: true }),
    });
    expect(response.status).toBe(200);
    await host.callRoot("checkForUpdates");
    await waitFor(`document.querySelector(".planned-updates")?.textContent.includes("1.1.0 → 1.0.0")`);
    await click("Later");
    await host.page.closeWindow();
    expect(await host.exited).toBe(0);
  });

  /** Puts the same app with another version into the marketplace. */
  async function offerVersion(version: string): Promise<void> {
    const zip = await readZip("dist/apps/inspections-1.0.0.zip");
    const files = await Promise.all(zip.entries().map(async (name) => [name, await zip.readAsBuffer(name)] as const));
    const manifest = { ...JSON.parse(await zip.read("package.json")), version };
    const marketplace = join(folder.path, "v99", "backend", "marketplace");
    mkdirSync(marketplace, { recursive: true });
    const all = { ...Object.fromEntries(files), "package.json": JSON.stringify(manifest) };
    await packArchive(join(marketplace, "newer.zip"), all);
  }
});

describe("apps that misbehave", { timeout }, () => {
  /** A part of an app that doesn't start unless the host has these modules for it. */
  const importAll = (activate: string, ...names: string[]) =>
    `${names.map((name) => `import "${name}";`).join(" ")} export async function ${activate}() {}`;
  const backendParts: Readonly<Record<string, string>> = {
    reading: importAll("activateBackend", "@lumaro/backend", "@lumaro/schema"),
    // It works in a process of its own, and goes on when that ends.
    silent: `import { createSandbox } from "@lumaro/backend";
      export const double = (number) => 2 * number;
      export const fail = () => { throw new RangeError("Too far"); };
      export const end = () => process.exit(1);
      export const loop = () => { for (;;); };
      export async function activateBackend() {
        const sandbox = await createSandbox();
        const run = (name, value) => sandbox.run(import.meta.url, name, value).catch((error) => error);
        const [answer, failure, end] = [await run("double", 21), await run("fail"), await run("end")];
        const busy = await createSandbox();
        const loop = busy.run(import.meta.url, "loop").catch((error) => error);
        busy[Symbol.dispose]();
        await loop;
        const isRight = answer === 42 && failure.message === "Too far" && failure.stack.includes("fail") && end instanceof Error;
        if (!isRight) throw new Error(String([answer, failure.stack, end]));
      }`,
  };
  const apps = {
    reading: importAll(
      "activateFrontend",
      "@lumaro/host",
      "@lumaro/frontend",
      "@lumaro/ui",
      "@lumaro/developer",
      "@lumaro/schema",
      "@glimmer/foundations",
      "@glimmer/foundations/secret-internals",
      "@glimmer/mui",
    ),
    silent: `import { host } from "@lumaro/host";
      export async function activateFrontend() { host.addApplicationEventHandler("silent", "close", () => new Promise(() => { globalThis.isAsked = true; })); }`,
    throwing: `import { SelectionTool } from "@lumaro/frontend";
      class Broken extends SelectionTool { static isBroken = true; }
      export async function activateFrontend() { Broken.register("Throwing"); throw new Error("I don't want to"); }`,
    writing: `export async function activateFrontend() {
      const box = document.createElement("div");
      box.id = "written";
      box.innerHTML = "<b>bold</b><img src=x onerror='globalThis.isBroken = true'><script>isBroken = true</script>";
      document.body.append(box);
    }`,
    slow: `export const activateFrontend = () => new Promise((resolve) => { globalThis.startSlowApp = resolve; });
      export const deactivateFrontend = () => new Promise((resolve) => { globalThis.endSlowApp = resolve; });`,
  };

  test("harm only themselves", async () => {
    const folders = Object.entries(apps).map(([id, code]) => writeApp(id, code, backendParts[id]));
    host = await start({ args: ["--loadLocalApp", ...folders] }, "local");
    await waitFor(`_exposedForE2eTest.getActiveApps?.().includes("writing")`);
    expect(await evaluate("_exposedForE2eTest.getActiveApps()")).toEqual(["reading", "silent", "writing"]);
    await waitFor(`document.body.innerText.includes("slow is starting")`);
    await evaluate("startSlowApp()");
    await waitFor(`_exposedForE2eTest.getActiveApps().includes("slow")`);
    expect(await evaluate("document.querySelector('#written').innerHTML")).toBe(`<b>bold</b><img src="x">`);
    expect(await evaluate("globalThis.isBroken")).toBeUndefined();
    expect(await evaluate("_exposedForE2eTest.VarnixApp.tools.find('Select').isBroken")).toBeUndefined();
    // Older apps read libraries from the window. One name comes from the library itself, the other from a part of it.
    const readGlobals = `import("@lumaro/host").then(async ({ injectDeprecatedUiGlobals }) => {
      await injectDeprecatedUiGlobals(globalThis);
      const { Root } = await import("@glimmer/foundations");
      return [_glimmerFoundations.Root === Root, typeof _muiSystem.styled, typeof _muiSystem.resolveBreakpointValues];
    })`;
    expect(await evaluate(readGlobals)).toEqual([true, "function", "function"]);

    // The first time it is asked; the second time people decide.
    await host.page.closeWindow();
    await waitFor("globalThis.isAsked");
    await host.page.closeWindow();
    await click("Close anyway");
    await waitFor(`document.body.innerText.includes("Apps are still finishing their work")`);
    await evaluate("endSlowApp()");
    expect(await host.exited).toBe(0);
  });
});

test("a model that an app opens is taken neither for the sample nor for the model before", { timeout }, async () => {
  const frontend = `import { BriefcaseConnection } from "@lumaro/frontend";
    import { UiFramework } from "@lumaro/ui";
    export async function activateFrontend() {
      globalThis.openOwn = async () => UiFramework.setVarnixConnection(await BriefcaseConnection.openFile({ fileName: "Own.qvf" }));
    }`;
  const backend = `import { StandaloneDb, VarnixHost } from "@lumaro/backend";
    export async function activateBackend() {
      StandaloneDb.createEmpty(VarnixHost.modelDir + "/Own.qvf", { rootSubject: { name: "Own" } }).close();
    }`;
  host = await start({ args: ["--loadLocalApp", writeApp("modelling", frontend, backend)] }, "modelling");
  await waitFor("globalThis.openOwn");
  const waitForModel = (name: string) =>
    waitFor(`document.querySelector("header h1")?.textContent === "${name}"
      && JSON.parse(sessionStorage.getItem("lumaro:openModel"))?.name === "${name}"`);
  await evaluate("_exposedForE2eTest.openSample()");
  await waitForModel("Sample building");
  await evaluate("openOwn()");
  await waitForModel("Own");
  await evaluate("_exposedForE2eTest.openSample()");
  await waitForModel("Sample building");
  await host.page.closeWindow();
  expect(await host.exited).toBe(0);
});

/** Writes an app as it is once it is built. Returns its folder. */
function writeApp(id: string, frontend: string, backend?: string): string {
  const appFolder = join(folder.path, "local", id);
  const files = {
    ...describeApp(id, "1.0.0"),
    "dist/frontend-bundle.js": frontend,
    ...(backend && { "dist/backend-bundle.js": backend }),
  };
  for (const [name, content] of Object.entries(files)) {
    mkdirSync(join(appFolder, name, ".."), { recursive: true });
    writeFileSync(join(appFolder, name), content);
  }
  return appFolder;
}

test("people are asked before a file is installed", { timeout }, async () => {
  using ownFolder = new HostFolder();
  const install = (args: readonly string[]) => new HostUnderTest({ folder: ownFolder, args: ["install", ...args] });
  const commands = [1, 2].map(() => install(["dist/apps/inspections-1.0.0.zip"]));
  const findFolders = () => readdirSync(ownFolder.path).filter((name) => name.startsWith("lumaro-command-"));
  await vi.waitUntil(() => findFolders().length === commands.length, patience);
  for (const name of findFolders()) {
    const dialog = await BrowserPage.find(join(ownFolder.path, name));
    expect(await dialog.evaluate("document.body.innerText")).toContain("Install Inspections 1.0.0?");
    await dialog.evaluate(`${findButton("Cancel")}.click()`).catch(() => {});
  }
  for (const command of commands)
    expect([await command.exited, command.output]).toEqual([0, "Nothing was installed.\n"]);

  // What can't be installed here needs no question.
  const needsNewerHost = describeApp("notes", "1.0.0", { lumaroApp: { minLumaroVersion: "100.0.0" } });
  const refused = install([await packArchive(join(ownFolder.path, "future.zip"), needsNewerHost)]);
  expect([await refused.exited, refused.output]).toEqual([1, expect.stringContaining("needs Lumaro 100.0.0")]);
  const broken = install([await packArchive(join(ownFolder.path, "broken.zip"), { "package.json": "{}" })]);
  expect([await broken.exited, broken.output]).toEqual([1, 'Entry not found in archive: "app.config.json"\n']);
});

test("the terminal says where to sign in to install an app by its id", { timeout }, async () => {
  using ownFolder = new HostFolder();
  using command = new HostUnderTest({ folder: ownFolder, env, args: ["install", "Inspections"] });
  await vi.waitUntil(() => /^Sign in .* at http\S+\/idp\/auth\?/.test(command.output), patience);
});
