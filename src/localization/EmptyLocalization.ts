/*
 * Fulfils the contract of a localization without loading or keeping anything: lookups answer from
 * the key itself, and loads end at once.
 */
import type { Localization } from "./Localization.ts";

/** Returns the keys of texts without their namespaces. For processes that show nothing to people. */
export class EmptyLocalization implements Localization {
  async initialize(): Promise<void> {}

  getLocalizedString(key: string | string[]): string {
    const first = typeof key === "string" ? key : (key[0] ?? "");
    // "a:b:c" gives "b", as the limit drops the rest. "plain" has no path and comes back whole,
    // while "namespace:" gives an empty text.
    const [namespace, path] = first.split(":", 2);
    return path ?? namespace;
  }

  getEnglishString(_namespace: string, key: string | string[]): string {
    return this.getLocalizedString(key);
  }

  getLocalizedKeys(text: string): string {
    return text;
  }

  async registerNamespace(): Promise<void> {}

  unregisterNamespace(): void {}

  getNamespacePromise(): Promise<void> | undefined {
    return undefined;
  }

  getLanguageList(): readonly string[] {
    return [];
  }

  async changeLanguage(): Promise<void> {}
}
