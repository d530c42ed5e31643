import { isDevToolsEnabled } from "#root/developer/DeveloperSupport.ts";
import { getBuildId, isPrerelease } from "#root/files/getLumaroVersion.ts";
import { postTelemetry } from "#root/telemetry/TelemetrySink.ts";
import type { InstallResult } from "./InstalledApps.ts";

/** Records that an app was installed or updated. `source` says what for, such as "command". */
export async function postInstallTelemetry(
  { appId, version, previousVersion }: InstallResult,
  source: string,
): Promise<void> {
  const isUpdate = previousVersion !== undefined && previousVersion !== version;
  const additionalProperties = {
    appId,
    newVersion: version,
    source,
    buildId: getBuildId(),
    prerelease: isPrerelease(),
    devMode: await isDevToolsEnabled(),
    ...(isUpdate && { oldVersion: previousVersion }),
  };
  const eventName = isUpdate ? "DaxelLumaro.AppUpdated" : "DaxelLumaro.AppInstalled";
  postTelemetry({ eventName, additionalProperties }, "root");
}
