/** The texts of one schema in one language, as a document of its own. */
export interface SchemaLocalizationProps extends LocalizedTexts {
  /** The schema's name. */
  readonly name: string;
  readonly locale: string;
  /** The version of the schema that the texts were written for. */
  readonly version?: string;
  /** Keyed by the names of the items. */
  readonly items?: Readonly<Record<string, LocalizedItem>>;
}

export interface LocalizedTexts {
  readonly label?: string;
  readonly description?: string;
}

export interface LocalizedItem extends LocalizedTexts {
  /** Properties of a class or enumerators of an enumeration, by name. */
  readonly members?: Readonly<Record<string, LocalizedTexts>>;
}

/** Loads the parsed document of a schema and a locale; `undefined` when there is none. */
export type LocalizationLoader = (schemaName: string, locale: string) => Promise<SchemaLocalizationProps | undefined>;

/** Loads documents, and checks that they are the ones that were asked for. */
export class LocalizationProvider {
  private readonly loader: LocalizationLoader;

  constructor(loader: LocalizationLoader) {
    this.loader = loader;
  }

  async getLocalization(schemaName: string, locale: string): Promise<SchemaLocalizationProps | undefined> {
    const document = await this.loader(schemaName, locale);
    if (!document) return undefined;
    const wanted = `${schemaName}:${locale}`;
    if (!document.name || !document.locale)
      throw new Error(`Invalid localization JSON for ${wanted} - missing schema name or locale`);
    const mismatch = `Localization JSON mismatch for ${wanted} - expected`;
    if (document.name !== schemaName)
      throw new Error(`${mismatch} schema name "${schemaName}" but got "${document.name}"`);
    if (document.locale !== locale) throw new Error(`${mismatch} locale "${locale}" but got "${document.locale}"`);
    return document;
  }
}
