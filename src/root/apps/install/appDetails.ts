import { readFile } from "node:fs/promises";
import { join } from "node:path";
import { valid } from "semver";
import type { ApplicationConfig } from "#common/host/ApplicationConfig.ts";
import { appFiles } from "#common/host/appFiles.ts";
import { CorvaneError } from "#core/errors/CorvaneError.ts";
import { isRecord } from "#core/json/isRecord.ts";
import { isValidAppId } from "#root/apps/appPaths.ts";
import { fileExists } from "#root/files/FileHandlerIO.ts";
import { readZip } from "./readZip.ts";

/** What an app says of itself, from both of its files. */
export type AppDetails = ApplicationConfig & {
  readonly version: string;
  readonly publisher?: string;
  /** The lowest version of the host that the app works with. */
  readonly minLumaroVersion?: string;
};

/** Throws unless an id is valid. */
export function assertValidAppId(appId: unknown): asserts appId is string {
  if (isValidAppId(appId)) return;
  throw new Error(
    `Invalid appId '${appId}' in app.config.json. An appId must be a single directory name: it cannot be empty, ` +
      "contain a path separator, have leading or trailing whitespace, or end with a dot.",
  );
}

export async function getAppDetailsFromZip(from: string): Promise<AppDetails> {
  const zip = await readZip(from);
  const [config, manifest] = [await zip.read(appFiles.config), await zip.read(appFiles.manifest)];
  return toAppDetails(parseJson(appFiles.config, config), parseJson(appFiles.manifest, manifest));
}

/** `from` is the folder of an installed app, or that in which somebody develops it. */
export async function getAppDetailsFromDirectory(from: string): Promise<AppDetails> {
  const configPath = join(from, appFiles.config);
  if (!(await fileExists(configPath))) throw new Error(`No app.config.json found in the directory: ${from}`);
  const config: unknown = parseJson(configPath, await readFile(configPath, "utf8"));
  const manifestPath = join(from, appFiles.manifest);
  if (!(await fileExists(manifestPath))) throw new Error("No package.json found in the given directory.");
  return toAppDetails(config, parseJson(manifestPath, await readFile(manifestPath, "utf8")));
}

/** Some editors put a byte order mark in front; trimming takes it away. */
function parseJson(path: string, text: string): unknown {
  try {
    return JSON.parse(text.trim());
  } catch (error) {
    throw new Error(`${path} is no JSON: ${CorvaneError.getErrorMessage(error)}`, { cause: error });
  }
}

function toAppDetails(config: unknown, manifest: unknown): AppDetails {
  if (!isRecord(config) || !isRecord(manifest))
    throw new Error("The app's app.config.json and package.json must each hold an object");
  const { appId } = config;
  assertValidAppId(appId);
  const { version } = manifest;
  if (typeof version !== "string" || !valid(version))
    throw new Error(`The version of "${appId}" must be three numbers such as 1.4.0, not ${JSON.stringify(version)}`);
  return {
    ...config,
    appId,
    version,
    publisher: getText(manifest.author, "name") ?? getText(manifest.publisher, "name"),
    minLumaroVersion: getText(manifest.lumaroApp, "minLumaroVersion"),
  };
}

function getText(record: unknown, name: string): string | undefined {
  const text = isRecord(record) ? record[name] : undefined;
  return typeof text === "string" ? text : undefined;
}
