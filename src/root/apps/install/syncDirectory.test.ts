import {
  mkdirSync,
  mkdtempSync,
  readdirSync,
  readFileSync,
  rmSync,
  statSync,
  symlinkSync,
  writeFileSync,
} from "node:fs";
import { tmpdir } from "node:os";
import { dirname, join } from "node:path";
import { afterAll, expect, test } from "vitest";
import { collectFiles, resolveIncrementalUpdatePolicy, syncDirectoryPreservingIdentity } from "./syncDirectory.ts";

const folder = mkdtempSync(join(tmpdir(), "sync-"));
afterAll(() => rmSync(folder, { recursive: true }));

function makeFolder(name: string, files: Readonly<Record<string, string>>): string {
  for (const [path, content] of Object.entries(files)) {
    mkdirSync(dirname(join(folder, name, path)), { recursive: true });
    writeFileSync(join(folder, name, path), content);
  }
  return join(folder, name);
}

async function readAll(root: string): Promise<Record<string, string>> {
  const files = await collectFiles(root);
  return Object.fromEntries(files.map(({ relative, absolute }) => [relative, readFileSync(absolute, "utf8")]).sort());
}

test.each([
  [undefined, undefined],
  [false, undefined],
  [true, [".dll", ".exe", ".node"]],
  [{ protectedExtensions: [] }, [".dll", ".exe", ".node"]],
  [{ protectedExtensions: ["DLL", ".Exe"] }, [".dll", ".exe"]],
])("an app that asks for %j protects %j", (incrementalUpdates, expected) => {
  const policy = resolveIncrementalUpdatePolicy({ windows: { incrementalUpdates } });
  expect(policy && [...policy.protectedExtensions]).toEqual(expected);
});

const policy = { protectedExtensions: new Set([".dll"]) };
const older = {
  "same.dll": "1",
  "changed.js": "old",
  "a/gone.js": "x",
  "a/b/gone.js": "x",
  "c/.updating": "the app's",
  file: "x",
  "folder/gone.js": "x",
};
const newer = {
  "same.dll": "1",
  "changed.js": "new",
  "d/added.js": "y",
  "c/.updating": "the app's",
  "file/is-folder.js": "y",
  folder: "is file",
};

test("a folder gets what the other has, and equal files stay the very same", async () => {
  const target = makeFolder("target", older);
  const { ino } = statSync(join(target, "same.dll"));
  await syncDirectoryPreservingIdentity(makeFolder("source", newer), target, policy);
  expect(await readAll(target)).toEqual(Object.fromEntries(Object.entries(newer).sort()));
  expect(statSync(join(target, "same.dll")).ino).toBe(ino);
  expect(() => statSync(join(target, "a"))).toThrow("ENOENT");
});

test("a merge that fails leaves the folder as it was", async () => {
  const target = makeFolder("undone", older);
  const source = makeFolder("broken", newer);
  // It can't be made where a link leads nowhere.
  symlinkSync(join(folder, "nowhere", "d"), join(target, "d"));
  const list = () => readdirSync(target, { recursive: true }).sort();
  const before = list();
  await expect(syncDirectoryPreservingIdentity(source, target, policy)).rejects.toThrow();
  expect(await readAll(target)).toEqual(Object.fromEntries(Object.entries(older).sort()));
  expect(list()).toEqual(before);
});
