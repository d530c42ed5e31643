import { LogCategory } from "#common/host/LogCategory.ts";
import { CorvaneError } from "#core/errors/CorvaneError.ts";
import { Logger } from "#core/logging/Logger.ts";
import { isLumaroInE2E } from "#root/files/getLumaroVersion.ts";

/** A client of the feature-flag service, made for one service key and one user. */
export interface FeatureFlagClient {
  /** Settles when the flags are known. */
  waitForInitialization(): Promise<void>;
  /** The flag's value for the user, or the default when the service doesn't know the flag. */
  variation(key: string, defaultValue: unknown): unknown;
  close(): Promise<void>;
}

/** How long the start waits for feature flags. */
const initializationTimeoutMs = 5000;

let client: FeatureFlagClient | undefined;
let initialization: Promise<void> | undefined;
/** The end of the last configuration: they never overlap. */
let configurations: Promise<unknown> = Promise.resolve();

/**
 * Replaces the client. Call it when the service key or the signed-in user has changed, with a function that gives
 * nothing while either is missing: every flag then has its default.
 */
export function configureLaunchDarklyClient(
  createClient: () => FeatureFlagClient | undefined | Promise<FeatureFlagClient>,
): Promise<void> {
  return runConfiguration(async () => {
    await closeClient();
    client = await createClient();
    if (!client) return;
    initialization = initialize(client);
    // The failure is reported to callers that ask for a flag; until then it isn't an unhandled rejection.
    initialization.catch(() => {});
  });
}

/** False before the first configuration, and after a client was given up. */
export function hasLaunchDarklyClient(): boolean {
  return client !== undefined;
}

/** The flag's value for the signed-in user, or the default. Waits for a configuration that is under way. */
export async function getFlagValue(key: string, defaultValue: unknown = false): Promise<unknown> {
  if (getFlagsOfTests().includes(key)) return true;
  await runConfiguration(async () => {});
  if (client) await waitForClientInitialization();
  if (!client) {
    const message = `LaunchDarkly client is not initialized. Returning default value for flag: ${key}`;
    Logger.logWarning(LogCategory.Root, message, { key, defaultValue });
    return defaultValue;
  }
  try {
    return await client.variation(key, defaultValue);
  } catch (error) {
    const details = { error: CorvaneError.getErrorMessage(error) };
    Logger.logError(LogCategory.Root, `Error retrieving LaunchDarkly flag value for key: ${key}`, details);
    return defaultValue;
  }
}

/** Never fails: without flags the client is given up. */
export async function waitForClientInitialization(): Promise<void> {
  const pending = initialization;
  if (!pending) return;
  try {
    await pending;
  } catch (error) {
    const details = { error: CorvaneError.getErrorMessage(error) };
    Logger.logError(LogCategory.Root, "LaunchDarkly initialization incomplete", details);
  }
  if (initialization === pending) initialization = undefined;
}

export function shutdownLaunchDarklyClient(): Promise<void> {
  return runConfiguration(closeClient);
}

function runConfiguration(task: () => Promise<void>): Promise<void> {
  const result = configurations.then(task);
  configurations = result.catch(() => {});
  return result;
}

async function initialize(newClient: FeatureFlagClient): Promise<void> {
  let timer: NodeJS.Timeout | undefined;
  try {
    const timeout = new Promise<never>((_, reject) => {
      const error = new Error(`No flags after ${initializationTimeoutMs} ms`);
      timer = setTimeout(reject, initializationTimeoutMs, error);
    });
    await Promise.race([newClient.waitForInitialization(), timeout]);
  } catch (error) {
    if (client === newClient) client = undefined;
    await newClient.close().catch(() => {});
    throw error;
  } finally {
    clearTimeout(timer);
  }
}

async function closeClient(): Promise<void> {
  if (initialization) {
    const message = "Waiting for LaunchDarkly client initialization to complete before shutting down.";
    Logger.logTrace(LogCategory.Root, message);
    await waitForClientInitialization();
  }
  if (!client) return;
  Logger.logTrace(LogCategory.Root, "Shutting down LaunchDarkly client");
  try {
    await client.close();
  } catch (error) {
    const details = { error: CorvaneError.getErrorMessage(error) };
    Logger.logError(LogCategory.Root, "Error during LaunchDarkly shut down", details);
  }
  client = undefined;
}

/** End-to-end tests switch flags on with a JSON list of their keys. */
function getFlagsOfTests(): unknown[] {
  const text = process.env.LUMARO_E2E_FEATURE_FLAGS;
  if (!text || !isLumaroInE2E()) return [];
  try {
    const flags: unknown = JSON.parse(text);
    if (Array.isArray(flags)) return flags;
  } catch {
    // Reported below, like any other text that is no list.
  }
  Logger.logWarning(LogCategory.Root, `LUMARO_E2E_FEATURE_FLAGS must be a JSON list of flag keys, not ${text}`);
  return [];
}
