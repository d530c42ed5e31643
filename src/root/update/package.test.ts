/*
 * Builds a real package, installs it into a home folder for the tests and drives it from the
 * outside, through its page, its commands and the files it leaves, against an update server that
 * runs locally. The tests form one story and depend on their order: each begins with the version,
 * the records and the window that the one before has left. What they share is in `feed`, which
 * decides what is offered, `host`, the installation, and `page`, the window that is open at the
 * moment. Whoever changes the version at the end of one test changes the start of the next.
 */
import { execFileSync, spawn, spawnSync } from "node:child_process";
import { createHash } from "node:crypto";
import { once } from "node:events";
import { chmodSync, existsSync, mkdtempSync, readdirSync, readFileSync, rmSync, writeFileSync } from "node:fs";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { afterAll, beforeAll, expect, test, vi } from "vitest";
import { BrowserPage } from "#testing/BrowserPage.ts";
import { PackagedHost } from "#testing/PackagedHost.ts";
import { replaceFile, UpdateServer } from "#testing/UpdateServer.ts";

const packages = mkdtempSync(join(tmpdir(), "lumaro-package-"));
const packageFolder = join(packages, `lumaro-1.0.0-linux-${process.arch}`);
let feed: UpdateServer;
let host: PackagedHost;
/**
 * Belongs to a single window, so it has to be assigned anew after each restart.
 */
let page: BrowserPage;
/** What the feed says of an archive that holds the word "right". */
const latest = {
  version: "1.1.0",
  file: "lumaro.tar.gz",
  size: 5,
  sha512: createHash("sha512").update("right").digest("hex"),
};

beforeAll(async () => {
  feed = await UpdateServer.listen();
  const key = join(packages, "key.pem");
  // The package is built with the key pair of this server, because `readLatestVersion` accepts
  // only a list whose signature fits the public key in the configuration of the build.
  writeFileSync(key, feed.keys.privateKey.export({ type: "pkcs8", format: "pem" }));
  const options = ["--version", "1.0.0", "--feed", feed.url, "--key", key, "--out", packages, "--folder-only"];
  execFileSync(process.execPath, ["scripts/package.js", ...options], { stdio: "inherit" });
  host = new PackagedHost();
  host.install(packageFolder);
});

afterAll(() => {
  // If the setup fails halfway, `host` or `feed` is still undefined, and the folder must be
  // removed all the same.
  host?.[Symbol.dispose]();
  feed?.[Symbol.dispose]();
  rmSync(packages, { recursive: true, force: true });
});

test("links to it have a command without quotes, which some desktops can't read", () => {
  const entry = join(host.home, ".local", "share", "applications", "lumaro.desktop");
  expect(readFileSync(entry, "utf8")).toMatch(/^Exec=[^" ]+ %u$/m);
});

test("it opens the sample, with the texts of its panels, and says that there is no room for a new version", async () => {
  // Has to be offered before the start, since the notice comes from the check that the host makes
  // then. With 8 free bytes for each byte of the archive, 1e15 bytes need 8,000,000,000 MB, so
  // `expectFreeSpace` fails before any download.
  feed.offer({ ...latest, size: 1e15 });
  host.run();
  page = await host.findPage();
  expect(await getNotice()).toContain("MB are free");
  await openSample();
});

test("its page works in a home folder with an umlaut, also in a language that isn't installed", async () => {
  using other = new PackagedHost("lumaro-höme-");
  other.variables.LANG = "xx_XX.UTF-8";
  other.install(packageFolder);
  other.run();
  const otherPage = await other.findPage();
  await vi.waitUntil(() => otherPage.evaluate(`document.querySelector("button") !== null`));
});

test("a host that runs from its sources has a window of its own beside it", async () => {
  const started = spawn(process.execPath, ["scripts/start.js"], { env: host.env });
  // Listens before the window is closed: a "close" event that came earlier would be missed, and
  // the wait below would not end.
  const ended = once(started, "close");
  const data = join(host.home, ".config", "Corvane", "Daxel Lumaro", "v99");
  await (await BrowserPage.find(join(data, "profiles", "default"))).closeWindow();
  await ended;
});

// Each row has a name, a way to spoil the correct offer and the expected reason. "other" has 5
// bytes like "right", so it passes the limit on the size and fails at the checksum, while "larger"
// has 6 and fails during the download.
test.each([
  ["a feed with a wrong signature", () => feed.offer(latest, "AAAA"), /signature of .* is wrong/],
  ["one that leads elsewhere", () => redirect("/latest"), /leads elsewhere, to http:..elsewhere/],
  ["an archive that does", () => redirect("/lumaro"), /leads elsewhere/],
  ["an archive with other bytes", () => writeFileSync(join(feed.folder, latest.file), "other"), /signed checksum/],
  ["a larger one", () => writeFileSync(join(feed.folder, latest.file), "larger"), /larger than it should be/],
  ["one that the disk has no room for", () => feed.offer({ ...latest, size: 1e15 }), /needs .* MB on the disk/],
  ["an archive whose connection breaks off", breakOff, /broke off after 3 of 5 bytes/],
  ["an archive of another version", () => feed.publish(packageFolder, "1.1.0", renumber), /holds version 1.0.5/],
])("it refuses %s, and says why", async (_, spoil, reason) => {
  // Rows before this one may have overwritten the archive or the offer, so both are put right
  // before one thing is spoiled.
  writeFileSync(join(feed.folder, latest.file), "right");
  feed.offer(latest);
  spoil();
  await expect(page.callRoot("checkForUpdates")).rejects.toThrow(reason);
  feed.intercept = () => false;
  // The staging folder begins with a dot and may stay, because the next attempt goes on with a
  // part of an archive. An unpacked version may not stay there.
  expect(readdirSync(join(host.folder, "versions")).filter((name) => !name.startsWith("."))).toEqual(["1.0.0"]);
  expect(existsSync(join(host.folder, "versions", ".staging", latest.version))).toBe(false);
});

test("it takes no older version, and updates itself to a newer one", async () => {
  feed.publish(packageFolder, "0.9.0");
  expect(await page.callRoot("checkForUpdates")).toBeUndefined();
  // The command ends with 0 after an update, with 1 when there is nothing to install and with 2
  // when it fails.
  expect(await host.run("update").exited).toBe(1);
  feed.publish(packageFolder, "1.1.0");
  expect(await page.callRoot("checkForUpdates")).toBe("update-downloaded");
  for (const name of ["Update ready", "Restart now"]) await click(name);
  await page.waitUntilClosed();
  page = await host.findPage();
  expect([host.version, await getNotice()]).toEqual(["1.1.0", "Lumaro is now version 1.1.0"]);
  // People come back to where they were.
  await waitForModel();
});

test("the command for updates follows proxies", async () => {
  const config = join(host.folder, "resources", "app-update.yml");
  const text = readFileSync(config, "utf8");
  // The name is reserved for examples, so only the proxy can lead to the feed. Code 1 instead of 2
  // shows that the list arrived and its signature was right.
  writeFileSync(config, text.replace(feed.url, "http://updates.example"));
  host.variables.http_proxy = feed.url;
  const noUpdate = 1;
  expect(await host.run("update").exited).toBe(noUpdate);
  delete host.variables.http_proxy;
  writeFileSync(config, text);
});

test("the log says which version ran, and why a command failed", async () => {
  const config = join(host.folder, "resources", "app-update.yml");
  const text = readFileSync(config, "utf8");
  // The server speaks plain HTTP, so the TLS handshake fails, which gives the log its SSL error.
  writeFileSync(config, text.replace("http:", "https:"));
  const failed = 2;
  expect(await host.run("update").exited).toBe(failed);
  writeFileSync(config, text);
  const logs = join(host.home, ".local", "state", "DaxelLumaro", "Logs");
  const [name] = readdirSync(logs).filter((log) => log.startsWith("command-"));
  expect(readFileSync(join(logs, name), "utf8")).toMatch(/Lumaro 1\.1\.0 starts.*\n.* error .*SSL/);
});

test("a version that doesn't start is taken back, but not because of a mistyped option", async () => {
  feed.publish(packageFolder, "1.2.0", (folder) => {
    // A start without arguments has two entries in `process.argv`, the program and the script, and
    // throws. With an option or a command there are three, and the version works.
    const main = join(folder, "dist", "host", "root", "packaged.js");
    replaceFile(main, `if (process.argv.length < 3) throw new Error("Broken");\n${readFileSync(main, "utf8")}`);
  });
  expect(await page.callRoot("checkForUpdates")).toBe("update-downloaded");
  await page.closeWindow();
  await page.waitUntilClosed();
  // No restart was asked for: the downloaded version takes its place once the window is closed.
  await vi.waitUntil(() => host.version === "1.2.0");
  expect(await host.run("--nonsense").exited).toBe(1);
  // The first failed start leaves 1.2.0 in place. Only the next one goes back to 1.1.0, and from
  // then on 1.2.0 is blacklisted.
  expect(await host.run().exited).toBe(1);
  expect(host.version).toBe("1.2.0");
  host.run();
  page = await host.findPage();
  expect(host.version).toBe("1.1.0");
  expect(await getNotice()).toContain("version 1.2.0 doesn’t start");
  expect(await page.callRoot("checkForUpdates")).toBe("update-blacklisted");
});

test("a restart into a version that doesn't start opens the one before", async () => {
  feed.publish(packageFolder, "1.2.1", (folder) =>
    replaceFile(join(folder, "dist", "host", "root", "packaged.js"), `throw new Error("Broken");`),
  );
  expect(await page.callRoot("checkForUpdates")).toBe("update-downloaded");
  // Unlike a start by hand, this needs no second attempt: the same restart ends in a window of
  // 1.1.0.
  await restart("updateAndRestart");
  expect([host.version, await getNotice()]).toEqual(["1.1.0", expect.stringContaining("version 1.2.1 doesn’t start")]);
});

test("a version whose page can't start is taken back, also when people close it at once", async () => {
  feed.publish(packageFolder, "1.2.2", (folder) => {
    // The host itself starts here, but the script of its page is not found, so the failure shows
    // only as an alert in the window. The version changes back at the next start, not while the
    // window is open.
    const path = join(folder, "dist", "page", "index.html");
    replaceFile(path, readFileSync(path, "utf8").replace("/assets/index-", "/assets/missing-"));
  });
  expect(await page.callRoot("checkForUpdates")).toBe("update-downloaded");
  await restart("updateAndRestart");
  await vi.waitUntil(() => page.evaluate(`document.querySelector("[role=alert]") !== null`));
  expect(host.version).toBe("1.2.2");
  await page.closeWindow();
  await page.waitUntilClosed();
  host.run();
  page = await host.findPage();
  expect([host.version, await getNotice()]).toEqual(["1.1.0", expect.stringContaining("version 1.2.2 doesn’t start")]);
});

test("people can go back, and aren't offered what they have left", async () => {
  expect(await page.callRoot("getEarlierVersions")).toEqual(["1.0.0"]);
  await restart("rollback", "1.0.0");
  expect(host.version).toBe("1.0.0");
  feed.publish(packageFolder, "1.1.0");
  expect(await page.callRoot("checkForUpdates")).toBe("update-blacklisted");
  expect(await host.run("update").exited).toBe(1);
  // Both checks run at once, and each must get its own answer: only the one that asks for a
  // blacklisted version downloads it.
  const checks = [{}, { updateToBlacklisted: true }].map((options) => page.callRoot("checkForUpdates", options));
  expect(await Promise.all(checks)).toEqual(["update-blacklisted", "update-downloaded"]);
  feed.publish(packageFolder, "1.3.0");
  expect([await host.run("update").exited, host.version]).toEqual([0, "1.3.0"]);
  // The command has put 1.3.0 in place, but the open window still belongs to 1.0.0, so for its
  // page there is an update.
  expect(await page.callRoot("checkForUpdates")).toBe("update-downloaded");
});

test("it is removed when it doesn't run, and leaves people's data", async () => {
  expect(await host.run("uninstall").exited).toBe(1);
  expect(host.output).toContain("close it first");
  await page.closeWindow();
  await vi.waitFor(() => expect(host.version).toBe("1.3.0"));
  // The processes end a moment after the window.
  await vi.waitFor(async () => {
    // Emptied for each attempt, so that it holds only what the latest one said.
    // `expect.anything()` accepts any text, and a failed comparison prints it beside the exit
    // code.
    host.output = "";
    expect([await host.run("uninstall").exited, host.output]).toEqual([0, expect.anything()]);
  });
  const applications = join(host.home, ".local", "share", "applications");
  const text = readdirSync(applications).map((name) => name + readFileSync(join(applications, name), "utf8"));
  expect(text.join("\n")).not.toContain("lumaro");
  expect([existsSync(host.folder), existsSync(join(host.home, ".config", "Corvane"))]).toEqual([false, true]);
});

test("a removal that isn't allowed fails, and removes nothing", () => {
  host.install(packageFolder);
  // Another user has to pass through the home folder to reach the script, and without write
  // permission on the product's folder nothing in it can be deleted.
  chmodSync(host.home, 0o755);
  chmodSync(host.folder, 0o555);
  // Root may write everywhere.
  const nobody = process.getuid?.() === 0 ? { uid: 65534 } : {};
  const { status, stderr } = spawnSync(join(host.folder, "uninstall"), { env: host.env, encoding: "utf8", ...nobody });
  // Comes before the expectations, so that later steps can write to the folder even if one of them
  // fails.
  chmodSync(host.folder, 0o755);
  expect([status, stderr]).toEqual([1, expect.stringContaining("may not write to")]);
  expect(existsSync(join(host.home, ".local", "share", "applications", "lumaro.desktop"))).toBe(true);
});

test("a new major version goes on with people's models and settings, without a second copy of any model", async () => {
  host.install(packageFolder);
  host.run();
  page = await host.findPage();
  await page.evaluate(`localStorage.setItem("chosen", "before")`);
  feed.publish(packageFolder, "2.0.0");
  expect(await page.callRoot("checkForUpdates")).toBe("update-downloaded");
  await restart("updateAndRestart");
  expect([host.version, await page.evaluate(`localStorage.getItem("chosen")`)]).toEqual(["2.0.0", "before"]);
  await openSample();
  // Searches the whole home folder: a single model, still below `v1`, means that 2.0.0 uses it
  // where it was and copied nothing.
  const models = readdirSync(host.home, { recursive: true, encoding: "utf8" }).filter((name) => name.endsWith(".qvf"));
  expect(models).toEqual([expect.stringContaining(join("v1", "backend"))]);
});

function redirect(start: string): void {
  // Returning true means that the request was answered here, and false leaves it to the server.
  // "/latest" catches the list and its signature, "/lumaro" the archive.
  feed.intercept = ({ url }, response) => {
    if (!url?.startsWith(start)) return false;
    response.writeHead(302, { location: "http://elsewhere.example/" }).end();
    return true;
  };
}

function breakOff(): void {
  feed.intercept = ({ url }, response) => {
    if (!url?.endsWith(latest.file)) return false;
    // Promises 5 bytes and sends 3. The connection is cut only in the callback of the write, so
    // that "rig" goes out first and the message can say 3 of 5.
    response.writeHead(200, { "content-length": latest.size }).write("rig", () => response.destroy());
    return true;
  };
}

function renumber(folder: string): void {
  replaceFile(join(folder, "package.json"), `{ "version": "1.0.5" }`);
}

/** Goes the way that people go, since tests get no other one into the product. */
async function openSample(): Promise<void> {
  for (const name of ["Samples", "Sample building"]) await click(name);
  await waitForModel();
}

async function waitForModel(): Promise<void> {
  // The one is in the model, the other one in the texts of a panel.
  await vi.waitUntil(() => page.evaluate(`/Services[^]*Properties/.test(document.body.innerText)`));
}

/** Clicks the first button with this text, as soon as there is one. */
async function click(name: string): Promise<void> {
  // Finding and clicking happen in one evaluation, so the page can't replace the button in
  // between. The text is put between double quotes in the script and must not contain any.
  await vi.waitUntil(() =>
    page.evaluate(`(() => {
      const button = [...document.querySelectorAll("button")].find(({ innerText }) => innerText.includes("${name}"));
      button?.click();
      return button !== undefined;
    })()`),
  );
}

/** Restarts the host, and goes on with its next window. */
async function restart(...call: Parameters<BrowserPage["callRoot"]>): Promise<void> {
  // The page may be gone before it can answer, so a rejected call says nothing here. The old
  // window has to close before the next one is looked for.
  await page.callRoot(...call).catch(() => {});
  await page.waitUntilClosed();
  page = await host.findPage();
}

/** Returns the message that people see after the start. */
async function getNotice(): Promise<unknown> {
  // Keeps asking until the text is there and not empty, then returns it.
  return vi.waitUntil(() => page.evaluate(`document.querySelector(".dxu-toast-content")?.innerText`));
}
