/*
 * Gathers the start values of the page from the backend's options, the window's settings and the
 * state of this process. The result holds only the listed environment variables, not the whole
 * environment.
 */
import type { BackendInitOptions } from "#common/host/BackendInitOptions.ts";
import {
  type FrontendInitOptions,
  frontendEnvironmentNames,
  type WindowSettings,
} from "#common/host/FrontendInitOptions.ts";
import { isDevToolsEnabled } from "#root/developer/DeveloperSupport.ts";
import { getBuildId, isPackaged, isPrerelease } from "#root/files/getLumaroVersion.ts";

/** What the page gets at its start. */
export async function createFrontendInitOptions(
  { applicationConfig, daxelId, versions, loggerLevels, services }: BackendInitOptions,
  windowSettings: WindowSettings,
): Promise<FrontendInitOptions> {
  // `flatMap` drops the empty array of an unset variable, so the page finds no key for it, instead
  // of a key with the value `undefined`.
  const env = frontendEnvironmentNames.flatMap((name) => {
    const value = process.env[name];
    return value === undefined ? [] : [[name, value]];
  });
  return {
    appConfig: applicationConfig,
    env: Object.fromEntries(env),
    daxelId,
    appIsPackaged: isPackaged(),
    isDevModeEnabled: await isDevToolsEnabled(),
    isPrerelease: isPrerelease(),
    versions: { lumaro: versions.lumaro, lumaroBuild: getBuildId() },
    language: windowSettings.language,
    platform: process.platform,
    amplitudeSessionId: Date.now(),
    windowSettings,
    loggerLevels,
    services,
  };
}
