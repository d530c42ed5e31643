import type { LanguageDetectorModule, Services } from "i18next";

/** What tells the language. The first that does, wins. */
export type LanguageSource = "querystring" | "navigator" | "htmlTag";

export interface LanguageDetectorOptions {
  order?: readonly LanguageSource[];
  /** The parameter of the page's address that names a language. */
  lookupQuerystring?: string;
}

/** What of a page tells the language; other processes have only some of it. */
interface PageGlobals {
  readonly location?: { readonly search: string };
  readonly navigator?: { readonly language: string; readonly languages: readonly string[] };
  readonly document?: { readonly documentElement: { readonly lang: string } };
}

/** Finds the language in the page's address, in the preferences of the browser, or in the page itself. */
export class PageLanguageDetector implements LanguageDetectorModule {
  static readonly type = "languageDetector";
  readonly type = PageLanguageDetector.type;
  private order: readonly LanguageSource[] = ["querystring", "navigator", "htmlTag"];
  private parameter = "lng";

  init(_services: Services, { order, lookupQuerystring }: LanguageDetectorOptions = {}): void {
    this.order = order ?? this.order;
    this.parameter = lookupQuerystring ?? this.parameter;
  }

  detect(): readonly string[] | undefined {
    for (const source of this.order) {
      const languages = this.languagesOf(source).filter((language) => language !== "");
      if (languages.length > 0) return languages;
    }
    return undefined;
  }

  private languagesOf(source: LanguageSource): readonly string[] {
    const { location, navigator, document }: PageGlobals = globalThis;
    if (source === "querystring") return new URLSearchParams(location?.search).getAll(this.parameter);
    if (source === "navigator") return navigator?.languages ?? [];
    return [document?.documentElement.lang ?? ""];
  }
}
