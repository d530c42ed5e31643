/** Joins names as people do: "A, B and C". */
export function formatList(items: readonly string[]): string {
  return new Intl.ListFormat(document.documentElement.lang || undefined).format(items);
}
