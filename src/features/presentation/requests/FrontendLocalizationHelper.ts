import { translateLocalizationKeys } from "#common/presentation/localizationKeys.ts";
import { AppServices } from "#frontend/AppServices.ts";

/** The texts that the rules engine names by their keys. */
const namespaces = ["RulesEngine", "UiComponents"];

/** Puts texts in the user's language where the rules engine has left keys. */
export class FrontendLocalizationHelper {
  /** The user's language unless it is set. */
  locale: string | undefined;

  constructor(locale?: string) {
    this.locale = locale;
  }

  static async registerNamespaces(): Promise<void> {
    await Promise.all(namespaces.map((namespace) => AppServices.localization.registerNamespace(namespace)));
  }

  static unregisterNamespaces(): void {
    for (const namespace of namespaces) AppServices.localization.unregisterNamespace(namespace);
  }

  /** Returns an answer with all its texts translated. What has no keys in it isn't copied. */
  localize<T>(answer: T): T {
    return this.localizeValue(answer) as T;
  }

  private localizeValue(value: unknown): unknown {
    if (typeof value === "string") return translateLocalizationKeys(value, (key) => this.translate(key));
    if (typeof value !== "object" || value === null) return value;
    if (Array.isArray(value)) {
      const items = value.map((item) => this.localizeValue(item));
      return items.some((item, index) => item !== value[index]) ? items : value;
    }
    let copy: Record<string, unknown> | undefined;
    for (const [name, member] of Object.entries(value)) {
      const localized = this.localizeValue(member);
      if (localized === member) continue;
      copy ??= { ...value };
      copy[name] = localized;
    }
    return copy ?? value;
  }

  /** A key without a translation stays as it is. */
  private translate(key: string): string {
    return AppServices.localization.getLocalizedString(key, {
      defaultValue: key,
      ...(this.locale && { lng: this.locale }),
    });
  }
}
