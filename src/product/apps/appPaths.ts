import { appFiles, lumaroAppOutDir, lumaroAppPath } from "#common/host/appFiles.ts";
import { CorvaneError } from "#core/errors/CorvaneError.ts";

/** Where the page finds the files of an app. */
export interface AppPaths {
  readonly appId: string;
  readonly frontendBundlePath: string;
  readonly frontendCssBundlePath: string;
  readonly manifestPath: string;
  readonly appConfigPath: string;
  readonly distPath: string;
}

/** Doesn't check whether there is such an app. */
export function resolveAppPaths(appId: string): AppPaths {
  const folder = `${lumaroAppPath}/${encodeURIComponent(appId)}`;
  return {
    appId,
    frontendBundlePath: `${folder}/${appFiles.frontendBundle}`,
    frontendCssBundlePath: `${folder}/${appFiles.frontendStyles}`,
    manifestPath: `${folder}/${appFiles.manifest}`,
    appConfigPath: `${folder}/${appFiles.config}`,
    distPath: `${folder}/${lumaroAppOutDir}`,
  };
}

/** A file of an app that can't be read. */
export class LumaroAppProtocolError extends Error {
  readonly url: string;

  constructor(url: string, cause: unknown) {
    super(CorvaneError.getErrorMessage(cause), { cause });
    this.name = "LumaroAppProtocolError";
    this.url = url;
  }
}

/** Reads a JSON file of an app, by one of its paths. */
export async function fetchLumaroAppJson(url: string): Promise<unknown> {
  try {
    const response = await fetch(url);
    if (!response.ok) throw new Error(`Failed to fetch from ${url}: ${response.status} ${response.statusText}`);
    return await response.json();
  } catch (error) {
    throw new LumaroAppProtocolError(url, error);
  }
}
