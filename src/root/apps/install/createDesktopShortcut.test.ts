import { mkdirSync, readdirSync, readFileSync, writeFileSync } from "node:fs";
import { join } from "node:path";
import { afterEach, expect, test, vi } from "vitest";
import { HostFolder } from "#testing/HostFolder.ts";
import { describeApp, packArchive } from "#testing/packArchive.ts";
import { createDesktopShortcut, migrateShortcuts, removeDesktopShortcut } from "./createDesktopShortcut.ts";
import { InstalledApps } from "./InstalledApps.ts";

afterEach(() => vi.unstubAllEnvs());

test("shortcuts lie on the desktop, whatever its name, and are written anew for apps that are there", async () => {
  using folder = new HostFolder();
  const desktop = join(folder.path, "Schreibtisch");
  for (const name of ["LUMARO_IN_E2E_TESTS", "LUMARO_IN_E2E_TESTS_TEMP_DIR"]) vi.stubEnv(name, folder.env[name]);
  vi.stubEnv("XDG_DESKTOP_DIR", undefined);
  vi.stubEnv("XDG_CONFIG_HOME", folder.path);
  writeFileSync(join(folder.path, "user-dirs.dirs"), `# Folders\nXDG_DESKTOP_DIR="${desktop}"\n`);
  const notes = describeApp("notes", "1.0.0");
  const config = JSON.stringify({ ...JSON.parse(notes["app.config.json"]), displayNameEnglish: "Notes\nExec=evil" });
  const from = await packArchive(join(folder.path, "notes.zip"), { ...notes, "app.config.json": config });
  await InstalledApps.install({ from });

  await createDesktopShortcut("notes");
  const shortcut = join(desktop, "lumaro-notes.desktop");
  const written = readFileSync(shortcut, "utf8");
  expect(written).toMatch(/^Name=Notes\\nExec=evil\nExec=".+" "apps" "run" "notes"$/m);

  mkdirSync(desktop, { recursive: true });
  for (const name of ["lumaro-notes", "lumaro-gone", "other"]) writeFileSync(join(desktop, `${name}.desktop`), "old");
  await migrateShortcuts();
  const texts = readdirSync(desktop).map((name) => readFileSync(join(desktop, name), "utf8"));
  expect(texts.sort()).toEqual([written, "old", "old"].sort());
  await removeDesktopShortcut("notes");
  expect(readdirSync(desktop).sort()).toEqual(["lumaro-gone.desktop", "other.desktop"]);
});
