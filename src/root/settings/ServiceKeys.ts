import { join } from "node:path";
import { LogCategory } from "#common/host/LogCategory.ts";
import { type LumaroApiKeys, lumaroApiKeyNames } from "#common/host/LumaroApiKeys.ts";
import { obfuscateStringForLogging } from "#common/host/obfuscateStringForLogging.ts";
import { CorvaneError } from "#core/errors/CorvaneError.ts";
import { QoEvent } from "#core/events/QoEvent.ts";
import { Logger } from "#core/logging/Logger.ts";
import { FileHandlerIO, fileExists } from "#root/files/FileHandlerIO.ts";
import { initializeLumaroDataDirs } from "#root/files/knownPaths.ts";
import type { ProfileReceivers } from "#root/ProfileReceivers.ts";
import type { ProductSettingsClient } from "./ProductSettingsClient.ts";

const tag = "LumaroApiKeys";
const keysSetting = { type: "Global/Setting", namespace: "LumaroApiKeys" };

export interface ServiceKeysOptions {
  /** Encrypts for the current user of the machine. */
  readonly safeStorage: { encryptString(text: string): Uint8Array; decryptString(bytes: Uint8Array): string };
  readonly settingsClient: Pick<ProductSettingsClient, "getSetting">;
  /** The active profile, whose processes get the keys. */
  getProfile(): ProfileReceivers | undefined;
}

/**
 * The service keys that the product settings service hands out. They are kept encrypted, so that the next start has
 * them at once, also offline. Nothing here fails its caller.
 */
export class ServiceKeys {
  /** Raised in the root with the keys, after the other processes were told. */
  readonly onLumaroApiKeysChanged = new QoEvent<(keys: LumaroApiKeys) => void>();
  private readonly options: ServiceKeysOptions;
  private deletion: Promise<void> = Promise.resolve();
  private current: LumaroApiKeys = {};

  constructor(options: ServiceKeysOptions) {
    this.options = options;
  }

  /** The keys in force; empty before the first ones came. */
  get keys(): LumaroApiKeys {
    return this.current;
  }

  /** Puts the keys of the last run in force. */
  async loadCached(): Promise<void> {
    const settings = await this.readCache();
    if (settings) this.putInForce(settings);
  }

  /** Asks the settings service for the keys. Call it after each sign-in. */
  async refresh(): Promise<void> {
    const settings = await this.options.settingsClient.getSetting(keysSetting);
    if (typeof settings !== "object" || settings === null) return;
    await this.writeCache(settings);
    this.putInForce(settings);
  }

  /** Hands the keys to the backend, the page and the listeners in the root. */
  notifySubscribers(keys: LumaroApiKeys): void {
    Logger.logInfo(LogCategory.Root, `${tag}: firing onLumaroApiKeysChanged`, () =>
      Object.fromEntries(lumaroApiKeyNames.map((name) => [name, obfuscateStringForLogging(keys[name])])),
    );
    const profile = this.options.getProfile();
    profile?.launchedBackend?.send.onLumaroApiKeysChanged(keys);
    profile?.launchedRenderer?.send.onLumaroApiKeysChanged(keys);
    this.onLumaroApiKeysChanged.raiseEvent(keys);
  }

  async writeCache(productSettings: object): Promise<void> {
    try {
      const encrypted = this.options.safeStorage.encryptString(JSON.stringify(productSettings));
      // A damaged file may still be on its way out: it mustn't take the new one with it.
      await this.deletion;
      await FileHandlerIO.writeFile(getCachePath(), Buffer.from(encrypted).toString("base64"), "utf8", 0o600);
      Logger.logTrace(LogCategory.Root, `${tag}: cached keys in SafeStorage`);
    } catch (error) {
      const details = { error: CorvaneError.getErrorMessage(error) };
      Logger.logWarning(LogCategory.Root, `${tag}: failed to cache keys`, details);
    }
  }

  /** The cached settings. A file that can't be read is deleted. */
  async readCache(): Promise<object | undefined> {
    const path = getCachePath();
    // The first start has none.
    if (!(await fileExists(path))) return undefined;
    try {
      const encrypted = Buffer.from(await FileHandlerIO.readFile(path), "base64");
      const settings: unknown = JSON.parse(this.options.safeStorage.decryptString(encrypted));
      if (typeof settings !== "object" || settings === null) throw new TypeError("The cache holds no object");
      if (Object.keys(settings).length > 0) {
        Logger.logTrace(LogCategory.Root, `${tag}: using cached keys from SafeStorage`);
      }
      return settings;
    } catch {
      // No details: a syntax error would quote the keys.
      Logger.logWarning(LogCategory.Root, `${tag}: failed to read cached keys`);
      this.deletion = FileHandlerIO.deleteFile(path).catch((error: unknown) => {
        const details = { error: CorvaneError.getErrorMessage(error) };
        Logger.logWarning(LogCategory.Root, `${tag}: failed to delete corrupted cache file`, details);
      });
      return undefined;
    }
  }

  private putInForce(settings: object): void {
    const values = new Map<string, unknown>(Object.entries(settings));
    const keys: { -readonly [Name in keyof LumaroApiKeys]: string } = {};
    for (const name of lumaroApiKeyNames) {
      const value = values.get(name);
      if (typeof value === "string" && value) keys[name] = value;
    }
    if (lumaroApiKeyNames.every((name) => keys[name] === this.current[name])) return;
    this.current = keys;
    this.notifySubscribers(keys);
  }
}

/** Every environment has keys of its own. */
function getCachePath(): string {
  const environment = process.env.VRNX_URL_PREFIX?.slice(0, -1);
  const name = environment ? `apiKeys.${environment}` : "apiKeys";
  return join(initializeLumaroDataDirs().versionedLumaroBaseDataDir, name);
}
