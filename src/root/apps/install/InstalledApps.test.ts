import { existsSync, readdirSync, readFileSync, realpathSync, utimesSync, writeFileSync } from "node:fs";
import { dirname, join } from "node:path";
import { afterAll, beforeAll, expect, test } from "vitest";
import { knownPaths } from "#root/files/knownPaths.ts";
import { HostFolder } from "#testing/HostFolder.ts";
import { describeApp, packArchive } from "#testing/packArchive.ts";
import { getAppDetailsFromZip } from "./appDetails.ts";
import { InstalledApps } from "./InstalledApps.ts";
import { unpackArchive } from "./unpackArchive.ts";

const names = ["LUMARO_IN_E2E_TESTS", "LUMARO_IN_E2E_TESTS_TEMP_DIR"] as const;
const before = names.map((name) => process.env[name]);
const folder = new HostFolder();
const versions = join(folder.path, "Corvane", "Daxel Lumaro Apps", ".versions");
const pack = (name: string, files: Readonly<Record<string, string | Buffer>>) =>
  packArchive(join(folder.path, `${name}.zip`), files);
const readInstalled = (name: string) => readFileSync(join(knownPaths.appInstallDir, "notes", name), "utf8");

beforeAll(async () => {
  for (const name of names) process.env[name] = folder.env[name];
  await InstalledApps.install({ from: await pack("good", { ...describeApp("notes", "1.0.0"), "dist/a.js": "old" }) });
});

afterAll(() => {
  names.forEach((name, index) => {
    if (before[index] === undefined) delete process.env[name];
    else process.env[name] = before[index];
  });
  folder[Symbol.dispose]();
});

/** As other programs make archives: ours can't write such names. */
function replaceBytes(archive: string, from: string, to: string): string {
  const bytes = readFileSync(archive, "latin1").replaceAll(from, to);
  writeFileSync(archive, bytes, "latin1");
  return archive;
}

const newer = describeApp("notes", "1.1.0");
const expected = { appId: "notes", version: "1.1.0" };

test.each<[name: string, pack: () => Promise<string>, reason: RegExp]>([
  ["leads out", async () => replaceBytes(await pack("out", { ...newer, "xx/evil.js": "" }), "xx/", "../"), /\.\./],
  [
    "is absolute",
    async () => replaceBytes(await pack("absolute", { ...newer, "xtmp/e.js": "" }), "xt", "/t"),
    /absolute/,
  ],
  ["holds a link", packLink, /neither a file nor a folder/],
  ["has a name twice", () => pack("twice", { ...newer, "dist/a.js": "", "dist/A.js": "" }), /twice/],
  [
    "is another app",
    () => pack("other", describeApp("other", "1.1.0")),
    /holds other 1\.1\.0 instead of notes 1\.1\.0/,
  ],
  ["is another version", () => pack("older", describeApp("notes", "1.0.5")), /instead of notes 1\.1\.0/],
  ["needs a newer host", () => pack("host", describeApp("notes", "1.1.0", needsHost("100.0.0"))), /needs Lumaro 100/],
  ["has no version", () => pack("nothing", describeApp("notes", "latest")), /three numbers/],
  ["has an id that is a path", () => pack("path", describeApp("../notes", "1.1.0")), /single directory name/],
  [
    "has a changed byte",
    async () => replaceBytes(await pack("byte", { ...newer, "package.json": "{}" }), "{}", "{]"),
    /./,
  ],
  [
    "has a file that is no JSON",
    () => pack("broken", { ...newer, "package.json": "{ a" }),
    /^package.json is no JSON: /,
  ],
  ["has a list in place of its settings", () => pack("list", { ...newer, "app.config.json": "[]" }), /hold an object/],
  ["has nothing in a file", () => pack("null", { ...newer, "package.json": "null" }), /hold an object/],
])("an archive that %s is refused, and the installed app stays", async (_, packIt, reason) => {
  const left = readdirSync(join(versions, "notes"));
  await expect(InstalledApps.install({ from: await packIt(), overwrite: true, expected })).rejects.toThrow(reason);
  expect(readInstalled("dist/a.js")).toBe("old");
  expect(readdirSync(join(versions, "notes"))).toEqual(left);
  expect(readdirSync(knownPaths.appInstallDir).filter((name) => !name.startsWith("."))).toEqual(["notes"]);
});

test("archives that macOS has packed keep their umlauts, and files their byte order mark", async () => {
  const about = describeApp("notes", "1.0.0");
  const marked = { "package.json": `\ufeff${about["package.json"]}` };
  const archive = await pack("mac", { ...about, ...marked, "dist/Größe.js": "large" });
  // The flag for UTF-8 isn't set.
  replaceBytes(archive, "PK\x01\x02?\x03\x14\0\0\x08", "PK\x01\x02?\x03\x14\0\0\0");
  const to = join(folder.path, "unpacked");
  await unpackArchive(archive, to);
  expect(readdirSync(join(to, "dist"))).toEqual(["Größe.js"]);
  expect(await getAppDetailsFromZip(archive)).toMatchObject({ appId: "notes", version: "1.0.0" });
});

test("what grows too large leaves nothing", async () => {
  const target = join(folder.path, "unpacked");
  const archive = await pack("zeros", { zeros: Buffer.alloc(1e6) });
  await expect(unpackArchive(archive, target, 1e5)).rejects.toThrow("more than 100000 bytes");
  expect(existsSync(target)).toBe(false);
});

test("another version takes the app's place at once, and the one before stays for those that run it", async () => {
  const running = realpathSync(join(knownPaths.appInstallDir, "notes"));
  const from = await pack("newer", { ...newer, "dist/a.js": "new" });
  expect(await InstalledApps.install({ from })).toEqual({ ...expected, previousVersion: "1.0.0" });
  expect(readInstalled("dist/a.js")).toBe("new");
  expect(readFileSync(join(running, "dist", "a.js"), "utf8")).toBe("old");
  expect(await InstalledApps.list()).toMatchObject([{ appId: "notes", version: "1.1.0" }]);
  await expect(InstalledApps.install({ from })).rejects.toThrow("notes 1.1.0 is installed already");

  // Nobody runs a version any more that was left a week ago. One that is installed stays, however old it is.
  for (const path of [running, realpathSync(join(knownPaths.appInstallDir, "notes"))]) utimesSync(path, 0, 0);
  await InstalledApps.install({ from: await pack("another", describeApp("another", "1.0.0")) });
  expect(existsSync(running)).toBe(false);
  expect(readInstalled("dist/a.js")).toBe("new");
  await InstalledApps.remove("another");
  await InstalledApps.install({ from, overwrite: true });
  expect(dirname(realpathSync(join(knownPaths.appInstallDir, "notes")))).toBe(realpathSync(join(versions, "notes")));
});

test("a removed app is gone for the next start, even if it is damaged, and its files a week later", async () => {
  const running = realpathSync(join(knownPaths.appInstallDir, "notes"));
  writeFileSync(join(versions, "Thumbs.db"), "");
  await InstalledApps.install({ from: await pack("kept", describeApp("kept", "1.0.0")) });
  writeFileSync(join(running, "package.json"), "{");
  await expect(InstalledApps.remove("note")).rejects.toThrow("Installed apps: kept, notes");
  expect(await InstalledApps.remove("Notes")).toBe("notes");
  expect(readdirSync(knownPaths.appInstallDir).filter((name) => !name.startsWith("."))).toEqual(["kept"]);
  expect(existsSync(running)).toBe(true);

  utimesSync(running, 0, 0);
  await InstalledApps.remove("kept");
  expect(existsSync(running)).toBe(false);
});

function needsHost(minLumaroVersion: string) {
  return { lumaroApp: { minLumaroVersion } };
}

async function packLink(): Promise<string> {
  const archive = await pack("link", { ...newer, link: "/etc/passwd" });
  const bytes = readFileSync(archive);
  // In the directory at the end, the attributes stand 38 bytes into the entry, whose name follows after 46.
  const entry = bytes.lastIndexOf("link") - 46;
  bytes.writeUInt16LE((3 << 8) | 20, entry + 4);
  bytes.writeUInt32LE(0o120777 * 2 ** 16, entry + 38);
  writeFileSync(archive, bytes);
  return archive;
}
