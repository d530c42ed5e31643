import { useCallback, useEffect, useState } from "react";
import type { Localization, TranslationOptions } from "#localization/Localization.ts";
import { useLocalization } from "./LocalizationContext.ts";

export interface PackageTranslation {
  readonly namespace: string;
  /** Translates until the namespace is loaded; `undefined` where it can't. */
  readonly fallback: (key: string, options?: TranslationOptions) => string | undefined;
  /** The English texts by their keys, such as "tree.expand", for where `fallback` has none. */
  readonly defaults?: Readonly<Record<string, string>>;
}

/** The namespaces that are loaded: components that come later speak the user's language at once. */
const loaded = new WeakMap<Localization, Set<string>>();

/** Returns what translates the keys of a package. It changes when the texts of the app are loaded. */
export function usePackageTranslation({ namespace, fallback, defaults }: PackageTranslation): {
  readonly translate: (key: string, options?: TranslationOptions) => string;
} {
  const localization = useLocalization();
  const isLoaded = localization !== undefined && loaded.get(localization)?.has(namespace) === true;
  const [registered, setRegistered] = useState(isLoaded);
  useEffect(() => {
    setRegistered(isLoaded);
    if (!localization || isLoaded) return;
    let isWanted = true;
    // Without its texts the package keeps to the others.
    localization.registerNamespace(namespace).then(
      () => {
        loaded.set(localization, (loaded.get(localization) ?? new Set()).add(namespace));
        if (isWanted) setRegistered(true);
      },
      () => {},
    );
    return () => {
      isWanted = false;
    };
  }, [localization, namespace, isLoaded]);
  const translate = useCallback(
    (key: string, options?: TranslationOptions) => {
      if (localization && registered) return localization.getLocalizedString(`${namespace}:${key}`, options);
      return fallback(key, options) ?? insertValues(defaults?.[key] ?? key, options);
    },
    [localization, registered, namespace, fallback, defaults],
  );
  return { translate };
}

/** Puts values into a text where it has their names: "{{count, number}} found". */
export function insertValues(text: string, values: TranslationOptions = {}): string {
  return text.replaceAll(/{{(\w+)[^}]*}}/g, (_, name: string) => String(values[name] ?? ""));
}
