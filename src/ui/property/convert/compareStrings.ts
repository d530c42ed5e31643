import { keepForLocale } from "#ui/property/text/userLocale.ts";

/** Orders texts as people do: by the rules of their language, and "Wall 2" before "Wall 10". */
export function compareStrings(first: string, second: string, ignoreCase = false): number {
  const { exact, anyCase } = getCollators();
  return (ignoreCase ? anyCase : exact).compare(first, second);
}

const getCollators = keepForLocale((locale) => ({
  exact: new Intl.Collator(locale, { numeric: true }),
  anyCase: new Intl.Collator(locale, { numeric: true, sensitivity: "accent" }),
}));
