import { existsSync, readFileSync, realpathSync } from "node:fs";
import { basename, join, win32 } from "node:path";
import type { ApplicationConfig } from "#common/host/ApplicationConfig.ts";
import { appFiles, lumaroAppOutDir } from "#common/host/appFiles.ts";
import type { BackendInitOptions } from "#common/host/BackendInitOptions.ts";
import { LogCategory } from "#common/host/LogCategory.ts";
import { isRecord } from "#core/json/isRecord.ts";
import { Logger } from "#core/logging/Logger.ts";
import { knownPaths } from "#root/files/knownPaths.ts";

export type AppOptions = Pick<BackendInitOptions, "apps" | "localAppOverrides">;

/** Where the files of an app are. */
export interface AppPaths {
  readonly appId: string;
  readonly appPath: string;
  readonly manifestPath: string;
  readonly distPath: string;
  readonly assetsPath: string;
  readonly backendBundlePath: string;
  readonly iconPath: string;
}

const jsonCache = new Map<string, Readonly<Record<string, unknown>>>();

/** What a "package.json" or "app.config.json" holds; `undefined` when it can't be read. Each is read once. */
export function readJsonCached(filePath: string): Readonly<Record<string, unknown>> | undefined {
  if (!filePath.endsWith(appFiles.manifest) && !filePath.endsWith(appFiles.config)) {
    Logger.logTrace(LogCategory.Root, "readJsonCached doesn't support the given file type", { filePath });
    return undefined;
  }
  const cached = jsonCache.get(filePath);
  if (cached) return cached;
  try {
    // Without the byte order mark that some editors write.
    const json: unknown = JSON.parse(readFileSync(filePath, "utf8").trim());
    if (!isRecord(json)) return undefined;
    jsonCache.set(filePath, json);
    return json;
  } catch {
    return undefined;
  }
}

export function readAppConfig(appPath: string): ApplicationConfig | undefined {
  const config = readJsonCached(join(appPath, appFiles.config));
  return typeof config?.appId === "string" ? { ...config, appId: config.appId } : undefined;
}

/** Whether an id is the name of a single folder, which installing the app may replace. */
export function isValidAppId(appId: unknown): appId is string {
  return (
    typeof appId === "string" &&
    appId !== "" &&
    appId === appId.trim() &&
    // Windows drops the last dot, and what begins with one belongs to the installation itself.
    !appId.endsWith(".") &&
    !appId.startsWith(".") &&
    basename(appId) === appId &&
    win32.basename(appId) === appId &&
    // biome-ignore lint/suspicious/noControlCharactersInRegex: they would add lines to the app's shortcut.
    !/[\x00-\x1f\x7f]/.test(appId)
  );
}

/** The installation folder that holds an app. */
export function resolveAppInstallationDirectory(appId: string): string | undefined {
  if (!isValidAppId(appId)) return undefined;
  return [knownPaths.appInstallDir, knownPaths.oldAppInstallDir].find((folder) => existsSync(join(folder, appId)));
}

/** The folder of the version that the profile runs, else that of the installed one. */
export function resolveAppPath({ apps = [] }: AppOptions, appId: string, appInstallDir?: string): string | undefined {
  const running = apps.find(({ id }) => id === appId);
  if (running) return running.folder;
  // Others would lead out of the installation folder.
  if (!isValidAppId(appId)) return undefined;
  const installDir = appInstallDir ?? resolveAppInstallationDirectory(appId);
  const link = installDir && join(installDir, appId);
  // The link may lead elsewhere at any time.
  return link && existsSync(link) ? realpathSync(link) : undefined;
}

/** Throws for an app that isn't there. */
export function resolvePaths(options: AppOptions, appId: string): AppPaths {
  const appPath = resolveAppPath(options, appId);
  if (!appPath) throw new Error(`App "${appId}" not found.`);
  const distPath = join(appPath, lumaroAppOutDir);
  return {
    appId,
    appPath,
    manifestPath: join(appPath, appFiles.manifest),
    distPath,
    assetsPath: join(distPath, "assets"),
    backendBundlePath: join(appPath, appFiles.backendBundle),
    iconPath: join(appPath, getIconFileForPlatform()),
  };
}

/** The name of an app's icon file, which may be there for each theme too. */
export function getIconFileForPlatform(theme?: "light" | "dark"): string {
  const extensions: Partial<Record<NodeJS.Platform, string>> = { win32: "ico", darwin: "icns" };
  return `icon${theme ? `-${theme}` : ""}.${extensions[process.platform] ?? "png"}`;
}

/** Leaves out what is loaded from a developer's folder: the marketplace has no say in it. */
export function excludeLocalOverrideApps(
  { apps = [], localAppOverrides = [] }: AppOptions,
  appIds: readonly string[],
): string[] {
  const local = new Set(apps.filter(({ folder }) => localAppOverrides.includes(folder)).map(({ id }) => id));
  return appIds.filter((appId) => {
    if (local.has(appId))
      Logger.logInfo(LogCategory.Common, `Skipping locally-loaded app '${appId}' for marketplace updates.`);
    return !local.has(appId);
  });
}
