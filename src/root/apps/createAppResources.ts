import { existsSync } from "node:fs";
import { join, parse, sep } from "node:path";
import type { BackendInitOptions } from "#common/host/BackendInitOptions.ts";
import { LogCategory } from "#common/host/LogCategory.ts";
import { Logger } from "#core/logging/Logger.ts";
import type { AppResources } from "#root/HostServices.ts";
import { RootLocalization } from "#root/localization/RootLocalization.ts";
import {
  type AppOptions,
  getIconFileForPlatform,
  readAppConfig,
  resolveAppInstallationDirectory,
  resolveAppPath,
  resolvePaths,
} from "./appPaths.ts";
import { getNativeImage } from "./icons/getNativeImage.ts";

/** Titles, icons and files of the profile's apps. */
export function createAppResources(options: AppOptions): AppResources {
  return {
    resolveAppTitle,
    resolveInstanceTitle,
    resolveAppIcon,
    resolveThemedIconPath: async (initOptions, appId, theme) => {
      const path = resolveThemedIconPath(resolvePaths(initOptions, appId).appPath, theme);
      return path?.endsWith(".png") ? path : undefined;
    },
    resolveLumaroAppUrl,
    async registerAppLocalization(appIds) {
      for (const appId of appIds) {
        const folder = resolveAppPath(options, appId);
        if (folder) RootLocalization.addTextFolder(folder);
      }
    },
  };
}

/** In the user's language if the app has it, else in English; "" when it has no title. */
async function resolveAppTitle(initOptions: BackendInitOptions, appId: string): Promise<string> {
  const { appPath } = resolvePaths(initOptions, appId);
  const config = readAppConfig(appPath);
  const fallback = config?.displayNameEnglish?.trim() ?? "";
  return (await translateOfApp(appPath, config?.displayNameKey, fallback)) ?? fallback;
}

async function resolveInstanceTitle(initOptions: BackendInitOptions, appId: string): Promise<string> {
  const appTitle = await resolveAppTitle(initOptions, appId);
  const { appPath } = resolvePaths(initOptions, appId);
  const titleKey = readAppConfig(appPath)?.instanceTitleKey;
  if (!titleKey) return appTitle;
  const title = await translateOfApp(appPath, titleKey, appTitle);
  if (title === undefined)
    Logger.logError(
      LogCategory.Root,
      "instanceTitleKey is invalid, namespace not found. Please make sure correct format is used (namespace:key)",
      { titleKey },
    );
  return title ?? appTitle;
}

/** Returns a text that the app brings with it; `undefined` for a key that isn't "namespace:key". */
async function translateOfApp(appPath: string, textKey = "", defaultValue: string): Promise<string | undefined> {
  const [namespace, key] = textKey.split(":", 2);
  if (!namespace || !key) return undefined;
  RootLocalization.addTextFolder(appPath);
  await RootLocalization.instance?.registerNamespace(namespace);
  return RootLocalization.safeTranslate(textKey, { defaultValue });
}

/** The English title of an installed app, else its id. */
export function resolveEnglishAppTitle(appId: string): string {
  const installDir = resolveAppInstallationDirectory(appId);
  const appPath = installDir && resolveAppPath({}, appId, installDir);
  return (appPath && readAppConfig(appPath)?.displayNameEnglish?.trim()) || appId;
}

async function resolveAppIcon(
  initOptions: BackendInitOptions,
  appId: string,
  theme?: string,
): Promise<string | undefined> {
  const { appPath, iconPath } = resolvePaths(initOptions, appId);
  const themed = theme === "light" || theme === "dark" ? resolveThemedIconPath(appPath, theme) : undefined;
  const path = themed ?? iconPath;
  if (!existsSync(path)) Logger.logWarning(LogCategory.Common, `Icon file does not exist at path ${path}`);
  for (const candidate of [path, findIconOfAppConfig(appPath, theme)]) {
    const image = candidate && existsSync(candidate) ? await getNativeImage(candidate) : undefined;
    if (image) return `data:image/png;base64,${image.toString("base64")}`;
  }
  return undefined;
}

/** The image that an app's configuration names. Beside "logo.png" there may be a "logo-dark.png". */
function findIconOfAppConfig(appPath: string, theme = ""): string | undefined {
  const icon = readAppConfig(appPath)?.icon;
  if (typeof icon !== "string") return undefined;
  const { dir, name, ext } = parse(join(appPath, icon));
  const paths = [join(dir, `${name}-${theme}${ext}`), join(dir, `${name}${ext}`)];
  return paths.find((path) => path.startsWith(appPath + sep) && existsSync(path));
}

/** The icon file for a theme, else that for all. */
function resolveThemedIconPath(appPath: string, theme: "light" | "dark"): string | undefined {
  const names = [getIconFileForPlatform(theme), getIconFileForPlatform()];
  return names.map((name) => join(appPath, name)).find((path) => existsSync(path));
}

/** The file behind an address such as "lumaro-app://inspections/help.pdf". Throws for what isn't in the app's folder. */
function resolveLumaroAppUrl(url: string, initOptions: BackendInitOptions): string {
  const [, appId, path] = /^lumaro-app:\/\/([^/?#]+)\/([^?#]*)/.exec(url) ?? [];
  if (!appId) throw new Error(`${url} names no file of an app`);
  const { appPath } = resolvePaths(initOptions, decodeURIComponent(appId));
  const file = join(appPath, decodeURIComponent(path));
  if (!file.startsWith(appPath + sep)) throw new Error(`${url} leads out of the app's folder`);
  return file;
}
