import type { Localization, TranslationOptions } from "#localization/Localization.ts";
import { insertValues, usePackageTranslation } from "./usePackageTranslation.ts";

/** A package of the user interface as a whole: where it finds its texts, and the names under which it logs. */
export class UiPackage<Key extends string = string> {
  readonly localizationNamespace: string;
  readonly packageName: string;
  /** Translates the package's own texts. In a component, take it from `useTranslation`. */
  readonly useTranslation: () => { readonly translate: (key: Key, options?: TranslationOptions) => string };
  private readonly englishTexts: Readonly<Record<Key, string>>;
  private localization: Localization | undefined;

  /** @param englishTexts the texts by their keys, for when no others are loaded */
  constructor(localizationNamespace: string, packageName: string, englishTexts: Readonly<Record<Key, string>>) {
    this.localizationNamespace = localizationNamespace;
    this.packageName = packageName;
    this.englishTexts = englishTexts;
    const fallback = (key: string, values?: TranslationOptions) =>
      this.initialized ? this.translate(key, values) : undefined;
    const options = { namespace: localizationNamespace, fallback, defaults: englishTexts };
    this.useTranslation = () => usePackageTranslation(options);
  }

  get initialized(): boolean {
    return this.localization !== undefined;
  }

  /** Loads the package's texts. Until then it speaks English. */
  async initialize(source: Localization): Promise<void> {
    await source.registerNamespace(this.localizationNamespace);
    this.localization = source;
  }

  terminate(): void {
    this.localization?.unregisterNamespace(this.localizationNamespace);
    this.localization = undefined;
  }

  /** Translates a key of the package's namespace. Only once initialized. */
  translate(key: string, options?: TranslationOptions): string {
    const name = this.localizationNamespace;
    if (!this.localization) throw new Error(`${name}.translate was called before ${name}.initialize`);
    return this.localization.getLocalizedString(`${name}:${key}`, options);
  }

  /** Returns one of the package's own texts, which is English until the package is initialized. */
  getText(key: Key, options?: TranslationOptions): string {
    return this.initialized ? this.translate(key, options) : insertValues(this.englishTexts[key], options);
  }

  /** Returns the log category of a component: its name, or an object of its class. */
  loggerCategory(source: string | object): string {
    return `${this.packageName}.${typeof source === "string" ? source : source.constructor.name}`;
  }
}
