import { Logger } from "#core/logging/Logger.ts";
import type { EntoClass } from "#schema/model/classes/EntoClass.ts";
import type { Enumeration, Enumerator } from "#schema/model/Enumeration.ts";
import type { Property } from "#schema/model/properties/Property.ts";
import type { SchemaKey } from "#schema/SchemaKey.ts";
import { SchemaLoggerCategory } from "#schema/SchemaLoggerCategory.ts";
import type { LocalizationProvider, LocalizedTexts, SchemaLocalizationProps } from "./LocalizationProvider.ts";

/**
 * Labels and descriptions of schemas and what is in them, in the user's language. What that language lacks comes from
 * the base language. Only schemas whose texts were loaded have any.
 */
export class SchemaLocalization {
  private readonly provider: LocalizationProvider;
  /** The user's language, then the base language if there is one. */
  private readonly locales: readonly string[];
  /** Keyed by schema name and locale; `undefined` where there is no document that fits. */
  private readonly documents = new Map<string, SchemaLocalizationProps | undefined>();

  constructor(provider: LocalizationProvider, locale: string, baseLocale?: string) {
    this.provider = provider;
    this.locales = baseLocale ? [locale, baseLocale] : [locale];
  }

  async loadLocalizations(schemaKeys: Iterable<SchemaKey>): Promise<void> {
    await Promise.all(
      Array.from(schemaKeys).flatMap(({ name, readVersion }) =>
        this.locales.map((locale) => this.loadLocalizationInfo(name, readVersion, locale)),
      ),
    );
  }

  private async loadLocalizationInfo(schemaName: string, readVersion: number, locale: string): Promise<void> {
    const key = keyOf(schemaName, locale);
    if (this.documents.has(key)) return;
    const document = await this.provider.getLocalization(schemaName, locale);
    const major = document?.version ? readMajorVersion(document.version) : readVersion;
    if (major !== readVersion)
      Logger.logWarning(
        SchemaLoggerCategory.Localization,
        `Localization version mismatch for schema "${schemaName}". Schema major version is ${readVersion}, but localization is for major version ${major}.`,
      );
    this.documents.set(key, major === readVersion ? document : undefined);
  }

  /** The label of a schema, of one of its items, or of a property or an enumerator of that. */
  getLabel(schemaName: string, itemName?: string, memberName?: string): string | undefined {
    return this.getText("label", schemaName, itemName, memberName);
  }

  /** Like `getLabel`, for the description. */
  getDescription(schemaName: string, itemName?: string, memberName?: string): string | undefined {
    return this.getText("description", schemaName, itemName, memberName);
  }

  /** The texts to show for a property: without localized ones its own, and its name for want of a label. */
  getLocalizedProperty(entoClass: EntoClass, property: Property): LocalizedTexts {
    return this.getMemberTexts(entoClass, property);
  }

  /** The texts to show for an enumerator, as for a property. */
  getLocalizedEnumerator(enumeration: Enumeration, enumerator: Enumerator): LocalizedTexts {
    return this.getMemberTexts(enumeration, enumerator);
  }

  private getMemberTexts(item: EntoClass | Enumeration, member: Property | Enumerator): LocalizedTexts {
    const path = [item.schema.name, item.name, member.name] as const;
    return {
      label: this.getLabel(...path) ?? (member.label || member.name),
      description: this.getDescription(...path) ?? member.description,
    };
  }

  private getText(
    key: keyof LocalizedTexts,
    schemaName: string,
    itemName: string | undefined,
    memberName: string | undefined,
  ): string | undefined {
    for (const locale of this.locales) {
      const document = this.documents.get(keyOf(schemaName, locale));
      const item = itemName ? document?.items?.[itemName] : undefined;
      const texts = itemName ? (memberName ? item?.members?.[memberName] : item) : document;
      if (texts?.[key]) return texts[key];
    }
    return undefined;
  }
}

function keyOf(schemaName: string, locale: string): string {
  return `${schemaName}:${locale}`;
}

/** 1 for "1.0.7" and "01.00.07"; `undefined` for a text that doesn't begin with a number. */
function readMajorVersion(version: string): number | undefined {
  const digits = /^\d+/.exec(version);
  return digits === null ? undefined : Number(digits[0]);
}
