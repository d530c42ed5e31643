import type { Localization, TranslationOptions } from "#localization/Localization.ts";
import { PackageTexts, type TextGroups, type Translate, usePackageTexts } from "./PackageTexts.ts";

/** A package of the user interface as a whole: where it finds its texts, and the names under which it logs. */
export class UiPackage<Groups extends TextGroups = TextGroups> {
  readonly packageName: string;
  private readonly texts: PackageTexts<Groups>;
  private localization: Localization | undefined;

  /** @param english the texts for when no others are loaded */
  constructor(localizationNamespace: string, packageName: string, english: Groups) {
    this.packageName = packageName;
    this.texts = new PackageTexts(localizationNamespace, english);
  }

  get localizationNamespace(): string {
    return this.texts.namespace;
  }

  get initialized(): boolean {
    return this.texts.initialized;
  }

  /** Translates the package's own texts. In a component, take it from `useTranslation`. */
  readonly useTranslation = (): { readonly translate: Translate<Groups> } => usePackageTexts(this.texts);

  /** Returns one of the package's own texts, which is English until the package is initialized. */
  getText: Translate<Groups> = (key, options) => this.texts.translate(key, options);

  /** Loads the package's texts. Until then it speaks English. */
  async initialize(source: Localization): Promise<void> {
    await this.texts.initialize(source);
    this.localization = source;
  }

  terminate(): void {
    this.texts.terminate();
    this.localization = undefined;
  }

  /** Translates a key of the package's namespace. Only once initialized. */
  translate(key: string, options?: TranslationOptions): string {
    const name = this.localizationNamespace;
    if (!this.localization) throw new Error(`${name}.translate was called before ${name}.initialize`);
    return this.localization.getLocalizedString(`${name}:${key}`, options);
  }

  /** Returns the log category of a component: its name, or an object of its class. */
  loggerCategory(source: string | object): string {
    return `${this.packageName}.${typeof source === "string" ? source : source.constructor.name}`;
  }
}
