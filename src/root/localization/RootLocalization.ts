import { existsSync } from "node:fs";
import { readFile } from "node:fs/promises";
import { dirname, join } from "node:path";
import { LogCategory } from "#common/host/LogCategory.ts";
import { LANGUAGE_PREFERENCE_NAME } from "#common/host/preferenceNames.ts";
import { CorvaneError } from "#core/errors/CorvaneError.ts";
import { isRecord } from "#core/json/isRecord.ts";
import { Logger } from "#core/logging/Logger.ts";
import { DaxelLumaroLocalization } from "#localization/DaxelLumaroLocalization.ts";
import type { TranslationOptions } from "#localization/Localization.ts";
import { getProductFolder } from "#root/files/getProductFolder.ts";
import { UserPreferences } from "#root/preferences/UserPreferences.ts";

/** Loaded at the start of the root. Others are loaded when they are asked for. */
export const knownLocalizationNamespaces: string[] = ["DaxelLumaro"];

/** The texts of the root, and the files of texts that it reads for the pages. */
export class RootLocalization extends DaxelLumaroLocalization {
  /** Their `locales/` are searched in this order: no app takes the place of the product's own texts. */
  private static readonly textFolders = new Set([getProductFolder()]);

  /** Adds the texts of an app. */
  static addTextFolder(folder: string): void {
    RootLocalization.textFolders.add(folder);
  }

  /** Loads the product's texts once. Where it fails, there is no instance. */
  static async initializeSingleton(): Promise<void> {
    if (DaxelLumaroLocalization.instance) {
      const message = "RootLocalization: instance already initialized, skipping initialization";
      Logger.logTrace(LogCategory.Root, message);
      return;
    }
    try {
      const localization = new RootLocalization(RootLocalization._getLocalizationNamespace, {
        lng: getPreferredLanguage(),
        // The texts go to dialogs and terminals, not into a page's markup.
        interpolation: { escapeValue: false },
      });
      await localization.initialize([]);
      const message = "RootLocalization: instance initialized, registering known namespaces";
      Logger.logTrace(LogCategory.Root, message);
      DaxelLumaroLocalization.instance = localization;
    } catch (error) {
      const message = `RootLocalization: initialization failed: ${CorvaneError.getErrorMessage(error)}`;
      Logger.logError(LogCategory.Root, message);
      throw error;
    }
  }

  override initialize(namespaces: string[]): Promise<void> {
    if (this === DaxelLumaroLocalization.instance) {
      const message = "RootLocalization: instance already initialized, registering additional namespaces";
      Logger.logTrace(LogCategory.Root, message);
    }
    return super.initialize(namespaces);
  }

  /** The texts of one namespace in one language; an empty object when they can't be had. */
  static async _getLocalizationNamespace(language: string, namespace: string): Promise<Record<string, unknown>> {
    const localesPath = DaxelLumaroLocalization.loadLocalesPath(language, namespace);
    if (!localesPath) return {};
    const paths = Array.from(RootLocalization.textFolders, (folder) => join(folder, localesPath));
    const path = paths.find((file) => existsSync(file)) ?? paths[0];
    try {
      return await parseTexts(await readFile(path, "utf8"));
    } catch (error) {
      if (error instanceof Error && "code" in error && error.code === "ENOENT") {
        // There are no texts for "en-US" alone: they are those of "en".
        if (existsSync(dirname(path))) Logger.logInfo(LogCategory.Root, `Localization file not found: ${path}`);
      } else {
        const details = { error: CorvaneError.getErrorMessage(error) };
        Logger.logError(LogCategory.Root, `Failed to read localization file: ${path}`, details);
      }
      return {};
    }
  }

  /**
   * Returns a text for output to a console: always in English, which every console can show and scripts can rely on.
   */
  static override translateCli(key: string, options?: TranslationOptions): string {
    return RootLocalization.translate(key, { ...options, lng: "en" });
  }

  /** The text of a key; on any failure the options' default, else the key. */
  static safeTranslate(key: string, options?: TranslationOptions): string {
    try {
      return RootLocalization.translate(key, options);
    } catch (error) {
      const details = { error: CorvaneError.getErrorMessage(error) };
      Logger.logWarning(LogCategory.Root, `Failed to RootLocalization.translate key ${key}`, details);
      return options?.defaultValue ?? key;
    }
  }
}

/** The user's choice, else the language of the system. Needed before the preferences are read. */
export function getPreferredLanguage(): string {
  // This is ten times faster than all else that knows the language of the system.
  const { locale } = new Intl.PluralRules().resolvedOptions();
  const systemLanguage = locale === "und" ? "en" : locale;
  const prefix = process.env.VRNX_URL_PREFIX ?? "";
  const language = UserPreferences.readLumaroUserPreferenceForPrefix(LANGUAGE_PREFERENCE_NAME, systemLanguage, prefix);
  return typeof language === "string" && language ? language : systemLanguage;
}

/** Files of texts may have comments, trailing commas and keys without quotes. */
async function parseTexts(text: string): Promise<Record<string, unknown>> {
  let texts: unknown;
  try {
    texts = JSON.parse(text);
  } catch {
    // Loaded only now: the host's own files are plain JSON.
    const { default: JSON5 } = await import("json5");
    texts = JSON5.parse(text);
  }
  if (!isRecord(texts)) throw new TypeError("No object of texts");
  return texts;
}
