import { join, resolve } from "node:path";
import type { ApplicationConfig } from "#common/host/ApplicationConfig.ts";
import { appFiles } from "#common/host/appFiles.ts";
import type { BackendInitOptions } from "#common/host/BackendInitOptions.ts";
import type { SessionApp } from "#common/host/SessionApp.ts";
import { fileExists } from "#root/files/FileHandlerIO.ts";
import { hungPlugins } from "#root/windows/hungPlugins.ts";
import { type AppDetails, getAppDetailsFromDirectory } from "./install/appDetails.ts";
import { InstalledApps } from "./install/InstalledApps.ts";

type FoundApp = AppDetails & { readonly folder: string };

/**
 * Finds what a profile runs: all installed apps, and those of the given folders in place of their installed versions. Throws
 * when the startup app isn't among them, or a folder holds no app that is built.
 */
export async function findSessionApps(
  startupAppId: string | undefined,
  localAppFolders: readonly string[] = [],
): Promise<Pick<BackendInitOptions, "apps" | "applicationConfig" | "localAppOverrides">> {
  const localAppOverrides = localAppFolders.map((folder) => resolve(folder));
  const local = await Promise.all(localAppOverrides.map(readLocalApp));
  const found = new Map<string, FoundApp>();
  for (const app of [...local, ...(await InstalledApps.list())]) if (!found.has(app.appId)) found.set(app.appId, app);
  const startupApp = startupAppId === undefined ? undefined : found.get(startupAppId);
  if (startupAppId !== undefined && !startupApp) throw new Error(`App "${startupAppId}" not found.`);
  const plugins = [...found.values()].filter((app) => app !== startupApp);
  return {
    apps: [...(startupApp ? [startupApp] : []), ...plugins].map(toSessionApp),
    applicationConfig: startupApp && toConfig(startupApp),
    localAppOverrides,
  };
}

async function readLocalApp(folder: string): Promise<FoundApp> {
  const details = await getAppDetailsFromDirectory(folder);
  const bundle = join(folder, appFiles.frontendBundle);
  // People tend to give the folder of the sources.
  if (!(await fileExists(bundle)))
    throw new Error(`There is no ${bundle}: build the app "${details.appId}", and give the folder with its bundles`);
  return { ...details, folder };
}

function toSessionApp({ appId, version, connectivity, folder }: FoundApp): SessionApp {
  return {
    id: appId,
    version,
    offlineModeSupported: connectivity?.offlineModeSupported === true,
    folder,
    hasHung: hungPlugins.has(folder),
  };
}

function toConfig({ folder: _, ...config }: FoundApp): ApplicationConfig {
  return config;
}
