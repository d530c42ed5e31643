import {
  type BackendModule,
  createInstance,
  type InitOptions,
  type i18n,
  type LanguageDetectorAsyncModule,
  type LanguageDetectorModule,
} from "i18next";
import type { Localization, TranslationOptions } from "./Localization.ts";
import { NamespaceLoader, type NamespaceLoaderOptions } from "./NamespaceLoader.ts";
import { type LanguageDetectorOptions, PageLanguageDetector } from "./PageLanguageDetector.ts";
import { TranslationLogger } from "./TranslationLogger.ts";

export interface LocalizationOptions {
  /** Where the files of texts are, with {{lng}} for the language and {{ns}} for the namespace. */
  urlTemplate?: string;
  backendHttpOptions?: NamespaceLoaderOptions;
  detectorOptions?: LanguageDetectorOptions;
  /** Settings of the translation engine; they win over all others. */
  initOptions?: InitOptions;
  /** Finds the language in place of the usual detector. */
  detectorPlugin?: LanguageDetectorModule | LanguageDetectorAsyncModule;
  /** Reads files of texts in place of the usual loader; `createNamespaceLoader` makes one from a function. */
  backendPlugin?: BackendModule;
}

/** Translates with an engine of its own, whose texts come from one file for each namespace and language. */
export class DaxelLocalization implements Localization {
  protected readonly engine: i18n = createInstance();
  private readonly settings: InitOptions;
  private initialization?: Promise<void>;
  private readonly loads = new Map<string, Promise<void>>();

  constructor(options: LocalizationOptions = {}) {
    this.settings = {
      interpolation: { escapeValue: true },
      fallbackLng: "en",
      maxRetries: 1,
      // A key of a group of texts is a mistake of the caller, not a text to show.
      returnedObjectHandler: () => undefined,
      backend: {
        loadPath: options.urlTemplate ?? "locales/{{lng}}/{{ns}}.json",
        crossDomain: true,
        ...options.backendHttpOptions,
      },
      detection: options.detectorOptions,
      ...options.initOptions,
    };
    this.engine
      .use(options.detectorPlugin ?? new PageLanguageDetector())
      .use(options.backendPlugin ?? new NamespaceLoader())
      .use(new TranslationLogger());
  }

  get isInitialized(): boolean {
    return this.engine.isInitialized;
  }

  /** The current language; `undefined` before the service is initialized. */
  get language(): string | undefined {
    return this.engine.language;
  }

  /** The language that the texts are in: that of the fallback if the current one has none. `undefined` until they are loaded. */
  get textLanguage(): string | undefined {
    return this.engine.resolvedLanguage;
  }

  initialize(namespaces: string[]): Promise<void> {
    const { ns = [], defaultNS } = this.settings;
    const all = new Set([...namespaces, ...(typeof ns === "string" ? [ns] : ns)]);
    const defaultNamespace = defaultNS ?? namespaces[0];
    if (typeof defaultNamespace === "string") all.add(defaultNamespace);

    const loading = this.engine
      .init({ ...this.settings, ns: Array.from(all), defaultNS: defaultNamespace })
      .then(() => undefined);
    this.initialization = loading;
    for (const namespace of namespaces) this.loads.set(namespace, loading);
    return loading;
  }

  getLocalizedString(key: string | string[], options?: TranslationOptions): string {
    checkAsksForText(options);
    const text: unknown = this.engine.t(key, options);
    if (typeof text !== "string") throw new Error("Translation key(s) string not found");
    return text;
  }

  getEnglishString(namespace: string, key: string | string[], options?: TranslationOptions): string {
    checkAsksForText(options);
    // The namespace goes before the key: what stands before a colon in the key would count as one.
    const keys = [key].flat().map((name) => `${namespace}:${name}`);
    const text: unknown = this.engine.t(keys, { ...options, lng: "en" });
    if (typeof text !== "string") throw new Error("Translation key(s) not found");
    return text;
  }

  getLocalizedKeys(text: string): string {
    return text.replace(/%\{([^{}]+)\}/g, (_, key: string) => this.getLocalizedString(key));
  }

  registerNamespace(namespace: string): Promise<void> {
    const known = this.loads.get(namespace);
    if (known !== undefined) return known;
    if (this.initialization === undefined)
      return Promise.reject(
        new Error(`The localization must be initialized before the namespace "${namespace}" is registered.`),
      );
    // The engine knows its languages only once it is initialized.
    const load = this.initialization.then(() => this.engine.loadNamespaces(namespace));
    this.loads.set(namespace, load);
    return load;
  }

  async registerNamespaces(namespaces: readonly string[]): Promise<void> {
    await Promise.all(namespaces.map((namespace) => this.registerNamespace(namespace)));
  }

  unregisterNamespace(namespace: string): void {
    this.loads.delete(namespace);
    if (this.initialization === undefined) return;
    const { engine } = this;
    for (const language of Object.keys(engine.store.data)) engine.removeResourceBundle(language, namespace);
    // The engine loads every namespace of this list again with each change of the language.
    const { ns } = engine.options;
    if (Array.isArray(ns)) engine.options.ns = ns.filter((present) => present !== namespace);
  }

  getNamespacePromise(namespace: string): Promise<void> | undefined {
    return this.loads.get(namespace);
  }

  getLanguageList(): readonly string[] {
    return this.engine.languages ?? [];
  }

  async changeLanguage(language: string): Promise<void> {
    await this.engine.changeLanguage(language);
  }
}

function checkAsksForText(options: TranslationOptions | undefined): void {
  if (options?.returnDetails || options?.returnObjects)
    throw new Error("Translation key must map to a string, but the given options will result in an object");
}
