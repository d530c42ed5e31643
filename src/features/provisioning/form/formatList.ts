import { getTextLocale } from "#ui/kit/foundation/textLocale.ts";

/** Joins names as people do: "A, B and C". */
export function formatList(items: readonly string[]): string {
  return new Intl.ListFormat(getTextLocale()).format(items);
}
