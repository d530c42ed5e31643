import type { Localization, TranslationOptions } from "#localization/Localization.ts";
import { insertValues, usePackageTranslation } from "./usePackageTranslation.ts";

/** A file of texts: groups within groups, with texts at their ends. */
export interface TextGroups {
  readonly [name: string]: string | TextGroups;
}

/** The keys of a file of texts, "dialog.close". The forms of a text for one and for several have one key. */
export type TextKey<Groups> = {
  [Name in keyof Groups & string]: Groups[Name] extends string ? WithoutForm<Name> : `${Name}.${TextKey<Groups[Name]>}`;
}[keyof Groups & string];

type WithoutForm<Name extends string> = Name extends `${infer Start}_${"zero" | "one" | "other"}` ? Start : Name;

export type Translate<Groups> = (key: TextKey<Groups>, options?: TranslationOptions) => string;

/**
 * The texts of one package of components. Until those in the user's language are loaded, they are English.
 *
 *     export const frameworkTexts = new PackageTexts("UiFramework", english);
 *     frameworkTexts.translate("dialog.close");
 */
export class PackageTexts<Groups extends TextGroups> {
  readonly namespace: string;
  private readonly english: Groups;
  private localization: Localization | undefined;

  constructor(namespace: string, english: Groups) {
    this.namespace = namespace;
    this.english = english;
  }

  get initialized(): boolean {
    return this.localization !== undefined;
  }

  async initialize(localization: Localization): Promise<void> {
    await localization.registerNamespace(this.namespace);
    this.localization = localization;
  }

  terminate(): void {
    this.localization?.unregisterNamespace(this.namespace);
    this.localization = undefined;
  }

  /** Returns a text with the values of the options in it. `count` chooses between the forms for one and for several. */
  readonly translate: Translate<Groups> = (key, options) =>
    this.localization?.getLocalizedString(`${this.namespace}:${key}`, options) ??
    insertValues(findText(this.english, key, options?.count) ?? key, options);
}

/** Returns what translates the texts of a package in a component. It changes when the texts of the app are loaded. */
export function usePackageTexts<Groups extends TextGroups>({
  namespace,
  translate,
}: PackageTexts<Groups>): {
  readonly translate: Translate<Groups>;
} {
  return usePackageTranslation({ namespace, fallback: translate as (key: string) => string });
}

const english = new Intl.PluralRules("en");

export function findText(groups: TextGroups, key: string, count: unknown): string | undefined {
  const path = key.split(".");
  const name = path.pop() ?? "";
  let group: string | TextGroups | undefined = groups;
  for (const step of path) group = typeof group === "object" ? group[step] : undefined;
  if (typeof group !== "object") return undefined;
  const forms = typeof count === "number" ? [count === 0 && "zero", english.select(count)] : [];
  const text = forms.map((form) => group[`${name}_${form}`]).find((found) => found !== undefined) ?? group[name];
  return typeof text === "string" ? text : undefined;
}
