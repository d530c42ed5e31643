import { mkdtempDisposable, readdir, writeFile } from "node:fs/promises";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { afterEach, expect, test, vi } from "vitest";
import { THEME_PREFERENCE_NAME } from "#common/host/preferenceNames.ts";
import { FileHandlerError } from "#root/files/FileHandlerError.ts";
import { JSONFileHandler } from "#root/files/JSONFileHandler.ts";
import { UserPreferences } from "./UserPreferences.ts";

const defaults = {
  "General/theme": "os",
  "General/unitSystem": "Metric",
  "General/windowLayout": "remembered",
  "UserInterface/autoHideUI": false,
  "UserInterface/autoCollapseUnpinnedPanels": true,
  "Performance/forceHighPerformanceGPU": false,
};

afterEach(() => {
  vi.unstubAllEnvs();
});

test.each([
  ["missing", undefined, {}, []],
  ["valid", '{"General/theme": "dark"}', { "General/theme": "dark" }, ["userPreferences.json"]],
  [
    "broken by hand",
    '{"General/theme": "dark",}',
    { "General/theme": "dark" },
    ["userPreferences.json", "userPreferences.json.bak"],
  ],
  ["half written", '{"General/unitSystem": "Imperial", "General/theme": "da', {}, ["userPreferences.json.bak"]],
  ["no JSON", "theme: dark", {}, ["userPreferences.json.bak"]],
  ["no object", "[]", {}, ["userPreferences.json.bak"]],
  ["filled with invalid values", '{"General/theme": "pink", "General/unitSystem": null}', {}, ["userPreferences.json"]],
])("a stored file that is %s", async (_, text, changes, files) => {
  await using folder = await mkdtempDisposable(join(tmpdir(), "lumaro-"));
  vi.stubEnv("VRNX_URL_PREFIX", undefined);
  if (text !== undefined) await writeFile(join(folder.path, "userPreferences.json"), text);
  UserPreferences.initialize({ preferencesDir: folder.path });
  expect(UserPreferences.userPreferences).toEqual({ ...defaults, ...changes });
  expect(await readdir(folder.path)).toEqual(files);
});

test("a stored file that can't be read for a moment stays where it is", async () => {
  await using folder = await mkdtempDisposable(join(tmpdir(), "lumaro-"));
  vi.stubEnv("VRNX_URL_PREFIX", undefined);
  const path = join(folder.path, "userPreferences.json");
  await writeFile(path, '{"General/theme": "dark"}');
  UserPreferences.initialize({ preferencesDir: folder.path });
  const read = vi.spyOn(JSONFileHandler.prototype, "readSync");
  read.mockImplementationOnce(() => {
    throw new FileHandlerError("file-access-error", { path });
  });
  expect(UserPreferences.userPreferences).toEqual(defaults);
  expect(UserPreferences.userPreferences).toMatchObject({ "General/theme": "dark" });
  expect(await readdir(folder.path)).toEqual(["userPreferences.json"]);
});

test("changes are stored beside what the file has, all of them or none", async () => {
  await using folder = await mkdtempDisposable(join(tmpdir(), "lumaro-"));
  vi.stubEnv("VRNX_URL_PREFIX", undefined);
  const options = { preferencesDir: join(folder.path, "new") };
  UserPreferences.initialize(options);
  UserPreferences.saveUserPreferences({ "General/theme": "dark", "General/language": "ja" });
  const attempt = (changes: object) => () => UserPreferences.saveUserPreferences({ "General/theme": null, ...changes });
  expect(attempt({ "General/language": "xx" })).toThrow('"General/language" can\'t be "xx"');
  expect(attempt({ "General/colour": "red" })).toThrow('Unknown preference "General/colour"');
  UserPreferences.saveUserPreferences({ "General/language": null, "General/unitSystem": "Imperial" });
  UserPreferences.initialize(options);
  expect(UserPreferences.storedUserPreferences).toEqual({ "General/theme": "dark", "General/unitSystem": "Imperial" });
});

test("every environment has a file of its own", async () => {
  await using folder = await mkdtempDisposable(join(tmpdir(), "lumaro-"));
  const options = { preferencesDir: folder.path };
  await writeFile(join(folder.path, "userPreferences.qa.json"), '{"General/theme": "dark", "General/language": null}');
  const read = UserPreferences.readLumaroUserPreferenceForPrefix;
  expect(read(THEME_PREFERENCE_NAME, "light", "qa-", options)).toBe("dark");
  expect(read(THEME_PREFERENCE_NAME, "light", "dev-", options)).toBe("light");
  expect(read("General/language", "en", "qa-", options)).toBe("en");
  vi.stubEnv("VRNX_URL_PREFIX", "qa-");
  UserPreferences.initialize(options);
  expect(UserPreferences.getLumaroUserPreference(THEME_PREFERENCE_NAME)).toBe("dark");
});
