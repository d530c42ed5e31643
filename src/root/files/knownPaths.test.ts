/*
 * Checks where data, apps and sockets are placed, and when a folder counts as empty. The placement
 * functions read the environment on each call, so the tests steer them with stubbed variables,
 * which are taken back after each test. Tests that put files in place do so in a temporary folder.
 */
import { chmod, mkdir, mkdtempDisposable, readdir, rm, symlink, writeFile } from "node:fs/promises";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { afterEach, describe, expect, test, vi } from "vitest";
import { choosePrivateFolder, getSocketPath } from "./getSocketPath.ts";
import {
  getOSAppInstallDir,
  initializeLumaroDataDirs,
  removeDirectoryIfContainsOnlyIgnorableEntries,
} from "./knownPaths.ts";

afterEach(() => {
  vi.unstubAllEnvs();
});

test("the folder for tests takes the data always, and the apps under end-to-end tests only", () => {
  // Either may be set outside; without them the next call gives the platform's real place to
  // compare with.
  vi.stubEnv("LUMARO_IN_E2E_TESTS", undefined);
  vi.stubEnv("LUMARO_IN_E2E_TESTS_TEMP_DIR", undefined);
  const usualInstallDir = getOSAppInstallDir();
  const folder = join(tmpdir(), "tests");
  vi.stubEnv("LUMARO_IN_E2E_TESTS_TEMP_DIR", folder);
  expect(initializeLumaroDataDirs()).toEqual({
    baseLumaroDataDir: folder,
    versionedLumaroBaseDataDir: join(folder, "v99"),
  });
  expect(getOSAppInstallDir()).toBe(usualInstallDir);
  vi.stubEnv("LUMARO_IN_E2E_TESTS", "1");
  expect(getOSAppInstallDir()).toBe(folder);
});

test.each([
  ["only .DS_Store", [".DS_Store"], true, undefined],
  ["nothing", [], true, undefined],
  ["another file too", [".DS_Store", "file"], false, ["file"]],
])("removes a folder of ignorable entries: %s", async (_, names, isRemoved, left) => {
  await using folder = await mkdtempDisposable(join(tmpdir(), "lumaro-"));
  const path = join(folder.path, "inner");
  await mkdir(path);
  for (const name of names) await writeFile(join(path, name), "");
  expect(await removeDirectoryIfContainsOnlyIgnorableEntries(path)).toBe(isRemoved);
  // Reading a removed folder fails, which gives undefined. In the last row .DS_Store is gone
  // although the folder stays.
  expect(await readdir(path).catch(() => undefined)).toEqual(left);
});

describe("getSocketPath", () => {
  test("is the same in a session with other folders for temporary files", async () => {
    await using folder = await mkdtempDisposable(join(tmpdir(), "session-"));
    const path = getSocketPath("name");
    // The socket's folder goes by the user id, not by these variables.
    for (const name of ["XDG_RUNTIME_DIR", "TMPDIR"]) vi.stubEnv(name, folder.path);
    expect(getSocketPath("name")).toBe(path);
  });

  test("fits into a socket address whatever the profile's name, and differs by name and data folder", () => {
    // 13 characters 20 times make 260, and the slashes would lead to other folders if the name
    // went into the path unhashed.
    const name = "../a profile/".repeat(20);
    const path = getSocketPath(name);
    expect(Buffer.byteLength(path)).toBeLessThan(104);
    vi.stubEnv("LUMARO_IN_E2E_TESTS_TEMP_DIR", "/elsewhere");
    expect(new Set([path, getSocketPath(name), getSocketPath(`${name}2`)]).size).toBe(3);
  });

  test.skipIf(process.platform === "win32").each<[string, (path: string) => Promise<unknown>]>([
    ["a folder that others can enter", (path) => mkdir(path).then(() => chmod(path, 0o755))],
    ["a file", (path) => writeFile(path, "")],
    ["a link to nothing", (path) => symlink("/nowhere/at-all", path)],
  ])("lies elsewhere, and stays there, where somebody has put %s in the way", async (_, squat) => {
    await using folder = await mkdtempDisposable(join(tmpdir(), "sockets-"));
    const [usual, other] = ["usual", "other"].map((name) => join(folder.path, name));
    await squat(usual);
    // Making the usual folder again doesn't change its mode, and 0o755 & 0o077 leaves 0o055, not
    // 0. With the file or the link it throws, and lstatSync then finds no folder.
    expect(choosePrivateFolder(usual, other)).toBe(other);
    await rm(usual, { recursive: true });
    // The usual place is free now, but hosts that use the other one must still be met there.
    expect(choosePrivateFolder(usual, other)).toBe(other);
    await rm(other, { recursive: true });
    expect(choosePrivateFolder(usual, other)).toBe(usual);
  });
});
