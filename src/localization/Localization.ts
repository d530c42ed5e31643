/** Values to put into a text, and how to look it up. */
export interface TranslationOptions {
  /** The answer when the key is missing. */
  defaultValue?: string;
  /** The language for this call. */
  lng?: string;
  [value: string]: unknown;
}

/**
 * Translates texts by keys, "VarnixJs:Properties.Angle": a namespace, and a path in its file of texts.
 * Without a namespace, the key is one of the default namespace.
 */
export interface Localization {
  /** Starts the service and loads the namespaces. */
  initialize(namespaces: string[]): Promise<void>;
  /** The text of the key, or of the first of several keys that has one. */
  getLocalizedString(key: string | string[], options?: TranslationOptions): string;
  getEnglishString(namespace: string, key: string | string[], options?: TranslationOptions): string;
  /** The text with the translation in place of each "%{namespace:key}". */
  getLocalizedKeys(text: string): string;
  /** Done when the texts of the namespace are loaded. */
  registerNamespace(namespace: string): Promise<void>;
  /** Forgets the texts of the namespace. */
  unregisterNamespace(namespace: string): void;
  /** The load of a registered namespace, running or done. */
  getNamespacePromise(namespace: string): Promise<void> | undefined;
  /** The languages in which texts are looked up, the first one first. */
  getLanguageList(): readonly string[];
  changeLanguage(language: string): Promise<void>;
}
