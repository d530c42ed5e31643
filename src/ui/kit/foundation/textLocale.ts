/**
 * Returns the language of the page's texts, with the region of the user. Dates with words and the names of countries stand
 * among those texts.
 */
export function getTextLocale(): string | undefined {
  return document.body.lang || document.documentElement.lang || undefined;
}

/**
 * Tells the page which language its texts are in. Without texts in the language of the user, that is another one: the page
 * keeps the user's for numbers and dates.
 */
export function setTextLanguage(language: string): void {
  const own = new Intl.Locale(document.documentElement.lang || navigator.language);
  const isOwn = new Intl.Locale(language).language === own.language;
  document.body.lang = isOwn ? "" : `${language}-${own.maximize().region}`;
}
