import { mkdirSync, mkdtempDisposableSync, mkdtempSync, realpathSync, symlinkSync, writeFileSync } from "node:fs";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { expect, onTestFinished, test } from "vitest";
import { DaxelLumaroLocalization } from "#localization/DaxelLumaroLocalization.ts";
import { RootLocalization } from "#root/localization/RootLocalization.ts";
import { isValidAppId, resolveAppPath } from "./appPaths.ts";
import { createAppResources } from "./createAppResources.ts";
import { encodePng } from "./icons/png.ts";

test("an app's icon is its icon file, else the image that its configuration names, for the theme if there is one", async () => {
  using folder = mkdtempDisposableSync(join(tmpdir(), "icons-"));
  const images: Record<string, string> = {};
  const draw = (path: string) => {
    const image = encodePng(Buffer.alloc(4, Object.keys(images).length), 1, 1);
    writeFileSync(join(folder.path, path), image);
    images[`data:image/png;base64,${image.toString("base64")}`] = path;
  };
  const findIcon = async (id: string, icon?: string, theme?: string) => {
    const appFolder = join(folder.path, id);
    writeFileSync(join(appFolder, "app.config.json"), JSON.stringify({ appId: id, icon }));
    const options = {
      versions: { lumaro: "1.0.0" },
      apps: [{ id, version: "1.0.0", offlineModeSupported: true, folder: appFolder }],
    };
    return images[(await createAppResources(options).resolveAppIcon(options, id, theme)) ?? ""];
  };
  for (const id of ["own", "named", "outside"]) mkdirSync(join(folder.path, id));
  for (const path of ["own/icon.png", "own/logo.png", "named/logo.png", "named/logo-dark.png", "logo.png"]) draw(path);

  expect([
    await findIcon("own", "logo.png", "dark"),
    await findIcon("named", "logo.png", "dark"),
    await findIcon("named", "logo.png", "light"),
    await findIcon("outside", "../logo.png"),
  ]).toEqual(["own/icon.png", "named/logo-dark.png", "named/logo.png", undefined]);
});

test("the window of a startup app has the title that its configuration names, else the app's name", async () => {
  using folder = mkdtempDisposableSync(join(tmpdir(), "titles-"));
  mkdirSync(join(folder.path, "locales", "en"), { recursive: true });
  writeFileSync(
    join(folder.path, "locales", "en", "Own.json"),
    JSON.stringify({ name: "Roads", site: "Roads, north" }),
  );
  // Other tests may have left texts of their own.
  const { instance } = DaxelLumaroLocalization;
  DaxelLumaroLocalization.instance = undefined;
  onTestFinished(() => {
    DaxelLumaroLocalization.instance = instance;
  });
  await RootLocalization.initializeSingleton();
  const readTitle = async (instanceTitleKey?: string) => {
    // Configurations are read once.
    const appFolder = mkdtempSync(join(folder.path, "app-"));
    symlinkSync(join(folder.path, "locales"), join(appFolder, "locales"), "junction");
    const config = { appId: "own", displayNameKey: "Own:name", instanceTitleKey };
    writeFileSync(join(appFolder, "app.config.json"), JSON.stringify(config));
    const options = {
      versions: { lumaro: "1.0.0" },
      apps: [{ id: "own", version: "1.0.0", offlineModeSupported: true, folder: appFolder }],
    };
    return createAppResources(options).resolveInstanceTitle(options, "own");
  };
  expect([await readTitle(), await readTitle("Own:site"), await readTitle("site")]).toEqual([
    "Roads",
    "Roads, north",
    "Roads",
  ]);
});

test("the id of an app leads nowhere else", () => {
  using folder = mkdtempDisposableSync(join(tmpdir(), "apps-"));
  for (const name of ["apps/own", "other"]) mkdirSync(join(folder.path, name), { recursive: true });
  const find = (id: string) => resolveAppPath({}, id, join(folder.path, "apps"));
  expect(["own", "../other", "own/../../other", "."].map(find)).toEqual([
    realpathSync(join(folder.path, "apps/own")),
    undefined,
    undefined,
    undefined,
  ]);
  const ids = ["own", "", " own", "own ", "own.", ".own", "a/own", "a\\own", "own\n[x]", 5];
  expect(ids.filter(isValidAppId)).toEqual(["own"]);
});
