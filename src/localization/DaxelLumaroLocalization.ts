import type { InitOptions } from "i18next";
import { DaxelLocalization } from "./DaxelLocalization.ts";
import type { TranslationOptions } from "./Localization.ts";
import { createNamespaceLoader, type ReadNamespace } from "./NamespaceLoader.ts";

/** The product's own texts; keys without a namespace belong to it. */
const productNamespace = "DaxelLumaro";

/**
 * The product's translations. Each process has one `instance`, which it sets once its texts are loaded,
 * and gives the function that reads files of texts there.
 */
export class DaxelLumaroLocalization extends DaxelLocalization {
  static instance: DaxelLumaroLocalization | undefined;

  constructor(readNamespace: ReadNamespace, initOptions?: InitOptions) {
    // There is one English. Its regions have no files.
    const load = /^en\b/.test(initOptions?.lng ?? "") ? "languageOnly" : "all";
    super({
      initOptions: { defaultNS: productNamespace, load, ...initOptions },
      backendPlugin: createNamespaceLoader(readNamespace),
    });
  }

  /** On the instance of a process this only adds the namespaces: its texts are in use. */
  override initialize(namespaces: string[]): Promise<void> {
    if (this !== DaxelLumaroLocalization.instance) return super.initialize(namespaces);
    return this.registerNamespaces(namespaces);
  }

  /** The text of a key in the current language, with the options' values put in. */
  static translate(key: string | string[], options?: TranslationOptions): string {
    return requireInstance().getLocalizedString(key, options);
  }

  /**
   * Returns a text for output to a console: always in English, which every console can show and scripts can rely on.
   */
  static translateCli(key: string): string {
    const [namespace, path] = key.includes(":") ? key.split(":", 2) : [productNamespace, key];
    return requireInstance().getEnglishString(namespace, path);
  }

  /** Where the texts of a namespace lie, below the folder of the product; `undefined` for what can't be a file there. */
  static loadLocalesPath(language: string, namespace: string): string | undefined {
    const isPlain = [language, namespace].every((name) => /^[\w-]+$/.test(name));
    return isPlain ? `locales/${language}/${namespace}.json` : undefined;
  }
}

function requireInstance(): DaxelLumaroLocalization {
  if (DaxelLumaroLocalization.instance === undefined) throw new Error("The texts of the product are not loaded yet.");
  return DaxelLumaroLocalization.instance;
}
